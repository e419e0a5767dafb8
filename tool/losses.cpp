/*
 * Tells in words what a written file has less of than the movie it came from, in pictures and in
 * sound. LossIn measures both sides with FilmIn and SoundIn; if the new file cannot be opened as a
 * movie, its sound is worked out from the exporter's settings instead. LossOfFilm and LossOfSound
 * then compare the pairs and collect phrases in Losses. An empty text means that no loss was
 * found.
 */
#include "tool/losses.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>

#include "host/component_calls.h"
#include "host/image_records.h"
#include "host/media.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"
#include "host/rectangles.h"
#include "host/settings_calls.h"
#include "host/stream_formats.h"
#include "host/tracks.h"
#include "os/files.h"
#include "settings/sound_formats.h"
#include "tool/movie_files.h"
#include "tool/track_description.h"

namespace {

// A film that FilmIn returns has a rate above 0, which the division in LossOfFilm relies on.
struct Film {
  i32 width = 0, height = 0;
  f64 rate = 0, seconds = 0;

  // Up to that time, and at least one.
  f64 PicturesWithin(f64 end) const {
    // At 25 pictures a second and a length of 10 s, an end of 4 s gives 100. A result that rounds
    // to 0 becomes 1.
    return std::max(1.0, std::round(rate * std::min(seconds, end)));
  }
};

struct Sound {
  f64 rate = 0;
  u32 bits = 0, channels = 0;
  f64 seconds = 0;
};

// ---- What a movie has ----

template <class Visit>
void ForEachTrack(Movie movie, FourCC type, const Visit& visit) {
  // The index counts only enabled tracks of this type, from 1, and the loop ends at the first that
  // is null. Lengths are handed on in seconds.
  for (i32 index = 1; const Track track = HostMovieTrackWithCharacteristic(
                          movie, index, type, kTrackByMediaType | kTrackEnabledOnly);
       ++index)
    visit(track, f64(HostTrackGetDuration(track)) / HostTimeScale(movie));
}

// Its size is that of the stored pictures, as far as they are shown as large.
std::optional<Film> FilmIn(Movie movie) {
  // Each value is the largest of all video tracks by itself: 640 x 480 at 25 beside 320 x 240 at
  // 30 gives 640 x 480 at 30.
  Film film;
  ForEachTrack(movie, 'vide', [&](Track track, f64 seconds) {
    const OwnedHandle description = DescriptionIn(track);
    if (!description || seconds <= 0) return;
    const Media media = HostTrackMedia(track);
    // The rate is measured in the media's own time, not the track's, so edits in the track do not
    // alter it: 250 samples in 10 s are 25 a second.
    const f64 mediaSeconds = f64(HostMediaGetDuration64(media)) / HostMediaGetTimeScale(media);
    film.rate = std::max(film.rate, HostMediaGetSampleCount(media) / mediaSeconds);
    film.seconds = std::max(film.seconds, seconds);
    film.width = std::max<i32>(film.width, DescriptionOf(description.Get()).width);
    film.height = std::max<i32>(film.height, DescriptionOf(description.Get()).height);
  });
  if (film.rate == 0) return std::nullopt;
  Rect box{};
  HostMovieGetBox(movie, &box);
  // Pictures of 720 x 576 shown at 360 x 288 count as 360 x 288, but 320 x 240 shown at 640 x 480
  // stays 320 x 240.
  film.width = std::min(film.width, WidthOf(box));
  film.height = std::min(film.height, HeightOf(box));
  return film;
}

std::optional<Sound> SoundIn(Movie movie) {
  StreamFormatRecord format{};
  Sound sound;
  // Any answer but 0 is an error, so a movie that lacks either property counts as one without
  // sound.
  if (HostMovieObjectGetProperty(movie, 'audi', 'sasd', sizeof format, &format, nullptr) ||
      HostMovieObjectGetProperty(movie, 'audi', 'mssz', sizeof sound.bits, &sound.bits, nullptr))
    return std::nullopt;
  sound.rate = format.sampleRate;
  sound.channels = format.channelsPerFrame;
  if (HasTwelveBits(movie, sound.rate)) sound.bits = 12;
  ForEachTrack(movie, 'soun',
               [&](Track, f64 seconds) { sound.seconds = std::max(sound.seconds, seconds); });
  return sound;
}

// ---- What a file has that cannot be opened ----

template <class Value>
bool Ask(Instance component, FourCC propertyClass, FourCC id, Value& value) {
  return CallComponentGetProperty(component, propertyClass, id, sizeof value, &value, nullptr) ==
         kSuccess;
}

// Audio settings follow the movie, within what the file can hold.
Sound SoundOfAudioSettings(Movie movie, Instance exporter, const Sound& own) {
  OwnedHandle atoms;
  // The exporter must know the movie before its settings are fetched. They are then loaded into a
  // separate audio settings component, which is asked for the resulting format.
  CallComponentSetProperty(exporter, 'spit', 'lmmv', sizeof movie, &movie);
  CallMovieExporterGetSettings(exporter, atoms.Out());
  const OwnedInstance settings(HostComponentOpenDefault('scdi', 'audi'));
  CallStdCompressionSetSettingsAtoms(settings.Get(), atoms.Get());
  StreamFormatRecord format{};
  // Answering the movie's own sound means that no loss is reported where the format is unknown.
  if (!Ask(settings.Get(), 'scda', 'osbd', format)) return own;
  return {format.sampleRate, format.bitsPerChannel, format.channelsPerFrame, own.seconds};
}

Sound SoundOfSettings(const CodecChoice& choice, Instance exporter, const Sound& own) {
  if (Bool8 on = 0; Ask(exporter, 'spit', 'hrau', on) && on)
    return SoundOfAudioSettings(choice.movie, exporter, own);
  // A choice with nothing but a sound format tests whether this exporter has a place for one. If
  // not, the sound is taken to be as in the movie.
  CodecChoice anySound;
  anySound.sound = 'twos';
  if (OptionWithoutPlace(anySound, exporter)) return own;
  ComponentSpec spec{};
  HostComponentGetDescription(exporter, &spec);
  // Sun audio is mu-law unless another format is chosen, and copies that of the movie.
  const bool isMuLaw = choice.sound == 0 && spec.subtype == 'ULAW';
  // Without mu-law the depth is 16 bits. Mu-law has 8, except when the movie's sound is 'ulaw'
  // already: it then keeps its own depth and shows no loss.
  const u32 bits = !isMuLaw ? 16 : SoundCodecOf(choice.movie) == 'ulaw' ? own.bits : 8;
  return {choice.sampleRate / 65536.0, bits, static_cast<u32>(choice.channels), own.seconds};
}

// ---- The difference ----

class Losses {
 public:
  // The text starts with the subject of the sentence, such as "it has", and counts only once Add
  // has put something behind it.
  explicit Losses(const char* owner) : text_(owner) {}

