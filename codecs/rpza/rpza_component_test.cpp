/*
 * Drives the RPZA compressor and decompressor through their component calls and compares the
 * bytes, sizes, pixels and error codes that come back with worked-out values. Compressor tests
 * fill request_ with SetSource, compress one band or several and take the result out of frame_
 * with Frame. Decompressor tests open a codec, point request_ at a destination, hand over the data
 * with StartFrame and draw with DrawBand. In both, request_ keeps its values between calls, so
 * later steps change a few fields and depend on those set before. The last test sends noise
 * through the host and checks it against a reference decoder.
 */
#include <random>

#include "codecs/decompressor_testing.h"
#include "codecs/frame_feeder_testing.h"
#include "codecs/pixels/format.h"
#include "codecs/rpza/reference_decoder_testing.h"
#include "codecs/rpza/rpza_bitstream.h"
#include "codecs/shell/compress_request_testing.h"

namespace rpza {
namespace {

using Bytes = std::vector<u8>;
using rpza_reference::Colour;
using rpza_reference::Picture;

constexpr ComponentCall<8, ComponentResult(Instance, ImageDescHandle, u8*, i32,
                                           const CodecDataLoadRecord*, u32*)>
    CallCompressedSize;

// ---- Compressing ----

class RpzaCompressor : public CompressRequestTest<'rpza'> {
 protected:
  // A frame of 16-bit pixels, to be compressed as one key frame.
  void SetSource(Bytes& pixels, i16 width, i16 height) {
    Description().width = width;
    Description().height = height;
    Description().depth = 16;
    // Starting from an empty request leaves out the previous picture and the temporal quality.
    // Tests of difference frames must set both after this call, not before it.
    request_ = {};
    request_.description = description_.Get();
    request_.capabilities = &capabilities_;
    request_.data = frame_.data();
    request_.bufferSize = static_cast<i32>(frame_.size());
    request_.stopLine = height;
    // Flag 1 marks a first band and 2 a last one. With both, the single band from the top to
    // stopLine is the whole frame.
    request_.conditionFlags = 3;
    // The map points into the caller's vector, which has to live and keep its allocation until the
    // last call that reads it.
    request_.source = MapOf(pixels, 16, width, height);
    request_.spatialQuality = 1024;
    ASSERT_EQ(CallImageCodecPreCompress(codec_, &request_), kSuccess);
  }

  // A copy, so that a later call can't change a frame that was already taken. A negative dataSize
  // counts as 0, as the range would otherwise run backwards.
  Bytes Frame() { return {frame_.begin(), frame_.begin() + std::max(Description().dataSize, 0)}; }

  // A test that replaces or resizes this must set request_.data and request_.bufferSize again,
  // because SetSource took the old address and size.
  Bytes frame_ = Bytes(4096);
};

TEST_F(RpzaCompressor, SaysHowItWantsItsSourceAndHowMuchItMayWrite) {
  Bytes pixels(6 * 6 * 2);
  SetSource(pixels, 6, 6);
  EXPECT_EQ(capabilities_.wantedDepth, 16);
  // Blocks are 4 x 4 pixels, so 6 needs 2 more to reach 8 in both directions.
  EXPECT_EQ(capabilities_.extraWidth, 2);
  EXPECT_EQ(capabilities_.extraHeight, 2);
  EXPECT_EQ(capabilities_.bandHeight, 4);
  // Source and description are judged apart: a 24-bit source is merely asked for as 32 bits, while
  // a 24-bit depth in the description is an error.
  request_.source.pixelSize = 24;
  EXPECT_EQ(CallImageCodecPreCompress(codec_, &request_), kSuccess);
  EXPECT_EQ(capabilities_.wantedDepth, 32);
  Description().depth = 24;
  EXPECT_EQ(CallImageCodecPreCompress(codec_, &request_), kBadParameter);

  // The rectangle measures 3 by 5 pixels and so touches 2 blocks. Up to quality 512 a block takes
  // at most 8 bytes, giving 4 + 2 * 8 = 20. One step higher it may take sixteen colours of 2
  // bytes, giving 4 + 2 * 32 = 68.
  const Rect rect{10, 20, 13, 25};
  u32 size = 0;
  EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 16, 512, &size), kSuccess);
  EXPECT_EQ(size, 20u);
  CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 16, 513, &size);
  EXPECT_EQ(size, 68u);
}

