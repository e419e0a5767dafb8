/*
 * Tests the FLIC component through its component calls and, at the end, through the host's own
 * image decompression. The fixture's request_, draw_ and capabilities_ carry state from call to
 * call, so the order of steps within a test matters. Frames are built from small chunks whose
 * pixels can be worked out by hand.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/flic/flic_frame.h"
#include "codecs/flic/flic_frame_testing.h"

namespace flic {
namespace {

using Bytes = std::vector<u8>;

constexpr ComponentCall<8, ComponentResult(Instance, ImageDescHandle, u8*, i32, ParamSlot, u32*)>
    CallCompressedSize;

using FlicDecompressor = DecompressorTest;

TEST_F(FlicDecompressor, OffersTheDestinationsFormatOrOneThatTheHostConverts) {
  Open('flic', 2, 1, 24);
  struct Case {
    i16 pixelSize;
    FourCC pixelFormat, offered;
  };
  // A pixelFormat of 0 leaves the choice to pixelSize. The last two cases are formats that CanDraw
  // refuses, so BGRA is offered.
  for (const Case& c : {Case{16, 0, 16}, Case{24, 0, 24}, Case{16, 'L565', 'L565'}, Case{8, 0, 8},
                        Case{2, 0, 'BGRA'}, Case{32, 'RGBA', 'BGRA'}}) {
    request_.destination.pixelSize = c.pixelSize;
    request_.destination.pixelFormat = c.pixelFormat;
    EXPECT_EQ(PreflightFormats(), std::vector<FourCC>{c.offered});
  }
  // Preflight only adds to the flags, so the two bits of the 8-bit case outlast the cases after
  // it.
  EXPECT_EQ(capabilities_.flags, 0x600u) << "from the 8-bit destination";
  EXPECT_EQ(capabilities_.bandHeight, 1);
  Description().depth = 8;
  EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kDepthUnsupported);
}

TEST_F(FlicDecompressor, KeepsItsPaletteFromFrameToFrame) {
  Open('flic', 2, 1, 24);
  // The first frame makes colour 1 red and colour 2 green, the second turns colour 2 blue, and the
  // third sets the first pixel to index 2. In the first, the palette follows the pixels and still
  // colours them, because DrawBand applies it before drawing.
  Bytes frames;
  for (const Bytes& frame :
       {FrameBytes({{kLiteral, {1, 2}}, {kPalette64, {1, 0, 1, 2, 63, 0, 0, 0, 63, 0}}}),
        FrameBytes({{kPalette256, {1, 0, 2, 1, 0, 0, 255}}}),
        FrameBytes({{kByteDelta, {0, 0, 1, 0, 1, 0, 1, 2}}})})
    frames.insert(frames.end(), frame.begin(), frame.end());

  Bytes pixels(2 * 4);
  request_.destination = MapOf(pixels, 32, 2, 1);
  StartFrame(frames);
  const auto draw = [&](std::size_t next) {
    // EndBand has moved draw_.data on, so the size shrinks to what is left.
    request_.bufferSize = static_cast<i32>(frames.data() + frames.size() - draw_.data);
    EXPECT_EQ(DrawBand(), kSuccess);
    EXPECT_EQ(CallImageCodecEndBand(codec_, &draw_, kSuccess, 0), kSuccess);
    EXPECT_EQ(draw_.data, frames.data() + next);
  };
  // 40 is a frame header of 16 bytes and two chunks, each with 6 bytes before its 2 or 10 of data.
  // The second frame adds 16 + 6 + 7 = 29.
  draw(40);
  EXPECT_EQ(pixels, (Bytes{255, 255, 0, 0, 255, 0, 255, 0}));
  draw(69);
  EXPECT_EQ(pixels, (Bytes{255, 255, 0, 0, 255, 0, 0, 255})) << "a palette alone changes it";
  // The destination's format may change between two frames.
  request_.destination.pixelFormat = 'BGRA';
  draw(frames.size());
  // Blue has the same bytes in ARGB and BGRA, so the second pixel fits although this delta does
  // not touch it.
  EXPECT_EQ(pixels, (Bytes{255, 0, 0, 255, 255, 0, 0, 255}));
}

TEST_F(FlicDecompressor, DrawsIntoPicturesThatLieBottomUp) {
  Open('flic', 3, 2, 24);
  // The two rows differ, so a picture drawn upside down would be noticed.
  Bytes frame =
      FrameBytes({{kPalette256, {1, 0, 0, 2, 1, 2, 3, 9, 9, 9}}, {kLiteral, {0, 1, 0, 1, 1, 0}}});
  Bytes upright(3 * 2 * 4), turned = upright;
  request_.destination = MapOf(upright, 32, 3, 2);
  StartFrame(frame);
  EXPECT_EQ(DrawBand(), kSuccess);
  request_.destination = MapOf(turned, 32, 3, 2);
  StartFrame(frame);
  EXPECT_EQ(DrawBottomUp(), kSuccess);
  EXPECT_EQ(turned, upright);
}

TEST_F(FlicDecompressor, RefusesWhatItCannotDraw) {
  Open('flic', 2, 1, 24);
  Bytes pixels(2 * 4), frame = FrameBytes({{kLiteral, {1, 2}}}),
                       cut(frame.begin(), frame.begin() + 9);
  request_.destination = MapOf(pixels, 'RGBA', 2, 1);
  StartFrame(frame);
  EXPECT_EQ(DrawBand(), kCodecCannotDo);
  // BeginBand refuses both formats before it looks at the data, so one StartFrame serves both
  // calls.
  request_.destination.pixelFormat = 8;
  EXPECT_EQ(DrawBand(), kCodecCannotDo) << "no preflight made the colour lookup";
  request_.destination.pixelFormat = 32;
  StartFrame(cut);
  EXPECT_EQ(DrawBand(), kEndOfData);
  CallImageCodecEndBand(codec_, &draw_, kEndOfData, 0);
  // The frame's size exceeds the 9 bytes there are, so EndBand stops at their end.
  EXPECT_EQ(draw_.data, cut.data() + cut.size());

  u32 size = 0;
  EXPECT_EQ(CallCompressedSize(codec_, nullptr, frame.data(), 0, 0, &size), kSuccess);
  EXPECT_EQ(size, frame.size());
  EXPECT_EQ(CallCompressedSize(codec_, nullptr, cut.data(), 3, 0, &size), kEndOfData);
}

TEST_F(FlicDecompressor, DrawsThroughTheHost) {
  Open('flic', 3, 2, 24);
  // Colour 0 is black and 1 white. The first row is a run of three 1s, the second one 0 and then
  // two 1s.
  Bytes frame = FrameBytes(
      {{kPalette256, {1, 0, 0, 2, 0, 0, 0, 255, 255, 255}}, {kByteRun, {1, 3, 1, 2, 1, 0, 2, 1}}});
  Description().dataSize = static_cast<i32>(frame.size());
  const OwnedHandle palette(HostColourTableGetStandard(8));
  for (const bool inPieces : {false, true}) {
    StandInLoadDataInPieces(inPieces);
    for (const int pixelBytes : {1, 4}) {
      Bytes pixels(static_cast<std::size_t>(3 * 2 * pixelBytes), 77);
      PixMap map = MapOf(pixels, static_cast<FourCC>(8 * pixelBytes), 3, 2), *address = &map;
      if (pixelBytes == 1) map.colours = palette.Get();
      EXPECT_EQ(HostImageDecompress(frame.data(), description_.Get(), &address, &map.bounds,
                                    &map.bounds, 0, nullptr),
                kSuccess);
      std::string picture;
      for (int i = 0; i < 6; ++i) {
        // Byte 2 of a 32-bit pixel is a colour channel, and for black and white any of them will
        // do. An 8-bit pixel is an index, looked up in the colour table below.
        const u8 pixel = pixels[static_cast<std::size_t>(i * pixelBytes + pixelBytes / 2)];
        const auto* colours = static_cast<const ColourTableRecord*>(*palette.Get());
        const int red = pixelBytes == 1 ? colours->entries[pixel].red >> 8 : pixel;
        picture += red < 128 ? 'b' : 'w';
      }
      EXPECT_EQ(picture, "wwwbww") << inPieces << ' ' << pixelBytes;
    }
    // The setting outlasts the test body's loop pass, so it is put back for whatever runs next.
    StandInLoadDataInPieces(false);
  }
}

}  // namespace
}  // namespace flic
