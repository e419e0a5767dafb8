#pragma once

#include <optional>
#include <span>

#include "formats/dv/stream_kind.h"

// What a frame tells of its stream. The bytes begin with the frame and may end anywhere: packs that
// are cut off count as absent.
namespace dv {

// So much of a stream is searched for its first frame: more than one frame, whose beginning may be
// lost.
inline constexpr std::size_t kSearchedBytes = 2 * FrameBytes(System::k625x50);

// Of a frame, the bytes that hold all packs that are looked at.
inline constexpr std::size_t kBytesWithPacks = FrameBytes(System::k525x60);

// Whether blocks follow each other as at the beginning of that sequence of a frame, as far as the
// data go.
bool BeginsSequence(std::span<const u8> data, int number);
inline constexpr std::size_t kSequenceHeadBytes = AudioBlock(0) + 1;

// The first place at which a frame seems to begin.
std::optional<std::size_t> FindFrame(std::span<const u8> data);

StreamKind ReadStreamKind(std::span<const u8> frame);

struct SoundOfFrame {
  SoundKind kind;
  System system;  // as the sound's own pack has it
  u32 samples;
};
std::optional<SoundOfFrame> ReadSoundOfFrame(std::span<const u8> frame);

struct Recording {
  static constexpr u16 kUnknown = 0xFFFF;

  bool hasDate = false, hasTime = false;
  u16 year = kUnknown, month = kUnknown, day = kUnknown;
  u16 hour = kUnknown, minute = kUnknown, second = kUnknown;
};
Recording ReadRecording(std::span<const u8> frame);

}  // namespace dv
