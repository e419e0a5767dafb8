#pragma once

#include "host/owned_handle.h"
#include "settings/settings_chain.h"

namespace settings {

// What a client has set. Default settings replace it, also where they are only to add what is
// missing beside it.
class KeptSettings {
 public:
  explicit KeptSettings(Instance settings);

  // Where a client had set nothing, the defaults stay.
  ComponentResult PutBack() const;
  // Only the compressor that was chosen, with its options and colours.
  ComponentResult PutBackCompressor() const;

 private:
  Instance settings_;
  SettingsChain chain_;
  OwnedHandle options_, colours_;
};

}  // namespace settings
