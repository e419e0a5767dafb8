/*
 * Lays out the bytes that go before the samples in AIFF, AIFC, WAVE and Sun audio files, and tells
 * whether a file starts with such a header for no data. BuildFileHeader checks rate and channels,
 * gives a ByteWriter over a zeroed buffer to the writer for the type, and cuts the buffer to what
 * was written. The sizes come from the totals alone, so a header can be built before its samples
 * exist and again when their number is known. BeginsWithoutSound looks for zero lengths at the
 * offsets where these writers put them.
 */
#include "formats/sound/file_headers.h"

#include <cmath>

#include "support/byte_reader.h"
#include "support/byte_writer.h"

namespace soundfile {
namespace {

constexpr u32 kChunkHeaderSize = 8;

// Rounds to the nearest whole rate: 22254.545 becomes 22255. The upper bound in BuildFileHeader
// keeps the cast in range.
u32 WholeRate(const FileSound& sound) { return static_cast<u32>(sound.sampleRate + 0.5); }

// 80-bit IEEE: a biased exponent, and a mantissa with its leading one. For a positive value.
void WriteExtended(ByteWriter& writer, f64 value) {
  constexpr int kBias = 16383;
  int exponent = 0;
  // frexp gives a fraction from 0.5 up to 1, but the format counts from 1 up to 2, hence the
  // exponent less one. 44100 is about 0.673 * 2^16, so the exponent field is 15 + 16383 = 0x400E
  // and the mantissa begins with 0xAC44.
  const f64 fraction = std::frexp(value, &exponent);
  writer.Big(static_cast<u16>(exponent - 1 + kBias));
  writer.Big(static_cast<u64>(std::ldexp(fraction, 64)));
}

// Its size is filled in when the body is written.
template <class Body>
void WriteChunk(ByteWriter& writer, FourCC id, const Body& body) {
  writer.Big(id);
  ByteWriter size(writer.Reserve(sizeof(u32)));
  const std::size_t begin = writer.Position();
  body();
  // Taken before the pad byte, which the size must leave out: a body of 3 bytes gets a size of 3
  // and then one zero.
  size.Big(static_cast<u32>(writer.Position() - begin));
  writer.Fill(writer.Position() % 2, 0);
}

void WriteCommonChunk(ByteWriter& writer, const FileSound& sound, DataTotals totals) {
  WriteChunk(writer, 'COMM', [&] {
    writer.Big(static_cast<u16>(sound.channels));
    writer.Big(sound.packetBytes ? totals.bytes / sound.packetBytes : totals.packets);
    writer.Big(static_cast<u16>(sound.sampleBits));
    WriteExtended(writer, sound.sampleRate);
    // Plain integers end here, after 18 bytes. AIFC goes on with the coding and a name whose
    // length has one byte, hence the cut at 255 letters.
    if (sound.coding == FileSound::kIntegers) return;

    const std::string_view name = std::string_view(sound.codingName).substr(0, UINT8_MAX);
    writer.Big(sound.coding);
    writer.Big(static_cast<u8>(name.size()));
    for (const char letter : name) writer.Big(static_cast<u8>(letter));
    writer.Fill(writer.Position() % 2, 0);  // unlike a chunk's own pad byte, this one is counted
  });
}

Status WriteAiffHeader(ByteWriter& writer, const FileSound& sound, DataTotals totals) {
  constexpr u32 kAifcVersion1 = 0xA2805140, kOffsetAndBlockSize = 8;
  const bool isAifc = sound.coding != FileSound::kIntegers;
  writer.Big<FourCC>('FORM');
  ByteWriter formSize(writer.Reserve(sizeof(u32)));
  writer.Big<FourCC>(isAifc ? 'AIFC' : 'AIFF');
  if (isAifc) WriteChunk(writer, 'FVER', [&] { writer.Big(kAifcVersion1); });
  WriteCommonChunk(writer, sound, totals);
  if (sound.codecSettings) WriteChunk(writer, 'wave', [&] { writer.Bytes(*sound.codecSettings); });
  if (sound.channelLayout) WriteChunk(writer, 'CHAN', [&] { writer.Bytes(*sound.channelLayout); });
  // WriteChunk would count only what stands in the header, but the samples that follow belong to
  // this chunk too.
  writer.Big<FourCC>('SSND');
  writer.Big(kOffsetAndBlockSize + totals.bytes);
  writer.Fill(kOffsetAndBlockSize, 0);
  // Counts what lies behind the first 8 bytes, samples and pad byte included: a header of 54 bytes
  // and 176400 of data give 176446.
  formSize.Big(static_cast<u32>(writer.Position()) - kChunkHeaderSize + totals.bytes +
               PaddingBehind(kAiff, totals.bytes));
  return kSuccess;
}

Status WriteWaveHeader(ByteWriter& writer, const FileSound& sound, DataTotals totals) {
  constexpr u32 kHeaderSize = 44, kFormatSize = 16;
  constexpr u16 kIntegerPcm = 1;
  const u32 frameBytes = sound.sampleBits / 8 * sound.channels;
  // Refused before the first byte is written, so that the header comes out empty. The frame size
  // has to fit a field of 16 bits.
  if (sound.coding != FileSound::kIntegers || frameBytes == 0 || frameBytes > UINT16_MAX)
    return kBadParameter;
  writer.Big<FourCC>('RIFF');
  writer.Little(kHeaderSize - kChunkHeaderSize + totals.bytes);
  writer.Big<FourCC>('WAVE');
  writer.Big<FourCC>('fmt ');
  writer.Little(kFormatSize);
  writer.Little(kIntegerPcm);
  writer.Little(static_cast<u16>(sound.channels));
  writer.Little(WholeRate(sound));
  writer.Little(frameBytes * WholeRate(sound));
  writer.Little(static_cast<u16>(frameBytes));
  writer.Little(static_cast<u16>(sound.sampleBits));
  writer.Big<FourCC>('data');
  writer.Little(totals.bytes);
  return kSuccess;
}

std::optional<u32> SunEncodingOf(const FileSound& sound) {
  constexpr FourCC kIntegers = FileSound::kIntegers;
  constexpr struct {
    FourCC coding;
    u32 bits, encoding;
  } kEncodings[] = {{'ulaw', 0, 1},     {kIntegers, 8, 2}, {kIntegers, 16, 3}, {kIntegers, 24, 4},
                    {kIntegers, 32, 5}, {'fl32', 0, 6},    {'fl64', 0, 7},     {'alaw', 0, 27}};
  // A row with 0 bits takes its coding at whatever sample size is stated; integers need the exact
  // size, so 12 bits find no row.
  for (const auto& row : kEncodings)
    if (row.coding == sound.coding && (row.bits == 0 || row.bits == sound.sampleBits))
      return row.encoding;
  return std::nullopt;
}

Status WriteSunHeader(ByteWriter& writer, const FileSound& sound, DataTotals totals) {
  constexpr u32 kMagic = '.snd', kHeaderSize = 24;
  const std::optional<u32> encoding = SunEncodingOf(sound);
  if (!encoding) return kBadParameter;
  for (const u32 field :
       {kMagic, kHeaderSize, totals.bytes, *encoding, WholeRate(sound), sound.channels})
    writer.Big(field);
  return kSuccess;
}

}  // namespace

Status BuildFileHeader(FourCC fileType, const FileSound& sound, DataTotals totals,
                       std::vector<u8>& header) {
  constexpr std::size_t kRoomForFields = 512;  // with the longest name
  header.clear();
  if (!HasFileHeader(fileType)) return kSuccess;
  // Written as a negation so that a rate that is not a number fails as well. WriteExtended relies
  // on the rate being positive.
  if (sound.channels == 0 || sound.channels > INT16_MAX ||
      !(sound.sampleRate >= 1 && sound.sampleRate < 0x1p31))
    return kBadParameter;

  const auto sizeOf = [](const auto& bytes) { return bytes ? bytes->size() : 0; };
  header.resize(kRoomForFields + sizeOf(sound.codecSettings) + sizeOf(sound.channelLayout));
  ByteWriter writer(header);
  const Status status = fileType == kAiff   ? WriteAiffHeader(writer, sound, totals)
                        : fileType == kWave ? WriteWaveHeader(writer, sound, totals)
                                            : WriteSunHeader(writer, sound, totals);
  header.resize(writer.Position());
  return status;
}

bool BeginsWithoutSound(std::span<const u8> file) {
  const auto has = [&](std::size_t offset, u32 value) {
    ByteReader reader(file);
    reader.Seek(offset);
    return reader.Big<u32>() == value && reader.Ok();
  };
  // Zero reads the same in both byte orders, so the little-endian size in WAVE needs no case of
  // its own. AIFC has its frame count 12 bytes later than AIFF because the 'FVER' chunk comes
  // first.
  return (has(0, 'RIFF') && has(36, 'data') && has(40, 0)) ||
         (has(0, 'FORM') && has(12, 'COMM') && has(22, 0)) ||
         (has(0, 'FORM') && has(24, 'COMM') && has(34, 0)) ||  // AIFC
         (has(0, '.snd') && has(8, 0));
}

}  // namespace soundfile
