/*
 * Looks up compressors of type 'imco' in the host's registry and decides which one settings mean
 * and which ones a list leaves out. For the latter, a compressor's published flags come first, and
 * the settings instance is asked for its choice only if they say hidden.
 */
#include "settings/image_compressors.h"

#include "host/atom_values.h"
#include "host/handle_bytes.h"
#include "host/preferences.h"
#include "host/settings_calls.h"
#include "settings/records.h"
#include "support/byte_reader.h"

Component FindImageCompressor(FourCC codecType, FourCC manufacturer) {
  const ComponentSpec search{'imco', codecType, manufacturer, 0, 0};
  return HostComponentNextMatch(0, &search);
}

Component ChosenImageCompressor(Component named, FourCC codecType, FourCC manufacturer) {
  // A named component is returned unchecked; IsImageCompressor is there for that. Type 0 would
  // match any compressor, so it finds none here.
  if (named != 0 || codecType == 0) return named;
  const Component made = FindImageCompressor(codecType, manufacturer);
  return made != 0 ? made : FindImageCompressor(codecType, 0);
}

bool IsImageCompressor(Component codec, FourCC codecType, FourCC manufacturer) {
  // Asking for its description would not do: an open instance has one too.
  const ComponentSpec search{'imco', codecType, manufacturer, 0, 0};
  for (Component found = 0; codecType != 0 && (found = HostComponentNextMatch(found, &search));)
    if (found == codec) return true;
  return false;
}

u32 GetCodecUIFlags(Component codec) {
  OwnedHandle resource;
  HostComponentFetchPublicResource(codec, 'thui', 1, resource.Out());
  ByteReader reader(HandleBytes(resource.Get()));
  // The flags are the second number. If the resource is missing or shorter than eight bytes, the
  // read gives 0.
  reader.Skip(4);
  return reader.Big<u32>();
}

bool CodecHiddenUnlessChosen(Component codec) { return GetCodecUIFlags(codec) & 1; }

bool CodecChoiceDiffers(Instance settings, Component codec, FourCC componentType) {
  if (!CodecHiddenUnlessChosen(codec)) return false;

  ComponentSpec spec{};
  HostComponentGetDescription(codec, &spec);
  settings::SptlRecord chosen{};
  // Settings that cannot tell their compressor count as naming another one, so a hidden compressor
  // stays hidden.
  if (CallStdCompressionGetInfo(settings, 'sptl', &chosen) != 0 || componentType != spec.type ||
      chosen.codecType != spec.subtype)
    return true;
  FourCC manufacturer = 0;
  // If the settings give no manufacturer, the codec type alone decides.
  return CallStdCompressionGetInfo(settings, 'cmfr', &manufacturer) == 0 &&
         manufacturer != spec.manufacturer;
}

bool ReadLegacyPreference() {
  AtomContainer preferences = nullptr;
  if (HostPreferenceContainerLock(&preferences) != kSuccess || !preferences) return false;
  const auto stored = AtomBytesInPlace(preferences, AtomAt(preferences, {'legc'}));
  // The bytes are read in place, so this has to come before the unlock.
  const bool wanted = stored && stored->size() == 4 && LoadLittle<u32>(stored->data()) != 0;
  HostPreferenceContainerUnlock(preferences, 0);
  return wanted;
}