TEST_F(RpzaCompressor, AddsUpTheBandsOfAFrame) {
  // One block across and four down. A run ends with its block row, so the frame has four elements
  // of 3 bytes, and 4 + 4 * 3 = 16 is the size in its header. White loses bit 15: 0xFFFF becomes
  // 0x7FFF.
  Bytes white(4 * 16 * 2, 0xFF);
  SetSource(white, 4, 16);
  EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  EXPECT_EQ(Frame(), (Bytes{0xE1, 0, 0, 16, 0xA0, 0x7F, 0xFF, 0xA0, 0x7F, 0xFF, 0xA0, 0x7F, 0xFF,
                            0xA0, 0x7F, 0xFF}));
  EXPECT_EQ(request_.similarity, 0);

  // The second frame in two bands, of which one block changed.
  Bytes changed = white;
  changed[0] = 0;
  request_.previous = MapOf(white, 16, 4, 16);
  request_.source = MapOf(changed, 16, 4, 16);
  request_.temporalQuality = 512;
  request_.stopLine = 8;
  request_.conditionFlags = 1;
  EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  // The maps of the second band hold just its own 8 rows, while startLine and stopLine still count
  // from the top of the frame.
  Bytes rest(white.begin(), white.begin() + 8 * 4 * 2);
  request_.source = request_.previous = MapOf(rest, 16, 4, 8);
  request_.startLine = 8;
  request_.stopLine = 16;
  request_.conditionFlags = 2;
  EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  // The header, 8 bytes for the changed block with four colours, and a skip byte for each of the
  // other three block rows.
  EXPECT_EQ(Frame().size(), 4u + 8 + 3);
  EXPECT_EQ(Frame()[3], 15);
  // A band with one of two blocks skipped counts 254 / 2 + 1 = 128 and a wholly skipped one 255.
  // Their mean is 383 / 2 = 191, kept in the upper 16 bits.
  EXPECT_EQ(request_.similarity, (254 / 2 + 1 + 255) / 2 << 16);
}

TEST_F(RpzaCompressor, OneSkippedBlockAmongManyMakesNoKeyFrame) {
  // A band of 300 blocks is wide enough for one skipped block to vanish in the division: 254 * 1 /
  // 300 is 0. The 1 that is added keeps the similarity apart from the 0 of a key frame.
  constexpr i16 kWidth = 4 * 300;
  Bytes dark(kWidth * 8 * 2), light(dark.size(), 0x77);
  // Blackens the first block, 4 pixels of 2 bytes in each of four rows, so that it equals the dark
  // previous picture.
  for (int row = 0; row < 4; ++row) std::fill_n(&light[row * kWidth * 2], 8, 0);
  SetSource(light, kWidth, 8);
  request_.previous = MapOf(dark, 16, kWidth, 8);
  request_.temporalQuality = 512;
  for (request_.startLine = 0; request_.startLine < 8; request_.startLine += 4) {
    request_.stopLine = request_.startLine + 4;
    request_.conditionFlags = request_.startLine == 0 ? FrameCompressRequest::kFirstBand
                                                      : FrameCompressRequest::kLastBand;
    ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
    // Cuts both maps to 4 rows, the height of the second band.
    request_.source.bounds.top = request_.previous.bounds.top = 4;
  }
  EXPECT_EQ(request_.similarity, 1 << 16);
}

