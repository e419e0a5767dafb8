/*
 * Runs the decoders in a chain whose source gives out the records that a test has queued with
 * source.Add, and compares what Pull and PullAll bring with samples worked out by hand or by
 * another decoder. Settings such as byte order and block size go in beforehand as a chain of
 * atoms, through SetWave or SetWaveFormat. They last as long as the component, as does a partly
 * used record, so most loops close it and open a new chain for the next case.
 */
#include <random>

#include "codecs/audio/ima_adpcm.h"
#include "codecs/audio/sound_chain_testing.h"
#include "codecs/audio/sound_file_testing.h"
#include "codecs/audio/sounds_testing.h"
#include "codecs/audio/wave_chain.h"
#include "codecs/audio/wide_pcm.h"
#include "host/owned_handle.h"

namespace audio {
namespace {

using Bytes = std::vector<u8>;

constexpr FourCC kIma = 0x6D730011, kMsAdpcm = 0x6D730002;

class SoundDecoder : public SoundChainTest {
 protected:
  // Frames of 0 leave the limit to the component. The member actual is filled in only on refusal.
  ComponentResult RequestOutput(FourCC format, u16 sampleSize, u32 frames = 0) {
    const SoundBufferRecord requested{0x4000, format, 1, sampleSize, 0, frames, nullptr, 0};
    return CallSoundComponentSetOutput(component, &requested, &actual);
  }

  // Puts the chain in a locked handle, so that the component can find its length.
  ComponentResult SetWave(const Bytes& chain) {
    // Handle and lock end with this call, so the component has to take over what it needs before
    // it returns.
    OwnedHandle handle;
    HostHandleFromBytes(chain.data(), handle.Out(), static_cast<u32>(chain.size()));
    const HandleLock lock(handle.Get());
    return CallSoundComponentSetInfo(component, 0, 'wave', *handle.Get());
  }
  ComponentResult SetWaveFormat(FourCC code, const Bytes& record) {
    AtomBuilder chain;
    chain.Add(code, record);
    chain.Add(0, {});
    return SetWave(chain.Bytes());
  }

  SoundBufferRecord* actual = nullptr;
};

TEST_F(SoundDecoder, WideFormsComeBack) {
  const std::vector<i16> sound = LivelySound(3000, 2);
  const struct {
    FourCC format;
    WideForm form;
    i32 tolerance;  // floats have 32767 steps to full scale where encoders count 32768
  } cases[] = {{'fl32', WideForm::kFloat32, 1},
               {'fl64', WideForm::kFloat64, 1},
               {'in24', WideForm::kInteger24, 0},
               {'in32', WideForm::kInteger32, 0}};
  for (const auto& c : cases)
    for (const std::endian order : {std::endian::big, std::endian::little}) {
      HostComponentCloseInstance(component);
      OpenChain('sdec', c.format);
      // Opening the chain sets the source, and a decoder's SetSource passes a wish for output on
      // to it.
      EXPECT_EQ(source.requestedOutput.format, 'sowt');
      EXPECT_EQ(SetWave(PcmWaveChain(c.format, order)), 0);
      Bytes wide(sound.size() * BytesPerSample(c.form));
      WidenPcm(BytesOf(sound), 16, c.form, order, wide);
      // The record says 16 bits whatever the width of the packed samples; the format alone tells
      // that.
      source.Add(c.format, 2, 16, 3000, wide);
      const std::vector<i16> decoded = SamplesOf(PullAll());
      ASSERT_EQ(decoded.size(), sound.size());
      for (std::size_t i = 0; i < sound.size(); ++i)
        ASSERT_NEAR(decoded[i], sound[i], c.tolerance) << i;
    }
}

TEST_F(SoundDecoder, HandsOutAsManyFramesAsWereRequested) {
  OpenChain('sdec', 'in24');
  const struct { u32 requested, given; } cases[] = {{100, 100}, {5000, 1024}, {0, 1024}};
  for (const auto& c : cases) {
    EXPECT_EQ(RequestOutput('sowt', 16, c.requested), 0);
    // One frame more than may be given: the first call stops at the limit, the second brings the
    // rest and leaves nothing for the next case.
    source.Add('in24', 1, 16, c.given + 1, Bytes(3 * (c.given + 1)));
    EXPECT_EQ(Pull().sampleCount, c.given);
    EXPECT_EQ(Pull().sampleCount, 1u);
  }
}

TEST_F(SoundDecoder, TakesTheEndFirstWhenTheSourcePlaysBackwards) {
  OpenChain('sdec', 'in32');
  RequestOutput('raw ', 8, 2);
  // Without settings the integers are read as big-endian, so 01000000 becomes 0x81 in 8 bits with
  // 128 as silence. With a limit of 2 the calls give frames 4 and 5, then 2 and 3, then 1; within
  // a call the order stays forward.
  source.Add('in32', 1, 16, 5, FromHex("0100000002000000030000000400000005000000"), 0x10000);
  EXPECT_EQ(PullAll(), FromHex("8485"
                               "8283"
                               "81"));
}

TEST_F(SoundDecoder, AcceptsOnlyWhatItCanMake) {
  const struct {
    FourCC format;
    u16 sampleSize;
    bool wideAccepts, imaAccepts, msAdpcmAccepts;
  } cases[] = {{'raw ', 8, true, true, false},    {'sowt', 16, true, true, true},
               {'twos', 16, false, false, false}, {'raw ', 16, false, false, false},
               {'sowt', 8, false, false, false},  {'sowt', 24, false, false, false},
               {'sowt', 32, false, false, false}, {0, 0, false, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.sampleSize);
    // SoundDecoder::SetOutput takes 'raw ' of 8 bits, so the refusal for MS ADPCM is that
    // decoder's own.
    for (const auto& [decoder, accepts] : {std::pair<FourCC, bool>{'fl32', c.wideAccepts},
                                           {kIma, c.imaAccepts},
                                           {kMsAdpcm, c.msAdpcmAccepts}}) {
      HostComponentCloseInstance(component);
      OpenChain('sdec', decoder);
      actual = nullptr;
      EXPECT_EQ(RequestOutput(c.format, c.sampleSize), accepts ? 0 : kBadParameter);
      EXPECT_EQ(actual != nullptr, !accepts);
    }
  }
}

TEST_F(SoundDecoder, KeepsTheFloatScale) {
  OpenChain('sdec', 'fl32');
  const FloatScaleRecord scale{2.0, 0.5, 3.0, 4.0};
  FloatScaleRecord read{};
  EXPECT_EQ(CallSoundComponentSetInfo(component, 0, 'flap', &scale), 0);
  EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'flap', &read), 0);
  EXPECT_EQ(read.secondOffset, 4.0);
  source.Add('fl32', 1, 16, 1, FromHex("40200000"));  // 2.5
  EXPECT_EQ(PullAll(), FromHex("ff7f"));
}

