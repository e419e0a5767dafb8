#include <algorithm>
#include <span>

#include "host/movie_exporter_calls.h"
#include "host/tracks.h"
#include "tool/commands.h"
#include "tool/export_run.h"
#include "tool/files.h"
#include "tool/movie_files.h"

namespace {

std::optional<CodecChoice> ReadChoice(std::span<char*> arguments) {
  CodecChoice choice;
  for (; arguments.size() >= 2; arguments = arguments.subspan(2)) {
    const std::string_view option = arguments[0], value = arguments[1];
    const bool understood =
        option == "--video"   ? (choice.video = ReadCode(value)) != 0
        : option == "--sound" ? (choice.sound = ReadCode(value)) != 0
        : option == "--fps"   ? (choice.frameRate = ReadFrameRate(arguments[1])) != 0
        : option == "--system"
            ? (choice.system = ReadCode(value)) == 'ntsc' || choice.system == 'pal '
        : option == "--quality" ? (choice.quality = ReadQuality(value)).has_value()
                                : false;
    if (!understood) return std::nullopt;
  }
  return arguments.empty() ? std::optional(choice) : std::nullopt;
}

// Sound settings can say up to two channels, and rates that fit 16.16.
void KeepSoundOf(Movie movie, CodecChoice& choice) {
  choice.movie = movie;
  StreamFormatRecord format{};
  HostTrackGetProperty(movie, 'audi', 'sasd', sizeof format, &format, nullptr);
  choice.sampleRate =
      format.sampleRate < 65536 ? static_cast<u32>(format.sampleRate * 65536) : 48000u << 16;
  choice.channels = static_cast<i16>(std::min<u32>(format.channelsPerFrame, 2));
}

}  // namespace

int ExportFile(int count, char** arguments) {
  if (count < 2) return 2;
  const char *const in = arguments[0], *const out = arguments[1];
  std::optional<CodecChoice> choice = ReadChoice(std::span(arguments, count).subspan(2));
  if (!choice) return 2;

  if (Overwrites(out, in)) return 1;
  const OwnedMovie movie = ReadMovieFile(in);
  if (!movie) return 1;
  KeepSoundOf(movie.get(), *choice);
  return RunExport(out, *choice, [&](Instance exporter, Handle alias) {
    return CallMovieExporterToDataRef(exporter, alias, 'alis', movie.get(), nullptr, 0,
                                      HostMovieGetDuration(movie.get()));
  });
}
