/*
 * Joins a sample chain to an encoder and keeps track of whether a run is going on. Write starts a
 * run when needed and pushes sound through to the encoder, whose queue the caller empties. Changes
 * that the running stages cannot take go through End first, so that sound already given is
 * finished under the old settings. Stop halts both halves and leaves the queue alone.
 */
#include "standin/sound/chain/sound_chain.h"

Status SoundChain::Open(const StreamFormatRecord& input, const StreamFormatRecord& output) {
  if (!AreUsableChannels(output.channelsPerFrame)) return kBadSoundFormat;
  if (const Status status = samples_.Open(input)) return status;
  if (const Status status = encoder_.Open(output)) return status;
  // Comes last, since its check reads the format of the opened decoder.
  return SetOutputRate(output.sampleRate);
}

Status SoundChain::SetMix(ChannelMix mix) {
  // A mix with as many outputs as before goes in without ending the run.
  if (mix.Outputs() != encoder_.Format().channelsPerFrame) {
    if (const Status status = End()) return status;
    encoder_.SetRateAndChannels(encoder_.Format().sampleRate, mix.Outputs());
  }
  samples_.SetMix(std::move(mix));
  return kSuccess;
}

Status SoundChain::SetOutputRate(f64 rate) {
  // Refused before anything is touched, so a bad rate leaves the run going.
  if (!IsUsableRate(rate) || !RateChange::CanChange(Decoder().Format().sampleRate, rate))
    return kBadSoundFormat;
  if (rate != encoder_.Format().sampleRate) {
    if (const Status status = End()) return status;
    encoder_.SetRateAndChannels(rate, encoder_.Format().channelsPerFrame);
  }
  samples_.SetOutputRate(rate);
  return kSuccess;
}

Status SoundChain::SetInputSettings(std::span<const u8> settings) {
  const Status status = End();
  return status ? status : Decoder().SetSettings(settings);
}

Status SoundChain::SetOutputSettings(std::span<const u8> settings) {
  const Status status = End();
  return status ? status : encoder_.SetSettings(settings);
}

Status SoundChain::Start() {
  if (isRunning_) return kSuccess;
  Status status = samples_.Start();
  if (status == kSuccess) status = encoder_.Start();
  isRunning_ = status == kSuccess;
  // If the encoder fails to start, the decoder is already running and has to be stopped too. Stop
  // therefore cannot depend on isRunning_.
  if (!isRunning_) Stop();
  return status;
}

Status SoundChain::Write(std::span<const u8> bytes) {
  Status status = Start();
  if (status == kSuccess) status = samples_.Write(bytes, IntoEncoder());
  if (status != kSuccess) Stop();  // a codec may still point into the bytes
  return status;
}

Status SoundChain::End() {
  if (!isRunning_) return kSuccess;
  // The rate change still holds frames back, and they must reach the encoder before it is told to
  // finish.
  Status status = samples_.End(IntoEncoder());
  if (status == kSuccess) status = encoder_.End();
  Stop();
  return status;
}

void SoundChain::Flush() {
  // Stops without End, so what the stages hold does not reach the queue that is cleared next.
  Stop();
  Made().Clear();
}

SampleSink SoundChain::IntoEncoder() {
  return [this](std::span<const Sample> samples) { return encoder_.Encode(samples); };
}

void SoundChain::Stop() {
  samples_.Stop();
  encoder_.Stop();
  isRunning_ = false;
}
