#pragma once

#include <optional>

#include "standin/drawing/pixel_maps.h"
#include "standin/images/codecs.h"

// Drives an image compressor: asks how it wants its source, converts, scales and pads the source to
// that, and hands it over as one band a frame.
class FrameCompressor {
 public:
  struct Settings {
    ImageSequence sequence = nullptr;
    ImageDescHandle description;
    u32 spatialQuality = 0;
    u32 temporalQuality = 0;  // 0 = key frames only
    i16 depth = 0;            // 0 = what suits source and codec
    u32 flags = 0;
    ColourTable colours = nullptr;
  };

  FrameCompressor(FourCC codecType, u32 codec) : codec_('imco', codecType, codec) {}
  Status OpenStatus() const { return codec_.OpenStatus(); }

  Status SetCodecSettings(Handle settings);  // which a codec without any ignores

  // Fills the description for pictures like the source and asks the codec for its wishes. Sources
  // of another size are scaled to that of this one.
  Status Begin(FourCC codecType, const PixMap& source, const Rect* rect, const Settings& settings);

  u32 LargestFrameSize();  // as the codec says

  struct Output {
    u8* data;
    i32 bufferSize;  // 0 = as large as the codec says that a frame can get
    CodecFlushRecord flush;
    CodecProgressRecord progress;
    DataRateParams* dataRate;
  };
  struct Result {
    u32 size;
    u8 similarity;
  };
  // The codec is asked for a key frame; kForceKeyFrame among the flags leaves it no choice.
  Status Compress(const PixMap& source, const Rect* rect, bool keyFrame, u32 flags,
                  const Output& output, Result* result);

 private:
  Status MakeRoomFor(const PixMap& source);
  Status ConvertSource(const PixMap& source, const Rect& rect);

  CodecInstance codec_;
  Settings settings_;
  BandCapabilities capabilities_{};
  FrameCompressRequest wishes_{};     // as selector 3 left it
  PixMapExtension extension_{};  // shown in place of that of a source without a gamma
  i32 width_ = 0, height_ = 0;        // of the pictures that the codec gets
  std::optional<PixelStore> current_;
  std::optional<PixelStore> previous_;  // of the last frame that the codec took
  i32 frameNumber_ = 0;
};

// A progress argument may be null or -1, which asks for the host's own display; it has none.
CodecProgressRecord ProgressOf(const CodecProgressRecord* progress);
