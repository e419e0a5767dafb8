/*
 * Converts Motion-JPEG frames between formats A and B and checks pixels, exact bytes and refusals.
 * Format A input comes from libjpeg, so that its decoder can judge the result of a round trip,
 * while format B input is assembled by hand in SmallField. The conversion helpers turn a refusal
 * into an empty vector, which the tests take as the sign of failure. The last test feeds in cut
 * and damaged frames and looks at no result, only at whether the code survives.
 */
#include "codecs/jpeg/motion_jpeg_transcoder.h"

#include <gtest/gtest.h>

#include <random>

#include "codecs/jpeg/motion_jpeg_test_field.h"

namespace {

using namespace jpeg;
using Bytes = std::vector<u8>;

// The sum wraps at 256 and the remainder by 13 jumps between neighbours, which gives the blocks
// many nonzero coefficients. The term with c makes the channels differ.
libjpeg::Pixels Picture(int width, int height, int channels) {
  libjpeg::Pixels pixels{width, height, channels, {}};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int c = 0; c < channels; ++c)
        pixels.bytes.push_back(static_cast<u8>(5 * x + 9 * y + c * x * y / 4 + (x * y) % 13));
  return pixels;
}

// Twice the input leaves room for growth, such as stuffed bytes or added markers. A refusal
// shrinks the output to nothing.
Bytes ToB(const Bytes& frame) {
  Bytes output(2 * frame.size());
  output.resize(TranscodeMjpegAToB(frame, output).value_or(0));
  return output;
}

Bytes ToA(const Bytes& frame, FieldSizes sizes = FieldSizes::kRight) {
  Bytes output(2 * frame.size());
  output.resize(TranscodeMjpegBToA(frame, sizes, output).value_or(0));
  return output;
}

// Gives an all-zero header when none can be read, so callers see offsets of 0. In format A the
// position is 6: SOI, the APP1 marker and its length take two bytes each.
MotionJpegHeader HeaderAt(std::span<const u8> frame, std::size_t position) {
  ByteReader reader(frame);
  reader.Seek(position);
  return ReadMotionJpegHeader(reader).value_or(MotionJpegHeader{});
}

TEST(MotionJpegTranscoder, KeepsEveryPixelFromAToBToA) {
  struct Case {
    int width, height, channels;
    libjpeg::EncodeOptions options;
  };
  // Neither 70 nor 37 is a multiple of 8, so the MCUs at the right and bottom edges are partly
  // filled. The interval of 1000 exceeds the whole scan, which has at most 9 x 5 = 45 MCUs.
  for (const Case& c : {
           Case{70, 37, 3, {}},
           Case{70, 37, 3, {.quality = 98, .sampling = 0x21}},
           Case{70, 37, 3, {.sampling = 0x11, .ownHuffmanTables = true}},
           Case{70, 37, 1, {.sampling = 0x11}},
           Case{70, 37, 3, {.restartInterval = 1}},
           Case{70, 37, 3, {.quality = 98, .sampling = 0x21, .restartInterval = 5}},
           Case{70, 37, 3, {.sampling = 0x12, .restartInterval = 7}},
           Case{70, 37, 1, {.restartInterval = 4}},
           Case{70, 37, 3, {.restartInterval = 1000}},
       }) {
    SCOPED_TRACE(testing::Message() << c.channels << " channels, sampling " << c.options.sampling
                                    << ", restart interval " << c.options.restartInterval);
    const Bytes first = MjpegAField(Picture(c.width, c.height, c.channels), c.options, true);
    // One row more than the first field, so that mixing up the two would show.
    const Bytes second = MjpegAField(Picture(c.width, c.height + 1, c.channels), c.options, false);
    // The first field is already padded to the offset that its header gives for the next one, so
    // simply appending the second makes that offset hold.
    Bytes frame = first;
    frame.insert(frame.end(), second.begin(), second.end());

    const Bytes a = ToA(ToB(frame));
    ASSERT_FALSE(a.empty());
    const std::size_t next = HeaderAt(a, 6).nextFieldOffset;
    ASSERT_TRUE(next > 0 && next < a.size());
    EXPECT_EQ(libjpeg::Decode(std::span(a).first(next)), libjpeg::Decode(first));
    EXPECT_EQ(libjpeg::Decode(std::span(a).subspan(next)), libjpeg::Decode(second));
    // Without this, two failed decodes that both came back empty would pass as equal.
    EXPECT_FALSE(libjpeg::Decode(second).bytes.empty());
    EXPECT_EQ(ToB(a), ToB(frame)) << "format B can't tell where the tables came from";
  }
}

