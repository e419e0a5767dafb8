/*
 * Gives video settings their defaults by letting the wrapped instance in video.stdc work them out
 * from a picture, a file or a pixel map, and then writing an H.264 choice over them.
 * EnsureSettings takes the same path without a picture, but only when settings are missing.
 */
#include "settings/kept_settings.h"
#include "settings/stdvideo/instance.h"

namespace stdvideo {
namespace {

ComponentResult ChooseH264(Video& video) {
  auto sptl = video.Read<settings::SptlRecord>('sptl');
  auto drat = video.Read<settings::DratRecord>('drat');
  auto mpes = video.Read<settings::MpesRecord>('mpes');
  // The right side is built before the assignment, so the codec read above survives.
  sptl = {'avc1', sptl.codec, 24, 768};
  drat.dataRate = 0;
  mpes.multiPass = 1;
  // All four writes are done before the first result is looked at; a failure does not hold back
  // the later ones.
  for (const ComponentResult result :
       {video.Write('sptl', sptl), video.Write('drat', drat), video.Write('mpes', mpes),
        video.Write('cmfr', FourCC{'brnl'})})
    if (result != 0) return result;
  return 0;
}

// Video always has motion, whatever the caller says.
template <class Call, class Source>
ComponentResult Defaults(Video& video, const Call& call, Source source) {
  // Adds its bits to those already set, ahead of the call that works out the defaults.
  video.Write('pref', video.Read<u32>('pref') | settings::kPrefAnyFrameRate |
                          settings::kPrefKilobits | settings::kPrefSessionOptions);
  const ComponentResult result = call(video.stdc, source, 1);
  return result != 0 ? result : ChooseH264(video);
}

}  // namespace

ComponentResult DefaultsFromPicture(Video* video, PictureHandle picture, i16) {
  return Defaults(*video, CallStdCompressionDefaultsFromPicture, picture);
}

ComponentResult DefaultsFromPictureFile(Video* video, i16 file, i16) {
  return Defaults(*video, CallStdCompressionDefaultsFromPictureFile, file);
}

ComponentResult DefaultsFromPixMap(Video* video, PixMapHandle map, i16) {
  return Defaults(*video, CallStdCompressionDefaultsFromPixMap, map);
}

ComponentResult EnsureSettings(Video* video) {
  for (const FourCC type : {'sptl', 'tprl'}) {
    if (CallStdCompressionGetInfo(video->stdc, type, nullptr) != kInformationUnsupported) continue;
    // Has to be made before the defaults overwrite the settings that do exist; PutBack then
    // restores those. One round is enough, whichever type was missing.
    const settings::KeptSettings before(video->stdc);
    const ComponentResult result = DefaultsFromPicture(video, nullptr, 1);
    return result != 0 ? result : before.PutBack();
  }
  return 0;
}

}  // namespace stdvideo
