/*
 * Runs compression sequences through the client's calls against a compressor whose answers the
 * test scripts: size, similarity and status of a frame. A test chooses settings, begins a
 * sequence, scripts the frames and compresses them; what the compressor was asked is kept for
 * checking. Later tests hand over a completion procedure instead of waiting, and choose whether
 * the host completes a frame within the call or afterwards. Successive frames answer into the same
 * variables, so a stale answer would show.
 */
#include "dialogs/dialog_testing.h"
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"

using settings::DratRecord;
using settings::SptlRecord;
using settings::TprlRecord;

namespace {

using Frame = ScriptedCompressor::Frame;
using Asked = ScriptedCompressor::Asked;

class SequenceCompression : public SettingsTest {
 protected:
  void SetUp() override {
    ScriptedCompressor::Register();
    SettingsTest::SetUp();
    source_ = NewPixels(32);
    Choose('test', 512);
  }
  // Ending without a sequence does nothing and returns 0, so tests may have ended theirs already.
  void TearDown() override {
    CallStdCompressionSequenceEnd(settings_);
    SettingsTest::TearDown();
  }

  void Choose(FourCC codecType, u32 temporalQuality, Fixed frameRate = 10 << 16) {
    Set('sptl', SptlRecord{codecType, 0, 32, 512});
    Set('tprl', TprlRecord{temporalQuality, frameRate, 0});
  }

  ComponentResult Begin() {
    return CallStdCompressionSequenceBegin(settings_, source_, nullptr, &description_);
  }
  ComponentResult Compress() {
    return CallStdCompressionSequenceFrame(settings_, source_, nullptr, &data_, &size_,
                                           &difference_);
  }
  // What the next frames become, in this order.
  static void Script(std::vector<Frame> frames) {
    // The position lives in the closure, so each Script starts afresh. A frame compressed again as
    // a key frame takes a second entry; asking beyond the last one throws.
    ScriptedCompressor::script = [frames, next = std::size_t{0}](const Asked&) mutable {
      return frames.at(next++);
    };
  }

  PixMapHandle source_ = nullptr;
  ImageDescHandle description_ = nullptr;
  Handle data_ = nullptr;
  u32 size_ = 0;
  i16 difference_ = 0;
};

}  // namespace

TEST_F(SequenceCompression, FramesNeedASequence) {
  EXPECT_EQ(Compress(), kBadParameter);
  EXPECT_EQ(Begin(), 0);
  EXPECT_NE(Get<ImageSequence>('sequ'), nullptr);
  EXPECT_EQ(Begin(), kBadParameter) << "one runs";
  // Similarity 0 marks a key frame and anything else a difference. The scripted compressor's first
  // data byte repeats the similarity, which shows whose data came back.
  Script({{.size = 7}, {.size = 5, .similarity = 100}, {.status = kDamagedData}});
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(size_, 7u);
  EXPECT_EQ(difference_, 0);
  EXPECT_EQ(*static_cast<u8*>(*data_), 0);
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(size_, 5u);
  EXPECT_EQ(difference_, 1);
  EXPECT_EQ(*static_cast<u8*>(*data_), 100);
  EXPECT_EQ(Compress(), kDamagedData);
  EXPECT_EQ(size_, 0u);
  EXPECT_EQ(data_, nullptr);
}

TEST_F(SequenceCompression, FramesLikeTheLastOneCanBeDropped) {
  CallStdCompressionSetCompressFlags(settings_, 1);
  ASSERT_EQ(Begin(), 0);
  ScriptedCompressor::script = [](const Asked&) { return Frame{.size = 9, .similarity = 255}; };
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(size_, 9u) << "the first one has nothing to be like";
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(size_, 0u);
}

TEST_F(SequenceCompression, FramesWithLittleInCommonBecomeKeyFrames) {
  Set('misk', 50);
  ASSERT_EQ(Begin(), 0);
  // With a threshold of 50, similarity 50 stays a difference, but 49 is below it and the frame is
  // compressed again. That takes the fourth entry, whose similarity of 3 no longer counts because
  // a key frame was forced. Three frames thus make four requests.
  Script({{}, {.similarity = 50}, {.similarity = 49}, {.size = 77, .similarity = 3}});
  Compress();
  Compress();
  EXPECT_EQ(difference_, 1);
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(difference_, 0);
  EXPECT_EQ(size_, 77u);
  ASSERT_EQ(ScriptedCompressor::asked.size(), 4u);
  EXPECT_TRUE(ScriptedCompressor::asked.back().keyFrame);
}

TEST_F(SequenceCompression, OneSequenceLeavesNothingToTheNext) {
  // This type with a temporal quality other than 0 allows one frame a sequence. The count belongs
  // to the sequence and must go with it.
  Choose('avc1', 512);
  ASSERT_EQ(Begin(), 0);
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(Compress(), kCodecCannotDo);
  EXPECT_EQ(CallStdCompressionSequenceEnd(settings_), 0);

  Choose('test', 512);
  ASSERT_EQ(Begin(), 0);
  EXPECT_EQ(Compress(), 0);
  EXPECT_EQ(Compress(), 0);
}