// The smallest format B field: one gray component, no tables, three bytes of data.
struct SmallField {
  Bytes quantTables{};
  // An 8 x 8 picture with 8-bit samples; 17 is 0x11, a sampling of one by one. The scan covers
  // coefficients 0 to 63.
  Bytes frameHeader{0, 11, 8, 0, 8, 0, 8, 1, 1, 17, 0};
  Bytes scanHeader{0, 8, 1, 1, 0, 0, 63, 0};
  // The bare 0xFF shows whether format A gets its stuffed zero.
  Bytes data{0x12, 0xFF, 0x34};

  // Fills in the offsets itself but keeps a field size that the caller sets, so tests can store a
  // wrong one. By default the parts begin at 40, 51 and 59 and the field ends at 62.
  Bytes InFormatB(MotionJpegHeader header = {}) const {
    // Reserves the header's place; it is written last, once the offsets are known.
    Bytes field(MotionJpegHeader::kSize);
    const auto append = [&](const Bytes& bytes) {
      std::copy(bytes.begin(), bytes.end(), std::back_inserter(field));
      return static_cast<u32>(field.size() - bytes.size());
    };
    if (!quantTables.empty()) header.quantTableOffset = append(quantTables);
    header.frameHeaderOffset = append(frameHeader);
    header.scanHeaderOffset = append(scanHeader);
    header.dataOffset = append(data);
    if (header.fieldSize == 0) header.fieldSize = static_cast<u32>(field.size());
    ByteWriter writer(field);
    WriteMotionJpegHeader(header, writer);
    return field;
  }
};

