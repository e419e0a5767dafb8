/*
 * Builds the readable summary of the settings from the component's own indexed strings, one
 * template for each line, with the value put in its place. Values come through the getters, so
 * unset ones show their defaults. Failure to load a string is thrown out of Summarise and stopped
 * in GetSummary, where the caller's text is still null.
 */
#include "dialogs/summary_line.h"
#include "host/components.h"
#include "host/memory.h"
#include "settings/sound_formats.h"
#include "settings/stdsound1/instance.h"
#include "support/no_throw.h"

namespace stdsound1 {
namespace {

constexpr i16 kTexts = -19176;
enum Text : i16 { kFormatLine = 1, kUncompressed, kSizeLine, kChannelsLine, kRateLine };

std::string Summarise(const Sound& sound) {
  const auto load = [&](Text index) {
    u8 text[256];
    if (HostComponentLoadIndexedString(sound.self, text, kTexts, index) != kSuccess)
      throw std::bad_alloc();
    return std::string(TextOf(text));
  };
  const SoundSettings& settings = sound.settings;
  const std::string name = FormatName(settings.Format());
  // The rate line comes second, whatever its index. An empty name means uncompressed sound or a
  // format that nothing serves, and both read as uncompressed.
  return ReplaceCaretZero(load(kFormatLine), name.empty() ? load(kUncompressed) : name) +
         ReplaceCaretZero(load(kRateLine), settings::KilohertzText(settings.Rate())) +
         ReplaceCaretZero(load(kSizeLine), std::to_string(settings.SampleSize())) +
         ReplaceCaretZero(load(kChannelsLine), std::to_string(settings.Channels()));
}

}  // namespace

// Always answers 0; the text is null when it could not be made.
ComponentResult GetSummary(Sound* sound, Handle* text) {
  if (!text) return kBadParameter;
  *text = nullptr;
  WithoutThrowing([&] {
    const std::string summary = Summarise(*sound);
    return HostHandleFromBytes(summary.data(), text, static_cast<u32>(summary.size()));
  });
  return 0;
}

}  // namespace stdsound1
