/*
 * Adds the sound of a track to a sum of samples at the listener's rate and layout. AddTo goes
 * through the frames edit by edit: BeginEdit finds the edit and Seek starts a chain for it, then
 * AddWithinEdit calls Feed until the frames are filled. Feed reads samples of the media and writes
 * them to the chain, whose output is added to the sum; what is too much waits in `ready_` for the
 * next call. `frame_` is the place reached and `editEnd_` the frame at which to look for an edit
 * again, so setting both alike forces a new start.
 */
#include "standin/movies/track_sound.h"

#include <cmath>

#include "standin/sound/channel_levels.h"
#include "standin/sound/sound_description.h"
#include "support/avx2.h"
#include "support/numbers.h"

namespace {

// The end of the silence behind the last edit.
constexpr i64 kNever = INT64_MAX;

// Adds instead of overwriting, so what is already in the sum stays audible.
constexpr auto AddSamples = [](const Sample* from, Sample* to, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) to[i] += from[i];
};

// A time scale is the rate of its sound, but cannot have a fraction.
f64 UnitsPerSecond(const MediaRecord& media, const StreamFormatRecord& format) {
  // A rate of 22254.5 with a scale of 22254 counts as the same, and the exact rate is used. A rate
  // of 44100 with a scale of 600 gives 600.
  return std::abs(format.sampleRate - media.timeScale) < 1 ? format.sampleRate : media.timeScale;
}

// Whether uncompressed sound lasts longer than its bytes. In another scale than its rate nobody can
// tell: durations are rounded.
bool LacksFrames(const MediaRecord& media, const StreamFormatRecord& format, std::size_t bytes,
                 i64 duration) {
  // 4000 bytes at 4 a frame are 1000 frames, too few for a duration of 1024.
  return IsPcm(format) && UnitsPerSecond(media, format) == format.sampleRate &&
         static_cast<i64>(bytes / format.bytesPerFrame) < duration;
}

f64 RateOf(const TrackEdit& edit) { return edit.rate / f64{kFixedOne}; }
// Edits that stand still or run backwards are silent.
bool IsAudible(const TrackEdit& edit) { return !edit.IsGap() && edit.rate > 0; }

// The run that holds a time within the media.
const SampleRun& RunAt(const MediaRecord& media, f64 time) {
  const std::span<const SampleRun> runs = media.samples.Runs();
  // The run before the first one that begins later: with runs at 0, 100 and 250, time 120 finds
  // the one at 100. The list must not be empty nor the time negative, or there is no run before.
  return *std::prev(std::ranges::upper_bound(runs, static_cast<i64>(time), {}, &SampleRun::time));
}

// The last sample of a run that is not behind a time, and with which a packet begins.
SampleRun PacketAt(const SampleRun& run, f64 time, const StreamFormatRecord& format) {
  // A duration of zero must not divide.
  const u32 duration = std::max(run.duration, 1u);
  const auto index = static_cast<u32>((static_cast<i64>(time) - run.time) / duration);
  if (IsDvSound(format.format)) return run.Part(duration > 1 ? index : 0, 1);
  // Samples of one unit are single frames of sound, of which a packet holds several: with 64 to a
  // packet, index 200 goes back to 192. Longer samples are packets themselves.
  const u32 packetSamples = duration == 1 ? std::max(format.framesPerPacket, 1u) : 1;
  return run.Part(index / packetSamples * packetSamples, 1);
}

// Balance lowers one side.
ChannelMix MixOf(const TrackRecord& track, const ChannelLayout& input,
                 const ChannelLayout& output) {
  const f32 volume = track.silenced ? 0 : std::max<f32>(track.volume, 0) / kFullVolume;
  const f32 balance = std::clamp(track.media->balance / 128.f, -1.f, 1.f);
  // A balance of 64 is 0.5, which halves the first volume and leaves the second; -64 does the
  // opposite.
  return MixBetween(input, output, volume * (1 - std::max(balance, 0.f)),
                    volume * (1 + std::min(balance, 0.f)));
}

}  // namespace

i64 SoundListener::FrameAt(i64 time, i32 timeScale) const {
  // Both factors are scaled by kFixedOne so that a rate with a fraction keeps it in whole numbers.
  // Time 300 in a scale of 600 is frame 24000 at 48000 a second.
  return MultiplyDivide(time, std::llround(rate * kFixedOne), i64{timeScale} * kFixedOne);
}

