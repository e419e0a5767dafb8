/*
 * Checks what a track source offers by playing the mixer's part: Play calls the record's
 * completion routine until it returns 0, and notes the frames and the first byte of each offer.
 * The samples hold their own numbers, so that byte tells where an offer begins. The last test is
 * about the decoder's briefing instead, and registers a component that notes what it is told.
 */
#include "formats/sound/older/track_source.h"

#include "host/handle_bytes.h"
#include "runtime/dispatch.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/atoms.h"

namespace soundfile::older {
namespace {

// Frames, and the first byte or -1 for silence.
using Offers = std::vector<std::pair<u32, int>>;

class OlderTrackSource : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    movie_ = NewTestMovie(48000);
  }
  void TearDown() override {
    // The source refers to a track of the movie and so goes first.
    source_.reset();
    movie_.reset();
    HostTest::TearDown();
  }

  // Samples of one byte, which is their number.
  Track AddTrack(std::span<const u8> description, u32 count, i32 duration = 1) {
    // The numbers are bytes and start again after 255.
    return AddTrackOf(movie_.get(), 'soun', 48000, description,
                      {{CountingBytes(0, count), duration, count}});
  }

  Offers Play(Track track, i32 start = 0, i32 end = INT32_MAX) {
    // Replaces the source of an earlier call, so that one test can play a track several times.
    EXPECT_EQ(source_.emplace(track, start, end).Open(), kSuccess);
    Offers offers;
    for (SoundParameterRecord* record = &Record(); record->completion(&record);)
      offers.push_back({record->data.sampleCount, record->data.buffer ? *record->data.buffer : -1});
    EXPECT_EQ(source_->Failure(), kSuccess);
    return offers;
  }
  SoundParameterRecord& Record() { return source_->Record(); }

  const std::vector<u8> plain_ = TestSoundDescription('raw ', 1, 8, 48000);
  OwnedMovie movie_;
  std::optional<TrackSource> source_;
};

std::vector<u8> Version1(FourCC format, i16 compressionId, u32 packetFrames, u32 packetBytes,
                         std::span<const u8> extensions = {}) {
  std::vector<u8> bytes = TestSoundDescription(format, 1, 16, 48000);
  // Only the fields of version 1 are set here; the base is copied over from a description of
  // version 0 and then gets the new size and version. The extensions follow directly behind.
  SoundFormatDesc1 fields{{}, packetFrames, packetBytes, packetBytes, 2};
  std::memcpy(&fields.base, bytes.data(), sizeof fields.base);
  fields.base.size = static_cast<u32>(sizeof fields + extensions.size());
  fields.base.version = 1;
  fields.base.compressionId = compressionId;
  bytes.resize(fields.base.size);
  std::memcpy(bytes.data(), &fields, sizeof fields);
  std::ranges::copy(extensions, bytes.begin() + sizeof fields);
  return bytes;
}

TEST_F(OlderTrackSource, OffersSoundAndGapsInPortions) {
  const Track track = AddTrack(plain_, 17000);
  HostTrackInsertGap(track, 10, 20000);
  // The gap of 20000 is split into 16384 and 3616, and the 16990 samples behind it into 16384 and
  // 606.
  EXPECT_EQ(Play(track), Offers({{10, 0}, {16384, -1}, {3616, -1}, {16384, 10}, {606, 10}}));
  // Samples 4 to 9 are heard; the gap from there to 500 is the end of the range and is not
  // offered.
  EXPECT_EQ(Play(track, 4, 500), Offers({{6, 4}})) << "no silence at the end";
}

