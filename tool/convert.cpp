/*
 * Turns a PPM picture into a JPEG file through the host's image compressor. ConvertPicture settles
 * both names before it reads the source, hands the pixels to Compress and writes the stream it
 * gets back. The answer is the exit code: 2 for wrong arguments, 1 for a failure, 0 when the file
 * is written.
 */
#include <cstdio>

#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "tool/arguments.h"
#include "tool/commands.h"
#include "tool/option_values.h"
#include "tool/reasons.h"

namespace {

// The picture as a JPEG stream; empty on an error, which status tells.
std::vector<u8> Compress(Picture& picture, u32 quality, Status* status) {
  const Rect bounds{0, 0, picture.height, picture.width};
  Offscreen source = nullptr;
  *status = HostOffscreenNewFromPixels(&source, 32, &bounds, nullptr, nullptr, 0,
                                       picture.argb.data(), 4 * picture.width);
  if (*status != kSuccess) return {};
  const PixMapHandle map = HostOffscreenPixmap(source);
  const OwnedHandle description(HostHandleNewA(0));
  std::vector<u8> stream;
  u32 size = 0;
  *status = HostImageMaxCompressionSize(map, nullptr, 24, quality, 'jpeg', 0, &size);
  if (*status == kSuccess) {
    // Room for the largest stream possible, cut below to the size that the compressor notes in the
    // description.
    stream.resize(size);
    *status = HostImageCompress(map, nullptr, 24, quality, 'jpeg', 0, nullptr, 0, 0, nullptr,
                                nullptr, description.Get(), stream.data());
  }
  if (*status == kSuccess) stream.resize(DescriptionOf(description.Get()).dataSize);
  // Reached after a failed compression too, so the offscreen is released either way.
  HostOffscreenRelease(source);
  return stream;
}

constexpr Option<std::optional<u32>> kOptions[] = {
    {"--quality", kQualityValues, [](const char* value, std::optional<u32>& quality) {
       return (quality = ReadQuality(value)).has_value();
     }}};

}  // namespace

int ConvertPicture(int count, char** arguments) {
  std::optional<u32> quality = 512;
  const auto names = ReadArguments({arguments, arguments + count}, kOptions, quality);
  if (!names || names->size() != 2) return 2;
  const char *const from = names->front(), *const to = names->back();

  // Comes before the check of the ending, so that red.ppm onto ./red.ppm is told as an
  // overwriting, with 1, and not as a wrong name.
  if (Overwrites(to, from)) return 1;
  if (!NamesPicture(to, {".jpg", ".jpeg"})) return 2;
  std::optional<Picture> picture = ReadPpmFile(from);
  if (!picture) return 1;

  Status status;
  const std::vector<u8> stream = Compress(*picture, *quality, &status);
  if (status != kSuccess) return Fail(from, "cannot be compressed: " + ReasonOf(status));
  if (!WriteWholeFile(to, stream)) return 1;
  std::fprintf(AnswerBeside(to), "%s: %d x %d, %zu bytes\n", to, picture->width, picture->height,
               stream.size());
  return 0;
}