TEST_F(RpzaCompressor, CodesAFadeOnceItHasAddedUpAndForgetsARefusedFrame) {
  const auto gray = [](int level) {
    Bytes pixels;
    // Multiplying by 0x421 puts the level into all three five-bit components, as its bits 0, 5 and
    // 10 are set. Level 25 gives 0x6739.
    const int word = level * 0x421;
    for (int i = 0; i < 16; ++i) pixels.insert(pixels.end(), {u8(word >> 8), u8(word)});
    return pixels;
  };
  Bytes source = gray(25), before;
  SetSource(source, 4, 4);
  ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  request_.temporalQuality = 512;
  std::string frames;
  for (int level = 24; level > 18; --level) {
    // The old source moves to before and a new vector takes its place, so both maps have to be
    // made again for each frame.
    before = std::exchange(source, gray(level));
    request_.previous = MapOf(before, 16, 4, 4);
    request_.source = MapOf(source, 16, 4, 4);
    // Four bytes hold the header and no element, so this attempt fails. It must not count as
    // shown: if the codec remembered the refused frame, the retry below would compare with the
    // wrong picture and the pattern of skips would change.
    request_.bufferSize = 4;
    EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kBufferTooSmall);
    request_.bufferSize = 100;
    EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
    frames += Frame()[4] == kSkipRun ? '-' : 'c';
  }
  // Differences are measured from the last level that was coded, not from the previous source.
  // Level 24 is one step from 25 and is skipped, 23 is two steps away and is coded, then 22 is
  // skipped again. Compared with the previous source alone, every step would look equally small.
  EXPECT_EQ(frames, "-c-c-c");
}

TEST_F(RpzaCompressor, ADifferenceFrameThatIsCompressedTwiceStaysTheSame) {
  Bytes dark(8 * 4 * 2), half = dark, light(8 * 4 * 2, 0x77);
  // Rows are 16 bytes long, so the first 8 bytes of each belong to the left block. From dark to
  // half only the left block changes, from half to light only the right one.
  for (std::size_t i = 0; i < half.size(); ++i) half[i] = i % 16 < 8 ? 0x77 : 0;
  SetSource(dark, 8, 4);
  ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  request_.temporalQuality = 512;
  for (Bytes* next : {&half, &light}) {
    // The last source becomes the previous picture before the next one replaces it.
    request_.previous = std::exchange(request_.source, MapOf(*next, 16, 8, 4));
    Bytes frames[2];
    for (Bytes& frame : frames) {
      ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
      frame = Frame();
    }
    EXPECT_EQ(frames[0].size(), 4u + 1 + 3) << "one block of two";
    // The second call gets the same request. Had the first one already moved the codec's idea of
    // the shown picture forward, the changed block would now be skipped and the frame would be
    // shorter.
    EXPECT_EQ(frames[1], frames[0]);
  }
}

TEST_F(RpzaCompressor, ComparesNothingWithAPictureOfAnotherDepth) {
  Bytes white(8 * 4 * 4, 0xFF);
  // The same 128 white bytes read as 8 x 8 pixels of 16 bits or 8 x 4 of 32 bits. Both pictures
  // are white, so the depth alone can keep them from being compared.
  const PixMap of16Bits = MapOf(white, 16, 8, 8), of32Bits = MapOf(white, 32, 8, 4);
  SetSource(white, 8, 4);
  request_.temporalQuality = 512;
  request_.source = of16Bits;
  // The steps compare 16 with 16 bits, 32 with 16, and 32 with 32. The middle one has nothing to
  // compare with and skips no block, hence 0.
  for (const auto& [next, similarity] :
       {std::pair(of16Bits, 255), {of32Bits, 0}, {of32Bits, 255}}) {
    request_.previous = std::exchange(request_.source, next);
    ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
    EXPECT_EQ(request_.similarity, similarity << 16) << next.pixelSize;
  }
}

