/*
 * Drives the compressor through the host's component calls and checks what comes back: negotiated
 * sizes and formats, picture descriptions, error codes, settings and finished frames. Frames are
 * judged either by decoding them or by comparing them with what the encoder makes of the same
 * source directly. The fixture keeps one open instance, one image description and one set of band
 * capabilities; its PreCompress fills a request that the tests complete and hand to the band
 * compression call.
 */
#include <string>
#include <vector>

#include "codecs/dv/decoder/decoder.h"
#include "codecs/dv/encoder/encoder.h"
#include "host/atom_containers.h"
#include "host/component_calls.h"
#include "host/image_codec_calls.h"
#include "host/images.h"
#include "host/owned_handle.h"
#include "standin/host_testing.h"

namespace dv {
namespace {

// The numbers here and below have to agree with the entries for these two functions in the
// component's Selectors.
constexpr ComponentCall<13, ComponentResult(Instance, Handle)> SetSettings;
constexpr ComponentCall<26, ComponentResult(Instance, Handle*)> GetSettingsAsText;

// A picture of one colour.
struct FlatPicture {
  // Repeats the four bytes over the whole picture. They make two pixels in '2vuy' and one in the
  // other formats; {} gives zeros.
  FlatPicture(FourCC format, std::array<u8, 4> fourBytes, i16 width, i16 height)
      : pixels(width * height * (format == '2vuy' ? 2 : 4)) {
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = fourBytes[i % 4];
    extension.size = sizeof extension;
    // The map points into this object, so a copy of the map is good only while the picture lives,
    // and a copied FlatPicture would still point to the first one.
    map.base = pixels.data();
    // The top bit marks a PixMap, the rest is the row length: 720 pixels of '2vuy' take 1440
    // bytes, which gives 0x85A0.
    map.rowBytes = static_cast<i16>(0x8000 | pixels.size() / height);
    map.bounds = {0, 0, height, width};
    map.pixelSize = format == '2vuy' ? 16 : 32;
    map.pixelFormat = format;
    map.extension = &extension;
  }

  std::vector<u8> pixels;
  PixMapExtension extension{};
  PixMap map{};
};

class DvCompressor : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    description_.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc)));
  }
  // The handle is released by hand because the member's destructor would run only after the host
  // has been torn down. codec_ is still 0 in a test that opens nothing.
  void TearDown() override {
    HostComponentCloseInstance(codec_);
    description_.Reset(nullptr);
    HostTest::TearDown();
  }

  // Closes the instance before it, so a second call starts again with default flags. The assertion
  // leaves only this helper, not the test.
  void Open(FourCC codecType) {
    HostComponentCloseInstance(codec_);
    ASSERT_EQ(HostComponentOpenDefaultOut('imco', codecType, &codec_), kSuccess);
  }

  ImageFormatDesc& Description() { return DescriptionOf(description_.Get()); }

  // What the component wants of a source like this.
  FrameCompressRequest PreCompress(PixMap source) {
    // Set on each call, since the component rewrites the description for small pictures.
    Description().width = source.bounds.right;
    Description().height = source.bounds.bottom;
    FrameCompressRequest request{};
    request.description = description_.Get();
    request.capabilities = &capabilities_;
    request.source = source;
    EXPECT_EQ(CallImageCodecPreCompress(codec_, &request), kSuccess);
    return request;
  }

  template <class T>
  T Described(FourCC id) {
    T value{};
    EXPECT_EQ(
        HostImageDescGetProperty(description_.Get(), 'idsc', id, sizeof value, &value, nullptr),
        kSuccess);
    return value;
  }

  template <class T>
  T Property(FourCC id) {
    T value{};
    EXPECT_EQ(CallComponentGetProperty(codec_, 'imco', id, sizeof value, &value, nullptr),
              kSuccess);
    return value;
  }

  Instance codec_ = 0;
  OwnedHandle description_;
  BandCapabilities capabilities_{};
};

