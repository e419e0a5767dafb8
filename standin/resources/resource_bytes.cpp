/*
 * Writes a set of resources as atoms and reads it back. The reader first looks for the leading
 * 'rsrc', then collects the items in their order, and gives either the whole set or nothing.
 */
#include "standin/resources/resource_bytes.h"

#include "support/atoms.h"

bool HasResourceSignature(std::span<const u8> beginning) {
  const std::optional<AtomView> first = AtomWalker(beginning).Next();
  return first && first->type == 'rsrc';
}

std::vector<u8> ResourceBytes(const ResourceSet& set) {
  AtomBuilder atoms;
  atoms.Add('rsrc', {});
  for (const Resource& resource : set.resources) {
    atoms.Open('item');
    atoms.Append(resource.type);
    atoms.Append(resource.id);
    // The length has one byte, so longer names lose what follows their 255th byte.
    const std::string name = resource.name.substr(0, UINT8_MAX);
    atoms.Append(static_cast<u8>(name.size()));
    for (const char character : name) atoms.Append(character);
    atoms.Append(resource.bytes);
    atoms.Close();
  }
  return std::move(atoms).Bytes();
}

std::optional<ResourceSet> ReadResourceBytes(std::span<const u8> bytes) {
  // No bytes at all pass here and give an empty set.
  if (!bytes.empty() && !HasResourceSignature(bytes)) return std::nullopt;
  ResourceSet set;
  AtomWalker atoms(bytes);
  while (const std::optional<AtomView> atom = atoms.Next()) {
    // Atoms of other types are passed over, the leading 'rsrc' among them.
    if (atom->type != 'item') continue;
    ByteReader reader(atom->data);
    const FourCC type = reader.Big<u32>();
    const i16 id = reader.Big<i16>();
    const std::span<const u8> name = reader.Take(reader.Big<u8>());
    const std::span<const u8> data = reader.Take(reader.Remaining());
    if (!reader.Ok()) return std::nullopt;
    set.resources.push_back({type, id, {data.begin(), data.end()}, {name.begin(), name.end()}});
  }
  // The walk also stops at a damaged atom, which only this question tells from the proper end.
  if (atoms.Damaged()) return std::nullopt;
  return set;
}
