/*
 * Feeds fixed input to the library's components through the host's calls and hands the resulting
 * bytes, under a name, to ExpectSameOnBothBuilds. Pictures pass through CompressFrames, and their
 * frames and description then go to ExpectSameDrawing; sounds pass through ConvertSound, once to
 * encode and once more to decode. Settings are compared as the components return them. The names
 * are built from component codes and the quality or frame number, which keeps the results of one
 * test apart.
 */
#include <random>

#include "codecs/audio/sounds_testing.h"
#include "codecs/film_testing.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/movie_exporter_calls.h"
#include "host/offscreens.h"
#include "host/settings_calls.h"
#include "host/sound.h"
#include "runtime/all_components_testing.h"
#include "standin/host_testing.h"
#include "support/same_bytes_testing.h"
#include "support/scope_exit.h"

// What every component of the library makes of one input, compared between Linux and Windows. The
// input is made with integers alone.

namespace {

using Bytes = std::vector<u8>;

constexpr FourCC kMaker = 'brnl';
constexpr i16 kWidth = 176, kHeight = 144, kSuitableDepth = 0;
constexpr Rect kBounds{0, 0, kHeight, kWidth};

// The registry can also hold components of other makers, which are not under test.
std::vector<Component> OwnComponents(FourCC type) {
  std::vector<Component> components = AllComponents(type);
  std::erase_if(components, [](Component each) { return SpecOf(each).manufacturer != kMaker; });
  return components;
}

// An offscreen whose pixels are the test's.
class Canvas {
 public:
  // The offscreen draws straight into the vector, so pixels must keep its size and place for as
  // long as world lives. The destructor releases world first, before the members go.
  explicit Canvas(FourCC format, int bytesPerPixel = 4) : pixels(bytesPerPixel * kWidth * kHeight) {
    EXPECT_EQ(HostOffscreenNewFromPixels(&world, format, &kBounds, nullptr, nullptr, 0,
                                         pixels.data(), bytesPerPixel * kWidth),
              kSuccess);
  }
  ~Canvas() { HostOffscreenRelease(world); }

  PixMapHandle Map() const { return HostOffscreenPixmap(world); }

  Bytes pixels;
  Offscreen world = nullptr;
};

// Compresses three frames as one sequence and returns each at its real size. The host fills in the
// description, which decoding needs afterwards.
std::vector<Bytes> CompressFrames(Component codec, u32 quality, i32 dataRate,
                                  ImageDescHandle description) {
  constexpr Fixed kGamma = 0x1CCCD;  // 1.8, which makes video codecs convert
  Canvas source(32);
  HostPixmapSetGamma(source.Map(), kGamma);
  const FourCC type = SpecOf(codec).subtype;
  u32 room = 0;
  ImageSequence sequence{};
  EXPECT_EQ(HostImageMaxCompressionSize(source.Map(), nullptr, kSuitableDepth, quality, type, codec,
                                        &room),
            kSuccess);
  EXPECT_EQ(
      HostSequenceCompressBegin(&sequence, source.Map(), nullptr, nullptr, nullptr, kSuitableDepth,
                                type, codec, quality, quality, 0, nullptr, 0, description),
      kSuccess);
  const DataRateParams rate{.dataRate = dataRate,
                            .dataOverrun = 0,
                            .frameDuration = 40,
                            .keyFrameRate = 0,
                            .minSpatialQuality = 0,
                            .minTemporalQuality = 0};
  // Each frame first gets the largest size that the codec may need and is cut to what was written.
  std::vector<Bytes> frames(3, Bytes(room));
  for (int number = 0; Bytes & frame : frames) {
    // The sequence reads from source's pixels, so each picture is copied into that same memory
    // instead of replacing the vector.
    std::ranges::copy(film::Film(kWidth, kHeight, number++).bytes, source.pixels.begin());
    // A rate of 0 means that no limit is set and the quality alone decides.
    if (dataRate) HostSequenceSetDataRate(sequence, &rate);
    u32 size = 0;
    u8 similarity = 0;
    EXPECT_EQ(HostSequenceCompressFrame(sequence, source.Map(), nullptr, 0, frame.data(), &size,
                                        &similarity, nullptr),
              kSuccess);
    frame.resize(size);
  }
  HostSequenceEnd(sequence);
  return frames;
}

// The last of the frames, drawn by a decompressor of the library in two formats.
void ExpectSameDrawing(const std::string& name, ImageDescHandle description,
                       const std::vector<Bytes>& frames) {
  const ComponentSpec search{'imdc', DescriptionOf(description).codecType, kMaker, 0, 0};
  const Component codec = HostComponentNextMatch(0, &search);
  // Some codecs have no decompressor in the library; then there is nothing to compare.
  if (!codec) return;
  // At 176 pixels a row takes 704 bytes in the first format and 352 in the second.
  for (const auto& [format, bytesPerPixel] : {std::pair<FourCC, int>{32, 4}, {'2vuy', 2}}) {
    Canvas drawn(format, bytesPerPixel);
    ImageSequence sequence{};
    ASSERT_EQ(HostSequenceDecompressBegin(&sequence, description, drawn.world, nullptr, nullptr,
                                          nullptr, 0, nullptr, 0, 1024, codec),
              kSuccess);
    // Decodes all frames in order, since a later one may build on those before it; only the last
    // picture remains to be compared.
    for (const Bytes& frame : frames)
      EXPECT_EQ(HostSequenceDecompressFrame(sequence, frame.data(), static_cast<u32>(frame.size()),
                                            0, nullptr, nullptr),
                kSuccess);
    HostSequenceEnd(sequence);
    ExpectSameOnBothBuilds(name + " drawn as " + CodeText(format), drawn.pixels);
  }
}

Bytes ConvertSound(FourCC from, FourCC to, const Bytes& sound) {
  const auto record = [](FourCC format) {
    // The rate is a 16.16 number. 44100 << 16 is 2890137600, too large for a signed 32-bit
    // integer, hence the u.
    return SoundBufferRecord{0, format, 2, 16, 44100u << 16, 0, nullptr, 0};
  };
  const SoundBufferRecord input = record(from), output = record(to);
  SoundConverter converter = nullptr;
  // Without a converter the test fails but goes on with an empty result, so other components are
  // still compared.
  if (const Status status = HostSoundConversionOpen(&input, &output, &converter)) {
    ADD_FAILURE() << "no converter: " << status;
    return {};
  }
  const ScopeExit close([&] { HostSoundConversionClose(converter); });
  u32 frames = 0, taken = 0, room = 0, made = 0, rest = 0;
  HostSoundConversionBufferSizes(converter, static_cast<u32>(sound.size()), &frames, &taken, &room);
  // The second half leaves room for what Finish still holds back after Run has filled its part.
  Bytes converted(2 * room);
  EXPECT_EQ(HostSoundConversionBegin(converter), kSuccess);
  EXPECT_EQ(
      HostSoundConversionRun(converter, sound.data(), frames, converted.data(), &frames, &made),
      kSuccess);
  // Finish writes directly behind the bytes that Run made, and the result is cut to both together.
  EXPECT_EQ(HostSoundConversionFinish(converter, &converted[made], &frames, &rest), kSuccess);
  converted.resize(made + rest);
  return converted;
}

}  // namespace

