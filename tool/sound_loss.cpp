/*
 * Compares the rate, depth and channels of a movie's sound with those that an exporter will write,
 * and puts what falls short into words. SoundLoss reads the movie's own measures, and Written
 * finds the others from the exporter or, failing that, from the choice. Where these cannot be
 * learned, the movie's own stand in for them, so that no loss is told.
 */
#include "tool/sound_loss.h"

#include <cstdio>

#include "host/component_calls.h"
#include "host/image_records.h"
#include "host/media.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"
#include "host/tracks.h"
#include "settings/sound_formats.h"

namespace {

struct Measures {
  f64 rate = 0;
  u32 bits = 0, channels = 0;
};

template <class Value>
bool Ask(Instance component, FourCC propertyClass, FourCC id, Value& value) {
  return CallComponentGetProperty(component, propertyClass, id, sizeof value, &value, nullptr) ==
         kSuccess;
}

// They follow the movie, within what the file can hold.
Measures OfAudioSettings(Movie movie, Instance exporter, const Measures& own) {
  OwnedHandle atoms;
  // This comes before the settings are fetched, since they depend on the movie.
  CallComponentSetProperty(exporter, 'spit', 'lmmv', sizeof movie, &movie);
  CallMovieExporterGetSettings(exporter, atoms.Out());
  const OwnedInstance settings(HostComponentOpenDefault('scdi', 'audi'));
  CallStdCompressionSetSettingsAtoms(settings.Get(), atoms.Get());
  StreamFormatRecord format{};
  if (!Ask(settings.Get(), 'scda', 'osbd', format)) return own;
  return {format.sampleRate, format.bitsPerChannel, format.channelsPerFrame};
}

bool IsMuLaw(Movie movie) {
  const Track sound = HostMovieTrackWithCharacteristic(movie, 1, 'soun', kTrackByMediaType);
  const OwnedHandle description(HostHandleNewA(0));
  HostMediaGetSampleDescription(HostTrackMedia(sound), 1, description.Get());
  return HostMovieError() == kSuccess && DescriptionOf(description.Get()).codecType == 'ulaw';
}

u32 BitsOf(const CodecChoice& choice, Instance exporter, const Measures& own) {
  if (settings::IsUncompressedSound(choice.sound)) return 16;
  if (choice.sound != 0) return own.bits;  // the format was asked for, and with it its depth
  ComponentSpec spec{};
  HostComponentGetDescription(exporter, &spec);
  if (spec.subtype != 'ULAW') return 16;
  return IsMuLaw(choice.movie) ? own.bits : 8;  // which then stays as it is
}

// The first source that answers wins, so the order matters: the exporter's audio settings, then
// the rate of a DV stream, then the choice.
Measures Written(const CodecChoice& choice, Instance exporter, const Measures& own) {
  if (Bool8 on = 0; Ask(exporter, 'spit', 'hrau', on) && on)
    return OfAudioSettings(choice.movie, exporter, own);
  if (f64 rate = 0; Ask(exporter, 'soun', 'srat', rate))  // of a DV stream
    return {rate, rate > 32000 ? 16u : 12u, 2};
  CodecChoice anySound;
  // Any sound format would do for this probe. An exporter without a place for one is taken to keep
  // the sound as it is.
  anySound.sound = 'twos';
  if (OptionWithoutPlace(anySound, exporter)) return own;
  // The rate is a fixed-point number with 16 bits of fraction, hence the division.
  return {choice.sampleRate / 65536.0, BitsOf(choice, exporter, own),
          static_cast<u32>(choice.channels)};
}

}  // namespace

std::string SoundLoss(const CodecChoice& choice, Instance exporter) {
  StreamFormatRecord format{};
  Measures own;
  // A movie whose sound cannot be measured, such as one without any, has no loss to tell.
  if (HostTrackGetProperty(choice.movie, 'audi', 'sasd', sizeof format, &format, nullptr) ||
      HostTrackGetProperty(choice.movie, 'audi', 'mssz', sizeof own.bits, &own.bits, nullptr))
    return "";
  own.rate = format.sampleRate;
  own.channels = format.channelsPerFrame;

  std::string loss;
  const auto compare = [&](f64 written, f64 wanted, const char* unit) {
    char text[80];
    std::snprintf(text, sizeof text, "%s %g instead of %g %s", loss.empty() ? "" : ",", written,
                  wanted, unit);
    // Only lower values count. From 48000 Hz and 6 channels to 32000 and 2, the result is "its
    // sound has 32000 instead of 48000 Hz, 2 instead of 6 channels".
    if (written < wanted) loss += text;
  };
  const Measures written = Written(choice, exporter, own);
  compare(written.rate, own.rate, "Hz");
  compare(written.bits, own.bits, "bits");
  compare(written.channels, own.channels, "channels");
  return loss.empty() ? loss : "its sound has" + loss;
}
