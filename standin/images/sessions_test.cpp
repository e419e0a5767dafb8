/*
 * Tests compression and decompression sessions, which deliver their frames to callbacks. The
 * fixture keeps one session of each kind, every encoded frame that came and the last decoded
 * buffer, while options_ is filled in before a session begins. An encoder may hold back its latest
 * frame until the next one or until Complete, so tests complete before they look at the last
 * result. Codec type 'test' stands for a scripted compressor that records what it is asked; the
 * other types run the real codecs.
 */
#include "host/sessions.h"

#include "host/movies.h"
#include "host/owned_keelwork.h"
#include "settings/scripted_compressor_testing.h"
#include "standin/images/images_testing.h"
#include "support/code_text.h"
#include "support/scope_exit.h"

namespace {

class Sessions : public HostImages {
 protected:
  void SetUp() override {
    ScriptedCompressor::Register();
    HostImages::SetUp();
    ASSERT_EQ(HostCompressionOptionsNew(nullptr, &options_), kSuccess);
  }
  void TearDown() override {
    HostCompressionOptionsRelease(options_);
    End();
    HostImages::TearDown();
  }
  // Leaves null and empty members behind, so a test can call it between two sessions and TearDown
  // can call it again. The frames and the buffer are references of the fixture's own and have to
  // be released apart from the sessions.
  void End() {
    HostCompressionSessionRelease(std::exchange(encoder_, nullptr));
    HostDecompressionSessionRelease(std::exchange(decoder_, nullptr));
    for (const EncodedFrame frame : std::exchange(frames_, {})) HostEncodedFrameRelease(frame);
    HostPixelBufferRelease(std::exchange(decoded_.buffer, nullptr));
  }

  // The size goes along with the value, so the type has to be the one that the property expects:
  // u32{3}, not a plain 3 of whatever type.
  template <class T>
  void Set(FourCC id, const T& value) {
    ASSERT_EQ(HostCompressionOptionsSetProperty(options_, 'icso', id, sizeof value, &value),
              kSuccess);
  }
  Status BeginEncoding(FourCC codecType, i32 width = 8, i32 height = 8) {
    const EncodedFrameCallback callback{
        [](void* refCon, CompressionSession, Status, EncodedFrame frame) {
          Sessions& test = *static_cast<Sessions*>(refCon);
          // The callback only lends the frame; without the retain it could be gone when the test
          // looks at it.
          test.frames_.push_back(HostEncodedFrameRetain(frame));
          // An answer is given once and then falls back to success, so an error that a test sets
          // reaches a single frame.
          return std::exchange(test.callbackAnswer_, kSuccess);
        },
        this, nullptr};
    return HostCompressionSessionNew(nullptr, width, height, codecType, 600, options_, nullptr,
                                     &callback, &encoder_);
  }
  // Every frame lasts 20 units of the session's scale of 600, a thirtieth of a second. The release
  // procedure counts in released_ the buffers that the session is done with.
  Status Encode(PixelBuffer buffer, FrameOptions options = nullptr) {
    const FrameReleaseRecord release{[](void* count, u32, void*) { ++*static_cast<int*>(count); },
                                     &released_};
    return HostCompressionSessionEncodeFrame(encoder_, buffer, 0, 20, 3, options, &release,
                                             nullptr);
  }
  Status Encode(Offscreen world, FrameOptions options = nullptr) {
    const PixMap& map = **HostOffscreenPixmap(world);
    PixelBuffer buffer = nullptr;
    // Drops this function's reference on every way out; a session that still needs the buffer
    // holds one of its own.
    const ScopeExit release([&] { HostPixelBufferRelease(buffer); });
    const Status status = HostPixelBufferNewWithBytes(
        nullptr, map.bounds.right, map.bounds.bottom, map.pixelFormat, map.base,
        HostPixmapRowBytes(&map), nullptr, nullptr, nullptr, &buffer);
    return status ? status : Encode(buffer, options);
  }
  Status Complete() { return HostCompressionSessionDeliverFrames(encoder_, 1, 0, 0, 0); }

