/*
 * Fills in the blocks of a compressed frame that surround the video data, one sequence at a time.
 * The first six blocks of a sequence are set to 0xFF, then the header, subcode and VAUX writers
 * put their bytes over that, so whatever they skip stays 0xFF. Audio blocks get the same fill and
 * an identification, while the video blocks between them are left alone.
 */
#include "codecs/dv/frame_headers.h"

#include <algorithm>
#include <array>

namespace dv {
namespace {

using Pack = std::array<u8, kPackBytes>;

constexpr int kSyncBlocks = 6;  // in a subcode block
constexpr std::size_t kSyncBlockBytes = 8;

constexpr Pack kTimeCode{0x13, 0x40, 0x00, 0x00, 0x00};
constexpr Pack kBinaryGroup{0x14, 0x00, 0x00, 0x00, 0x00};
constexpr Pack kNoInformation{0xFF, 0xFF, 0xFF, 0xFF, 0xFF};

void Put(std::span<u8> to, const Pack& pack) { std::ranges::copy(pack, to.begin()); }

void WriteHeader(std::span<u8> block, Variant variant, int sequence) {
  // The application that the tracks follow: 1 for 4:1:1 in the 625-line system, otherwise 0.
  const u8 application = variant == Variant{System::k625x50, Sampling::k411} ? 1 : 0;
  WriteBlockId(block, Section::kHeader, 15, sequence, 0);
  block[3] = variant.system == System::k625x50 ? 0xBF : 0x3F;
  block[4] = 0xF8 | application;
  block[5] = block[6] = block[7] = 0x78 | application;
}

// The ids run on through both subcode blocks, 0 to 5 and then 6 to 11. Byte 2 of a sync block
// keeps the 0xFF it had, and the pack takes bytes 3 to 7.
void WriteSubcode(std::span<u8> block, bool firstHalf, int sequence, int number) {
  WriteBlockId(block, Section::kSubcode, 15, sequence, number);
  for (int i = 0; i < kSyncBlocks; ++i) {
    const std::span<u8> sync = block.subspan(kBlockIdBytes + i * kSyncBlockBytes);
    const int id = number * kSyncBlocks + i;
    const bool carriesApplication = id == 0 || id == 6 || id == 11;
    sync[0] = (firstHalf ? 0x80 : 0x00) | (carriesApplication ? 0x00 : 0x70);
    sync[1] = static_cast<u8>(id);
    // The first half has binary groups at ids 1, 4, 7 and 10 and time codes elsewhere; the second
    // has time codes at 0, 3, 6 and 9 only.
    if (firstHalf)
      Put(sync.subspan(3), id % 3 == 1 ? kBinaryGroup : kTimeCode);
    else
      Put(sync.subspan(3), id % 3 == 0 ? kTimeCode : kNoInformation);
  }
}

void WriteVauxPacks(std::span<u8> sequenceBytes, int sequence, System system, PictureFlags flags) {
  const u8 fields = system == System::k625x50 ? kFiftyFields : 0;
  const u8 display = flags.wide ? 0xCA : 0xC8;
  const u8 interlace = flags.progressive ? 0xEC : 0xFC;
  const std::span<u8> packs = sequenceBytes.subspan(VauxSourcePack(sequence));
  Put(packs, {kVideoSource, 0xFF, 0xFF, fields, 0xFF});
  Put(packs.subspan(kPackBytes), {kVideoControl, 0x33, display, interlace, 0xFF});
}

}  // namespace

void WriteFrameHeaders(std::span<u8> frame, Variant variant, PictureFlags flags, int frameCounter) {
  const int sequences = SequenceCount(variant.system);
  for (int n = 0; n < sequences; ++n) {
    const std::span<u8> sequence = frame.subspan(n * kSequenceBytes, kSequenceBytes);
    const auto block = [&](std::size_t offset) { return sequence.subspan(offset, kBlockBytes); };

    // Has to come before the writers below, or it would wipe out what they wrote.
    std::ranges::fill(sequence.first(AudioBlock(0)), u8{0xFF});
    WriteHeader(block(kHeaderBlock), variant, n);
    for (int i = 0; i < 2; ++i) WriteSubcode(block(SubcodeBlock(i)), n < sequences / 2, n, i);
    // WriteBlockId ORs the counter into byte 0 without a mask, so a value above 15 would spill
    // into the section bits.
    for (int i = 0; i < 3; ++i)
      WriteBlockId(block(VauxBlock(i)), Section::kVaux, frameCounter, n, i);
    WriteVauxPacks(sequence, n, variant.system, flags);
    for (int i = 0; i < kAudioBlocks; ++i) {
      const std::span<u8> audio = block(AudioBlock(i));
      std::ranges::fill(audio, u8{0xFF});
      WriteBlockId(audio, Section::kAudio, frameCounter, n, i);
    }
  }
}

}  // namespace dv
