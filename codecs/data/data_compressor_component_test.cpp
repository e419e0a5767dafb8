/*
 * Opens the zlib and MLZ compressors through the host's component calls and checks the sizes,
 * status codes and bytes that a client gets back. Both tests compress the same generated source.
 * The zlib test compares a stream made in one call with one made in two steps, while the MLZ test
 * expands its stream in place. Each test closes the instance it opened.
 */
#include <zlib.h>

#include <vector>

#include "codecs/data/mlz_expander_testing.h"
#include "host/data_compressor_calls.h"
#include "standin/host_testing.h"

// The data compressors as the host's clients see them.

namespace {

using Bytes = std::vector<u8>;

class DataCompressors : public HostTest {
 protected:
  static Instance Open(FourCC format) {
    const Instance compressor = HostComponentOpenDefault('dcmp', format);
    EXPECT_NE(compressor, 0u);
    return compressor;
  }

  static u32 MaxSize(Instance compressor, u32 sourceSize) {
    u32 maximum = 0;
    EXPECT_EQ(CallDataCompressorGetMaxSize(compressor, sourceSize, &maximum), kSuccess);
    return maximum;
  }

  static Bytes Source() {
    Bytes source;
    // The first 23 values are 0 and the steps between values grow with i, so the source goes from
    // runs to quick changes.
    for (int i = 0; i < 20000; ++i) source.push_back(static_cast<u8>(i * i >> 9));
    return source;
  }
};

TEST_F(DataCompressors, DeflateBuffersAndStreams) {
  const Instance compressor = Open('zlib');
  EXPECT_EQ(MaxSize(compressor, 0), 16u);
  // 1000 + 1000 / 100 + 16. The next size would pass 32 bits and is held at the largest u32.
  EXPECT_EQ(MaxSize(compressor, 1000), 1026u);
  EXPECT_EQ(MaxSize(compressor, 0xFFFFFFFF), 0xFFFFFFFF);

  const Bytes source = Source();
  const u32 sourceSize = static_cast<u32>(source.size());
  Bytes whole(MaxSize(compressor, sourceSize));
  u32 size = 0, extra = 1;
  ASSERT_EQ(CallDataCompressorCompress(compressor, source.data(), sourceSize, whole.data(),
                                       static_cast<u32>(whole.size()), &size, &extra),
            kSuccess);
  EXPECT_EQ(extra, 0u);
  whole.resize(size);
  // Two bytes of room leave the zlib stream unfinished, so the steps below also show that the next
  // stream starts afresh. What this call writes into whole are the bytes that already stand there.
  EXPECT_EQ(CallDataCompressorCompress(compressor, source.data(), sourceSize, whole.data(), 2,
                                       &size, &extra),
            kBadParameter);

  Bytes stream(whole.size() + 100);
  const u8* input = source.data();
  u8* output = stream.data();
  u32 inputSize = 5000, inputTotal = 0, outputSize = static_cast<u32>(stream.size()),
      outputTotal = 0;
  Bool8 done = 1;
  ASSERT_EQ(CallDataCompressorCompressPartial(compressor, &input, &inputSize, &inputTotal, &output,
                                              &outputSize, &outputTotal, 0, &done),
            kSuccess);
  EXPECT_EQ(done, 0);
  EXPECT_EQ(inputTotal, 5000u);
  // Pointers and totals carry on from the first step; only the new input's size is set.
  inputSize = sourceSize - 5000;
  ASSERT_EQ(CallDataCompressorCompressPartial(compressor, &input, &inputSize, &inputTotal, &output,
                                              &outputSize, &outputTotal, 1, &done),
            kSuccess);
  EXPECT_EQ(done, 1);
  EXPECT_EQ(input, source.data() + sourceSize);
  stream.resize(outputTotal);
  EXPECT_EQ(stream, whole);
  HostComponentCloseInstance(compressor);
}

TEST_F(DataCompressors, MlzBuffers) {
  const Instance compressor = Open('mlz ');
  EXPECT_EQ(MaxSize(compressor, 1000), 1132u);
  const Bytes source = Source();
  const u32 sourceSize = static_cast<u32>(source.size());
  u32 size = 0, extra = 0;
  // A caller that names no destination size has room for the maximum.
  for (const u32 room : {0u, sourceSize}) {
    Bytes stream(MaxSize(compressor, sourceSize));
    ASSERT_EQ(CallDataCompressorCompress(compressor, source.data(), sourceSize, stream.data(), room,
                                         &size, &extra),
              kSuccess);
    // The stream goes to the very end, and extra is the length the buffer needs beyond the source.
    Bytes buffer(sourceSize + extra);
    std::copy_n(stream.begin(), size, buffer.end() - size);
    EXPECT_EQ(mlz::ExpandInPlace(buffer, size), sourceSize);
    buffer.resize(sourceSize);
    EXPECT_EQ(buffer, source);
  }
  // One byte less than the stream just made, so only its last token fails to fit.
  Bytes tooSmall(size - 1);
  EXPECT_EQ(CallDataCompressorCompress(compressor, source.data(), sourceSize, tooSmall.data(),
                                       size - 1, &size, &extra),
            -4);
  HostComponentCloseInstance(compressor);
}

}  // namespace
