/*
 * Checks the rules beneath the video export with plain numbers: where frames lie and chunks begin,
 * how passes share the work, which frame rate a level allows, and how a stream descriptor is read.
 * The last test lets VideoOutput write into a handle and compares the bytes.
 */
#include <gtest/gtest.h>

#include "export/video/chunk_rules.h"
#include "export/video/level_limits.h"
#include "export/video/mpeg4_stream.h"
#include "export/video/passes.h"
#include "export/video/video_output.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"

namespace exporting {
namespace {

TEST(ChunkRules, AlignsEachRunThatTheByteLimitOrOtherDataBegins) {
  // Three frames of 3000 bytes fit into 10000, a fourth does not: it would start at 21288 and
  // moves up to 24576, six times 4096. The ten foreign bytes before the last frame break the run
  // as well, from 30586 to 32768. That each frame lasts 1000, above the limit of 300, begins no
  // chunk here.
  ChunkRules rules({.duration = 300, .bytes = 10000, .alignment = 4096});
  i64 end = 10000;
  for (const auto& [between, offset, beginsChunk] : {std::tuple(0, 12288, true),
                                                     {0, 15288, false},
                                                     {0, 18288, false},
                                                     {0, 24576, true},
                                                     {0, 27576, false},
                                                     {10, 32768, true}}) {
    EXPECT_EQ(rules.Place(end + between, 3000), offset);
    EXPECT_EQ(rules.BeginsChunk(offset, 3000, 1000), beginsChunk) << offset;
    end = offset + 3000;
  }
}

TEST(Passes, EachTakesItsShareOfWhatRemains) {
  EXPECT_DOUBLE_EQ(ShareOfPass(1), 0.1);
  EXPECT_NEAR(ShareOfPass(5), 1 / 3.0, 1e-9);
  EXPECT_NEAR(ShareOfPass(13), 0.5, 1e-9);
}

TEST(LevelLimits, FollowTheSizeInMacroblocks) {
  // Each row is level, width, height and the expected whole frames a second. 720 x 480 has 45 x 30
  // = 1350 macroblocks and 720 x 576 has 1620, so 30 and 25 a second both come to 40500
  // macroblocks. A rate of 0 stands for no answer.
  const u32 cases[][4] = {{30, 720, 480, 30},       {30, 720, 576, 25}, {30, 1280, 720, 0},
                          {21, 352, 288, 50},       {14, 176, 144, 0},  {10, 1, 1, 1485},
                          {kLevel1b, 176, 144, 15}, {30, 0, 0, 0}};
  for (const auto& [level, width, height, rate] : cases)
    EXPECT_EQ(MaxFrameRateForLevel(level, width, height), static_cast<Fixed>(rate << 16))
        << level << " " << width;
}

// clang-format off
const std::vector<u8> kEsds = {
    0, 0, 0, 0,  3, 0x80, 0x80, 0x80, 0x20,  0, 1, 0x40,  5, 'a', 'b', 'c', 'd', 'e',
    4, 0x12,  0x20, 0x11, 0, 4, 0,  0, 1, 0xF4, 0,  0, 0, 0xFA, 0,  5, 3, 1, 2, 3,  6, 1, 2};
// clang-format on

TEST(StreamDescriptor, IsReadPastItsUrlAndOnlyWhenWhole) {
  const auto stream = ParseStreamDescriptor(kEsds);
  ASSERT_TRUE(stream);
  EXPECT_EQ(std::tuple(stream->id, stream->objectType, stream->bufferSize, stream->maxBitRate,
                       stream->averageBitRate, stream->predefinedSyncLayer),
            std::tuple(1, 0x20, 1024u, 128000u, 64000u, 2));
  for (std::size_t size = 0; size < kEsds.size(); ++size)
    EXPECT_FALSE(ParseStreamDescriptor(std::span(kEsds).first(size))) << size;

  // A length of five bytes; a URL, a configuration and its contents longer than what holds them.
  for (const auto& [at, value] : {std::pair(8, 0xA0), {12, 40}, {19, 0x7F}, {34, 4}, {33, 7}}) {
    // Each case damages one byte of a fresh copy, so no earlier damage can be what makes it fail.
    std::vector<u8> damaged = kEsds;
    damaged[at] = static_cast<u8>(value);
    EXPECT_FALSE(ParseStreamDescriptor(damaged)) << at;
  }
}

using Mpeg4Stream = HostTest;

TEST_F(Mpeg4Stream, LiesBetweenTheDescriptionsConfigurationAndAnEndCode) {
  // The 9 shows that old contents are cleared: a description without the extension succeeds and
  // yields no bytes.
  std::vector<u8> bytes{9};
  const OwnedHandle description = NewHandle(TestImageDescription('mp4v', 16, 16, 24));
  EXPECT_EQ(GetMpeg4DecoderConfiguration(description.Get(), bytes), kSuccess);
  EXPECT_TRUE(bytes.empty());
  HostImageDescAddExtension(description.Get(), NewHandle(kEsds).Get(), 'esds');
  EXPECT_EQ(GetMpeg4DecoderConfiguration(description.Get(), bytes), kSuccess);
  EXPECT_EQ(bytes, (std::vector<u8>{1, 2, 3}));

  const OwnedHandle written = NewHandle({}), reference = ReferenceTo(written.Get());
  const OwnedMovie movie = NewTestMovie();
  OwnedInstance handler;
  OpenDataHandler({reference.Get(), 'hndl'}, kDataWrite, handler);
  CallDataHandlerOpenForWrite(handler.Get());
  FileAppender file(handler.Get(), 0);
  VideoSettings video;
  video.prependsConfiguration = video.appendsEndCode = true;
  VideoOutput output({movie.get(), file}, video, 600, false);
  ASSERT_EQ(output.Describe(description.Get()), kSuccess);
  // This is no session, so the configuration goes before frame 7 only; when 8 is written, last_ is
  // already set.
  for (const u8 frame : {7, 8}) EXPECT_EQ(output.Write({{&frame, 1}, 20}), kSuccess);
  EXPECT_EQ(output.EndStream(), kSuccess);
  EXPECT_TRUE(std::ranges::equal(HandleBytes(written.Get()),
                                 std::vector<u8>{1, 2, 3, 7, 8, 0, 0, 1, 0xB1}));

  // The extension is still in the handle, so the codec type alone causes the refusal.
  DescriptionOf(description.Get()).codecType = 'avc1';
  EXPECT_EQ(GetMpeg4DecoderConfiguration(description.Get(), bytes), kBadParameter);
}

}  // namespace
}  // namespace exporting
