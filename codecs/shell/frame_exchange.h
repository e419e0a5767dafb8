/*
 * Translates the host's compression request into the encoders' frame request and reports the kind
 * of the finished frame in the host's terms. FrameOf reads temporal quality 0 as the wish for a
 * key frame. ReportTemporalQuality overwrites that same field with its answer, so it must run
 * after FrameOf.
 */
#pragma once

#include "codecs/macroblocks/frame_request.h"
#include "codecs/macroblocks/grid.h"
#include "codecs/shell/video_request.h"

// Between the host's request and the encoders of H.261 and H.263.

constexpr u32 kPredictedTemporalQuality = 512;

inline macroblocks::Size DescribedSize(const FrameCompressRequest& request) {
  const ImageFormatDesc& description = DescriptionOf(request.description);
  return {description.width, description.height};
}

inline macroblocks::FrameRequest FrameOf(const FrameCompressRequest& request,
                                         const macroblocks::SourcePixels& source) {
  macroblocks::FrameRequest frame{
      .source = source,
      .number = request.frameNumber,
      .spatialQuality = request.spatialQuality,
      .wantsKeyFrame = request.temporalQuality == 0,
      .forcesKeyFrame = (request.callerFlags & FrameCompressRequest::kForceKeyFrame) != 0,
      .fast = (request.callerFlags & FrameCompressRequest::kFast) != 0};
  if (const DataRateParams* limit = request.dataRate) {
    frame.milliseconds = limit->frameDuration;
    frame.keyFrameRate = limit->keyFrameRate;
    // Bytes become bits and milliseconds become seconds: 24000 with a duration of 40 gives 192000
    // and 0.04. A rate without a duration is only flagged.
    if (limit->dataRate > 0 && limit->frameDuration > 0)
      frame.dataRate = {limit->dataRate * 8.0, limit->frameDuration / 1000.0};
    else
      frame.hasUntimedRate = limit->dataRate > 0;
  }
  return frame;
}

inline void ReportTemporalQuality(FrameCompressRequest& request, macroblocks::FrameKind kind) {
  request.temporalQuality = kind == macroblocks::FrameKind::kKey ? 0 : kPredictedTemporalQuality;
}