TEST_F(OlderTrackSource, ReadsAChangingVolumeThirtyTimesASecond) {
  const Track track = AddTrack(plain_, 4000);
  // The reference makes this count as a track with changing volume.
  StandInAddTrackReference(track, 'ssrc', track);
  StandInSetBalance(HostTrackMedia(track), -64);
  // 48000 / 30 gives portions of 1600. The second begins with sample 1600, whose byte is 1600 - 6
  // * 256 = 64, the third with 3200, whose byte is 128.
  EXPECT_EQ(Play(track), Offers({{1600, 0}, {1600, 64}, {800, 128}}));
  // The movie stands where the last portion began.
  EXPECT_EQ(HostMovieGetCurrentTime(movie_.get(), nullptr), 3200);
  // Half the balance to the left takes 256 * 64 / 128 = 128 from the right side.
  EXPECT_EQ(std::tuple(Record().leftVolume, Record().rightVolume), std::tuple(256, 128));
}

TEST_F(OlderTrackSource, KeepsToPacketsAndTellsTheirSizes) {
  const Track track = AddTrack(Version1('vary', -2, 100, 0), 9, 100);
  HostTrackInsertGap(track, 250, 5);
  // The start at 130 lies in packet 1 and the gap at 250 in packet 2, so the first offer is 100 to
  // 300. After the gap packet 2 is offered again from its beginning, 200 to 900.
  EXPECT_EQ(Play(track, 130), Offers({{200, 1}, {5, -1}, {700, 2}}));
  // The last offer has 7 packets of one byte each.
  EXPECT_EQ(std::tuple(Record().extendedFlags, Record().packetCount, Record().packetSizes[6]),
            std::tuple(6u, 7u, 1u));
  EXPECT_EQ(Record().moreData, Record().completion);
}

TEST_F(OlderTrackSource, KeepsToWholeDvFrames) {
  const Track track = AddTrack(Version1('vdva', -2, 1602, 120000), 5, 1602);
  // Both ranges begin within frame 1, which spans 1602 to 3204. A length of 1801 gives that frame
  // alone, one unit more gives two frames.
  EXPECT_EQ(Play(track, 1700, 1700 + 1602 + 199), Offers({{1602, 1}}));
  EXPECT_EQ(Play(track, 1700, 1700 + 1602 + 200), Offers({{3204, 1}}));
  EXPECT_EQ(Record().moreData, nullptr);
}

// Global, because the listener's routines are plain functions; `tell` clears it before each
// briefing.
std::vector<FourCC> told;
ComponentResult OpenListener(void*, Instance) { return kSuccess; }
ComponentResult Listen(void*, u32, FourCC type, const void*) {
  told.push_back(type);
  return kSuccess;
}

TEST_F(OlderTrackSource, TellsTheDecoderOnlyWhatFitsAndIsThere) {
  using Listener =
      SelectorTable<On<-1, OpenListener>, Accepted<-2>, CanDo, Version<1>, On<260, Listen>>;
  const ComponentSpec spec{'test', 'hear', 'test', 0, 0};
  const Component listener =
      HostComponentRegister(&spec, Dispatch<Listener>, 0, nullptr, nullptr, nullptr);
  const auto tell = [&](const std::vector<u8>& description) {
    told.clear();
    DecoderBriefing(NewHandle(description).Get()).GiveTo(listener, 1);
    return told;
  };
  AtomBuilder extensions;
  extensions.Add('flap', CountingBytes(0, 32));
  extensions.Add('wave', CountingBytes(0, 8));
  std::vector<u8> description = Version1('fl32', -1, 1, 4, extensions.Bytes());
  EXPECT_EQ(tell(description), std::vector<FourCC>({'cmfa', 'dcfg', 'wave', 'flap'}));
  // Without its last byte the 'wave' atom is cut short and is not told, while 'flap' before it is
  // whole.
  description.pop_back();
  EXPECT_EQ(tell(description), std::vector<FourCC>({'cmfa', 'dcfg', 'flap'}));
  EXPECT_EQ(tell(Version1('vdva', -2, 1602, 120000)), std::vector<FourCC>({'dcfg'}));
  // A description of version 0 has nothing to tell.
  EXPECT_EQ(tell(plain_), std::vector<FourCC>());
}

}  // namespace
}  // namespace soundfile::older
