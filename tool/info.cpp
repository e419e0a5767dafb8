/*
 * Prints what a movie holds: one line for the file, then an indented one for each track.
 * PrintTrack, PrintMedia and PrintFormat add to the same line, so their parts begin with a
 * separator and only PrintTrack ends it.
 */
#include <cstdio>

#include "host/media.h"
#include "host/rectangles.h"
#include "host/sound.h"
#include "host/tracks.h"
#include "support/code_text.h"
#include "tool/commands.h"
#include "tool/movie_files.h"
#include "tool/timecode_track.h"

namespace {

// 1 gives ", 1 track", while 0 and 2 give ", 0 tracks" and ", 2 tracks".
void PrintCount(i32 count, const char* what) {
  std::printf(", %d %s%s", static_cast<int>(count), what, count == 1 ? "" : "s");
}

// For lengths in the movie's time scale, as those of its tracks are too: 1500 at a scale of 600 is
// 2.5 s. A media counts in a scale of its own.
f64 Seconds(Movie movie, i32 duration) { return static_cast<f64>(duration) / HostTimeScale(movie); }

// What the first description of a media says.
void PrintFormat(Media media, FourCC type) {
  const OwnedHandle description(HostHandleNewA(0));
  HostMediaGetSampleDescription(media, 1, description.Get());
  if (HostMovieError() != kSuccess) return;
  // Descriptions of every kind have their format where those of pictures do.
  const ImageFormatDesc& image = DescriptionOf(description.Get());
  std::printf(" '%s'", CodeText(image.codecType).c_str());
  if (type == 'vide') std::printf(", %d x %d", image.width, image.height);
  if (type != 'soun') return;

  const SoundFormatDesc& sound = *static_cast<const SoundFormatDesc*>(*description.Get());
  // A second view of the same bytes. Its fields may be read only when the version is 2.
  const auto& wide = *static_cast<const SoundFormatDesc2*>(*description.Get());
  const bool isWide = sound.version == 2;
  // Other versions hold the rate as a fixed-point number with 16 bits of fraction: 2890137600 /
  // 65536 is 44100 Hz.
  std::printf(", %g Hz", isWide ? wide.sampleRate : sound.sampleRate / 65536.0);
  PrintCount(isWide ? static_cast<i32>(wide.channels) : sound.channels, "channel");
}

void PrintMedia(Media media) {
  FourCC type = 0;
  HostMediaGetHandlerType(media, &type);
  if (type == 'tmcd') {
    std::printf("timecode");
    return PrintTimecode(media);
  }
  std::printf("%s", type == 'vide' ? "video" : type == 'soun' ? "sound" : CodeText(type).c_str());
  PrintFormat(media, type);
  PrintCount(HostMediaGetSampleCount(media), "sample");
  if (type != 'soun') PrintCount(HostMediaGetSyncSampleCount(media), "key frame");
}

// The lengths come from the header, whether or not the samples are there.
bool IsCutShort(Media media) {
  // Asks for the sample at the last unit of the media's time, without taking its data. Only
  // kReadFailed counts as cut short; other errors leave the track unmarked.
  return HostMediaGetSample(media, nullptr, 0, nullptr, HostMediaGetDuration(media) - 1, nullptr,
                            nullptr, nullptr, nullptr, 1, nullptr, nullptr) == kReadFailed;
}

void PrintTrack(Movie movie, Track track) {
  std::printf("  track %d: ", static_cast<int>(HostTrackGetId(track)));
  const Media media = HostTrackMedia(track);
  // A track may have no media, so both this and the check for a cut file have to test it first.
  if (media)
    PrintMedia(media);
  else
    std::printf("empty");
  std::printf(", %.3f s%s%s\n", Seconds(movie, HostTrackGetDuration(track)),
              HostTrackIsEnabled(track) ? "" : ", disabled",
              media && IsCutShort(media) ? ", but the file is cut short" : "");
}

}  // namespace

int DescribeMovie(int count, char** arguments) { return count == 1 ? PrintMovie(arguments[0]) : 2; }

int PrintMovie(const char* name) {
  const OwnedMovie owner = ReadMovieFile(name);
  const Movie movie = owner.get();
  if (!movie) return 1;

  std::printf("%s: %.3f s", name, Seconds(movie, HostMovieGetDuration(movie)));
  Rect box;
  HostMovieGetBox(movie, &box);
  if (!IsEmpty(box)) std::printf(", %d x %d", WidthOf(box), HeightOf(box));
  PrintCount(HostMovieGetTrackCount(movie), "track");
  std::printf("\n");
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(movie, index); ++index)
    PrintTrack(movie, track);
  return 0;
}
