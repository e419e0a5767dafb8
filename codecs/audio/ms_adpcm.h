#pragma once

#include <array>
#include <span>

#include "codecs/audio/adpcm_blocks.h"
#include "support/status.h"

// Microsoft ADPCM as WAVE files hold it: four bits a sample, the error of a prediction from the two
// samples before it.
namespace audio {

struct MsAdpcmFormat : BlockLayout {
  struct Predictor {
    i16 last, beforeLast;  // weights in 1/256
  };
  u32 predictorCount;
  std::array<Predictor, 32> predictors;
};

// Reads the format record that WAVE files keep of such sound. kBadAtom when it is cut short,
// kBadSoundFormat when it describes what cannot be decoded.
Status ReadMsAdpcmFormat(std::span<const u8> record, MsAdpcmFormat& format);

// A block that names no known predictor is silence.
void DecodeMsAdpcm(const MsAdpcmFormat& format, std::span<const u8> blocks, u32 bitsPerSample,
                   std::span<u8> pcm);

}  // namespace audio
