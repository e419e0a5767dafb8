/*
 * Plays scripted sources through the older mixer and compares the samples that come out. A Voice
 * hands its pieces to the mixer through the completion callback, rewriting one record for the next
 * piece. Add connects a voice to the chain at head_, and PullAll draws blocks until the mixer
 * returns no buffer.
 */
#include <deque>

#include "host/sound_component_calls.h"
#include "standin/sound/conversion_testing.h"

namespace {

using Samples = std::vector<i16>;

// A source that offers its pieces one by one.
struct Voice {
  struct Piece {
    Samples samples;  // none for silence
    u32 frames;
    // In 16.16 fixed point, so 0x10000 is the plain rate and 0x20000 twice that.
    u32 multiplier = 0x10000;
    u16 left = 0x100, right = 0x100;
  };

  static Bool8 More(SoundParameterRecord** record) {
    Voice& voice = *static_cast<Voice*>((*record)->refCon);
    if (voice.next == voice.pieces.size()) return 0;
    Piece& piece = voice.pieces[voice.next++];
    voice.record.data.buffer = reinterpret_cast<u8*>(piece.samples.data());
    voice.record.data.sampleCount = piece.frames;
    voice.record.rateMultiplier = piece.multiplier;
    voice.record.leftVolume = piece.left;
    voice.record.rightVolume = piece.right;
    voice.record.extendedFlags = ExtendedSoundBufferRecord::kHasBufferSize;
    // The bytes that there are, which may be fewer than the frames promise.
    voice.record.bufferSize = static_cast<u32>(2 * piece.samples.size());
    return 1;
  }

  std::vector<Piece> pieces;
  std::size_t next = 0;
  SoundParameterRecord record{};
};

class OlderMixer : public HostTest {
 protected:
  void TearDown() override {
    HostSoundChainClose(head_);
    HostTest::TearDown();
  }

  void Open(const SoundBufferRecord& output) {
    ASSERT_EQ(HostSoundMixerOpen(&output, 0, &head_), kSuccess);
  }

  ComponentResult Add(const SoundBufferRecord& format, std::vector<Voice::Piece> pieces) {
    // A deque leaves its elements in place as it grows at the end, and the record points to its
    // voice.
    Voice& voice = voices_.emplace_back(std::move(pieces));
    voice.record.data = format;
    voice.record.rateMultiplier = 0x10000;
    voice.record.completion = Voice::More;
    voice.record.refCon = &voice;
    EXPECT_EQ(CallSoundComponentAddSource(head_, &id_), kSuccess);
    return CallSoundComponentStartSource(head_, id_, &voice.record, 0);
  }

  template <class T = i16>
  std::vector<T> PullAll() {
    std::vector<T> all;
    SoundBufferRecord* made = nullptr;
    while (CallSoundComponentGetSourceData(head_, &made) == kSuccess && made->buffer) {
      const auto* samples = reinterpret_cast<const T*>(made->buffer);
      all.insert(all.end(), samples, samples + made->sampleCount * made->channels);
    }
    return all;
  }

  Instance head_ = 0;
  u32 id_ = 0;
  std::deque<Voice> voices_;
};

TEST_F(OlderMixer, SumsItsSourcesAtTheirVolumes) {
  SoundBufferRecord output = Sound('sowt', 2, 16);
  // Two frames a block, so the pieces are spread over several calls.
  output.sampleCount = 2;
  Open(output);
  Add(Sound('sowt', 1, 16), {{{100, 200}, 2, 0x10000, 0x80, 0x100}, {{}, 1}, {{30000}, 1}});
  Add(Sound('twos', 2, 16), {{{0x100, 0x200}, 1}, {{}, 0}, {{}, 2}, {{0x7F, 0, 0, 0x300}, 2}});
  Add(Sound('sowt', 1, 16), {{{5555}, 1}});
  EXPECT_EQ(CallSoundComponentRemoveSource(head_, id_), kSuccess);
  // Frame 1 is 100 * 0.5 + 1 = 51 and 100 + 2 = 102, where 0x100 is 1 with its bytes in the other
  // order. In frame 4, 30000 + 0x7F00 = 62512 is clipped to 32767. The removed source adds
  // nothing.
  EXPECT_EQ(PullAll(), Samples({51, 102, 100, 200, 0, 0, 32767, 30000, 0, 3}));
}

TEST_F(OlderMixer, KeepsTimeThroughManyChangesOfRate) {
  Open(Sound('sowt', 1, 16, 8000));
  std::vector<Voice::Piece> pieces;
  for (int i = 0; i < 30; ++i) {
    pieces.push_back({Samples(100, 1000), 100});  // 133 1/3 frames of the output
    pieces.push_back({Samples(100, 2000), 100, 0x20000});
    pieces.push_back({{}, 10});
  }
  Add(Sound('sowt', 1, 16, 6000), pieces);
  const Samples mixed = PullAll();
  // A round makes 133 1/3 + 66 2/3 + 13 1/3 = 213 1/3 frames, and 30 rounds make 6400. Rounding by
  // the piece would drift from that.
  ASSERT_EQ(mixed.size(), 6400u);
  // The middles of the last two loud pieces, away from their edges: 13 1/3 + 66 2/3 + half of 133
  // 1/3 is about 147 from the end.
  EXPECT_NEAR(mixed[6400 - 147], 1000, 10);
  EXPECT_NEAR(mixed[6400 - 47], 2000, 20);
}

TEST_F(OlderMixer, ReadsNoMoreBytesThanARecordHas) {
  Open(Sound('sowt', 1, 16));
  Add(Sound('sowt', 1, 16), {{{1, 2}, 4}});
  // The four bytes give two samples, and silence fills up the four frames promised.
  EXPECT_EQ(PullAll(), Samples({1, 2, 0, 0}));
}

TEST_F(OlderMixer, RefusesWhatItCannotMix) {
  const SoundBufferRecord packets = Sound('ima4', 1, 16);
  EXPECT_EQ(HostSoundMixerOpen(&packets, 0, &head_), kBadParameter);
  Open(Sound('raw ', 1, 8));
  EXPECT_EQ(Add(Sound('what', 1, 16), {}), kNoComponent);
  EXPECT_EQ(Add(Sound('sowt', 0, 16), {}), kBadSoundFormat);
}

TEST_F(OlderMixer, FeedsAConverterWhichClosesItToo) {
  Open(Sound('raw ', 1, 8));
  // From here head_ is the converter, so that TearDown closes the mixer through it.
  const Instance mixer = std::exchange(head_, HostComponentOpenDefault('sift', 'conv'));
  const SoundBufferRecord signedBytes = Sound('twos', 1, 8);
  SoundBufferRecord* actual;
  ASSERT_EQ(CallSoundComponentSetOutput(head_, &signedBytes, &actual), kSuccess);
  ASSERT_EQ(CallSoundComponentSetSource(head_, 0, mixer), kSuccess);
  Add(Sound('sowt', 1, 16), {{{-0x8000, 0, 0x1200}, 3}});
  EXPECT_EQ(PullAll<i8>(), std::vector<i8>({-128, 0, 0x12}));
}

}  // namespace
