#pragma once

#include <array>
#include <optional>

#include "host/components.h"
#include "host/length_prefixed.h"

namespace video_output {

using ClientName = std::array<u8, kTextFieldSize>;  // length-prefixed

// Which client holds which output. There is one such list in a process: a handle in the component's
// reference word, which outlives the instances.
class OutputsInUse {
 public:
  Status Find(Instance self);

  std::optional<ClientName> HolderOf(u32 output) const;
  Status Enter(u32 output, const ClientName& client) const;
  void Remove(u32 output) const;

 private:
  struct Entry {
    u32 output;
    ClientName client;
  };

  std::span<const Entry> Entries() const;

  Handle entries_ = nullptr;
};

}  // namespace video_output
