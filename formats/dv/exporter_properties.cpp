/*
 * Serves the exporter's properties from one table, which ties each class and id to a role. The
 * info, get and set calls look up the row first; get and set then check the caller's buffer and
 * branch on the role. Rows of the child go on to the child component with the caller's arguments,
 * while the others mostly read or write the exporter's settings. Output sizes are worked out on
 * request by a temporary video settings component, which needs the size movie to have been set
 * before.
 */
#include "formats/dv/exporter_properties.h"

#include "export/movie/settings_bridge.h"
#include "formats/dv/picture_export.h"
#include "formats/exporter_properties.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "settings/image_compressors.h"
#include "settings/records.h"

namespace dv {
namespace {

// How a row is served, not what it is called: rows may share a role, and then either the id tells
// them apart, as with kOutputSize, or they give the same answer, as with kList.
enum class Role {
  kOfChild,
  kLocked,
  kProgressive,
  kWide,
  kFormat,
  kSystem,
  kSoundRate,
  kSizeMovie,
  kOutputSize,
  kList,
  kSequences,
  kAlwaysOn,
};
using enum Role;

struct Row : Property {
  Role role;
};

constexpr u32 kRead = Property::kReadable, kReadWrite = Property::kReadWrite;
// The caller owns what it gets from such a row, so the getter must hand out a reference of its
// own.
constexpr u32 kObject = kRead | Property::kCallerReleases | Property::kKeelworkObject;

// Sizes and types here are what callers are told, and GetOwn reports the size from here as used. A
// value stored for a row must therefore have exactly the row's size.
constexpr Row kProperties[] = {
    {{'dvc!', 'lock', 'bool', 1, kReadWrite}, kLocked},
    {{'dvc!', 'frmt', 'code', 4, kReadWrite}, kFormat},
    {{'vide', 'frmt', 'code', 4, kReadWrite}, kSystem},
    {{'soun', 'srat', 'doub', 8, kReadWrite}, kSoundRate},
    {{'intf', 'iall', 'cfdr', sizeof(KWObject), kObject}, kList},
    {{'intf', 'iprp', 'cfdr', sizeof(KWObject), kObject}, kList},
    {{'spit', 'vcom', 'bool', 1, kReadWrite}, kOfChild},
    {{'spit', 'vgwr', 'bool', 1, kReadWrite}, kOfChild},
    {{'spit', 'vseq', 'bool', 1, kReadWrite}, kSequences},
    {{'spit', 'smss', 'bool', 1, kRead}, kOfChild},
    {{'spit', 'smsc', 'bool', 1, kRead}, kOfChild},
    {{'spit', 'smec', 'bool', 1, kRead}, kAlwaysOn},
    {{'spit', 'regt', 'opaq', sizeof(TrackExportRecord), kReadWrite}, kOfChild},
    {{'spit', 'regm', 'opaq', sizeof(MovieExportRecord), kReadWrite}, kOfChild},
    {{'spit', 'derw', 'long', 4, kRead}, kOutputSize},
    {{'spit', 'derh', 'long', 4, kRead}, kOutputSize},
    {{'spit', 'dedw', 'long', 4, kRead}, kOutputSize},
    {{'spit', 'dedh', 'long', 4, kRead}, kOutputSize},
    {{'spit', 'pfsm', 'moov', sizeof(Movie), kReadWrite}, kSizeMovie},
    {{'dvco', 'prog', 'bool', 1, kReadWrite}, kProgressive},
    {{'dvco', '16x9', 'bool', 1, kReadWrite}, kWide},
};

// Every role but kLocked and kWide ends at progressive, so callers have to sort out the roles that
// are no flags beforehand.
bool& FlagOf(ExportSettings& settings, Role role) {
  return role == kLocked ? settings.lockedSound
         : role == kWide ? settings.wide
                         : settings.progressive;
}

ComponentResult ChooseCompressor(Instance video, const StreamKind& kind) {
  constexpr u32 kPreferences = 293, kNormalQuality = 512;
  // Only the address is passed, without a size, so the C++ type of each value has to be the one
  // its selector reads. That is why the calls spell out FourCC and Bool8 instead of passing plain
  // literals.
  const auto set = [video](FourCC type, const auto& value) {
    return CallStdCompressionSetInfo(video, type, &value);
  };
  const OwnedHandle codecSettings = NewHandle({});
  // Only a lack of memory ends the work here; after another failure the compressor is still
  // chosen, with the handle as it was left.
  if (GetCompressorSettings(kind, codecSettings.Get()) == kOutOfMemory) return kOutOfMemory;
  set('pref', kPreferences);
  if (const ComponentResult result = set('cmfr', FourCC{'brnl'})) return result;
  set('cdec', codecSettings.Get());
  // The results of 'pref' and 'cdec' are passed over, but without this record or 'cmfr' the size
  // would be that of another compressor, so their failures are returned.
  if (const auto result = set('sptl', settings::SptlRecord{kind.CodecType(), 0, 0, kNormalQuality}))
    return result;
  return set('uenf', Bool8{1});
}

// What the standard video settings make of the movie's size with this compressor.
ComponentResult GetOutputSize(const StreamExporter& exporter, FourCC id, void* value) {
  // The size depends on the movie, so there is no answer until 'pfsm' has been set.
  if (!exporter.sizeMovie) return kPropertyNotReady;
  const OwnedInstance video(HostComponentOpenDefault('scdi', 'vide'));
  if (!video) return kBadParameter;
  if (const auto result = ChooseCompressor(video.Get(), exporter.settings.Stream())) return result;

  exporting::GiveSourceGeometry(video.Get(), exporter.sizeMovie, nullptr);
  // The ids are the same in class 'scdv', so the row's id can be passed on. The answer is written
  // straight into the caller's four bytes.
  return CallComponentGetProperty(video.Get(), 'scdv', id, sizeof(i32), value, nullptr);
}

// The list is made on the first request and kept by the exporter. Each answer adds a reference for
// the caller to release, and the exporter's own stays until the exporter lets go of it.
Status GetPropertyList(StreamExporter& exporter, void* value) {
  if (!exporter.propertyList) {
    KWObject list = nullptr;
    // A failure leaves the exporter without a list, so the next request tries again.
    if (const Status status = HostComponentPropertyListNew(&list, exporter.self, 0, 0))
      return status;
    exporter.propertyList.reset(list);
  }
  StorePropertyValue(value, KWObjectRetain(exporter.propertyList.get()));
  return kSuccess;
}

ComponentResult GetOwn(StreamExporter& exporter, const Row& row, void* value) {
  // The argument's type decides how many bytes are stored, hence the Bool8 around each switch.
  const auto answer = [value](auto answered) {
    StorePropertyValue(value, answered);
    return kSuccess;
  };
  ExportSettings& settings = exporter.settings;
  switch (row.role) {
    case kFormat:
      return answer(settings.format);
    case kSystem:
      return answer(settings.is525 ? 'ntsc' : 'pal ');
    case kSoundRate:
      // From 16.16 fixed point to hertz: 48000 << 16 becomes 48000.0. The division is by a double,
      // so a fraction is kept.
      return answer(settings.soundRate / 65536.0);
    case kSizeMovie:
      return answer(exporter.sizeMovie);
    case kOutputSize:
      return GetOutputSize(exporter, row.id, value);
    case kList:
      return GetPropertyList(exporter, value);
    case kSequences:
      return answer(Bool8{WantsSequences(exporter)});
    case kAlwaysOn:
      return answer(Bool8{1});
    // The three flags are what is left, as kOfChild was passed on before GetOwn was called.
    default:
      return answer(Bool8{FlagOf(settings, row.role)});
  }
}

// A refused format leaves the settings as they were. The 50 Mbit format is refused unless its
// compressor is found at the time of the call.
Status SetFormat(ExportSettings& settings, FourCC format) {
  const bool canBeMade = format == kConsumer || format == kProfessional ||
                         (format == kProfessional50 && CanMakeProfessional50());
  if (canBeMade) settings.format = format;
  return canBeMade ? kSuccess : kBadParameter;
}

Status SetSystem(ExportSettings& settings, FourCC system) {
  if (system != 'ntsc' && system != 'pal ') return kBadParameter;
  settings.is525 = system == 'ntsc';
  return kSuccess;
}

Status SetSoundRate(ExportSettings& settings, f64 hertz) {
  // Put as a negated range so that NaN, which fails both comparisons, is refused too. The upper
  // bound keeps the product below 2^32: 44100.5 becomes 0xAC448000, while 65536 would not fit.
  if (!(hertz >= 0 && hertz < 65536)) return kBadParameter;
  settings.soundRate = static_cast<u32>(hertz * 65536);
  return kSuccess;
}

}  // namespace

ComponentResult GetExportPropertyInfo(StreamExporter*, FourCC propertyClass, FourCC id,
                                      FourCC* type, u32* size, u32* flags) {
  const Row* const row = FindProperty(kProperties, propertyClass, id);
  if (row) DescribeProperty(*row, type, size, flags);
  return row ? kSuccess : kPropertyUnknown;
}

ComponentResult GetExportProperty(StreamExporter* exporter, FourCC propertyClass, FourCC id,
                                  u32 bufferSize, void* value, u32* sizeUsed) {
  const Row* const row = FindProperty(kProperties, propertyClass, id);
  // This must also stop a row that was not found, because the row is dereferenced right after.
  if (const Status status = formats::CheckGetting(row, bufferSize, value, kBadParameter))
    return status;
  if (row->role == kOfChild)
    return CallComponentGetProperty(exporter->child.Get(), propertyClass, id, bufferSize, value,
                                    sizeUsed);
  const ComponentResult result = GetOwn(*exporter, *row, value);
  // The size is told only with a value; after a failure the caller's variable stays as it was.
  if (result == kSuccess && sizeUsed) *sizeUsed = row->size;
  return result;
}

ComponentResult SetExportProperty(StreamExporter* exporter, FourCC propertyClass, FourCC id,
                                  u32 size, const void* value) {
  const Row* const row = FindProperty(kProperties, propertyClass, id);
  if (const Status status = formats::CheckSetting(row, size, value)) return status;
  ExportSettings& settings = exporter->settings;
  switch (row->role) {
    case kOfChild:
    // GetOwn answers 'vseq' by asking the child, so the child has to take the new value; a copy
    // kept here could disagree with it.
    case kSequences:
      return CallComponentSetProperty(exporter->child.Get(), propertyClass, id, size, value);
    case kFormat:
      return SetFormat(settings, LoadPropertyValue<FourCC>(value));
    case kSystem:
      return SetSystem(settings, LoadPropertyValue<FourCC>(value));
    case kSoundRate:
      return SetSoundRate(settings, LoadPropertyValue<f64>(value));
    case kSizeMovie:
      exporter->sizeMovie = LoadPropertyValue<Movie>(value);
      return kSuccess;
    // Only the three flags may get this far. A read-only role would change progressive here, so
    // CheckSetting has to refuse it first.
    default:
      FlagOf(settings, row->role) = LoadPropertyValue<Bool8>(value) != 0;
      return kSuccess;
  }
}

bool WantsSequences(const StreamExporter& exporter) {
  Bool8 on = 0;
  return CallComponentGetProperty(exporter.child.Get(), 'spit', 'vseq', sizeof on, &on, nullptr) ==
             kSuccess &&
         on;
}

bool CanMakeProfessional50() { return FindImageCompressor('dv5n', 'brnl') != 0; }

}  // namespace dv
