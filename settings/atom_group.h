#pragma once

#include <span>
#include <vector>

#include "host/atom_containers.h"
#include "support/byte_order.h"

// Each settings component keeps its values in a container as the children of one root atom.
namespace settings {

// Adds the root atom, and then children until one fails.
class AtomGroupWriter {
 public:
  AtomGroupWriter(AtomContainer container, FourCC group, Atom within = 0) : container_(container) {
    status_ = HostAtomAddChild(container, within, group, 1, 0, 0, nullptr, &parent_);
  }

  // A group within this one, good until this one gets another child. It has a result of its own.
  AtomGroupWriter AddGroup(FourCC group) { return {container_, group, parent_}; }

  void Add(FourCC type, std::span<const u8> data) {
    if (status_ == kSuccess)
      status_ = HostAtomAddChild(container_, parent_, type, 1, 0, static_cast<u32>(data.size()),
                                 data.data());
  }

  template <std::integral T>
  void AddBig(FourCC type, T value) {
    u8 bytes[sizeof value];
    StoreBig(bytes, value);
    Add(type, bytes);
  }

  // The atom that ends a group.
  void AddVersion(u32 componentVersion) { AddBig('vers', u64{componentVersion} << 32 | 0x10000); }

  Status Result() const { return status_; }

 private:
  AtomContainer container_;
  Atom parent_ = 0;
  Status status_;
};

// A copy of all bytes of an atom; none when they cannot be reached.
inline std::vector<u8> AtomBytes(AtomContainer container, Atom atom) {
  u32 size = 0;
  void* data = nullptr;
  if (HostAtomDataPointer(container, atom, &size, &data) != kSuccess || !data) return {};
  const u8* bytes = static_cast<const u8*>(data);
  return {bytes, bytes + size};
}

}  // namespace settings
