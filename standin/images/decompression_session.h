#pragma once

#include "host/sessions.h"
#include "standin/images/frame_decompressor.h"
#include "standin/images/pixel_buffers.h"

struct DecompressionOptionsRecord {
  Status Set(FourCC propertyClass, FourCC id, u32 size, const void* value);

  DecodingWishes wishes;
  FourCC apertureMode = 0;
};

// A decompressor that hands each frame to a procedure, in a pixel buffer that nobody else holds.
struct DecompressionSessionRecord {
 public:
  DecompressionSessionRecord(ImageDescHandle description, const DecompressionOptionsRecord& options,
                             const DecodedFrameCallback& callback);
  Status Begin(KWDictionary attributes);

  // The client's procedure runs last, and may release the session.
  Status Decode(std::span<const u8> data, const FrameTimeRecord* time, void* sourceRefCon);

  bool deliversDamagedFrames = false;

 private:
  Aperture ApertureOfBuffers() const;

  FrameDecompressor decompressor_;
  FourCC apertureMode_;
  DecodedFrameCallback callback_;
  BufferAttributes attributes_;
  CountedObject<PixelBufferRecord> buffer_;  // of the last frame
};
