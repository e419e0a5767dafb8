#pragma once

#include "codecs/dv/frame_layout.h"

namespace dv {

// The codec information that compressor and decompressor of a variant answer.
constexpr i16 TraitsResource(Variant variant) {
  if (variant.system == System::k525x60) return -19107;
  return variant.sampling == Sampling::k420 ? -19091 : -18068;
}

}  // namespace dv