TEST_F(SequenceCompression, TheCodecGetsItsOwnSettings) {
  SetBytes('cdec', std::vector<u8>{1, 2, 3});
  ASSERT_EQ(Begin(), 0);
  EXPECT_EQ(ScriptedCompressor::codecSettings, std::vector<u8>({1, 2, 3}));
}

// A compressor that writes what the window leaves it, as rate-controlled ones do.
TEST_F(SequenceCompression, FramesSettleAtTheDataRate) {
  constexpr i32 kRate = 100'000;
  for (const int framesASecond : {10, 60, 125}) {
    SCOPED_TRACE(framesASecond);
    Choose('test', 512, framesASecond << 16);
    Set('drat', DratRecord{kRate, 0, 256, 256});
    ASSERT_EQ(Begin(), 0);
    i64 lastSecond = 0;
    ScriptedCompressor::script = [](const Asked& asked) {
      // The frame's part of the rate, 100 bytes a millisecond: 10,000 bytes for 100 ms, 1700 for
      // 17 ms. An eighth of the overrun is taken off, and at least one byte is written.
      const i32 share = kRate / 1000 * static_cast<i32>(asked.dataRate.frameDuration);
      return Frame{.size = static_cast<u32>(std::max(share - asked.dataRate.dataOverrun / 8, 1))};
    };
    for (int frame = 0; frame < 5 * framesASecond; ++frame) {
      ASSERT_EQ(Compress(), 0);
      if (frame >= 4 * framesASecond) lastSecond += size_;
    }
    // Durations are whole milliseconds: 60 frames of 17 ms cover 1020 ms, and their plain shares
    // come to 102,000 bytes, hence the tolerance of 2000.
    EXPECT_NEAR(lastSecond, kRate, kRate / 50);
    EXPECT_EQ(ScriptedCompressor::asked.back().dataRate.frameDuration,
              static_cast<u32>((1000 + framesASecond / 2) / framesASecond));
    CallStdCompressionSequenceEnd(settings_);
  }
}