// Opens no instance itself: the host finds the component by codecType. At gamma 0x23333, about
// 2.2, grey 128 gives luma 16 + 219 * 128 / 255, or 126; at 2.5 the fraction is first raised to
// 2.5 / 2.2, which gives 116. Zero and negative gammas have to act like the first.
TEST_F(DvCompressor, CompressesEveryFormatThroughTheHost) {
  // The bytes follow each format's own order. 'r408' stores luma 16 lower than the others, so 74
  // is expected as 90.
  struct Case {
    FourCC format;
    std::array<u8, 4> pixels;
    Fixed gamma;
    int luma, cb, cr;
  };
  for (const FourCC codecType : {'dvc ', 'dvcp', 'dvpp'})
    for (const Case& c : {Case{32, {255, 128, 128, 128}, 0x23333, 126, 128, 128},
                          Case{32, {255, 128, 128, 128}, 0x28000, 116, 128, 128},
                          Case{32, {255, 128, 128, 128}, 0, 126, 128, 128},
                          Case{32, {255, 128, 128, 128}, -0x10000, 126, 128, 128},
                          Case{'2vuy', {100, 90, 160, 90}, 0, 90, 100, 160},
                          Case{'v408', {100, 90, 160, 255}, 0, 90, 100, 160},
                          Case{'r408', {255, 74, 100, 160}, 0, 90, 100, 160}}) {
      const Variant variant = *VariantOf(codecType);
      const i16 height = static_cast<i16>(PictureHeight(variant.system));
      FlatPicture picture(c.format, c.pixels, 720, height);
      picture.extension.gamma = c.gamma;
      // The address of this pointer serves as the handle that the host wants.
      PixMap* map = &picture.map;
      std::vector<u8> frame(FrameBytes(variant.system));
      ASSERT_EQ(HostImageCompress(&map, &map->bounds, 32, 1023, codecType, 0, nullptr, 0, 0,
                                  nullptr, nullptr, description_.Get(), frame.data()),
                kSuccess);
      EXPECT_EQ(Description().dataSize, static_cast<i32>(frame.size()));
      EXPECT_EQ(Description().depth, 24);

      std::vector<u8> decoded(1440 * height);
      ASSERT_TRUE(Decoder(variant, dv::PixelFormat::k2vuy).Decode(frame, {decoded, 1440}));
      // The order in which '2vuy' repeats its bytes, hence the index i % 4. Compression loses
      // detail, so a difference of 1 is allowed.
      const int expected[] = {c.cb, c.luma, c.cr, c.luma};
      for (std::size_t i = 0; i < decoded.size(); ++i)
        ASSERT_NEAR(decoded[i], expected[i % 4], 1) << c.format << ' ' << i;
    }
}

// The frame must equal, byte for byte, what the encoder makes of the same pixels, size, quality
// and flags, which shows that the component passes all of them on.
TEST_F(DvCompressor, TakesSmallPicturesAndItsSettingsIntoTheFrame) {
  const u8 on = 1;
  Open('dvc ');
  CallComponentSetProperty(codec_, 'dvco', '16x9', 1, &on);
  CallComponentSetProperty(codec_, 'dvco', 'prog', 1, &on);
  Encoder encoder(*VariantOf('dvc '));
  for (const PictureSize size : {PictureSize::kField, PictureSize::kHalf}) {
    FlatPicture picture('2vuy', {}, static_cast<i16>(WidthOf(size)), 240);
    // An uneven pattern, so that a wrong row length or size shows: bytes 0 to 31 are 0, byte 64 is
    // 4.
    for (std::size_t i = 0; i < picture.pixels.size(); ++i)
      picture.pixels[i] = static_cast<u8>(i * i >> 10);
    FrameCompressRequest request = PreCompress(picture.map);
    std::vector<u8> frame(120000), expected(120000);
    // bufferSize stays 0, and the frame has to be written all the same.
    request.data = frame.data();
    request.spatialQuality = 1023;
    EXPECT_EQ(CallImageCodecBandCompress(codec_, &request), kSuccess);

    const Source source{picture.pixels, picture.pixels.size() / 240, SourceFormat::k2vuy, size};
    encoder.Compress(source, 1023, {.progressive = true, .wide = true}, expected);
    EXPECT_EQ(frame, expected);
  }
}

