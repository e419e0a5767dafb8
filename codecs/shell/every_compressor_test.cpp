/*
 * Runs the compressors through the host's calls and checks their answers, their use of a request,
 * their behaviour without memory and the exact bytes of their frames. Compression plays the host
 * for one instance: Begin describes the film and sizes the buffer, then each frame goes through
 * Request and Compress, and Advance books its size before the next one becomes the source. The
 * parameterised tests take their expectations from kCompressors. The tests of whole films under a
 * data rate go through CompressFilm instead.
 */
#include <zlib.h>

#include "codecs/decompressor_testing.h"
#include "codecs/h263/settings.h"
#include "codecs/shell/film_compression_testing.h"
#include "codecs/svq1/settings.h"
#include "support/code_text.h"

// What all compressors of pictures promise alike, and the bytes that they make.

namespace {

using film::Film;
using film::Frame;
using film::SourceFormat;
using Bytes = std::vector<u8>;

struct Mode {
  u32 quality = 600;
  i32 bytesPerFrame = 0;  // 0: no data rate
  u32 keyFrameRate = 0;   // 0: the first frame only
  bool fast = false;
  u32 packetSize = 0;
  i16 depth = 24;
  SourceFormat source = SourceFormat::kArgb;
  void (*choose)(Instance codec) = nullptr;  // the codec's own settings
};

// An instance that gets a film at ten frames a second, with the requests that the host makes.
class Compression {
 public:
  // A constructor can't return a status, so a codec that doesn't open is remembered and Begin
  // reports it. The codec's own settings go in before the pre-compress call.
  Compression(FourCC codecType, const Mode& mode) : mode_(mode) {
    status_ = HostComponentOpenDefaultOut('imco', codecType, &codec_);
    if (status_ == kSuccess && mode.choose) mode.choose(codec_);
  }
  ~Compression() { HostComponentCloseInstance(codec_); }
  Compression(const Compression&) = delete;

  // Must come before the other calls, since Request needs the description and a source. Failures
  // are returned, not expected, so that the test of failing memory can use it.
  Status Begin(const Frame& first) {
    if (status_ != kSuccess) return status_;
    description_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
    if (!description_) return kOutOfMemory;
    ImageFormatDesc& description = DescriptionOf(description_.Get());
    description.size = sizeof description;
    description.width = static_cast<i16>(first.width);
    description.height = static_cast<i16>(first.height);
    description.depth = mode_.depth;
    SetSource(first);
    // The buffer is still empty, so this request has a bufferSize of 0; later ones offer the size
    // that the codec answers below.
    FrameCompressRequest request = Request();
    if (const ComponentResult result = CallImageCodecPreCompress(codec_, &request))
      return static_cast<Status>(result);
    u32 size = 0;
    const ComponentResult result = CallImageCodecMaxCompressionSize(
        codec_, nullptr, &request.source.bounds, mode_.depth, mode_.quality, &size);
    buffer_.resize(size);
    return static_cast<Status>(result);
  }

  void SetSource(const Frame& frame) {
    // The old source moves into previous_. In Begin that is an empty frame, which Request leaves
    // out while number_ is 0.
    previous_ = std::exchange(source_, InFormat(frame, mode_.source));
  }

  // The result points into this object, also to rate_, which each call fills anew, so it must not
  // outlive the Compression.
  FrameCompressRequest Request() {
    FrameCompressRequest request{};
    request.description = description_.Get();
    request.capabilities = &capabilities_;
    request.source = MapOf(source_);
    if (number_ > 0) request.previous = MapOf(previous_);
    request.stopLine = source_.height;
    // The picture goes as a single band, so codecs that report with the last band alone report
    // here too.
    request.conditionFlags = FrameCompressRequest::kFirstBand | FrameCompressRequest::kLastBand;
    request.callerFlags = mode_.fast ? FrameCompressRequest::kFast : 0;
    request.packetSize = mode_.packetSize;
    request.spatialQuality = mode_.quality;
    request.bufferSize = static_cast<i32>(buffer_.size());
    // At ten frames a second, 300 bytes a frame make a rate of 3000. The overrun is what the
    // frames so far took beyond their share: 660 bytes after two frames give 660 - 600 = 60, and a
    // saving gives a negative number.
    rate_ = {.dataRate = 10 * mode_.bytesPerFrame,
             .dataOverrun = written_ - number_ * mode_.bytesPerFrame,
             .frameDuration = 100,
             .keyFrameRate = mode_.keyFrameRate,
             .minSpatialQuality = 0,
             .minTemporalQuality = 0};
    // With a key frame rate alone, the codec gets a record whose dataRate is 0; with neither, the
    // pointer stays null.
    if (mode_.bytesPerFrame > 0 || mode_.keyFrameRate > 0) request.dataRate = &rate_;
    return request;
  }

