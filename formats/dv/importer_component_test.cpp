/*
 * Feeds built and damaged DV streams to the importer and checks the tracks, sample durations,
 * properties and user data that it leaves in a movie. A test writes its bytes with PutFile, calls
 * Import, then reads movie_ and outcome_, which show what that import did. In these movies track 1
 * carries the pictures and track 2 the sound. Where a loop looks at tracks, each round starts from
 * a movie without any, since the indices would otherwise point at tracks of an earlier round.
 */
#include <ctime>

#include "formats/dv/stream_testing.h"
#include "formats/import_testing.h"
#include "host/images.h"

namespace dv {
namespace {

using enum AudioRate;

class DvImporter : public ImportTest {
 protected:
  DvImporter() : ImportTest('dvc!') {}

  Track TrackAt(i32 index) const { return HostMovieGetTrackAt(movie_.get(), index); }
  std::vector<u32> Durations(i32 track) const {
    std::vector<u32> durations;
    for (const TestSamples& sample : SamplesOf(TrackAt(track)))
      durations.push_back(sample.duration);
    return durations;
  }
  // The size asked for is that of the variable passed, so its type has to match the property: five
  // u32 for 'dvst', one u32 for 'fidx', one Bool8 for 'lock' and 'ntsc'.
  template <class Value>
  ComponentResult Get(FourCC id, Value& value) {
    return CallComponentGetProperty(Importer(), 'eat ', id, sizeof value, &value, nullptr);
  }
};

TEST_F(DvImporter, PointsAtTheWholeFramesBehindWhatComesFirst) {
  const StreamKind wide{kConsumer, System::k525x60, {.progressive = false, .wide = true}};
  const std::vector<u8> frames = StreamOf(wide, {k48000, false}, std::vector<u32>(8, 1601));
  std::vector<u8> file(1000);
  // The file holds 1000 zero bytes, seven whole frames of 120000 bytes and half of an eighth. The
  // half must not become a sample: 7 frames of 100 units give the 700 expected below.
  file.insert(file.end(), frames.begin(), frames.end() - 60000);
  PutFile(file);
  // The place asked for, 600, is one second at the movie's scale before the import. The scale then
  // becomes 2997, so the same second reads as 2997 in the track offsets.
  ASSERT_EQ(Import(0, 600), kSuccess);

  EXPECT_EQ(outcome_.track, TrackAt(1));
  EXPECT_EQ(outcome_.addedDuration, 700);
  EXPECT_EQ(outcome_.flags, kImportAddedTrack);
  EXPECT_EQ(HostTimeScale(movie_.get()), 2997);
  for (const i32 track : {1, 2}) {
    EXPECT_EQ(HostTrackGetOffset(TrackAt(track)), 2997) << "one second";
    // Sound is not split off from the picture: sample 6 of both tracks is the same whole frame,
    // which begins at byte 720000 of the stream.
    EXPECT_TRUE(std::ranges::equal(SamplesOf(TrackAt(track))[6].bytes,
                                   std::span(frames).subspan(6 * 120000, 120000)));
  }
  EXPECT_EQ(Durations(1), std::vector<u32>(7, 100));
  // The 1601 samples that each frame claims do not show up here. The durations follow a cycle of
  // five frames, 1600 + 4 x 1602 = 8008 samples.
  EXPECT_EQ(Durations(2), (std::vector<u32>{1600, 1602, 1602, 1602, 1602, 1600, 1602}));

  std::array<u32, 2> aspect{};
  HostImageDescGetProperty(NewHandle(SampleDescriptionOf(TrackAt(1))).Get(), 'idsc', 'pasp',
                           sizeof aspect, &aspect, nullptr);
  EXPECT_EQ(aspect, (std::array<u32, 2>{40, 33}));
}

TEST_F(DvImporter, FollowsTheCadenceOfLockedSound) {
  const struct {
    // Here held is what the frames claim, with 0 for none, and first is the place of frame 0 in
    // the cycle 1600, 1602, 1602, 1602, 1602. In the first case frame 4 holds 1600, so frame 0 is
    // at place 1, and frame 9, which claims nothing, lands on (1 + 9) % 5 = 0 and gets 1600.
    // Counts of 1601 fit no place, so the cycle starts at 0.
    std::vector<u32> held, durations;
    u32 first;
  } cases[] = {
      {{1602, 1602, 1602, 1602, 1600, 1602, 1602, 1602, 1602, 0},
       {1602, 1602, 1602, 1602, 1600, 1602, 1602, 1602, 1602, 1600},
       1},
      {{1602, 1600, 1602}, {1602, 1600, 1602}, 0},
      {{1602, 0, 1602}, {1600, 1602, 1602}, 0},
      {std::vector<u32>(5, 1601), {1600, 1602, 1602, 1602, 1602}, 0},
  };
  for (const auto& given : cases) {
    movie_ = NewTestMovie();
    PutFile(StreamOf(k525, {k48000, true}, given.held));
    ASSERT_EQ(Import(), kSuccess);
    EXPECT_EQ(Durations(2), given.durations);
    // No place in a cycle of five is 9, so a property that was not written shows.
    u32 first = 9;
    EXPECT_EQ(Get('fidx', first), kSuccess);
    EXPECT_EQ(first, given.first);
  }
  std::array<u32, 5> cycle{};
  Bool8 locked = 0, is525 = 0;
  EXPECT_EQ(Get('dvst', cycle) | Get('lock', locked) | Get('ntsc', is525), kSuccess);
  EXPECT_TRUE(cycle[0] == 1600 && cycle[4] == 1602 && locked && is525);
  // One Bool8 is too small for the five counts; that has to give another error than an unknown
  // property.
  EXPECT_EQ(Get('dvst', locked), kPropertySizeWrong);
  EXPECT_EQ(Get('none', locked), kPropertyUnknown);

  movie_ = NewTestMovie();
  // Without sound there is no second track and nothing to tell of its lock. Two frames of 24 units
  // make 48.
  PutFile(StreamOf(k625, {}, {0, 0}));
  ASSERT_EQ(Import(), kSuccess);
  EXPECT_EQ(TrackCount(), 1);
  EXPECT_EQ(outcome_.addedDuration, 48);
  EXPECT_EQ(Get('lock', locked), kPropertyNotReady);
}

TEST_F(DvImporter, ADropOutAtTheBeginningSilencesNoMore) {
  // The first two frames claim no samples, so the sound track must not depend on them alone, and
  // they still get samples of their own.
  PutFile(StreamOf(k525, {k48000, true}, {0, 0, 1602, 1602}));
  ASSERT_EQ(Import(), kSuccess);
  ASSERT_EQ(TrackCount(), 2);
  EXPECT_EQ(Durations(2).size(), 4u);
  EXPECT_EQ(HostMediaGetTimeScale(HostTrackMedia(TrackAt(2))), 48000);
}

TEST_F(DvImporter, GivesUpOnAFileFullOfWhatSeemsToBeFrames) {
  // Nearly all bytes of such a header section are followed by the blocks that a frame has, and none
  // by another frame.
  std::vector<u8> file{0xFF};
  while (file.size() < 120'000)
    for (const u8 section : {0, 1, 1, 2, 2, 2, 3})
      file.insert(file.end(), kBlockBytes, static_cast<u8>(section << 5));
  file.resize(2'000'000, 0xFF);
  PutFile(file);
  // The bound is for a search that would read far ahead again at each false beginning.
  const std::clock_t start = std::clock();
  EXPECT_EQ(Import(), kEndOfData);
  EXPECT_LT(std::clock() - start, 2 * CLOCKS_PER_SEC);
}

TEST_F(DvImporter, KeepsToOffsetAndLimit) {
  PutFile(StreamOf(k525, {k32000, true}, {1066, 1068, 1068}));
  // Without the 64-bit read the importer has to get its bytes by another call.
  StandInDataHandlersLack(CallDataHandlerRead64.selector);
  // A frame has 120000 bytes and 100 units. Starting at byte 1 cuts the first frame and leaves
  // two, 200. A limit of 0 sets none, and one beyond the file's 360000 bytes takes all three, 300.
  // A range without a whole frame gives kEndOfData, as does an offset behind the end.
  for (const auto& [offset, limit, status, duration] : {std::tuple(1u, 0u, kSuccess, 200),
                                                        {0, 240000, kSuccess, 200},
                                                        {0, 9999999, kSuccess, 300},
                                                        {0, 119999, kEndOfData, 0},
                                                        {1, 120000, kEndOfData, 0},
                                                        {120000, 100, kEndOfData, 0},
                                                        {359950, 0, kEndOfData, 0},
                                                        {360001, 0, kEndOfData, 0}}) {
    ASSERT_EQ(CallMovieImporterSetExtent(Importer(), offset, limit), kSuccess);
    EXPECT_EQ(Import(), status) << offset << " to " << limit;
    EXPECT_EQ(outcome_.addedDuration, duration) << offset << " to " << limit;
  }
}

TEST_F(DvImporter, OpensOnlyFramesThatFollowEachOther) {
  const std::vector<u8> stream = StreamOf(k625, {k48000, true}, {1920, 1920, 1920});
  const std::size_t size = k625.FrameSize();
  const auto part = [&](std::size_t begin, std::size_t end) {
    return std::vector<u8>(stream.begin() + begin, stream.begin() + end);
  };
  const auto joined = [](std::initializer_list<std::vector<u8>> parts) {
    std::vector<u8> all;
    for (const std::vector<u8>& bytes : parts) all.insert(all.end(), bytes.begin(), bytes.end());
    return all;
  };
  // With the eight bytes of chunk between them, frames no longer begin one frame size apart. The
  // other, chance, begins like a frame for 500 bytes only.
  const std::vector<u8> chunk{'0', '0', 'd', 'c', 0, 0x32, 2, 0},
      frame = part(0, size), chance = joined({part(0, 500), std::vector<u8>(1000, 0x55)});
  const struct {
    const char* what;
    std::vector<u8> file;
    Status status;
    // Each frame counts 24 units, and one lost between others keeps its time: 1 + 12 + 1 frames
    // give 14 x 24 = 336. Damage before the first whole frame adds nothing. A single frame is
    // enough at byte 0, but not behind eight other bytes.
    i32 duration;
  } cases[] = {
      {"in chunks", joined({chunk, frame, chunk, frame, chunk, frame}), kEndOfData, 0},
      {"one in a chunk", joined({chunk, frame, chunk}), kEndOfData, 0},
      {"chance", joined({chunk, chance, std::vector<u8>(3 * size, 0x55)}), kEndOfData, 0},
      {"chance before a stream", joined({chance, stream}), kSuccess, 72},
      {"cut behind one frame", part(0, size + 50), kSuccess, 24},
      {"one frame and other bytes", joined({frame, chunk}), kSuccess, 24},
      {"many lost frames", joined({frame, std::vector<u8>(12 * size, 0xFF), frame}), kSuccess, 336},
      {"the first frame lost", joined({std::vector<u8>(size, 0xFF), frame, frame}), kSuccess, 48},
      {"the first sequence lost", joined({std::vector<u8>(12000), part(12000, size), frame}),
       kSuccess, 24},
      {"a lost frame", joined({frame, std::vector<u8>(size, 0xFF), frame}), kSuccess, 72},
      {"a frame without its beginning", joined({frame, std::vector<u8>(20000), part(20000, size)}),
       kSuccess, 48},
  };
  for (const auto& given : cases) {
    movie_ = NewTestMovie();
    PutFile(given.file);
    EXPECT_EQ(Import(), given.status) << given.what;
    EXPECT_EQ(outcome_.addedDuration, given.duration) << given.what;
    if (TrackCount() > 0) {
      // Sample 0 has to be an intact frame, not the damaged bytes before it.
      EXPECT_TRUE(SamplesOf(TrackAt(1)).at(0).bytes == frame) << given.what;
    }
  }
}

TEST_F(DvImporter, StoresWhenTheTapeWasRecorded) {
  using Pack = std::vector<u8>;
  // Each byte holds two decimal digits, with flags in bits that the number does not need: 0xF1 is
  // day 31, 0xF2 month 12, and 0x87, 0xD9, 0xE3 are 07 seconds, 59 minutes, 23 hours.
  const Pack date{0x62, 0xFF, 0xF1, 0xF2, 0x99}, time{0x63, 0xFF, 0x87, 0xD9, 0xE3};
  const struct {
    // Offsets into the frame. Where both areas hold a date, that of the VauxBlock wins, as in the
    // second case; a pack of 0xFF bytes counts as not recorded.
    std::vector<std::pair<std::size_t, Pack>> packs;
    std::string text;
  } cases[] = {
      {{{SubcodeBlock(1) + 14, date}, {SubcodeBlock(1) + 46, time}}, "1999-12-31 23:59:07"},
      {{{SubcodeBlock(0) + 6, date}, {VauxBlock(2) + 73, {0x62, 0xFF, 0x09, 0x02, 0x05}}},
       "2005-02-09"},
      {{{VauxBlock(0) + 3, date}, {VauxBlock(0) + 8, {0x63, 0xFF, 0xFF, 0xFF, 0xFF}}},
       "1999-12-31"},
      {{{VauxBlock(0) + 3, {0x62, 0xFF, 0xFF, 0xFF, 0xFF}}}, ""},
      {{{VauxBlock(1) + 3, time}}, "23:59:07"},
      {{}, ""},
  };
  for (const auto& given : cases) {
    std::vector<u8> frame = FrameWithoutSound(System::k525x60);
    for (const auto& [at, pack] : given.packs) std::ranges::copy(pack, &frame[at]);
    movie_ = NewTestMovie();
    PutFile(frame);
    ASSERT_EQ(Import(), kSuccess);
    // If no item was stored, these four bytes stay and the text behind them is empty.
    const OwnedHandle item = NewHandle(std::vector<u8>(4));  // length and language, then the text
    HostUserDataGetItem(HostMovieGetUserData(movie_.get()), item.Get(), 0xA9646179, 1);
    const std::span<const u8> text = HandleBytes(item.Get()).subspan(4);
    EXPECT_EQ(std::string(text.begin(), text.end()), given.text);
  }
}

TEST_F(DvImporter, AFailureLeavesNoTrack) {
  EXPECT_EQ(Import(), kFileNotFound);
  PutFile(StreamOf(k525, {k48000, true}, {1600, 1602}));
  EXPECT_EQ(Import(kImportIntoTarget), kBadParameter);
  EXPECT_EQ(TrackCount(), 0);
  // A round either fails and leaves no track or succeeds with both. The tracks of a success are
  // removed, so that the next count starts from 0.
  FailEachAllocation([&] {
    const Status status = Import();
    EXPECT_EQ(TrackCount(), status == kSuccess ? 2 : 0);
    while (TrackCount() > 0) HostMovieRemoveTrack(TrackAt(1));
    return status;
  });

  OwnedHandle types;
  EXPECT_EQ(CallMovieImporterGetMimeTypes(Importer(), types.Out()), kSuccess);
}

}  // namespace
}  // namespace dv
