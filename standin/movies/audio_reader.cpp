/*
 * Mixes the sound tracks of a movie into one PCM stream and handles the properties that shape it.
 * The first read goes through Begin, which settles the format with FindOutput, makes a listener
 * from it and turns the start time and the seconds already read into a frame. Read then has
 * ReadBlock sum and convert one block after another from that frame. A change of the output drops
 * the listener, so that the next read begins again with new track sounds, at the time reached so
 * far.
 */
#include "standin/movies/audio_reader.h"

#include <cmath>

#include "standin/sound/buffer_lists.h"

namespace {

bool HasSound(const TrackRecord& track) { return track.media && track.media->type == 'soun'; }

}  // namespace

std::vector<const TrackRecord*> MovieAudioReaderRecord::Tracks() const {
  std::vector<const TrackRecord*> tracks;
  // A track chosen by id is read even if it is disabled; without a choice the enabled ones are.
  for (const auto& track : movie->tracks)
    if (HasSound(*track) && (onlyTrack_ != 0 ? track->id == onlyTrack_ : track->enabled))
      tracks.push_back(track.get());
  return tracks;
}

// ---- Reading ----

Status MovieAudioReaderRecord::FindOutput(Output& output) const {
  // The highest rate, the most channels and the deepest samples may each come from another track:
  // stereo at 22050 and mono at 48000 give stereo at 48000.
  f64 rate = 0;
  output.sourceBits = 0;
  for (const TrackRecord* track : Tracks())
    for (u32 index = 0; index < track->media->descriptions.size(); ++index) {
      MediaSound sound;
      if (const Status status = DescribeSound(*track->media, index, sound)) return status;
      rate = std::max(rate, sound.format.sampleRate);
      // Sound that is not PCM counts as 16 bits.
      output.sourceBits =
          std::max(output.sourceBits, IsPcm(sound.format) ? sound.format.bitsPerChannel : 16);
      if (sound.layout.Channels() > output.layout.Channels()) output.layout = sound.layout;
    }
  // No track to read, or no description with a rate.
  if (rate == 0) return kNoTrack;

  // The order matters: discrete channels replace the layout of the tracks, but a layout that the
  // client set replaces both.
  if (isDiscrete_) output.layout = ChannelLayout::Discrete(output.layout.Channels());
  if (layout_) output.layout = *layout_;
  output.format = format_.value_or(CanonicalFormat(rate, output.layout.Channels()));
  // When a set format and the layout disagree on the number of channels, the format wins and gets
  // a layout of its own size.
  if (const u32 channels = output.format.channelsPerFrame; channels != output.layout.Channels())
    output.layout =
        isDiscrete_ ? ChannelLayout::Discrete(channels) : ChannelLayout::Usual(channels);
  return kSuccess;
}

Status MovieAudioReaderRecord::Begin() {
  Output output;
  if (const Status status = FindOutput(output)) return status;
  // Read, ReadBlock and later calls of FindOutput rely on this. A format found from the tracks
  // therefore stays after the first read, until the client sets another.
  format_ = output.format;
  listener_ = {output.format.sampleRate,
               isDiscrete_ ? ChannelLayout::Discrete(output.layout.Channels()) : output.layout};
  // These were made for the listener before.
  sounds_.clear();
  // Counted in seconds, the place survives a change of rate: 24000 frames read at 48000 are half a
  // second, and reading goes on 22050 frames after the start at 44100.
  frame_ =
      listener_->FrameAt(start_.value, start_.scale) + std::llround(secondsRead_ * listener_->rate);
  return kSuccess;
}

// The end of the track that lasts longest, in the listener's frames; 0 without tracks.
i64 MovieAudioReaderRecord::EndFrame(const SoundListener& listener) const {
  i64 end = 0;
  for (const TrackRecord* track : Tracks()) end = std::max(end, EndOfSound(*track, listener));
  return end;
}

Status MovieAudioReaderRecord::Read(u32& frames, SoundBufferList& data, bool& hasEnded) {
  // Zero from here on, so that an early failure reports no frames.
  const u32 asked = std::exchange(frames, 0);
  Status status = listener_ ? kSuccess : Begin();
  if (status != kSuccess) return status;
  const std::optional<u32> room = PacketsIn(data, *format_);
  if (!room) return kBadParameter;

  // Found anew in each read, since the movie may have been edited in between.
  const i64 end = EndFrame(*listener_);
  // The least of what is left, what was asked and what fits. A start behind the end leaves a
  // negative rest, which becomes 0.
  const auto wanted = static_cast<u32>(std::clamp<i64>(end - frame_, 0, std::min(asked, *room)));
  // More channels make for fewer frames, which bounds the size of the sum and of its bytes.
  const u32 blockFrames = kBlockSamples / format_->channelsPerFrame;
  while (status == kSuccess && frames < wanted) {
    const u32 count = std::min(blockFrames, wanted - frames);
    status = ReadBlock(count, data, frames);
    if (status == kSuccess) frames += count;
  }
  // Blocks before a failure count as read, the failed one does not.
  secondsRead_ += frames / listener_->rate;
  SetByteSizes(data, *format_, frames);
  hasEnded = frame_ >= end;
  // Clients would take a decoder's complaint for the end of the sound.
  return status == kEndOfData ? kDamagedData : status;
}

