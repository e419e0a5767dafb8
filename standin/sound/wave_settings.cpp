#include "standin/sound/wave_settings.h"

#include "standin/memory/heap.h"
#include "support/atoms.h"

std::span<const u8> WaveSettingsAt(const void* chain) {
  if (const Handle handle = heap.HandleOfContents(chain)) return heap.Contents(handle);
  constexpr std::size_t kMostBytes = 4096, kHeaderBytes = 8;
  const std::span<const u8> most(static_cast<const u8*>(chain), kMostBytes);
  AtomWalker walker(most);
  std::size_t size = 0;
  for (auto atom = walker.Next(); atom && atom->type != 0; atom = walker.Next())
    size += kHeaderBytes + atom->data.size();
  return most.first(std::min(size + kHeaderBytes, kMostBytes));
}

std::optional<std::endian> ByteOrderIn(std::span<const u8> settings) {
  AtomWalker walker(settings);
  for (auto atom = walker.Next(); atom && atom->type != 0; atom = walker.Next())
    if (atom->type == 'enda' && atom->data.size() >= 2)
      return atom->data[1] != 0 ? std::endian::little : std::endian::big;
  return std::nullopt;
}

std::vector<u8> ByteOrderSettings(FourCC code, std::endian order) {
  u8 name[sizeof code];
  StoreBig(name, code);
  const u8 isLittle[] = {0, order == std::endian::little};
  AtomBuilder settings;
  settings.Add('frma', name);
  settings.Add('enda', isLittle);
  settings.Add(0, {});
  return settings.Bytes();
}
