/*
 * Converts a frame of one or two fields by parsing each from the source and writing it in the
 * other format. Both directions share one loop and differ in the pair of functions handed to it.
 * One writer serves both fields, so the second lands right behind the first, where the first one's
 * header says it is.
 */
#include "codecs/jpeg/transcoder/motion_jpeg_transcoder.h"

namespace jpeg {

namespace {

template <class ParseField, class WriteField>
std::optional<std::size_t> TranscodeFields(std::span<const u8> frame, std::span<u8> output,
                                           ParseField parse, WriteField write) {
  ByteWriter writer(output);
  for (const FieldPlace place : {FieldPlace::kFirst, FieldPlace::kSecond}) {
    const std::optional<MotionJpegField> field = parse(frame, place);
    if (!field || !write(*field, writer)) return std::nullopt;
    if (field->nextFieldOffset == 0) break;
    if (field->nextFieldOffset > frame.size()) return std::nullopt;
    // Offsets count from the start of their own field, so the second is parsed as if it stood
    // alone.
    frame = frame.subspan(field->nextFieldOffset);
  }
  return writer.Position();
}

}  // namespace

std::optional<std::size_t> TranscodeMjpegBToA(std::span<const u8> frame, FieldSizes sizes,
                                              std::span<u8> output) {
  const auto parse = [sizes](std::span<const u8> source, FieldPlace place) {
    return ParseMjpegBField(source, place, sizes);
  };
  return TranscodeFields(frame, output, parse, WriteMjpegAField);
}

std::optional<std::size_t> TranscodeMjpegAToB(std::span<const u8> frame, std::span<u8> output) {
  return TranscodeFields(frame, output, ParseMjpegAField, WriteMjpegBField);
}

}  // namespace jpeg