  // What a request gets anew for each frame.
  ComponentResult Compress(FrameCompressRequest& request) {
    request.data = buffer_.data();
    request.frameNumber = number_;
    // A rate of 5 makes frames 0, 5 and 10 key frames. A rate of 0 must not reach the modulo and
    // leaves frame 0 alone. The request asks for a key frame by a temporal quality of 0.
    const bool isKey = mode_.keyFrameRate > 0 ? number_ % mode_.keyFrameRate == 0 : number_ == 0;
    request.temporalQuality = isKey ? 0 : mode_.quality;
    return CallImageCodecBandCompress(codec_, &request);
  }
  Bytes Compress() {
    FrameCompressRequest request = Request();
    EXPECT_EQ(Compress(request), kSuccess);
    return Coded();
  }

  // Belongs once after each frame's Compress, as it adds the size that the codec left in the
  // description. Of repeated attempts at a frame only the last is counted.
  void Advance(const Frame& next) {
    written_ += DescriptionOf(description_.Get()).dataSize;
    ++number_;
    SetSource(next);
  }

  Bytes Coded() {
    return {buffer_.begin(), buffer_.begin() + DescriptionOf(description_.Get()).dataSize};
  }
  Instance Codec() const { return codec_; }

 private:
  PixMap MapOf(Frame& frame) const {
    // The RGB formats go by their depth, and whatever is neither of them counts as 'yuvs', so a
    // further source format needs a branch here.
    const FourCC format = frame.format == SourceFormat::kArgb     ? 32
                          : frame.format == SourceFormat::kRgb555 ? 16
                                                                  : 'yuvs';
    return ::MapOf(frame.bytes, format, static_cast<i16>(frame.width),
                   static_cast<i16>(frame.height));
  }

  const Mode mode_;
  Status status_ = kSuccess;
  Instance codec_ = 0;
  OwnedHandle description_;
  BandCapabilities capabilities_{};
  DataRateParams rate_{};
  Frame source_, previous_;
  Bytes buffer_;
  // The index of the current source, and the bytes of the frames before it.
  i32 number_ = 0, written_ = 0;
};

struct Size {
  int width, height;
};
constexpr Size kSmall{128, 96}, kNtsc{720, 480}, kPal{720, 576};

// ---- What they tell and survive ----------------------------------------------------------------

struct Compressor {
  const char* name;
  FourCC type;
  u32 compressFlags, depthFlags;
  u32 temporalQuality;  // that it answers when asked for 300
  int period = 1;       // the same request gives the same frame after so many times; 0: it does not
  Size size = kSmall;
  i16 depth = 24;

  // GoogleTest builds the test names from this, so the names must be unique and hold only letters,
  // digits and underscores.
  friend void PrintTo(const Compressor& compressor, std::ostream* out) { *out << compressor.name; }
};

using enum CodecTraits::DepthFlag;
constexpr u32 kKeyFrames = CodecTraits::kMakesDifferenceFrames,
              kVideo = kKeyFrames | CodecTraits::kCanLimitDataRate,
              kJpegDepths = kDepth24 | kDepth32 | kGray8,
              kVqDepths = kDepth8 | kDepth16 | kJpegDepths;

// A row that ends early takes the defaults. Rpza spells out its period and size only to reach the
// depth of 16.
const Compressor kCompressors[] = {
    {"H261", 'h261', kVideo, kDepth24, 300, 32},  // begins with the zeros that the last one left
    {"H263", 'h263', kVideo, kDepth24, 512},
    {"Svq1", 'SVQ1', kVideo, kDepth24, 1023, 0},  // takes each request for the next frame
    {"Svq3", 'SVQ3', kVideo, kDepth24, 1023, 0},  // likewise
    {"Vq", 'cvid', kVideo, kVqDepths, 300},
    {"Rpza", 'rpza', kKeyFrames, kDepth16, 300, 1, kSmall, 16},
    {"Jpeg", 'jpeg', 0, kJpegDepths, 0},
    {"MotionJpegA", 'mjpa', 0, kJpegDepths, 0},
    {"MotionJpegB", 'mjpb', 0, kJpegDepths, 0},
    {"DvNtsc", 'dvc ', 0, kDepth24, 0, 12, kNtsc},  // numbers its frames from 0 to 11
    {"DvcproPal", 'dvpp', 0, kDepth24, 0, 12, kPal},
};

class EveryCompressor : public HostTest, public testing::WithParamInterface<Compressor> {
 protected:
  Frame Moving(int number) const { return Film(Row().size.width, Row().size.height, number); }
  Frame Flat() const {
    return film::Paint(Row().size.width, Row().size.height, [](int, int) {
      return macroblocks::Rgb{90, 90, 90};
    });
  }
  static const Compressor& Row() { return GetParam(); }