  void Compare(f64 written, f64 wanted, const char* unit, int digits = 6) {
    char text[80];
    // `digits` are significant ones: with 6, 192000 is printed in full, where 5 would give
    // 1.92e+05.
    std::snprintf(text, sizeof text, "%.*g instead of %.*g %s", digits, written, digits, wanted,
                  unit);
    if (written < wanted) Add(text);
  }
  void CompareSize(const Film& written, const Film& wanted) {
    char text[80];
    std::snprintf(text, sizeof text, "%d x %d instead of %d x %d pixels", written.width,
                  written.height, wanted.width, wanted.height);
    // One smaller side is enough, and the phrase then names both sizes in full.
    if (written.width < wanted.width || written.height < wanted.height) Add(text);
  }
  // What is shorter by less than a frame has lost nothing.
  void CompareLength(f64 written, f64 wanted, f64 frame) {
    // With a frame of 0.04 s and 10 s wanted, 9.98 s passes, while 9.5 s is told as "9.5 instead
    // of 10 seconds".
    if (written + frame <= wanted) Compare(written, wanted, "seconds", 4);
  }

  std::string Text() const { return hasAny_ ? text_ : ""; }

 private:
  void Add(const char* text) {
    text_.append(hasAny_ ? ", " : " ").append(text);
    hasAny_ = true;
  }