  // Each frame as its duration, with a 'K' for a key frame.
  std::string Delivered() const {
    std::string text;
    for (const EncodedFrame frame : frames_) {
      const bool isKey = HostEncodedFrameType(frame) == kEncodedKey;
      // The sample flags are checked against the frame type here, so each test that calls this
      // covers both.
      EXPECT_EQ(HostEncodedFrameSampleFlags(frame), isKey ? 0u : u32{kSampleNotKeyFrame});
      text += (isKey ? "K" : "") + std::to_string(HostEncodedFrameDecodeDuration(frame)) + " ";
    }
    return text;
  }
  Image LastImage() {
    // The last frame may still be held back, and frames_.back() would then be the one before it.
    // The description belongs to the frame, so the image gets a duplicate and a copy of the bytes.
    EXPECT_EQ(Complete(), kSuccess);
    const u8* bytes = static_cast<u8*>(HostEncodedFrameData(frames_.back()));
    ImageDescHandle description = nullptr;
    EXPECT_EQ(HostEncodedFrameImageDesc(frames_.back(), &description), kSuccess);
    return {OwnedHandle(HostHandleDuplicate(description)),
            {bytes, bytes + HostEncodedFrameSize(frames_.back())}};
  }
  Offscreen LastPicture(i16 width, i16 height) {
    const Offscreen world = NewWorld(16, width, height);  // in which 'rpza' has a full white
    EXPECT_EQ(Decompress(LastImage(), world), kSuccess);
    return InColours(world);
  }

  Status BeginDecoding(const Image& image, KWDictionary attributes = nullptr,
                       DecompressionOptions options = nullptr) {
    const DecodedFrameCallback callback{
        [](void* refCon, Status status, u32, PixelBuffer buffer, i64 time, i64 duration,
           u32 validTimes, void* source) {
          Decoded& last = *static_cast<Decoded*>(refCon);
          // Only the newest buffer is kept, so the one before is released as soon as another call
          // comes, even if that brings no picture.
          HostPixelBufferRelease(last.buffer);
          last = {status, HostPixelBufferRetain(buffer), time, duration, validTimes, source};
        },
        &decoded_};
    return HostDecompressionSessionNew(nullptr, image.description.Get(), attributes, options,
                                       &callback, &decoder_);
  }
  Status Decode(const Image& image, const FrameTimeRecord* time = nullptr) {
    // The last argument returns to the callback as the source of the frame, which one test
    // compares with this.
    return HostDecompressionSessionDecodeFrame(
        decoder_, image.bytes.data(), static_cast<u32>(image.bytes.size()), nullptr, time, this);
  }
  // What the encoder would like its source buffers to be, in a form that a pool or a decoder
  // accepts. The result is null if the property could not be made.
  OwnedKW<KWDictionary> WantedAttributes() {
    KWDictionary attributes = nullptr;
    HostCompressionSessionGetProperty(encoder_, 'icse', 'batt', sizeof attributes, &attributes,
                                      nullptr);
    return OwnedKW<KWDictionary>(attributes);
  }
  static Pixel FirstPixelOf(PixelBuffer buffer) {
    Pixel pixel;
    std::memcpy(pixel.data(), HostPixelBufferBaseAddress(buffer), 4);
    return pixel;
  }

  CompressionOptions options_ = nullptr;
  CompressionSession encoder_ = nullptr;
  std::vector<EncodedFrame> frames_;
  Status callbackAnswer_ = kSuccess;
  int released_ = 0;

