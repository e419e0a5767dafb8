#pragma once

#include <span>

#include "codecs/dv/decoder/luma_map.h"
#include "codecs/dv/decoder/picture.h"
#include "codecs/dv/decoder/pixel_writer.h"

// The road of a frame, a segment at a time: segment_reader reads the coefficients of five
// macroblocks, inverse_dct makes samples of them, luma_map fits luma to the destination, and
// pixel_writer writes the pixels.
namespace dv {

// Decodes frames of one variant into pictures of one format and size.
class Decoder {
 public:
  Decoder(Variant variant, PixelFormat format, PictureSize size = PictureSize::kFull,
          f64 gamma = 1);

  PixelFormat Format() const { return format_; }
  int Width() const { return WidthOf(size_); }
  int Height() const { return HeightOf(size_, variant_.system); }
  std::size_t LineBytes() const { return Width() * BytesPerPixel(format_); }

  // Takes the video blocks in whatever state they are. False, and nothing written, when the frame
  // is cut or the picture too small.
  bool Decode(std::span<const u8> frame, Picture picture) const;

 private:
  void Transform(DecodedMacroblock& macroblock) const;
  void Write(const DecodedMacroblock& macroblock, MacroblockPlace place, Picture picture) const;

  Variant variant_;
  PixelFormat format_;
  PictureSize size_;
  LumaMap luma_;
  PixelWriter write_;
};

}  // namespace dv
