#pragma once

#include <cstdlib>

#include "codecs/macroblocks/frame_request.h"
#include "codecs/shell/compress_request.h"
#include "support/numbers.h"

// What the shells of the compressors that stand on codecs/macroblocks/ take from a request, and
// what they tell of a frame.

constexpr u8 kKeyFrameSimilarity = 0, kPredictedSimilarity = 0x80, kUnchangedSimilarity = 0xFF;

constexpr u8 SimilarityOf(macroblocks::FrameKind kind) {
  using enum macroblocks::FrameKind;
  if (kind == kEmpty) return kUnchangedSimilarity;
  return kind == kKey ? kKeyFrameSimilarity : kPredictedSimilarity;
}

constexpr u32 kBestQuality = 1023;

constexpr int PercentOfQuality(u32 quality) {
  return static_cast<int>((std::min(quality, kBestQuality) * 100 + 512) >> 10);
}

inline macroblocks::RateRequest RateRequestOf(const FrameCompressRequest& request) {
  constexpr i32 kUsualKeyFrameRate = 1000;
  macroblocks::RateRequest rate{.quality = PercentOfQuality(request.spatialQuality),
                                .keyFrameRate = kUsualKeyFrameRate};
  if (const DataRateParams* limit = request.dataRate) {
    rate.dataRate = limit->dataRate;
    rate.keyFrameRate = Saturate<i32>(limit->keyFrameRate);
    if (limit->frameDuration != 0)
      rate.framesPerSecond = static_cast<f32>(1000.0 / limit->frameDuration);
  }
  return rate;
}

inline bool AsksForKeyFrame(const FrameCompressRequest& request) {
  return request.temporalQuality == 0 ||
         (request.callerFlags & FrameCompressRequest::kForceKeyFrame);
}

// SVQ1 and SVQ3 answer a frame's size where the request has its buffer's. A caller that keeps one
// request for a sequence hands that size in with the next frame, and still means the room that it
// gave at first. In any other request the size is a limit, so each sequence begins without answer.
class AnsweredSize {
 public:
  void TakeBack(FrameCompressRequest& request) const {
    if (&request == request_ && request.data == buffer_ && request.bufferSize == frameSize_)
      request.bufferSize = room_;
  }

  void Answer(FrameCompressRequest& request, std::size_t frameSize) {
    request_ = &request;
    buffer_ = request.data;
    room_ = request.bufferSize;
    request.bufferSize = frameSize_ = static_cast<i32>(frameSize);
  }

 private:
  const FrameCompressRequest* request_ = nullptr;
  const u8* buffer_ = nullptr;
  i32 room_ = 0, frameSize_ = 0;
};

constexpr bool IsPackedYuv(FourCC format) { return format == 'yuvs' || format == 'yuvu'; }

// RGB of 24 or 32 bits, 'yuvs' or 'yuvu'.
inline bool IsTrueColourOrYuv(const PixMap& map) {
  const FourCC format = FormatOf(map);
  return IsPackedYuv(format) ||
         ((format == 24 || format == 32) && map.pixelSize == static_cast<i16>(format));
}

// Of the description's size, as far as the source map has it. Takes 'yuvs', 'yuvu' and RGB of 16,
// 24 and 32 bits.
inline Status SourcePixelsOf(const FrameCompressRequest& request,
                             macroblocks::SourcePixels& pixels) {
  using enum macroblocks::SourceFormat;
  const PixMap& map = request.source;
  if (map.pixelSize != 16 && map.pixelSize != 24 && map.pixelSize != 32) return kDepthUnsupported;
  if (IsPackedYuv(map.pixelFormat))
    pixels.format = map.pixelFormat == 'yuvs' ? kYuvs : kYuvu;
  else
    pixels.format = map.pixelSize == 32 ? kArgb : map.pixelSize == 24 ? kRgb : kRgb555;

  const MapRows rows = RowsOf(map);
  const ImageFormatDesc& description = DescriptionOf(request.description);
  pixels.bytes = {rows.first, rows.rowBytes};
  pixels.width = std::min<int>(description.width, map.bounds.right - map.bounds.left);
  pixels.height = std::min<int>(description.height, map.bounds.bottom - map.bounds.top);
  if (pixels.width < 1 || pixels.height < 1) return kBadParameter;
  return std::abs(rows.rowBytes) < BytesOfRow(pixels.format, pixels.width) ? kBadParameter
                                                                           : kSuccess;
}
