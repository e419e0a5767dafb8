#pragma once

#include <algorithm>

#include "formats/sound/codec_parameters.h"

// What each type of file can carry, and what becomes of other sound.
namespace soundfile {

inline bool IsAmong(FourCC format, std::initializer_list<FourCC> formats) {
  return std::ranges::count(formats, format) != 0;
}

// No file is written that cannot be read again: kNoHandler when no converter takes the format.
Status CheckReadable(const StreamFormatRecord& format);

// Makes it a format that the file takes: of its codings, sample sizes and channels.
void FitToFile(FourCC fileType, exporting::StreamSound& sound);

// Gives linear PCM only the byte order and the kind of numbers that the file's header implies.
void FitSamplesToFile(FourCC fileType, StreamFormatRecord& format);
void FitSamplesToFile(FourCC fileType, CodecParameters& sound);

void KeepToStereo(exporting::StreamSound& sound);
// What a Sun audio file holds unless something else was chosen. Its encoder takes two channels.
void MakeMuLaw(exporting::StreamSound& sound);
void MakeMuLaw(CodecParameters& sound);

}  // namespace soundfile
