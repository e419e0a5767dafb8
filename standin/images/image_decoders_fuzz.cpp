/*
 * Decodes arbitrary bytes as a frame whose description is made from the input's first four bytes.
 * Each input is drawn twice into a small offscreen, first with the whole frame at hand and then
 * loaded in pieces. The seeds are compressed, recorded or written by hand, and Seed puts the same
 * four bytes in front that the entry point takes off again.
 */
#include <algorithm>

#include "codecs/flic/flic_frame.h"
#include "codecs/flic/flic_frame_testing.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "standin/test_orders.h"
#include "support/byte_reader.h"
#include "support/fuzz_target.h"

// An input is a byte each for decoder, width, height and depth, then the frame.
namespace {

using Bytes = std::vector<u8>;

// The position in this list is what an input's first byte selects, modulo 12: 14 gives 'gfxp'.
// Inserting or reordering entries changes what saved inputs mean.
constexpr FourCC kCodecTypes[] = {'raw ', '2vuy', 'gfxp', 'jpeg', 'rpza', 'flic',
                                  'b16g', 'b32a', 'b48r', 'b64a', 'r408', 'v408'};
// In the order top, left, bottom, right: 11 wide and 9 high.
constexpr Rect kBounds{0, 0, 9, 11};

Bytes Seed(FourCC codecType, u8 width, u8 height, u8 depth, std::span<const u8> frame) {
  const auto decoder = std::ranges::find(kCodecTypes, codecType) - kCodecTypes;
  Bytes seed{static_cast<u8>(decoder), width, height, depth};
  std::ranges::copy(frame, std::back_inserter(seed));
  return seed;
}

// Two rows of four blocks: each piece is an element.
Bytes RpzaFrame() {
  // The last three bytes of the header are the frame's length: 4 + 1 + 3 + 13 + 8 + 32 + 1 = 62.
  // Changing an element means changing this too.
  Bytes frame{0xE1, 0, 0, 62};
  for (const Bytes& element : {
           Bytes{0x80},              // a block that stays
           Bytes{0xA0, 0x7C, 0x1F},  // one of a single colour
           Bytes{0xC1, 0x12, 0x34, 0x56, 0x78, 27, 27, 27, 27, 39, 39, 39, 39},
           Bytes{0x12, 0x34, 0xD6, 0x78, 27, 27, 27, 27},
           Bytes(32, 0x2A),  // one of sixteen colours
           Bytes{0x81},
       })
    std::ranges::copy(element, std::back_inserter(frame));
  return frame;
}

// Of 4 x 2 pixels: one with a palette, then those that change a picture.
std::vector<Bytes> FlicFrames() {
  using namespace flic;
  return {FrameBytes({{kPalette256, {1, 0, 0, 2, 10, 20, 30, 40, 50, 60}},
                      {kByteRun, {1, 4, 1, 2, 0xFE, 1, 0, 2, 1}}}),
          FrameBytes({{kByteDelta, {0, 0, 2, 0, 1, 1, 2, 0, 1, 1, 0, 0xFC, 1}}}),
          FrameBytes({{kWordDelta, {1, 0, 0xFF, 0xFF, 5, 0x80, 1, 0, 0, 0xFF, 1, 0}}})};
}

}  // namespace

int LLVMFuzzerTestOneInput(const u8* data, std::size_t size) {
  ByteReader input({data, size});
  ImageFormatDesc record{};
  record.size = sizeof record;
  record.codecType = kCodecTypes[input.Big<u8>() % std::size(kCodecTypes)];
  record.width = input.Big<u8>();
  record.height = input.Big<u8>();
  record.depth = input.Big<u8>();
  // Taken after the four leading bytes, so it is the length of the frame alone.
  record.dataSize = static_cast<i32>(input.Remaining());
  const OwnedHandle description = NewHandle({reinterpret_cast<const u8*>(&record), sizeof record});
  const std::span<const u8> frame = input.Take(input.Remaining());

  Offscreen world = nullptr;
  HostOffscreenNewForFormat(&world, 'yuvs', &kBounds, nullptr, nullptr, 0);
  for (const bool inPieces : {false, true}) {
    // The setting outlasts the call, so it is set on each pass; the next input begins with whole
    // frames again.
    StandInLoadDataInPieces(inPieces);
    // The status is ignored, since most inputs are damaged and an error is a proper answer to
    // them.
    HostImageDecompress(frame.data(), description.Get(), HostOffscreenPixmap(world), nullptr,
                        nullptr, kCopyMode, nullptr);
  }
  HostOffscreenRelease(world);
  return 0;
}

std::vector<Bytes> FuzzSeeds() {
  Offscreen world = nullptr;
  HostOffscreenNewForFormat(&world, 4, &kBounds, nullptr, nullptr, 0);
  const PixMapHandle map = HostOffscreenPixmap(world);
  const OwnedHandle description(HostHandleNewA(0));
  Bytes jpeg(8000);
  HostImageCompress(map, nullptr, 24, 512, 'jpeg', 0, nullptr, 0, 8000, nullptr, nullptr,
                    description.Get(), jpeg.data());
  // The buffer was sized generously; the description tells how much of it the compressor used.
  jpeg.resize(DescriptionOf(description.Get()).dataSize);

  const OwnedHandle picture(HostPictureRecordBegin(&kBounds));
  // An erasure, a pixel copy and a compressed image go into the recording, so that the seed leads
  // to three kinds of drawing.
  HostRectErase(&kBounds);
  HostPixelsCopy(map, map, &kBounds, &kBounds, kCopyMode, nullptr);
  HostImageDecompress(jpeg.data(), description.Get(), map, nullptr, nullptr, kCopyMode, nullptr);
  HostPictureRecordEnd();
  HostOffscreenRelease(world);

  // Exactly the 11 x 9 pixels at 24 bits, 297 bytes; at 2 bits it is more than enough.
  const Bytes rows(9 * 11 * 3, 0x5A);
  std::vector<Bytes> seeds{
      Seed('raw ', 11, 9, 24, rows), Seed('raw ', 11, 9, 2, rows),
      Seed('2vuy', 11, 9, 24, rows), Seed('gfxp', 11, 9, 24, HandleBytes(picture.Get())),
      Seed('jpeg', 11, 9, 24, jpeg), Seed('rpza', 16, 8, 16, RpzaFrame())};
  for (const Bytes& frame : FlicFrames()) seeds.push_back(Seed('flic', 4, 2, 24, frame));
  // Eight bytes for each of 4 x 3 pixels, as 'b64a' needs; the shallower formats get bytes to
  // spare.
  for (const FourCC deep : {'b16g', 'b32a', 'b48r', 'b64a'})
    seeds.push_back(Seed(deep, 4, 3, 24, Bytes(4 * 3 * 8, 0x5A)));
  return seeds;
}