  DecompressionSession decoder_ = nullptr;
  struct Decoded {
    Status status;
    PixelBuffer buffer;
    i64 time, duration;
    u32 validTimes;
    void* source;
  } decoded_{};
};

TEST_F(Sessions, BuffersAreMadeOfUncompressedFramesOnly) {
  // Two rows of 6 bytes, one pixel of 32 bits and 2 bytes of padding in each.
  std::vector<u8> bytes{1, 2, 3, 4, 0, 0, 5, 6, 7, 8, 0, 0};
  const OwnedHandle raw = NewDescription('raw ', 1, 2, 32), dv = NewDescription('dvc ', 1, 2, 24);
  const auto make = [&](const OwnedHandle& description, u32 size, u32 copy, PixelBuffer* buffer) {
    return HostPixelBufferNew(
        nullptr, description.Get(), bytes.data(), size, copy,
        [](void* count, const void*) { ++*static_cast<int*>(count); }, &released_, nullptr, buffer);
  };
  PixelBuffer copied = nullptr, wrapped = nullptr;
  // Without a place for the buffer the call only tells whether one could be made.
  EXPECT_EQ(make(raw, 0, 0, nullptr), kSuccess);
  EXPECT_EQ(make(dv, 0, 0, nullptr), kCodecCannotDo);
  // 7 bytes cannot be divided into two equal rows, while 12 below gives rows of 6.
  EXPECT_EQ(make(raw, 7, 1, &copied), kBadParameter);
  ASSERT_EQ(make(raw, 12, 1, &copied), kSuccess);
  ASSERT_EQ(make(raw, 12, 0, &wrapped), kSuccess);
  // Written after both buffers exist: the copy keeps its 1, the wrapped one shows the 9.
  bytes[0] = 9;
  EXPECT_EQ(FirstPixelOf(copied), (Pixel{1, 2, 3, 4}));
  EXPECT_EQ(FirstPixelOf(wrapped), (Pixel{9, 2, 3, 4}));
  EXPECT_EQ(HostPixelBufferRowBytes(copied), 6u);

  const OwnedHandle described(HostHandleNewZeroedA(sizeof(ImageFormatDesc)));
  // The first call fills in the zeroed description and reports a change; the second finds that it
  // fits already.
  for (const Bool8 expected : {1, 0}) {
    Bool8 changed = 2;
    EXPECT_EQ(HostImageDescFromPixelBuffer(copied, described.Get(), &changed), kSuccess);
    EXPECT_EQ(changed, expected);
  }
  EXPECT_EQ(DescriptionOf(described.Get()).dataSize, 12);

  HostPixelBufferRelease(copied);
  HostPixelBufferRelease(HostPixelBufferRetain(wrapped));
  // One call so far, for the bytes that were copied. The wrapped buffer still has a reference, and
  // its bytes are given back only with the last one.
  EXPECT_EQ(released_, 1);
  HostPixelBufferRelease(wrapped);
  EXPECT_EQ(released_, 2);
  // The handle is compared with the living buffers, so one that has been released is refused
  // instead of read.
  EXPECT_EQ(HostPixelBufferLock(wrapped), kBadParameter);
}

TEST_F(Sessions, BuffersOutliveTheirPool) {
  PixelBufferPool pool = nullptr;
  // Attributes without a size or a format do not describe a buffer.
  EXPECT_EQ(HostPixelBufferPoolNew(nullptr, nullptr, NewKWDictionary().get(), &pool),
            kBadParameter);
  ASSERT_EQ(BeginEncoding('test', 20, 3), kSuccess);
  ASSERT_EQ(HostPixelBufferPoolNew(nullptr, nullptr, WantedAttributes().get(), &pool), kSuccess);
  ASSERT_EQ(HostPixelBufferPoolCreateBuffer(nullptr, pool, &decoded_.buffer), kSuccess);
  HostPixelBufferPoolRelease(pool);
  EXPECT_EQ(HostPixelBufferHeight(decoded_.buffer), 3u);
  // 20 pixels of 4 bytes.
  EXPECT_EQ(HostPixelBufferRowBytes(decoded_.buffer), 80u);
}

TEST_F(Sessions, KeyFramesComeByTheirRateOrOnDemand) {
  HostCompressionOptionsAllowTemporal(options_, 1);
  Set('kyfr', u32{3});
  ASSERT_EQ(BeginEncoding('rpza'), kSuccess);
  FrameOptions key = nullptr;
  const Bool8 on = 1;
  ASSERT_EQ(HostFrameOptionsNew(nullptr, encoder_, &key), kSuccess);
  ASSERT_EQ(HostFrameOptionsSetProperty(key, 'icfo', 'keyf', 1, &on), kSuccess);
  const Offscreen world = NewTestWorld(8, 8);
  for (int i = 0; i < 7; ++i) ASSERT_EQ(Encode(world, i == 4 ? key : nullptr), kSuccess);
  ASSERT_EQ(Complete(), kSuccess);
  HostFrameOptionsRelease(key);
  // Frame 3 is due by the rate and frame 4 is asked for. The count starts again there, so frame 6
  // is still a difference; counted from frame 3 it would be a key frame.
  EXPECT_EQ(Delivered(), "K20 20 20 K20 K20 20 20 ");
  EXPECT_EQ(released_, 7);
}

// A letter for each of many frames of a still picture: 'K' for key frames.
class KeyFrames : public Sessions {
 protected:
  static constexpr u32 kRate = 6;
  static constexpr int kFrames = 20;

