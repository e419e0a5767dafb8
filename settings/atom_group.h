#pragma once

#include "host/atom_values.h"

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

  template <std::integral Number>
  void AddBig(FourCC type, Number number) {
    if (status_ == kSuccess) status_ = AddNumberAtom(container_, parent_, type, number);
  }

  // The atom that ends a group.
  void AddVersion(u32 componentVersion) { AddBig('vers', u64{componentVersion} << 32 | 0x10000); }

  Status Result() const { return status_; }

 private:
  AtomContainer container_;
  Atom parent_ = 0;
  Status status_;
};

}  // namespace settings
