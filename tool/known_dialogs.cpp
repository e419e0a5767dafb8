/*
 * Opens the settings dialogs of components, each with an optional file as its subject. The table
 * pairs a type and subtype with a function that brings the file into the form the component takes,
 * makes the request and answers its result, for some with a summary. Nothing comes back when the
 * file could not be used and the user has been told; errors of host calls travel as the result of
 * a DialogAnswer.
 */
#include "tool/known_dialogs.h"

#include "dialogs/settings_summary.h"
#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/image_codec_calls.h"
#include "host/movie_exporter_calls.h"
#include "host/movie_importer_calls.h"
#include "host/offscreens.h"
#include "host/owned_offscreen.h"
#include "host/rectangles.h"
#include "host/settings_calls.h"
#include "host/sound_component_calls.h"
#include "host/tracks.h"
#include "support/scope_exit.h"
#include "tool/files.h"
#include "tool/movie_files.h"

namespace {

// A request to a settings component, with the file as its test image.
template <auto& Request>
std::optional<DialogAnswer> AskForSettings(Instance settings, const char* file) {
  // The offscreen is made from the pixels of this picture, so the picture is declared first and
  // outlives the guard that releases the offscreen.
  std::optional<Picture> picture;
  Offscreen world = nullptr;
  const ScopeExit release([&] {
    // The component stays open after this function, so it must drop the test image before the
    // offscreen goes.
    if (world) CallStdCompressionSetTestImagePixMap(settings, nullptr, nullptr, 0);
    HostOffscreenRelease(world);
  });
  if (file) {
    if (!(picture = ReadPpmFile(file))) return std::nullopt;
    const Rect bounds = RectOfSize(picture->width, picture->height);
    // Each pixel takes 4 bytes, so a picture 640 wide has rows of 2560 bytes.
    HostOffscreenNewFromPixels(&world, 32, &bounds, nullptr, nullptr, 0, picture->argb.data(),
                               4 * picture->width);
    CallStdCompressionSetTestImagePixMap(settings, HostOffscreenPixmap(world), nullptr, 0);
  }
  // Values in braces are evaluated from left to right, so the summary shows the settings as the
  // dialog left them. The guard runs only after both.
  return DialogAnswer{Request(settings), SummaryOf(settings)};
}

// The video settings take their test image only as a picture.
std::optional<DialogAnswer> AskForVideoSettings(Instance settings, const char* file) {
  // Declared outside the block, because the request below still needs the recorded picture when
  // the offscreen is gone.
  OwnedHandle recorded;
  if (file) {
    std::optional<Picture> picture = ReadPpmFile(file);
    if (!picture) return std::nullopt;
    const Rect frame = RectOfSize(picture->width, picture->height);
    OwnedOffscreen world;
    if (const Status status = HostOffscreenNewFromPixels(
            world.Out(), 32, &frame, nullptr, nullptr, 0, picture->argb.data(), 4 * picture->width))
      return DialogAnswer{status};
    const PixMapHandle pixels = HostOffscreenPixmap(world.Get());
    recorded.Reset(HostPictureRecordBegin(&frame));
    // Source and destination are the same, so the pixels do not change; the copy is there to be
    // recorded between begin and end.
    HostPixelsCopy(pixels, pixels, &frame, &frame, 0, nullptr);
    HostPictureRecordEnd();
    CallStdCompressionSetTestImagePicture(settings, recorded.Get(), nullptr, 0);
  }
  return DialogAnswer{CallStdCompressionRequestSequenceSettings(settings), SummaryOf(settings)};
}

// The file gives the size of the source.
std::optional<DialogAnswer> AskForSize(Instance settings, const char* file) {
  OwnedHandle source;
  if (file) {
    const std::optional<Picture> picture = ReadPpmFile(file);
    if (!picture) return std::nullopt;
    const Rect frame = RectOfSize(picture->width, picture->height);
    // Nothing is drawn between begin and end, as only the frame matters: a file of 320 x 240 gives
    // an empty picture of that size.
    source.Reset(HostPictureRecordBegin(&frame));
    HostPictureRecordEnd();
  }
  // The record is dropped after the call, so this answer has a result but no summary.
  SizeSettingsRecord record{};
  return DialogAnswer{CallStdCompressionRequestSize(settings, &record, source.Get())};
}

std::optional<DialogAnswer> RefuseFile() {
  Fail("--with", "means nothing for such a dialog");
  return std::nullopt;
}

std::optional<DialogAnswer> AskForImageOptions(Instance compressor, const char* file) {
  if (file) return RefuseFile();
  const OwnedHandle settings = NewHandle({});
  return DialogAnswer{CallImageCodecRequestSettings(compressor, settings.Get(), nullptr, nullptr)};
}

std::optional<DialogAnswer> AskForSoundOptions(Instance encoder, const char* file) {
  if (file) return RefuseFile();
  // The dialog is opened by setting the info 'optd' without data, not by a request of its own.
  return DialogAnswer{CallSoundComponentSetInfo(encoder, 0, 'optd', nullptr)};
}

// With the file as the movie of its preview, and the movie's sound in 16 bits as its input.
std::optional<DialogAnswer> AskForAudioSettings(Instance settings, const char* file) {
  const OwnedMovie owner = file ? ReadMovieFile(file) : nullptr;
  const Movie movie = owner.get();
  // Tells a file that could not be read from no file at all; without one the dialog opens with a
  // null movie.
  if (file && !movie) return std::nullopt;
  StreamFormatRecord sound{};
  if (HostMovieObjectGetProperty(movie, 'audi', 'sasd', sizeof sound, &sound, nullptr) ==
      kSuccess) {
    // Replaces all flags of the movie's format and its depth, while rate and channels stay. This
    // has to come before HostPcmFormatFillOut, which completes the record.
    sound.formatFlags = StreamFormatRecord::kSigned | StreamFormatRecord::kPacked;
    sound.bitsPerChannel = 16;
    HostPcmFormatFillOut(&sound);
    CallComponentSetProperty(settings, 'scda', 'isbd', sizeof sound, &sound);
  }
  // The value passed is the movie reference itself, hence the size of the pointer. `owner` keeps
  // the movie alive until the dialog has closed and the summary is taken.
  CallComponentSetProperty(settings, 'scda', 'prmv', sizeof movie, &movie);
  return DialogAnswer{CallStdCompressionRequestImageSettings(settings), SummaryOf(settings)};
}

// The file is the movie to be exported.
std::optional<DialogAnswer> AskForExport(Instance exporter, const char* file) {
  const OwnedMovie movie = file ? ReadMovieFile(file) : nullptr;
  if (file && !movie) return std::nullopt;
  Bool8 cancelled = false;
  const ComponentResult result = CallMovieExporterDoUserDialog(
      exporter, movie.get(), nullptr, 0, HostMovieGetDuration(movie.get()), &cancelled);
  // Cancelling is reported in a flag apart from the result, and goes before it.
  return DialogAnswer{cancelled ? kCancelled : result};
}

std::optional<DialogAnswer> AskForImport(Instance importer, const char* file) {
  FileSpec spec{};
  // The alias is needed only to fill `spec`, so it lives no longer than this statement.
  if (OwnedHandle alias; file) {
    if (const Status status = AliasOfFile(file, alias)) return DialogAnswer{status};
    HostAliasResolve(alias.Get(), &spec);
  }
  Bool8 cancelled = false;
  return DialogAnswer{
      CallMovieImporterDoUserDialog(importer, file ? &spec : nullptr, nullptr, &cancelled)};
}

// The function of a row has to suit the component that is opened for it, since each takes a plain
// Instance and does not check its type. The three "imag" rows are one subtype with different
// requests, told apart by what follows the colon.
constexpr KnownDialog kKnownDialogs[] = {
    {"imco", "", AskForImageOptions},
    {"scom", "", AskForSoundOptions},
    {"scdi", "audi", AskForAudioSettings},
    {"scdi", "imag", AskForSettings<CallStdCompressionRequestSequenceSettings>},
    {"scdi", "imag:image", AskForSettings<CallStdCompressionRequestImageSettings>},
    {"scdi", "imag:size", AskForSize},
    {"scdi", "vide", AskForVideoSettings},
    {"scdi", "soun", AskForSettings<CallStdCompressionRequestImageSettings>},
    {"spit", "MooV", AskForExport},
    {"spit", "VfW", AskForExport},
    {"spit", "FLI", AskForExport},
    {"spit", "grex", AskForExport},
    {"spit", "dvc!", AskForExport},
    {"spit", "embd", AskForExport},
    {"spit", "AIFF", AskForExport},
    {"spit", "WAVE", AskForExport},
    {"spit", "ULAW", AskForExport},
    {"spit", "sfil", AskForExport},
    {"spit", "snd", AskForExport},
    {"spt1", "MooV", AskForExport},
    {"spt1", "AIFF", AskForExport},
    {"spt1", "WAVE", AskForExport},
    {"spt1", "ULAW", AskForExport},
    {"spt1", "sfil", AskForExport},
    {"spt1", "snd", AskForExport},
    {"eat", "PICS", AskForImport},
};

}  // namespace

// The span refers to a constant array that lasts as long as the program, so callers may keep it.
std::span<const KnownDialog> KnownDialogs() { return kKnownDialogs; }