TEST_F(SoundDecoder, RefusesSoundOfAnotherFormat) {
  OpenChain('sdec', 'fl64');
  for (const auto& [format, channels] :
       {std::pair<FourCC, u16>{'fl32', 1}, {'fl64', 0}, {'fl64', 3}}) {
    source.Add(format, channels, 16, 4, Bytes(16));
    // No new chain is needed between the cases: a record that SetUp refuses is dropped, and the
    // next call pulls the next one.
    Pull();
    EXPECT_EQ(result, kBadSoundFormat);
  }
}

TEST_F(SoundDecoder, DecodesWaveFilesByTheirFormatRecord) {
  const struct {
    FourCC code;
    int fileFormat;
  } cases[] = {{kIma, sndfile::kWaveFile | sndfile::kImaAdpcm},
               {kMsAdpcm, sndfile::kWaveFile | sndfile::kMsAdpcm}};
  for (const auto& c : cases)
    for (const u16 channels : {1, 2}) {
      const std::vector<i16> sound = LivelySound(20000, channels);
      SoundFileInMemory file;
      file.Write(c.fileFormat, channels, sound);
      const WaveParts wave = PartsOf(file.Bytes());
      // In a WAVE format record the block size stands at byte 12 and the number of frames in a
      // block at byte 18.
      const u32 blockBytes = LoadLittle<u16>(&wave.format[12]);
      const u32 blockFrames = LoadLittle<u16>(&wave.format[18]);

      HostComponentCloseInstance(component);
      OpenChain('sdec', c.code);
      EXPECT_EQ(SetWaveFormat(c.code, wave.format), 0);
      EXPECT_EQ(RequestOutput('sowt', 16), 0);
      // In buffers of three blocks, each with a rest that is none.
      for (std::size_t at = 0; at < wave.data.size(); at += 3 * blockBytes) {
        const std::size_t end = std::min(at + 3 * blockBytes, wave.data.size());
        // For blocks of f frames a full buffer claims 3 * f + f / 2 frames but has bytes for 3 *
        // f. The flag 0x4000 is not set, so it is the division into whole packets that must leave
        // the half block out.
        source.Add(c.code, channels, 16,
                   static_cast<u32>((end - at) / blockBytes * blockFrames + blockFrames / 2),
                   {wave.data.begin() + static_cast<std::ptrdiff_t>(at),
                    wave.data.begin() + static_cast<std::ptrdiff_t>(end)});
      }
      std::vector<i16> decoded = SamplesOf(PullAll());
      ASSERT_GE(decoded.size(), sound.size());
      decoded.resize(sound.size());
      // The coding loses detail, so the measure is what the file library decodes from the same
      // blocks, not the sound that went in.
      EXPECT_EQ(decoded, file.Read(sound.size()));
    }
}

