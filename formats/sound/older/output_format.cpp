/*
 * Settles the format in which the older exporter writes its sound. ChooseFormat takes the user's
 * choice or, without one, the widest values found in the descriptions of the tracks, and replaces
 * what no compressor can make. FitFormatToFile runs after it and changes what the file type cannot
 * hold. Both work on one CodecParameters, whose settings are dropped whenever ChangeFormat changes
 * the format.
 */
#include "formats/sound/older/output_format.h"

#include <cstring>

#include "export/sound/movie_sound.h"
#include "formats/sound/file_headers.h"
#include "formats/sound/format_fitting.h"
#include "host/handle_bytes.h"
#include "host/media.h"
#include "settings/sound_compressors.h"

namespace soundfile::older {
namespace {

bool IsSignedPcm(FourCC format) { return format == 'twos' || format == 'sowt'; }

void ChangeFormat(CodecParameters& sound, FourCC format) {
  sound.format = format;
  // The settings belong to the old format and would mislead the compressor of the new one.
  sound.settings.Reset();
}

// The first format that is met stays; all else becomes the largest.
Status WidenFor(Track track, CodecParameters& sound) {
  if (exporting::IsPanned(track)) sound.channels = std::max<i16>(sound.channels, 2);
  // Descriptions count from 1, and the loop runs downwards, so the format met first is that of the
  // track's last description.
  for (i32 index = HostMediaGetSampleDescriptionCount(HostTrackMedia(track)); index > 0; --index) {
    OwnedHandle description;
    if (const Status status = ReadDescription(track, index, description)) return status;
    const SoundFormatDesc fields = FieldsOf(description);
    if (sound.format == 0) sound.format = fields.format;
    sound.channels = std::max<i16>(sound.channels, +fields.channels);
    sound.sampleSize = std::max<i16>(sound.sampleSize, +fields.sampleSize);
    sound.sampleRate = std::max(sound.sampleRate, +fields.sampleRate);
  }
  return kSuccess;
}

Status GetFormatOfTracks(FourCC fileType, const exporting::Tracks& tracks, CodecParameters& sound) {
  // The format 0 marks that none has been met, and zeros lose against every value in WidenFor.
  sound = {0, 0, 0, 0};
  for (const Track track : tracks)
    if (const Status status = WidenFor(track, sound)) return status;
  // Formats may be mixed: 8-bit 'raw ' beside a 16-bit track leaves 'raw ' with 16 bits, which is
  // not plain and becomes 'twos'.
  const bool isPlain = sound.format == 'raw ' ? sound.sampleSize == 8
                                              : IsSignedPcm(sound.format) && sound.sampleSize <= 16;
  if (!isPlain) {
    sound.format = 'twos';
    sound.sampleSize = 16;
  }
  if (fileType == kSunAudio) MakeMuLaw(sound);
  return kSuccess;
}

bool Holds(FourCC fileType, FourCC format) {
  if (IsAmong(format, {'raw ', 'twos', 'sowt'})) return true;
  if (fileType == kWave) return false;
  if (fileType == kAiff) return format != 'mp4a';
  if (fileType == kSunAudio) return IsAmong(format, {'ulaw', 'alaw', 'fl32', 'fl64'});
  return IsAmong(format, {'ulaw', 'alaw', 'ima4', 'KOV3', 'KOV6'});
}

}  // namespace

Status ReadDescription(Track track, i32 index, OwnedHandle& description) {
  description = NewHandle({});
  HostMediaGetSampleDescription(HostTrackMedia(track), index, description.Get());
  if (const Status status = HostMovieError()) return status;
  // FieldsOf copies the whole structure without looking at the size, so a shorter description must
  // be refused here.
  const bool isWhole = HostHandleSize(description.Get()) >= sizeof(SoundFormatDesc);
  return isWhole ? kSuccess : kBadSampleDescription;
}

SoundFormatDesc FieldsOf(const OwnedHandle& description) {
  SoundFormatDesc fields;
  std::memcpy(&fields, *description.Get(), sizeof fields);
  return fields;
}

Status ChooseFormat(FourCC fileType, SoundDescHandle chosen, const exporting::Tracks& tracks,
                    CodecParameters& sound) {
  if (const Status status =
          chosen ? ReadParameters(chosen, sound) : GetFormatOfTracks(fileType, tracks, sound))
    return status;
  // Signed samples need no compressor: without one the mixer makes them itself.
  const bool isMade = sound.format != 0 && settings::HasSoundCompressor(sound.format);
  // 8-bit 'twos' or 'sowt' becomes 'raw '. An unknown format becomes 'sowt' if it has 16 bits and
  // 'raw ' otherwise.
  if (IsSignedPcm(sound.format) ? sound.sampleSize == 8 : !isMade)
    ChangeFormat(sound, sound.sampleSize == 16 ? 'sowt' : 'raw ');
  return kSuccess;
}

void FitFormatToFile(FourCC fileType, CodecParameters& sound) {
  if (!Holds(fileType, sound.format))
    fileType == kSunAudio ? MakeMuLaw(sound) : ChangeFormat(sound, 'raw ');
  // Comes last because it needs the final format; ChangeFormat has left the sample size as it was.
  FitSamplesToFile(fileType, sound);
}

}  // namespace soundfile::older
