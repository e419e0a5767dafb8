#include "settings/sound_compressors.h"

#include <new>

#include "host/handle_bytes.h"
#include "support/byte_reader.h"

namespace settings {

// A lack of memory must not pass for something that the codec does not do.
u32 FlagsOfSoundCodec(Component codec) {
  OwnedHandle published;
  if (HostComponentFetchPublicResource(codec, 'snfo', 1, published.Out()) == kOutOfMemory)
    throw std::bad_alloc();
  ByteReader reader(HandleBytes(published.Get()));
  reader.Skip(4);
  return reader.Big<u32>();
}

bool CompressorChangesRate(FourCC format) {
  const ComponentSpec search{'scom', format, 0, 0, 0};
  const Component codec = HostComponentNextMatch(0, &search);
  return codec && (FlagsOfSoundCodec(codec) & kChangesRate);
}

}  // namespace settings
