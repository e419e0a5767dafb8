/*
 * Runs the matrix mixer through its component calls. The fixture feeds it planar input whose
 * channels hold distinct constants, so a result shows by arithmetic which inputs reached an output
 * and at what level. Open leaves the crossings at 0, and the tests set those that they need. The
 * tests cover the product of levels, the limits on frames and properties, and output into lent
 * memory.
 */
#include "host/audio_mixer_calls.h"
#include "standin/sound/audio_testing.h"

namespace {

class MatrixMixer : public HostTest {
 protected:
  void TearDown() override {
    HostComponentCloseInstance(mixer);
    HostTest::TearDown();
  }

  // Input k is k + 1 throughout; all levels but those of the crossings are 1.
  void Open(u32 inputs, u32 outputs) {
    mixer = HostComponentOpenDefault('aumx', 'mxmx');
    input = PlanarBuffers(inputs, 5000);
    for (u32 k = 0; k < inputs; ++k) std::ranges::fill(input.channels[k], k + 1);
    // Hands over the buffer pointers, not samples. It ignores the time and the frame count, so a
    // render starts at the beginning of the 5000 frames again.
    const AudioMixerInputProc give = [](void* refCon, u32*, const AudioTimeStamp*, u32, u32,
                                        SoundBufferList* data) -> AudioStatus {
      std::copy_n(+static_cast<PlanarBuffers*>(refCon)->List()->buffers, data->count,
                  +data->buffers);
      return kSuccess;
    };
    ASSERT_EQ(Set(kMixerElementCount, kMixerInput, 1), kSuccess);
    ASSERT_EQ(Set(kMixerFormat, kMixerInput, Pcm(32, kCanonical, inputs)), kSuccess);
    ASSERT_EQ(Set(kMixerFormat, kMixerOutput, Pcm(32, kCanonical, outputs)), kSuccess);
    ASSERT_EQ(Set(kMixerInputProc, kMixerGlobal, AudioMixerInputRecord{give, &input}), kSuccess);
    ASSERT_EQ(CallAudioMixerInitialize(mixer), kSuccess);
    SetLevel(kAllChannels, kAllChannels, 1);
    for (u32 k = 0; k < inputs; ++k) SetLevel(k, kAllChannels, 1);
    for (u32 k = 0; k < outputs; ++k) SetLevel(kAllChannels, k, 1);
  }
  template <class T>
  ComponentResult Set(u32 property, u32 scope, const T& value) {
    return CallAudioMixerSetProperty(mixer, property, scope, 0, &value, sizeof value);
  }
  ComponentResult SetLevel(u32 in, u32 out, f32 level) {
    return CallAudioMixerSetParameter(mixer, kMixerLevel, kMixerGlobal, MixerElement(in, out),
                                      level, 0);
  }
  ComponentResult Render(u32 frames, SoundBufferList* output) {
    u32 actions = 0;
    const AudioTimeStamp time{};
    return CallAudioMixerRender(mixer, &actions, &time, 0, frames, output);
  }

  Instance mixer = 0;
  PlanarBuffers input{0, 0};
};

TEST_F(MatrixMixer, MultipliesAllFourLevels) {
  Open(128, 2);
  SetLevel(0, 0, 1);
  SetLevel(127, 0, 0.25);
  SetLevel(2, 1, 1);
  PlanarBuffers output(2, 3);
  EXPECT_EQ(Render(2, output.List()), kSuccess);
  // The first output is 1 * 1 + 128 * 0.25 = 33, the second is input 2 with 3 * 1. The third frame
  // was not rendered and keeps its 0.
  EXPECT_EQ(output.channels, (std::vector<std::vector<f32>>{{33, 33, 0}, {3, 3, 0}}));

  SetLevel(kAllChannels, kAllChannels, 2);
  SetLevel(127, kAllChannels, 0.5);
  SetLevel(kAllChannels, 1, -1);
  EXPECT_EQ(Render(3, output.List()), kSuccess);
  // Now 2 * (1 + 128 * 0.5 * 0.25) = 34 and 2 * -1 * 3 = -6.
  EXPECT_EQ(output.channels, (std::vector<std::vector<f32>>{{34, 34, 34}, {-6, -6, -6}}));

  f32 level = 0;
  EXPECT_EQ(CallAudioMixerGetParameter(mixer, 0, 0, MixerElement(127, 0), &level), kSuccess);
  EXPECT_EQ(level, 0.25);
  // Inputs go from 0 to 127.
  EXPECT_EQ(SetLevel(128, 0, 1), kBadParameter);
  EXPECT_EQ(Render(4, output.List()), kBadParameter);
}

TEST_F(MatrixMixer, GrowsItsSliceAndLendsItsMemory) {
  Open(2, 1);
  SetLevel(1, 0, 1);
  int heard = 0;
  CallAudioMixerAddPropertyCallback(
      mixer, kMixerSliceFrames,
      [](void* count, Instance, u32, u32, u32) -> AudioStatus {
        // The count is returned as a status too, which does not reach the caller that sets the
        // property.
        return ++*static_cast<int*>(count);
      },
      &heard);
  SoundBufferList list{1, {{1, 0, nullptr}}};
  // More than the 4096 frames that a slice has at first.
  EXPECT_EQ(Render(5000, &list), kBadParameter);
  EXPECT_NE(Set(kMixerSliceFrames, kMixerGlobal, 6000), kSuccess);
  CallAudioMixerUninitialize(mixer);
  EXPECT_EQ(Set(kMixerSliceFrames, kMixerGlobal, 6000), kSuccess);
  EXPECT_EQ(Set(kMixerFormat, kMixerInput, Pcm(16, kSignedLittle, 2)), kBadSoundFormat);
  EXPECT_EQ(Set(99, kMixerGlobal, 0), kPropertyUnknown);
  // The refused attempt on the slice size was not announced.
  EXPECT_EQ(heard, 1);
  CallAudioMixerInitialize(mixer);

  EXPECT_EQ(Render(5001, &list), kBadParameter) << "the input has fewer";
  ASSERT_EQ(Render(5000, &list), kSuccess);
  ASSERT_EQ(list.buffers[0].byteSize, 20000u);
  // Input 0 has no level at its crossing, so what remains is input 1 with its value 2.
  EXPECT_EQ(static_cast<const f32*>(list.buffers[0].data)[4999], 2);
}

}  // namespace