TEST_F(RpzaCompressor, StaysInsideTheBufferThatItIsGiven) {
  Bytes white(8 * 4 * 2, 0xFF);
  SetSource(white, 8, 4);
  // The frame takes 7 bytes, a header of 4 and one run of two white blocks. The smaller rooms end
  // inside the header, right behind it and inside the run.
  for (const i32 room : {1, 3, 4, 6, 7}) {
    frame_.assign(static_cast<std::size_t>(room), 0);
    // Assigning fewer bytes keeps the old capacity. Shrinking asks for an allocation that ends
    // with the room, so that a memory checker can notice a write behind it. The address may
    // change, so request_.data is set afterwards.
    frame_.shrink_to_fit();
    request_.data = frame_.data();
    request_.bufferSize = room;
    EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), room < 7 ? kBufferTooSmall : kSuccess);
  }
  request_.source.pixelSize = 8;
  EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kBadParameter);
}

// Takes a frame as a file would, and counts the progress reports.
struct Receiver {
  Bytes file{};
  std::size_t position = 0;
  std::vector<Fixed> progress{};
  int callsUntilRefusal = INT_MAX;

  // Refuses exactly one call, the one that finds the counter at 0. With callsUntilRefusal = 2 the
  // third call fails and later ones succeed again. Flush and Report share the counter.
  Status Answer() { return callsUntilRefusal-- == 0 ? -1 : 0; }

  // With data, writes at the position and moves it on. Without data, byteCount is the new
  // position. The file only grows, so going back to write over its beginning keeps what follows.
  static Status Flush(void* data, i32 byteCount, void* refCon) {
    Receiver& self = *static_cast<Receiver*>(refCon);
    const auto count = static_cast<std::size_t>(byteCount);
    if (data) {
      self.file.resize(std::max(self.file.size(), self.position + count));
      std::copy_n(static_cast<u8*>(data), count, self.file.begin() + self.position);
      self.position += count;
    } else {
      self.position = count;
    }
    return self.Answer();
  }
  static Status Report(i16 message, Fixed done, void* refCon) {
    Receiver& self = *static_cast<Receiver*>(refCon);
    // Message 1 is recorded with its progress, other messages as their negated number, so message
    // 2 appears as -2 and message 0 as a plain 0.
    self.progress.push_back(message == 1 ? done : -message);
    return self.Answer();
  }
};

TEST_F(RpzaCompressor, HandsTheFrameOnBlockRowByBlockRow) {
  Bytes pixels(8 * 16 * 2);
  // Values below 128 keep bit 15 of each pixel clear, and neighbouring pixels differ widely.
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(i * 73 % 128);
  SetSource(pixels, 8, 16);
  ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  const Bytes whole = Frame();

  Receiver receiver;
  request_.flush = {Receiver::Flush, &receiver};
  request_.progress = {Receiver::Report, &receiver};
  // Comparing the source with itself would skip all blocks. The file still has to equal the key
  // frame made above, which shows that frames handed on in pieces are not compared.
  request_.previous = request_.source;  // is not looked at
  request_.temporalQuality = 512;
  // Room for one block row at its largest: 2 blocks of sixteen colours, 32 bytes each. One byte
  // less is refused below, whatever the row would really need.
  request_.bufferSize = 8 * 8;
  ASSERT_EQ(CallImageCodecBandCompress(codec_, &request_), kSuccess);
  EXPECT_EQ(receiver.file, whole);
  EXPECT_EQ(receiver.position, whole.size()) << "the next band goes behind this one";
  // Four block rows advance the progress by a quarter each, 0x4000 where 0x10000 is the whole. The
  // first 0 is the opening message and the second the progress before any row.
  EXPECT_EQ(receiver.progress, (std::vector<Fixed>{0, 0, 0x4000, 0x8000, 0xC000, -2}));
  EXPECT_EQ(Description().dataSize, static_cast<i32>(whole.size()));

  request_.bufferSize = 8 * 8 - 1;
  EXPECT_EQ(CallImageCodecBandCompress(codec_, &request_), kBufferTooSmall);
  request_.bufferSize = 8 * 8;
  std::vector<ComponentResult> results;
  for (int calls = 0; calls < 14; ++calls) {
    // Assigning to the same object keeps the address that both callbacks hold, while file,
    // position and counter start afresh.
    receiver = {.callsUntilRefusal = calls};
    results.push_back(CallImageCodecBandCompress(codec_, &request_));
  }
  constexpr ComponentResult full = kBufferTooSmall, stopped = kStoppedByProgress;
  // Entry n is the result when call n is refused. The six reports, calls 0, 3, 5, 7, 9 and 13,
  // yield stopped; the eight flushes between them yield full.
  EXPECT_EQ(results,
            (std::vector<ComponentResult>{stopped, full, full, stopped, full, stopped, full,
                                          stopped, full, stopped, full, full, full, stopped}));
}

