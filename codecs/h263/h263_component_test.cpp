/*
 * Calls the compressor component as a host would, through its selectors, and decodes the results
 * with the reference decoder. The fixture keeps one request, one description and one buffer across
 * calls: Choose sets the settings, Prepare runs the pre-compress for a size and CompressNext codes
 * a frame into the buffer. State carries over on purpose, so the steps inside a test depend on
 * their order. The last tests go through the host's settings component instead, for a whole
 * sequence.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/h263/reference_decoder_testing.h"
#include "codecs/h263/settings.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/shell/compress_request_testing.h"
#include "settings/settings_testing.h"

namespace h263 {
namespace {

using film::Film;
using film::Frame;
using macroblocks::SourceFormat;
using reference::h263::Decoder;
using enum SizeClass;

// The map points at the frame's own bytes, so the frame must outlive it, and new bytes copied into
// the frame show through the map.
PixMap MapOf(Frame& frame, FourCC format = 32) {
  return ::MapOf(frame.bytes, format, static_cast<i16>(frame.width),
                 static_cast<i16>(frame.height));
}

class H263Compressor : public CompressRequestTest<'h263'> {
 protected:
  // Sends the settings through a container, so writing and reading them are exercised each time.
  void Choose(Settings settings) {
    const OwnedHandle container = NewHandle({});
    ASSERT_EQ(WriteSettings(settings, container.Get()), kSuccess);
    ASSERT_EQ(CallImageCodecSetSettings(codec_, container.Get()), kSuccess);
  }

  ComponentResult Prepare(int width, int height) {
    request_.description = description_.Get();
    request_.capabilities = &capabilities_;
    // Cleared first, so that a size other than 0 afterwards can only come from the component
    // asking for scaling.
    request_.scaledWidth = request_.scaledHeight = 0;
    Description().width = static_cast<i16>(width);
    Description().height = static_cast<i16>(height);
    return CallImageCodecPreCompress(codec_, &request_);
  }

  ComponentResult CompressNext(const PixMap& source) {
    request_.source = source;
    request_.data = buffer_.data();
    request_.conditionFlags = 0;  // size and similarity come all the same
    request_.spatialQuality = request_.temporalQuality = 600;
    // Consecutive numbers tell the encoder that this is the next frame, not a replacement for the
    // last.
    ++request_.frameNumber;
    return CallImageCodecBandCompress(codec_, &request_);
  }

  // Each call feeds the decoder, which keeps its picture for the next one. Call it once for a
  // frame, and leave a frame out only if a key frame follows before the next call.
  reference::h263::Picture Decoded() {
    return decoder_.Decode(std::span(buffer_).first(Description().dataSize));
  }

  ComponentResult AskForText(OwnedHandle& text) {
    return ComponentCall<26, ComponentResult(Instance, Handle*)>{}(codec_, text.Out());
  }

  std::string Text() {
    OwnedHandle text;
    EXPECT_EQ(AskForText(text), kSuccess);
    const std::span<const u8> bytes = HandleBytes(text.Get());
    return {bytes.begin(), bytes.end()};
  }

  Decoder decoder_;
  std::vector<u8> buffer_ = std::vector<u8>(4 * 352 * 288);
};

// Neither 52 nor 519 is in the component's table, so one must be denied when asked about and the
// other when called.
TEST_F(H263Compressor, RefusesWhatDecompressorsDo) {
  EXPECT_EQ(CallComponentCanDo(codec_, 52), 0);
  EXPECT_EQ((ComponentCall<519, ComponentResult(Instance)>{}(codec_)), kSelectorUnsupported);
}

TEST_F(H263Compressor, TheSizeClassOrElseTheSourceDecidesOnPictureRoomAndScaling) {
  // By source, one column or line too many moves on to the next format: 129 x 96 needs QCIF and
  // 160 x 145 needs CIF. Scaling keeps the proportions and rounds down: 100 x 80 in CIF is limited
  // by the width, and 80 * 3.52 = 281.6 gives 281. An extremely narrow source keeps at least one
  // sample, as 1 x 32767 shows. A scaled size of 0 means that no scaling is asked for.
  const struct {
    SizeClass sizeClass;
    i16 width, height;
    int pictureWidth, pictureHeight, scaledWidth, scaledHeight;
  } cases[] = {
      {kBySource, 128, 96, 128, 96, 0, 0},     {kBySource, 129, 96, 176, 144, 0, 0},
      {kBySource, 160, 145, 352, 288, 0, 0},   {kBySource, 640, 480, 352, 288, 352, 264},
      {kBySource, 1, 32767, 352, 288, 1, 288}, {kQcif, 640, 480, 176, 144, 176, 132},
      {kCif, 100, 80, 352, 288, 352, 281},     {kSubQcif, 32767, 1, 128, 96, 128, 1},
  };
  for (const auto& each : cases) {
    Choose({each.sizeClass});
    const Rect rect{0, 0, each.height, each.width};
    u32 room = 0;
    EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 24, 512, &room), kSuccess);
    EXPECT_EQ(room, 4u * each.pictureWidth * each.pictureHeight);
    ASSERT_EQ(Prepare(each.width, each.height), kSuccess);
    // The two values differ only in 0x800000, the flag that asks the host to scale.
    EXPECT_EQ(capabilities_.flags, each.scaledWidth != 0 ? 0x841020u : 0x41020u);
    EXPECT_EQ(capabilities_.bandHeight, each.pictureHeight);
    EXPECT_EQ(std::pair(+request_.scaledWidth, +request_.scaledHeight),
              std::pair(each.scaledWidth, each.scaledHeight));
  }
  EXPECT_EQ(Description().version, 2);
  EXPECT_EQ(Prepare(400, 0), kBadParameter);
  // The settings accept a class that the component does not know; only the pre-compress refuses
  // it.
  Choose({static_cast<SizeClass>('4cif')});
  EXPECT_EQ(Prepare(64, 48), kCodecCannotDo);
}

TEST_F(H263Compressor, TakesEachSourceAsItIsUnlessYuvMustBeScaled) {
  using enum SourceFormat;
  // A depth of 0 marks the YUV sources, for which the component must name the source's own format
  // instead of a depth.
  for (const auto& [code, format, depth] : {std::tuple<FourCC, SourceFormat, int>{'yuvs', kYuvs, 0},
                                            {32, kArgb, 32},
                                            {24, kRgb, 24},
                                            {16, kRgb555, 16},
                                            {'yuvu', kYuvu, 0}}) {
    Frame frame = InFormat(Film(64, 48, 0), format);
    request_.source = MapOf(frame, code);
    // Makes each frame decodable without the one before, which had another pixel format.
    request_.callerFlags = FrameCompressRequest::kForceKeyFrame;
    ASSERT_EQ(Prepare(64, 48), kSuccess);
    EXPECT_EQ(+request_.preferredFormat, depth == 0 ? code : 0);
    EXPECT_EQ(capabilities_.wantedDepth, depth);
    ASSERT_EQ(CompressNext(MapOf(frame, code)), kSuccess);
    const reference::Planes decoded = Decoded().planes,
                            source = CopyOf(macroblocks::Converted(frame));
    for (int p = 0; p < 3; ++p) EXPECT_GT(macroblocks::Psnr(decoded[p], source[p]), 33);
  }
  // The request still describes the 'yuvu' source of the last round. At 176 x 100 it fills the
  // width of QCIF unscaled and stays YUV; at 64 x 48 it must be enlarged, so 16-bit RGB is wanted.
  Choose({kQcif});
  ASSERT_EQ(Prepare(176, 100), kSuccess);
  EXPECT_EQ(+request_.preferredFormat, FourCC{'yuvu'});
  ASSERT_EQ(Prepare(64, 48), kSuccess);
  EXPECT_EQ(+request_.preferredFormat, 0u);
  EXPECT_EQ(capabilities_.wantedDepth, 16);
}

TEST_F(H263Compressor, GoesOnWithASequenceWhileThePictureStaysTheSame) {
  const auto answers = [&](int n) {
    Frame frame = Film(64, 48, n);
    EXPECT_EQ(CompressNext(MapOf(frame)), kSuccess);
    return std::pair<Fixed, u32>(+request_.similarity, +request_.temporalQuality);
  };
  // Similarity is in 16.16 fixed point, so these are 0, 128 and 255: nothing, something and
  // everything kept from the frame before.
  const std::pair<Fixed, u32> key{0, 0}, predicted{0x800000, 512}, empty{0xFF0000, 512};
  ASSERT_EQ(Prepare(64, 48), kSuccess);
  EXPECT_EQ(answers(0), key);
  EXPECT_TRUE(Decoded().unrestrictedVectors);
  // A width of 100 still falls into sub-QCIF, so the encoder is kept and the next frame is
  // predicted. The width of 129 further down needs QCIF and thus a new encoder, which begins with
  // a key frame.
  ASSERT_EQ(Prepare(100, 48), kSuccess);
  request_.callerFlags = FrameCompressRequest::kFast;
  EXPECT_EQ(answers(1), predicted);
  EXPECT_FALSE(Decoded().unrestrictedVectors);
  ASSERT_EQ(Prepare(129, 48), kSuccess);
  EXPECT_EQ(answers(2), key);

  DataRateParams limit{};
  // Without a frame duration the limit cannot be turned into bytes, and the interval of 1 makes a
  // key frame. Once the duration is known, the tiny rate outweighs the interval and the frame
  // comes out empty.
  limit.dataRate = limit.keyFrameRate = 1;
  request_.dataRate = &limit;
  EXPECT_EQ(answers(3), key);
  limit.frameDuration = 100;
  EXPECT_EQ(answers(3), empty);
  limit.dataRate = 0;
  Choose({.gradualRefresh = true});
  request_.callerFlags = FrameCompressRequest::kForceKeyFrame;
  EXPECT_EQ(answers(4), key);
  // Only the frame before had given a duration, 100 ms, and that is 3 whole units of 33 ms.
  EXPECT_EQ(Decoded().temporalReference, 3);
  request_.callerFlags = 0;
  EXPECT_EQ(answers(4), predicted);
  // Refresh shows up as macroblocks without prediction inside a frame that is still reported as
  // predicted.
  EXPECT_EQ(std::ranges::count_if(Decoded().macroblocks, &reference::h263::Macroblock::Intra), 12);
}

TEST_F(H263Compressor, ReportsEveryBandAndIsBusyUntilItHas) {
  struct Log {
    Instance codec;
    std::vector<int> entries;

    // Notes each event together with what IsBusy, selector 7, answers at that very moment.
    void Add(int what) { entries.insert(entries.end(), {what, CallImageCodecSelector7(codec, 0)}); }
  } log{codec_, {}};
  request_.progress = {[](i16 message, Fixed, void* to) {
                         static_cast<Log*>(to)->Add(message);
                         return kSuccess;
                       },
                       &log};
  request_.completion = {[](Status status, i16 bits, void* to) {
                           EXPECT_EQ(bits, 3);
                           static_cast<Log*>(to)->Add(status);
                         },
                         &log};
  Frame frame = Film(130, 48, 0);
  PixMap map = MapOf(frame);
  const auto expectEnd = [&](Status status) {
    EXPECT_EQ(CompressNext(map), status);
    // Read in pairs: progress opens with message 0 while not busy, completion brings the status
    // while busy, and progress closes with message 2 when no longer busy. The exchange empties the
    // log for the next frame.
    EXPECT_EQ(std::exchange(log.entries, {}), (std::vector<int>{0, 0, status, 1, 2, 0}));
  };
  // No pre-compress has run, so there is no encoder yet; the failure must be reported in full all
  // the same.
  expectEnd(kBadParameter);
  ASSERT_EQ(Prepare(64, 48), kSuccess);
  expectEnd(kSuccess);
  const i32 size = Description().dataSize;
  request_.bufferSize = 10;
  expectEnd(kBufferTooSmall);
  // The encoder still has the 128 x 96 picture from the last pre-compress, and the description now
  // claims a source wider than that.
  Description().width = 130;
  expectEnd(-8969);
  map.pixelSize = 8;
  expectEnd(kDepthUnsupported);
  // The three failed frames must leave the size and similarity of the one good frame untouched.
  EXPECT_EQ(Description().dataSize, size);
  EXPECT_EQ(+request_.similarity, 0);
}

TEST_F(H263Compressor, KeepsItsSettingsInAContainerAndTellsThemAsText) {
  EXPECT_EQ(Text(), "");
  Choose({kCif, true});
  const std::string chosen = "Picture Size: CIF (352 x 288)\rGradual Refresh\r";
  EXPECT_EQ(Text(), chosen);

  // Unreadable containers and a null handle must be refused without disturbing what was chosen
  // before.
  const OwnedHandle container = NewHandle(std::vector<u8>(19));
  EXPECT_EQ(CallImageCodecSetSettings(codec_, container.Get()), kBadParameter);
  EXPECT_EQ(CallImageCodecSetSettings(codec_, NewHandle(std::vector<u8>(64)).Get()), kBadParameter);
  EXPECT_EQ(CallImageCodecSetSettings(codec_, nullptr), kBadParameter);
  EXPECT_EQ(Text(), chosen);
  ASSERT_EQ(CallImageCodecGetSettings(codec_, container.Get()), kSuccess);
  EXPECT_EQ(ReadSetting<u8>(container.Get(), 'scal'), 'c');
  EXPECT_EQ(ReadSetting<u32>(container.Get(), 'iCyc'), 1u);

  // Here 'iCyc' is one byte long instead of the four that the component writes. The size changes,
  // but the refresh setting stays on as it was.
  ASSERT_EQ(WriteSettingsContainer(container.Get(), SettingAtom<u32>{'scal', 'sqcf'},
                                   SettingAtom<u8>{'iCyc', 0}),
            kSuccess);
  EXPECT_EQ(CallImageCodecSetSettings(codec_, container.Get()), kSuccess);
  EXPECT_EQ(Text(), "Picture Size: SQCIF (128 x 96)\rGradual Refresh\r");
}

TEST_F(H263Compressor, ItsSettingsSurviveFailingMemory) {
  Choose({kQcif, true});
  FailEachAllocation([&] {
    OwnedHandle text;
    return static_cast<Status>(AskForText(text));
  });
  const OwnedHandle container = NewHandle({});
  FailEachAllocation(
      [&] { return static_cast<Status>(CallImageCodecGetSettings(codec_, container.Get())); });
}

class H263Sequence : public SettingsTest, public testing::WithParamInterface<bool> {};

TEST_P(H263Sequence, TheSettingsComponentHasASmallSourceScaledUpToTheChosenPicture) {
  const bool gradual = GetParam();
  const OwnedHandle options = NewHandle({});
  ASSERT_EQ(WriteSettings({kQcif, gradual}, options.Get()), kSuccess);
  ASSERT_EQ(Set('sptl', settings::SptlRecord{'h263', 0, 24, 900}), kSuccess);
  ASSERT_EQ(Set('cdec', options.Get()), kSuccess);
  // Ten frames a second in 16.16 fixed point, with a key frame every 4 frames.
  ASSERT_EQ(Set('tprl', settings::TprlRecord{512, 10 << 16, 4}), kSuccess);
  ASSERT_EQ(Set('drat', settings::DratRecord{8000, 100, 0, 0}), kSuccess);

  Frame frame = Film(100, 80, 0);
  PixMap map = MapOf(frame), *source = &map;
  ImageDescHandle description = nullptr;
  ASSERT_EQ(CallStdCompressionSequenceBegin(settings_, &source, nullptr, &description), kSuccess);
  // The source is scaled to the full width of 176, and 80 * 1.76 = 140.8 is rounded down. The
  // coded picture is still the whole of QCIF.
  EXPECT_EQ(DescriptionOf(description).height, 140);
  Decoder decoder;
  for (int n = 0; n < 6; ++n) {
    // The map keeps pointing at the same buffer, so each new frame is copied into it.
    std::ranges::copy(Film(100, 80, n).bytes, frame.bytes.begin());
    Handle data = nullptr;
    u32 size = 0;
    i16 notKey = 0;
    ASSERT_EQ(CallStdCompressionSequenceFrame(settings_, &source, nullptr, &data, &size, &notKey),
              0);
    const reference::h263::Picture& picture = decoder.Decode(HandleBytes(data).first(size));
    EXPECT_EQ(picture.planes[0].width, 176);
    // Frames are 100 ms apart: frame 5 is at 500 ms, and 500 / 33 gives 15 = 3 * 5.
    EXPECT_EQ(picture.temporalReference, 3 * n);
    // With gradual refresh only the first frame is a key frame; otherwise frames 0 and 4 are. The
    // flag is inverted, so 0 means key.
    EXPECT_EQ(notKey == 0, gradual ? n == 0 : n % 4 == 0);
    EXPECT_EQ(std::ranges::all_of(picture.macroblocks, &reference::h263::Macroblock::Intra),
              !notKey);
  }
  EXPECT_EQ(CallStdCompressionSequenceEnd(settings_), kSuccess);
}
INSTANTIATE_TEST_SUITE_P(GradualRefresh, H263Sequence, testing::Bool());

}  // namespace
}  // namespace h263
