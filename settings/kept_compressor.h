#pragma once

#include <optional>

#include "host/owned_handle.h"
#include "settings/records.h"

namespace settings {

// The compressor that a client has chosen, with its options and colours. Default settings replace
// it, also where they are only to add what is missing beside it.
class KeptCompressor {
 public:
  explicit KeptCompressor(Instance settings);

  // Where none was chosen, the defaults stay.
  ComponentResult PutBack() const;

 private:
  Instance settings_;
  std::optional<SptlRecord> sptl_;
  FourCC manufacturer_ = 0;
  OwnedHandle options_, colours_;
};

}  // namespace settings
