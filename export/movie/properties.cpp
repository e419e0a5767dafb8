/*
 * Answers the property calls of the movie exporter. The three entry points first let Describe find
 * the property, which takes it from a table or builds it for a Boolean, minding what the
 * exporter's kind lacks or has fixed. Their checks of size and flags rest on that description, and
 * Get and Set then work without checking again. Booleans are kept in the exporter's switches,
 * except 'dint', which belongs to the settings; some start from a host preference that is read at
 * first use and then kept.
 */
#include "export/movie/properties.h"

#include <algorithm>

#include "export/movie/settings_bridge.h"
#include "host/preferences.h"
#include "runtime/property_table.h"

namespace exporting {
namespace {

constexpr FourCC kClass = 'spit';
// A kOfMovie row is announced as readable later, until a geometry movie is set and Describe makes
// it readable.
constexpr u32 kReadWrite = Property::kReadWrite, kOfMovie = Property::kReadableLater;

// The size in a row must be that of the type which Get stores and Set loads for it, because the
// caller's buffer is measured against the row and nothing else.
constexpr Property kProperties[] = {
    {kClass, 'regm', 'opaq', sizeof(MovieExportRecord), kReadWrite},
    {kClass, 'regt', 'opaq', sizeof(TrackExportRecord), kReadWrite},
    {kClass, 'stgr', 'opaq', sizeof(StorageEventHook), kReadWrite},
    {kClass, 'tmpd', 'opaq', sizeof(TmpdRecord), kReadWrite},
    {kClass, 'pfsm', 'moov', sizeof(Movie), kReadWrite},
    {kClass, 'dedw', 'long', 4, kOfMovie},
    {kClass, 'dedh', 'long', 4, kOfMovie},
    {kClass, 'derw', 'long', 4, kOfMovie},
    {kClass, 'derh', 'long', 4, kOfMovie},
};

// A switch that starts from a host preference. The default is meant in the preference's own sense,
// before inversion: 'vgwr' has true, so drawsWithoutContext becomes 0 when the host says nothing.
struct Preference {
  FourCC id;
  // Empty until the switch is first looked up.
  Switches::Lazy Switches::*member;
  CString name;
  bool byDefault, inverted;
};

constexpr Preference kPreferences[] = {
    {'vcom', &Switches::alwaysRender, "VideoExportForceCompositing", false, false},
    {'vgwr', &Switches::drawsWithoutContext, "VideoExportThroughVisualContext", true, true},
    {'vseq', &Switches::sequenceRoad, "VideoExportCompressWithSequence", false, false},
    {'nssp', &Switches::fetchesTimesOnly, "VideoExportSupportNoSourceSamplePass", true, false},
    {'skip', &Switches::skipsSourceSamples, "VideoExportSupportSourceSampleSkipping", false, false},
};

// Switches without a preference behind them; they hold a value from the start.
constexpr std::pair<FourCC, Bool8 Switches::*> kSwitches[] = {
    {'opid', &Switches::framesAreScaled},      {'hrau', &Switches::audioSettings},
    {'paof', &Switches::reservesSpace},        {'fppp', &Switches::flattensFromSources},
    {'smsc', &Switches::throughSoundExporter}, {'smec', &Switches::olderSoundConverter},
    {'smss', &Switches::shortStereoSound},
};

// An inverted value comes out as 0 or 1, the other as the preference gave it.
Bool8 Read(const Preference& preference) {
  const u8 value = NamedPreference(preference.name, preference.byDefault);
  return preference.inverted ? !value : value;
}

// Where a Boolean property is kept; null for every other.
Bool8* FindSwitch(MovieExporter& exporter, FourCC id) {
  // Part of the geometry, so it is copied and replaced together with the settings.
  if (id == 'dint') return &exporter.settings.geometry.deinterlace;
  for (const auto& [code, member] : kSwitches)
    if (code == id) return &(exporter.switches.*member);
  for (const Preference& preference : kPreferences) {
    if (preference.id != id) continue;
    Switches::Lazy& lazy = exporter.switches.*preference.member;
    // Read once for this exporter; a later change of the preference has no effect on it. Set comes
    // through here too and overwrites what was read.
    if (!lazy) lazy = Read(preference);
    return &*lazy;
  }
  return nullptr;
}

// What the kind lacks is sorted out first, so that such a property is unknown even if the table
// has a row for it.
std::optional<Property> Describe(const MovieExporter& exporter, FourCC propertyClass, FourCC id) {
  if (std::ranges::count(exporter.kind->missingProperties, id)) return std::nullopt;
  if (const Property* const row = FindProperty(kProperties, propertyClass, id)) {
    // A copy, since the flags depend on the exporter and the table is constant.
    Property property = *row;
    if (property.flags == kOfMovie && exporter.geometryMovie) property.flags = Property::kReadable;
    return property;
  }
  const bool isSwitch = id == 'dint' || std::ranges::count(kPreferences, id, &Preference::id) ||
                        std::ranges::any_of(kSwitches, [&](auto row) { return row.first == id; });
  if (propertyClass != kClass || !isSwitch) return std::nullopt;
  // A fixed switch can be read like the others, but SetProperty turns it away by its flags.
  const bool fixed = std::ranges::count(exporter.kind->fixedProperties, id);
  return Property{kClass, id, 'bool', 1, fixed ? u32{Property::kReadable} : kReadWrite};
}

// A size that the video would get, were the geometry movie exported.
Status GetDerivedSize(const MovieExporter& exporter, FourCC id, void* value) {
  // Opens a video settings component for this one question and lets it work out the size from the
  // movie. The geometry movie must be set, which GetProperty makes sure of, as the property is not
  // readable before.
  OwnedInstance video;
  if (const Status status =
          OpenVideoSettings('vide', exporter.settings, MovieExporter::kVideoPrefFlags, video))
    return status;
  if (const Status status = GiveSourceGeometry(video.Get(), exporter.geometryMovie, nullptr))
    return status;
  return CallComponentGetProperty(video.Get(), 'scdv', id, 4, value, nullptr);
}

// Expects an id that Describe knows and a buffer with room for it. What is neither a record nor a
// switch can then just be a derived size.
Status Get(MovieExporter& exporter, FourCC id, void* value) {
  switch (id) {
    case 'regm':
      StorePropertyValue(value, exporter.records.OfMovie());
      return kSuccess;
    case 'regt': {
      // The buffer is read before it is written: the caller puts the track in front, and the whole
      // record for that track comes back in its place.
      TrackExportRecord record{LoadPropertyValue<Track>(value), {}};
      if (const Status status = exporter.records.GetOfTrack(record)) return status;
      StorePropertyValue(value, record);
      return kSuccess;
    }
    case 'stgr':
      StorePropertyValue(value, exporter.storageHook);
      return kSuccess;
    case 'tmpd':
      // Unlike the other records this one has no default to give before a client sets it.
      if (!exporter.passFolder) return kPropertyNotReady;
      StorePropertyValue(value, *exporter.passFolder);
      return kSuccess;
    case 'pfsm':
      StorePropertyValue(value, exporter.geometryMovie);
      return kSuccess;
  }
  const Bool8* const on = FindSwitch(exporter, id);
  if (!on) return GetDerivedSize(exporter, id, value);
  StorePropertyValue(value, *on);
  return kSuccess;
}

// Expects an id that Describe found settable. Derived sizes never are, so after the records
// FindSwitch has a switch to return.
Status Set(MovieExporter& exporter, FourCC id, const void* value) {
  switch (id) {
    case 'regm':
      exporter.records.SetOfMovie(LoadPropertyValue<MovieExportRecord>(value));
      return kSuccess;
    case 'regt':
      return exporter.records.SetOfTrack(LoadPropertyValue<TrackExportRecord>(value));
    case 'stgr':
      exporter.storageHook = LoadPropertyValue<StorageEventHook>(value);
      return kSuccess;
    case 'tmpd':
      exporter.passFolder = LoadPropertyValue<TmpdRecord>(value);
      return kSuccess;
    case 'pfsm':
      // Null takes the movie back, and the derived sizes are unreadable again.
      exporter.geometryMovie = LoadPropertyValue<Movie>(value);
      return kSuccess;
  }
  // The older sound converter cannot follow audio settings.
  if (id == 'hrau' && exporter.switches.olderSoundConverter) return kPropertyNotSettable;
  // Happens for a value of 0 as well: after a change of 'smec' in either direction, 'hrau' has to
  // be switched on anew.
  if (id == 'smec') exporter.switches.audioSettings = 0;
  *FindSwitch(exporter, id) = LoadPropertyValue<Bool8>(value);
  return kSuccess;
}

}  // namespace

ComponentResult GetPropertyInfo(MovieExporter* exporter, FourCC propertyClass, FourCC id,
                                FourCC* type, u32* size, u32* flags) {
  const std::optional<Property> property = Describe(*exporter, propertyClass, id);
  if (!property) return kPropertyUnknown;
  DescribeProperty(*property, type, size, flags);
  return kSuccess;
}

ComponentResult GetProperty(MovieExporter* exporter, FourCC propertyClass, FourCC id, u32 room,
                            void* value, u32* sizeUsed) {
  const std::optional<Property> property = Describe(*exporter, propertyClass, id);
  if (!property) return kPropertyUnknown;
  // A larger buffer is fine; the size really used is told at the end, and just on success.
  if (property->size > room) return kBadValueSize;
  if (!(property->flags & Property::kReadable) || !value) return kBadParameter;
  if (const Status status = Get(*exporter, id, value)) return status;
  if (sizeUsed) *sizeUsed = property->size;
  return kSuccess;
}

ComponentResult SetProperty(MovieExporter* exporter, FourCC propertyClass, FourCC id, u32 size,
                            const void* value) {
  const std::optional<Property> property = Describe(*exporter, propertyClass, id);
  if (!property) return kPropertyUnknown;
  if (!(property->flags & Property::kSettable)) return kPropertyNotSettable;
  // Null resets the movie's record to an empty one. This has to come before the general check for
  // null, which would refuse it.
  if (!value && id == 'regm') {
    exporter->records.SetOfMovie({});
    return kSuccess;
  }
  if (!value) return id == 'regt' ? kNoTrack : kBadParameter;
  // Extra bytes are ignored, so a caller may pass a larger record than the one known here.
  return size < property->size ? kBadValueSize : Set(*exporter, id, value);
}

// The id must be that of a Boolean property, as the pointer is followed without a check. The
// exporter cannot be const, because the first look may store a preference.
bool IsOn(MovieExporter& exporter, FourCC id) { return *FindSwitch(exporter, id) != 0; }

}  // namespace exporting
