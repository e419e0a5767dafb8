/*
 * Codes a band of source pixels as JPEG, one MCU at a time from left to right and top to bottom.
 * Each MCU is converted to samples, coded into the output and followed by a restart marker, except
 * for the last of the picture. Progress is opened before the first MCU and closed after the last,
 * and the first failure ends the work.
 */
#include "codecs/jpeg/band_coder.h"

#include <algorithm>

#include "codecs/jpeg/edge_block.h"

namespace jpeg {
namespace {

Status CompressRows(const SourceRows& source, bool lastBand, const Progress& progress,
                    ScanCoder& coder, FrameOutput& output) {
  const Sampling sampling = coder.Format().sampling;
  const int mcuWidth = McuWidth(sampling), mcuHeight = McuHeight(sampling);
  const InputRoutine read = PickJpegInputRoutine(source.format, sampling, coder.Format().gray);
  McuSamples samples{};
  EdgeBlock edge;

  for (int y = 0; y < source.rows; y += mcuHeight) {
    const int rows = std::min(mcuHeight, source.rows - y);
    for (int x = 0; x < source.width; x += mcuWidth) {
      const int columns = std::min(mcuWidth, source.width - x);
      const u8* pixels = source.pixels + y * source.rowBytes + x * BytesPerPixel(source.format);
      if (columns == mcuWidth && rows == mcuHeight) {
        read(pixels, source.rowBytes, samples);
      } else {
        // The input routine reads a whole MCU, which here would run past the source, so it gets a
        // filled block with a row length of its own.
        FillEdgeBlock(source.format, pixels, source.rowBytes, columns, rows, edge);
        read(edge.rows[0], EdgeBlock::kRowBytes, samples);
      }

      Status status = coder.EncodeJpegMcu(samples, output);
      // A band that is not the last also ends with a marker, since more MCUs follow it.
      const bool lastMcu = lastBand && x + mcuWidth >= source.width && y + mcuHeight >= source.rows;
      if (status == kSuccess && !lastMcu) status = coder.WriteRestartMarker(output);
      if (status != kSuccess) return status;
    }
    if (rows == mcuHeight)
      if (const Status status = progress.Report(static_cast<Fixed>(i64{y} * 65536 / source.rows)))
        return status;
  }
  return kSuccess;
}

}  // namespace

Status CompressJpegBand(const SourceRows& source, bool lastBand, const Progress& progress,
                        ScanCoder& coder, FrameOutput& output) {
  Status status = progress.Open();
  if (status == kSuccess) status = progress.Report(1);
  if (status == kSuccess) status = CompressRows(source, lastBand, progress, coder, output);
  // Runs after a failure too, but an earlier error takes precedence over one from closing.
  const Status closing = progress.Close();
  return status != kSuccess ? status : closing;
}

}  // namespace jpeg
