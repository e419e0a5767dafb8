#include "standin/sound/aac_settings.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "support/atoms.h"
#include "support/byte_writer.h"

using keelwork::Array, keelwork::As, keelwork::Reference;

namespace {

constexpr u32 kKilobits[] = {16, 20,  24,  32,  40,  48,  56,  64,  80,
                             96, 112, 120, 128, 160, 192, 224, 256, 320};
// By their index in an AudioSpecificConfig (ISO/IEC 14496-3).
constexpr u32 kRates[] = {96000, 88200, 64000, 48000, 44100, 32000,
                          24000, 22050, 16000, 12000, 11025, 8000};

enum Hint : u32 { kPlain, kAdvanced, kHidden };
constexpr struct {
  const char* name;
  Hint hint;
  const char* choices[2];
} kOptions[] = {{"Rate Control", kPlain, {"By target", "Automatic"}},
                {"Noise Shaping", kAdvanced, {"On", "Off"}},
                {"Window Shape", kHidden, {"Sine", "Kaiser-Bessel"}}};

enum DescriptorTag : u8 { kStream = 3, kDecoderConfig = 4, kDecoderInfo = 5, kSyncLayer = 6 };
constexpr std::size_t kDecoderConfigAt = 8, kAverageBitRateAt = 22, kCookieBytes = 39;

u32 NearestIndex(std::span<const u32> values, f64 value) {
  const auto distance = [&](u32 other) { return std::abs(other - value); };
  return static_cast<u32>(std::ranges::min_element(values, {}, distance) - values.begin());
}

std::span<const u8> DescriptorIn(std::span<const u8> cookie) {
  constexpr std::size_t kVersionBytes = 4;
  AtomWalker walker(cookie);
  while (const auto atom = walker.Next('esds'))
    if (atom->data.size() >= kVersionBytes) return atom->data.subspan(kVersionBytes);
  return cookie;
}

// A container with a part that could not be made is not made either.
Reference NewArray(Array values) {
  const bool isWhole = std::ranges::all_of(values, &Reference::operator bool);
  return isWhole ? keelwork::New(std::move(values), keelwork::Access::kChangeable) : Reference();
}

Reference NewDictionary(std::initializer_list<std::pair<const char*, Reference>> entries) {
  keelwork::Dictionary dictionary;
  for (const auto& [key, value] : entries) {
    if (!value) return {};
    dictionary.Store(Reference(keelwork::Literal(key)), value);
  }
  return keelwork::New(std::move(dictionary), keelwork::Access::kChangeable);
}

Reference Text(std::string_view text) { return Reference(keelwork::Literal(text)); }
Reference Number(u32 value) { return keelwork::New(keelwork::Number(value)); }

// The dictionary of an array that has this text under the key.
KWDictionary FindEntry(KWObject array, std::string_view key, std::string_view text) {
  const Array* const entries = As<Array>(array);
  if (!entries) return nullptr;
  for (const Reference& entry : *entries) {
    const auto dictionary = static_cast<KWDictionary>(entry.Get());
    if (Reference(keelwork::Lookup(dictionary, key)) == Text(text)) return dictionary;
  }
  return nullptr;
}

std::optional<u32> ChosenIndex(KWDictionary codec, std::string_view key, std::size_t choices) {
  const KWDictionary parameter = FindEntry(keelwork::Lookup(codec, "parameters"), "key", key);
  const auto* const index = As<keelwork::Number>(keelwork::Lookup(parameter, "current value"));
  if (!index || !(*index >= 0 && *index < choices)) return std::nullopt;
  return static_cast<u32>(*index);
}

}  // namespace

std::vector<u8> AacCookie(const StreamFormatRecord& format, u32 bitRate) {
  std::vector<u8> bytes(kCookieBytes);
  ByteWriter cookie(bytes);
  const auto begin = [&](DescriptorTag tag, u32 length) {
    cookie.Big(u8{tag});
    cookie.Big(0x80808000 | length);  // seven bits a byte, in the long form
  };
  constexpr u8 kStreamIdAndFlags[] = {0, 0, 0};
  constexpr u8 kAudioStreamAndBufferSize[] = {0x40, 0x15, 0, 0x18, 0};
  constexpr u32 kLowComplexity = 2;
  begin(kStream, 34);
  cookie.Bytes(kStreamIdAndFlags);
  begin(kDecoderConfig, 20);
  cookie.Bytes(kAudioStreamAndBufferSize);
  cookie.Big(bitRate);  // the highest
  cookie.Big(bitRate);  // the average
  begin(kDecoderInfo, 2);
  cookie.Big(static_cast<u16>(kLowComplexity << 11 | NearestIndex(kRates, format.sampleRate) << 7 |
                              format.channelsPerFrame << 3));
  begin(kSyncLayer, 1);
  cookie.Big(u8{2});  // as files have it
  return bytes;
}

std::optional<u32> BitRateInAacCookie(std::span<const u8> cookie) {
  ByteReader reader(DescriptorIn(cookie));
  const bool isStream = reader.Big<u8>() == kStream;
  reader.Seek(kDecoderConfigAt);
  const bool hasConfig = reader.Big<u8>() == kDecoderConfig;
  reader.Seek(kAverageBitRateAt);
  const u32 bitRate = reader.Big<u32>();
  return isStream && hasConfig && bitRate > 0 ? std::optional(bitRate) : std::nullopt;
}

Reference AacSettingsArray(const AacSettings& settings) {
  Array choices;
  for (const u32 kilobits : kKilobits) choices.push_back(Text(std::to_string(kilobits)));
  const bool isAutomatic = settings.options[0] != 0;
  Array parameters{NewDictionary({
      {"key", Text("Bit Rate")},
      {"name", Text("Target Bit Rate")},
      {"unit", Text("kbit/s")},
      {"summary", Text("The bit rate in kbit/s")},
      {"hint", Number(isAutomatic ? kHidden : kPlain)},
      {"available values", NewArray(std::move(choices))},
      {"current value", Number(NearestIndex(kKilobits, settings.bitRate / 1000.0))},
  })};
  for (std::size_t i = 0; i < std::size(kOptions); ++i)
    parameters.push_back(NewDictionary({
        {"key", Text(kOptions[i].name)},
        {"name", Text(kOptions[i].name)},
        {"hint", Number(kOptions[i].hint)},
        {"available values",
         NewArray({Text(kOptions[i].choices[0]), Text(kOptions[i].choices[1])})},
        {"current value", Number(settings.options[i])},
    }));
  return NewArray({NewDictionary({
      {"converter", Text("CodecConverter")},
      {"name", Text("AAC Encoder")},
      {"version", Number(0)},
      {"parameters", NewArray(std::move(parameters))},
  })});
}

std::optional<AacSettings> ReadAacSettings(KWObject array) {
  const KWDictionary codec = FindEntry(array, "converter", "CodecConverter");
  const std::optional<u32> bitRate = ChosenIndex(codec, "Bit Rate", std::size(kKilobits));
  if (!bitRate) return std::nullopt;
  AacSettings settings{1000 * kKilobits[*bitRate]};
  for (std::size_t i = 0; i < std::size(kOptions); ++i)
    settings.options[i] =
        ChosenIndex(codec, kOptions[i].name, std::size(kOptions[i].choices)).value_or(0);
  return settings;
}
