/*
 * Moves the video settings between ExportSettings and a dictionary, with a settings component in
 * the middle. Values listed in kVideoKeys are copied by kind and offset between entries and the
 * raw bytes of the component's records; codec data, effects and geometry are handled one by one.
 * Writing leaves out records that the component does not answer. Reading builds each record from a
 * preset and the keys found, sets it on a component, passes the geometry through the same
 * component, and only then changes the caller's settings.
 */
#include <cstring>

#include "export/movie/dictionary/settings_dictionary.h"
#include "export/movie/dictionary/video_keys.h"
#include "export/movie/settings_bridge.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "runtime/property_table.h"
#include "settings/record_chain.h"

namespace exporting {
namespace {

// Indexed like ExportSettings::effects, so both must keep the same order.
constexpr CString kEffectKeys[] = {"VideoFilterSettings", "EffectOptions"};

// The component gets this buffer without its size, so no record named in kVideoKeys may be larger
// than HardRecord.
struct alignas(4) Record : std::array<u8, sizeof(settings::HardRecord)> {};

void WriteKey(const VideoKey& key, const Record& record, DictionaryWriter& entries) {
  const u8* const at = &record[key.offset];
  switch (key.kind) {
    case VideoKey::kCode:
      return entries.Code(key.name, LoadPropertyValue<FourCC>(at));
    case VideoKey::kShort:
      return entries.Int(key.name, LoadPropertyValue<i16>(at));
    case VideoKey::kInt:
      return entries.Int(key.name, LoadPropertyValue<i32>(at));
    case VideoKey::kFixed:
      return entries.FixedNumber(key.name, LoadPropertyValue<Fixed>(at));
    case VideoKey::kFloat:
      return entries.Float(key.name, LoadPropertyValue<f32>(at));
    case VideoKey::kBool:
      return entries.Bool(key.name, *at);
  }
}

// Whether the key is there.
bool ReadKey(const VideoKey& key, const DictionaryReader& entries, Record& record) {
  const auto take = [&](const auto& value) {
    if (value) StorePropertyValue(&record[key.offset], *value);
    return value.has_value();
  };
  switch (key.kind) {
    case VideoKey::kCode:
      return take(entries.Code(key.name));
    case VideoKey::kShort:
      return take(std::optional<i16>(entries.Int(key.name)));
    case VideoKey::kInt:
      return take(entries.Int(key.name));
    case VideoKey::kFixed:
      return take(entries.FixedNumber(key.name));
    case VideoKey::kFloat:
      return take(entries.Float(key.name));
    case VideoKey::kBool:
      return take(entries.Bool(key.name));
  }
  return false;
}

// What a record holds where the dictionary has no key.
Record Preset(FourCC type) {
  constexpr u32 kQuality = 768;
  Record record{};
  if (type == 'sptl') StorePropertyValue(&record, settings::SptlRecord{0, 0, 0, kQuality});
  if (type == 'tprl') StorePropertyValue(&record, settings::TprlRecord{kQuality, 0, 0});
  // Only dataRate has a key, so the other members come from here whenever this record is loaded.
  if (type == 'drat') StorePropertyValue(&record, settings::DratRecord{0, 0, kQuality, kQuality});
  // The single 'cmfr' key is not needed, so this value is set whenever the dictionary names no
  // other.
  if (type == 'cmfr') StorePropertyValue(&record, FourCC{'brnl'});
  return record;
}

Status ReadRecords(const DictionaryReader& entries, Instance video) {
  // The inner loop moves the key past all neighbouring rows of one record, so each pass gathers a
  // record completely before setting it once.
  for (const VideoKey* key = std::begin(kVideoKeys); key != std::end(kVideoKeys);) {
    const FourCC type = key->record;
    Record record = Preset(type);
    bool whole = true;
    for (; key != std::end(kVideoKeys) && key->record == type; ++key)
      whole &= ReadKey(*key, entries, record) || !key->needed;
    // The record's first i32 has no key and is derived from the limit just read: a
    // VideoDataRateLimitSize of 500000 makes it 1, a size of 0 makes it 0.
    if (type == 'hard')  // zeros were written for no limit
      StorePropertyValue(
          &record, i32{LoadPropertyValue<settings::HardRecord>(&record).limits[0].value != 0});
    // A size limit without its duration leaves 'hard' incomplete, and the component then keeps the
    // limit it had.
    if (whole)
      if (const Status status = CallStdCompressionSetInfo(video, type, &record)) return status;
  }
  // Those of another codec must not stay under this one.
  const auto own = entries.Data("VideoCodecSettings");
  // With neither key the component's codec settings stay; with a codec type alone, an empty handle
  // is set in their place.
  if (!own && !entries.Code("VideoCodecType")) return kSuccess;
  const OwnedHandle copy = own ? NewHandle(*own) : OwnedHandle();
  const Handle handle = copy.Get();
  return CallStdCompressionSetInfo(video, 'cdec', &handle);
}

// Data of another size counts as missing, and both give a zeroed value, so a short entry is not
// read past its end.
template <class Value>
Value ExactData(const DictionaryReader& entries, CString key) {
  const auto bytes = entries.Data(key);
  return bytes && bytes->size() == sizeof(Value) ? LoadPropertyValue<Value>(bytes->data())
                                                 : Value{};
}

}  // namespace

Status WriteVideoEntries(const ExportSettings& settings, DictionaryWriter& entries) {
  OwnedInstance video;
  if (const Status status =
          OpenVideoSettings('vide', settings, MovieExporter::kVideoPrefFlags, video))
    return status;
  MemoryWatch watch;
  // The record is fetched anew for every key, three times for 'sptl'; where the component does not
  // answer, the key is left out.
  for (const VideoKey& key : kVideoKeys)
    if (Record record{}; watch(CallStdCompressionGetInfo(video.Get(), key.record, &record)))
      WriteKey(key, record, entries);
  OwnedHandle own;
  watch(CallStdCompressionGetInfo(video.Get(), 'cdec', own.Out()));
  entries.DataIfAny("VideoCodecSettings", own.Get());

  DictionaryWriter effects;
  for (const int i : {0, 1}) effects.DataIfAny(kEffectKeys[i], settings.effects[i].Get());
  entries.Child("EffectSettings", effects);
  // Written even when 0, because ReadVideoEntries takes the presence of this key as the mark of a
  // complete dictionary.
  entries.Bool("AllowTranscode", settings.mayCopyVideo);

  const VideoGeometry& geometry = settings.geometry;
  entries.Bool("VideoUseCodecEnforcedDimensions", geometry.usesEncoderFrame);
  entries.Data("VideoCleanAperture", settings::BytesOfValue(geometry.chosen.aperture));
  entries.Data("VideoPixelAspectRatio", settings::BytesOfValue(geometry.chosen.aspect));
  if (geometry.scalingMode != 0) entries.Code("VideoScalingMode", geometry.scalingMode);
  entries.Bool("VideoDeinterlaceSource", geometry.deinterlace);
  if (geometry.chosen.size.width != 0)
    entries.FixedNumber("TrackWidth", geometry.chosen.size.width);
  if (geometry.chosen.size.height != 0)
    entries.FixedNumber("TrackHeight", geometry.chosen.size.height);
  return watch.Failure();
}

Status ReadVideoEntries(const DictionaryReader& entries, ExportSettings& settings) {
  // Where this exporter wrote the entries, what has no key is not set.
  const bool isWhole = entries.Bool("AllowTranscode").has_value();
  OwnedInstance video;
  // For other dictionaries the component starts with the present settings, so records they do not
  // mention keep their values.
  if (const Status status = OpenVideoSettings('vide', isWhole ? ExportSettings() : CopyOf(settings),
                                              MovieExporter::kVideoPrefFlags, video))
    return status;
  if (const Status status = ReadRecords(entries, video.Get())) return status;

  // No key has the size of the track, which would overrule the one that is loaded.
  VideoGeometry geometry = settings.geometry;
  geometry.chosen.track = {};
  // A missing key means 0 here, although a fresh VideoGeometry starts with 1.
  geometry.usesEncoderFrame = entries.Bool("VideoUseCodecEnforcedDimensions").value_or(0);
  geometry.chosen.size = {std::max(entries.FixedNumber("TrackWidth").value_or(0), 0),
                          std::max(entries.FixedNumber("TrackHeight").value_or(0), 0)};
  geometry.chosen.aperture = ExactData<CleanAperture>(entries, "VideoCleanAperture");
  geometry.chosen.aspect = ExactData<PixelAspect>(entries, "VideoPixelAspectRatio");
  geometry.scalingMode = entries.Code("VideoScalingMode").value_or(0);
  geometry.deinterlace = entries.Bool("VideoDeinterlaceSource").value_or(0);
  if (const Status status = PushGeometry(geometry, video.Get())) return status;
  // Read back into the same variable, so that what is stored below is the component's answer to
  // the pushed values.
  if (const Status status = PullGeometry(video.Get(), geometry)) return status;
  // This is the first change to settings; a failure before it leaves them as they were.
  if (const Status status = TakeFlatSettings('vide', video.Get(), settings.video)) return status;
  settings.geometry = geometry;

  settings.mayCopyVideo = entries.Bool("AllowTranscode").value_or(0);
  for (const int i : {0, 1}) {
    const auto atoms = entries.Child("EffectSettings").Data(kEffectKeys[i]);
    // A missing key removes the effect, even when the dictionary is not a complete one.
    settings.effects[i] = atoms ? NewHandle(*atoms) : OwnedHandle();
  }
  return kSuccess;
}

}  // namespace exporting
