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

struct DecompressionSequence : ImageSequenceRecord {
  DecompressionSequence(ImageDescHandle copy, Component codec, u32 accuracy)
      : description(copy), decompressor(copy, codec, accuracy) {}
  ~DecompressionSequence() override { heap.ReleaseHandle(description); }

  Status DecompressFrame(const void* data, u32 size, u16* outFlags,
                         const CodecCompletionRecord* completion);

  ImageDescHandle description;
  FrameDecompressor decompressor;
  Port port = nullptr;
  Rect sourceRect{}, destinationRect{};
  i16 mode = 0;
};

// From now on a frame with a completion procedure stays pending when it is compressed.
void CompleteFramesLater(bool on);