// Chains that end with zeros, or with less than the last atom says.
TEST_F(SoundDecoder, UsesWhatStandsBeforeDamage) {
  OpenChain('sdec', 'in24');
  // The first atom, 10 bytes long, is whole; the zeros after it are the damage. The call fails,
  // yet the byte order from that atom holds: 00 34 12 is read as 0x123400 and gives 0x1234.
  EXPECT_EQ(SetWave(FromHex("0000000a656e64610001"
                            "0000000000000000")),
            kBadAtom);
  source.Add('in24', 1, 16, 1, {0, 0x34, 0x12});
  EXPECT_EQ(PullAll(), FromHex("3412"));

  HostComponentCloseInstance(component);
  OpenChain('sdec', kIma);
  // The format atom has 16 bytes of data and so no frame count, which would stand at byte 18. The
  // 249 follows from 256 bytes for two channels: (256 / 2 - 4) * 2 + 1. The atom after it claims
  // 16 bytes and has 8.
  EXPECT_EQ(SetWave(FromHex("000000186d730011"
                            "1100020080bb00000000000000010400"
                            "0000001078787878")),
            kBadAtom);
  PacketFormatInfo info{};
  CallSoundComponentGetInfo(component, 0, 'cmfa', &info);
  EXPECT_EQ(info.samplesPerPacket, 249);
}

TEST_F(SoundDecoder, HandsOutAsManyBlocksAsFitACall) {
  // As many blocks go out as fit whole under the limit: 8 stereo IMA blocks make 1992 frames,
  // where a ninth would make 2241.
  const struct {
    FourCC code;
    u16 channels, blockBytes, blockFrames;
    u32 given;
  } cases[] = {{kIma, 1, 1024, 2041, 2041},
               {kIma, 2, 256, 249, 8 * 249},
               {kMsAdpcm, 1, 256, 500, 4 * 500},
               {kMsAdpcm, 2, 1024, 1012, 2 * 1012},
               {kMsAdpcm, 1, 2048, 4084, 4084}};  // more than a call's usual frames in one block
  for (const auto& c : cases) {
    SCOPED_TRACE(c.blockFrames);
    HostComponentCloseInstance(component);
    OpenChain('sdec', c.code);
    Bytes record(22);
    StoreLittle(&record[2], c.channels);
    StoreLittle(&record[12], c.blockBytes);
    StoreLittle(&record[14], u16{4});
    StoreLittle(&record[18], c.blockFrames);
    EXPECT_EQ(SetWaveFormat(c.code, record), 0);
    source.Add(c.code, c.channels, 16, 10u * c.blockFrames, Bytes(10 * c.blockBytes));
    EXPECT_EQ(Pull().sampleCount, c.given);
  }
}

TEST_F(SoundDecoder, BlocksMustFitTheSourcesChannelsAndTheOutput) {
  for (const FourCC code : {kIma, kMsAdpcm}) {
    HostComponentCloseInstance(component);
    OpenChain('sdec', code);
    RequestOutput('sowt', 16);
    source.Add(code, 2, 16, 2041, Bytes(1024));  // the blocks are mono until a chain says more
    Pull();
    EXPECT_EQ(result, kBadSoundFormat);

    Bytes record(22);
    StoreLittle(&record[2], u16{1});
    StoreLittle(&record[12], u16{8192});
    StoreLittle(&record[14], u16{4});
    StoreLittle(&record[18], u16{16000});
    // 16000 frames of 16 bits would be 32000 bytes, more than the 16384 of a decoder's pcm_, so
    // such sizes are refused when they are set, before any sound comes.
    EXPECT_EQ(SetWaveFormat(code, record), kBadSoundFormat);
    EXPECT_EQ(SetWaveFormat('frma', FromHex("666c3332")), kBadSoundFormat);
  }
}

