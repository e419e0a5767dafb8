/*
 * Reads and writes the properties of an open instance by their four-character types. Types with a
 * size from SizeOfValue are plain numbers and go through GetValue and SetValue, which hold the
 * defaults and limits; the others are handled one by one in the two switches. Contents of handles
 * are copied on the way in, so the instance keeps bytes and not the caller's handle. The list of
 * offered formats can be read but not set.
 */
#include <cstring>

#include "settings/information_values.h"
#include "settings/sound_compressors.h"
#include "settings/stdsound1/instance.h"

namespace stdsound1 {
namespace {

using settings::Give;
using settings::GiveBytes;
using settings::Take;
using Bytes = std::optional<std::vector<u8>>;  // what a handle holds, if there is one

// A null handle stands for bytes that were never set, which keeps them apart from bytes that are
// set but empty.
ComponentResult GiveIfThere(void* value, const Bytes& bytes) {
  return bytes ? GiveBytes(value, *bytes) : Give(value, Handle{});
}

Bytes GivenBytes(const void* value) {
  const Handle handle = settings::GivenHandle(value);
  if (!handle) return std::nullopt;
  const std::span<const u8> bytes = HandleBytes(handle);
  return std::vector(bytes.begin(), bytes.end());
}

ComponentResult GiveOfferedFormats(const Sound& sound, void* value) {
  // Written first, so that the caller finds a null handle when there is nothing to offer.
  Give(value, Handle{});
  const std::vector<FourCC> formats = OfferedFormats(sound);
  if (formats.empty()) return 0;
  return GiveBytes(value, {reinterpret_cast<const u8*>(formats.data()), 4 * formats.size()});
}

ComponentResult SetFlatSettings(Sound& sound, const Bytes& flat) {
  // A null handle resets the settings to their defaults and also lifts the client's format list. A
  // chain that is not whole is refused before anything in the instance changes.
  const auto restored = flat ? Unflatten(*flat, settings::HasSoundCompressor) : SoundSettings{};
  if (!restored) return kBadParameter;
  sound.settings = *restored;
  if (!flat) sound.allowedFormats.reset();
  return 0;
}

// A null pointer withdraws the permission.
u8 GivenFlag(const void* value) { return value ? *static_cast<const u8*>(value) : 0; }

}  // namespace

ComponentResult GetInformation(Sound* sound, FourCC type, void* value) {
  if (!value) return kBadParameter;
  if (const u32 size = SizeOfValue(type)) {
    // Never reads as 0 for an unset format, rate, sample size or channel count, since the default
    // takes its place. The result is narrowed to the size of the type, so that a 2-byte variable
    // of the caller is not overrun.
    const u32 number = GetValue(sound->settings, type);
    return size == 2 ? Give(value, static_cast<u16>(number)) : Give(value, number);
  }
  switch (type) {
    case 'cdec':
      return GiveIfThere(value, sound->settings.codecSettings);
    case 'ssta':
      return GiveBytes(value, Flatten(sound->settings));
    case 'ctyl':
      return GiveIfThere(value, sound->allowedFormats);
    case 'avai':
      return GiveOfferedFormats(*sound, value);
    case 'cvbr':
      return Give(value, sound->allowVariableRate);
    case 'rcok':
      return Give(value, sound->allowRateChange);
    case 'pref':
      return Give(value, sound->prefFlags);
    case 'xprc':
      return Give(value, sound->dialogClient);
    case 'shee':
      return Give(value, sound->sheet);
    default:
      return kInformationUnsupported;
  }
}

ComponentResult SetInformation(Sound* sound, FourCC type, const void* value) {
  if (const u32 size = SizeOfValue(type)) {
    if (!value) return kBadParameter;
    u32 number = 0;
    // Only as many bytes as the type has are read from the caller. On a little-endian machine a
    // 2-byte value lands in the low half: 02 00 becomes 2, because the rest of the number was
    // zeroed.
    std::memcpy(&number, value, size);
    return SetValue(sound->settings, type, number, settings::HasSoundCompressor);
  }
  switch (type) {
    case 'cdec':
      sound->settings.codecSettings = GivenBytes(value);
      return 0;
    case 'ssta':
      return SetFlatSettings(*sound, GivenBytes(value));
    case 'ctyl':
      sound->allowedFormats = GivenBytes(value);
      return 0;
    case 'cvbr':
      sound->allowVariableRate = GivenFlag(value);
      return 0;
    case 'rcok':
      sound->allowRateChange = GivenFlag(value);
      return 0;
    case 'pref':
      return Take(sound->prefFlags, value);
    case 'xprc':
      sound->dialogClient = settings::DialogClient::Given(value);
      return 0;
    case 'shee':
      return Take(sound->sheet, value);
    default:
      return kInformationUnsupported;
  }
}

}  // namespace stdsound1
