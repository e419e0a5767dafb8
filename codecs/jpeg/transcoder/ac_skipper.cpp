#include "codecs/jpeg/transcoder/ac_skipper.h"

namespace jpeg {

AcSkipper::AcSkipper(const HuffmanCodes& codes) {
  decoder_.Build(codes);
  for (u32 window = 0; window < strides_.size(); ++window) {
    Stride& stride = strides_[window];
    while (stride.bits < kWindow && stride.coefficients < 64) {
      // Only the code has to lie in the window: the bits of its value are not looked at.
      const u32 bits = window << (32 - kWindow + stride.bits);
      const unsigned codeLength = decoder_.Decode(bits).codeLength;
      if (codeLength == 0 || stride.bits + codeLength > kWindow) break;
      const Stride next = One(bits);
      stride = {u8(stride.bits + next.bits), u8(stride.coefficients + next.coefficients),
                stride.coefficients};
    }
  }
}

}  // namespace jpeg