TEST(MotionJpegTranscoder, WritesFormatAByteForByte) {
  // SOI and the APP1 segment take 4 + 42 = 46 bytes, the frame header 13, the scan header 10 and
  // the stuffed data 4. With the EOI marker that makes 75, filled up to 80, the next multiple of
  // 16.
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

TEST(MotionJpegTranscoder, LeavesOutABrokenTableSegment) {
  // A whole segment for one table: two bytes of length, one for precision and id, and 64 steps.
  Bytes tables(67);
  tables[1] = 67;
  // Captures by reference, so the second call converts the changed table. An offset of 0 then
  // means that the field was still converted, but without its table segment.
  const auto offset = [&] {
    return HeaderAt(ToA(SmallField{.quantTables = tables}.InFormatB()), 6).quantTableOffset;
  };
  EXPECT_EQ(offset(), 48u);
  tables[2] = 0x20;  // a precision that does not exist
  EXPECT_EQ(offset(), 0u);
}

TEST(MotionJpegTranscoder, RefusesWhatIsNotABaselineField) {
  // In turn: 12-bit samples, a second component that the scan does not list, a quantisation table
  // number above 3, and a scan that stops at coefficient 62.
  for (const SmallField& field : {
           SmallField{.frameHeader = {0, 11, 12, 0, 8, 0, 8, 1, 1, 17, 0}},
           SmallField{.frameHeader = {0, 14, 8, 0, 8, 0, 8, 2, 1, 17, 0, 2, 17, 0}},
           SmallField{.frameHeader = {0, 11, 8, 0, 8, 0, 8, 1, 1, 17, 4}},
           SmallField{.scanHeader = {0, 8, 1, 1, 0, 0, 62, 0}},
       })
    EXPECT_TRUE(ToA(field.InFormatB()).empty()) << testing::PrintToString(field.frameHeader);

  const Bytes sound = MjpegAField(Picture(16, 16, 3), {}, false);
  // Shows that the unchanged field converts, so each refusal below is due to its patch alone.
  ASSERT_FALSE(ToB(sound).empty());
  const std::pair<Bytes, Bytes> changes[] = {
      {{0xFF, 0xC0}, {0xFF, 0xC2}},                      // progressive
      {{'m', 'j', 'p', 'g'}, {'m', 'j', 'p', 'h'}},      // no header
      {{0, 63, 0}, {0, 62, 0}},                          // not all coefficients
      {{0xFF, 0xDA, 0, 12, 3}, {0xFF, 0xDA, 0, 12, 1}},  // a scan of one component
  };
  // Each replacement is as long as what it replaces, so no offset or size in the field moves.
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
  // The first field is 62 bytes long and the second, with two data bytes fewer, 60. Offsets count
  // from the start of their own field.
  const auto frame = [](u32 firstSize, u32 secondSize, u32 secondNext) {
    Bytes fields = SmallField().InFormatB({.fieldSize = firstSize, .nextFieldOffset = 62});
    const Bytes second = SmallField{.data = {0x56}}.InFormatB(
        {.fieldSize = secondSize, .nextFieldOffset = secondNext});
    fields.insert(fields.end(), second.begin(), second.end());
    return fields;
  };
  const Bytes converted = ToA(frame(62, 60, 0));
  ASSERT_FALSE(converted.empty());
  // Sizes of 7 and 9999 must make no difference here, nor must a next offset of 61, just past the
  // end of the second field.
  EXPECT_EQ(ToA(frame(7, 9999, 61), FieldSizes::kWrong), converted);
  EXPECT_TRUE(ToA(frame(7, 9999, 61), FieldSizes::kRight).empty());
}

TEST(MotionJpegTranscoder, RefusesAJoinThatNeedsAMissingCode) {
  // With an interval of one MCU every DC difference of a flat picture is the same, and so the
  // picture's own tables have no code for the difference 0 that the joined intervals need.
  const libjpeg::Pixels flat{32, 8, 1, Bytes(32 * 8, 200)};
  // Four MCUs, each an interval of its own, store the differences d, d, d, d. Joined into one
  // interval they must become d, 0, 0, 0.
  const auto field = [&](bool ownTables) {
    return MjpegAField(flat, {.restartInterval = 1, .ownHuffmanTables = ownTables}, false);
  };
  // The standard tables have a code for every baseline DC category, 0 included.
  EXPECT_FALSE(ToB(field(false)).empty());
  EXPECT_TRUE(ToB(field(true)).empty());
}

// Every read and write outside a buffer stops this test when it runs under the sanitizers.
TEST(MotionJpegTranscoder, StaysInsideDamagedFrames) {
  Bytes frame = MjpegAField(Picture(40, 24, 3), {.quality = 50}, true);
  const Bytes second =
      MjpegAField(Picture(40, 24, 3), {.quality = 50, .restartInterval = 2}, false);
  frame.insert(frame.end(), second.begin(), second.end());
  const Bytes inB = ToB(frame);
  // A fixed seed makes a failing round repeatable.
  std::mt19937 random(1);
  for (const bool toB : {true, false}) {
    const Bytes& sound = toB ? frame : inB;
    const auto convert = [&](const Bytes& bytes) {
      toB ? ToB(bytes) : ToA(bytes, random() % 2 ? FieldSizes::kRight : FieldSizes::kWrong);
    };
    // Cuts the frame at every length, so that each read meets the end of the source at some point.
    for (std::size_t size = 1; size < sound.size(); ++size)
      convert(Bytes(sound.begin(), sound.begin() + size));
    for (int i = 0; i < 20000; ++i) {
      // Flips one to three bits. About half of them fall into the first 700 bytes, so that the
      // headers at the front are hit often; both frames must be at least that long for the index
      // to stay inside.
      Bytes damaged = sound;
      for (int flips = 1 + random() % 3; flips > 0; --flips)
        damaged[random() % (random() % 2 ? damaged.size() : 700)] ^= 1 << random() % 8;
      convert(damaged);
    }
  }
}

}  // namespace