// ---- The size of a frame ----

using RpzaFrameSize = DecompressorTest;

TEST_F(RpzaFrameSize, ComesFromTheHeaderOrFromTheBlocks) {
  Open('rpza', 8, 8, 16);
  struct Case {
    Bytes frame;
    i32 bufferSize;
    ComponentResult result;
    u32 size;
  };
  // A size in the header wins, 0x12C = 300, even when fewer bytes or a length of 0 are given. With
  // 0 in the header the blocks are walked: a skip run of two and a coloured run of two fill the 2
  // x 2 blocks after 4 + 1 + 3 = 8 bytes, and the ninth byte isn't counted. The walk fails if the
  // data is cut or its length is given as 0.
  for (Case c : {
           Case{{0xE1, 0, 1, 0x2C}, 4, kSuccess, 300},
           Case{{0xE1, 0, 1, 0x2C}, 0, kSuccess, 300},
           Case{{0xE1, 0, 0, 0, 0x81, 0xA1, 0, 0, 0xFF}, 9, kSuccess, 8},
           Case{{0xE1, 0, 0, 0, 0x81, 0xA1, 0}, 7, kCodecCannotDo, 0},
           Case{{0xE1, 0, 0, 0, 0x81, 0x81}, 0, kCodecCannotDo, 0},
           Case{{0xF3, 0, 0, 0, 0x81, 0x81}, 6, kCodecCannotDo, 0},
           Case{{0xE1, 0, 1}, 3, kDamagedData, 0},
       }) {
    u32 size = 0;
    EXPECT_EQ(CallCompressedSize(codec_, description_.Get(), c.frame.data(), c.bufferSize, nullptr,
                                 &size),
              c.result);
    EXPECT_EQ(size, c.size);
  }
}

// ---- Decompressing ----

using RpzaDecompressor = DecompressorTest;

TEST_F(RpzaDecompressor, OffersTheFormatsThatItDraws) {
  struct Case {
    FourCC destination;
    std::vector<FourCC> formats;
  };
  Open('rpza', 6, 5, 16);
  // The destination's own format leads if it can be drawn, followed by those of the same depth. 24
  // bits can't be drawn, so the 32-bit formats come first there.
  for (const Case& c : {
           Case{'BGRA', {'BGRA', 32, 'ABGR', 'RGBA', 16, 'L555', 'L565'}},
           Case{'L565', {'L565', 16, 'L555', 32, 'BGRA', 'ABGR', 'RGBA'}},
           Case{24, {32, 'BGRA', 'ABGR', 'RGBA', 16, 'L555', 'L565', 8}},
       }) {
    request_.destination.pixelFormat = c.destination;
    EXPECT_EQ(PreflightFormats(), c.formats) << c.destination;
  }
  EXPECT_EQ(capabilities_.extraWidth, 2);
  EXPECT_EQ(capabilities_.extraHeight, 3);
  EXPECT_EQ(capabilities_.flags, 0u);
  // 0x80 alone asks for the doubling that the codec does itself. Together with 0x40 it must not
  // claim it.
  request_.matrixFlags = 0xC0;
  PreflightFormats();
  EXPECT_EQ(capabilities_.flags, 0u);
  request_.matrixFlags = 0x80;
  PreflightFormats();
  EXPECT_EQ(capabilities_.flags, 1u) << "it draws twice the size itself";

  // An 8-bit destination needs a colour lookup, which the codec leaves to begin band for the best
  // dithering.
  Open('rpza', 6, 5, 16);
  request_.destination.pixelSize = 8;
  request_.transferMode = 64;
  request_.accuracy = 513;
  PreflightFormats();
  EXPECT_EQ(capabilities_.flags, 0u);
  request_.accuracy = 512;
  PreflightFormats();
  EXPECT_EQ(capabilities_.flags, 0x400u);
}

