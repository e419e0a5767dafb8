/*
 * Tests the conversion of whole frames in both directions. Frames from the test field maker and
 * from the compressor go to the other format and must decode to the same pixels, while a tiny
 * handmade field pins the exact bytes. The other tests cover refusals: headers outside the
 * baseline, data cut short, codes missing from a table and output too small. The last one runs cut
 * and bit-flipped frames to find accesses outside the buffers.
 */
#include "codecs/jpeg/transcoder/motion_jpeg_transcoder.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/jpeg/frame_compressor.h"
#include "codecs/jpeg/motion_jpeg_field_testing.h"
#include "codecs/jpeg/transcoder/transcoding_testing.h"

namespace {

using namespace jpeg;
using Bytes = std::vector<u8>;

// The cast wraps the sum at 256: x 30, y 20 and channel 0 give 150 + 180 + 2 = 332, stored as 76.
u8 Sample(int x, int y, int channel) {
  return static_cast<u8>(5 * x + 9 * y + channel * x * y / 4 + x * y % 13);
}

// The field is taken by value, so the changes for the second one do not reach the caller. The
// first must be made while anotherFollows is set, for its header to point at the second.
Bytes TwoFields(TestField field, void (*changeSecond)(TestField& field)) {
  field.anotherFollows = true;
  Bytes frame = field.Make(Sample);
  field.anotherFollows = false;
  changeSecond(field);
  const Bytes second = field.Make(Sample);
  frame.insert(frame.end(), second.begin(), second.end());
  return frame;
}

// Both fields of a frame in format A, as libjpeg decodes them.
std::pair<DecodedJpeg, DecodedJpeg> DecodeFields(std::span<const u8> frame) {
  const auto field = ParseMjpegAField(frame, FieldPlace::kFirst);
  EXPECT_TRUE(field);
  if (!field) return {};
  // The offset splits the frame: the first field with its fill lies before it, the second begins
  // at it.
  const std::size_t next = field->nextFieldOffset;
  return {DecodeJpeg(frame.first(next)), DecodeJpeg(frame.subspan(next))};
}

void ExpectSamePixels(std::span<const u8> converted, std::span<const u8> original) {
  const auto [firstConverted, secondConverted] = DecodeFields(converted);
  const auto [first, second] = DecodeFields(original);
  // In each pair a is the converted field and b the original. The check that b has pixels keeps
  // two failed decodes from passing as equal.
  for (const auto& [a, b] : {std::tie(firstConverted, first), std::tie(secondConverted, second)}) {
    EXPECT_EQ(a.complaint, "");
    EXPECT_EQ(a.height, b.height);
    EXPECT_FALSE(b.rgb.empty());
    EXPECT_TRUE(a.rgb == b.rgb);
  }
}

TEST(MotionJpegTranscoder, KeepsEveryPixelOfForeignFields) {
  for (const TestField& field : {
           // The cases vary what the conversion treats differently: own or standard Huffman
           // tables, blocks per MCU, one or three components, and restart intervals. A picture of
           // 70 by 37 has at most 9 * 5 = 45 MCUs, so an interval of 1000 covers it whole, while 1
           // gives every MCU its own.
           TestField{.width = 70, .height = 37, .channels = 3},
           TestField{.width = 70, .height = 37, .channels = 3, .quality = 98, .sampling = 0x21},
           TestField{.width = 70, .height = 37, .channels = 3, .ownHuffmanTables = true},
           TestField{.width = 70, .height = 37, .channels = 1},
           TestField{.width = 70, .height = 37, .channels = 3, .restartInterval = 1},
           TestField{.width = 70, .height = 37, .channels = 3, .quality = 98, .restartInterval = 5},
           TestField{
               .width = 70, .height = 37, .channels = 3, .sampling = 0x12, .restartInterval = 7},
           TestField{.width = 70, .height = 37, .channels = 1, .restartInterval = 4},
           TestField{.width = 70, .height = 37, .channels = 3, .restartInterval = 1000},
       }) {
    SCOPED_TRACE(testing::Message() << field.channels << " channels, sampling " << field.sampling
                                    << ", restart interval " << field.restartInterval);
    // The second field is one line shorter, so fields that were swapped or converted twice show up
    // in the height.
    const Bytes frame = TwoFields(field, [](TestField& second) { --second.height; });
    ExpectSamePixels(ToA(ToB(frame)), frame);
  }
}

TEST(MotionJpegTranscoder, KeepsEveryPixelOfCompressedFrames) {
  Bytes pixels(4 * 70 * 37);
  // A row has 4 * 70 = 280 bytes, so byte 285 is channel 1 of the pixel at x 1, y 1.
  for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = Sample(i / 4 % 70, i / 280, i % 4);
  const auto compress = [&](StreamFormat stream, u16 restartInterval) {
    JpegEncoderContext context;
    context.stream = stream;
    context.restartInterval = restartInterval;
    Bytes frame(50000);
    BandRequest request{};
    request.source = {SourceFormat::kArgb, pixels.data(), 4 * 70, 70, 37};
    request.firstBand = request.lastBand = true;
    request.frameHeight = 37;
    request.quality = 700;
    request.destination = frame;
    u32 size = 0;
    EXPECT_EQ(JpegBandCompress(context, request, size), kSuccess);
    frame.resize(size);
    return frame;
  };
  // Pixels and quality are the same in all three calls, so stream format and restart interval must
  // make no difference to the decoded result.
  const Bytes expected = compress(StreamFormat::kMotionJpegA, 0);
  ExpectSamePixels(ToA(compress(StreamFormat::kMotionJpegB, 0)), expected);
  ExpectSamePixels(ToA(ToB(compress(StreamFormat::kMotionJpegA, 3))), expected);
}

// The smallest format B field: one gray component, no tables, three bytes of data.
struct SmallField {
  Bytes quantTables{};
  // The length 11, 8 bits a sample, height 8, width 8, and one component with id 1, sampling 0x11
  // and quantization table 0.
  Bytes frameHeader{0, 11, 8, 0, 8, 0, 8, 1, 1, 17, 0};
  Bytes scanHeader{0, 8, 1, 1, 0, 0, 63, 0};
  // The 0xFF in the middle has to gain a 0x00 in format A and lose it again on the way back.
  Bytes data{0x12, 0xFF, 0x34};

