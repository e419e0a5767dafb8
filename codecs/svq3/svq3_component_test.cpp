/*
 * Drives the component through its public calls and checks the coded frames with a separate
 * reference decoder. The fixture holds a codec instance, a request and an image description:
 * Prepare begins a sequence, Compress codes a picture into buffer_, and a decoder made from the
 * stored extension reads it back. State carries over between the calls of a test, in the request
 * as well as in the codec, so the order of the steps matters.
 */
#include "codecs/decompressor_testing.h"
#include "codecs/macroblocks/pictures_testing.h"
#include "codecs/shell/compress_request_testing.h"
#include "codecs/svq3/reference_decoder_testing.h"
#include "host/handle_bytes.h"

namespace svq3 {
namespace {

using film::Film;
using film::Frame;
using film::SourceFormat;
using reference::svq3::Decoder;
using Bytes = std::vector<u8>;

// Asks for index 1, 2 and so on until a call fails, so the list has the order of the description.
std::vector<Bytes> ExtensionsOf(ImageDescHandle description) {
  std::vector<Bytes> all;
  OwnedHandle data;
  while (HostImageDescGetExtension(description, data.Out(), 'SMI ', i32(all.size()) + 1) ==
         kSuccess)
    all.emplace_back(HandleBytes(data.Get()).begin(), HandleBytes(data.Get()).end());
  return all;
}

// Takes the last extension, which is where PreCompress has just appended the header. There has to
// be one, as back() on an empty list is undefined.
Decoder DecoderFor(ImageDescHandle description) {
  return Decoder(reference::svq3::HeaderInExtension(ExtensionsOf(description).back()));
}

// Of the worst plane.
f64 Psnr(const reference::Planes& decoded, const Frame& source) {
  const reference::Planes planes = CopyOf(macroblocks::Converted(source));
  return std::min({macroblocks::Psnr(decoded[0], planes[0]),
                   macroblocks::Psnr(decoded[1], planes[1]),
                   macroblocks::Psnr(decoded[2], planes[2])});
}

class Svq3Compressor : public CompressRequestTest<'SVQ3'> {
 protected:
  // Of the source only the depth is set, so a test that wants a certain pixel format puts it into
  // request_ first. The capabilities are cleared, so what a test finds there comes from this call.
  ComponentResult Prepare(int width, int height, i16 depth = 32) {
    // The size also counts extensions stored behind the fixed part, so it may grow here but must
    // not shrink.
    Description().size = std::max<i32>(Description().size, sizeof(ImageFormatDesc));
    Description().width = static_cast<i16>(width);
    Description().height = static_cast<i16>(height);
    request_.description = description_.Get();
    request_.capabilities = &(capabilities_ = {});
    request_.source.pixelSize = depth;
    request_.spatialQuality = request_.temporalQuality = 800;
    return CallImageCodecPreCompress(codec_, &request_);
  }

  // With a bufferSize of 0 the caller sets no limit, and the codec goes by its own bound for the
  // frame.
  ComponentResult Compress(const PixMap& source, i32 bufferSize = 0) {
    request_.source = source;
    request_.data = buffer_.data();
    request_.bufferSize = bufferSize;
    request_.conditionFlags = 0;  // size and similarity come all the same
    return CallImageCodecBandCompress(codec_, &request_);
  }
  // The map points into the frame's bytes, so the parameter has to live until the call returns.
  ComponentResult Compress(Frame frame, FourCC format = 32, i32 bufferSize = 0) {
    return Compress(MapOf(frame.bytes, format, i16(frame.width), i16(frame.height)), bufferSize);
  }

  std::span<const u8> Coded() { return std::span(buffer_).first(Description().dataSize); }
  Decoder NewDecoder() { return DecoderFor(description_.Get()); }

  // The words of the settings that are not 0, by their offset.
  std::map<int, u32> SettingsWords() {
    // Begins with 2 bytes, so GetSettings has to enlarge the handle to the full 930.
    const OwnedHandle handle = NewHandle(Bytes(2));
    EXPECT_EQ(CallImageCodecGetSettings(codec_, handle.Get()), kSuccess);
    const std::span<const u8> bytes = HandleBytes(handle.Get());
    EXPECT_EQ(bytes.size(), 930u);
    std::map<int, u32> words;
    // Reads 16 bits at a time, so a 32-bit value above 65535 would fill two entries, 2 apart.
    for (std::size_t at = 0; at < bytes.size(); at += 2)
      if (const u16 word = LoadLittle<u16>(&bytes[at])) words[static_cast<int>(at)] = word;
    return words;
  }

