/*
 * Holds the samples of each channel as floats in a window of several frames. Append adds new PCM
 * at the fill mark, and DropFrame moves the window on by a frame.
 */
#include "codecs/audio/qdm2/sample_window.h"

#include <algorithm>

#include "support/byte_order.h"

namespace audio::qdm2 {

SampleWindow::SampleWindow(const Settings& settings)
    : channels_(settings.channels),
      frame_(settings.FrameSamples()),
      size_(kFrames * frame_),
      lead_(2 * settings.StepSamples()),
      samples_(channels_ * size_) {}

void SampleWindow::Append(std::span<const u8> pcm, std::endian order) {
  const std::size_t stride = channels_ * sizeof(i16);
  // Whatever does not fit, or is not a whole sample of all channels, is left out without notice.
  const int count = static_cast<int>(std::min<std::size_t>(pcm.size() / stride, Room()));
  for (int channel = 0; channel < channels_; ++channel) {
    const std::span<f32> to = Samples(channel, filled_ - lead_, count);
    for (int i = 0; i < count; ++i) {
      const u8* const from = &pcm[i * stride + channel * sizeof(i16)];
      // Added, since tones may have been taken out of the silence that stood here.
      to[i] += order == std::endian::big ? LoadBig<i16>(from) : LoadLittle<i16>(from);
    }
  }
  filled_ += count;
}

void SampleWindow::DropFrame() {
  for (int channel = 0; channel < channels_; ++channel) {
    const std::span<f32> all = Samples(channel, -lead_, size_);
    // The end must be zero again, because Append adds to what stands there.
    std::fill(std::shift_left(all.begin(), all.end(), frame_), all.end(), 0.0f);
  }
  // At the end of a sound, less than a frame may be left to drop.
  filled_ = std::max(filled_ - frame_, 0);
}

}  // namespace audio::qdm2