// 18 x 16 pixels in 5 x 4 blocks, each of its own colour.
Bytes BlocksOfOneColour() {
  Bytes frame{0xE1, 0, 0, 0};
  // Both bytes of the colour hold the block's number, so either one names the block, and 19 is
  // small enough to leave bit 15 clear. Each block takes 3 bytes, a row of five 15.
  for (u8 block = 0; block < 20; ++block) frame.insert(frame.end(), {0xA0, block, block});
  return frame;
}

TEST_F(RpzaDecompressor, OffersSixteenBitsWhereRowsWouldBeTooLong) {
  // Rows count in whole blocks: 8188 pixels of 4 bytes are 32752 bytes, but 8189 round up to 8192
  // and 32768 bytes, one more than 15 bits hold.
  for (const auto& [width, depth] : {std::pair{8188, 4}, std::pair{8189, 2}}) {
    Open('rpza', static_cast<i16>(width), 4, 16);
    request_.destination.pixelSize = 32;
    EXPECT_EQ(pixels::BytesPerPixel(PreflightFormats().front()), depth);
  }
}

TEST_F(RpzaDecompressor, DrawsBandsPartsAndDoubledPictures) {
  Open('rpza', 18, 16, 16);
  Bytes frame = BlocksOfOneColour();
  // The first byte of a pixel, which is the number of the block that it came from.
  const auto block = [](const Bytes& pixels, int rowPixels, int x, int y) {
    return pixels[static_cast<std::size_t>(2 * (y * rowPixels + x))];
  };

  Bytes bands(18 * 16 * 2);
  request_.destination = MapOf(bands, 16, 18, 16);
  StartFrame(frame);
  request_.stopLine = 8;
  EXPECT_EQ(DrawBand(), kSuccess);
  // The first band moves the data pointer behind what it read, the header and two block rows of 15
  // bytes. The second band goes on from there, without the first-band flag.
  EXPECT_EQ(draw_.data, frame.data() + 4 + 30);
  request_.startLine = 8;
  request_.stopLine = 16;
  request_.conditionFlags = 0;
  EXPECT_EQ(DrawBand(), kSuccess);
  for (int y = 0; y < 16; ++y)
    for (int x = 0; x < 18; ++x) ASSERT_EQ(block(bands, 18, x, y), x / 4 + y / 4 * 5);

  // A first band below the top: the rows above it are passed over.
  Bytes below(18 * 16 * 2, 99);
  // startLine is still 8 and stopLine 16 from the band before.
  request_.destination = MapOf(below, 16, 18, 16);
  request_.conditionFlags = BandDecompressRequest::kFirstBand;
  StartFrame(frame);
  EXPECT_EQ(DrawBand(), kSuccess);
  EXPECT_EQ(block(below, 18, 0, 7), 99);
  EXPECT_EQ(block(below, 18, 17, 8), 14);

  // A destination for the left 16 columns only. The data still has five blocks a row.
  Bytes part(16 * 16 * 2);
  request_.startLine = 0;
  request_.destination = MapOf(part, 16, 16, 16);
  request_.sourceRect = {0, 0, 16, 16};
  StartFrame(frame);
  EXPECT_EQ(DrawBand(), kSuccess);
  for (int y = 0; y < 16; ++y)
    for (int x = 0; x < 16; ++x) ASSERT_EQ(block(part, 16, x, y), x / 4 + y / 4 * 5);

  Bytes doubled(36 * 32 * 2);
  request_.destination = MapOf(doubled, 16, 36, 32);
  request_.matrixFlags = 0x80;
  StartFrame(frame);
  EXPECT_EQ(DrawBand(), kSuccess);
  // The last pixel halves to (17, 15), which lies in column 4 of block row 3: 3 * 5 + 4 = 19.
  EXPECT_EQ(block(doubled, 36, 35, 31), 19);
}