  // 0xAA marks bytes that nothing has written, which WritesNothingBehindTheCallersBuffer counts.
  Bytes buffer_ = Bytes(20000, 0xAA);
};

TEST_F(Svq3Compressor, KeepsTheSpatialQualityAndSaysHowLargeFramesGet) {
  u32 spatial = 5, temporal = 5, time = 5;
  EXPECT_EQ(CallImageCodecCompressionTime(codec_, nullptr, nullptr, 24, &spatial, nullptr, &time),
            kBadParameter);
  EXPECT_EQ(CallImageCodecCompressionTime(codec_, nullptr, nullptr, 24, &spatial, &temporal, &time),
            0);
  // The spatial 5 is untouched, while the temporal 5 has become 1023.
  EXPECT_EQ(std::tuple(spatial, temporal, time), std::tuple(5u, 1023u, 0u));
  // Rectangles are top, left, bottom, right, so the first is 640 by 480 and needs 640 * 480 * 2
  // bytes. The second rounds up to 16 by 32. The third rounds up to 32768 by 32768, whose 2^31
  // bytes are one more than INT32_MAX.
  for (const auto& [rect, expected] : {std::pair<Rect, u32>{{10, 20, 490, 660}, 614400},
                                       {{0, 0, 1, 17}, 1024},
                                       {{0, 0, 32767, 32767}, INT32_MAX}}) {
    u32 size = 0;
    EXPECT_EQ(CallImageCodecMaxCompressionSize(codec_, nullptr, &rect, 24, 512, &size), kSuccess);
    EXPECT_EQ(size, expected);
  }
}

TEST_F(Svq3Compressor, AsksForOneBandOfEvenSizeAndRefusesWhatItCannotCode) {
  for (const i16 depth : {1, 16, 24, 32}) {
    ASSERT_EQ(Prepare(17, 20, depth), kSuccess);
    const BandCapabilities& c = capabilities_;
    // Width 17 is odd and asks for one more column, height 20 is even and asks for none. A depth
    // below 32 is answered with 24.
    EXPECT_EQ((std::array<int, 5>{c.wantedDepth, c.extraWidth, c.extraHeight, c.bandHeight,
                                  int(c.flags)}),
              (std::array{depth == 32 ? 32 : 24, 1, 0, 20, 0x40000}));
  }
  // None of these is 24 or a power of two up to 32.
  for (const i16 depth : {0, 15, 40, 64, -8}) EXPECT_EQ(Prepare(16, 16, depth), kDepthUnsupported);
  for (const auto& [width, height] : {std::pair{0, 16}, {16, -1}})
    EXPECT_EQ(Prepare(width, height), kBadParameter);
  // 4096 is one above kLargestSize.
  for (const auto& [width, height] : {std::pair{4096, 16}, {16, 4096}})
    EXPECT_EQ(Prepare(width, height), kDepthUnsupported);
  // The last Prepare failed, so there is no encoder and even a fitting picture is refused.
  EXPECT_EQ(Compress(Film(16, 16, 0)), kBadParameter);

  ASSERT_EQ(Prepare(16, 16), kSuccess);
  // First a source one row short, then a format that is not taken, then a description that no
  // longer matches the 16 by 16 header.
  EXPECT_EQ(Compress(Film(16, 15, 0)), kBadParameter);
  EXPECT_EQ(Compress(Film(16, 16, 0), 'BGRA'), kDepthUnsupported);
  Description().width = 32;
  EXPECT_EQ(Compress(Film(32, 16, 0)), kBadParameter);
}

TEST_F(Svq3Compressor, ReplacesOnlyItsOwnExtension) {
  ASSERT_EQ(Prepare(16, 16), kSuccess);
  // One is shorter than a tag and the other differs from SEQH in its last letter, so neither may
  // be taken for the header.
  const Bytes foreign[] = {{'S', 'E'}, {'S', 'E', 'Q', 'X', 1}};
  for (const Bytes& bytes : foreign)
    ASSERT_EQ(HostImageDescAddExtension(description_.Get(), NewHandle(bytes).Get(), 'SMI '), 0);
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  ASSERT_EQ(Prepare(320, 240), kSuccess);
  // The header moves to the end, as each Prepare removes it and appends a new one. DD C0 is 110
  // for 320 by 240, 1 and 1 for half and third pels, the eight fixed flags 10111000 and three bits
  // of padding.
  EXPECT_EQ(
      ExtensionsOf(description_.Get()),
      (std::vector{foreign[0], foreign[1], Bytes{'S', 'E', 'Q', 'H', 0, 0, 0, 2, 0xDD, 0xC0}}));
}

TEST_F(Svq3Compressor, TakesRgbAndPackedYuv) {
  for (const auto& [code, format] : {std::pair<FourCC, SourceFormat>{24, SourceFormat::kRgb},
                                     {32, SourceFormat::kArgb},
                                     {'yuvs', SourceFormat::kYuvs},
                                     {'yuvu', SourceFormat::kYuvu}}) {
    const Frame frame = InFormat(Film(64, 48, 0), format);
    // Has to be set before Prepare, since PreCompress derives preferredFormat from it.
    request_.source.pixelFormat = code;
    ASSERT_EQ(Prepare(64, 48), kSuccess);
    // The plus makes a value of the field, as EXPECT_EQ takes its arguments by reference.
    EXPECT_EQ(+request_.preferredFormat, IsYuv(format) ? code : 0);
    ASSERT_EQ(Compress(frame, code), kSuccess);
    EXPECT_GT(Psnr(NewDecoder().Decode(Coded()).planes, frame), 36);
  }
}

TEST_F(Svq3Compressor, ReadsPlanesByTheirRowBytes) {
  const Frame frame = Film(48, 16, 0);
  const macroblocks::OwnedPicture planes = macroblocks::Converted(frame);
  // Tight rows, and rows with a gap behind the picture: at 52 bytes for 40 pixels, the chroma rows
  // are 26 bytes for 20.
  for (const auto& [width, rowBytes] : {std::pair{48, 48}, {48, 16384}, {40, 40}, {40, 52}}) {
    // Room for 24 luma rows: 16 of luma, and 4 for each chroma plane with its 8 rows of half the
    // length. So cr begins at row 20.
    Bytes bytes(rowBytes * 24);
    macroblocks::Copy(planes.luma, {&bytes[0], rowBytes}, width, 16);
    macroblocks::Copy(planes.cb, {&bytes[rowBytes * 16], rowBytes / 2}, width / 2, 8);
    macroblocks::Copy(planes.cr, {&bytes[rowBytes * 20], rowBytes / 2}, width / 2, 8);
    PixMapExtension extension{sizeof extension, 0, 0, rowBytes};
    PixMap map = MapOf(bytes, 'syuv', static_cast<i16>(width), 16);
    // The field holds nothing but the flag, so the row bytes have to come from the extension.
    map.rowBytes = static_cast<i16>(PixMap::kIsPixelMap);
    map.extension = &extension;
    request_.source = map;
    ASSERT_EQ(Prepare(width, 16, 8), kSuccess);
    EXPECT_EQ(+request_.preferredFormat, FourCC{'syuv'});
    ASSERT_EQ(Compress(map), kSuccess);
    const reference::Planes decoded = NewDecoder().Decode(Coded()).planes;
    const macroblocks::ConstPicture part{
        {planes.luma, width, 16}, {planes.cb, width / 2, 8}, {planes.cr, width / 2, 8}};
    for (int p = 0; p < 3; ++p) EXPECT_GT(macroblocks::Psnr(decoded[p], CopyOf(part)[p]), 40);
  }
}

TEST_F(Svq3Compressor, KeepsTheQualityWithoutADataRateAndTellsTheKindOfEachFrame) {
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  Decoder decoder = NewDecoder();
  int n = 0;
  // Codes the next picture and gives its kind, 0 for a key frame and 0x80 for a predicted one,
  // with its quantiser. The decoder gets each frame in order, as a predicted one builds on what
  // came before.
  const auto next = [&] {
    EXPECT_EQ(Compress(Film(32, 32, n++)), kSuccess);
    EXPECT_EQ(+request_.bufferSize, +Description().dataSize);
    return std::pair(request_.similarity >> 16, decoder.Decode(Coded()).quantiser);
  };
  EXPECT_EQ(next(), std::pair(0, 4));
  EXPECT_EQ(next(), std::pair(0x80, 7));
  request_.spatialQuality = 1024;
  request_.callerFlags = FrameCompressRequest::kForceKeyFrame;
  EXPECT_EQ(next(), std::pair(0, 0));
  // Without the flag, a temporal quality of 0 still makes a key frame. Spatial quality 0 gives
  // quantiser 28, where 1024 gave 0.
  request_.callerFlags = request_.temporalQuality = request_.spatialQuality = 0;
  EXPECT_EQ(next(), std::pair(0, 28));

  // Coding frames writes into the settings, so this brings the defaults back before the data rate
  // is set.
  ASSERT_EQ(CallImageCodecSetSettings(codec_, NewHandle({}).Get()), kSuccess);
  DataRateParams limit{};
  limit.dataRate = 10;
  request_.dataRate = &limit;
  request_.temporalQuality = 512;
  while (n < 7) EXPECT_EQ(next().first, 0x80);
  // Frames 4 to 6 were still coded, but the rate leaves nothing for frame 7: it takes no bytes and
  // is reported as 0xFF.
  EXPECT_EQ(next().first, 0xFF);
  EXPECT_TRUE(Coded().empty());
}

TEST_F(Svq3Compressor, WritesNothingBehindTheCallersBuffer) {
  std::vector<i16> messages;
  request_.progress = {[](i16 message, Fixed, void* list) {
                         static_cast<std::vector<i16>*>(list)->push_back(message);
                         return kSuccess;
                       },
                       &messages};
  ASSERT_EQ(Prepare(32, 32), kSuccess);
  // 2 bytes are too few for this frame and 201 are enough. In both cases what lies behind the
  // given size must still be 0xAA.
  for (const auto& [size, status] : {std::pair{2, kBadParameter}, {201, kSuccess}}) {
    EXPECT_EQ(Compress(Film(32, 32, 0), 32, size), status);
    EXPECT_EQ(std::count(buffer_.begin() + size, buffer_.end(), 0xAA), std::ssize(buffer_) - size);
  }
  // The refused call sent the opening 0 alone, the other one 0 and the closing 2.
  EXPECT_EQ(messages, (std::vector<i16>{0, 0, 2}));
  // The failed attempt did not count as the first frame, so the next one is still a key frame that
  // a new decoder can read.
  EXPECT_TRUE(NewDecoder().Decode(Coded()).keyFrame);
}

TEST_F(Svq3Compressor, ItsSettingsShowWhatFramesChangedUntilAnyAreSet) {
  const std::map<int, u32> defaults{{0, 930},      {8, 1425}, {16, 1},       {24, 1},
                                    {28, 2},       {32, 1},   {36, 50},      {40, 1},
                                    {310, 0x40A0}, {316, 1},  {338, 0x4044}, {638, 255},
                                    {640, 1},      {650, 10}, {654, 50},     {656, 3}};
  EXPECT_EQ(SettingsWords(), defaults);
  ASSERT_EQ(Prepare(16, 16), kSuccess);
  request_.packetSize = 1000;
  request_.callerFlags = FrameCompressRequest::kFast;
  ASSERT_EQ(Compress(Film(16, 16, 0)), kSuccess);
  std::map<int, u32> changed = defaults;
  changed[4] = changed[304] = 1;
  // Packets of 1000 bytes were asked for, and the record then shows 12 less.
  changed[8] = 988;
  // These have become 0, and SettingsWords leaves zeros out.
  for (const int offset : {16, 24, 28}) changed.erase(offset);
  EXPECT_EQ(SettingsWords(), changed);

  const OwnedHandle larger = NewHandle(Bytes(1000));
  ASSERT_EQ(CallImageCodecGetSettings(codec_, larger.Get()), kSuccess);
  EXPECT_EQ(HostHandleSize(larger.Get()), 1000u);
  ASSERT_EQ(CallImageCodecSetSettings(codec_, larger.Get()), kSuccess);
  EXPECT_EQ(SettingsWords(), defaults);
  EXPECT_EQ(CallImageCodecSetSettings(codec_, NewHandle(Bytes(3)).Get()), kSuccess);
  EXPECT_EQ(CallImageCodecGetSettings(codec_, nullptr), kBadParameter);
}

TEST_F(Svq3Compressor, DescribesASequenceOnceWhateverMemoryThereWas) {
  FailEachAllocation([&] { return static_cast<Status>(Prepare(16, 16)); });
  // However often Prepare ran on this description, the old header was removed before a new one was
  // added.
  EXPECT_EQ(ExtensionsOf(description_.Get()).size(), 1u);
}

}  // namespace
}  // namespace svq3