  // A rate of 0 bytes sets no limit. The session ends here, as the same options serve for the next
  // codec.
  std::string InSession(FourCC codecType, i32 bytesPerSecond) {
    HostCompressionOptionsAllowTemporal(options_, 1);
    Set('kyfr', kRate);
    Set('aver', static_cast<u32>(bytesPerSecond));
    EXPECT_EQ(BeginEncoding(codecType, 64, 48), kSuccess);
    std::string kinds;
    for (int n = 0; n < kFrames && (Encode(world_) | Complete()) == kSuccess; ++n)
      kinds += HostEncodedFrameType(frames_.back()) == kEncodedKey ? 'K' : 'P';
    End();
    return kinds;
  }

  std::string InSequence(FourCC codecType, i32 bytesPerSecond) {
    const PixMapHandle map = HostOffscreenPixmap(world_);
    const OwnedHandle description(HostHandleNewA(0));
    ImageSequence sequence = nullptr;
    EXPECT_EQ(HostSequenceCompressBegin(&sequence, map, nullptr, nullptr, nullptr, 0, codecType, 0,
                                        512, 512, kRate, nullptr, 0, description.Get()),
              kSuccess);
    // 33 is the length of a frame in milliseconds, the same as the 20 units of 600 in the
    // sessions, so both ways have the same room for each frame.
    const DataRateParams rate{bytesPerSecond, 0, 33, kRate, 0, 0};
    HostSequenceSetDataRate(sequence, &rate);
    u32 room = 0;
    // The call that compresses a frame is not told the size of the buffer, so there must be room
    // for the largest.
    HostImageMaxCompressionSize(map, nullptr, 0, 512, codecType, 0, &room);
    std::vector<u8> data(room);
    std::string kinds;
    u8 similarity = 0;
    // A sequence does not name the frame type; a similarity of 0 stands for a key frame. A frame
    // that fails ends the loop, and the short text then fails the comparison.
    for (int n = 0; n < kFrames && HostSequenceCompressFrame(sequence, map, nullptr, 0, data.data(),
                                                             nullptr, &similarity, nullptr) == 0;
         ++n)
      kinds += similarity == 0 ? 'K' : 'P';
    HostSequenceEnd(sequence);
    return kinds;
  }

  void SetUp() override {
    Sessions::SetUp();
    world_ = NewTestWorld(64, 48);
  }

