/*
 * Reads what a frame says of itself: its kind, its sound and when it was recorded. The readers
 * take packs through BytesAt, which gives nothing for cut-off bytes, and IsPack, which rejects
 * wrong types and packs full of ones, so a damaged or short frame yields defaults or no answer.
 * FindFrame is used first to find where a frame begins; the readers themselves do not check that.
 */
#include "formats/dv/frame_reading.h"

#include <algorithm>

#include "support/byte_reader.h"

namespace dv {
namespace {

using Bytes = std::span<const u8>;

// Empty when they are cut off.
Bytes BytesAt(Bytes frame, std::size_t offset, std::size_t count) {
  ByteReader reader(frame);
  reader.Seek(offset);
  return reader.Take(count);
}

// One that is full of ones, as where a camera's clock is not set, is as good as absent.
bool IsPack(Bytes bytes, PackType type) {
  // The test for empty must come first, as it guards the access to the type byte.
  return !bytes.empty() && bytes[0] == type &&
         std::ranges::any_of(bytes.subspan(1), [](u8 byte) { return byte != 0xFF; });
}

// Every sequence repeats the pack. Those that both systems have are tried, for the sake of
// drop-outs.
Bytes FindPack(Bytes frame, PackType type, std::size_t (*placeIn)(int sequence)) {
  for (int sequence = 0; sequence < SequenceCount(System::k525x60); ++sequence) {
    const Bytes pack = BytesAt(frame, sequence * kSequenceBytes + placeIn(sequence), kPackBytes);
    if (IsPack(pack, type)) return pack;
  }
  return {};
}

System SystemOf(bool fiftyFields) { return fiftyFields ? System::k625x50 : System::k525x60; }

// Two decimal digits under a mask. A camera whose clock is not set fills them with ones.
u16 Digits(u8 byte, u8 mask) {
  // The mask drops flag bits that share the byte: 0xD9 under 0x7F is 0x59, which is read as 59. A
  // field equal to its mask is unknown.
  const int digits = byte & mask;
  return digits == mask ? Recording::kUnknown
                        : static_cast<u16>((digits >> 4) * 10 + (digits & 15));
}

// A later pack overwrites an earlier one field by field, unknown fields included, so the order of
// the calls decides which pack wins.
void TakeRecordingPack(Bytes pack, Recording& recording) {
  if (IsPack(pack, kRecordingDate)) {
    const u16 year = Digits(pack[4], 0xFF);
    recording.hasDate = true;
    // Two digits stand for 1990 to 2089: 0x97 is 1997 and 0x05 is 2005. The unknown mark must not
    // have a century added.
    recording.year = year == Recording::kUnknown ? year : year + (year < 90 ? 2000 : 1900);
    recording.month = Digits(pack[3], 0x1F);
    recording.day = Digits(pack[2], 0x3F);
  } else if (IsPack(pack, kRecordingTime)) {
    recording.hasTime = true;
    recording.hour = Digits(pack[4], 0x3F);
    recording.minute = Digits(pack[3], 0x7F);
    recording.second = Digits(pack[2], 0x7F);
  }
}

}  // namespace

bool BeginsSequence(Bytes data, int number) {
  using enum Section;
  // The upper three bits of a block's first byte name its section. Blocks beyond the end of the
  // data are not held against it, so empty data pass; a caller that needs certainty must supply
  // kSequenceHeadBytes.
  constexpr Section kFirstBlocks[] = {kHeader, kSubcode, kSubcode, kVaux, kVaux, kVaux, kAudio};
  for (std::size_t block = 0; block < std::size(kFirstBlocks); ++block) {
    const std::size_t at = block * kBlockBytes;
    if (at < data.size() && Section{static_cast<u8>(data[at] >> 5)} != kFirstBlocks[block])
      return false;
  }
  return data.size() < 2 || data[1] >> 4 == number;
}

std::optional<std::size_t> FindFrame(Bytes data) {
  // With that many bytes all seven blocks are compared, which makes a chance match in other data
  // less likely.
  for (std::size_t at = 0; at + kSequenceHeadBytes <= data.size(); ++at)
    if (BeginsSequence(data.subspan(at), 0)) return at;
  return std::nullopt;
}

StreamKind ReadStreamKind(Bytes frame) {
  constexpr u8 kSignalMask = 0x1F, kSignalOfTwoChannels = 4;
  const Bytes header = BytesAt(frame, kHeaderBlock, kBlockBytes);
  const Bytes source = FindPack(frame, kVideoSource, VauxSourcePack);
  const Bytes control = FindPack(frame, kVideoControl, VauxControlPack);

  StreamKind kind{kConsumer, System::k525x60, {}};
  if (header.empty()) return kind;
  // Without a source pack the top bit of the header's fourth byte decides, so even a frame cut off
  // behind its header gives its system.
  kind.system = SystemOf(source.empty() ? header[3] >> 7 : source[3] & kFiftyFields);
  // All the application bytes must agree. The second channel is told only by the source pack; if
  // that is lost, such a frame is taken for kProfessional.
  if (std::ranges::all_of(kApplicationBytes,
                          [&](std::size_t at) { return (header[at] & kApplicationMask) == 1; })) {
    const bool twoChannels = !source.empty() && (source[3] & kSignalMask) == kSignalOfTwoChannels;
    kind.format = twoChannels ? kProfessional50 : kProfessional;
  }
  if (!control.empty())
    kind.picture = {.progressive = !(control[3] & kInterlaced),
                    .wide = (control[2] & kDisplayMask) == kWideDisplay};
  return kind;
}

std::optional<SoundOfFrame> ReadSoundOfFrame(Bytes frame) {
  const Bytes pack = FindPack(frame, kAudioSource, AudioSourcePack);
  if (pack.empty()) return std::nullopt;
  // Undoes the rate byte that WriteSoundPacks sets: 0xC0, 0xC8 and 0xD1 give 0, 1 and 2. Higher
  // values name no known rate and are refused before they are used for a lookup.
  const auto rate = static_cast<AudioRate>(pack[4] >> 3 & 7);
  if (rate > AudioRate::k32000) return std::nullopt;
  const System system = SystemOf(pack[3] & kFiftyFields);
  // A size byte of 0x54 is 20 above the minimum, so 1600 samples where the minimum is 1580.
  return SoundOfFrame{{rate, !(pack[1] & kUnlocked)},
                      system,
                      SamplesPerFrameAt(rate, system).minimum + (pack[1] & 0x3Fu)};
}

// In a subcode block each pack stands behind the three bytes that name its sync block.
Recording ReadRecording(Bytes frame) {
  Recording recording;
  const auto search = [&](std::size_t block, std::size_t gap) {
    const std::size_t step = gap + kPackBytes;
    // With a gap of 3 the packs are 8 bytes apart and six are read; without one they adjoin, and
    // fifteen take 75 bytes.
    const int packs = gap != 0 ? 6 : 15;
    for (int i = 0; i < packs; ++i)
      TakeRecordingPack(BytesAt(frame, block + kBlockIdBytes + gap + i * step, kPackBytes),
                        recording);
  };
  for (const int number : {0, 1}) search(SubcodeBlock(number), 3);
  // Searched after the subcode, so a date or time found here replaces the one from there.
  for (const int number : {0, 1, 2}) search(VauxBlock(number), 0);
  return recording;
}

}  // namespace dv
