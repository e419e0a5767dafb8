/*
 * Turns the bands of a picture into a JPEG or Motion-JPEG frame. The first band fixes sampling,
 * restart interval and tables in a ScanFormat, then the road forks: a plain JPEG keeps its output
 * and coder in the context, so that later bands carry on the same scan, while a Motion-JPEG frame
 * is finished within the one call. Bands must come in order, since the first makes the coder and
 * the last releases it.
 */
#include "codecs/jpeg/frame_compressor.h"

#include <cstdlib>

#include "codecs/jpeg/size_estimate.h"
#include "support/numbers.h"

namespace jpeg {
namespace {

// The limits of 65535 matter because these sizes are later cast to 16 bits for the headers. A
// negative rowBytes is allowed, for pictures stored bottom up, hence the absolute value. With 2
// bytes a pixel, a width of 33 needs rows of 2 * 34 = 68 bytes; 66 are refused.
bool IsSound(const BandRequest& request) {
  const SourceRows& source = request.source;
  if (source.width < 1 || source.width > 65535 || source.rows < 1 || request.frameHeight < 1 ||
      request.frameHeight > 65535)
    return false;
  // The last pixel of an odd width needs the whole pair for its colour.
  if (BytesPerPixel(source.format) == 2 &&
      std::abs(source.rowBytes) < 2 * (source.width + source.width % 2))
    return false;
  if (request.gray)
    return source.format == SourceFormat::kGray || source.format == SourceFormat::kArgb;
  return source.format != SourceFormat::kGray;
}

// The first rule that applies wins, so a sampling set in the context has no effect on a gray frame
// but outranks the RTP rule below.
Sampling ChooseSampling(const JpegEncoderContext& context, const BandRequest& request) {
  if (request.gray) return Sampling::k444;
  if (context.sampling) return *context.sampling;
  if (request.quality < 768) return Sampling::k420;
  const bool source422 = BytesPerPixel(request.source.format) == 2;
  const bool forRtp = context.rtpMode != RtpMode::kOff;  // RFC 2435 has no type for 4:4:4
  return request.quality < 1024 || source422 || forRtp ? Sampling::k422 : Sampling::k444;
}

// How many MCUs lie between two restart markers, 0 for no markers. With a flush procedure so many
// that their data should fit into its buffer; nothing when not even one does.
std::optional<u16> ChooseRestartInterval(const JpegEncoderContext& context,
                                         const BandRequest& request, Sampling sampling) {
  if (context.stream == StreamFormat::kMotionJpegB) return 0;
  const int width = request.source.width;
  int interval = context.restartInterval;
  // One interval for each row of MCUs, rounded up: at 16 pixels an MCU, a width of 720 gives 45
  // and a width of 33 gives 3.
  if (context.rtpMode == RtpMode::kWithRestarts && interval == 0)
    interval = (width + McuWidth(sampling) - 1) / McuWidth(sampling);
  if (context.rtpMode == RtpMode::kWithoutRestarts) interval = 0;
  if (!request.flush.proc) return interval;

  int mcuSizeBits = 4;
  if (interval == 0) {
    if (request.gray || request.quality == 1024) mcuSizeBits = 3;
    interval = ((1 << mcuSizeBits) + width - 1) >> mcuSizeBits;
  }
  const auto fits = [&](int mcus) {
    const i64 size =
        EstimateMaxJpegSize(i64{mcus} << mcuSizeBits, 1 << mcuSizeBits, request.quality) >> 2;
    return size <= static_cast<i64>(request.destination.size());
  };
  while (!fits(interval)) {
    // Halves while even the half is too large, then goes down one by one to the largest count that
    // fits. If that is 8, 45 goes to 22, 11, 10, 9 and 8. From 1 either branch gives 0, which ends
    // the search.
    interval = fits(interval / 2) ? interval - 1 : interval / 2;
    if (interval < 1) return std::nullopt;
  }
  return interval;
}

Status ChooseFormat(const JpegEncoderContext& context, const BandRequest& request,
                    ScanFormat& format) {
  format.stream = context.stream;
  format.gray = request.gray;
  format.sampling = ChooseSampling(context, request);
  const auto interval = ChooseRestartInterval(context, request, format.sampling);
  if (!interval) return kBufferTooSmall;
  format.restartInterval = *interval;

  const u32 divisor = QualityToQuantDivisor(request.quality);
  format.quantisers =
      context.rtpMode == RtpMode::kOff ? BuildQuantTables(divisor) : BuildRtpQuantTables(divisor);
  // Custom tables come last, so that each replaces its own slot and the other keeps the table
  // built from the quality.
  for (int i = 0; i < 2; ++i)
    if (context.quantisers[i]) format.quantisers[i] = *context.quantisers[i];
  format.huffman = context.huffman;
  return kSuccess;
}

Status CompressField(const SourceRows& rows, const BandRequest& request, const ScanFormat& format,
                     FrameOutput& output, FieldIndex& index) {
  const ScanSize size{static_cast<u16>(rows.width), static_cast<u16>(rows.rows),
                      request.horizontalDpi, request.verticalDpi};
  Status status = WriteJpegHeaders(format, size, request.attachments, output, index);
  if (status != kSuccess) return status;
  ScanCoder coder(format);
  status = CompressJpegBand(rows, true, request.progress, coder, output);
  return status == kSuccess ? coder.End(output) : status;
}

// One field after the other, each padded to a multiple of 16 bytes. The sizes in a field's header
// are known last, so the flush procedure gets the frame when it is complete.
Status CompressFields(const JpegEncoderContext& context, const BandRequest& request,
                      const ScanFormat& format, u32& frameSize) {
  const SourceRows& frame = request.source;
  const DataFlusher& flush = request.flush;
  const i32 maxSize = LargestFrame(context, frame.width, frame.rows, request.gray, request.quality,
                                   request.attachments);
  if (flush.proc && static_cast<i64>(request.destination.size()) < maxSize) return kBufferTooSmall;

  // The output gets no flusher, since bytes already handed on could no longer receive the field
  // header that is written further down.
  FrameOutput output(request.destination, {});
  const int fieldCount = context.fieldCount == 2 && frame.rows > 1 ? 2 : 1;
  for (int field = 0; field < fieldCount; ++field) {
    SourceRows rows = frame;
    if (fieldCount == 2) {
      // Both fields walk the same pixels with a doubled stride, one of them starting a row lower.
      // Of 33 rows the field from row 0 gets (33 + 1) / 2 = 17, the other 33 / 2 = 16.
      const int firstRow = context.evenRowsFirst ? field : 1 - field;
      rows.pixels += firstRow * frame.rowBytes;
      rows.rowBytes *= 2;
      rows.rows = (frame.rows + 1 - firstRow) / 2;
    }
    const u32 start = output.Total();
    FieldIndex index;
    const Status status = CompressField(rows, request, format, output, index);
    if (status != kSuccess) return status;

    MotionJpegHeader& header = index.header;
    header.fieldSize = output.Total() - start;
    // The negated size modulo 16 is the gap to the next multiple: 1089 bytes need 15 more, which
    // makes 1104.
    output.Fill(-header.fieldSize & 15, format.HasMarkers() ? 0xFF : 0);
    if (output.Result() != kSuccess) return output.Result();
    header.paddedFieldSize = output.Total() - start;
    header.nextFieldOffset = field + 1 < fieldCount ? header.paddedFieldSize : 0;
    ByteWriter writer(request.destination.subspan(index.position));
    WriteMotionJpegHeader(header, writer);
  }

  frameSize = output.Total();
  return flush.HandOn(request.destination.first(frameSize)) == kSuccess ? kSuccess
                                                                        : kBufferTooSmall;
}

// Begins a 'jpeg' frame, which its bands continue.
Status BeginJpegFrame(JpegEncoderContext& context, const BandRequest& request,
                      const ScanFormat& format) {
  context.output = FrameOutput(request.destination, request.flush);
  context.coder = std::make_unique<ScanCoder>(format);
  const ScanSize size{static_cast<u16>(request.source.width), static_cast<u16>(request.frameHeight),
                      request.horizontalDpi, request.verticalDpi};
  FieldIndex unused;
  const Status status = WriteJpegHeaders(format, size, request.attachments, context.output, unused);
  if (status != kSuccess) return status;
  context.output.Flush();
  return context.output.Result();
}

}  // namespace

i32 LargestFrame(const JpegEncoderContext& context, int width, int height, bool gray, u32 quality,
                 const Attachments& attachments) {
  // The quality says nothing about own tables. The estimate for the highest allows 16 bits a
  // coefficient; own codes may spend their longest on each, and 11 bits of amplitude.
  const int longestOwnCode = LongestOwnCode(context.huffman);
  if (context.quantisers[0] || context.quantisers[1] || context.sampling == Sampling::k444 ||
      longestOwnCode > 0)
    quality = 1024;
  const i64 size = MaxCompressedSize(context.stream, width, height, gray, quality, attachments);
  // Scales by the worst case of bits a coefficient over the 16 already allowed: own codes of 16
  // bits give 27 / 16, so 1000 bytes become 1687. Own codes of up to 5 bits change nothing here.
  return Saturate<i32>(size * std::max(longestOwnCode + 11, 16) / 16);
}

Status JpegBandCompress(JpegEncoderContext& context, const BandRequest& request, u32& frameSize) {
  if (!IsSound(request)) return kBadParameter;
  Status status = kSuccess;
  if (request.firstBand) {
    // Dropped before the format is chosen, so that a band sent after that choice failed finds no
    // coder and can't continue an older frame.
    context.coder.reset();
    ScanFormat format;
    status = ChooseFormat(context, request, format);
    if (status != kSuccess) return status;
    if (context.stream != StreamFormat::kJpeg)
      return CompressFields(context, request, format, frameSize);
    // A failure here is not returned at once: a last band must still end the coder and report
    // frameSize.
    status = BeginJpegFrame(context, request, format);
  } else {
    context.output.GoOnIn(request.destination, request.flush);
  }
  if (!context.coder || context.coder->Format().gray != request.gray) return kBadParameter;

  const bool endsInsideMcu =
      !request.lastBand && request.source.rows % McuHeight(context.coder->Format().sampling) != 0;
  if (status == kSuccess && endsInsideMcu) status = kBadParameter;
  if (status == kSuccess)
    status = CompressJpegBand(request.source, request.lastBand, request.progress, *context.coder,
                              context.output);
  if (request.lastBand) {
    // Ended even after a failure, but the earlier status wins over the one from End.
    const Status ended = context.coder->End(context.output);
    if (status == kSuccess) status = ended;
    frameSize = context.output.Total();
    context.coder.reset();
  } else if (status == kSuccess) {
    // The next band may bring another buffer and flush procedure, so what this one holds has to go
    // out now.
    context.output.Flush();
    status = context.output.Result();
  }
  return status;
}

}  // namespace jpeg
