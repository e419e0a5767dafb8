/*
 * Compares built headers with bytes written out by hand, and checks the size limit, the
 * recognition of headers for no data and the refusal of sound that a type cannot describe. Most
 * cases go through HeaderOf, which also demands that the length not depend on the totals.
 */
#include "formats/sound/file_headers.h"

#include <gtest/gtest.h>

#include "support/byte_order.h"

namespace soundfile {
namespace {

using Bytes = std::vector<u8>;
const FileSound kStereo{FileSound::kIntegers, 44100, 2, 16, 4};

Bytes HeaderOf(FourCC fileType, const FileSound& sound, DataTotals totals) {
  Bytes header, first;
  EXPECT_EQ(BuildFileHeader(fileType, sound, totals, header), kSuccess);
  // Built a second time for no data: a header that changed its length could not be replaced in
  // place once the samples are behind it.
  EXPECT_EQ(BuildFileHeader(fileType, sound, {}, first), kSuccess);
  EXPECT_EQ(header.size(), first.size());
  return header;
}

Bytes Hex(std::string_view text) {
  Bytes bytes;
  // Spaces may stand between pairs of digits but not within one, as each step takes two
  // characters.
  for (std::size_t at = 0; (at = text.find_first_not_of(' ', at)) != text.npos; at += 2)
    bytes.push_back(static_cast<u8>(std::stoi(std::string(text.substr(at, 2)), nullptr, 16)));
  return bytes;
}

TEST(SoundFileHeaders, AreTheseBytes) {
  // 176400 bytes in frames of 4 are 44100 frames, so 0xAC44 appears as the count and again in the
  // rate.
  EXPECT_EQ(HeaderOf(kAiff, kStereo, {176400}),
            Hex("464F524D 0002B13E 41494646 434F4D4D 00000012 0002 0000AC44 0010"
                "400EAC44000000000000 53534E44 0002B118 00000000 00000000"));
  EXPECT_EQ(HeaderOf(kWave, {FileSound::kIntegers, 22254.545, 1, 8, 1}, {3}),
            Hex("52494646 27000000 57415645 666D7420 10000000 0100 0100 EF560000 EF560000 0100 0800"
                "64617461 03000000"));
  EXPECT_EQ(HeaderOf(kSunAudio, {'alaw', 8000, 2, 16, 2}, {258}),
            Hex("2E736E64 00000018 00000102 0000001B 00001F40 00000002"));
}

TEST(SoundFileHeaders, AifcPadsWhatIsOddAndCountsPacketsOfUnknownSize) {
  // The packet size of 0 makes the frame count 7, the packets, whatever the 5 bytes say. The form
  // size is 96 - 8 + 5 + 1 = 94, or 0x5E.
  const FileSound sound{'abcd', 8000, 1, 16, 0, "xy", Bytes{1, 2, 3}, Bytes{4}};
  EXPECT_EQ(HeaderOf(kAiff, sound, {5, 7}),
            Hex("464F524D 0000005E 41494643 46564552 00000004 A2805140"
                "434F4D4D 0000001A 0001 00000007 0010 400BFA00000000000000 61626364 027879 00"
                "77617665 00000003 010203 00 4348414E 00000001 04 00"
                "53534E44 0000000D 00000000 00000000"));
}

TEST(SoundFileHeaders, NoSizeWrapsAtTheLimit) {
  // One of the two lengths is odd and needs the pad byte in AIFF. A size that wrapped would be
  // smaller than the data it covers.
  for (const u32 less : {0, 1}) {
    const u32 aiffBytes = MostDataBytes(54) - less, waveBytes = MostDataBytes(44) - less;
    EXPECT_GT(LoadBig<u32>(&HeaderOf(kAiff, kStereo, {aiffBytes})[4]), aiffBytes);
    EXPECT_GT(LoadLittle<u32>(&HeaderOf(kWave, kStereo, {waveBytes})[4]), waveBytes);
  }
}

TEST(SoundFileHeaders, AreKnownWhereTheyHaveNoSound) {
  const FileSound law{'ulaw', 8000, 1, 16, 1};
  for (const auto& [fileType, sound] :
       {std::pair(kAiff, kStereo), {kAiff, law}, {kWave, kStereo}, {kSunAudio, law}}) {
    EXPECT_TRUE(BeginsWithoutSound(HeaderOf(fileType, sound, {})));
    // Four bytes are one frame of kStereo, the least that makes the frame count in AIFF differ
    // from zero.
    EXPECT_FALSE(BeginsWithoutSound(HeaderOf(fileType, sound, {4})));
  }
  for (const FourCC other : {'RIFF', 'FORM'}) {  // neither WAVE nor AIFF
    // The rest is zero, also where the lengths would be, so only the missing 'data' or 'COMM' can
    // decide.
    Bytes file(kBytesThatTell);
    StoreBig(file.data(), other);
    EXPECT_FALSE(BeginsWithoutSound(file));
  }
}

TEST(SoundFileHeaders, RefuseWhatTheyCannotSay) {
  // The first three pass the common check and are refused by the writer for their type; the last
  // two fail on rate and channels.
  for (const auto& [fileType, sound] : std::initializer_list<std::pair<FourCC, FileSound>>{
           {kSunAudio, {'ima4', 8000, 1, 16, 34}},
           {kSunAudio, {FileSound::kIntegers, 8000, 1, 12, 2}},
           {kWave, {'ulaw', 8000, 1, 16, 1}},
           {kAiff, {FileSound::kIntegers, 0, 1, 16, 2}},
           {kAiff, {FileSound::kIntegers, 8000, 0, 16, 0}}}) {
    Bytes header;
    EXPECT_EQ(BuildFileHeader(fileType, sound, {}, header), kBadParameter);
    EXPECT_TRUE(header.empty());
  }
}

}  // namespace
}  // namespace soundfile