TEST_F(DvCompressor, AsksForPicturesThatItCanCompress) {
  struct Case {
    FourCC codecType, format;
    i16 width, height;
    i32 wantedWidth, wantedHeight;
    FourCC wantedFormat;
    u32 flags;
    i16 describedHeight;
  };
  constexpr u32 kScale = 0x800000;
  // An unknown format keeps its size but is requested as 32. Sources of 720 x 240 and 360 x 288
  // are taken as they are and described at full height. The last two fit no size, so they are
  // scaled to the full picture and their descriptions keep the old height; for 640 x 240 the
  // matching half height is not enough.
  for (const Case& c : {
           Case{'dvc ', '2vuy', 720, 480, 720, 480, '2vuy', 0, 480},
           Case{'dvc ', 'BGRA', 720, 480, 720, 480, 32, 0, 480},
           Case{'dvc ', 'v408', 720, 240, 720, 240, 'v408', 0, 480},
           Case{'dvcp', 'r408', 360, 288, 360, 288, 'r408', 0, 576},
           Case{'dvpp', '2vuy', 640, 480, 720, 576, 32, kScale, 480},
           Case{'dvc ', '2vuy', 640, 240, 720, 480, 32, kScale, 240},
       }) {
    Open(c.codecType);
    const FlatPicture picture(c.format, {}, c.width, c.height);
    const FrameCompressRequest request = PreCompress(picture.map);
    EXPECT_EQ(request.scaledWidth, c.wantedWidth);
    EXPECT_EQ(request.scaledHeight, c.wantedHeight);
    EXPECT_EQ(request.preferredFormat, c.wantedFormat);
    EXPECT_EQ(capabilities_.flags, c.flags);
    EXPECT_EQ(capabilities_.bandHeight, c.wantedHeight);
    EXPECT_EQ(Description().height, c.describedHeight);
  }
}

TEST_F(DvCompressor, DescribesThePictureAsItsSettingsSay) {
  using Pair = std::array<u32, 2>;
  using Fractions = std::array<u32, 8>;
  Open('dvcp');
  const FlatPicture picture('2vuy', {}, 720, 576);
  PreCompress(picture.map);
  EXPECT_EQ(Described<Pair>('pasp'), (Pair{59, 54}));
  EXPECT_EQ((Described<std::array<u8, 2>>('fiel')), (std::array<u8, 2>{2, 14}));
  // A width of 41472 / 59 pixels, about 703, times the aspect of 59 / 54 makes 768 square pixels
  // beside 576 lines, which is 4:3.
  EXPECT_EQ(Described<Fractions>('clap'), (Fractions{41472, 59, 576, 1, 0, 1, 0, 1}));
  EXPECT_EQ((Described<std::array<u16, 5>>('nclc')),
            (std::array<u16, 5>{'nclc' & 0xFFFF, 'nclc' >> 16, 5, 1, 6}));

  const u8 on = 1;
  EXPECT_EQ(CallComponentSetProperty(codec_, 'dvco', '16x9', 1, &on), kSuccess);
  EXPECT_EQ(CallComponentSetProperty(codec_, 'dvco', 'prog', 1, &on), kSuccess);
  // New flags reach the description only with another PreCompress.
  PreCompress(picture.map);
  // With the same clean aperture, 41472 / 59 * 118 / 81 makes 1024 square pixels beside 576 lines,
  // which is 16:9.
  EXPECT_EQ(Described<Pair>('pasp'), (Pair{118, 81}));
  EXPECT_EQ((Described<std::array<u8, 2>>('fiel')), (std::array<u8, 2>{1, 0}));

  EXPECT_EQ(Property<Pair>('enpa'), Described<Pair>('pasp'));
  EXPECT_EQ(Property<Fractions>('encl'), Described<Fractions>('clap'));
  EXPECT_EQ(Property<u16>('enfi'), Described<u16>('fiel'));
  EXPECT_EQ(Property<u32>('enwi'), 720u);
  EXPECT_EQ(Property<u32>('enhe'), 576u);
}

