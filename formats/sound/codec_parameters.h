#pragma once

#include "export/sound/sound_settings.h"

// Sound in the terms of the host's older services and of StdSound1: a code, a sample size, a rate
// in 16.16 and a chain of settings.
namespace soundfile {

struct CodecParameters {
  FourCC format = 'raw ';
  i16 channels = 1, sampleSize = 8;
  u32 sampleRate = 22050u << 16;
  OwnedHandle settings = {};
};

// Of a description of version 0 or 1, as it stands there.
Status ReadParameters(SoundDescHandle description, CodecParameters& sound);
// kBadParameter for sound that these terms cannot say.
Status ParametersOfStream(const exporting::StreamSound& stream, CodecParameters& sound);

// To and from an instance of StdSound1.
Status GiveToSettings(const CodecParameters& sound, Instance settings);
Status DescribeSettings(Instance settings, OwnedHandle& description);

// The formats that StdSound1 may offer for a type of file; all, for most.
Status LimitOfferedFormats(FourCC fileType, Instance settings);

}  // namespace soundfile
