/*
 * Pulls one record at a time from the source and rewrites it at the size, channels and rate of the
 * output record. Next fills the byte buffer through Convert and Append, then points the output
 * record at it, so the bytes last until the following call. The last frame and the position behind
 * it outlive each call, which joins consecutive records without a seam.
 */
#include "standin/sound/pcm_converter.h"

#include <algorithm>

ComponentResult PcmConverter::Next(SoundBufferRecord** record) {
  data_.clear();
  // Silence takes a call of its own, and the source is not asked in it.
  if (silence_ > 0) {
    constexpr i32 kSilence[2] = {};
    for (; silence_ > 0; --silence_) Append(kSilence);
  } else {
    SoundBufferRecord* sound = nullptr;
    if (const ComponentResult error = source_.Next(&sound)) return error;
    if (sound && sound->buffer) Convert(*sound);
  }
  const u32 frameBytes = output_.sampleSize / 8u * output_.channels;
  output_.sampleCount = static_cast<u32>(data_.size() / frameBytes);
  delivered_ += output_.sampleCount;
  data_.resize(std::max<std::size_t>(data_.size(), 1));  // the end would be a null buffer
  output_.buffer = data_.data();
  *record = &output_;
  return kSuccess;
}

void PcmConverter::Convert(const SoundBufferRecord& sound) {
  constexpr u64 kOne = u64{1} << 32;
  const SampleForm form = FormOf(sound);
  // Input frames per output frame in 32.32 fixed point: from 22050 to 44100 it is half of kOne, so
  // each input frame after the first yields two. A missing rate on either side means one for one.
  const u64 step = output_.sampleRate == 0 || sound.sampleRate == 0
                       ? kOne
                       : (u64{sound.sampleRate} << 32) / output_.sampleRate;
  const u8* from = sound.buffer;
  for (u32 left = FramesIn(sound, 1, form.bytes * sound.channels); left > 0; --left) {
    i32 frame[2] = {};
    for (u32 c = 0; c < sound.channels; ++c, from += form.bytes)
      if (c < 2) frame[c] = ReadSample(form, from);
    if (sound.channels == 1) frame[1] = frame[0];

    // Frames to write lie between the last one read and this one, this one included.
    if (!started_) position_ = kOne;
    started_ = true;
    for (; position_ <= kOne; position_ += step) {
      i32 between[2];
      // The position loses two bits so that a difference of up to 2^32 times at most 2^30 still
      // fits 64 bits.
      for (u32 c = 0; c < 2; ++c)
        between[c] = static_cast<i32>(last_[c] + (i64{frame[c]} - last_[c]) *
                                                     static_cast<i64>(position_ >> 2) / (1 << 30));
      Append(between);
    }
    position_ -= kOne;
    std::copy_n(frame, 2, last_);
  }
}

void PcmConverter::Append(const i32* frame) {
  const SampleForm form = FormOf(output_);
  const std::size_t at = data_.size();
  data_.resize(at + output_.channels * form.bytes);
  if (output_.channels == 1)
    return WriteSample(form, static_cast<i32>((i64{frame[0]} + frame[1]) / 2), &data_[at]);
  for (u32 c = 0; c < output_.channels; ++c)
    WriteSample(form, frame[std::min(c, 1u)], &data_[at + c * form.bytes]);
}