TEST_F(SequenceCompression, ALargeFrameIsReportedAtOnce) {
  Set('drat', DratRecord{92160, 100, 256, 256});
  ASSERT_EQ(Begin(), 0);
  // At 92160 bytes a second, 100 ms are worth 9216 bytes. The first frame finds no overrun; the
  // second is told of all that the first wrote beyond its share, 40,784 bytes.
  Script({{.size = 50'000}, {}});
  Compress();
  Compress();
  EXPECT_EQ(ScriptedCompressor::asked[0].dataRate.dataOverrun, 0);
  EXPECT_EQ(ScriptedCompressor::asked[1].dataRate.dataOverrun, 50'000 - 9216);
}

TEST_F(SequenceCompression, ADurationOfOneMillisecondLeavesItToTheFrameRate) {
  Set('drat', DratRecord{92160, 1, 256, 256});
  ASSERT_EQ(Begin(), 0);
  Compress();
  EXPECT_EQ(ScriptedCompressor::asked[0].dataRate.frameDuration, 100u);
}

TEST_F(SequenceCompression, WithoutSettingsAsksForSome) {
  SetBytes('ssta', std::vector<u8>(4));
  ASSERT_FALSE(Has('sptl'));
  // Has to come before Begin, which opens the dialog itself and returns only once it is answered.
  Do("Return");
  EXPECT_EQ(Begin(), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl').codecType, FourCC{'rpza'});
}

// ---- Frames that the client does not wait for ----

namespace {

// Frames compressed with a completion procedure, which notes their statuses in completed_.
// Procedures are plain functions that get the test as their refCon, so what they use of it must be
// public, settings_ included.
class UnawaitedFrames : public SequenceCompression {
 public:
  using SequenceCompression::settings_;

  ComponentResult Start() {
    return CallStdCompressionSequenceFrameAsync(settings_, source_, nullptr, &data_, &size_,
                                                &difference_, &completion_);
  }

  std::vector<Status> completed_;
  CodecCompletionRecord completion_{
      [](Status status, i16 done, void* test) {
        EXPECT_EQ(done, 3);
        static_cast<UnawaitedFrames*>(test)->completed_.push_back(status);
      },
      this};

 protected:
  void TearDown() override {
    SequenceCompression::TearDown();
    // Only after the base class has ended the sequence, whose last frame may still be due to
    // complete later.
    StandInCompleteFramesLater(0);
  }
};

}  // namespace

TEST_F(UnawaitedFrames, CompleteOnceWhenTheHostHasDoneBoth) {
  for (const bool later : {false, true}) {
    StandInCompleteFramesLater(later);
    ASSERT_EQ(Begin(), 0);
    completed_.clear();
    EXPECT_EQ(Start(), 0);
    EXPECT_EQ(completed_.size(), later ? 0u : 1u);
    // The second Start first waits for the frame before, and ending the sequence waits for the
    // second, so both modes arrive at two completions.
    EXPECT_EQ(Start(), 0) << "which waits for the one before";
    EXPECT_EQ(CallStdCompressionSequenceEnd(settings_), 0);
    EXPECT_EQ(completed_, std::vector<Status>(2));
  }
}

TEST_F(UnawaitedFrames, AreCompressedAgainWhenTheClientGivesTime) {
  Set('misk', 50);
  ASSERT_EQ(Begin(), 0);
  // Similarity 3 calls for a key frame, which can't be begun inside the host's completion call.
  // The frame stays open until the client gives time.
  Script({{.similarity = 3}, {.size = 77}});
  EXPECT_EQ(Start(), 0);
  EXPECT_TRUE(completed_.empty());
  EXPECT_EQ(CallStdCompressionRunPendingCompletion(settings_), 0);
  EXPECT_EQ(completed_.size(), 1u);
  EXPECT_EQ(size_, 77u);
}

TEST_F(UnawaitedFrames, CompleteBeforeTheirSequenceEnds) {
  Set('misk', 50);
  for (const bool later : {false, true}) {
    StandInCompleteFramesLater(later);
    ASSERT_EQ(Begin(), 0);
    completed_.clear();
    Script({{.similarity = 3}, {.size = 77}});
    EXPECT_EQ(Start(), 0);
    CallStdCompressionSequenceEnd(settings_);
    EXPECT_EQ(completed_, std::vector<Status>(1));
    EXPECT_EQ(size_, 77u);
  }
}

TEST_F(UnawaitedFrames, MayEndTheirSequenceFromTheirCompletion) {
  Set('misk', 50);
  completion_.proc = [](Status, i16, void* test) {
    CallStdCompressionSequenceEnd(static_cast<UnawaitedFrames*>(test)->settings_);
  };
  for (const bool later : {false, true}) {
    // Similarity 0 completes at the first go, 3 only after a second compression. When the host
    // completes at once, 0 ends the sequence inside the first Start; in the other three cases it
    // ends while the second Start waits.
    for (const u8 similarity : {0, 3}) {
      StandInCompleteFramesLater(later);
      ASSERT_EQ(Begin(), 0);
      Script({{.similarity = similarity}, {}});
      EXPECT_EQ(Start(), 0);
      EXPECT_EQ(Start(), kBadParameter) << "it waited for the one before, and the sequence ended";
    }
  }
}

TEST_F(UnawaitedFrames, ThatDoNotStartHoldNothingUp) {
  ASSERT_EQ(Begin(), 0);
  // A frame that fails to start is answered by the return value alone. It must not count as busy,
  // or the next Start would wait for it for ever.
  Script({{.status = kDamagedData}, {}});
  EXPECT_EQ(Start(), kDamagedData);
  EXPECT_EQ(data_, nullptr);
  EXPECT_TRUE(completed_.empty());
  EXPECT_EQ(Start(), 0);
  EXPECT_EQ(completed_.size(), 1u);
}

TEST_F(UnawaitedFrames, MayBeFollowedByTheNextFromTheirCompletion) {
  ASSERT_EQ(Begin(), 0);
  // Static because a procedure without captures can't reach a local variable.
  static int left;
  left = 3;
  completion_.proc = [](Status status, i16, void* refCon) {
    auto* test = static_cast<UnawaitedFrames*>(refCon);
    test->completed_.push_back(status);
    if (--left > 0) test->Start();
  };
  EXPECT_EQ(Start(), 0);
  EXPECT_EQ(completed_, std::vector<Status>(3));
}

TEST_F(UnawaitedFrames, ThatAreDroppedAnswerNothingOfTheOneBefore) {
  CallStdCompressionSetCompressFlags(settings_, 1);
  StandInCompleteFramesLater(1);
  ASSERT_EQ(Begin(), 0);
  // The second Start clears the variables and then waits for the first frame, which writes its 9
  // bytes into them. The dropped frame therefore has to write its own 0 and null.
  Script({{.size = 9}, {.size = 4, .similarity = 255}});
  EXPECT_EQ(Start(), 0);
  EXPECT_EQ(Start(), 0);
  CallStdCompressionSequenceEnd(settings_);
  EXPECT_EQ(completed_.size(), 2u);
  EXPECT_EQ(size_, 0u);
  EXPECT_EQ(data_, nullptr);
}

TEST_F(UnawaitedFrames, AreRefusedOnceTheirSequenceIsEnding) {
  StandInCompleteFramesLater(1);
  ASSERT_EQ(Begin(), 0);
  completion_.proc = [](Status, i16, void* refCon) {
    auto* test = static_cast<UnawaitedFrames*>(refCon);
    // Notes what Start returned, not the frame's status. Were the new frame accepted, ending would
    // have to wait for it and its successors; the limit of 9 keeps such a failure finite.
    if (test->completed_.size() < 9) test->completed_.push_back(static_cast<Status>(test->Start()));
  };
  EXPECT_EQ(Start(), 0);
  EXPECT_EQ(CallStdCompressionSequenceEnd(settings_), 0);
  EXPECT_EQ(completed_, std::vector<Status>{kBadParameter});
}
