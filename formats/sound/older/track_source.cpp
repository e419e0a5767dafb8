/*
 * Feeds the mixer with the sound of one track through a record whose routine the host calls for
 * more. MoreData lets the walk find the next span, offers a portion of it as silence or as samples
 * read from the media, and moves the walk on. Where the sample description changes, the record's
 * format, the grain and the mixer's briefing follow it. The record's status carries a failure out
 * of the routine to Failure. Open has to precede BriefMixer, which needs the first briefing, and
 * both precede the first call of the routine.
 */
#include "formats/sound/older/track_source.h"

#include "export/sound/decoder_packets.h"
#include "export/sound/sound_sizes.h"
#include "formats/sound/older/output_format.h"
#include "host/handle_bytes.h"
#include "host/media.h"
#include "host/tracks.h"
#include "support/no_throw.h"
#include "support/numbers.h"

namespace soundfile::older {
namespace {

FourCC PlayedFormat(const SoundFormatDesc& fields) {
  // Unnamed sound goes by its size: 'NONE' with 16 bits is played as 'twos', with 8 bits as 'raw
  // '.
  const bool isUnnamed = fields.format == 0 || fields.format == 'NONE' || fields.format == 'raw ';
  return !isUnnamed ? fields.format : fields.sampleSize > 8 ? 'twos' : 'raw ';
}

}  // namespace

Status TrackSource::Open() {
  if (const Status status = UseDescription(descriptionIndex_)) return status;
  data_ = NewHandle({});
  volumes_ = VolumesOf(track_);
  volumeChanges_ = exporting::HasChangingVolume(track_);

  record_.recordSize = sizeof record_;
  record_.data.flags = SoundBufferRecord::kDescribesOutput;
  record_.rateMultiplier = kNormalRate;
  record_.leftVolume = record_.rightVolume = kFullVolume;
  record_.quality = 1;
  // DV is left out although its packets vary as well; it gets its sound through the completion
  // alone.
  record_.moreData = packetsVary_ && !grain_.isDv ? MoreData : nullptr;
  // The record starts without a buffer, so even the first portion comes from this routine.
  record_.completion = MoreData;
  record_.refCon = this;
  return kSuccess;
}

Status TrackSource::BriefMixer(Instance mixer, u32 sourceId) {
  // Kept for FollowDescription, which briefs the mixer again from within the routine.
  mixer_ = mixer;
  sourceId_ = sourceId;
  return briefings_.at(descriptionIndex_).GiveTo(mixer_, sourceId_);
}

Status TrackSource::FollowDescription(i32 index) {
  const i32 former = std::exchange(descriptionIndex_, index);
  if (former == index) return kSuccess;
  // Comes before the briefing is handed over, as it makes the entry that at(index) looks up.
  if (const Status status = UseDescription(index)) return status;
  return briefings_.at(index).GiveTo(mixer_, sourceId_, &briefings_.at(former));
}

Status TrackSource::UseDescription(i32 index) {
  OwnedHandle description;
  if (const Status status = ReadDescription(track_, index, description)) return status;
  // An index seen before keeps its briefing, while the record is described anew.
  const DecoderBriefing& briefing = briefings_.try_emplace(index, description.Get()).first->second;
  return Describe(FieldsOf(description), briefing.PacketFrames());
}

Status TrackSource::Describe(const SoundFormatDesc& fields, u32 packetFrames) {
  SoundBufferRecord& data = record_.data;
  data.format = PlayedFormat(fields);
  data.channels = fields.channels;
  data.sampleSize = fields.sampleSize;
  data.sampleRate = fields.sampleRate;
  packetsVary_ = fields.compressionId == kPacketsVary;

  // A time scale is mostly the rate, but cannot have its fraction.
  const i32 wholeRate = static_cast<i32>(fields.sampleRate >> 16), scale = walk_.MediaScale();
  // The rate becomes a divisor in the conversions between frames and media time.
  if (wholeRate == 0) return kBadSampleDescription;
  // A rate of 22254.5 with a time scale of 22255 counts one frame per unit, so the scale is taken
  // for the rate. With 44100 and a scale of 600 the rate stays 44100.
  frameScale_ = scale == wholeRate + 1 ? scale : wholeRate;

  exporting::SoundSizes sizes{packetFrames};
  // Only a lack of memory ends this; a packet size that stays 0 becomes a grain of 1 below.
  if (packetFrames == 0 &&
      GetSoundSizes(data.format, fields.channels, fields.sampleSize, sizes) == kOutOfMemory)
    return kOutOfMemory;
  frameBytes_ = sizes.packetFrames == 1 && scale == wholeRate ? sizes.packetBytes : 0;
  // In media time: a packet of 1600 frames at a rate of 48000 lasts 20 units of a scale of 600.
  grain_ = {.packet = Saturate<i32>(MultiplyDivide(sizes.packetFrames, scale, frameScale_)),
            .wholeSamples = NeedsWholeSamples(data.format),
            .isDv = data.format == 'vdva'};
  if (grain_.wholeSamples || grain_.packet < 1) grain_.packet = 1;
  return kSuccess;
}

// The host calls this, so nothing may be thrown.
Bool8 TrackSource::MoreData(SoundParameterRecord** record) {
  TrackSource& source = *static_cast<TrackSource*>((*record)->refCon);
  // Once failed, the source stays ended, and the first failure is kept for Failure.
  if (source.Failure() != kSuccess) return 0;
  bool isHeard = false;
  // The result overwrites the status, so a failure that GrainAt has left there is returned again
  // from inside.
  source.record_.status = WithoutThrowing([&] {
    isHeard = source.walk_.FindSpan([&](i32 time) { return source.GrainAt(time); });
    if (!isHeard || source.Failure() != kSuccess) return source.Failure();
    source.record_.rateMultiplier = source.walk_.Rate();
    if (!source.walk_.IsSilent()) return source.OfferSamples();
    source.OfferSilence();
    return kSuccess;
  });
  // The host hears the same 0 for the end and for a failure; Failure tells them apart.
  return isHeard && source.Failure() == kSuccess;
}

// Of the sound at that time, whose description the mixer then knows.
Grain TrackSource::GrainAt(i32 mediaTime) {
  i32 index = 0;
  // No data is asked for, just the index of the description that is valid at this time.
  record_.status = HostMediaGetSample(HostTrackMedia(track_), nullptr, 0, nullptr, mediaTime,
                                      nullptr, nullptr, nullptr, &index, 1, nullptr, nullptr);
  if (record_.status == kSuccess) record_.status = FollowDescription(index);
  Grain grain = grain_;
  // With a grain of one unit it does not matter where packets begin, which spares the search.
  if (grain.packet > 1) grain.firstPacket = BeginOfClip(mediaTime);
  return grain;
}

// The media may join sounds of different packets. Reading stops where the samples change, so the
// first time from which it reaches the given one is where its sound begins.
i32 TrackSource::BeginOfClip(i32 mediaTime) const {
  const auto reaches = [&](i32 from) {
    i32 first = 0, each = 0, count = 0;
    const Status status =
        HostMediaGetSample(HostTrackMedia(track_), nullptr, 0, nullptr, from, &first, &each,
                           nullptr, nullptr, INT32_MAX, &count, nullptr);
    return status == kSuccess && first + i64{each} * count > mediaTime;
  };
  // Spares the search where one run of samples reaches from the start of the media.
  if (reaches(0)) return 0;
  i32 begin = 0, end = mediaTime;
  // Halves the range until one start is left. With sounds from 0 to 500 and from 500 to 2000, a
  // time of 1200 leads to 500: reads from before that stop at 500.
  while (begin < end) {
    const i32 middle = begin + (end - begin) / 2;
    reaches(middle) ? end = middle : begin = middle + 1;
  }
  return begin;
}

void TrackSource::OfferSilence() {
  const i64 duration = Portion();
  record_.data.buffer = nullptr;
  record_.data.sampleCount = FramesIn(duration);
  // The offer before may have announced a buffer size and packet sizes, which do not hold for
  // silence.
  record_.extendedFlags = 0;
  record_.leftVolume = record_.rightVolume = 0;
  walk_.Advance(duration);
}

Status TrackSource::OfferSamples() {
  const Volumes volumes = volumeChanges_ ? VolumesAt(track_, walk_.MovieTime()) : volumes_;
  record_.leftVolume = volumes.left;
  record_.rightVolume = volumes.right;
  i32 count;
  i64 duration;
  if (const Status status = ReadSamples(count, duration)) return status;

  // The host reads the buffer after this has returned, so the handle stays locked until
  // ReadSamples unlocks it for the next read.
  HostHandleLock(data_.Get());
  const std::span<u8> bytes = HandleBytes(data_.Get());
  record_.data.buffer = bytes.data();
  record_.data.sampleCount = FramesIn(duration);
  // Fewer bytes than the frames need would have the host read beyond the buffer.
  if (frameBytes_ != 0 && bytes.size() / frameBytes_ < record_.data.sampleCount) return kReadFailed;
  record_.extendedFlags = ExtendedSoundBufferRecord::kHasBufferSize;
  record_.bufferSize = static_cast<u32>(bytes.size());
  if (packetsVary_) {
    // The host reads only samples of one size together.
    packetSizes_.assign(count, record_.bufferSize / count);
    record_.extendedFlags |= ExtendedSoundBufferRecord::kHasPacketSizes;
    record_.packetCount = count;
    record_.packetSizes = packetSizes_.data();
  }
  // Last, because the steps above work with the walk's present position.
  walk_.Advance(duration);
  return kSuccess;
}

Status TrackSource::ReadSamples(i32& count, i64& duration) {
  const Media media = HostTrackMedia(track_);
  i32 each = 0, index = 0;
  if (const Status status = HostMediaTimeToSample(media, walk_.Position(), nullptr, nullptr, &each))
    return status;
  // It is a divisor below.
  if (each < 1) return kBadMedia;
  HostHandleUnlock(data_.Get());
  // Rounds up to whole samples: a portion of 250 in samples of 100 asks for 3. The host may give
  // fewer, so the duration comes from the count it returns.
  if (const Status status = HostMediaGetSample(
          media, data_.Get(), 0, nullptr, walk_.Position(), nullptr, nullptr, nullptr, &index,
          Saturate<i32>((Portion() + each - 1) / each), &count, nullptr))
    return status;
  if (count < 1) return kBadMedia;
  duration = i64{count} * each;

  // These samples may have another description than the last; the caller's count of frames needs
  // the new scale.
  return FollowDescription(index);
}

// How much of the span to offer at once, in media time.
i64 TrackSource::Portion() const {
  constexpr i32 kVolumesPerSecond = 30;
  // 16384 frames, cut to whole grains: a grain of 100 gives 16300 where scale and rate agree. A
  // grain longer than that is still offered whole, unless less of the span remains.
  i64 most = MultiplyDivide(kMostFrames, walk_.MediaScale(), frameScale_);
  if (volumeChanges_ && !walk_.IsSilent())
    most = std::min<i64>(most, walk_.MediaScale() / kVolumesPerSecond);
  return std::min(walk_.Remaining(), std::max<i64>(most / grain_.packet, 1) * grain_.packet);
}

u32 TrackSource::FramesIn(i64 mediaDuration) const {
  // The reverse of the scaling in Portion: 300 units of a scale of 600 are 22050 frames at 44100.
  return Saturate<u32>(MultiplyDivide(mediaDuration, frameScale_, walk_.MediaScale()));
}

}  // namespace soundfile::older