TEST_F(RpzaDecompressor, EachBandReadsWhereItIsTold) {
  constexpr std::size_t kSecondBand = 4 + 30;
  Open('rpza', 18, 16, 16);
  Bytes frame = BlocksOfOneColour(), whole(18 * 16 * 2);
  request_.destination = MapOf(whole, 16, 18, 16);
  StartFrame(frame);
  ASSERT_EQ(DrawBand(), kSuccess);
  for (const bool loads : {false, true}) {
    Bytes bands(whole.size()), first = frame;
    request_.destination = MapOf(bands, 16, 18, 16);
    StartFrame(first);
    FrameFeeder feeders[]{{frame}, {frame, kSecondBand}};
    for (const int band : {0, 1}) {
      request_.startLine = 8 * band;
      request_.stopLine = 8 * band + 8;
      request_.conditionFlags = band == 0 ? BandDecompressRequest::kFirstBand : 0u;
      if (loads) draw_.dataLoad = {FrameFeeder::Feed, &feeders[band]};
      if (!loads && band == 1) draw_.data = &frame[kSecondBand];
      ASSERT_EQ(DrawBand(), kSuccess);
      // Wipes the data of the band just drawn. If the second band went on reading there and not
      // where its own pointer or feeder begins, the pictures would differ.
      std::ranges::fill(first, 0);
      feeders[0].frame.clear();
    }
    EXPECT_EQ(bands, whole) << loads;
  }
}

TEST_F(RpzaDecompressor, DrawsNothingMoreOnceTheDataHasEnded) {
  Open('rpza', 18, 16, 16);
  Bytes frame = BlocksOfOneColour(), pixels(18 * 16 * 2, 99);
  frame.resize(4 + 3 * 5 + 2);  // a block row and the beginning of another
  // Gives up the spare capacity, so that a memory checker can notice reads behind the shortened
  // data.
  frame.shrink_to_fit();
  request_.destination = MapOf(pixels, 16, 18, 16);
  StartFrame(frame);
  for (request_.startLine = 0; request_.startLine < 16; request_.startLine += 8) {
    request_.stopLine = request_.startLine + 8;
    EXPECT_EQ(DrawBand(), kSuccess);
    request_.conditionFlags = 0;
  }
  // The last pixel of the fourth row belongs to block 4, so the complete block row was drawn. The
  // other 12 rows keep their 99, a value that none of the blocks has.
  EXPECT_EQ(pixels[18 * 4 * 2 - 2], 4);
  EXPECT_EQ(std::count(pixels.begin(), pixels.end(), 99), 18 * 12 * 2);
}

TEST_F(RpzaDecompressor, RefusesWhatItCannotDraw) {
  Open('rpza', 8, 8, 16);
  Bytes pixels(8 * 8 * 2), frame{0xE1, 0, 0, 0, 0x81, 0x81}, cut{0xE1, 0, 0};
  request_.destination = MapOf(pixels, 16, 8, 8);
  StartFrame(frame);
  request_.conditionFlags = 0;
  EXPECT_EQ(DrawBand(), kBadParameter) << "no first band came before";
  request_.conditionFlags = BandDecompressRequest::kFirstBand;
  StartFrame(cut);
  EXPECT_EQ(DrawBand(), kDamagedData);
  StartFrame(frame);
  request_.startLine = 4;
  // The byte stays changed to the end of the test. It matters only while rows have to be passed
  // over: the same data is drawn from the top further down.
  frame[0] = 0xF5;
  EXPECT_EQ(DrawBand(), kCodecCannotDo) << "rows that can't be passed over";
  request_.startLine = 8;
  EXPECT_EQ(DrawBand(), kBadParameter) << "an empty band";
  request_.startLine = 0;
  request_.destination.pixelFormat = 'yuvs';
  EXPECT_EQ(DrawBand(), kCodecCannotDo);
  request_.destination.pixelFormat = 16;
  EXPECT_EQ(DrawBand(), kSuccess);
  draw_.rowBytes = 40000;
  EXPECT_EQ(CallImageCodecDrawBand(codec_, &draw_), kDamagedData);
}

