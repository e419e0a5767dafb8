/*
 * Turns a whole frame into a picture, one segment at a time. Each segment is read into a buffer
 * that the next one reuses, its macroblocks are transformed in place, and their samples then go
 * straight to their place in the picture. The pixel writer is chosen once, in the constructor, and
 * decoding changes nothing in the decoder.
 */
#include "codecs/dv/decoder/decoder.h"

#include "codecs/dv/decoder/inverse_dct.h"
#include "codecs/dv/decoder/segment_reader.h"

namespace dv {

Decoder::Decoder(Variant variant, PixelFormat format, PictureSize size, f64 gamma)
    : variant_(variant),
      format_(format),
      size_(size),
      luma_(format, gamma),
      write_(PixelWriterFor(format, variant.sampling, size)) {}

bool Decoder::Decode(std::span<const u8> frame, Picture picture) const {
  if (frame.size() < FrameBytes(variant_.system) || !picture.Holds(Height(), LineBytes()))
    return false;
  DecodedSegment segment;
  for (int sequence = 0; sequence < SequenceCount(variant_.system); ++sequence)
    for (const int number : kSegmentOrder) {
      const int firstBlock = number * kSegmentBlocks;
      const std::size_t at = sequence * kSequenceBytes + VideoBlock(firstBlock);
      ReadSegment(frame.subspan(at).first<kSegmentBytes>(), size_, segment);
      for (int m = 0; m < kSegmentBlocks; ++m) {
        Transform(segment.macroblocks[m]);
        Write(segment.macroblocks[m], PlaceOfMacroblock(variant_, sequence, firstBlock + m),
              picture);
      }
    }
  return true;
}

void Decoder::Transform(DecodedMacroblock& macroblock) const {
  // The writer then wants 8 chroma samples a row, so chroma stops at the field size: 4 rows of 8
  // instead of 4 of 4.
  const bool keepsChromaWidth =
      size_ == PictureSize::kHalf && KeepsChromaWidth(format_, variant_.sampling);
  const PictureSize chromaSize = keepsChromaWidth ? PictureSize::kField : size_;
  for (int luma = 0; luma < kLumaBlocks; ++luma) {
    InverseDct(macroblock[luma], size_);
    luma_.Apply(macroblock[luma].values);
  }
  InverseDct(macroblock[kCrBlock], chromaSize);
  InverseDct(macroblock[kCbBlock], chromaSize);
}

void Decoder::Write(const DecodedMacroblock& macroblock, MacroblockPlace place,
                    Picture picture) const {
  const int across = kPictureWidth / Width(), down = PictureHeight(variant_.system) / Height();
  u8* const first = picture.bytes.data() + place.y / down * picture.rowBytes +
                    place.x / across * BytesPerPixel(format_);
  // Blocks 2 and 3 lie 16 pixels to the right in 4:1:1, but 8 lines below in 4:2:0 and in folded
  // macroblocks; each distance shrinks with its own direction of the picture.
  const bool sideBySide = variant_.sampling == Sampling::k411 && !place.folded;
  const std::size_t toSecond =
      sideBySide ? 16 / across * BytesPerPixel(format_) : 8 / down * picture.rowBytes;
  write_(macroblock, first, first + toSecond, picture.rowBytes);
}

}  // namespace dv
