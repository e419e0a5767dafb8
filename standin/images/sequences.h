#pragma once

#include "host/drawing.h"
#include "standin/images/frame_compressor.h"
#include "standin/images/frame_decompressor.h"
#include "standin/memory/heap.h"

struct ImageSequenceRecord {
  using ObjectKind = ImageSequenceRecord;
  virtual ~ImageSequenceRecord() = default;
};

// The description stays the caller's, who sees the size of the last frame in it.
struct CompressionSequence : ImageSequenceRecord {
  CompressionSequence(FourCC codecType, Component codec) : compressor(codecType, codec) {}

  // Decides whether to ask for a key frame. A bufferSize of 0 says that any frame fits.
  Status Compress(const PixMap& source, const Rect* rect, u32 flags, void* data, i32 bufferSize,
                  FrameCompressor::Result& result);
  // The same as clients ask for it.
  Status CompressFrame(const PixMap& source, const Rect* rect, u32 flags, void* data, u32* size,
                       u8* similarity, const CodecCompletionRecord* completion);
  void CompletePendingFrame();

  FrameCompressor compressor;
  u32 temporalQuality = 0, keyFrameRate = 0, framesSinceKey = 0;
  bool started = false;
  DataRateParams dataRate{};
  CodecProgressRecord progress{};
  CodecCompletionRecord pendingCompletion{};
};

// One that draws a part of its pictures into a rectangle of a port.
struct DrawingSequence : ImageSequenceRecord {
  virtual Status Draw(std::span<const u8> data, const FrameTimeRecord* time) = 0;

  Port port = nullptr;
  Rect sourceRect{}, destinationRect{};
  i16 mode = 0;
};

struct DecompressionSequence : DrawingSequence {
  DecompressionSequence(ImageDescHandle description, const DecodingWishes& wishes)
      : decompressor(HeapHandle(DuplicateHandle(description)), wishes) {}

  Status Draw(std::span<const u8> data, const FrameTimeRecord*) override;

  FrameDecompressor decompressor;
};

// From now on a frame with a completion procedure stays pending when it is compressed.
void CompleteFramesLater(bool on);
