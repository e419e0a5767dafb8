#pragma once

#include "codecs/h263/picture_format.h"
#include "codecs/macroblocks/half_pel_planes.h"
#include "codecs/macroblocks/residual.h"

namespace h263 {

// The picture that predictions are taken from, with its samples at all half positions.
class ReferencePicture {
 public:
  using Memory = std::array<PictureMemory, 3>;

  // The picture has its edges repeated. It and the memory must outlast this.
  ReferencePicture(const ConstPicture& picture, PictureFormat format, Memory& memory)
      : ReferencePicture(picture, format.Layout().Over<u8>(memory[0]),
                         format.Layout().Over<u8>(memory[1]), format.Layout().Over<u8>(memory[2])) {
  }

  const ConstPlane& Luma() const { return whole_; }

  // Vectors are in half samples, and lead no further than into the border.
  macroblocks::ConstSamples MovedLuma(Place place, MotionVector vector) const {
    return luma_.At(2 * kMacroblockSize * place.column + vector.x,
                    2 * kMacroblockSize * place.row + vector.y);
  }

  macroblocks::MacroblockSamples Prediction(Place place, MotionVector vector) const {
    constexpr int kHalf = macroblocks::kBlockSize;
    const macroblocks::ConstSamples luma = MovedLuma(place, vector);
    const int x = kMacroblockSize * place.column + ForChroma(vector.x);
    const int y = kMacroblockSize * place.row + ForChroma(vector.y);
    return {luma,         luma.At(kHalf, 0), luma.At(0, kHalf), luma.At(kHalf, kHalf),
            cb_.At(x, y), cr_.At(x, y)};
  }

 private:
  ReferencePicture(const ConstPicture& picture, const Picture& right, const Picture& below,
                   const Picture& diagonal)
      : whole_(picture.luma),
        luma_(picture.luma, right.luma, below.luma, diagonal.luma),
        cb_(picture.cb, right.cb, below.cb, diagonal.cb),
        cr_(picture.cr, right.cr, below.cr, diagonal.cr) {}

  // One, two and three quarters of a chroma sample all count as a half.
  static int ForChroma(int component) { return 2 * (component >> 2) + (component % 4 != 0); }

  ConstPlane whole_;
  macroblocks::HalfPelPlanes luma_, cb_, cr_;
};

}  // namespace h263