// ---- Both ways through the host ----

using Rpza = HostTest;

TEST_F(Rpza, PicturesGoThroughTheHostBothWays) {
  constexpr i16 kWidth = 21, kHeight = 10;
  Bytes source(kWidth * kHeight * 4);
  // The generator's sequence is fixed by the C++ standard, so a given seed yields the same noise
  // everywhere. Neither 21 nor 10 is a multiple of 4, which brings in blocks cut at both edges.
  std::mt19937 random(6);
  for (u8& byte : source) byte = static_cast<u8>(random());
  PixMap sourceMap = MapOf(source, 32, kWidth, kHeight), *sourceAddress = &sourceMap;
  u32 size = 0;
  ASSERT_EQ(HostImageMaxCompressionSize(&sourceAddress, nullptr, 16, 1024, 'rpza', 0, &size),
            kSuccess);
  Bytes frame(size);
  const OwnedHandle description(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  ASSERT_EQ(HostImageCompress(&sourceAddress, nullptr, 16, 1024, 'rpza', 0, nullptr, 0, 0, nullptr,
                              nullptr, description.Get(), frame.data()),
            kSuccess);
  frame.resize(static_cast<std::size_t>(DescriptionOf(description.Get()).dataSize));

  Picture expected(kWidth, kHeight);
  ASSERT_EQ(rpza_reference::Decode(frame, rpza_reference::Components::kEightBits, expected), "");
  const OwnedHandle palette(HostColourTableGetStandard(8));
  // Brings a drawn pixel to 8-bit components: by byte position in the 32-bit formats, through the
  // palette with its 16-bit components in the indexed one.
  const auto colourAt = [&](const Bytes& drawn, FourCC format, std::size_t i) -> Colour {
    if (format == pixels::kArgb) return {drawn[4 * i + 1], drawn[4 * i + 2], drawn[4 * i + 3]};
    if (format == pixels::kBgra) return {drawn[4 * i + 2], drawn[4 * i + 1], drawn[4 * i]};
    const ColourEntry& entry =
        static_cast<const ColourTableRecord*>(*palette.Get())->entries[drawn[i]];
    return {entry.red >> 8, entry.green >> 8, entry.blue >> 8};
  };
  for (const FourCC format : {pixels::kArgb, pixels::kBgra, pixels::kIndexed})
    for (const bool inPieces : {false, true}) {
      Bytes drawn(static_cast<std::size_t>(kWidth * kHeight * pixels::BytesPerPixel(format)));
      PixMap map = MapOf(drawn, format, kWidth, kHeight), *address = &map;
      if (format == pixels::kIndexed) map.colours = palette.Get();
      StandInLoadDataInPieces(inPieces);
      EXPECT_EQ(HostImageDecompress(frame.data(), description.Get(), &address, &map.bounds,
                                    &map.bounds, 0, nullptr),
                kSuccess);
      // Switched back before the comparisons, because a failing ASSERT_NEAR leaves the test and
      // would leave the setting on.
      StandInLoadDataInPieces(false);
      const int tolerance = format == pixels::kIndexed ? 64 : 0;  // dithered
      for (std::size_t i = 0; i < expected.pixels.size(); ++i) {
        const Colour colour = colourAt(drawn, format, i), wanted = expected.pixels[i];
        ASSERT_NEAR(colour.red, wanted.red, tolerance) << format << " at " << i;
        ASSERT_NEAR(colour.green, wanted.green, tolerance) << format << " at " << i;
        ASSERT_NEAR(colour.blue, wanted.blue, tolerance) << format << " at " << i;
      }
    }
}

}  // namespace
}  // namespace rpza