  const Mode mode_{.depth = GetParam().depth};
};
INSTANTIATE_TEST_SUITE_P(Codecs, EveryCompressor, testing::ValuesIn(kCompressors),
                         testing::PrintToStringParamName());

TEST_P(EveryCompressor, TellsWhatItIs) {
  const Compression compression(Row().type, mode_);
  CodecTraits traits{};
  ASSERT_EQ(CallImageCodecGetInfo(compression.Codec(), &traits), kSuccess);
  EXPECT_EQ(traits.compressFlags, Row().compressFlags);
  EXPECT_EQ(traits.depthFlags, Row().depthFlags);
  // The temporal quality is question and answer in one: 300 goes in and the row's value must come
  // back, which is 0 for codecs without difference frames. The time starts at 1, so a codec that
  // leaves it alone fails.
  u32 spatial = 512, temporal = 300, time = 1;
  EXPECT_EQ(CallImageCodecCompressionTime(compression.Codec(), nullptr, nullptr, mode_.depth,
                                          &spatial, &temporal, &time),
            kSuccess);
  EXPECT_EQ(std::pair(temporal, time), std::pair(Row().temporalQuality, 0u));
}

// Some answer a frame's size where the request has the room.
TEST_P(EveryCompressor, ARequestThatIsKeptKeepsItsRoom) {
  // Both instances get the same frames, but one keeps a single request and the other gets a new
  // one each time. A codec that left a smaller bufferSize behind would make them differ. Room for
  // 300 bytes may be too little, so the results are compared with each other, not with success.
  for (const i32 most : {0, 300, INT32_MAX}) {
    Compression kept(Row().type, mode_), renewed(Row().type, mode_);
    for (Compression* each : {&kept, &renewed}) ASSERT_EQ(each->Begin(Flat()), kSuccess);
    FrameCompressRequest request = kept.Request();
    const i32 room = request.bufferSize = std::min(request.bufferSize, most);
    // A flat, a flat and a moving picture are compressed; the last entry only becomes the source.
    // Room that had shrunk to a flat frame's size would show at the moving one.
    for (const Frame& next : {Flat(), Moving(0), Flat()}) {
      FrameCompressRequest fresh = renewed.Request();
      fresh.bufferSize = room;
      EXPECT_EQ(kept.Compress(request), renewed.Compress(fresh));
      EXPECT_TRUE(kept.Coded() == renewed.Coded()) << room;
      for (Compression* each : {&kept, &renewed}) each->Advance(next);
      // Advance has replaced the frames, so the kept request needs maps of the new ones. Apart
      // from what Compress sets, its other fields stay as the codec left them.
      request.source = kept.Request().source;
      request.previous = kept.Request().previous;
    }
  }
}

// GoogleTest instantiates parameters by suite, so leaving out the rows with period 0 takes a suite
// of its own.
class RepeatingCompressor : public EveryCompressor {};

std::vector<Compressor> RepeatingCompressors() {
  std::vector<Compressor> rows(std::begin(kCompressors), std::end(kCompressors));
  std::erase_if(rows, [](const Compressor& row) { return row.period == 0; });
  return rows;
}
INSTANTIATE_TEST_SUITE_P(Codecs, RepeatingCompressor, testing::ValuesIn(RepeatingCompressors()),
                         testing::PrintToStringParamName());

TEST_P(RepeatingCompressor, TheSameRequestAgainGivesTheSameFrame) {
  Compression compression(Row().type, mode_);
  ASSERT_EQ(compression.Begin(Moving(0)), kSuccess);
  for (int n = 0; n < 3; ++n) {
    if (n > 0) compression.Advance(Moving(n));
    const Bytes first = compression.Compress();
    // With a period of 12, eleven calls follow the first and the thirteenth must match it. With 1
    // the loop does nothing and the second call must match.
    for (int again = 1; again < Row().period; ++again) compression.Compress();
    EXPECT_TRUE(compression.Compress() == first) << n;
  }
}

TEST_P(EveryCompressor, SurvivesFailingMemory) {
  const Frame frames[] = {Moving(0), Moving(1)};
  // Uses the Compress that returns a result, because the other one expects success. The first
  // failure ends the run, and the destructor closes the codec on each way out.
  const auto compress = [&] {
    Compression compression(Row().type, mode_);
    Status status = compression.Begin(frames[0]);
    if (status != kSuccess) return status;
    for (const Frame& next : frames) {
      FrameCompressRequest request = compression.Request();
      status = static_cast<Status>(compression.Compress(request));
      if (status != kSuccess) break;
      compression.Advance(next);
    }
    return status;
  };
  compress();  // what is built once is there
  FailEachAllocation(compress);
}

// ---- Through the settings component ------------------------------------------------------------

using EveryVideoCompressor = HostTest;

TEST_F(EveryVideoCompressor, TheSettingsComponentMakesFramesThatDecodeWithinADataRate) {
  // The share is for one frame of 0.1 seconds, so the rate is 25000 bytes a second. Over 36
  // frames, a key frame rate of 12 puts key frames at 0, 12 and 24.
  constexpr u32 kShare = 2500, kKeyFrameRate = 12;
  std::vector<film::TimedFrame> film;
  // Neither 157 nor 117 is a multiple of 16, so the pictures end inside a macroblock on both
  // sides.
  for (int n = 0; n < 36; ++n) film.push_back({Film(157, 117, n), 0.1});
  // For 'h261' the five key frames are 0 to 4, and the next fall at 16 and 28, counted in twelves
  // from the fifth.
  const struct {
    FourCC type;
    f64 used;                                                    // of the data rate
    std::string kinds = "KPPPPPPPPPPPKPPPPPPPPPPPKPPPPPPPPPPP";  // key and predicted frames
  } compressors[] = {
      // May begin three seconds ahead, and with five key frames.
      {'h261', 1.3, "KKKKKPPPPPPPPPPPKPPPPPPPPPPPKPPPPPPP"},
      {'h263', 0.8},
      {'SVQ1', 1},
      {'SVQ3', 1},
      {'cvid', 0.9},
  };
  for (const auto& [type, used, expectedKinds] : compressors) {
    SCOPED_TRACE(CodeText(type));
    const SeenFilm seen = CompressFilm(film, {type, 10 * kShare, kKeyFrameRate});
    std::string kinds;
    for (const auto& [isKey, psnr] : seen.frames) {
      EXPECT_GT(psnr, 30);
      kinds += isKey ? 'K' : 'P';
    }
    EXPECT_EQ(kinds, expectedKinds);
    // The tolerance works both ways: a codec that uses much less than expected fails like one that
    // uses more.
    EXPECT_NEAR(seen.usedRate, used, 0.1);
  }
}

TEST_F(EveryVideoCompressor, ShowsEachSceneWithinADataRate) {
  constexpr int kWidth = 176, kHeight = 144;
  std::vector<film::TimedFrame> slides, title{{film::Photograph(kWidth, kHeight, 0), 5, true}},
      shot, timeLapse;
  for (int n = 0; n < 8; ++n)
    slides.push_back({film::Photograph(kWidth, kHeight, n), n % 2 ? 2.0 : 4.0, true});
  // The title film cuts from a photograph of five seconds to these frames. The first fifteen, 1.5
  // seconds, don't count as settled, which gives the codec time to recover from the cut.
  for (int n = 0; n < 30; ++n) {
    title.push_back({Film(kWidth, kHeight, n, {.scene = 3}), 0.1, n >= 15});
    shot.push_back({Film(kWidth, kHeight, n), 0.1, true});
  }
  for (int n = 0; n < 75; ++n) timeLapse.push_back({Film(kWidth, kHeight, n), 1, true});
  const struct {
    const char* name;
    const std::vector<film::TimedFrame>& film;
    FilmSettings settings;
  } cases[] = {
      {"slides", slides, {'h261', 9000, 24}},
      {"a shot behind a title", title, {'SVQ1', 2000, 75}},
      {"a time lapse", timeLapse, {'SVQ1', 240, 75}},
      {"key frames only", shot, {'SVQ3', 20000, 0}},
      {"key frames only", shot, {'cvid', 30000, 0}},
  };
  for (const auto& [name, film, settings] : cases) {
    SCOPED_TRACE(CodeText(settings.codecType) + ", " + name);
    const SeenFilm seen = CompressFilm(film, settings);
    ASSERT_EQ(seen.frames.size(), film.size());
    // The worst settled frame decides, as an average could hide a scene that stays poor.
    f64 worst = 99;
    for (std::size_t n = 0; n < film.size(); ++n)
      if (film[n].isSettled) worst = std::min(worst, seen.frames[n].psnr);
    EXPECT_GT(worst, 27);
    EXPECT_LT(seen.usedRate, 1.1);
  }
}

// ---- Their bytes -------------------------------------------------------------------------------

void MakeSvq1Fast(Instance codec) {
  const svq1::Settings settings{.updates = svq1::Settings::kFastMode, .fast = 1};
  const OwnedHandle handle = NewHandle({reinterpret_cast<const u8*>(&settings), sizeof settings});
  EXPECT_EQ(CallImageCodecSetSettings(codec, handle.Get()), kSuccess);
}

void RefreshH263Gradually(Instance codec) {
  const OwnedHandle container = NewHandle({});
  EXPECT_EQ(WriteSettings(h263::Settings{.gradualRefresh = true}, container.Get()), kSuccess);
  EXPECT_EQ(CallImageCodecSetSettings(codec, container.Get()), kSuccess);
}

// Moving texture, a photograph that stands still, a drawing that moves, black, and noise.
std::vector<Frame> Scenes(Size size) {
  const auto [width, height] = size;
  std::vector<Frame> scenes;
  for (int n = 0; n < 4; ++n) scenes.push_back(Film(width, height, n));
  scenes.insert(scenes.end(), 2, film::Photograph(width, height, 1));
  for (const int shift : {0, 5})
    scenes.push_back(film::Paint(width, height, [&](int x, int y) {
      // A shift of 5 takes the 16-pixel squares off the macroblock grid: their first edge falls at
      // x = 11 instead of 16.
      x += shift;
      // In the widest pictures the sums pass 255 and wrap: column 45 gives 45 * 11 + 3 = 498,
      // stored as 242.
      return macroblocks::Rgb{u8(x / 16 * 11 + 3), u8(y / 16 * 14), u8(255 - x / 16 * 11)};
    }));
  scenes.push_back(film::Paint(width, height, [](int, int) { return macroblocks::Rgb{}; }));
  scenes.push_back(Film(width, height, 4, {.scene = 2, .noise = 40}));
  return scenes;
}

struct KnownBytes {
  FourCC type;
  Mode mode;
  u32 checksum;
  Size size = kSmall;
};

using EveryCompressorsBytes = HostTest;

// A decoder reads most streams that a slip makes worse, so the bytes themselves are held. Who
// changes them on purpose changes the row, and says why.
TEST_F(EveryCompressorsBytes, AreKnown) {
  constexpr Size kCif{352, 288};
  // The type 'dvcp' is tested here alone, as kCompressors has no row for it.
  const KnownBytes cases[] = {
      {'h261', {}, 0xc084e276},
      {'h261', {.quality = 1024, .source = SourceFormat::kYuvs}, 0x43bbf704},
      {'h261', {.bytesPerFrame = 300}, 0x61004e73},
      {'h261', {.bytesPerFrame = 300, .fast = true}, 0x97dbbc31},
      {'h261', {.bytesPerFrame = 2500, .keyFrameRate = 5}, 0x673cbaf4},
      {'h261', {.bytesPerFrame = 2500, .keyFrameRate = 5, .fast = true}, 0x0ae1258f},
      {'h261', {}, 0xee4d2b5e, kCif},
      {'h263', {}, 0xc3e1aa89},
      {'h263', {.fast = true}, 0xa2f4a22d},
      {'h263', {.keyFrameRate = 4, .choose = RefreshH263Gradually}, 0xa28e698f},
      {'h263', {.bytesPerFrame = 250}, 0xeb6063c3},
      {'h263', {.bytesPerFrame = 250, .fast = true}, 0xf4bd0213},
      {'h263', {.bytesPerFrame = 1500, .keyFrameRate = 5}, 0xea716cdc},
      {'h263', {.bytesPerFrame = 1500, .keyFrameRate = 5, .fast = true}, 0xc7bb446e},
      {'h263', {}, 0x826893d9, kCif},
      {'SVQ1', {}, 0xc4f8f03c},
      {'SVQ1', {.choose = MakeSvq1Fast}, 0xbd2582a3},
      {'SVQ1', {.quality = 1024, .keyFrameRate = 1}, 0xf02c8c8e},
      {'SVQ1', {.quality = 1024}, 0x16f5f3f0},
      {'SVQ1', {.bytesPerFrame = 400}, 0xa038b08a},
      {'SVQ1', {.bytesPerFrame = 1500, .keyFrameRate = 5, .choose = MakeSvq1Fast}, 0x13319fe8},
      {'SVQ3', {}, 0x3fc6eb06},
      {'SVQ3', {.fast = true}, 0x154dec63},
      {'SVQ3', {.quality = 1024, .keyFrameRate = 1}, 0x6fd28e2d},
      {'SVQ3', {.bytesPerFrame = 250}, 0xae85ac97},
      {'SVQ3', {.bytesPerFrame = 1500, .keyFrameRate = 5, .fast = true}, 0x8ab4c76d},
      {'SVQ3', {.bytesPerFrame = 500, .packetSize = 120}, 0xe6458560},
      {'cvid', {}, 0x79a18735},
      {'cvid', {.quality = 1024, .keyFrameRate = 1}, 0xc7208c3f},
      {'cvid', {.depth = 40}, 0xa79619d3},
      {'cvid', {.bytesPerFrame = 400}, 0x35d33f72},
      {'cvid', {.bytesPerFrame = 1200}, 0xb633351c},
      {'cvid', {.bytesPerFrame = 3000, .keyFrameRate = 5}, 0x70585abc},
      {'rpza', {.depth = 16}, 0xaf5d72ea},
      {'rpza', {.quality = 300, .depth = 16, .source = SourceFormat::kRgb555}, 0x0b486a87},
      {'rpza', {.quality = 1024, .keyFrameRate = 1, .depth = 16}, 0xfa12b660},
      {'jpeg', {}, 0xd1fd2ed6},
      {'jpeg', {.quality = 1024}, 0x90ebc627},
      {'jpeg', {.quality = 100, .depth = 40}, 0xb1e45029},
      {'mjpa', {.source = SourceFormat::kYuvs}, 0x58adf694},
      {'mjpb', {}, 0xb47ea950},
      {'dvc ', {.quality = 1023}, 0xbd019ed6, kNtsc},
      {'dvc ', {.quality = 512}, 0x3dfacad8, kNtsc},
      {'dvcp', {.quality = 0}, 0x9f9eac3f, kPal},
      {'dvpp', {.quality = 256}, 0xa7059472, kPal},
      {'dvpp', {.quality = 512}, 0x596ea738, kPal},
  };
  for (int row = 0; const auto& [type, mode, checksum, size] : cases) {
    SCOPED_TRACE(CodeText(type) + " in row " + std::to_string(row++));
    const std::vector<Frame> scenes = Scenes(size);
    // Each row gets a new instance, so no state of one mode reaches the next checksum.
    Compression compression(type, mode);
    ASSERT_EQ(compression.Begin(scenes[0]), kSuccess);
    uLong sum = 0;
    std::string sizes;
    for (std::size_t n = 0; n < scenes.size(); ++n) {
      // Begin has already made the first scene the source; advancing for it would skip a scene.
      if (n > 0) compression.Advance(scenes[n]);
      const Bytes frame = compression.Compress();
      sum = crc32(sum, frame.data(), static_cast<uInt>(frame.size()));
      sizes += ' ' + std::to_string(frame.size());
    }
    // The sizes appear on a mismatch and, held against those of a run that passed, show where the
    // frames' lengths part.
    EXPECT_EQ(sum, checksum) << "frames of" << sizes;
  }
}

}  // namespace