  Offscreen world_ = nullptr;
};

TEST_F(KeyFrames, EveryCompressorMakesThemInTime) {
  // With a rate of 6 the key frames are numbers 0, 6, 12 and 18 of the 20.
  const std::string inStep = "KPPPPPKPPPPPKPPPPPKP", all(kFrames, 'K');
  const struct {
    FourCC codecType;
    std::string kinds, withinRate;
  } cases[] = {
      {'rpza', inStep, inStep},
      {'cvid', inStep, inStep},
      {'SVQ1', inStep, inStep},
      {'SVQ3', inStep, inStep},
      {'h263', inStep, inStep},
      {'jpeg', all, all},
      {'dvc ', all, all},
      {'raw ', all, all},
      {'h261', "KKKKKPKPPPPPKPPPPPKP", "KKKKKPPPPPKPPPPPKPPP"},  // counts from its own last one
  };
  // Sessions and sequences have to agree, with and without a data rate. For 'h261' the first five
  // frames are key frames in both columns; within a rate the next ones come 6 and 12 after number
  // 4, at 10 and 16, and not at 6, 12 and 18.
  for (const auto& [codecType, kinds, withinRate] : cases) {
    SCOPED_TRACE(CodeText(codecType));
    EXPECT_EQ(InSession(codecType, 0), kinds);
    EXPECT_EQ(InSequence(codecType, 0), kinds);
    EXPECT_EQ(InSession(codecType, 100'000), withinRate);
    EXPECT_EQ(InSequence(codecType, 100'000), withinRate);
  }
}

TEST_F(Sessions, ADroppedFrameMakesTheOneBeforeLastLonger) {
  HostCompressionOptionsAllowTemporal(options_, 1);
  HostCompressionOptionsAllowDropping(options_, 1);
  ASSERT_EQ(BeginEncoding('rpza'), kSuccess);
  const Offscreen first = NewTestWorld(8, 8), second = NewTestWorld(8, 8);
  // Two white pixels are enough to make the second picture differ from the first.
  std::memset(At(second, 0, 0), 0xFF, 8);
  for (const Offscreen world : {first, first, first, second, second})
    ASSERT_EQ(Encode(world), kSuccess);
  // The first picture came three times and lasts 3 x 20 = 60. The second is held back, since
  // another copy of it could still make it longer; Complete then delivers it with 2 x 20 = 40.
  EXPECT_EQ(Delivered(), "K60 ");
  EXPECT_EQ(Complete(), kSuccess);
  EXPECT_EQ(Delivered(), "K60 40 ");

  ASSERT_EQ(Encode(first), kSuccess);
  // Invalidating throws away the frame that is held back, so the text of delivered frames stays
  // the same and further frames are refused.
  HostCompressionSessionInvalidate(encoder_);
  Complete();
  EXPECT_EQ(Encode(first), kBadParameter);
  EXPECT_EQ(Delivered(), "K60 40 ");
}

TEST_F(Sessions, TheCodecHearsOfSettingsAndDataRate) {
  const OwnedHandle settings(HostHandleNewZeroedA(3));
  Set('cost', settings.Get());
  Set('aver', u32{3000});  // 100 bytes a frame
  // Every frame is 50 bytes over its share of 100.
  ScriptedCompressor::script = [](const auto&) { return ScriptedCompressor::Frame{.size = 150}; };
  ASSERT_EQ(BeginEncoding('test'), kSuccess);
  EXPECT_EQ(ScriptedCompressor::codecSettings.size(), 3u);
  for (int i = 0; i < 5; ++i) ASSERT_EQ(Encode(NewWorld(32, 8, 8)), kSuccess);
  const DataRateParams last = ScriptedCompressor::asked.back().dataRate;
  EXPECT_EQ(last.dataRate, 3000);
  EXPECT_EQ(last.frameDuration, 33u);
  // The fifth frame is asked for after four that were 50 bytes too large: 4 x 50 = 200. The
  // duration above is 20 / 600 of a second, cut to 33 whole milliseconds.
  EXPECT_EQ(last.dataOverrun, 200);
  EXPECT_EQ(last.keyFrameRate, 1u) << "differences are not allowed";
}

TEST_F(Sessions, QualityDepthAndAspectReachFramesThatOutliveTheSession) {
  // Begins a new session for each quality with the other options unchanged, so only the quality
  // can explain a difference in size.
  const auto sizeAt = [&](u32 quality) {
    End();
    Set('qual', quality);
    EXPECT_EQ(BeginEncoding('jpeg', 16, 16), kSuccess);
    EXPECT_EQ(Encode(NewTestWorld(16, 16)), kSuccess);
    return LastImage().bytes.size();
  };
  Set('deep', i32{40});
  Set('pasp', std::array<u32, 2>{4, 3});
  Set('clap', std::array<u32, 8>{});
  EXPECT_LT(sizeAt(100), sizeAt(1000));

  // From here on only the frame is left. LastImage still works, because completing without a
  // session succeeds.
  HostCompressionSessionRelease(std::exchange(encoder_, nullptr));
  const Image image = LastImage();
  u32 shownWidth = 0;
  HostImageDescGetProperty(image.description.Get(), 'idsc', 'disw', 4, &shownWidth, nullptr);
  // 16 pixels with an aspect of 4 to 3 are shown 21.3 wide, cut to 21. The clean aperture of zeros
  // must not narrow this.
  EXPECT_EQ(shownWidth, 21u);
  EXPECT_EQ(DescriptionOf(image.description.Get()).depth, 40);
  EXPECT_EQ(DescriptionOf(image.description.Get()).dataSize, 0);
}

TEST_F(Sessions, ScalingModesKeepTheShapeOfThePicture) {
  // Twice as wide as high: white with a red quarter at its left.
  const Pixel red{255, 255, 0, 0};
  const Offscreen wide = NewPlainWorld(32, 16, kWhite);
  // Rectangles name top, left, bottom and right, so the red covers the 8 columns at the left over
  // all 16 rows.
  Copy(NewPlainWorld(1, 1, red), {0, 0, 1, 1}, wide, {0, 0, 16, 8});
  struct Case {
    FourCC mode;
    Fixed apertureScale;
    Pixel corner, left, top;
  };
  // Stretched to 16 by 16, the red takes columns 0 to 3. With 'lett' the picture is 16 by 8 in
  // rows 4 to 11, with black above and below. With 'trim' it keeps its height and loses 8 columns
  // at either side, and all the red with them.
  for (const Case& c :
       {Case{0, 0, red, red, kWhite}, Case{'lett', 0, kBlack, red, kBlack},
        Case{'trim', 0, kWhite, kWhite, kWhite}, Case{'lett', 0x4000, kBlack, kBlack, kWhite}}) {
    End();
    Set('scam', c.mode);
    ASSERT_EQ(BeginEncoding('rpza', 16, 16), kSuccess);
    // Set after the session has begun and still seen in the last case, so the session reads this
    // option when it encodes, not when it is made.
    Set('exsf', c.apertureScale);
    ASSERT_EQ(Encode(wide), kSuccess);
    const Offscreen shown = LastPicture(16, 16);
    EXPECT_EQ(PixelAt(shown, 0, 0), c.corner) << c.mode;
    EXPECT_EQ(PixelAt(shown, 3, 4), c.left) << c.mode;
    EXPECT_EQ(PixelAt(shown, 8, 3), c.top) << c.mode;
  }
}

TEST_F(Sessions, ADecodedFrameKeepsItsApertureOnTheWayToTheEncoder) {
  // Of four columns the clean aperture has the two white ones, which are shown four times as wide.
  const Image image{NewDescription('raw ', 4, 4, 1), {0x90, 0x90, 0x90, 0x90}};
  const u32 clap[] = {2, 1, 4, 1, 0, 1, 0, 1}, pasp[] = {4, 1};
  HostImageDescSetProperty(image.description.Get(), 'idsc', 'clap', sizeof clap, clap);
  HostImageDescSetProperty(image.description.Get(), 'idsc', 'pasp', sizeof pasp, pasp);
  for (const FourCC mode : {'sp2p', 'sc2c', 'lett'}) {
    End();
    Set('scam', mode);
    ASSERT_EQ(BeginEncoding('rpza', 16, 16), kSuccess);
    ASSERT_EQ(BeginDecoding(image, WantedAttributes().get()), kSuccess);
    ASSERT_EQ(Decode(image), kSuccess);
    EXPECT_EQ(HostPixelBufferHeight(decoded_.buffer), 16u);
    ASSERT_EQ(Encode(decoded_.buffer), kSuccess);
    const Offscreen shown = LastPicture(16, 16);
    // With 'sp2p' all four columns are stretched over the 16, so the left edge is black; the other
    // modes take the clean aperture alone. Its 2 columns shown four times as wide by 4 rows make a
    // shape of 2 to 1, so 'lett' leaves rows 0 to 3 black.
    EXPECT_EQ(PixelAt(shown, 0, 8), mode == 'sp2p' ? kBlack : kWhite);
    EXPECT_EQ(PixelAt(shown, 8, 0), mode == 'lett' ? kBlack : kWhite);
  }
}

TEST_F(Sessions, VideoKeepsItsLevelsOnTheWayToDv) {
  const auto through = [&](i16 width, i16 height, u8 luma) {
    End();
    const Offscreen video = NewWorld('2vuy', width, height);
    for (int i = 0; i < 2 * width * height; ++i) At(video, 0, 0)[i] = i % 2 ? luma : 128;
    EXPECT_EQ(BeginEncoding('dvc ', 720, 480), kSuccess);
    EXPECT_EQ(Encode(video), kSuccess);
    EXPECT_EQ(Decompress(LastImage(), video), kSuccess);
    return At(video, 0, 0)[1];
  };
  // White in RGB is luma 235 in video, so 245 survives only if the pixels reach the codec without
  // a detour through RGB. The small picture after it has to be scaled as well.
  EXPECT_NEAR(through(720, 480, 245), 245, 1) << "whiter than RGB can be";
  EXPECT_NEAR(through(8, 8, 100), 100, 1);
}

TEST_F(Sessions, OnlyTheLastPassDelivers) {
  const auto passesBeforeTheLast = [&](i32 wanted) {
    End();
    StandInWantLastPassAfter(wanted);
    EXPECT_EQ(BeginEncoding('test'), kSuccess);
    u32 flags = 7;
    EXPECT_EQ(HostCompressionSessionFirstPassFlags(encoder_, 0, &flags), kSuccess);
    int passes = 0;
    for (Bool8 finished = 0; !(flags & kPassDelivers) && passes < 12; ++passes) {
      HostCompressionSessionBeginPass(encoder_, flags, 0);
      EXPECT_EQ(Encode(NewWorld(32, 8, 8)), kSuccess);
      // In a pass that only analyses, a frame may come without its pixels. In the pass that
      // delivers there must be a picture, and the same call is refused further down.
      EXPECT_EQ(Encode(PixelBuffer()), kSuccess);
      HostCompressionSessionEndPass(encoder_);
      HostCompressionSessionPassQuery(encoder_, 0, &finished, &flags);
      EXPECT_TRUE(finished);
    }
    return passes;
  };
  EXPECT_EQ(passesBeforeTheLast(0), 12);
  EXPECT_EQ(passesBeforeTheLast(3), 3);
  EXPECT_EQ(passesBeforeTheLast(1), 1);
  EXPECT_EQ(Delivered(), "");
  // Goes on with the session of the last call above. Nothing of its earlier pass may appear, so
  // the one picture is the only frame delivered.
  HostCompressionSessionBeginPass(encoder_, kPassDelivers, 0);
  EXPECT_EQ(Encode(PixelBuffer()), kBadParameter);
  EXPECT_EQ(Encode(NewWorld(32, 8, 8)), kSuccess);
  EXPECT_EQ(Delivered(), "");
  EXPECT_EQ(Complete(), kSuccess);
  EXPECT_EQ(Delivered(), "K20 ");
}

TEST_F(Sessions, ErrorsOfCodecAndCallbackReachTheClient) {
  EXPECT_EQ(BeginEncoding('none'), kCodecCannotDo);
  EXPECT_EQ(BeginEncoding('test', 40000, 8), kBadParameter);
  EXPECT_EQ(Complete(), kSuccess) << "without a session";
  ASSERT_EQ(BeginEncoding('test'), kSuccess);
  const Offscreen world = NewWorld(32, 8, 8);
  // Delivery runs one frame behind: the first call delivers nothing, the second gives kDiskFull to
  // frame 1 and the third kWriteFailed to frame 2. Encode succeeds all the same; the first of the
  // errors is kept for Complete.
  for (const Status answer : {kSuccess, kDiskFull, kWriteFailed}) {  // to the frame before
    callbackAnswer_ = answer;
    EXPECT_EQ(Encode(world), kSuccess);
  }
  EXPECT_EQ(Complete(), kDiskFull);

  ScriptedCompressor::script = [](const auto&) {
    return ScriptedCompressor::Frame{.status = kCodecEngineFailed};
  };
  // An error of the codec comes back at once, from the call that brought the frame. That frame is
  // neither delivered nor counted as released, so both numbers stay at 3.
  EXPECT_EQ(Encode(world), kCodecEngineFailed);
  EXPECT_EQ(frames_.size(), 3u);
  EXPECT_EQ(released_, 3);
}

TEST_F(Sessions, DecodedFramesComeWithTheirTimes) {
  const Image image = Compress(NewPlainWorld(8, 4, kWhite), 'rpza');
  ASSERT_EQ(BeginDecoding(image), kSuccess);
  FrameTimeRecord time{};
  // More than 32 bits can hold, so a time that is cut on its way would show.
  time.value = 5'000'000'000;
  time.duration = 20;
  ASSERT_EQ(Decode(image, &time), kSuccess);
  EXPECT_EQ(decoded_.time, 5'000'000'000);
  EXPECT_EQ(decoded_.duration, 20);
  EXPECT_EQ(decoded_.validTimes, 3u);
  EXPECT_EQ(decoded_.source, this);
  EXPECT_EQ(HostPixelBufferHeight(decoded_.buffer), 4u);
  EXPECT_GT(FirstPixelOf(decoded_.buffer)[1], 240);
  ASSERT_EQ(Decode(image), kSuccess);
  // A frame sent without times says so, and does not repeat those of the frame before.
  EXPECT_EQ(decoded_.validTimes, 0u);
}

TEST_F(Sessions, ADamagedFrameIsDeliveredOnlyOnRequest) {
  Image image = Compress(NewPlainWorld(8, 8, kWhite), 'dvc ');
  ASSERT_EQ(BeginDecoding(image), kSuccess);
  ASSERT_EQ(Decode(image), kSuccess);
  const PixelBuffer whole = decoded_.buffer;
  image.bytes.resize(100);
  EXPECT_EQ(Decode(image), kBufferTooSmall);
  // The same buffer as before, so the damaged frame brought no new picture to the callback.
  EXPECT_EQ(decoded_.buffer, whole);

  const Bool8 on = 1;
  ASSERT_EQ(HostDecompressionSessionSetProperty(decoder_, 'icds', 'cwer', 1, &on), kSuccess);
  EXPECT_EQ(Decode(image), kSuccess);
  // With the property on, decoding counts as a success, and the callback learns of the damage from
  // its status, along with a picture that is still white at its start.
  EXPECT_EQ(decoded_.status, -1);
  EXPECT_GT(FirstPixelOf(decoded_.buffer)[1], 250);
}

TEST_F(Sessions, FieldModesReachTheDecoder) {
  const Offscreen comb = NewPlainWorld(1, 480, kBlack);
  // Even rows are black and odd rows white, so the two fields are as different as can be.
  for (int y = 1; y < 480; y += 2) std::memset(At(comb, 0, y), 0xFF, 4);
  const Image image = Compress(comb, 'dvc ');
  for (const u32 mode : std::initializer_list<u32>{0, kDecodeSingleField, kDecodeDeinterlaced}) {
    End();
    DecompressionOptions options = nullptr;
    ASSERT_EQ(HostDecompressionOptionsNew(nullptr, &options), kSuccess);
    EXPECT_EQ(HostDecompressionOptionsSetProperty(options, 'idso', 'fiel', 4, &mode), kSuccess);
    EXPECT_EQ(BeginDecoding(image, nullptr, options), kSuccess);
    // Released while the session is still to decode, so the session cannot depend on this
    // reference.
    HostDecompressionOptionsRelease(options);
    ASSERT_EQ(Decode(image), kSuccess);
    const std::size_t rowBytes = HostPixelBufferRowBytes(decoded_.buffer);
    const u8* red =
        static_cast<u8*>(HostPixelBufferBaseAddress(decoded_.buffer)) + 8 * rowBytes + 1;
    // Two neighbouring rows are compared. They differ only if both fields are kept; a single field
    // makes them alike but still black or white, and deinterlacing makes them alike and near the
    // middle of 128.
    EXPECT_EQ(std::abs(red[0] - red[rowBytes]) > 200, mode == 0) << mode;
    EXPECT_EQ(std::abs(red[0] - 128) < 40, mode == kDecodeDeinterlaced) << mode;
  }
}

TEST_F(Sessions, NothingIsLeftWhenMemoryRunsOut) {
  // Made before the allocations start to fail, so the failures fall on the sessions alone.
  const Image image = Compress(NewTestWorld(8, 8), 'rpza');
  Set('scam', FourCC{'lett'});
  Set('pasp', std::array<u32, 2>{4, 3});
  FailEachAllocation([&]() -> Status {
    // Runs on every return, so each attempt starts without sessions, frames or buffers of the one
    // before.
    const ScopeExit end([this] { End(); });
    if (const Status status = BeginEncoding('rpza')) return status;
    const auto attributes = WantedAttributes();
    // WantedAttributes passes on no status, so null is the only sign that memory ran out there.
    if (!attributes) return kOutOfMemory;
    if (const Status status = BeginDecoding(image, attributes.get())) return status;
    if (const Status status = Decode(image)) return status;
    return Encode(decoded_.buffer);
  });
}

}  // namespace
