/*
 * Turns stored settings into the progress record, colour table, compressor and codec instance that
 * compression calls take.
 */
#include "settings/stdc/compression_arguments.h"

#include "host/image_codec_calls.h"
#include "host/owned_instance.h"
#include "settings/image_compressors.h"

namespace stdc {

const CodecProgressRecord* ProgressArgument(const Settings& settings) {
  if (!settings.progress.proc) return nullptr;
  if (IsMinusOne(settings.progress.proc))
    return reinterpret_cast<const CodecProgressRecord*>(settings.progress.proc);
  return &settings.progress;
}

ColourTable ColoursForDepth(const Settings& settings, i16 depth) {
  const ColourTable table = settings.colourTable.Get();
  if (!table || depth == 0) return table;
  // The size field is one less than the number of entries. A table with size 255 has 256 entries:
  // depth 8 gives 256 colours and keeps it, depth 4 gives 16 and drops it. The remainder makes
  // depth 40 count as 8.
  const u32 entries = static_cast<ColourTableRecord*>(*table)->size + 1u;
  const u32 colours = u32{1} << (static_cast<u16>(depth) % 32);
  return colours < entries ? nullptr : table;
}

Component FindCodec(const SettingsChain& chain, const SptlRecord& sptl) {
  return ChosenImageCompressor(sptl.codec, sptl.codecType, chain.Read<FourCC>('cmfr').value_or(0));
}

Instance OpenCodecWithSettings(Component codec, std::optional<std::span<const u8>> codecSettings) {
  if (codec == 0 || !codecSettings) return 0;
  const OwnedHandle handle = NewHandle(*codecSettings);
  OwnedInstance instance;
  ComponentResult result = HostComponentOpenInstanceOut(codec, instance.Out());
  if (result == kSuccess) result = CallImageCodecSetSettings(instance.Get(), handle.Get());
  // Lack of memory throws, while other failures return 0; either way OwnedInstance closes what was
  // opened.
  if (result == kOutOfMemory) throw std::bad_alloc();
  return result == kSuccess ? instance.Take() : 0;
}

}  // namespace stdc
