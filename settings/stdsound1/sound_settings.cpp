/*
 * Holds the limits of the five plain values and turns the settings into a flat chain of records
 * and back. An unset value is kept as 0 but read through getters that supply the default, so a
 * flat chain spells out the values in effect. SetValue judges numbers from a chain by the same
 * limits as its other callers.
 */
#include "settings/stdsound1/sound_settings.h"

#include "settings/record_chain.h"
#include "settings/sound_formats.h"

namespace stdsound1 {

u32 SizeOfValue(FourCC type) {
  if (type == 'ssss' || type == 'sscc') return 2;
  return type == 'ssct' || type == 'ssrt' || type == 'ssir' ? 4 : 0;
}

u32 GetValue(const SoundSettings& settings, FourCC type) {
  switch (type) {
    case 'ssct':
      return settings.Format();
    case 'ssrt':
      return settings.Rate();
    case 'ssir':
      return settings.InputRate();
    case 'ssss':
      return settings.SampleSize();
    // Takes every other type for the channel count, so callers must first sort out foreign types
    // with SizeOfValue.
    default:
      return settings.Channels();
  }
}

Status SetValue(SoundSettings& settings, FourCC type, u32 number, HasCompressor hasCompressor) {
  switch (type) {
    case 'ssct':
      // A 0 passes and brings back the default format. On refusal the earlier format stays, though
      // its codec settings are gone.
      if (number != 0 && !settings::IsUncompressedSound(number) && !hasCompressor(number)) {
        settings.codecSettings.reset();
        return kNoHandler;
      }
      settings.format = number == 'NONE' ? 'raw ' : number;
      return kSuccess;
    case 'ssrt':
      settings.rate = number;
      return kSuccess;
    case 'ssir':
      settings.inputRate = number;
      return kSuccess;
    case 'ssss':
      if (number != 0 && number != 8 && number != 16) return kBadParameter;
      settings.sampleSize = static_cast<u16>(number);
      return kSuccess;
    default:
      if (number > 2) return kBadParameter;
      settings.channels = static_cast<u16>(number);
      return kSuccess;
  }
}

std::vector<Value> StoredValues(const SoundSettings& settings,
                                std::initializer_list<FourCC> types) {
  std::vector<Value> values;
  for (const FourCC type : types) {
    const u32 number = GetValue(settings, type);
    // The input rate is compared with the effective rate, not the stored one: with the rate unset
    // and an input rate of 44100, both are 44100 and the record is left out.
    if (type != 'ssir' || (number != 0 && number != settings.Rate()))
      values.push_back({type, SizeOfValue(type), number});
  }
  return values;
}

std::vector<u8> Flatten(const SoundSettings& settings) {
  settings::RecordBuilder chain;
  for (const Value& value : StoredValues(settings, {'ssrt', 'ssir', 'ssss', 'sscc', 'ssct'}))
    chain.Add(value.type, settings::BytesOfValue(value.number).first(value.size));
  if (settings.codecSettings) chain.Add('cdec', *settings.codecSettings);
  return chain.Bytes();
}

std::optional<SoundSettings> Unflatten(std::span<const u8> flat, HasCompressor hasCompressor) {
  const settings::RecordChain chain = settings::ReadRecords(flat);
  if (!chain.whole) return std::nullopt;
  SoundSettings restored;
  bool formatRefused = false;
  for (const auto& [type, data] : chain.records) {
    if (type == 'cdec') restored.codecSettings.emplace(data.begin(), data.end());
    // The test for empty data matters, as an unknown type has size 0 and an empty record would
    // match it. A 2-byte 'ssrt' is skipped and the rate keeps its default.
    if (data.empty() || data.size() != SizeOfValue(type)) continue;
    const u32 number =
        data.size() == 2 ? LoadLittle<u16>(data.data()) : LoadLittle<u32>(data.data());
    formatRefused |= SetValue(restored, type, number, hasCompressor) == kNoHandler;
  }
  // Has to wait for the end of the chain: Flatten writes 'cdec' after 'ssct', so the reset within
  // SetValue comes too early to catch it.
  if (formatRefused) restored.codecSettings.reset();
  return restored;
}

}  // namespace stdsound1
