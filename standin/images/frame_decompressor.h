#pragma once

#include <optional>
#include <span>
#include <vector>

#include "standin/drawing/pixel_maps.h"
#include "standin/images/codecs.h"

// Drives an image decompressor: lets it draw whole frames into a buffer in one of the formats that
// it offers, and copies that to the destination, converted and scaled.
class FrameDecompressor {
 public:
  static constexpr u32 kHighAccuracy = 0x300;

  FrameDecompressor(ImageDescHandle description, u32 codec, u32 accuracy = kHighAccuracy);
  Status OpenStatus() const { return codec_.OpenStatus(); }

  Status Decompress(std::span<const u8> data, const PixMap& destination, const Rect* sourceRect,
                    const Rect& destinationRect, i16 mode, const Region* clip);

 private:
  Status ChooseFormat(const PixMap& destination);
  Status DrawFrame(std::span<const u8> data);

  CodecInstance codec_;
  ImageDescHandle description_;  // the caller's, used while this one lives
  u32 accuracy_;
  BandCapabilities capabilities_{};
  BandDecompressRequest request_{};
  std::optional<PixelStore> buffer_;
  FourCC destinationFormat_ = 0;
  u32 destinationSeed_ = 0;
  std::vector<u8> frameRecord_;
};

// From now on codecs get their data through a data-loading procedure, only as many bytes at a time
// as they ask for; false gives them the whole frame at once again.
void LoadDataInPieces(bool on);
