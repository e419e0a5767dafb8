/*
 * Tests the timecode handler through the host's calls, on movies built in memory and on saved
 * files. The fixture makes a movie with one timecode track and keeps its handler, which the tests
 * then ask for frames, pictures and scheduling. Several tests run on both 'tmcd' and 'tc64'
 * tracks, and the second kind must be registered before such a track is made. The last test reads
 * the saved file with a separate walker and with exiftool, so that a mistake made alike in reading
 * and writing would still show.
 */
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "host/media_handler_calls.h"
#include "host/offscreens.h"
#include "host/owned_instance.h"
#include "host/owned_keelwork.h"
#include "host/owned_offscreen.h"
#include "standin/host_testing.h"
#include "standin/movies/file_walk_testing.h"
#include "standin/movies/movie_testing.h"
#include "standin/output_orders.h"
#include "support/byte_order.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

extern "C" ComponentResult TimeCodeComponentDispatch(ComponentParamBlock*, void*);

namespace {

using Definition = TimecodeDefinition;
// 600 units a second and 24 a frame give 25 frames a second.
constexpr Definition kPal{0, 600, 24, 25, 0};

// Owns the movie only; the track and handler are plain references into it, replaced by the next
// MakeTrack.
class TimecodeTest : public HostTest {
 protected:
  void TearDown() override {
    // The movie goes first, so that its handler closes while the host's test surroundings still
    // stand.
    movie_.reset();
    HostTest::TearDown();
  }

  static std::vector<u8> DescriptionOf(const Definition& definition) {
    // The fields are in native order, as the host passes descriptions in memory, and the size
    // field counts the whole structure.
    const TimecodeSampleDesc description{sizeof description, 'tmcd', {}, definition};
    const auto* bytes = reinterpret_cast<const u8*>(&description);
    return {bytes, bytes + sizeof description};
  }

  // A second that starts at ten o'clock, 90 x 16 pixels large.
  void MakeTrack(FourCC type = 'tmcd', const std::vector<u8>& description = DescriptionOf(kPal),
                 std::size_t sampleSize = 0) {
    movie_ = NewTestMovie();
    u8 first[8];
    StoreBig(first, u64{900000});
    // The number is stored big-endian in eight bytes, so its last four are the same number in 32
    // bits. At 25 frames a second 900000 is 36000 seconds, or ten hours. An explicit size of 3
    // makes a sample that is too short.
    const auto sample = std::span(first).last(sampleSize ? sampleSize : type == 'tmcd' ? 4 : 8);
    track_ = HostMovieAddTrack(movie_.get(), 90 << 16, 16 << 16, 0);
    const Media media = HostTrackCreateMedia(track_, type, 600, nullptr, 0);
    HostMediaEditsOpen(media);
    HostMediaAddSampleData(media, sample.data(), static_cast<u32>(sample.size()), 600, 0,
                           NewHandle(description).Get(), 1, 0, nullptr);
    HostTrackInsertMedia(track_, 0, 0, 600, kNormalRate);
    handler_ = HostMediaGetHandler(media);
  }

  static void RegisterWideKind() {
    // The same dispatcher is registered under another subtype, which Open recognises as the kind
    // with wide samples.
    const ComponentSpec spec{'mhlr', 'tc64', 'mine', 0, 0};
    HostComponentRegister(&spec, TimeCodeComponentDispatch, 1, nullptr, nullptr, nullptr);
  }

  // The pixels of 120 x 30 that the movie leaves at a time.
  std::vector<u8> PictureAt(i32 time) const {
    constexpr Rect bounds{0, 0, 30, 120};
    // Every byte starts as 7, so that pixels nobody drew can be told from the rest.
    std::vector<u8> pixels(4 * 120 * 30, 7);
    OwnedOffscreen world;
    HostOffscreenNewFromPixels(world.Out(), 32, &bounds, nullptr, nullptr, 0, pixels.data(),
                               4 * 120);
    HostMovieSetDrawTarget(movie_.get(), world.Get(), nullptr);
    HostMovieSetTimeValue(movie_.get(), time);
    EXPECT_EQ(HostMovieIdle(movie_.get(), 0, 0), kSuccess);
    // The movie must let go of the offscreen before it and its pixels leave this scope.
    HostMovieSetDrawTarget(movie_.get(), nullptr, nullptr);
    return pixels;
  }

