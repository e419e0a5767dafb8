#pragma once

#include "codecs/dv/audio_rates.h"
#include "codecs/dv/frame_headers.h"

// A DV stream is nothing but frames of one kind, end to end, each with its share of the sound.
namespace dv {

inline constexpr FourCC kStreamFileType = 'dvc!';

enum Format : FourCC {
  kConsumer = 'dv  ',        // IEC 61834
  kProfessional = 'dvp ',    // DVCPRO, SMPTE 314M
  kProfessional50 = 'dvp5',  // the same with two channels, one behind the other, in a frame
};

struct StreamKind {
  Format format;
  System system;
  PictureFlags picture;

  constexpr bool Is525() const { return system == System::k525x60; }
  constexpr bool IsProfessional() const { return format == kProfessional || HasTwoChannels(); }
  constexpr bool HasTwoChannels() const { return format == kProfessional50; }
  constexpr std::size_t FrameSize() const {
    return FrameBytes(system) * (HasTwoChannels() ? 2 : 1);
  }

  constexpr FourCC CodecType() const {
    if (HasTwoChannels()) return Is525() ? 'dv5n' : 'dv5p';
    return Is525() ? 'dvc ' : IsProfessional() ? 'dvpp' : 'dvcp';
  }

  // In this scale a frame lasts kFrameDuration.
  constexpr i32 TimeScale() const { return Is525() ? 2997 : 2500; }
  static constexpr i32 kFrameDuration = 100;
};

struct SoundKind {
  AudioRate rate;
  bool locked;  // to the clock of the pictures
};

// Where packs stand in their sequence.
constexpr std::size_t VauxControlPack(int sequence) {
  return VauxSourcePack(sequence) + kPackBytes;
}
constexpr std::size_t AudioSourcePack(int sequence) {
  return AudioBlock(sequence % 2 == 0 ? 3 : 0) + kBlockIdBytes;
}
constexpr std::size_t AudioControlPack(int sequence) {
  return AudioBlock(sequence % 2 == 0 ? 4 : 1) + kBlockIdBytes;
}

// The low bits of these bytes of a header block name the application: 1 in professional streams.
inline constexpr std::size_t kApplicationBytes[] = {4, 5, 6, 7};
inline constexpr u8 kApplicationMask = 0x07;

inline constexpr u8 kUnlocked = 0x80;                       // in byte 1 of the audio source pack
inline constexpr u8 kDisplayMask = 0x07, kWideDisplay = 2;  // in byte 2 of the video control pack
inline constexpr u8 kInterlaced = 0x10;                     // in its byte 3

}  // namespace dv