Status DescribeSound(const MediaRecord& media, u32 index, MediaSound& sound) {
  const auto description = SoundDescription::Read(media.descriptions[index].bytes);
  if (!description) return kBadSampleDescription;
  if (const Status status = description->GetFormat(sound.format)) return status;
  if (IsDvSound(sound.format.format)) sound.format.channelsPerFrame = 2;
  const u32 channels = sound.format.channelsPerFrame;
  if (!IsUsableRate(sound.format.sampleRate) || !AreUsableChannels(channels))
    return kBadSampleDescription;
  const std::optional<ChannelLayout> layout = description->Layout();
  // A layout that disagrees with the number of channels is passed over for the usual one.
  sound.layout =
      layout && layout->Channels() == channels ? *layout : ChannelLayout::Usual(channels);
  sound.settings.assign(description->Cookie().begin(), description->Cookie().end());
  return kSuccess;
}

// Movie time is coarse. A last edit that is as long as the rest of its media, to within one unit,
// means all of that rest.
i64 EndOfSound(const TrackRecord& track, const SoundListener& listener) {
  const i32 scale = track.movie.timeScale;
  const i64 end = listener.FrameAt(track.edits.End(), scale);
  const MediaRecord& media = *track.media;
  if (track.edits.Edits().empty() || media.samples.Count() == 0) return end;
  const TrackEdit& last = track.edits.Edits().back();
  if (!IsAudible(last)) return end;

  const f64 rest = static_cast<f64>(media.samples.Duration() - last.mediaTime) / RateOf(last);
  MediaSound sound;
  // With a movie scale of 600 and a media of 44137 units at 44100, the rest is 600.5 movie units.
  // An edit of 600 is within one of that, so it lasts 44137 frames for a listener at 44100, not
  // 44100. Sound that cannot be described keeps the coarse end.
  if (std::abs(rest * scale / media.timeScale - static_cast<f64>(last.span.Length())) >= 1 ||
      DescribeSound(media, media.samples.Runs().back().description, sound) != kSuccess)
    return end;
  return listener.FrameAt(last.span.begin, scale) +
         std::llround(rest * listener.rate / UnitsPerSecond(media, sound.format));
}

// `sum` has to hold whole frames. After a failure, what was added up to there stays in it.
Status TrackSound::AddTo(const TrackRecord& track, i64 frame, std::span<Sample> sum) {
  const u32 channels = listener_.layout.Channels();
  // A call that does not go on where the last one ended has to seek.
  if (std::exchange(frame_, frame) != frame) editEnd_ = frame;
  while (!sum.empty()) {
    const i64 first = frame_;
    Status status = frame_ == editEnd_ ? BeginEdit(track) : kSuccess;
    const auto frames =
        static_cast<std::size_t>(std::min<i64>(sum.size() / channels, editEnd_ - frame_));
    if (status == kSuccess) status = AddWithinEdit(track, sum.first(frames * channels));
    if (status != kSuccess) {
      editEnd_ = frame_;  // so that another try starts anew
      return status;
    }
    sum = sum.subspan(static_cast<std::size_t>(frame_ - first) * channels);
  }
  return kSuccess;
}

Status TrackSound::AddWithinEdit(const TrackRecord& track, std::span<Sample> sum) {
  const std::size_t channels = listener_.layout.Channels();
  const i64 end = frame_ + static_cast<i64>(sum.size() / channels);
  // Adds what still fits, moves `frame_` on and tells how many samples it took. With `end` at
  // 1000, two channels and 200 samples still to fill, `frame_` is 900.
  const auto add = [&](std::span<const Sample> samples) {
    const std::size_t count = std::min(samples.size(), sum.size());
    RunVectorized(AddSamples, samples.data(), sum.data(), count);
    sum = sum.subspan(count);
    frame_ = end - static_cast<i64>(sum.size() / channels);
    return count;
  };
  // Left over from the last call, and so earlier than anything the chain gives now.
  ready_.Drop(add(ready_.Waiting()));
  const SampleSink sink = [&](std::span<const Sample> samples) {
    ready_.Append(samples.subspan(add(samples)));
    return kSuccess;
  };
  while (isPlaying_ && !sum.empty())
    if (const Status status = Feed(track, sum.size(), sink)) return status;
  // Without sound the frames pass in silence. MeetSample may have brought `editEnd_` forward, and
  // AddTo must stop there to begin anew.
  frame_ = std::min(end, editEnd_);
  return kSuccess;
}