  OwnedMovie movie_;
  Track track_ = nullptr;
  Instance handler_ = 0;
};

// Takes each frame through the 32-bit record and through the 64-bit time or counter, and expects
// the same text from both.
TEST_F(TimecodeTest, BothWidthsReadTheSame) {
  constexpr i32 kDrop = Definition::kDropFrame, kWraps = Definition::kWrapsAt24Hours,
                kSigned = Definition::kAllowsNegative;
  constexpr i32 kDay = 24 * 60 * 60 * 30;
  // At 30 frames a second, drop-frame counting skips the numbers 00 and 01 in each minute but
  // every tenth. Frame 1800 therefore reads 1:00;02, and ten minutes take 18000 - 9 * 2 = 17982
  // frames.
  const std::tuple<i32, i32, CString> cases[] = {
      {kDrop, 1799, " 00:00:59;29"},   {kDrop, 1800, " 00:01:00;02"},
      {kDrop, 17982, " 00:10:00;00"},  {kDrop, -1800, "-00:01:00;02"},
      {kWraps, -1, " 23:59:59:29"},    {kWraps, -31, " 23:59:58:29"},
      {kWraps, -1800, " 23:59:00:00"}, {kWraps | kSigned, -1, "-00:00:00:01"},
      {kWraps, kDay, " 00:00:00:00"},  {kWraps, kDay + 31, " 00:00:01:01"},
      {0, -1, "-00:00:00:01"},         {Definition::kCounter, 150, "5"},
  };
  const OwnedInstance owner(HostComponentOpenDefault('mhlr', 'tmcd'));
  const Instance handler = owner.Get();
  for (const auto& [flags, frame, expected] : cases) {
    const Definition definition{flags, 3000, 100, 30, 0};
    TimecodeRecord record{};
    u8 text[kTextFieldSize];
    i32 back = 0;
    CallTimeCodeFrameToTimeCode(handler, frame, &definition, &record);
    CallTimeCodeToText(handler, &definition, &record, text);
    CallTimeCodeTimeCodeToFrame(handler, &definition, &record, &back);
    EXPECT_EQ(TextOf(text), expected);
    // A definition that wraps without allowing negatives folds the frame into one day: -1 comes
    // back as 2591999, and a day plus 31 as 31.
    EXPECT_EQ(back, flags == kWraps ? (frame + kDay) % kDay : frame);

    i64 wide = frame, counter = 0, wideBack = 0;
    TimecodeTime64 time{0, 0, 0, 8, 0, 0, 0, 0, 0};
    KWString string = nullptr;
    // A counter definition has no 64-bit time, so the failure here leads to the counter calls. Its
    // 150 frames, at 30 to a count, read as 5.
    if (CallTimeCodeFrameToTimeCode64(handler, &wide, &definition, &time) == kSuccess) {
      CallTimeCodeTimeCode64ToString(handler, &definition, &time, &string);
      CallTimeCodeTimeCode64ToFrame(handler, &definition, &time, &wideBack);
      EXPECT_EQ(u32{time.formatType}, flags & kDrop ? 8u : 3u);
    } else {
      CallTimeCodeFrameToCounter64(handler, &wide, &definition, &counter);
      CallTimeCodeCounter64ToString(handler, &definition, &counter, &string);
      CallTimeCodeCounter64ToFrame(handler, &definition, &counter, &wideBack);
    }
    EXPECT_TRUE(KWObjectsEqual(OwnedKW<KWString>(string).get(), KWStringFromLiteral(expected)))
        << expected;
    // The 64-bit path returns the frame unfolded: under wrapping, -1 reads as 23:59:59:29 and
    // still comes back as -1.
    EXPECT_EQ(wideBack, frame);
  }
  i64 frame = 0;
  // A time with all its fields zero must be refused, not read as frame 0.
  const TimecodeTime64 ofFilm{};
  EXPECT_EQ(CallTimeCodeTimeCode64ToFrame(handler, &kPal, &ofFilm, &frame), kBadParameter);
}

// Checks where the frame number changes, what happens at the end, and that times without media are
// refused, for both kinds of track.
TEST_F(TimecodeTest, CountsOnFromItsSampleToTheMoviesVeryEnd) {
  RegisterWideKind();
  for (const FourCC type : {'tmcd', 'tc64'}) {
    MakeTrack(type);
    const auto frameAt = [&](i32 time) -> i64 {
      HostMovieSetTimeValue(movie_.get(), time);
      i32 frame = 0;
      i64 wide = 0;
      const ComponentResult result =
          type == 'tmcd' ? CallTimeCodeGetCurrent(handler_, &frame, nullptr, nullptr, nullptr)
                         : CallTimeCodeGetCurrent64(handler_, &wide, nullptr);
      // The sum stands for either outcome: on success the result is 0 and one number is set, and
      // on failure both numbers stay 0 and the error remains.
      return result + frame + wide;
    };
    // With 24 units a frame, 23 is still in the first frame and 24 begins the second. 599 / 24
    // gives 24, and 600 is stepped back to 599.
    for (const auto& [time, frame] :
         {std::pair(0, 900000), {23, 900000}, {24, 900001}, {599, 900024}, {600, 900024}})
      EXPECT_EQ(frameAt(time), frame) << time;
    // An empty track of 700 lengthens the movie without adding timecodes, so time 600 is no longer
    // the movie's end and gets no step back.
    const Track longer = HostMovieAddTrack(movie_.get(), 0, 0, 0);
    HostTrackInsertGap(longer, 0, 700);
    ASSERT_EQ(HostMovieGetDuration(movie_.get()), 700);
    EXPECT_EQ(frameAt(599), 900024);
    EXPECT_EQ(frameAt(600), kBadTime) << "the track has ended, the movie has not";
    EXPECT_EQ(frameAt(700), kBadTime);
    HostMovieRemoveTrack(longer);
    // The gap pushes the media to time 10, so time 5 lies in the track but maps to no media.
    HostTrackInsertGap(track_, 0, 10);
    EXPECT_EQ(frameAt(5), kBadTime);
  }
}

// Each case breaks one thing: the description's length, its name, the sample's length, the time
// scale, the frame duration or the number of frames.
TEST_F(TimecodeTest, RefusesWhatAFileCouldHoldAgainstIt) {
  std::vector<u8> cut = DescriptionOf(kPal), falseName = cut;
  cut.pop_back();
  falseName.insert(falseName.end(), {0, 0, 1, 0, 'n', 'a', 'm', 'e'});
  // The description claims 42 bytes, 34 and an item of 8, but the item's own size says 256.
  falseName[0] = 42;
  const std::pair<std::vector<u8>, std::size_t> cases[] = {{cut, 4},
                                                           {falseName, 4},
                                                           {DescriptionOf(kPal), 3},
                                                           {DescriptionOf({0, 0, 24, 25, 0}), 4},
                                                           {DescriptionOf({0, 600, 0, 25, 0}), 4},
                                                           {DescriptionOf({0, 600, 24, 0, 0}), 4}};
  for (const auto& [description, sampleSize] : cases) {
    MakeTrack('tmcd', description, sampleSize);
    TimecodeRecord record{};
    UserData name = nullptr;
    // The record and name are asked for because some cases pass the earlier checks: zero frames a
    // second fails only when the record is made, and the false name only when it is read.
    EXPECT_EQ(CallTimeCodeGetAtTime(handler_, 0, nullptr, nullptr, &record, &name), kBadParameter);
  }
}

// Compares whole pictures to see that the label appears once its flag is set, stays inside the
// track's 90 x 16 box and looks alike for both kinds of track.
TEST_F(TimecodeTest, DrawsInItsBoxOnlyWhileItIsShown) {
  RegisterWideKind();
  const std::vector<u8> untouched(4 * 120 * 30, 7);
  std::vector<std::vector<u8>> pictures;
  for (const FourCC type : {'tmcd', 'tc64'}) {
    MakeTrack(type, DescriptionOf({0, 30000, 1001, 30, 0}));
    EXPECT_TRUE(PictureAt(0) == untouched);
    CallTimeCodeSetFlags(handler_, 1, 1);
    const std::vector<u8> first = PictureAt(0), later = PictureAt(300);
    // Time 1 has the same frame as time 0, but PictureAt starts from blank pixels, so the label
    // must be drawn again.
    EXPECT_TRUE(PictureAt(1) == first) << "the label is there again in a new picture";
    EXPECT_FALSE(later == first);
    // Four bytes make a pixel and 120 pixels a row, so at / 4 % 120 is the column and at / 4 / 120
    // the row. Outside the box the filling must remain.
    for (std::size_t at = 0; at < first.size(); ++at)
      ASSERT_TRUE((at / 4 % 120 < 90 && at / 4 / 120 < 16) || later[at] == 7);
    pictures.push_back(later);
  }
  EXPECT_TRUE(pictures[0] == pictures[1]);

  DrawState before{}, after{};
  HostDrawStateSave(&before);
  // Times 90 and 91 both fall in frame 4, as 4500 / 1001 and 4550 / 1001 show. The second is
  // therefore not drawn, until flag 8 asks for it regardless.
  for (const auto& [time, flags, drawn] : {std::tuple(90, 0, 1), {91, 0, 0}, {91, 8, 1}}) {
    i32 done = -1;
    HostMovieSetTimeValue(movie_.get(), time);
    EXPECT_EQ(CallMediaHandlerDraw(handler_, 0, flags, &done, nullptr), kSuccess);
    EXPECT_EQ(done, drawn);
  }
  HostDrawStateSave(&after);
  // Drawing sets its own text size, and must leave the port with the one it had.
  EXPECT_EQ(after.textSize, before.textSize);
  HostDrawStateRestore(&after);
  HostDrawStateRestore(&before);
}

// The need for time must follow both the display flag and the rate: playing alone is not enough,
// and stopping ends it.
TEST_F(TimecodeTest, NeedsTimeWhileItIsShownInAPlayingMovie) {
  MakeTrack();
  const auto schedule = reinterpret_cast<SchedulingObject>(this);
  CallMediaHandlerSetSchedulingObject(handler_, schedule);
  HostMovieSetRate(movie_.get(), kNormalRate);
  EXPECT_FALSE(StandInNeedsTime(schedule));
  CallTimeCodeSetFlags(handler_, 1, 1);
  EXPECT_TRUE(StandInNeedsTime(schedule));
  HostMovieSetRate(movie_.get(), 0);
  EXPECT_FALSE(StandInNeedsTime(schedule));
}

// Saves a movie, checks its bytes, then flattens it again to see that reading and rewriting loses
// nothing.
TEST_F(TimecodeTest, AFileKeepsDefinitionNameAndDisplay) {
  const TemporaryFolder folder;
  // Two items of 12 and 9 bytes, so that a reader stopping after the first would be noticed.
  const std::vector<u8> name{0,   0, 0, 12, 'n', 'a', 'm', 'e', 'r', 'e', 'e',
                             'l', 0, 0, 0,  9,   'n', 'o', 't', 'e', '1'};
  MakeTrack();
  {
    const OwnedHandle description = NewHandle(DescriptionOf(kPal));
    Owned<UserData, HostUserDataDispose> userData;
    HostUserDataFromHandle(NewHandle(name).Get(), userData.Out());
    ASSERT_EQ(CallTimeCodeSetSourceReference(handler_, description.Get(), userData.Get()),
              kSuccess);
    EXPECT_EQ(CallTimeCodeGetSourceReference(handler_, description.Get(), userData.Out()),
              kSuccess);
    const OwnedHandle read = NewHandle({});
    HostUserDataToHandle(userData.Get(), read.Get());
    EXPECT_TRUE(std::ranges::equal(HandleBytes(read.Get()), name)) << "all of its items";
    HostMediaSetSampleDescription(HostTrackMedia(track_), 1, description.Get());
  }
  const TimecodeDisplaySettings settings{0, 1, 18, 0, {1, 2, 3}, {4, 5, 6}};
  CallTimeCodeSetDisplaySettings(handler_, &settings);
  CallTimeCodeSetFlags(handler_, 1, 1);

  movie_ = SaveMovie(movie_.get(), folder / "a");
  const file_walk::Track written = file_walk::Walk(folder / "a").tracks.at(0);
  const std::vector<u8>& entry = written.descriptions.at(0);
  // The file is big-endian, so these values show that the description was swapped on saving. The
  // user data after byte 34 must be left as it was.
  EXPECT_EQ(std::tuple(LoadBig<u32>(&entry[24]), LoadBig<u32>(&entry[28]), entry[32]),
            std::tuple(600u, 24u, 25));
  EXPECT_TRUE(std::ranges::equal(std::span(entry).subspan(34), name));

  const OwnedHandle copy = AliasOf(folder / "b");
  // The flattening is repeated with allocations failing. It may then yield no movie, but a movie
  // that does come out must have the same atoms.
  FailEachAllocation([&] {
    const OwnedMovie again(
        HostMovieFlattenToDataRef(movie_.get(), 0x41, copy.Get(), 'alis', 0, -1, 0));
    if (!again) return kOutOfMemory;
    EXPECT_EQ(file_walk::Walk(folder / "b").tracks.at(0).atoms, written.atoms);
    return kSuccess;
  });
  Rect box{};
  HostMovieGetBox(movie_.get(), &box);
  EXPECT_EQ(box.right, 90) << "it is still shown";
  EXPECT_EQ(RunCommand("exiftool -s3 -TextSize -TextColor -BackgroundColor -FontName " +
                       Quote(folder / "a"))
                .output,
            "18\n1 2 3\n4 5 6\nSystem\n");
}

}  // namespace
