/*
 * Runs the sound component in a chain behind a source that the tests fill, and checks what each
 * pull hands on and what is left of the source's record. Frames come from libdv's encoder, several
 * of them joined in one record, so that stepping from frame to frame is tested along with
 * decoding. Most loops close the component and open the chain anew for each case, because a
 * component remembers the record it holds and the frame it decoded last.
 */
#include "codecs/audio/sound_chain_testing.h"
#include "codecs/dv/libdv_testing.h"

namespace dv {
namespace {

constexpr u32 kExtended = SoundBufferRecord::kExtended;

using Samples = std::vector<i16>;

// Values rise by 7, so a sample that is lost, doubled or moved shows. Ramp(0) runs from 0 to 13993
// and Ramp(-20000) from there to -6007; they share no value, so swapped channels show too.
Samples Ramp(int start) {
  Samples samples(2000);
  for (int i = 0; i < 2000; ++i) samples[i] = static_cast<i16>(start + 7 * i);
  return samples;
}

std::vector<u8> FrameWithSound(System system, int hertz, Samples left, Samples right) {
  std::vector<u8> frame = FrameWithoutSound(system);
  LibdvEncoder(system).EncodeAudio(left, right, hertz, frame);
  return frame;
}

class DvSound : public audio::SoundChainTest {
 protected:
  // The samples are the count of the whole record, not of one frame, and need not agree with what
  // the frames hold.
  void AddFrames(int count, u32 samples, const std::vector<u8>& frame, u32 flags = kExtended) {
    std::vector<u8> frames;
    for (int i = 0; i < count; ++i) frames.insert(frames.end(), frame.begin(), frame.end());
    source.Add('vdva', 2, 16, samples, frames, flags);
  }
};

TEST_F(DvSound, HandsOnTheSoundOfEachFrame) {
  const Samples left = Ramp(0), right = Ramp(-20000);
  struct Case {
    System system;
    int hertz, samples;
    u32 nominal;
  };
  // Without the flag the component has only the sample count to go by; with it the bytes decide
  // when the record ends.
  for (const u32 flags : {0u, kExtended})
    for (const Case& c :
         {Case{System::k525x60, 48000, 1600, 1602}, Case{System::k625x50, 44100, 1764, 1764},
          Case{System::k625x50, 32000, 1280, 1280}}) {
      HostComponentCloseInstance(component);
      OpenChain('sdec', 'vdva');
      AddFrames(3, 3 * c.nominal, FrameWithSound(c.system, c.hertz, left, right), flags);
      // The record has to name the tape's own rate, or the sound might be converted and no longer
      // equal the ramps. The cast comes before the shift because 44100 << 16 does not fit an int.
      source.buffers.back().record.base.sampleRate = static_cast<u32>(c.hertz) << 16;
      for (u32 frame = 1; frame <= 3; ++frame) {
        const SoundBufferRecord sound = Pull();
        ASSERT_EQ(result, 0);
        EXPECT_EQ(sound.format, 'sowt');
        EXPECT_EQ(sound.channels, 2);
        EXPECT_EQ(sound.sampleSize, 16);
        EXPECT_EQ(sound.flags, 0u) << "its own record has no extension";
        ASSERT_EQ(sound.sampleCount, static_cast<u32>(c.samples));
        const i16* const samples = reinterpret_cast<const i16*>(sound.buffer);
        for (int i = 0; i < c.samples; ++i) {
          ASSERT_EQ(samples[2 * i], left[i]);
          ASSERT_EQ(samples[2 * i + 1], right[i]);
        }
        // The record is counted down by the nominal number, not by the samples given: 4806 goes to
        // 3204, 1602 and 0, although each pull gave 1600.
        EXPECT_EQ(source.Given().sampleCount, (3 - frame) * c.nominal);
      }
      EXPECT_EQ(Pull().sampleCount, 0u) << "the end, handed on";
    }
}

// Further channels take a second frame, which is stepped over.
TEST_F(DvSound, GoesOnBehindBothFramesOfManyChannels) {
  const Samples left = Ramp(1), right = Ramp(-20000);
  std::vector<u8> frames = FrameWithSound(System::k525x60, 48000, left, right);
  for (int sequence = 0; sequence < 10; ++sequence)
    for (int block = 0; block < kAudioBlocks; ++block) {
      // The low five bits of the pack's fourth byte become 2, which makes DecodeAudio count two
      // frames' bytes. Each source pack is changed, so it does not matter which one is found.
      u8* const pack = &frames[sequence * kSequenceBytes + AudioBlock(block) + kBlockIdBytes];
      if (pack[0] == 0x50) pack[3] |= 2;
    }
  // The second frame is all zeros. Were it decoded as a frame of its own, it would give 1602
  // samples of silence and not the 1600 expected below.
  frames.resize(2 * frames.size());
  for (const u32 flags : {0u, kExtended}) {
    HostComponentCloseInstance(component);
    OpenChain('sdec', 'vdva');
    AddFrames(2, 2 * 1602, frames, flags);
    for (int i = 0; i < 2; ++i) {
      const SoundBufferRecord sound = Pull();
      ASSERT_EQ(sound.sampleCount, 1600u);
      // Index 2 is the left channel's second sample, 1 + 7 = 8, which silence cannot match.
      EXPECT_EQ(reinterpret_cast<const i16*>(sound.buffer)[2], left[1]);
    }
    EXPECT_EQ(Pull().sampleCount, 0u);
  }
}

// As in a file that was saved from a damaged disk: a blank frame, or the better part of the first.
TEST_F(DvSound, AHoleLeavesTheNextFramesInPlace) {
  const Samples left = Ramp(0), right = Ramp(-20000);
  for (const System system : {System::k525x60, System::k625x50})
    for (const auto& [frame, sequences] : {std::pair(1, SequenceCount(system)), {0, 7}}) {
      HostComponentCloseInstance(component);
      OpenChain('sdec', 'vdva');
      const std::vector<u8> sound = FrameWithSound(system, 48000, left, right);
      std::vector<u8> frames;
      for (int i = 0; i < 3; ++i) frames.insert(frames.end(), sound.begin(), sound.end());
      // Either the whole second frame is blanked or the first seven sequences of the first. The
      // blank frame has to count for the system of the one before: taken for 120000 bytes instead
      // of 144000, it would put the third frame in the wrong place. In the first frame the three
      // headers left decide alone.
      std::fill_n(frames.begin() + frame * sound.size(), sequences * kSequenceBytes, 0);
      // The three frames are joined already, hence a count of 1. 1920 samples a frame are too many
      // for 525x60, but the bytes are known and end the record.
      AddFrames(1, 3 * 1920, frames);
      Pull();
      Pull();
      const SoundBufferRecord last = Pull();
      // Keeps the loop below from passing on an empty or short answer.
      ASSERT_GE(last.sampleCount, 1600u);
      const i16* const samples = reinterpret_cast<const i16*>(last.buffer);
      for (u32 i = 0; i < last.sampleCount; ++i) {
        ASSERT_EQ(samples[2 * i], left[i]);
        ASSERT_EQ(samples[2 * i + 1], right[i]);
      }
    }
}

// Nothing may be read behind a buffer, and nothing in it be left out.
TEST_F(DvSound, UsesUpBuffersWhateverTheirCounts) {
  const std::vector<u8> sound = FrameWithSound(System::k525x60, 48000, Ramp(0), Ramp(0));
  struct Case {
    const char* what;
    std::vector<u8> frame;
    int frames;
    u32 count, flags;
    int pulls;
  };
  std::vector<u8> cut = sound;
  // One byte short of a frame is enough for DecodeAudio to answer nothing.
  cut.pop_back();
  // The counts are wrong in both directions: 3 * 4 * 267 = 3204 would last for only two frames of
  // 1602 where three are stored, and 100000 for far more than the two there are. The plain record
  // of 1473 is one above the nominal 1472 and still must end after one frame.
  for (const Case& c : {
           Case{"silent frames", FrameWithoutSound(System::k525x60), 2, 3204, 0, 2},
           Case{"silent frames of known size", FrameWithoutSound(System::k625x50), 2, 3840,
                kExtended, 2},
           Case{"packets of 267", sound, 3, 3 * 4 * 267, kExtended, 3},
           Case{"counts too high", sound, 2, 100000, kExtended, 2},
           Case{"one sample more", FrameWithSound(System::k525x60, 44100, Ramp(0), Ramp(0)), 1,
                1473, 0, 1},
           Case{"a cut frame", cut, 1, 1602, kExtended, 0},
       }) {
    HostComponentCloseInstance(component);
    OpenChain('sdec', 'vdva');
    AddFrames(c.frames, c.count, c.frame, c.flags);
    // A frame at 44.1 kHz or more holds at least 1452 samples, so 1400 tells a whole frame from a
    // piece.
    for (int i = 0; i < c.pulls; ++i) EXPECT_GT(Pull().sampleCount, 1400u) << c.what;
    EXPECT_EQ(Pull().sampleCount, 0u) << c.what;
    // The end is no error, not even behind a cut frame.
    EXPECT_EQ(result, 0);
    EXPECT_EQ(source.Given().sampleCount, 0u) << c.what;
  }
}

TEST_F(DvSound, DeliversOnly16BitLittleEndian) {
  OpenChain('sdec', 'dvca');
  EXPECT_EQ(source.requestedOutput.format, 'sowt');
  struct Case {
    FourCC format;
    u16 sampleSize;
    ComponentResult answer;
  };
  for (const Case& c : {Case{'sowt', 16, kSuccess}, Case{'twos', 16, kBadParameter},
                        Case{'raw ', 8, kBadParameter}}) {
    const SoundBufferRecord requested{kExtended, c.format, 2, c.sampleSize, 0, 0, nullptr, 0};
    SoundBufferRecord* actual = nullptr;
    EXPECT_EQ(CallSoundComponentSetOutput(component, &requested, &actual), c.answer);
    // Only a refusal has to fill in the description.
    if (c.answer == kSuccess) continue;
    ASSERT_NE(actual, nullptr) << "a refusal shows what it delivers";
    EXPECT_EQ(actual->format, 'sowt');
  }
  source.Add('sowt', 2, 16, 1, {1, 2, 3, 4});
  EXPECT_EQ(Pull().buffer, source.Given().buffer) << "sound that needs no decoder passes through";
}

TEST_F(DvSound, DescribesItsPackets) {
  for (const FourCC format : {'vdva', 'dvca'}) {
    HostComponentCloseInstance(component);
    OpenChain('sdec', format);
    PacketFormatInfo info{};
    EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'cmfa', &info), kSuccess);
    EXPECT_EQ(info.format, format);
    EXPECT_EQ(info.compressionId, format == 'vdva' ? -2 : -1);
    EXPECT_EQ(info.samplesPerPacket, 267);
    EXPECT_EQ(info.bytesPerPacket, 30000);

    // SetInfo keeps what it is given, so the new 1920 comes back, but a record size above that of
    // the structure, such as 100, is cut to it.
    info.samplesPerPacket = 1920;
    info.recordSize = 100;
    EXPECT_EQ(CallSoundComponentSetInfo(component, 0, 'cmfa', &info), kSuccess);
    EXPECT_EQ(CallSoundComponentGetInfo(component, 0, 'cmfa', &info), kSuccess);
    EXPECT_EQ(info.samplesPerPacket, 1920);
    EXPECT_EQ(info.recordSize, sizeof info);
  }
}

}  // namespace
}  // namespace dv
