#pragma once

#include <memory>
#include <optional>

#include "codecs/jpeg/band_coder.h"
#include "codecs/jpeg/scan_header.h"

// The road of a frame: here its format is chosen and its headers are written (scan_header.h), then
// band_coder.h goes through its MCUs. Each is read from the source (mcu_input.h), transformed and
// quantised (forward_dct.h), coded (scan_coder.h, block_coder.h) and handed to the caller
// (codecs/frame_output.h).
namespace jpeg {

enum class RtpMode : u8 { kOff, kWithRestarts, kWithoutRestarts };

// One compressor: its settings, which hold for every later frame, and the frame under way.
struct JpegEncoderContext {
  StreamFormat stream = StreamFormat::kJpeg;
  std::optional<Sampling> sampling;  // none: the quality decides
  u16 restartInterval = 0;           // in MCUs; 0 = none
  RtpMode rtpMode = RtpMode::kOff;
  u8 fieldCount = 2;          // Motion-JPEG only, like the order
  bool evenRowsFirst = true;  // the first field has rows 0, 2, ...
  HuffmanTables huffman = StandardHuffmanTables();
  std::array<std::optional<QuantTable>, 2> quantisers;  // custom ones, luminance and chrominance

  FrameOutput output;
  std::unique_ptr<ScanCoder> coder;  // there from the first band to the last
};

// One band of a frame. A Motion-JPEG frame comes in one.
struct BandRequest {
  SourceRows source;
  bool firstBand, lastBand;

  int frameHeight;
  bool gray;
  u32 quality;  // 0 to 1024
  u16 horizontalDpi, verticalDpi;
  Attachments attachments;

  std::span<u8> destination;  // without a flush procedure the same for every band of a frame
  DataFlusher flush;
  Progress progress;
};

// The most that a frame should take with the compressor's settings.
i32 LargestFrame(const JpegEncoderContext& context, int width, int height, bool gray, u32 quality,
                 const Attachments& attachments = {});

// After the last band, whatever the status, frameSize tells the bytes of the whole frame.
Status JpegBandCompress(JpegEncoderContext& context, const BandRequest& request, u32& frameSize);

}  // namespace jpeg