  std::string text_;
  bool hasAny_ = false;
};

std::string LossOfFilm(const Film& written, const Film& wanted, const CodecChoice& choice,
                       Instance exporter) {
  // A movie shows a picture as long as it lasts, so that some compressors leave out those that
  // repeat it. Elsewhere nobody misses less than a picture in thirty.
  constexpr f64 kAsGoodAs = 0.97;
  ComponentSpec spec{};
  HostComponentGetDescription(exporter, &spec);
  // The rate is compared only for files other than 'MooV' and only when no frame rate was chosen,
  // as a chosen one is no loss.
  const bool hasRateOfItsOwn = spec.subtype != 'MooV' && choice.frameRate == 0;

  Losses losses("it has");
  // Both tests must hold. For 30 wanted, 29.97 is above the limit of 29.1 and passes; 15 over 10 s
  // gives 150 pictures instead of 300 and is told. A clip so short that both come to one picture
  // passes at any rate.
  if (hasRateOfItsOwn && written.rate < kAsGoodAs * wanted.rate &&
      written.PicturesWithin(wanted.seconds) < wanted.PicturesWithin(wanted.seconds))
    losses.Compare(written.rate, wanted.rate, "pictures a second", 4);
  losses.CompareSize(written, wanted);
  // The slower of the two rates gives the tolerance: 25 and 10 pictures a second allow for 0.1 s.
  losses.CompareLength(written.seconds, wanted.seconds, 1 / std::min(written.rate, wanted.rate));
  return losses.Text();
}

std::string LossOfSound(const Sound& written, const Sound& wanted, const CodecChoice& choice) {
  constexpr f64 kFrame = 0.04;
  Losses losses("its sound has");
  losses.Compare(written.rate, wanted.rate, "Hz");
  // Who asks for another format asks for its depth.
  if (choice.sound == 0 || settings::IsUncompressedSound(choice.sound))
    losses.Compare(written.bits, wanted.bits, "bits");
  losses.Compare(written.channels, wanted.channels, "channels");
  losses.CompareLength(written.seconds, wanted.seconds, kFrame);
  return losses.Text();
}

}  // namespace

std::string LossIn(const std::filesystem::path& written, const CodecChoice& choice,
                   Instance exporter) {
  if (!choice.movie) return "";
  OwnedMovie opened;
  const bool isOpen = OpenMovieFile(PathText(written), opened) == kSuccess;

  const std::optional<Film> film = FilmIn(choice.movie), newFilm = FilmIn(opened.get());
  const std::optional<Sound> sound = SoundIn(choice.movie);
  // Measured when the file opens, worked out from the settings when it does not and the movie has
  // sound, and otherwise `sound`, which is empty in that case.
  const std::optional<Sound> newSound = isOpen  ? SoundIn(opened.get())
                                        : sound ? SoundOfSettings(choice, exporter, *sound)
                                                : sound;
  // Only what both sides have is compared. The two parts are joined as in "it has 320 x 240
  // instead of 640 x 480 pixels; its sound has 22050 instead of 44100 Hz".
  std::string loss;
  if (film && newFilm) loss = LossOfFilm(*newFilm, *film, choice, exporter);
  if (sound && newSound)
    if (const std::string ofSound = LossOfSound(*newSound, *sound, choice); !ofSound.empty())
      loss += (loss.empty() ? "" : "; ") + ofSound;
  return loss;
}
