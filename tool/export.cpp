/*
 * Carries out `export`: reads the options and two names, opens the first as a movie and has it
 * written as the second. The movie, its sound rate and its channels go into the same choice as the
 * options, which must be done before RunExport applies that choice to an exporter. The work handed
 * to RunExport borrows the movie, which stays open until the export is over.
 */
#include <algorithm>

#include "export/sound/movie_sound.h"
#include "host/movie_exporter_calls.h"
#include "host/tracks.h"
#include "tool/arguments.h"
#include "tool/commands.h"
#include "tool/export_run.h"
#include "tool/files.h"
#include "tool/movie_files.h"
#include "tool/option_values.h"

namespace {

constexpr Option<CodecChoice> kOptions[] = {
    {"--video", "a code of up to four letters",
     [](const char* value, CodecChoice& choice) { return (choice.video = ReadCode(value)) != 0; }},
    {"--quality", kQualityValues,
     [](const char* value, CodecChoice& choice) {
       return (choice.quality = ReadQuality(value)).has_value();
     }},
    {"--sound", "a code of up to four letters",
     [](const char* value, CodecChoice& choice) { return (choice.sound = ReadCode(value)) != 0; }},
    {"--fps", "a number above 0 and up to 512",
     [](const char* value, CodecChoice& choice) {
       return (choice.frameRate = ReadFrameRate(value)) != 0;
     }},
    {"--system", "ntsc or pal",
     [](const char* value, CodecChoice& choice) {
       choice.system = ReadCode(value);
       return choice.system == 'ntsc' || choice.system == 'pal ';
     }},
};

// Sound settings can say up to two channels, and rates that fit 16.16.
void KeepSoundOf(Movie movie, CodecChoice& choice) {
  choice.movie = movie;
  StreamFormatRecord format{};
  HostMovieObjectGetProperty(movie, 'audi', 'sasd', sizeof format, &format, nullptr);
  // 44100 Hz becomes 44100 << 16, but 96000 does not fit in the upper 16 bits, so 48000 is asked
  // for instead.
  choice.sampleRate =
      format.sampleRate < 65536 ? static_cast<u32>(format.sampleRate * 65536) : 48000u << 16;
  // A mono track that is panned needs two channels, or its side would be lost.
  const u32 channels = exporting::IsPanned(movie, nullptr) ? 2 : format.channelsPerFrame;
  choice.channels = static_cast<i16>(std::min<u32>(channels, 2));
}

}  // namespace

int ExportFile(int count, char** arguments) {
  CodecChoice choice;
  const auto names = ReadArguments({arguments, arguments + count}, kOptions, choice);
  if (!names || names->size() != 2) return 2;
  const char *const in = names->front(), *const out = names->back();

  // Comes before the movie is read, as both names may mean one file, like `in.mov` and `./in.mov`.
  if (Overwrites(out, in)) return 1;
  const OwnedMovie movie = ReadMovieFile(in);
  if (!movie) return 1;
  KeepSoundOf(movie.get(), choice);
  return RunExport(out, choice, [&](Instance exporter, Handle alias) {
    return CallMovieExporterToDataRef(exporter, alias, 'alis', movie.get(), nullptr, 0,
                                      HostMovieGetDuration(movie.get()));
  });
}
