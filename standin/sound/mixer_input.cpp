/*
 * Turns one client's sound into samples at the mixer's rate and channels and adds them to a sum.
 * AddTo uses up finished samples first, then silence, and calls Produce for more, which converts
 * part of the record, asks the client for another, or ends a run. A run is a stretch of sound in
 * one format and rate. The frames due and the frames made are counted across runs, and silence
 * makes up the difference.
 */
#include "standin/sound/mixer_input.h"

#include "standin/sound/channel_levels.h"

Status MixerInput::Start(SoundParameterRecord& record, const StreamFormatRecord& output) {
  Stop();
  // The client's own record, which is used up in place.
  record_ = &record;
  outputRate_ = output.sampleRate;
  channels_ = output.channelsPerFrame;
  settingsFormat_ = record.data.format;
  const Status status = OpenChain();
  if (status != kSuccess) Stop();
  return status;
}

// The settings stay, so that those given before Start still count.
void MixerInput::Stop() {
  record_ = nullptr;
  chain_.reset();
  isRunning_ = false;
  due_ = 0;
  made_ = silentFrames_ = 0;
  ready_.Clear();
}

Status MixerInput::SetSettings(std::span<const u8> settings) {
  settings_.assign(settings.begin(), settings.end());
  if (!record_) return kSuccess;
  settingsFormat_ = record_->data.format;
  const Status status = EndRun();
  return status ? status : OpenChain();
}

Status MixerInput::AddTo(std::span<Sample> sum, std::size_t& added) {
  for (added = 0; added < sum.size();) {
    const std::span<Sample> rest = sum.subspan(added);
    // Samples come before silence, because EndRun keeps the tail of the chain and then adds
    // silence behind it.
    if (const std::span<const Sample> ready = ready_.Waiting(); !ready.empty()) {
      const std::size_t count = std::min(ready.size(), rest.size());
      for (std::size_t i = 0; i < count; ++i) rest[i] += ready[i];
      ready_.Drop(count);
      added += count;
    } else if (silentFrames_ > 0) {
      const auto frames = static_cast<u32>(std::min<i64>(silentFrames_, rest.size() / channels_));
      silentFrames_ -= frames;
      added += frames * channels_;
    } else if (!record_) {
      break;
    } else if (const Status status = Produce(rest.size() / channels_)) {
      Stop();
      return status;
    }
  }
  return kSuccess;
}

MixerInput::Played MixerInput::PlayedNow() const {
  const SoundBufferRecord& data = record_->data;
  // A rate of 6000 Hz with a multiplier of 0x20000 plays at 12000 Hz.
  return {data.format, data.channels, data.sampleSize,
          RateOfFixed(data.sampleRate) * RateOfFixed(record_->rateMultiplier)};
}

// One step, which need not make anything.
Status MixerInput::Produce(std::size_t wantedFrames) {
  if (record_->data.sampleCount == 0) {
    if (Refill()) return kSuccess;  // which may have ended a run
    record_ = nullptr;
    return EndRun();
  }
  SoundBufferRecord& data = record_->data;
  const Played played = PlayedNow();
  // The record is left alone here, and the next step takes it up once the old run has ended.
  if (isRunning_ && (!data.buffer || played != played_)) return EndRun();
  if (data.buffer) return Convert(wantedFrames);

  // The length of silence is divided by its rate too, so an unusable one is refused first.
  if (!RateChange::CanChange(played.rate, outputRate_)) return kBadSoundFormat;
  // Ten frames at 6000 Hz are due as 13 1/3 at 8000 Hz. The fraction stays in due_, so that
  // rounding does not add up.
  due_ += std::exchange(data.sampleCount, 0) * outputRate_ / played.rate;
  return EndRun();
}

bool MixerInput::Refill() {
  const SoundSourceProc more = record_->moreData ? record_->moreData : record_->completion;
  // The proc may put another record in place of this one, so it gets the address of the pointer.
  return more && more(&record_) && record_;
}