  // A field size given by the caller is kept, even a wrong one; 0 asks for the true size. Without
  // tables the parts start at 40, 51 and 59, and the field is 62 bytes long.
  Bytes InFormatB(MotionJpegHeader header = {}) const {
    Bytes field(MotionJpegHeader::kSize);
    const auto append = [&](const Bytes& bytes) {
      std::copy(bytes.begin(), bytes.end(), std::back_inserter(field));
      // The size is read after the bytes went in, so taking their count off gives the offset where
      // they start.
      return static_cast<u32>(field.size() - bytes.size());
    };
    if (!quantTables.empty()) header.quantTableOffset = append(quantTables);
    header.frameHeaderOffset = append(frameHeader);
    header.scanHeaderOffset = append(scanHeader);
    header.dataOffset = append(data);
    if (header.fieldSize == 0) header.fieldSize = static_cast<u32>(field.size());
    // The writer has to be made after the last append, since a growing vector may move its
    // storage.
    ByteWriter writer(field);
    WriteMotionJpegHeader(header, writer);
    return field;
  }
};

TEST(MotionJpegTranscoder, WritesFormatAByteForByte) {
  // The frame header stands at 2 + 2 + 2 + 40 = 46. With 13 bytes for it, 10 for the scan header,
  // 4 of stuffed data and the end marker the field has 75 bytes, filled up to 80.
  const Bytes expected{
      0xFF, 0xD8, 0xFF, 0xE1, 0, 42,                  // start of image, APP1
      0, 0, 0, 0, 'm', 'j', 'p', 'g',                 // header:
      0, 0, 0, 75, 0, 0, 0, 80, 0, 0, 0, 0,           //   sizes, no other field
      0, 0, 0, 0, 0, 0, 0, 0,                         //   no tables
      0, 0, 0, 46, 0, 0, 0, 59, 0, 0, 0, 69,          //   frame header, scan header,
                                                      //   data
      0xFF, 0xC0, 0, 11, 8, 0, 8, 0, 8, 1, 1, 17, 0,  // frame header
      0xFF, 0xDA, 0, 8, 1, 1, 0, 0, 63, 0,            // scan header
      0x12, 0xFF, 0, 0x34,                            // data
      0xFF, 0xD9, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,       // end of image, fill
  };
  EXPECT_EQ(ToA(SmallField().InFormatB()), expected);
}

TEST(MotionJpegTranscoder, WritesFormatBByteForByte) {
  const Bytes expected{
      0,    0,    0,    0,  'm', 'j', 'p', 'g',                // header:
      0,    0,    0,    67, 0,   0,   0,   67,  0, 0,  0, 0,   //   sizes, no other field
      0,    0,    0,    0,  0,   0,   0,   0,                  //   no tables
      0,    0,    0,    40, 0,   0,   0,   51,  0, 0,  0, 64,  //   frame header, scan header, data
      0,    11,   8,    0,  8,   0,   8,   1,   1, 17, 0,      // frame header
      0,    8,    1,    1,  0,   0,   63,  0,                  // scan header
      0,    0,    0,    0,  0,                                 // fill
      0x12, 0xFF, 0x34,                                        // data
  };
  // The handmade field has its data at 59, so the trip through format A also shows that the writer
  // moves it to 64.
  EXPECT_EQ(ToB(ToA(SmallField().InFormatB())), expected);
}

TEST(MotionJpegTranscoder, LeavesOutABrokenTableSegment) {
  // A whole segment for one table: two bytes of length, one of precision and id, and 64 values,
  // which makes 67.
  Bytes tables(67);
  tables[1] = 67;
  const Bytes whole = ToA(SmallField{.quantTables = tables}.InFormatB());
  ASSERT_GT(whole.size(), 50u);
  // Format A fills from 46 to 48 before a table, so its marker is expected there.
  EXPECT_EQ(LoadBig<u16>(&whole[48]), 0xFFDB);
  tables[2] = 0x20;  // a precision that does not exist
  EXPECT_EQ(ToA(SmallField{.quantTables = tables}.InFormatB()), ToA(SmallField().InFormatB()));
}

TEST(MotionJpegTranscoder, RefusesWhatIsNotABaselineField) {
  // The frame headers have 12-bit samples, two components, quantization table 4, and three
  // components with a sampling of 4 across. The scans start at coefficient 1, end at 62, or leave
  // out a low bit.
  for (const SmallField& field : {
           SmallField{.frameHeader = {0, 11, 12, 0, 8, 0, 8, 1, 1, 17, 0}},
           SmallField{.frameHeader = {0, 14, 8, 0, 8, 0, 8, 2, 1, 17, 0, 2, 17, 0}},
           SmallField{.frameHeader = {0, 11, 8, 0, 8, 0, 8, 1, 1, 17, 4}},
           SmallField{.frameHeader = {0, 17, 8, 0, 8, 0, 8, 3, 1, 0x41, 0, 2, 0x11, 1, 3, 0x11, 1}},
           SmallField{.scanHeader = {0, 8, 1, 1, 0, 1, 63, 0}},
           SmallField{.scanHeader = {0, 8, 1, 1, 0, 0, 62, 0}},
           SmallField{.scanHeader = {0, 8, 1, 1, 0, 0, 63, 1}},
       })
    EXPECT_TRUE(ToA(field.InFormatB()).empty())
        << testing::PrintToString(field.frameHeader) << testing::PrintToString(field.scanHeader);

  const Bytes sound = TestField{.width = 16, .height = 16, .channels = 3}.Make(Sample);
  // Shows that the unchanged field converts, so that the refusals below come from the changes.
  ASSERT_FALSE(ToB(sound).empty());
  // Both sides of a change have the same length, which keeps the offsets and sizes in the header
  // valid.
  const std::pair<Bytes, Bytes> changes[] = {
      {{0xFF, 0xC0}, {0xFF, 0xC2}},                      // progressive
      {{'m', 'j', 'p', 'g'}, {'m', 'j', 'p', 'h'}},      // no header
      {{0, 63, 0}, {0, 62, 0}},                          // not all coefficients
      {{0xFF, 0xDA, 0, 12, 3}, {0xFF, 0xDA, 0, 12, 1}},  // a scan of one component
  };
  for (const auto& [from, to] : changes) {
    Bytes field = sound;
    const auto found = std::search(field.begin(), field.end(), from.begin(), from.end());
    ASSERT_NE(found, field.end());
    std::copy(to.begin(), to.end(), found);
    EXPECT_TRUE(ToB(field).empty()) << testing::PrintToString(to);
  }
}

// Early writers of format B stored field sizes that do not hold.
TEST(MotionJpegTranscoder, FindsTheDataWithoutTheFieldSizes) {
  // The first field is 62 bytes long, which its next offset states in every case. The second has
  // one byte of data and so 60 bytes.
  const auto frame = [](u32 firstSize, u32 secondSize, u32 secondNext) {
    Bytes fields = SmallField().InFormatB({.fieldSize = firstSize, .nextFieldOffset = 62});
    const Bytes second = SmallField{.data = {0x56}}.InFormatB(
        {.fieldSize = secondSize, .nextFieldOffset = secondNext});
    fields.insert(fields.end(), second.begin(), second.end());
    return fields;
  };
  const Bytes converted = ToA(frame(62, 60, 0));
  ASSERT_FALSE(converted.empty());
  // With wrong sizes the first field ends at its next offset, 62, and the second at the end of the
  // frame. The 61 lies behind the second field and must be ignored.
  EXPECT_EQ(ToA(frame(7, 9999, 61), FieldSizes::kWrong), converted);
  // Taken at its word, a size of 7 ends the first field before its data at 59, so it is refused.
  EXPECT_TRUE(ToA(frame(7, 9999, 61), FieldSizes::kRight).empty());
}

TEST(MotionJpegTranscoder, RefusesAJoinThatNeedsAMissingCode) {
  // With an interval of one MCU every DC difference of a flat picture is the same, and so the
  // picture's own tables have no code for the difference 0 that the joined intervals need.
  const auto flat = [](int, int, int) -> u8 { return 200; };
  // Four blocks side by side make four MCUs, each an interval of its own. Joined, the last three
  // get the difference 0.
  TestField field{.width = 32, .height = 8, .channels = 1, .restartInterval = 1};
  // The standard tables do have a code for that difference, so here the join succeeds.
  EXPECT_FALSE(ToB(field.Make(flat)).empty());
  field.ownHuffmanTables = true;
  EXPECT_TRUE(ToB(field.Make(flat)).empty());
}

TEST(MotionJpegTranscoder, RefusesAJoinOfDataCutShort) {
  // The restart interval matters even though it exceeds the number of MCUs: it sends the data
  // through JoinRestartIntervals, which decodes it and so notices the missing end. Plain copying
  // would not.
  Bytes field =
      TestField{.width = 32, .height = 32, .channels = 3, .restartInterval = 1000}.Make(Sample);
  ASSERT_FALSE(ToB(field).empty());
  // The header follows 6 bytes of markers and segment length, and the field size stands 8 bytes
  // into it.
  StoreBig(&field[6 + 8], LoadBig<u32>(&field[6 + 8]) - 20);  // the field size in its header
  EXPECT_TRUE(ToB(field).empty());
}

TEST(MotionJpegTranscoder, RefusesWhatDoesNotFit) {
  const Bytes inA = TestField{.width = 16, .height = 16, .channels = 3}.Make(Sample);
  const Bytes inB = ToB(inA);
  const std::size_t sizeInA = ToA(inB).size();
  // Every size below the exact one is tried, so the output runs out once in each part of the
  // field.
  for (std::size_t size = 0; size < sizeInA; ++size) {
    Bytes output(size);
    EXPECT_FALSE(TranscodeMjpegBToA(inB, FieldSizes::kRight, output)) << size;
    // From this size on nothing is expected of the way to B, because CopyUnstuffed asks for room
    // for the data in its stuffed form.
    if (size < inB.size()) {
      EXPECT_FALSE(TranscodeMjpegAToB(inA, output)) << size;
    }
  }
}

// Every read and write outside a buffer stops this test when it runs under the sanitizers.
TEST(MotionJpegTranscoder, StaysInsideDamagedFrames) {
  const TestField plain{.width = 40, .height = 24, .channels = 3, .quality = 50};
  // One field without and one with restart intervals, so that damage reaches both the plain copy
  // and the join.
  const Bytes frame = TwoFields(plain, [](TestField& second) { second.restartInterval = 2; });
  const Bytes inB = ToB(frame);
  std::mt19937 random(1);
  for (const bool toB : {true, false}) {
    const Bytes& sound = toB ? frame : inB;
    // The result is dropped, since damaged input may be converted or refused.
    const auto convert = [&](const Bytes& bytes) {
      toB ? ToB(bytes) : ToA(bytes, random() % 2 ? FieldSizes::kRight : FieldSizes::kWrong);
    };
    // Every shorter beginning of the frame is tried, which puts the cut once at each byte of
    // headers, tables and data.
    for (std::size_t size = 1; size < sound.size(); ++size)
      convert(Bytes(sound.begin(), sound.begin() + size));
    for (int i = 0; i < 20000; ++i) {
      Bytes damaged = sound;
      // One to three single bits are flipped, few enough that much of the damage gets past the
      // first checks.
      for (int flips = 1 + random() % 3; flips > 0; --flips)
        damaged[random() % damaged.size()] ^= 1 << random() % 8;
      convert(damaged);
    }
  }
}

}  // namespace
