#include <algorithm>

#include "host/components.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "settings/atom_group.h"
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
  OwnedHandle list;
  if (HostComponentListPublicResources('snfo', 1, 0, &kAllCompressors, nullptr, nullptr,
                                       list.Out()) == kOutOfMemory)
    throw std::bad_alloc();
  std::vector<FourCC> excluded;
  i32 component = 0;
  for (i32 i = 1; const Atom entry = HostAtomNthChildOfType(list.Get(), 0, 'comp', i, &component);
       ++i) {
    const std::vector<u8> published =
        settings::AtomBytes(list.Get(), HostAtomNthChildOfType(list.Get(), entry, 'snfo', 1));
    ByteReader reader(published);
    reader.Skip(4);
    const u32 flags = reader.Big<u32>();
    if ((!sound.allowVariableRate && (flags & kRateKind) == kVariableRate) ||
        (!sound.allowRateChange && (flags & kChangesRate)))
      excluded.push_back(SubtypeOf(component));
  }
  return excluded;
}

}  // namespace

bool IsAllowed(const Sound& sound, FourCC format) {
  if (!sound.allowedFormats) return true;
  for (ByteReader codes(*sound.allowedFormats); codes.Remaining() >= sizeof format;)
    if (codes.Little<FourCC>() == format) return true;
  return false;
}

bool HasSoundCompressor(FourCC format) { return FirstOf('scom', format) != 0; }

std::string FormatName(FourCC format) {
  if (settings::IsUncompressedSound(format)) return {};
  Component codec = FirstOf('scom', format);
  if (!codec) codec = FirstOf('sdec', format);
  if (!codec) return {};
  const OwnedHandle name = NewHandle({});
  ComponentSpec spec;
  HostComponentGetDescription(codec, &spec, name.Get());
  const std::string_view text = TextInField(HandleBytes(name.Get()));
  return text.empty() ? CodeText(format) : std::string(text);
}

std::vector<FourCC> OfferedFormats(const Sound& sound) {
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