TEST_F(DvCompressor, WritesNoFrameIntoASmallBuffer) {
  struct Seen {
    std::vector<int> messages;
    i32 flushed = 0;
    Status answer = kSuccess;
  } seen;
  Open('dvc ');
  FlatPicture picture('2vuy', {}, 720, 480);
  std::vector<u8> frame(120000);
  // The change comes last, so it can spoil a request that PreCompress has already settled.
  const auto compress = [&](i32 bufferSize, bool flush, auto change) {
    FrameCompressRequest request = PreCompress(picture.map);
    request.data = frame.data();
    request.bufferSize = bufferSize;
    request.conditionFlags = 3;
    request.progress = {[](i16 message, Fixed, void* to) -> Status {
                          static_cast<Seen*>(to)->messages.push_back(message);
                          // Only message 1 can be refused; the opening message 0 and the closing 2
                          // are always accepted.
                          return message == 1 ? static_cast<Seen*>(to)->answer : kSuccess;
                        },
                        &seen};
    if (flush)
      request.flush = {[](void*, i32 count, void* to) -> Status {
                         // Not reset between calls: the total of 120000 further down also shows
                         // that the attempts with a small buffer flushed nothing.
                         static_cast<Seen*>(to)->flushed += count;
                         return static_cast<Seen*>(to)->answer;
                       },
                       &seen};
    change(request);
    seen.messages.clear();
    const ComponentResult result = CallImageCodecBandCompress(codec_, &request);
    EXPECT_EQ(seen.messages.front(), 0);
    EXPECT_EQ(seen.messages.back(), 2);
    return result;
  };
  const auto asIs = [](FrameCompressRequest&) {};
  for (const bool flush : {false, true}) {
    EXPECT_EQ(compress(119999, flush, asIs), kBufferTooSmall);
    EXPECT_EQ(frame, std::vector<u8>(120000));
  }
  EXPECT_EQ(compress(120000, true, asIs), kSuccess);
  EXPECT_EQ(seen.flushed, 120000);
  EXPECT_EQ(seen.messages, (std::vector<int>{0, 1, 2}));
  EXPECT_EQ(Description().dataSize, 120000);

  // The same refusal gives two results: with a flush callback it is met there first, without one
  // it comes from progress message 1.
  seen.answer = kCancelled;
  EXPECT_EQ(compress(120000, true, asIs), kBufferTooSmall);
  EXPECT_EQ(compress(120000, false, asIs), kStoppedByProgress);
  seen.answer = kSuccess;
  EXPECT_EQ(compress(120000, false, [](auto& request) { request.startLine = 240; }), kBadParameter);
  EXPECT_EQ(compress(120000, false, [](auto& request) { request.source.pixelFormat = 'yuvs'; }),
            kCodecCannotDo);
  // One row fewer than PreCompress was told. The format is known and the buffer large enough, so
  // it is the encoder that refuses.
  EXPECT_EQ(compress(120000, false, [](auto& request) { request.source.bounds.bottom = 479; }),
            kCodecCannotDo);
}

TEST_F(DvCompressor, SnapsQualitiesAndSaysHowLargeFramesGet) {
  Open('dvcp');
  // Values on both sides of a threshold, such as 895 and 894 or 384 and 383.
  for (const auto& [asked, given] : std::vector<std::pair<u32, u32>>{
           {1000, 1023}, {895, 1023}, {894, 768}, {384, 512}, {383, 256}, {191, 127}, {63, 0}}) {
    u32 spatial = asked, temporal = 512;
    EXPECT_EQ(
        CallImageCodecCompressionTime(codec_, nullptr, nullptr, 24, &spatial, &temporal, nullptr),
        kSuccess);
    EXPECT_EQ(spatial, given);
    EXPECT_EQ(temporal, 0u);
  }
  u32 size = 0;
  EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, nullptr, 24, 0, &size), kSuccess);
  EXPECT_EQ(size, 144000u);
  CodecTraits traits{};
  EXPECT_EQ(CallImageCodecGetInfo(codec_, &traits), kSuccess);
  EXPECT_GT(traits.name[0], 0);
}

