/*
 * Turns a compressed picture into a frame of the stream, in place. The picture flags are set in
 * all sequences first; then each sequence of the first channel gets its format bits, an emptied
 * sound area and, if there is sound, the packs that describe it. A second channel takes its audio
 * blocks from the finished ones of the first. The samples come last, scattered over the first
 * channel, since emptying the sound area after them would wipe them out.
 */
#include "formats/dv/frame_finishing.h"

#include <algorithm>
#include <array>

#include "codecs/dv/audio_codes.h"
#include "support/byte_order.h"

namespace dv {
namespace {

using Pack = std::array<u8, kPackBytes>;

std::span<u8> SequenceIn(std::span<u8> frame, int number) {
  return frame.subspan(number * kSequenceBytes, kSequenceBytes);
}

// The bits must lie within the mask, as they are not cut to it.
void SetBits(u8& byte, u8 mask, u8 bits) { byte = (byte & ~mask) | bits; }

void MarkPicture(std::span<u8> frame, PictureFlags picture) {
  // Runs to the end of the frame and not to SequenceCount, so that a second channel is marked as
  // well.
  for (int n = 0; n * kSequenceBytes < frame.size(); ++n) {
    const std::span<u8> pack = SequenceIn(frame, n).subspan(VauxControlPack(n));
    // A place without the control pack is left alone, since its bytes may mean something else.
    if (pack[0] != kVideoControl) continue;
    SetBits(pack[2], kDisplayMask, picture.wide ? kWideDisplay : 0);
    SetBits(pack[3], kInterlaced, picture.progressive ? 0 : kInterlaced);
  }
}

void MarkFormatAndClearSound(std::span<u8> sequence, const StreamKind& kind) {
  for (const std::size_t at : kApplicationBytes)
    SetBits(sequence[at], kApplicationMask, kind.IsProfessional());
  // The block ids stay. All else becomes ones, so packs left by the compressor no longer count as
  // present when the frame has no sound.
  for (int block = 0; block < kAudioBlocks; ++block)
    std::ranges::fill(sequence.subspan(AudioBlock(block), kBlockBytes).subspan(kBlockIdBytes),
                      0xFF);
}

// Hands each pair to `store` with its place in the first half of the frame.
template <std::size_t ValueBytes>
void PlaceSamples(std::span<u8> frame, System system, std::span<const i16> stereo, auto store) {
  const std::span<const u32> places = AudioPlaces(system);
  // Each round puts one pair at every place, then moves on by one value within the blocks. If
  // there were 45 places, pair 45 would share the block of pair 0, ValueBytes behind it. The span
  // must hold whole pairs, as only those are taken off and the loop ends when it is empty.
  for (std::size_t inBlock = 0; !stereo.empty(); inBlock += ValueBytes) {
    const std::size_t pairs = std::min(places.size(), stereo.size() / 2);
    for (std::size_t i = 0; i < pairs; ++i)
      store(&frame[places[i] + inBlock], stereo[2 * i], stereo[2 * i + 1]);
    stereo = stereo.subspan(2 * pairs);
  }
}

void PlaceSound(std::span<u8> frame, System system, const FrameSound& sound) {
  if (sound.kind.rate == AudioRate::k32000)
    return PlaceSamples<3>(frame, system, sound.stereo, [](u8* place, i16 left, i16 right) {
      // Two 12-bit codes share three bytes: the upper eight bits of each, then both low nibbles.
      // Samples 512 and 1023 have the codes 0x200 and 0x2FF and give 0x20, 0x2F, 0x0F.
      const int codes[2] = {TwelveBitCode(left), TwelveBitCode(right)};
      place[0] = static_cast<u8>(codes[0] >> 4);
      place[1] = static_cast<u8>(codes[1] >> 4);
      place[2] = static_cast<u8>(codes[0] << 4 | (codes[1] & 15));
    });
  // The right sample goes to the same place in the other half: with 525 lines that is 60000 bytes
  // on.
  const std::size_t half = FrameBytes(system) / 2;
  PlaceSamples<2>(frame, system, sound.stereo, [half](u8* place, i16 left, i16 right) {
    StoreBig(place, SixteenBitCode(left));
    StoreBig(place + half, SixteenBitCode(right));
  });
}

// With 16 bits each half of the frame holds one channel; with 12 the first holds both, and the
// second is marked as not recorded.
void WriteSoundPacks(std::span<u8> sequence, int n, const StreamKind& kind,
                     const FrameSound& sound) {
  constexpr u8 kRateAndBits[] = {0xC0, 0xC8, 0xD1};  // by AudioRate
  const bool twelveBits = sound.kind.rate == AudioRate::k32000;
  const bool secondHalf = n >= SequenceCount(kind.system) / 2;
  // The pack tells the count as what exceeds the minimum, in six bits. With 1600 pairs and a
  // minimum of 1580 that is 20, so the size byte is 0x54 when locked and 0xD4 when not. Fewer
  // pairs than the minimum would wrap around.
  const std::size_t aboveMinimum =
      sound.stereo.size() / 2 - SamplesPerFrameAt(sound.kind.rate, kind.system).minimum;

  const u8 size = static_cast<u8>(aboveMinimum | 0x40 | (sound.kind.locked ? 0 : kUnlocked));
  const u8 channels = twelveBits ? 0x30 : secondHalf;
  const u8 signal = 0xC0 | (kind.Is525() ? 0 : kFiftyFields) | (kind.HasTwoChannels() ? 2 : 0);
  const Pack source{kAudioSource, size, channels, signal,
                    kRateAndBits[static_cast<int>(sound.kind.rate)]};
  std::ranges::copy(source, &sequence[AudioSourcePack(n)]);

  const u8 recording = twelveBits && secondHalf ? 0xFF : 0xCF;
  const u8 speed = !kind.IsProfessional() ? 0xA0 : kind.Is525() ? 0xF8 : 0xE4;
  std::ranges::copy(Pack{kAudioControl, 0x03, recording, speed, 0xFF},
                    &sequence[AudioControlPack(n)]);
}

// The second channel has the packs of the first, and silence.
void MirrorAudioBlocks(std::span<const u8> first, std::span<u8> second, bool hasSound) {
  // With sound, the id and pack are copied and the samples zeroed; without it, the whole block is
  // copied, ones included.
  const std::size_t copied = hasSound ? kBlockIdBytes + kPackBytes : kBlockBytes;
  for (int block = 0; block < kAudioBlocks; ++block) {
    const std::span<u8> to = second.subspan(AudioBlock(block), kBlockBytes);
    std::ranges::copy(first.subspan(AudioBlock(block), copied), to.begin());
    std::ranges::fill(to.subspan(copied), 0);
  }
}

}  // namespace

bool FinishFrame(std::span<u8> frame, const StreamKind& kind, const FrameSound& sound) {
  // Comes before any write, and the offsets below rely on it to stay inside the frame.
  if (frame.size() != kind.FrameSize()) return false;
  MarkPicture(frame, kind.picture);

  const int sequences = SequenceCount(kind.system);
  const bool hasSound = !sound.stereo.empty();
  for (int n = 0; n < sequences; ++n) {
    const std::span<u8> sequence = SequenceIn(frame, n);
    // Clearing has to precede the packs, which it would overwrite, and mirroring has to follow
    // them, since it copies them.
    MarkFormatAndClearSound(sequence, kind);
    if (hasSound) WriteSoundPacks(sequence, n, kind, sound);
    if (kind.HasTwoChannels())
      MirrorAudioBlocks(sequence, SequenceIn(frame, sequences + n), hasSound);
  }
  PlaceSound(frame, kind.system, sound);
  return true;
}

}  // namespace dv
