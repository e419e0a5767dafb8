/*
 * Checks the compressor from outside: synthetic pictures are compressed, then decoded again with
 * DecodeJpeg or searched for single segments whose bytes are compared with worked values. The
 * helpers build on one another: Source renders a picture function into pixels, WholeFrame wraps
 * them in a request that is first and last band at once, and Compress returns exactly the bytes of
 * the frame. Flushed plays the caller's flush procedure and can refuse a chosen call. Tests that
 * need bands, flushing or an error alter the request by hand and call JpegBandCompress themselves.
 */
#include "codecs/jpeg/frame_compressor.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "codecs/jpeg/decoder_testing.h"

namespace jpeg {
namespace {

using Bytes = std::vector<u8>;

struct Rgb {
  int red, green, blue;
};

// Smooth enough that what the chrominance loses stays small.
Rgb SmoothPicture(int x, int y) {
  // The sine keeps each component between 38 and 218, so nothing is clipped on the way to a byte.
  const auto wave = [](f64 phase) { return static_cast<int>(128 + 90 * std::sin(phase)); };
  return {wave(x * 0.11 + y * 0.05), wave(y * 0.13 + 1), wave((x + y) * 0.07 + 2)};
}

// Wrapping at 256 makes hard edges: in row 0 red climbs to 252 at x = 36 and drops to 3 at x = 37.
// That fills the blocks with high frequencies and makes the frames large.
Rgb BusyPicture(int x, int y) {
  return {(7 * x + 3 * y) & 255, (2 * x + 11 * y) & 255, (x * x + 5 * y) & 255};
}

// A picture in one of the source formats. The buffer ends with the last pixel pair, so that the
// sanitizers see any read past it.
struct Source {
  // Relies on rows being declared before pixels, as its rowBytes gives the size of the vector. The
  // pointer can only be set in the body, once the vector exists. An odd width is rounded up to a
  // whole pair: 35 ARGB pixels take rows of 36 * 4 = 144 bytes, and the extra column repeats the
  // last pixel.
  Source(SourceFormat format, int width, int height, Rgb (*picture)(int, int))
      : rows{format, nullptr, (width + width % 2) * BytesPerPixel(format), width, height},
        pixels(rows.rowBytes * height) {
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width + width % 2; ++x)
        Put(&pixels[y * rows.rowBytes], x, picture(std::min(x, width - 1), y));
    rows.pixels = pixels.data();
  }

  // Writes one pixel in the layout of rows.format. Luminance comes out as 0 to 255 and both colour
  // differences as signed values around 0; the video formats then squeeze them into their narrower
  // range.
  void Put(u8* row, int x, const Rgb& c) {
    const f64 y = 0.299 * c.red + 0.587 * c.green + 0.114 * c.blue;
    const f64 cb = (c.blue - y) / 1.772, cr = (c.red - y) / 1.402;
    // Maps to video range: luminance 0 to 255 becomes 16 to 235, and a colour difference of -127.5
    // to 127.5 becomes 16 to 240.
    const auto video = [](f64 value, int range, int zero) {
      return static_cast<u8>(std::lround(value * range / 255 + zero));
    };
    const u8 videoY = video(y, 219, 16), videoCb = video(cb, 224, 128),
             videoCr = video(cr, 224, 128);
    // In the formats with 2 bytes a pixel a pair shares its colour, the even pixel holding Cb and
    // the odd one Cr. Each value is taken from the pixel that stores it, not averaged over the
    // pair.
    const u8 chrominance = x % 2 == 0 ? videoCb : videoCr;
    const auto put = [&](std::initializer_list<int> bytes) {
      // The number of bytes given is also the size of a pixel, so each case below finds its place
      // in the row without a separate table.
      u8* to = row + x * static_cast<int>(bytes.size());
      for (const int byte : bytes) *to++ = static_cast<u8>(byte);
    };
    switch (rows.format) {
      case SourceFormat::kArgb:
        return put({0, c.red, c.green, c.blue});
      case SourceFormat::kGray:
        // Gray runs the other way round here: 0 is white and 255 is black.
        return put({255 - static_cast<int>(std::lround(y))});
      case SourceFormat::kYuvs:
        return put({videoY, chrominance});
      case SourceFormat::k2vuy:
        return put({chrominance, videoY});
      case SourceFormat::kYuvu:
        // Full-range luminance with signed colour: the cast to a byte in put turns -5 into 251,
        // its two's complement form.
        return put(
            {static_cast<int>(std::lround(y)), static_cast<int>(std::lround(x % 2 ? cr : cb))});
      case SourceFormat::kV408:
        return put({videoCb, videoY, videoCr, 255});
      case SourceFormat::kR408:
        // Here luminance starts at 0 instead of 16, so black is 0 and white 219, while the colour
        // bytes stay as in the other video formats.
        return put({255, videoY - 16, videoCb, videoCr});
    }
  }

