/*
 * Feeds arbitrary bytes to both conversions and stops when a format B result changes on a round
 * trip. The seeds are small frames made by the compressor in both formats, so that mutation starts
 * from whole input.
 */
#include "codecs/jpeg/frame_compressor.h"
#include "codecs/jpeg/transcoder/transcoding_testing.h"
#include "support/fuzz_target.h"

using namespace jpeg;
using Bytes = std::vector<u8>;

// What comes out as format B must be whole: it survives the way to format A and back.
int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  const Bytes frame(data, data + size);
  // These results are dropped: the calls are there to run the format B reader on arbitrary bytes,
  // with both ways of finding the data's end.
  ToA(frame);
  ToA(frame, FieldSizes::kWrong);
  const Bytes inB = ToB(frame);
  // An empty result means a refused frame, which has nothing to compare.
  if (!inB.empty() && ToB(ToA(inB)) != inB) __builtin_trap();
  return 0;
}

std::vector<Bytes> FuzzSeeds() {
  Bytes pixels(4 * 20 * 18);
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(i * i / 50);
  BandRequest request{};
  request.source = {SourceFormat::kArgb, pixels.data(), 4 * 20, 20, 18};
  request.firstBand = request.lastBand = true;
  request.frameHeight = 18;
  request.quality = 512;

  std::vector<Bytes> seeds;
  for (const StreamFormat stream : {StreamFormat::kMotionJpegA, StreamFormat::kMotionJpegB})
    for (const u16 restartInterval : {0, 1}) {
      JpegEncoderContext context;
      context.stream = stream;
      context.restartInterval = restartInterval;
      // Gray frames come without restart intervals, colour frames with one MCU to an interval.
      request.gray = restartInterval == 0;
      Bytes& frame = seeds.emplace_back(10000);
      request.destination = frame;
      u32 frameSize = 0;
      if (JpegBandCompress(context, request, frameSize) != kSuccess) __builtin_trap();
      frame.resize(frameSize);
    }
  return seeds;
}