// Counts come from files. Where the source tells how many bytes there are, those decide.
TEST_F(SoundDecoder, TakesNoMoreThanTheSourcesBufferHolds) {
  // 1500 bytes hold one IMA block of 1024, 255 fall one short of an MS ADPCM block of 256, and 23
  // make 7 samples of 3 bytes.
  const struct {
    FourCC format;
    u32 counted, held, bytes;
  } cases[] = {{kIma, 2 * 2041, 2041, 1500}, {kMsAdpcm, 500, 0, 255}, {'in24', 1000, 7, 23}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bytes);
    HostComponentCloseInstance(component);
    OpenChain('sdec', c.format);
    RequestOutput('sowt', 16);
    source.Add(c.format, 1, 16, c.counted, Bytes(c.bytes), 0x4000);
    EXPECT_EQ(PullAll().size(), 2 * c.held);
  }
}

// What is left of a buffer was counted in the blocks before.
TEST_F(SoundDecoder, NewBlockSizesBeginWithTheNextBuffer) {
  for (const FourCC code : {kIma, kMsAdpcm}) {
    HostComponentCloseInstance(component);
    OpenChain('sdec', code);
    RequestOutput('sowt', 16);
    constexpr u16 kBlockBytes = 32;
    // For one 32-byte mono block, (32 - 4) * 2 + 1 = 57 and (32 - 7) * 2 + 2 = 52.
    const u16 blockFrames = code == kIma ? 57 : 52;
    PacketFormatInfo former{};
    CallSoundComponentGetInfo(component, 0, 'cmfa', &former);
    source.Add(code, 1, 16, 8u * former.samplesPerPacket, Bytes(8 * former.bytesPerFrame), 0x4000);
    const u32 given = Pull().sampleCount;
    // What is left shows in the source's own record, which the decoder counts down in place.
    EXPECT_EQ(*BytesLeftIn(source.Given()),
              (8 - given / former.samplesPerPacket) * former.bytesPerFrame);

    Bytes record(22);
    StoreLittle(&record[2], u16{1});
    StoreLittle(&record[12], kBlockBytes);
    StoreLittle(&record[14], u16{4});
    StoreLittle(&record[18], blockFrames);
    EXPECT_EQ(SetWaveFormat(code, record), 0);
    source.Add(code, 1, 16, blockFrames, Bytes(kBlockBytes), 0x4000);
    // Just the new block is heard; the blocks left from before are dropped, not read at the new
    // size.
    EXPECT_EQ(PullAll().size(), 2u * blockFrames);
  }
}

// Damaged chains and blocks of every kind end in an error or in some sound.
TEST_F(SoundDecoder, SurvivesDamagedFiles) {
  std::mt19937 random(3);
  for (const auto& [code, fileFormat] :
       {std::pair<FourCC, int>{kIma, sndfile::kWaveFile | sndfile::kImaAdpcm},
        {kMsAdpcm, sndfile::kWaveFile | sndfile::kMsAdpcm}}) {
    SoundFileInMemory file;
    file.Write(fileFormat, 2, LivelySound(5000, 2));
    const WaveParts wave = PartsOf(file.Bytes());
    AtomBuilder whole;
    whole.Add(code, wave.format);
    whole.Add(0, {});
    int accepted = 0;
    for (int round = 0; round < 2000; ++round) {
      Bytes chain = whole.Bytes();
      // A third of the rounds change no byte here, and every fourth round is cut short below, so
      // about 500 of the 2000 chains stay whole.
      for (u32 i = random() % 3; i > 0; --i)
        chain[random() % chain.size()] = static_cast<u8>(random());
      if (round % 4 == 0) chain.resize(random() % chain.size());
      HostComponentCloseInstance(component);
      OpenChain('sdec', code);
      accepted += SetWave(chain) == 0;
      RequestOutput('sowt', 16);

      PacketFormatInfo info{};
      info.recordSize = sizeof info;
      // Asks which sizes the decoder ended up with, so that the data make two full packets of them
      // and get as far as Decode.
      CallSoundComponentGetInfo(component, 0, 'cmfa', &info);
      Bytes data(2 * info.bytesPerFrame);
      for (u8& byte : data) byte = static_cast<u8>(random() >> 5);
      const u16 channels = info.bytesPerFrame / info.bytesPerPacket == 2 ? 2 : 1;
      source.Add(code, channels, 16, 2u * info.samplesPerPacket, data);
      while (Pull().sampleCount > 0) {
      }
    }
    // Both outcomes must be common, or the loop would try only one of them.
    EXPECT_GT(accepted, 100);
    EXPECT_LT(accepted, 1900);
  }
}

}  // namespace
}  // namespace audio