Status MixerInput::OpenChain() {
  played_ = PlayedNow();
  Status status =
      chain_.emplace().Open(FormatOfCode(played_.format, RateOfFixed(record_->data.sampleRate),
                                         played_.channels, played_.sampleSize),
                            RateOfFixed(record_->rateMultiplier));
  if (status != kSuccess) return status;
  chain_->SetOutputRate(outputRate_);
  // Settings belong to the format that the record had when they were applied, and are not given to
  // another.
  if (!settings_.empty() && played_.format == settingsFormat_)
    status = chain_->Decoder().SetSettings(settings_);
  return status == kSoundInfoUnknown ? kSuccess : status;
}

// Takes about as much of the record as is wanted: a slow source makes many frames of each.
Status MixerInput::Convert(std::size_t wantedFrames) {
  if (PlayedNow() != played_)
    if (const Status status = OpenChain()) return status;
  constexpr f32 kFullVolume = 0x100;
  // Set anew for each portion, as the volumes may differ between records: 0x80 gives 0.5.
  chain_->SetMix(MixBetween(ChannelLayout::Usual(chain_->Decoder().Format().channelsPerFrame),
                            ChannelLayout::Usual(channels_), record_->leftVolume / kFullVolume,
                            record_->rightVolume / kFullVolume));
  if (!std::exchange(isRunning_, true))
    if (const Status status = chain_->Start()) return status;

  SoundBufferRecord& data = record_->data;
  const bool knowsBytes = record_->extendedFlags & ExtendedSoundBufferRecord::kHasBufferSize;
  u32 frames = data.sampleCount, bytes = knowsBytes ? record_->bufferSize : 0;
  // The number of its samples does not tell how many bytes DV sound has.
  if (!IsDvSound(data.format)) {
    const PacketSize packet = chain_->Decoder().Packet();
    // For 4096 frames at 44100 Hz, 'ima4' at 22050 Hz needs 2048 / 64 = 32 packets.
    const f64 wanted = std::ceil(wantedFrames * played_.rate / outputRate_ / packet.frames);
    // Rounds up: 100 frames in packets of 64 are 2 packets. A count of 0 would wrap here, but
    // Produce has dealt with it before.
    u32 packets = (frames - 1) / packet.frames + 1;
    if (wanted < packets) {
      packets = static_cast<u32>(wanted);
      frames = packets * packet.frames;
    }
    const u64 needed = u64{packets} * packet.bytes;
    // The bytes may fall short of the frames claimed. Those frames still count as due, and silence
    // fills the gap.
    bytes = static_cast<u32>(knowsBytes ? std::min<u64>(needed, bytes) : needed);
  }

  const std::span<const u8> taken(data.buffer, bytes);
  data.buffer += bytes;
  data.sampleCount -= frames;
  if (knowsBytes) record_->bufferSize -= bytes;
  due_ += frames * outputRate_ / played_.rate;
  return chain_->Write(taken, [this](std::span<const Sample> samples) {
    Keep(samples);
    return kSuccess;
  });
}

// Silence follows, up to where the sound is due to end.
Status MixerInput::EndRun() {
  Status status = kSuccess;
  if (std::exchange(isRunning_, false)) {
    status = chain_->End([this](std::span<const Sample> samples) {
      // The tail is cut where the run is due to end, so that it does not delay what follows.
      Keep(samples.first(std::min<i64>(samples.size(), FramesOwed() * channels_)));
      return kSuccess;
    });
    chain_->Stop();
  }
  const i64 owed = FramesOwed();
  silentFrames_ += owed;
  // Counted as made at once, so that the same silence is not owed twice.
  made_ += owed;
  return status;
}

void MixerInput::Keep(std::span<const Sample> samples) {
  ready_.Append(samples);
  made_ += samples.size() / channels_;
}