TEST_F(DvCompressor, AnswersItsProperties) {
  Open('dvc ');
  u32 value = 0, used = 0, flags = 0;
  EXPECT_EQ(CallComponentGetProperty(codec_, 'imco', 'enhe', 4, &value, &used), kSuccess);
  EXPECT_EQ(value, 480u);
  EXPECT_EQ(used, 4u);
  EXPECT_EQ(CallComponentGetPropertyInfo(codec_, 'dvco', '16x9', nullptr, nullptr, &flags),
            kSuccess);
  EXPECT_EQ(flags, 10u);
  // The pixel aspect takes eight bytes, so four are too few.
  EXPECT_EQ(CallComponentGetProperty(codec_, 'imco', 'enpa', 4, &value, nullptr),
            kPropertySizeWrong);
  EXPECT_EQ(CallComponentGetProperty(codec_, 'dvco', 'enwi', 4, &value, nullptr), kPropertyUnknown);
  // Four bytes are the right size for 'enwi', so the refusal is about setting it.
  EXPECT_EQ(CallComponentSetProperty(codec_, 'imco', 'enwi', 4, &value), kPropertyNotSettable);
  EXPECT_EQ(CallComponentSetProperty(codec_, 'dvco', 'prog', 4, &value), kPropertySizeWrong);
  EXPECT_EQ(CallComponentSetProperty(codec_, 'dvco', 'prog', 1, nullptr), kBadParameter);
}

TEST_F(DvCompressor, KeepsItsSettingsInAContainer) {
  // Starting from 9 shows whether a value was written at all, as flags read back as 0 or 1.
  const auto readFlags = [&] {
    u8 progressive = 9, wide = 9;
    CallComponentGetProperty(codec_, 'dvco', 'prog', 1, &progressive, nullptr);
    CallComponentGetProperty(codec_, 'dvco', '16x9', 1, &wide, nullptr);
    return std::pair<int, int>(progressive, wide);
  };
  const u8 on = 200, two = 2;
  Open('dvc ');
  CallComponentSetProperty(codec_, 'dvco', '16x9', 1, &on);
  EXPECT_EQ(readFlags(), std::pair(0, 1));
  // Three bytes are no container, so GetSettings has to replace what the handle holds.
  const OwnedHandle settings(HostHandleNewChecked(3));
  ASSERT_EQ(CallImageCodecGetSettings(codec_, settings.Get()), kSuccess);

  OwnedHandle text;
  ASSERT_EQ(GetSettingsAsText(codec_, text.Out()), kSuccess);
  const HandleLock lock(text.Get());
  EXPECT_EQ(std::string(lock.Bytes().begin(), lock.Bytes().end()),
            "Scan Mode: Interlaced\rAspect Ratio: 16:9\r");

  // A fresh instance, so the wide flag seen later can come only from the container.
  Open('dvc ');
  EXPECT_EQ(readFlags(), std::pair(0, 0));
  EXPECT_EQ(SetSettings(codec_, settings.Get()), kSuccess);
  EXPECT_EQ(readFlags(), std::pair(0, 1));

  // A value that means nothing changes nothing.
  AtomContainer odd = nullptr;
  ASSERT_EQ(HostAtomContainerCreate(&odd), kSuccess);
  HostAtomAddChild(odd, 0, '16x9', 1, 0, 1, &two);
  EXPECT_EQ(SetSettings(codec_, odd), kSuccess);
  HostAtomContainerRelease(odd);
  const OwnedHandle empty(HostHandleNewChecked(0));
  EXPECT_EQ(SetSettings(codec_, empty.Get()), kSuccess);
  EXPECT_EQ(readFlags(), std::pair(0, 1));

  // Nothing is read behind the end of a container that is cut off.
  for (const u32 size : {19u, 16u, 1u}) {
    // The sizes fall, so each pass cuts the same handle shorter.
    HostHandleResize(settings.Get(), size);
    EXPECT_EQ(SetSettings(codec_, settings.Get()), kBadParameter) << size;
  }
}

}  // namespace
}  // namespace dv