using SameOnBothBuilds = HostTest;

TEST_F(SameOnBothBuilds, CompressedPictures) {
  for (const Component codec : OwnComponents('imco'))
    for (const auto& [quality, dataRate] : {std::pair{768u, 0}, {400u, 50'000}}) {
      const std::string name = NameOf(codec) + " at " + std::to_string(quality);
      SCOPED_TRACE(name);
      // Starts as an empty handle, which the compression fills; it is compared only after that.
      const OwnedHandle description(HostHandleNewA(0));
      const std::vector<Bytes> frames = CompressFrames(codec, quality, dataRate, description.Get());
      for (int number = 0; const Bytes& frame : frames)
        ExpectSameOnBothBuilds(name + " frame " + std::to_string(number++), frame);
      ExpectSameOnBothBuilds(name + " description", HandleBytes(description.Get()));
      ExpectSameDrawing(name, description.Get(), frames);
    }
}

TEST_F(SameOnBothBuilds, UncompressedPictures) {
  // The C++ standard fixes what this generator yields for a seed, so the noise is the same on both
  // systems; a distribution would not promise that.
  std::mt19937 random(1);
  // Enough for 8 bytes a pixel, 202752 in all; smaller formats get more than they need.
  Bytes noise(8 * kWidth * kHeight);
  for (u8& byte : noise) byte = static_cast<u8>(random());
  const Canvas like(32);
  for (const FourCC type : {'b16g', 'b32a', 'b48r', 'b64a', 'r408', 'v408'}) {
    SCOPED_TRACE(CodeText(type));
    OwnedHandle description;
    // Takes the size of the picture from an ordinary offscreen; only the codec type and the data
    // size are then replaced.
    ASSERT_EQ(HostImageDescFromPixmap(like.Map(), description.Out()), kSuccess);
    DescriptionOf(description.Get()).codecType = type;
    DescriptionOf(description.Get()).dataSize = 0;  // rows without gaps
    ExpectSameDrawing(CodeText(type), description.Get(), {noise});
  }
}

TEST_F(SameOnBothBuilds, Sounds) {
  const Bytes sound = audio::BytesOf(audio::SawsInNoise(12288));
  for (const Component encoder : OwnComponents('scom')) {
    SCOPED_TRACE(NameOf(encoder));
    // Serves twice: as the search for a matching decoder and as the source of the coded format's
    // code.
    const ComponentSpec decoder{'sdec', SpecOf(encoder).subtype, kMaker, 0, 0};
    const Bytes coded = ConvertSound('sowt', decoder.subtype, sound);
    ExpectSameOnBothBuilds(NameOf(encoder), coded);
    // An encoder without a decoder in the library is compared by its coded bytes alone.
    if (HostComponentNextMatch(0, &decoder))
      ExpectSameOnBothBuilds(NameOf(encoder) + " decoded",
                             ConvertSound(decoder.subtype, 'sowt', coded));
  }
}

TEST_F(SameOnBothBuilds, Settings) {
  for (const FourCC type : {'scdi', 'spit'})
    for (const Component component : OwnComponents(type)) {
      Instance instance = 0;
      ASSERT_EQ(HostComponentOpenInstanceOut(component, &instance), kSuccess);
      OwnedHandle settings;
      const ComponentResult result =
          type == 'scdi' ? CallStdCompressionGetSettingsAtoms(instance, settings.Out())
                         : CallMovieExporterGetSettings(instance, settings.Out());
      // The low byte of the result comes first, so a different error shows up even when no
      // settings follow.
      Bytes answer{static_cast<u8>(result)};  // some have no settings
      std::ranges::copy(HandleBytes(settings.Get()), std::back_inserter(answer));
      ExpectSameOnBothBuilds(NameOf(component), answer);
      HostComponentCloseInstance(instance);
    }
}
