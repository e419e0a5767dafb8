/*
 * Checks the converter against independent codecs, so that an error shared by its own encoder and
 * decoder cannot hide. One test encodes here and reads elsewhere; the others take sound written
 * elsewhere and decode it here. For lossy formats the decoded samples are compared with the other
 * reader's result, or with the original within half a quantizing step.
 */
#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/dv/libdv_testing.h"
#include "standin/sound/conversion_testing.h"

// The older converter beside readers and writers that know nothing of it.

using audio::BytesOf, audio::LivelySound, audio::SamplesOf, audio::SoundFileInMemory;

namespace {

using SoundConversionAndOthers = SoundConversionTest;

// What the library's encoders write is read by a reader that knows nothing of them.
TEST_F(SoundConversionAndOthers, AnotherReaderUnderstandsWhatTheEncodersWrite) {
  const std::vector<i16> sound = LivelySound(5000, 2);
  const struct {
    FourCC format;
    int rawFormat;
    // A null function demands exact samples, as the wide formats hold 16 bits without loss. The
    // step doubles with each segment: at magnitude 1000 A-law may be off by 16 and mu-law by 32,
    // near zero by 8 and 4.
    i32 (*mostError)(i32 magnitude);  // half a step
  } cases[] = {
      {'fl32', sndfile::kFloat32 | sndfile::kBigEndian, nullptr},
      {'fl64', sndfile::kFloat64 | sndfile::kBigEndian, nullptr},
      {'in24', sndfile::kPcm24 | sndfile::kBigEndian, nullptr},
      {'in32', sndfile::kPcm32 | sndfile::kBigEndian, nullptr},
      {'alaw', sndfile::kALaw,
       [](i32 magnitude) { return 1 << (26 - __builtin_clz(magnitude | 256)); }},
      {'ulaw', sndfile::kMuLaw,
       [](i32 magnitude) { return 1 << (26 - __builtin_clz(magnitude + 132)); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.rawFormat);
    Open(Sound('sowt', 2, 16), Sound(c.format, 2, 16));
    SoundFileInMemory file(Convert(BytesOf(sound), 10000));
    const std::vector<i16> read = file.Read(sound.size(), sndfile::kRawFile | c.rawFormat, 2);
    ASSERT_EQ(read.size(), sound.size());
    for (std::size_t i = 0; i < sound.size(); ++i)
      ASSERT_LE(std::abs(read[i] - sound[i]), c.mostError ? c.mostError(std::abs(sound[i])) : 0)
          << i << ": " << sound[i];
  }
}

TEST_F(SoundConversionAndOthers, DecodesWaveAdpcmWithTheFilesSettings) {
  const std::vector<i16> sound = LivelySound(5000, 2);
  SoundFileInMemory file;
  file.Write(sndfile::kWaveFile | sndfile::kImaAdpcm, 2, sound);
  const audio::WaveParts wave = audio::PartsOf(file.Bytes());
  // Room for one atom with the wave format in it and an atom header that closes the list. A format
  // of 20 bytes would make 36, the first size field being 28.
  Bytes chain(8 + wave.format.size() + 8);
  StoreBig(&chain[0], static_cast<u32>(8 + wave.format.size()));
  StoreBig(&chain[4], 0x6D730011);
  std::ranges::copy(wave.format, &chain[8]);
  // The closing atom is its bare header; its type stays zero from the vector's initial value.
  StoreBig(&chain[chain.size() - 8], 8);

  Open(Sound(0x6D730011, 2, 4), Sound('twos', 2, 16));
  EXPECT_EQ(HostSoundConversionSetSetting(converter, 'wave', chain.data()), kSuccess);
  Bytes converted = Convert(wave.data, 5000);
  // 'twos' is big-endian, while the samples are compared in the little-endian order of the
  // machine.
  for (std::size_t i = 0; i + 1 < converted.size(); i += 2)
    std::swap(converted[i], converted[i + 1]);
  std::vector<i16> decoded = SamplesOf(converted);
  // The last block may decode to more than was written, so a surplus is allowed and cut off.
  ASSERT_GE(decoded.size(), sound.size());
  decoded.resize(sound.size());
  // The original would not match, since ADPCM is lossy; two right decoders agree with each other
  // exactly.
  EXPECT_EQ(decoded, file.Read(sound.size()));
}

TEST_F(SoundConversionAndOthers, DecodesIma4AndG711AsAnotherReaderDoes) {
  const std::vector<i16> sound = LivelySound(64 * 50, 2);
  for (const auto& [format, coding] : {std::pair{'ima4', sndfile::kImaAdpcm},
                                       {'ulaw', sndfile::kMuLaw},
                                       {'alaw', sndfile::kALaw}}) {
    SoundFileInMemory file;
    file.Write(sndfile::kAiffFile | coding, 2, sound);
    // The sound is taken from the end of the file by its size. For 'ima4', 64 frames of two
    // channels take 68 bytes, and there are 50 such groups; G.711 takes one byte a sample.
    const auto size = static_cast<std::ptrdiff_t>(format == 'ima4' ? 50 * 68 : sound.size());
    Open(Sound(format, 2, 16), Sound('sowt', 2, 16));
    EXPECT_EQ(SamplesOf(Convert(Bytes(file.Bytes().end() - size, file.Bytes().end()), 1000)),
              file.Read(sound.size()));
  }
}

// Steps are frames of 525/60, and so end inside those of 625/50.
TEST_F(SoundConversionAndOthers, DvSoundLosesNothingInSteps) {
  for (const dv::System system : {dv::System::k525x60, dv::System::k625x50}) {
    dv::LibdvEncoder encoder(system);
    Bytes stream;
    u32 total = 0;
    for (i16 number = 1; number <= 5; ++number) {
      Bytes frame = dv::FrameWithoutSound(system);
      // Each frame carries its own number on the left channel, so a lost or doubled piece shows up
      // as a wrong value later on.
      std::vector<i16> left(2000, number), right(2000, static_cast<i16>(-10 * number));
      total += encoder.EncodeAudio(left, right, 48000, frame);
      stream.insert(stream.end(), frame.begin(), frame.end());
    }
    for (const FourCC format : {'dvca', 'vdva'}) {
      Open(Sound(format, 2, 16), Sound('sowt', 2, 16));
      const std::vector<i16> sound = SamplesOf(Convert(stream, 144000));
      ASSERT_EQ(sound.size(), 2 * total);
      // Looks 10 frames before the end of each fifth, because the DV frames need not hold equally
      // many samples. With a total of 8008 the first look is at frame 1591, and doubling the index
      // picks the left channel.
      for (u32 number = 1; number <= 5; ++number)
        EXPECT_EQ(sound[(number * total / 5 - 10) * 2], static_cast<i16>(number));
    }
  }
}

}  // namespace
