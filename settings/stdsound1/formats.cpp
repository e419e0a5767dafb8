/*
 * Decides which sound formats a client may be offered and finds their names, both from the
 * registry of components. An offer has to pass three tests: the format is compressed, it is on the
 * client's list if there is one, and no compressor of that format does something the client has
 * not permitted. The registry is read anew on each call, so nothing is cached here.
 */
#include <algorithm>

#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "settings/sound_compressors.h"
#include "settings/sound_formats.h"
#include "settings/stdsound1/instance.h"
#include "support/byte_reader.h"
#include "support/code_text.h"

namespace stdsound1 {
namespace {

constexpr ComponentSpec kAllCompressors{'scom', 0, 0, 0, 0};

Component FirstOf(FourCC type, FourCC format) {
  const ComponentSpec search{type, format, 0, 0, 0};
  return HostComponentNextMatch(0, &search);
}

FourCC SubtypeOf(Component component) {
  ComponentSpec spec{};
  HostComponentGetDescription(component, &spec);
  return spec.subtype;
}

// Those of compressors that do what the client has not allowed.
std::vector<FourCC> ExcludedFormats(const Sound& sound) {
  using namespace settings;
  std::vector<FourCC> excluded;
  // Each component found is the starting point of the next search, and a null one ends the walk.
  for (Component codec = 0; (codec = HostComponentNextMatch(codec, &kAllCompressors));) {
    const u32 flags = FlagsOfSoundCodec(codec);
    if ((!sound.allowVariableRate && (flags & kRateKind) == kVariableRate) ||
        (!sound.allowRateChange && (flags & kChangesRate)))
      excluded.push_back(SubtypeOf(codec));
  }
  return excluded;
}

}  // namespace

bool IsAllowed(const Sound& sound, FourCC format) {
  if (!sound.allowedFormats) return true;
  // Without a list everything is allowed, but an empty list allows nothing. A tail shorter than a
  // code is ignored, so 6 bytes hold one code.
  for (ByteReader codes(*sound.allowedFormats); codes.Remaining() >= sizeof format;)
    if (codes.Little<FourCC>() == format) return true;
  return false;
}

std::string FormatName(FourCC format) {
  if (settings::IsUncompressedSound(format)) return {};
  Component codec = FirstOf('scom', format);
  // Lets a format that has no compressor still get a name.
  if (!codec) codec = FirstOf('sdec', format);
  if (!codec) return {};
  const OwnedHandle name = NewHandle({});
  ComponentSpec spec;
  HostComponentGetDescription(codec, &spec, name.Get());
  const std::string_view text = TextInField(HandleBytes(name.Get()));
  return text.empty() ? CodeText(format) : std::string(text);
}

std::vector<FourCC> OfferedFormats(const Sound& sound) {
  // Gathered in a pass of its own because exclusion goes by format: if two compressors share a
  // subtype and one is excluded, neither is offered.
  const std::vector<FourCC> excluded = ExcludedFormats(sound);
  std::vector<FourCC> offered;
  for (Component codec = 0; (codec = HostComponentNextMatch(codec, &kAllCompressors));) {
    const FourCC format = SubtypeOf(codec);
    if (!settings::IsUncompressedSound(format) && IsAllowed(sound, format) &&
        std::ranges::count(excluded, format) == 0)
      offered.push_back(format);
  }
  return offered;
}

}  // namespace stdsound1