  // Its pixels pointer leads into the vector below, so a copy of a Source would still read the
  // buffer of the first one.
  SourceRows rows;
  Bytes pixels;
};

// The braces zero what isn't set here, which leaves the request without flush procedure, progress
// and attachments. Tests start from this and change just the fields they are about.
BandRequest WholeFrame(const SourceRows& rows, std::span<u8> destination) {
  BandRequest request{};
  request.source = rows;
  request.firstBand = request.lastBand = true;
  request.frameHeight = rows.rows;
  request.gray = rows.format == SourceFormat::kGray;
  request.quality = 512;
  request.horizontalDpi = request.verticalDpi = 72;
  request.destination = destination;
  return request;
}

Bytes Compress(JpegEncoderContext& context, const SourceRows& rows, u32 quality = 512) {
  // Generous on purpose, so that a lack of room can't be what makes a test fail. The frame is cut
  // to its true size afterwards.
  Bytes frame(100000 + 8 * rows.width * rows.rows);
  BandRequest request = WholeFrame(rows, frame);
  request.quality = quality;
  u32 size = 0;
  EXPECT_EQ(JpegBandCompress(context, request, size), kSuccess);
  frame.resize(size);
  return frame;
}

// The mean difference of a sample; every second row alone when first and step say so.
f64 ErrorOf(const DecodedJpeg& decoded, Rgb (*picture)(int, int), bool gray = false,
            int firstRow = 0, int step = 1) {
  f64 sum = 0;
  for (int y = 0; y < decoded.height; ++y)
    for (int x = 0; x < decoded.width; ++x) {
      // Row y of a decoded field is row firstRow + y * step of the picture: with 1 and 2, row 3 of
      // the field is compared with row 7.
      Rgb c = picture(x, firstRow + y * step);
      // A gray frame decodes to three equal components, so the expected colour is reduced to its
      // luminance first; adding 0.5 rounds it.
      if (gray)
        c.red = c.green = c.blue =
            static_cast<int>(0.299 * c.red + 0.587 * c.green + 0.114 * c.blue + 0.5);
      const u8* pixel = &decoded.rgb[3 * (y * decoded.width + x)];
      sum +=
          std::abs(pixel[0] - c.red) + std::abs(pixel[1] - c.green) + std::abs(pixel[2] - c.blue);
    }
  return sum / (3.0 * decoded.width * decoded.height);
}

// Collects what a flush procedure gets.
struct Flushed {
  Bytes bytes;
  std::size_t largest = 0;
  int callsLeft = 1 << 30;  // the one after that is refused