Status TrackSound::BeginEdit(const TrackRecord& track) {
  ready_.Clear();
  isPlaying_ = false;
  if (chain_) chain_->Stop();

  const std::span<const TrackEdit> edits = track.edits.Edits();
  // Knows the last edit by its address, so it has to take edits by reference.
  const auto endOf = [&](const TrackEdit& edit) {
    return &edit == &edits.back() ? EndOfSound(track, listener_)
                                  : listener_.FrameAt(edit.span.end, track.movie.timeScale);
  };
  // The first edit that ends behind `frame_`, which passes over edits too short for a frame and
  // ensures that AddTo gets on.
  const auto edit = std::ranges::upper_bound(edits, frame_, {}, endOf);
  editEnd_ = edit == edits.end() ? kNever : endOf(*edit);
  return edit != edits.end() && IsAudible(*edit) ? Seek(track, *edit) : kSuccess;
}

// Starts the chain with an earlier packet, so that the sound is the same as if it had been read up
// to here.
Status TrackSound::Seek(const TrackRecord& track, const TrackEdit& edit) {
  const MediaRecord& media = *track.media;
  const f64 end = static_cast<f64>(media.samples.Duration());
  editRate_ = RateOf(edit);
  editStart_ = listener_.FrameAt(edit.span.begin, track.movie.timeScale);
  editMediaTime_ = edit.mediaTime;
  if (end == 0) return kSuccess;
  // The exact units per second depend on the format, and that on the description, so the
  // description is looked up with the plain time scale first, no further than the last unit.
  const u32 description = RunAt(media, std::min(MediaTime(media.timeScale), end - 1)).description;
  if (const Status status = OpenChain(track, description)) return status;

  const f64 unitsPerSecond = UnitsPerSecond(media, sound_.format);
  const f64 time = MediaTime(unitsPerSecond),
            framesPerUnit = sound_.format.sampleRate / unitsPerSecond;
  if (time >= end) return kSuccess;
  // With packets of 1024 units, one unit a frame and 1024 frames reached, time 5000 goes back to
  // 3976 and so to the packet at 3072. The chain is then told to begin at frame 5000 - 3072 =
  // 1928.
  f64 start = std::max(time - chain_->FramesReached() / framesPerUnit, 0.0);
  // The chain is open for one description only, so it cannot start in a run with another.
  if (RunAt(media, start).description != description)
    start = static_cast<f64>(RunAt(media, time).time);
  const SampleRun first = PacketAt(RunAt(media, start), start, sound_.format);
  isPlaying_ = true;
  return StartChain(first, (time - static_cast<f64>(first.time)) * framesPerUnit);
}

f64 TrackSound::MediaTime(f64 unitsPerSecond) const {
  return static_cast<f64>(editMediaTime_) +
         static_cast<f64>(frame_ - editStart_) * editRate_ * unitsPerSecond / listener_.rate;
}

Status TrackSound::StartChain(const SampleRun& first, f64 firstFrame) {
  // HasDrifted measures from this media time, and MeetSample tells by this frame whether anything
  // has been heard since.
  nextSample_ = first.first;
  chainTime_ = first.time;
  chainFrame_ = frame_;
  return chain_->Start(firstFrame);
}

// An edit's rate changes the pitch.
Status TrackSound::OpenChain(const TrackRecord& track, u32 description) {
  if (!chain_ || chainDescription_ != description || chainEditRate_ != editRate_) {
    // `sound_` is about to be overwritten, so the old chain goes first. After a failure there is
    // none, and the next try opens one anew.
    chain_.reset();
    if (const Status status = DescribeSound(*track.media, description, sound_)) return status;
    auto chain = std::make_unique<SampleChain>();
    if (const Status status = chain->Open(sound_.format, editRate_)) return status;
    if (!sound_.settings.empty()) {
      const Status status = chain->Decoder().SetSettings(sound_.settings);
      // A decoder that does not know such settings can do without them.
      if (status != kSuccess && status != kSoundInfoUnknown) return status;
    }
    chain->SetOutputRate(listener_.rate);
    chain_ = std::move(chain);
    chainDescription_ = description;
    chainEditRate_ = editRate_;
  }
  // Also set on a chain that is kept, as volume and balance may have changed.
  chain_->SetMix(MixOf(track, sound_.layout, listener_.layout));
  return kSuccess;
}

