/*
 * Calls the component as the host would and compares its pixels with those of a Decoder used
 * directly on the same frame. OpenFor opens the component and encodes a test picture with
 * LibdvEncoder, so it comes first in each test. Draw runs a preflight and then DrawInto, which
 * sets up a destination and draws with whatever the last preflight settled; tests call DrawInto
 * alone to change the destination behind the component's back. Decoded makes the expected pixels.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/dv/decoder/decoder.h"
#include "codecs/dv/decoder/line_blend.h"
#include "codecs/dv/libdv_testing.h"
#include "codecs/frame_feeder_testing.h"
#include "host/length_prefixed.h"

namespace dv {
namespace {

using Bytes = std::vector<u8>;

// The selector numbers and parameters of these calls have to match the component's table and
// handlers, where a Decompressor pointer stands in place of the Instance.
constexpr ComponentCall<8, ComponentResult(Instance, ImageDescHandle, ParamSlot, ParamSlot,
                                           ParamSlot, u32*)>
    CallCompressedSize;
constexpr ComponentCall<16, ComponentResult(Instance, ImageDescHandle, Bool8*)>
    CallIsDescriptionEquivalent;
constexpr ComponentCall<40, ComponentResult(Instance, Fixed, Fixed, u32*)> CallSetGammaRatio;
constexpr ComponentCall<41, ComponentResult(Instance, Fixed*)> CallGetSourceGamma;

class DvDecompressor : public DecompressorTest {
 protected:
  // The codec type has to name a variant, because the result of VariantOf is used unchecked.
  void OpenFor(FourCC codecType) {
    variant_ = *VariantOf(codecType);
    Open(codecType, kPictureWidth, static_cast<i16>(PictureHeight(variant_.system)), 24);
    // Above both accuracy limits, so a test gets full size unless it lowers this or asks for a
    // single field.
    request_.accuracy = 1023;
    LibdvEncoder encoder(variant_.system);
    const std::span<const u8> frame = encoder.Encode(TestPicture(variant_.system, 10));
    frame_.assign(frame.begin(), frame.end());
  }

  // Asks for a picture and draws it as the component wants it.
  Bytes Draw(FourCC format) {
    // The requested size is an answer of the preflight, so it can be read only afterwards.
    EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kSuccess);
    const i16 width = static_cast<i16>(request_.requestedWidth);
    const i16 height = static_cast<i16>(request_.requestedHeight);
    return DrawInto(format, width, height);
  }

  Bytes DrawInto(FourCC format, i16 width, i16 height) {
    Bytes pixels(width * height * BytesPerPixel(*PixelFormatOf(format)));
    // MapOf makes a whole new map, so the extension that a test has attached is kept aside and put
    // back.
    PixMapExtension* const extension = request_.destination.extension;
    request_.destination = MapOf(pixels, format, width, height);
    request_.destination.extension = extension;
    request_.destinationRect = request_.destination.bounds;
    StartFrame(frame_);
    EXPECT_EQ(DrawBand(), kSuccess);
    return pixels;
  }

  // Uses the same Decoder as the component, so a difference points to the component's handling of
  // sizes, formats or buffers and not to the decoding.
  Bytes Decoded(FourCC format, PictureSize size = PictureSize::kFull, f64 gamma = 1) const {
    const Decoder decoder(variant_, *PixelFormatOf(format), size, gamma);
    Bytes pixels(decoder.LineBytes() * decoder.Height());
    EXPECT_TRUE(decoder.Decode(frame_, {pixels, decoder.LineBytes()}));
    return pixels;
  }

  Variant variant_{};
  // The draw record points into these bytes, so they have to stay in place while a test draws.
  Bytes frame_;
};

TEST_F(DvDecompressor, DrawsThroughTheHost) {
  for (const FourCC codecType : {'dvc ', 'dvcp'})
    for (const FourCC format : {'2vuy', 'yuvs', 'v408', 'r408'})
      for (const bool inPieces : {false, true}) {
        OpenFor(codecType);
        // HostImageDecompress gets no length of its own; the description carries it.
        Description().dataSize = static_cast<i32>(frame_.size());
        const Bytes expected = Decoded(format);
        Bytes pixels(expected.size());
        PixMap map = MapOf(pixels, format, kPictureWidth, Description().height), *address = &map;
        StandInLoadDataInPieces(inPieces);
        EXPECT_EQ(HostImageDecompress(frame_.data(), description_.Get(), &address, &map.bounds,
                                      &map.bounds, 0, nullptr),
                  kSuccess);
        // The setting outlasts the call, so it is put back before the next round.
        StandInLoadDataInPieces(false);
        EXPECT_EQ(pixels, expected);
      }
}

TEST_F(DvDecompressor, ChoosesThePictureSizeByAccuracy) {
  struct Case {
    u32 accuracy;
    u8 singleField;
    PictureSize size;
  };
  // The accuracies lie on both sides of the limits: 512 is still half size even for a single
  // field, 767 is still full size, and 768 is the first to give a field.
  for (const FourCC codecType : {'dvc ', 'dvcp'})
    for (const Case& c : {Case{0, 0, PictureSize::kHalf}, Case{512, 1, PictureSize::kHalf},
                          Case{513, 0, PictureSize::kFull}, Case{767, 1, PictureSize::kFull},
                          Case{768, 1, PictureSize::kField}, Case{1023, 0, PictureSize::kFull}}) {
      OpenFor(codecType);
      request_.accuracy = c.accuracy;
      request_.singleField = c.singleField;
      EXPECT_EQ(Draw('yuvs'), Decoded('yuvs', c.size)) << c.accuracy;
      EXPECT_EQ(request_.requestedWidth, WidthOf(c.size));
      EXPECT_EQ(request_.requestedHeight, HeightOf(c.size, variant_.system));
    }
}

TEST_F(DvDecompressor, DrawsHalfSizePicturesThroughTheHost) {
  OpenFor('dvc ');
  const Bytes expected = Decoded('yuvs', PictureSize::kHalf);
  Bytes pixels(expected.size());
  // Half of 720 by 480, with rows of 720 bytes because yuvs takes two bytes per pixel.
  const Rect bounds{0, 0, 240, 360};
  Offscreen world = nullptr;
  ASSERT_EQ(
      HostOffscreenNewFromPixels(&world, 'yuvs', &bounds, nullptr, nullptr, 0, pixels.data(), 720),
      kSuccess);
  // 0x8000 is one half in 16.16; the last column is 2.30, where 0x40000000 is 1.
  const Matrix half{{{0x8000, 0, 0}, {0, 0x8000, 0}, {0, 0, 0x40000000}}};
  ImageSequence sequence = nullptr;
  // The accuracy of 0x100, or 256, is below the limit of 512 and makes the component choose half
  // size, which then fills the destination exactly.
  ASSERT_EQ(HostSequenceDecompressBegin(&sequence, description_.Get(), world, nullptr, nullptr,
                                        &half, 0, nullptr, 0, 0x100, 0),
            kSuccess);
  EXPECT_EQ(HostSequenceDecompressFrame(sequence, frame_.data(), static_cast<u32>(frame_.size()), 0,
                                        nullptr, nullptr),
            kSuccess);
  EXPECT_EQ(pixels, expected);
  HostSequenceEnd(sequence);
  HostOffscreenRelease(world);
}

TEST_F(DvDecompressor, OffersItsFormatsForWholeFrames) {
  OpenFor('dvcp');
  EXPECT_EQ(PreflightFormats(), (std::vector<FourCC>{'2vuy', 'yuvs', 'v408', 'r408'}));
  EXPECT_EQ(capabilities_.bandHeight, 576);
  EXPECT_EQ(capabilities_.bandIncrement, 576);
  EXPECT_EQ(capabilities_.flags, 0x00832001u);
  Description().depth = 16;
  EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kSuccess);
  Description().depth = 32;
  EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kDepthUnsupported);
  Description().depth = 24;
  // A height that the 525x60 system has, but not the one that dvcp names.
  Description().height = 480;
  EXPECT_EQ(CallImageCodecPreflight(codec_, &request_), kDepthUnsupported);
}

TEST_F(DvDecompressor, BlendsLinesWhenAsked) {
  OpenFor('dvc ');
  request_.lineBlend = 1;
  Bytes expected = Decoded('v408');
  // Blended after decoding, as the component does it; v408 takes four bytes per pixel.
  BlendLines(PixelFormat::kV408, {expected, 4 * kPictureWidth}, kPictureWidth, 480);
  EXPECT_EQ(Draw('v408'), expected);
  EXPECT_EQ(request_.lineBlendDone, 1);
}

// A destination that changes without a new preflight, and back.
TEST_F(DvDecompressor, FollowsTheDestinationsFormat) {
  OpenFor('dvc ');
  // Only this picture has a preflight. The next two find a decoder made for another format, which
  // BeginBand has to replace.
  EXPECT_EQ(Draw('2vuy'), Decoded('2vuy'));
  EXPECT_EQ(DrawInto('r408', 720, 480), Decoded('r408'));
  EXPECT_EQ(DrawInto('2vuy', 720, 480), Decoded('2vuy'));
}

TEST_F(DvDecompressor, StaysWithinDestinationsThatItCannotDecodeInto) {
  OpenFor('dvc ');
  // The extension stays attached for both draws below, so the preflight's choice to buffer holds
  // for the small destination as well.
  PixMapExtension extension{sizeof extension, 0x100, 0, 0};
  request_.destination.extension = &extension;
  EXPECT_EQ(Draw('2vuy'), Decoded('2vuy')) << "the host wants it to go through a buffer";

  const Bytes whole = Decoded('2vuy');
  Bytes expected;
  // The top left corner of the picture: 100 pixels of two bytes from each line of 1440 bytes.
  for (int line = 0; line < 100; ++line)
    expected.insert(expected.end(), &whole[line * 1440], &whole[line * 1440 + 200]);
  EXPECT_EQ(DrawInto('2vuy', 100, 100), expected);
}

TEST_F(DvDecompressor, DrawsIntoPicturesThatLieBottomUp) {
  OpenFor('dvc ');
  // With blending, the lines have to be blended upright in the buffer before they are copied in
  // reverse.
  for (const u8 lineBlend : {0, 1}) {
    request_.lineBlend = lineBlend;
    const Bytes upright = Draw('2vuy');
    Bytes turned(upright.size());
    // No new preflight: the settings are those of the upright draw, which needed no buffer, so
    // DrawBand has to turn to one by itself.
    request_.destination = MapOf(turned, '2vuy', kPictureWidth, 480);
    StartFrame(frame_);
    EXPECT_EQ(DrawBottomUp(), kSuccess);
    EXPECT_TRUE(turned == upright) << int(lineBlend);
  }
}

TEST_F(DvDecompressor, RefusesCutFrames) {
  OpenFor('dvc ');
  Draw('2vuy');
  // One missing byte is enough, since the component wants the whole frame before it decodes.
  Bytes cut(frame_.begin(), frame_.end() - 1);
  StartFrame(cut);
  EXPECT_EQ(DrawBand(), kBufferTooSmall);

  FrameFeeder feeder{frame_};
  StartFrame(frame_);
  draw_.dataLoad = {feeder.Loader().proc, &feeder};
  // Taken away only after StartFrame was given the whole frame, so it is the loading that has to
  // fail.
  feeder.frame.pop_back();
  EXPECT_EQ(DrawBand(), kBufferTooSmall) << "what the host can't load";
}

TEST_F(DvDecompressor, MovesOnByAFrame) {
  OpenFor('dvcp');
  Draw('2vuy');
  EXPECT_EQ(CallImageCodecEndBand(codec_, &draw_, kSuccess, 0), kSuccess);
  // The size of a 625x50 frame; a 525x60 frame would move it on by 120000.
  EXPECT_EQ(draw_.data, frame_.data() + 144000);
}

TEST_F(DvDecompressor, TakesAGammaRatio) {
  OpenFor('dvc ');
  struct Case {
    Fixed source, destination;
    f64 gamma;
  };
  // Ratios of 1/8 and 8 are held to 1/4 and 4, 1.5 passes unchanged, and a destination of 0 gives
  // the upper limit.
  for (const Case& c : {Case{0x10000, 0x80000, 0.25}, Case{0x80000, 0x10000, 4},
                        Case{0x18000, 0x10000, 1.5}, Case{0x10000, 0, 4}}) {
    u32 accepted = 0;
    EXPECT_EQ(CallSetGammaRatio(codec_, c.source, c.destination, &accepted), kSuccess);
    EXPECT_EQ(accepted, 1u);
    // The preflight in Draw drops the old decoder, so the new ratio takes effect.
    EXPECT_EQ(Draw('yuvs'), Decoded('yuvs', PictureSize::kFull, c.gamma));
  }
  Fixed gamma = 0;
  EXPECT_EQ(CallGetSourceGamma(codec_, &gamma), kSuccess);
  EXPECT_EQ(gamma, 144179);
}

TEST_F(DvDecompressor, DescribesItsVariant) {
  struct Case {
    FourCC codecType;
    u32 size;
    const char* name;
  };
  for (const Case& c : {Case{'dvc ', 120000, "DV - NTSC"}, Case{'dvcp', 144000, "DV - PAL"},
                        Case{'dvpp', 144000, "DVCPRO - PAL"}}) {
    OpenFor(c.codecType);
    u32 size = 0;
    EXPECT_EQ(CallCompressedSize(codec_, description_.Get(), 0, 0, 0, &size), kSuccess);
    EXPECT_EQ(size, c.size);
    CodecTraits traits{};
    EXPECT_EQ(CallImageCodecGetInfo(codec_, &traits), kSuccess);
    EXPECT_EQ(TextOf(traits.name), c.name);
    // Equal frame sizes don't make types equivalent: dvcp and dvpp both have 144000 bytes and
    // still differ.
    for (const FourCC other : {'dvc ', 'dvcp', 'dvpp'}) {
      Description().codecType = other;
      // Neither true nor false, so a call that leaves it alone fails the comparison.
      Bool8 equivalent = 2;
      EXPECT_EQ(CallIsDescriptionEquivalent(codec_, description_.Get(), &equivalent), kSuccess);
      EXPECT_EQ(equivalent, other == c.codecType);
    }
  }
  EXPECT_EQ(CallCompressedSize(codec_, description_.Get(), 0, 0, 0, nullptr), kBadParameter);
  u32 chunkSize = 0, alignment = 0;
  EXPECT_EQ(CallImageCodecGetBufferRequirements(codec_, nullptr, 0, 0, &chunkSize, &alignment),
            kSuccess);
  EXPECT_EQ(chunkSize, 0x100000u);
  EXPECT_EQ(alignment, 512u);
  EXPECT_EQ(CallComponentCanDo(codec_, 40), 1);
  EXPECT_EQ(CallComponentCanDo(codec_, -6), 1) << "the base codec's answer";
  EXPECT_EQ(CallComponentCanDo(codec_, -5), 0);
}

}  // namespace
}  // namespace dv