  // The flusher keeps a pointer to this object, which therefore has to stay in place as long as a
  // request may use it.
  DataFlusher Record() {
    return {[](void* data, i32 count, void* reference) -> Status {
              auto& flushed = *static_cast<Flushed*>(reference);
              // Counts down past the refusal. With callsLeft at 1 the first call is taken and the
              // second refused, which leaves -1; one more call would bring it to -2, and so a test
              // can tell that the compressor went on after a refusal.
              if (flushed.callsLeft-- == 0) return -1234;
              const u8* from = static_cast<const u8*>(data);
              flushed.bytes.insert(flushed.bytes.end(), from, from + count);
              flushed.largest = std::max<std::size_t>(flushed.largest, count);
              return 0;
            },
            this};
  }
};

// The segment with this marker and what follows; empty when there is none.
std::span<const u8> FindSegment(std::span<const u8> stream, u8 marker) {
  // Starts behind the two bytes of the start marker and hops from segment to segment: 2 bytes of
  // marker plus the length, which counts itself. In the result, bytes 0 and 1 are the marker, 2
  // and 3 the length, and the content begins at 4, which is what the indices in the tests below
  // count from.
  for (std::size_t at = 2; at + 4 <= stream.size() && stream[at] == 0xFF;
       at += 2 + LoadBig<u16>(&stream[at + 2]))
    if (stream[at + 1] == marker) return stream.subspan(at);
  return {};
}

// The size and checksum pin the exact output, so any change to tables, rounding or headers shows
// up here. The second half cuts a taller picture into bands and expects the same bytes as in one
// piece.
TEST(JpegBandCompress, GivesTheKnownBytesHoweverTheFrameIsCut) {
  const Source source(SourceFormat::kArgb, 35, 21, BusyPicture);
  JpegEncoderContext context;
  const Bytes whole = Compress(context, source.rows);
  EXPECT_EQ(whole.size(), 1089u);
  EXPECT_EQ(crc32(0, whole.data(), static_cast<uInt>(whole.size())), 0xCC847FEFu);

  const Source tall(SourceFormat::kArgb, 35, 75, BusyPicture);
  // Markers every 2 MCUs make the bands prove that the coder's count and its predictions carry
  // over from one call to the next: a row has 3 MCUs, so intervals straddle the rows.
  context.restartInterval = 2;
  const Bytes expected = Compress(context, tall.rows);
  // At quality 512 an MCU is 16 rows high, so each of these heights ends between MCUs. The last
  // band may be of any height: with 16 it has 75 - 64 = 11 rows.
  for (const int bandHeight : {16, 32, 48}) {
    Bytes frame(expected.size());
    u32 size = 0;
    for (int y = 0; y < 75; y += bandHeight) {
      // Without a flush procedure each band gets the same destination, and the output goes on
      // where the previous band stopped.
      BandRequest request = WholeFrame(tall.rows, frame);
      request.source.pixels += y * tall.rows.rowBytes;
      request.source.rows = std::min(bandHeight, 75 - y);
      request.firstBand = y == 0;
      request.lastBand = y + bandHeight >= 75;
      ASSERT_EQ(JpegBandCompress(context, request, size), kSuccess);
    }
    EXPECT_EQ(size, expected.size());
    EXPECT_EQ(frame, expected) << "bands of " << bandHeight;
  }
}

TEST(JpegBandCompress, EverySourceDecodesCloserTheHigherTheQuality) {
  for (const SourceFormat format :
       {SourceFormat::kArgb, SourceFormat::kGray, SourceFormat::kYuvs, SourceFormat::kYuvu,
        SourceFormat::k2vuy, SourceFormat::kV408, SourceFormat::kR408})
    for (const auto sampling : {std::optional<Sampling>(), std::optional(Sampling::k444),
                                std::optional(Sampling::k422), std::optional(Sampling::k420)})
      for (const auto& [width, height] : {std::pair(1, 1), {8, 16}, {35, 21}, {64, 48}}) {
        SCOPED_TRACE(testing::Message()
                     << "format " << int(format) << ", sampling "
                     << int(sampling.value_or(Sampling{})) << ", " << width << " x " << height);
        const Source source(format, width, height, SmoothPicture);
        JpegEncoderContext context;
        context.sampling = sampling;
        // Starts far above any expected error, so that the first quality passes the comparison and
        // sets the mark for the next.
        f64 last = 100;
        for (const u32 quality : {0, 512, 1023, 1024}) {
          const DecodedJpeg decoded = DecodeJpeg(Compress(context, source.rows, quality));
          ASSERT_EQ(decoded.complaint, "");
          ASSERT_EQ(decoded.width, width);
          ASSERT_EQ(decoded.height, height);
          const f64 error = ErrorOf(decoded, SmoothPicture, format == SourceFormat::kGray);
          // A little slack is left, since rounding may make a finer quantiser slightly worse on
          // such a small picture. The firm limit follows after the highest quality.
          EXPECT_LE(error, last + 0.3) << "quality " << quality;
          last = error;
        }
        EXPECT_LT(last, 3);
      }
}

TEST(JpegBandCompress, QualityChoosesTheSampling) {
  struct Case {
    SourceFormat format;
    u32 quality;
    u8 sampling;
    RtpMode rtpMode = RtpMode::kOff;
  };
  // 767 and 768 stand on both sides of the first threshold. At 1024 full colour is kept unless the
  // source has 2 bytes a pixel or an RTP mode is on; gray has one component and gives 0x11 at any
  // quality.
  for (const Case& c : {Case{SourceFormat::kArgb, 767, 0x22}, Case{SourceFormat::kArgb, 768, 0x21},
                        Case{SourceFormat::kArgb, 1024, 0x11},
                        Case{SourceFormat::kYuvs, 1024, 0x21}, Case{SourceFormat::kGray, 512, 0x11},
                        Case{SourceFormat::kArgb, 1024, 0x21, RtpMode::kWithRestarts},
                        Case{SourceFormat::kArgb, 1024, 0x21, RtpMode::kWithoutRestarts}}) {
    const Source source(c.format, 16, 16, SmoothPicture);
    JpegEncoderContext context;
    context.rtpMode = c.rtpMode;
    const Bytes frame = Compress(context, source.rows, c.quality);
    const auto header = FindSegment(frame, 0xC0);
    ASSERT_FALSE(header.empty());
    // Byte 11 of the frame header holds the sampling of the first component, horizontal factor in
    // the high half and vertical in the low: 0x22 is 4:2:0, 0x21 is 4:2:2 and 0x11 is no
    // reduction.
    EXPECT_EQ(header[11], c.sampling) << "quality " << c.quality;
  }
}

TEST(JpegBandCompress, TellsTheResolution) {
  const Source source(SourceFormat::kArgb, 16, 16, SmoothPicture);
  Bytes frame(10000);
  BandRequest request = WholeFrame(source.rows, frame);
  request.verticalDpi = 300;
  JpegEncoderContext context;
  u32 size = 0;
  ASSERT_EQ(JpegBandCompress(context, request, size), kSuccess);
  // In the JFIF segment the horizontal density stands at byte 12 and the vertical one at 14, so
  // one 32-bit read gets both, the horizontal one in the upper half. Different values show that
  // they aren't swapped.
  EXPECT_EQ(LoadBig<u32>(&FindSegment(frame, 0xE0)[12]), 72u << 16 | 300);
}

TEST(JpegBandCompress, NeedsExactlyTheBytesOfTheFrame) {
  const Source source(SourceFormat::kArgb, 35, 21, BusyPicture);
  for (const StreamFormat stream :
       {StreamFormat::kJpeg, StreamFormat::kMotionJpegA, StreamFormat::kMotionJpegB}) {
    JpegEncoderContext context;
    context.stream = stream;
    context.restartInterval = 2;
    const Bytes expected = Compress(context, source.rows);
    // Tries each capacity up to the exact size: one byte less must fail and the exact size must
    // do. The same context serves throughout, so a failed frame must also leave nothing behind
    // that changes the next one.
    for (std::size_t capacity = 0; capacity <= expected.size(); ++capacity) {
      Bytes frame(capacity);
      u32 size = 0;
      const Status status = JpegBandCompress(context, WholeFrame(source.rows, frame), size);
      ASSERT_EQ(status, capacity < expected.size() ? kBufferTooSmall : kSuccess) << capacity;
      if (status == kSuccess) {
        EXPECT_EQ(frame, expected);
      }
    }
  }
}

// A flush buffer may lower the restart interval, which adds markers and so changes the bytes. The
// coefficients stay the same, hence the comparison of pixels. The attachments are larger than the
// smaller buffers and have to go out in pieces.
TEST(JpegBandCompress, AnyFlushBufferGivesTheSamePixels) {
  const Source source(SourceFormat::kArgb, 720, 40, BusyPicture);
  const Bytes exif(5000, 0x45), profile(64001, 0x49);
  JpegEncoderContext context;
  const Bytes expected = DecodeJpeg(Compress(context, source.rows)).rgb;
  for (const int capacity : {725, 1000, 4096, 100000}) {
    Flushed flushed;
    Bytes buffer(capacity);
    BandRequest request = WholeFrame(source.rows, buffer);
    request.flush = flushed.Record();
    request.attachments = {exif, profile};
    u32 size = 0;
    ASSERT_EQ(JpegBandCompress(context, request, size), kSuccess) << capacity;
    EXPECT_EQ(size, flushed.bytes.size());
    const DecodedJpeg decoded = DecodeJpeg(flushed.bytes);
    EXPECT_EQ(decoded.complaint, "");
    EXPECT_EQ(decoded.rgb, expected) << capacity;
    // 45 MCUs are a row; 8 of them, by the estimate, fit into 4096 bytes.
    if (capacity == 4096) {
      EXPECT_EQ(FindSegment(flushed.bytes, 0xDD)[5], 8);
    }
  }

  // The estimate for one MCU is 725 bytes at this quality, the smallest capacity above. With 724
  // the search for an interval comes down to 0 and the frame is refused.
  Bytes buffer(724);
  Flushed flushed;
  BandRequest request = WholeFrame(source.rows, buffer);
  request.flush = flushed.Record();
  u32 size = 0;
  EXPECT_EQ(JpegBandCompress(context, request, size), kBufferTooSmall) << "not one MCU fits";
}

// Each band has its own buffer, gone when the loop turns, and its own receiver. Joined in order,
// what the receivers got must be the whole stream. Pixels are compared because flushing brings in
// a restart interval of 3 MCUs, which the frame without flushing doesn't have.
TEST(JpegBandCompress, EachBandGoesToTheFlushProcedureThatItBrings) {
  const Source source(SourceFormat::kArgb, 35, 40, BusyPicture);
  JpegEncoderContext context;
  const Bytes expected = Compress(context, source.rows);
  Bytes stream;
  u32 size = 0;
  Flushed receivers[3];
  for (int y = 0; y < 40; y += 16) {
    Flushed& flushed = receivers[y / 16];
    Bytes buffer(4096);
    BandRequest request = WholeFrame(source.rows, buffer);
    request.source.pixels += y * source.rows.rowBytes;
    request.source.rows = std::min(16, 40 - y);
    request.firstBand = y == 0;
    request.lastBand = y == 32;
    request.flush = flushed.Record();
    ASSERT_EQ(JpegBandCompress(context, request, size), kSuccess);
    stream.insert(stream.end(), flushed.bytes.begin(), flushed.bytes.end());
    // From here on this receiver refuses, so a later band that still used it would fail.
    flushed.callsLeft = 0;  // its band is done
  }
  EXPECT_EQ(size, stream.size());
  EXPECT_EQ(DecodeJpeg(stream).rgb, DecodeJpeg(expected).rgb);
}

TEST(JpegBandCompress, TakesPicturesThatLieBottomUp) {
  for (const SourceFormat format : {SourceFormat::kArgb, SourceFormat::kYuvs}) {
    const Source source(format, 35, 21, BusyPicture);
    SourceRows turned = source.rows;
    Bytes pixels;
    for (int y = 20; y >= 0; --y) {
      const u8* row = source.rows.pixels + y * source.rows.rowBytes;
      pixels.insert(pixels.end(), row, row + source.rows.rowBytes);
    }
    // The rows were stored last first, so row 0 of the picture is the last one in the buffer; from
    // there the negative stride leads back through it.
    turned.pixels = pixels.data() + 20 * source.rows.rowBytes;
    turned.rowBytes = -source.rows.rowBytes;
    JpegEncoderContext context;
    EXPECT_EQ(Compress(context, turned), Compress(context, source.rows));
  }
}

TEST(JpegBandCompress, ARefusedFlushEndsTheBand) {
  const Source source(SourceFormat::kArgb, 64, 64, BusyPicture);
  JpegEncoderContext context;
  // Refusing the very first call is reported as a buffer that is too small, while a refusal after
  // one accepted call passes the procedure's own status through.
  for (const auto& [calls, expected] : {std::pair<int, Status>(0, kBufferTooSmall), {1, -1234}}) {
    Flushed flushed;
    flushed.callsLeft = calls;
    Bytes buffer(4096);
    BandRequest request = WholeFrame(source.rows, buffer);
    request.flush = flushed.Record();
    u32 size = 0;
    EXPECT_EQ(JpegBandCompress(context, request, size), expected);
    EXPECT_LT(flushed.callsLeft, 0);
    EXPECT_GE(flushed.callsLeft, -1) << "called again after it refused";
  }
}

TEST(JpegBandCompress, AttachmentsStandInSegmentsOfTheirOwn) {
  const Source source(SourceFormat::kArgb, 16, 16, SmoothPicture);
  // 65522 bytes is the most that Exif data may have here; one more is refused at the end of the
  // test. The profile is one byte longer than two pieces of 32000, which forces a third.
  Bytes exif(65522, 0x45), profile(64001, 0x49), frame(200000);
  JpegEncoderContext context;
  BandRequest request = WholeFrame(source.rows, frame);
  request.attachments = {exif, profile};
  u32 size = 0;
  ASSERT_EQ(JpegBandCompress(context, request, size), kSuccess);
  EXPECT_EQ(DecodeJpeg(std::span(frame).first(size)).complaint, "");
  // The length 0xFFFA is 65522 + 6 for the identifier + 2 for the length itself. The literal is
  // split because an E right after \xFA would be read as another digit of the escape.
  EXPECT_EQ(0, std::memcmp(&frame[2],
                           "\xFF\xE1\xFF\xFA"
                           "Exif\0\0"
                           "EEE",
                           13));
  auto piece = FindSegment(frame, 0xE2);
  for (const auto& [number, length] : {std::pair(1, 32000), {2, 32000}, {3, 1}}) {
    ASSERT_FALSE(piece.empty());
    // Besides its data a piece has 2 bytes of length, 12 of identifier with its final zero, and 2
    // for its number and the count, which makes 16; the marker makes 18 for the step to the next.
    EXPECT_EQ(LoadBig<u16>(&piece[2]), length + 16);
    EXPECT_EQ(0, std::memcmp(&piece[4], "ICC_PROFILE", 12));
    EXPECT_EQ(piece[16], number);
    EXPECT_EQ(piece[17], 3);
    piece = piece.subspan(length + 18);
  }
  // Directly behind the last piece comes the scan header, so the profile is the last thing before
  // it.
  EXPECT_EQ(piece[1], 0xDA);

  exif.push_back(0);
  request.attachments = {exif, {}};
  EXPECT_EQ(JpegBandCompress(context, request, size), kBadParameter);
}

// 80 pixels are 5 MCUs of 16, so an interval of 2 gives groups of 2, 2 and 1. That needs two
// restart markers and none after the last group, where the end marker 0xD9 follows.
TEST(JpegBandCompress, RestartMarkersStandBetweenIntervalsOnly) {
  const Source source(SourceFormat::kArgb, 80, 16, BusyPicture);
  JpegEncoderContext context;
  context.restartInterval = 2;
  const Bytes frame = Compress(context, source.rows);
  std::vector<int> markers;
  const auto data = FindSegment(frame, 0xDA);
  // The scan header of three components takes 14 bytes, then the coded data begins. There 0xFF
  // followed by 0 is an escaped data byte and not a marker.
  for (std::size_t i = 14; i + 1 < data.size(); ++i)
    if (data[i] == 0xFF && data[i + 1] != 0) markers.push_back(data[i + 1]);
  EXPECT_EQ(markers, (std::vector<int>{0xD0, 0xD1, 0xD9}));
  EXPECT_EQ(DecodeJpeg(frame).complaint, "");

  // An interval that a mode chose must not outlive the frame it was chosen for.
  context.restartInterval = 0;
  context.rtpMode = RtpMode::kWithRestarts;
  for (const int width : {720, 33}) {
    const Source wide(SourceFormat::kYuvs, width, 32, SmoothPicture);
    EXPECT_EQ(FindSegment(Compress(context, wide.rows), 0xDD)[5], (width + 15) / 16);
  }
  // This mode must override even an interval set by the caller, so the segment that defines one
  // has to be missing.
  context.restartInterval = 2;
  context.rtpMode = RtpMode::kWithoutRestarts;
  const Bytes withoutRestarts = Compress(context, source.rows);
  EXPECT_TRUE(FindSegment(withoutRestarts, 0xDD).empty());
  EXPECT_EQ(FindSegment(withoutRestarts, 0xDB)[5], 6) << "the steps that RTP receivers expect";
}

// What a field's header says, checked against the field.
MotionJpegHeader CheckField(std::span<const u8> field, bool hasMarkers) {
  ByteReader reader(field);
  // With markers, other segments stand before the Motion-JPEG header and are skipped; without them
  // the field begins with it.
  reader.Skip(hasMarkers ? 2 + 18 + 16 + 4 : 0);
  const auto header = ReadMotionJpegHeader(reader);
  EXPECT_TRUE(header);
  if (!header) return {};
  EXPECT_EQ(header->paddedFieldSize % 16, 0u);
  EXPECT_LT(header->paddedFieldSize - header->fieldSize, 16u);
  for (u32 i = header->fieldSize; i < header->paddedFieldSize; ++i)
    EXPECT_EQ(field[i], hasMarkers ? 0xFF : 0);
  // Format B has no marker codes to look at, so there both sides of the comparisons below become 0
  // and only format A is checked.
  const auto codeAt = [&](u32 offset) { return hasMarkers ? LoadBig<u16>(&field[offset]) : 0; };
  EXPECT_EQ(codeAt(header->quantTableOffset), hasMarkers ? 0xFFDB : 0);
  EXPECT_EQ(codeAt(header->huffmanTableOffset), hasMarkers ? 0xFFC4 : 0);
  EXPECT_EQ(codeAt(header->frameHeaderOffset), hasMarkers ? 0xFFC0 : 0);
  EXPECT_EQ(codeAt(header->scanHeaderOffset), hasMarkers ? 0xFFDA : 0);
  return *header;
}

TEST(JpegBandCompress, MotionJpegHasOneStreamAField) {
  const Source source(SourceFormat::k2vuy, 48, 33, SmoothPicture);
  for (const bool evenRowsFirst : {true, false})
    for (const u8 fieldCount : {1, 2}) {
      JpegEncoderContext context;
      context.fieldCount = fieldCount;
      context.evenRowsFirst = evenRowsFirst;
      context.sampling = Sampling::k422;
      context.stream = StreamFormat::kMotionJpegB;
      const Bytes formatB = Compress(context, source.rows);
      context.stream = StreamFormat::kMotionJpegA;
      const Bytes formatA = Compress(context, source.rows);

      std::span<const u8> a(formatA), b(formatB);
      for (int field = 0; field < fieldCount; ++field) {
        const MotionJpegHeader headerA = CheckField(a, true), headerB = CheckField(b, false);
        // The second field starts at the row the first one left out: with evenRowsFirst the fields
        // start at 0 and 1, otherwise at 1 and 0. A single field has every row, from 0.
        const int firstRow = fieldCount == 2 && evenRowsFirst != (field == 0) ? 1 : 0;
        const DecodedJpeg decoded = DecodeJpeg(a.first(headerA.fieldSize));
        EXPECT_EQ(decoded.complaint, "");
        // Two fields of 33 rows have (33 + 1 - 0) / 2 = 17 and (33 + 1 - 1) / 2 = 16 rows; a
        // single one has 33.
        EXPECT_EQ(decoded.height, (33 + fieldCount - 1 - firstRow) / fieldCount);
        EXPECT_LT(ErrorOf(decoded, SmoothPicture, false, firstRow, fieldCount), 3);

        // Both formats have the same segments and data but for markers and escapes.
        EXPECT_EQ(headerB.quantTableOffset, 48u);
        EXPECT_EQ(headerB.dataOffset % 16, 0u);
        // The offset in format A leads to the marker, hence the 2. The 17 bytes are the frame
        // header for three components: 8 + 3 * 3.
        EXPECT_TRUE(std::ranges::equal(a.subspan(headerA.frameHeaderOffset + 2, 17),
                                       b.subspan(headerB.frameHeaderOffset, 17)));
        Bytes data;
        // Undoes the escapes, dropping the byte after each 0xFF, and stops before the 2 bytes of
        // the end marker. This works because no restart interval is set, so the data has no other
        // markers.
        for (u32 i = headerA.dataOffset; i < headerA.fieldSize - 2; ++i) {
          data.push_back(a[i]);
          if (a[i] == 0xFF) ++i;
        }
        EXPECT_TRUE(std::ranges::equal(
            data, b.subspan(headerB.dataOffset, headerB.fieldSize - headerB.dataOffset)));

        const bool last = field + 1 == fieldCount;
        EXPECT_EQ(headerA.nextFieldOffset, last ? 0 : headerA.paddedFieldSize);
        EXPECT_EQ(headerB.nextFieldOffset, last ? 0 : headerB.paddedFieldSize);
        // The padded size must lead exactly to the next field, and after the last one nothing may
        // be left over.
        a = a.subspan(headerA.paddedFieldSize);
        b = b.subspan(headerB.paddedFieldSize);
      }
      EXPECT_TRUE(a.empty() && b.empty());
    }
}

// The context asks for two fields by default, but the second would have no rows, so a single one
// must come out, with no offset to a next field.
TEST(JpegBandCompress, ASingleRowMakesOneField) {
  const Source source(SourceFormat::kArgb, 20, 1, SmoothPicture);
  JpegEncoderContext context;
  context.stream = StreamFormat::kMotionJpegA;
  const Bytes frame = Compress(context, source.rows);
  EXPECT_EQ(CheckField(frame, true).nextFieldOffset, 0u);
  EXPECT_EQ(DecodeJpeg(frame).height, 1);
}

TEST(JpegBandCompress, MotionJpegReachesTheFlushProcedureComplete) {
  const Source source(SourceFormat::kArgb, 48, 32, SmoothPicture);
  JpegEncoderContext context;
  context.stream = StreamFormat::kMotionJpegB;
  const Bytes expected = Compress(context, source.rows);
  Flushed flushed;
  Bytes buffer(100000);
  BandRequest request = WholeFrame(source.rows, buffer);
  request.flush = flushed.Record();
  u32 size = 0;
  ASSERT_EQ(JpegBandCompress(context, request, size), kSuccess);
  EXPECT_EQ(flushed.bytes, expected);
  // With a flush procedure the buffer is measured against LargestFrame before anything is
  // compressed, not against the size that the frame turns out to have.
  request.destination = std::span(buffer).first(4096);
  EXPECT_EQ(JpegBandCompress(context, request, size), kBufferTooSmall);
}

TEST(JpegBandCompress, TakesCustomTables) {
  const Source source(SourceFormat::kArgb, 64, 48, BusyPicture);
  JpegEncoderContext context;
  context.quantisers[0].emplace().fill(3);
  // A table that belongs to the other component shows that the frame carries the codes it was made
  // with, as the decoder could not read the data with the standard ones.
  context.huffman[kLuminanceAc] = BuildHuffmanCodes(kChrominanceAcHuffman);
  const Bytes frame = Compress(context, source.rows);
  EXPECT_EQ(FindSegment(frame, 0xDB)[5], 3);
  EXPECT_EQ(DecodeJpeg(frame).complaint, "");

  // Its one code, of 2 bits, stands for the symbol 0x00. Other coefficients have no code, and the
  // band has to be refused instead of writing a broken scan.
  context.huffman[kLuminanceAc] = BuildHuffmanCodes({{0, 1}, {0x00}});  // only ends blocks
  Bytes buffer(100000);
  u32 size = 0;
  EXPECT_EQ(JpegBandCompress(context, WholeFrame(source.rows, buffer), size), kBadParameter);
}

// Codes of 16 bits that begin with eight ones, so that about every second byte needs an escape.
std::shared_ptr<const HuffmanCodes> LongestCodes(const HuffmanTable& standard) {
  HuffmanTable table;
  // One code of each length from 1 to 8 uses up the beginnings 0, 10, 110 and so on to 11111110.
  // What remains starts with eight ones, so the codes of 16 bits run from 0xFF00 upwards.
  std::fill_n(table.counts.begin(), 8, 1);
  std::fill_n(table.values.begin(), 8, standard.values[0]);  // replaced by the last one below
  const int count = standard.ValueCount();
  table.counts[15] = static_cast<u8>(count);
  std::copy_n(standard.values.begin(), count, table.values.begin() + 8);
  return BuildHuffmanCodes(table);
}

TEST(JpegBandCompress, HasRoomForTheLongestCodes) {
  Source source(SourceFormat::kArgb, 64, 64, BusyPicture);
  // Each byte becomes 0 or 255 by the top bit of a generator with a fixed start, so the noise is
  // as hard as can be and yet the same on each run. The unsigned product simply wraps.
  for (u32 random = 1; u8 & byte : source.pixels)
    byte = (random = random * 1664525 + 1013904223) >> 31 ? 255 : 0;
  JpegEncoderContext context;
  context.sampling = Sampling::k420;
  // Codes change how coefficients are written, not their values, so the frame with standard codes
  // gives the pixels that the long ones must reproduce.
  const Bytes expected = DecodeJpeg(Compress(context, source.rows, 1024)).rgb;
  context.huffman = {LongestCodes(kLuminanceDcHuffman), LongestCodes(kChrominanceDcHuffman),
                     LongestCodes(kLuminanceAcHuffman), LongestCodes(kChrominanceAcHuffman)};
  const Bytes frame = Compress(context, source.rows, 1024);
  // At 4:2:0 the 64 x 64 pixels are 16 MCUs of six blocks each. The check makes sure that the
  // input really is the hard case.
  EXPECT_GT(frame.size(), 16 * 1100u) << "an MCU takes more than 1100 bytes";
  const DecodedJpeg decoded = DecodeJpeg(frame);
  EXPECT_EQ(decoded.complaint, "");
  EXPECT_EQ(decoded.rgb, expected);
}

TEST(JpegBandCompress, ProgressIsToldAndMayStopTheBand) {
  struct Follower {
    std::vector<std::pair<int, Fixed>> calls;
    std::size_t refused;
  };
  const Source source(SourceFormat::kArgb, 16, 40, SmoothPicture);
  const std::vector<std::pair<int, Fixed>> all{{0, 0}, {1, 1}, {1, 0}, {1, 26214}, {2, 0}};
  // Lets the procedure refuse call 0, then call 1 and so on; with refused equal to the number of
  // calls it never does. Refusing the closing call counts as a stop as well.
  for (std::size_t refused = 0; refused <= all.size(); ++refused) {
    Follower progress{{}, refused};
    Bytes buffer(100000);
    BandRequest request = WholeFrame(source.rows, buffer);
    request.progress = {[](i16 message, Fixed done, void* reference) -> Status {
                          auto& progress = *static_cast<Follower*>(reference);
                          progress.calls.emplace_back(message, done);
                          return progress.calls.size() == progress.refused + 1;
                        },
                        &progress};
    JpegEncoderContext context;
    u32 size = 0;
    EXPECT_EQ(JpegBandCompress(context, request, size),
              refused < all.size() ? kStoppedByProgress : kSuccess);
    // Message 2 has to come last even when the opening call was refused, so that a caller can rely
    // on it to put its display away.
    EXPECT_EQ(progress.calls.back().first, 2) << "always closed";
    if (refused >= all.size()) {
      EXPECT_EQ(progress.calls, all);
    }
  }
}

TEST(JpegBandCompress, RefusesWhatItCantRead) {
  const Source source(SourceFormat::kArgb, 32, 32, SmoothPicture);
  Bytes buffer(100000);
  const BandRequest sound = WholeFrame(source.rows, buffer);
  // Takes a new context each time, so that no frame begun by an earlier case can affect the next.
  const auto refuses = [](const BandRequest& request) {
    JpegEncoderContext context;
    u32 size = 0;
    return JpegBandCompress(context, request, size) == kBadParameter;
  };
  BandRequest request = sound;
  request.source.format = SourceFormat::kGray;
  EXPECT_TRUE(refuses(request)) << "8-bit source, colour picture";
  request = sound;
  request.source.rows = 0;
  EXPECT_TRUE(refuses(request));
  request = sound;
  // 33 pixels of 2 bytes fill 66 bytes, but the last one needs its partner's colour too, which
  // takes 68.
  request.source.format = SourceFormat::kYuvs;
  request.source.width = 33;
  request.source.rowBytes = 66;
  EXPECT_TRUE(refuses(request)) << "half a pixel pair";
  request = sound;
  request.firstBand = false;
  EXPECT_TRUE(refuses(request)) << "no frame begun";
  request = sound;
  // At quality 512 an MCU is 16 rows high; 8 rows would be fine only in a last band.
  request.source.rows = 8;
  request.lastBand = false;
  EXPECT_TRUE(refuses(request)) << "a band that ends inside an MCU";
}

}  // namespace
}  // namespace jpeg
