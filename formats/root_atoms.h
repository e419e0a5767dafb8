#pragma once

#include <string>

#include "host/atom_values.h"

// Settings that are stored as one atom each under the root of a container: a flag as a byte, a
// number big-endian, a text as its bytes, or not at all when it is empty. Their type has a function
// VisitAtoms(settings, visit), which calls visit(atom type, member) for each.
namespace formats {

class RootAtomWriter {
 public:
  explicit RootAtomWriter(AtomContainer container) : container_(container) {}

  void operator()(FourCC type, bool flag) { (*this)(type, u8{flag}); }
  void operator()(FourCC type, std::integral auto number) {
    if (status_ == kSuccess) status_ = AddNumberAtom(container_, 0, type, number);
  }
  void operator()(FourCC type, const std::string& text) {
    if (status_ != kSuccess || text.empty()) return;
    status_ =
        HostAtomAddChild(container_, 0, type, 1, 0, static_cast<u32>(text.size()), text.data());
  }

  Status Result() const { return status_; }

 private:
  const AtomContainer container_;
  Status status_ = kSuccess;
};

// Without its atom a flag or number stays as it is. Nothing is read behind one that is too short.
class RootAtomReader {
 public:
  explicit RootAtomReader(AtomContainer container) : container_(container) {}

  void operator()(FourCC type, bool& flag) {
    u8 byte = flag;
    (*this)(type, byte);
    flag = byte != 0;
  }
  void operator()(FourCC type, std::integral auto& number) {
    if (status_ == kSuccess) status_ = ReadNumberIfThere(container_, {type}, number);
  }
  void operator()(FourCC type, std::string& text) {
    if (status_ != kSuccess) return;
    const std::vector<u8> bytes = AtomBytes(container_, AtomAt(container_, {type}));
    text.assign(bytes.begin(), bytes.end());
  }

  Status Result() const { return status_; }

 private:
  const AtomContainer container_;
  Status status_ = kSuccess;
};

// Selector 140, for a record with a member `settings`.
template <class Record>
ComponentResult GetRootAtoms(Record* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  RootAtomWriter writer(made.Get());
  VisitAtoms(exporter->settings, writer);
  if (writer.Result() == kSuccess) *container = made.Take();
  return writer.Result();
}

// Selector 141, likewise. After a failure the settings are as before.
template <class Record>
ComponentResult SetRootAtoms(Record* exporter, AtomContainer container) {
  if (!container) return kBadParameter;
  auto settings = exporter->settings;
  RootAtomReader reader(container);
  VisitAtoms(settings, reader);
  if (reader.Result() == kSuccess) exporter->settings = std::move(settings);
  return reader.Result();
}

}  // namespace formats
