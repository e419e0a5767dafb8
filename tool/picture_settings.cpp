/*
 * Carries over into the settings of a video compressor what a movie's pictures would lose. The
 * wide shape and the order of fields go into one-byte options of the chosen codec, the shape of
 * pixels or the bars into properties of the settings. KeepPicturesOf works from the movie's
 * pictures and ends at the first call that fails.
 */
#include "tool/picture_settings.h"

#include "codecs/shell/settings_container.h"
#include "host/image_codec_calls.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"
#include "settings/image_compressors.h"
#include "settings/records.h"
#include "tool/movie_pictures.h"

namespace {

// What users can choose of the compressor, each in a byte of its own.
class CompressorOptions {
 public:
  explicit CompressorOptions(Instance video) : video_(video), options_(HostHandleNewA(0)) {
    settings::SptlRecord spatial{};
    CallStdCompressionGetInfo(video, 'sptl', &spatial);
    const OwnedInstance compressor(
        HostComponentOpenInstance(ChosenImageCompressor(spatial.codec, spatial.codecType, 0)));
    CallImageCodecGetSettings(compressor.Get(), options_.Get());
  }

  bool Has(FourCC option) const { return AtomAt(options_.Get(), {option}) != 0; }

  // Does nothing where there is no such option.
  Status Choose(FourCC option, u8 value) {
    // An absent option counts as success, so '16x9' and 'fdom' can be asked for whichever codec
    // was chosen.
    if (!Has(option)) return kSuccess;
    const SettingBytes chosen[] = {{option, {&value, 1}}};
    const Handle options = options_.Get();
    // The one handle is read and written, so a choice of 'fdom' keeps an earlier '16x9'.
    if (const Status status = WriteSettingsAtoms(options, chosen, options)) return status;
    return CallStdCompressionSetInfo(video_, 'cdec', &options);
  }

 private:
  const Instance video_;
  const OwnedHandle options_;
};

}  // namespace

Status KeepPicturesOf(Movie movie, bool fileDescribesPictures, Instance video) {
  constexpr u8 kLowerFieldFirst = 2;
  const MoviePictures pictures = PicturesOf(movie);
  const TelevisionShape shape = ShapeOnTelevision(pictures);
  CompressorOptions options(video);
  if (shape.isWide)
    if (const Status status = options.Choose('16x9', 1)) return status;
  if (!fileDescribesPictures) return kSuccess;

  if (pictures.LowerFieldComesFirst())
    if (const Status status = options.Choose('fdom', kLowerFieldFirst)) return status;
  const PixelAspect pixel = pictures.pixel;
  if (pixel.Given() && pixel.horizontal != pixel.vertical)
    return CallStdCompressionSetInfo(video, 'pasp', &pixel);
  // Exporters reckon bars for square pixels.
  const FourCC withBars = 'lett';
  // Reached only for pixels that are square or not described.
  return options.Has('16x9') && !shape.isFilled
             ? CallStdCompressionSetInfo(video, 'scam', &withBars)
             : kSuccess;
}
