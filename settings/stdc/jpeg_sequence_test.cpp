/*
 * Compresses five frames of a moving pattern as a JPEG sequence, decodes each one and compares it
 * with the pixels it came from. The offscreen is laid over the test's own pixel vector, so writing
 * there changes the source of the next frame. The settings must be in place before the sequence
 * begins, and the description it returns is read again after each frame.
 */
#include <cmath>

#include "codecs/jpeg/decoder_testing.h"
#include "settings/settings_testing.h"

using JpegSequence = SettingsTest;

TEST_F(JpegSequence, CompressesMovingPictures) {
  constexpr i16 width = 64, height = 48;
  std::vector<u8> pixels(4 * width * height);
  constexpr Rect bounds{0, 0, height, width};
  Offscreen world = nullptr;
  ASSERT_EQ(HostOffscreenNewFromPixels(&world, 32, &bounds, nullptr, nullptr, 0, pixels.data(),
                                       4 * width),
            kSuccess);
  const PixMapHandle source = HostOffscreenPixmap(world);

  EXPECT_EQ(CallStdCompressionDefaultsFromPixMap(settings_, source, 1), 0);
  Set('sptl', settings::SptlRecord{'jpeg', 0, 24, 900});
  ImageDescHandle description = nullptr;
  ASSERT_EQ(CallStdCompressionSequenceBegin(settings_, source, nullptr, &description), 0);
  for (int frame = 0; frame < 5; ++frame) {
    for (int i = 0; i < width * height; ++i) {
      const int x = i % width, y = i / width;
      u8* pixel = &pixels[4 * i];
      // Byte 0 of a pixel is left alone; red, green and blue follow it. The sines stay within 28
      // and 228 and the ramp reaches 2 * (63 + 47) = 220, so nothing wraps around.
      pixel[1] = static_cast<u8>(128 + 100 * std::sin((x + 4 * frame) / 9.0));
      pixel[2] = static_cast<u8>(128 + 100 * std::sin((y - 3 * frame) / 7.0));
      pixel[3] = static_cast<u8>(2 * (x + y));
    }
    Handle data = nullptr;
    u32 size = 0;
    i16 difference = 0;
    ASSERT_EQ(
        CallStdCompressionSequenceFrame(settings_, source, nullptr, &data, &size, &difference), 0);
    // 0 stands for a key frame: each JPEG is complete without the one before.
    EXPECT_EQ(difference, 0);
    EXPECT_EQ(static_cast<i32>(size), DescriptionOf(description).dataSize);

    // The handle may be larger than the frame, so only the reported size is decoded.
    const DecodedJpeg decoded = DecodeJpeg(HandleBytes(data).first(size));
    ASSERT_EQ(decoded.complaint, "");
    ASSERT_EQ(decoded.rgb.size(), 3u * width * height);
    double error = 0;
    for (int i = 0; i < width * height; ++i)
      for (int c = 0; c < 3; ++c) error += std::abs(decoded.rgb[3 * i + c] - pixels[4 * i + c + 1]);
    // The mean over all 9216 colour values, which leaves room for JPEG's losses but not for a
    // frame that is late or has its colours swapped.
    EXPECT_LT(error / (3 * width * height), 3) << "in frame " << frame;
  }
  EXPECT_EQ(CallStdCompressionSequenceEnd(settings_), 0);
  HostOffscreenRelease(world);
}