// Frames of DV sound may hold other numbers of samples than they count for: a recorder with a clock
// of its own adds up to a second within an hour.
bool TrackSound::HasDrifted(const MediaRecord& media, const SampleRun& next) const {
  constexpr f64 kMostSeconds = 0.03;
  if (!IsDvSound(sound_.format.format) || next.duration <= 1) return false;
  // 478000 frames read at 48000 are 9.958 seconds; if 10 are due, the 0.042 between them is too
  // much.
  const f64 heard = static_cast<f64>(chain_->FramesRead()) / sound_.format.sampleRate;
  const f64 due = static_cast<f64>(next.time - chainTime_) / UnitsPerSecond(media, sound_.format);
  return std::abs(heard - due) > kMostSeconds;
}

// Sound that has drifted goes on where it should be. Where the sample there has none, since it
// lasts longer than its sound, there is a pause up to the next one.
Status TrackSound::MeetSample(const TrackRecord& track, const SampleRun& next) {
  // Once something has been heard, seeking again finds the right sample. Right after a start it
  // would find the same one and never end, so then the next sample is met directly.
  if (frame_ != chainFrame_) return BeginEdit(track);
  const f64 unitsPerSecond = UnitsPerSecond(*track.media, sound_.format);
  const f64 seconds = (static_cast<f64>(next.time) - MediaTime(unitsPerSecond)) / unitsPerSecond;
  // The sample has begun already: one that is 0.01 seconds past starts at its frame 480 at 48000.
  if (seconds <= 0) return StartChain(next, -seconds * sound_.format.sampleRate);
  isPlaying_ = false;
  // At least one frame, or AddTo would look for the edit at the same frame again.
  const i64 pause = std::max(std::llround(seconds / editRate_ * listener_.rate), 1LL);
  editEnd_ = std::min(editEnd_, frame_ + pause);
  return kSuccess;
}

// Reads no more than is missing: bytes further on may be lost, and are nobody's failure yet.
Status TrackSound::Feed(const TrackRecord& track, std::size_t missingSamples,
                        const SampleSink& sink) {
  const MediaRecord& media = *track.media;
  isPlaying_ = nextSample_ < media.samples.Count();
  // Behind the last sample, the chain still gives up what it holds.
  if (!isPlaying_) return chain_->End(sink);
  SampleRun run = media.samples.Part(nextSample_, SampleList::kMostSamples);
  if (run.description != chainDescription_) {
    // The old chain has to give its last sound before another takes its place.
    Status status = chain_->End(sink);
    if (status == kSuccess) status = OpenChain(track, run.description);
    return status == kSuccess ? StartChain(run) : status;
  }
  if (HasDrifted(media, run)) return MeetSample(track, run);
  // One at a time, so that drift is looked for before each.
  if (IsDvSound(sound_.format.format) && run.duration > 1) run = run.Part(0, 1);

  const f64 seconds =
      static_cast<f64>(missingSamples / listener_.layout.Channels()) / listener_.rate;
  const f64 units = seconds * editRate_ * UnitsPerSecond(media, sound_.format);
  const f64 samplesOfOneByte = f64(run.samples) / std::max(run.bytes, 1u);
  // 1024 missing frames at 48000 are 941 samples of one unit at 44100. The second bound makes sure
  // of at least one byte: with 6400 samples in 3400 bytes, no fewer than 2 are read, so that each
  // round gets on.
  const f64 wanted =
      std::max(std::round(units / std::max(run.duration, 1u)), std::ceil(samplesOfOneByte));
  const auto count = static_cast<i64>(std::min<f64>(wanted, run.samples));
  if (const Status status = ReadSamples(media, nextSample_, count, bytes_)) return status;
  if (LacksFrames(media, sound_.format, bytes_.size(), count * i64{run.duration}))
    return kReadFailed;
  nextSample_ += count;
  return chain_->Write(bytes_, sink);
}
