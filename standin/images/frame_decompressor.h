#pragma once

#include <optional>
#include <span>
#include <vector>

#include "standin/drawing/pixel_maps.h"
#include "standin/images/codecs.h"

struct DecodingWishes {
  u32 codec = 0;  // a component or instance; 0 = the first of the description's type
  u32 accuracy = kHighAccuracy;
  bool singleField = false;
  bool deinterlace = false;
};

// Drives an image decompressor: lets it draw whole frames into a buffer in one of the formats that
// it offers, and copies that to the destination, converted and scaled. Frames that the host's own
// decoder would only copy are read where they lie.
class FrameDecompressor {
 public:
  // The description is a copy that this one keeps; null says that there was no memory for it.
  explicit FrameDecompressor(HeapHandle description, const DecodingWishes& wishes = {});
  Status OpenStatus() const { return description_ ? codec_.OpenStatus() : kOutOfMemory; }

  ImageDescHandle Description() const { return description_.get(); }
  bool TreatsAlike(ImageDescHandle other) const;
  void SetDeinterlace(bool on);

  // Decodes the next frame as it suits the destination, which is not drawn into.
  Status Decode(std::span<const u8> data, const PixMap& destination, i16 mode);
  // What the last frame came to, also one that failed half way; null when that is nothing. It may
  // lie in the frame's data, and may be smaller than the description says.
  const PixMap* Picture() const;

  // Decodes and copies; sourceRect null = all of the picture.
  Status Decompress(std::span<const u8> data, const PixMap& destination, const Rect* sourceRect,
                    const Rect& destinationRect, i16 mode, const Region* clip);

 private:
  // What a codec is prepared for.
  struct Target {
    static Target Of(const PixMap& destination);
    bool operator==(const Target&) const = default;

    FourCC format;
    u32 colourSeed;
    Fixed gamma;
  };

  Status DecodeWithCodec(std::span<const u8> data, const PixMap& destination, i16 mode);
  Status Preflight(const PixMap& destination);
  void CorrectGamma(const Target& target);
  Status RenewBuffer(const PixMap& destination);
  Status DrawFrame(std::span<const u8> data);

  HeapHandle description_;
  DecodingWishes wishes_;
  CodecInstance codec_;
  BandCapabilities capabilities_{};
  BandDecompressRequest request_{};
  std::optional<Target> prepared_;
  std::optional<PixelStore> buffer_;
  std::optional<PixelStore> blended_;  // deinterlaced by the host, for a codec that does not
  std::vector<u8> frameRecord_;
};

// From now on codecs get their data through a data-loading procedure, only as many bytes at a time
// as they ask for; false gives them the whole frame at once again.
void LoadDataInPieces(bool on);