// Sums in samples and converts only once, after the last track. If a track fails, the data and the
// frame stay as they were before the block.
Status MovieAudioReaderRecord::ReadBlock(u32 frames, SoundBufferList& data, u32 firstFrame) {
  sum_.assign(frames * format_->channelsPerFrame, 0.0);
  for (const TrackRecord* track : Tracks()) {
    // Made at a track's first block and kept for the next ones, until Begin clears them.
    TrackSound& sound = sounds_.try_emplace(track->id, *listener_).first->second;
    if (const Status status = sound.AddTo(*track, frame_, sum_)) return status;
  }
  // SetFormat refuses formats that have no such form.
  const SampleForm form = *FormOf(*format_);
  bytes_.resize(sum_.size() * form.bytes);
  WriteSamples(form, sum_, bytes_);
  StoreInterleaved(bytes_, *format_, data, firstFrame);
  frame_ += frames;
  return kSuccess;
}

// ---- Properties ----

Status MovieAudioReaderRecord::FindProperty(FourCC propertyClass, FourCC id,
                                            MaybeAnswer& answer) const {
  // An id that is not known leaves the answer empty, and still gives success.
  if (const auto kept = kept_.find({propertyClass, id}); kept != kept_.end()) {
    answer = PropertyAnswer::OfList(kept->second);
  } else if (propertyClass == 'xmov') {
    if (id == '1trk') answer = PropertyAnswer::Of<Track>(TrackById(*movie, onlyTrack_));
    if (id == 'disc') answer = PropertyAnswer::Of<Bool8>(isDiscrete_);
    if (id == 'time') answer = PropertyAnswer::Of(start_);
  } else if (propertyClass == 'xaud') {
    // Worked out for this answer alone: asking does not begin the reading or fix the format.
    Output output;
    if (const Status status = FindOutput(output)) return status;
    answer = PropertyOfOutput(output, id);
  }
  return kSuccess;
}

MaybeAnswer MovieAudioReaderRecord::PropertyOfOutput(const Output& output, FourCC id) const {
  if (id == 'asbd') return PropertyAnswer::Of(output.format);
  if (id == 'clay') return PropertyAnswer::OfList(output.layout.Bytes());
  if (id == 'mssz') return PropertyAnswer::Of(output.sourceBits);
  if (id != 'dura') return std::nullopt;
  // A time scale is a whole number, so the duration is counted at the rounded rate.
  const SoundListener whole{std::round(output.format.sampleRate), output.layout};
  const i64 frames = EndFrame(whole) - whole.FrameAt(start_.value, start_.scale);
  // What remains from the start time, whatever has been read since; 0 if the start is behind the
  // end.
  return PropertyAnswer::Of(
      TimeRecord{std::max<i64>(frames, 0), static_cast<i32>(whole.rate), nullptr});
}

Status MovieAudioReaderRecord::SetProperty(FourCC propertyClass, FourCC id,
                                           std::span<const u8> value) {
  // These do not touch the output, so the listener can stay.
  if (propertyClass == 'xaud' && (id == 'qual' || id == 'regm' || id == 'regt')) {
    kept_[{propertyClass, id}].assign(value.begin(), value.end());
    return kSuccess;
  }
  // Happens before the value is looked at, so a refused one also makes the next read begin again.
  listener_.reset();
  if (propertyClass == 'xmov' && id == '1trk') return SetTrack(ValueIn<Track>(value));
  if (propertyClass == 'xmov' && id == 'time') return SetTime(ValueIn<TimeRecord>(value));
  if (propertyClass == 'xaud' && id == 'asbd') return SetFormat(ValueIn<StreamFormatRecord>(value));
  if (propertyClass == 'xaud' && id == 'clay') return SetLayout(ChannelLayout::Read(value));
  if (propertyClass != 'xmov' || id != 'disc')
    return IsSettable(id) ? kPropertyUnknown : kPropertyNotSettable;
  if (value.empty()) return kPropertySizeWrong;
  isDiscrete_ = value[0] != 0;
  return kSuccess;
}

Status MovieAudioReaderRecord::SetTrack(std::optional<Track> given) {
  if (!given) return kPropertySizeWrong;
  const Track track = *given;
  // Alive comes first, since the other checks look into the track. A null track goes back to all
  // enabled ones.
  if (track && !(Alive(track) && &track->movie == movie && HasSound(*track))) return kNoTrack;
  onlyTrack_ = track ? track->id : 0;
  return kSuccess;
}

Status MovieAudioReaderRecord::SetTime(std::optional<TimeRecord> time) {
  if (!time) return kPropertySizeWrong;
  if (time->value < 0 || time->scale <= 0 || time->value / time->scale > INT32_MAX) return kBadTime;
  start_ = *time;
  // Begin adds these seconds to the start, and would otherwise skip as much sound behind the new
  // one.
  secondsRead_ = 0;
  return kSuccess;
}

Status MovieAudioReaderRecord::SetFormat(std::optional<StreamFormatRecord> format) {
  if (!format) return kPropertySizeWrong;
  if (!FormOf(*format) || !IsUsableRate(format->sampleRate) ||
      !AreUsableChannels(format->channelsPerFrame))
    return kBadSoundFormat;
  FillOutPcm(*format);
  format_ = format;
  return kSuccess;
}

// A layout brings its number of channels along.
Status MovieAudioReaderRecord::SetLayout(std::optional<ChannelLayout> layout) {
  if (!layout || !AreUsableChannels(layout->Channels())) return kBadParameter;
  layout_ = layout;
  // Without a format there is nothing to adapt: FindOutput derives one with the channels of this
  // layout.
  if (!format_) return kSuccess;
  format_->channelsPerFrame = layout->Channels();
  FillOutPcm(*format_);
  return kSuccess;
}
