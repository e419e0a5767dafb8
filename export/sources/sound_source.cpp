/*
 * Delivers the sound of a movie or track as PCM, portion by portion, from an audio reader.
 * OpenSoundSource first checks that there is sound, then opens the source and lets it move its end
 * to where the sound really stops; that step needs the scale and range which Open sets. A request
 * that follows the last portion goes on with the same reader, and any other opens a new one at its
 * time. Portions lie in a buffer that belongs to the source and is used again.
 */
#include "export/sources/sound_source.h"

#include <algorithm>

#include "export/sound/buffer_list.h"
#include "export/sources/portion_order.h"
#include "export/times.h"
#include "runtime/property_table.h"

namespace exporting {
namespace {

class SoundSource final : public MovieSource {
 public:
  SoundSource(SoundForm form, const ExportRecords& records)
      : MovieSource('soun'), form_(form), records_(records) {}

  // Movie time is too coarse for the last frames. The reader knows nothing of a range that ends
  // before the sound.
  Status ReachForLastFrame() {
    i32 lastEnd = 0;
    for (const Track heard : SoundTracksOf(movie_, track_))
      lastEnd = std::max(lastEnd, HostTrackGetDuration(heard));
    // Rounded up as the end is: 1001 units of 600 are 73573.5 units of 44100, so the range must
    // reach 73574 to count as going to the end.
    reachesLastFrame_ = end_ > start_ && end_ >= RescaledUp(lastEnd, HostTimeScale(movie_), scale_);
    if (!reachesLastFrame_) return kSuccess;

    MemoryWatch watch;
    OwnedAudioReader reader;
    // This reader serves only to measure the sound and is dropped afterwards. If it cannot be
    // opened, end_ stays as it was.
    if (watch(OpenReaderAt(start_, reader))) return FollowEndOf(reader.Get(), start_);
    return watch.Failure();
  }

 private:
  Status Answer(FourCC code, void* value) override {
    // Tells whether export records have moved the end, which is known only after a first portion
    // was read.
    if (code == 'adjd')
      StorePropertyValue(value, Bool8{endMoved_});
    else if (code == 'apsr')
      StorePropertyValue(value, PreferredSampleRate(movie_));
    else
      return MovieSource::Answer(code, value);
    return kSuccess;
  }

  bool GoesOn(const ExportDataRequest& request) const override {
    return reader_ && order_.GoesOn(request);
  }

  Status Deliver(i64 time, ExportDataRequest& request) override {
    const bool begins = !GoesOn(request);
    if (begins)
      if (const Status status = OpenReader(time)) return status;
    // The reader knows the last frame best, also where the rate has a fraction.
    const i64 left = reachesLastFrame_
                         ? INT64_MAX
                         : RescaledUp(end_ - readerStart_, scale_, SampleRate()) - framesRead_;
    // Without the last frame in reach, a reader begun one second before the end at 44100 has 33075
    // frames left after reading 11025.
    if (readerEnded_ || left <= 0) return kEndOfData;

    // PortionFor allows at most 1 << 26 bytes, so neither the cast nor the size in bytes can
    // overflow, even if left is INT64_MAX.
    u32 frames = static_cast<u32>(std::min(left, PortionFor(request))), flags = 0;
    SoundBufferList* const list =
        buffer_.Prepare(format_.stream, frames * format_.stream.bytesPerFrame);
    order_ = {};  // a failure leaves the reader nobody knows where
    if (const Status status = HostMovieAudioReaderRead(reader_.Get(), &frames, list, &flags))
      return AsFailure(status);
    // Export records may make the sound longer than its source, as an echo does.
    if (recordsPassed_ && begins && reachesLastFrame_) {
      const i64 sourceEnd = end_;
      if (const Status status = FollowEndOf(reader_.Get(), time)) return status;
      // Once set it stays set, even if a later reader starts elsewhere and moves nothing.
      endMoved_ |= end_ > sourceEnd;
    }
    readerEnded_ = flags & kMovieAudioEnded;
    // A last portion that has frames is still delivered; the request that follows it then gets
    // kEndOfData.
    if (readerEnded_ && frames == 0) return kEndOfData;

    framesRead_ += frames;
    order_.Follow(request, frames, format_.stream.sampleRate);
    request.data = list->buffers[0].data;
    request.dataSize = frames * format_.stream.bytesPerFrame;
    request.description = description_.Get();
    request.descriptionSeed = 1;
    request.sampleCount = frames;
    request.sampleDuration = 1;
    request.sampleFlags = 0;
    return kSuccess;
  }

  i32 SampleRate() const { return static_cast<i32>(format_.stream.sampleRate); }

  Status OpenReaderAt(i64 time, OwnedAudioReader& reader) const {
    if (const Status status = OpenAudioReader(movie_, track_, reader)) return status;
    const TimeRecord from{time, scale_, nullptr};
    return HostMovieAudioReaderSetProperty(reader.Get(), 'xmov', 'time', sizeof from, &from);
  }

  Status OpenReader(i64 time) {
    // The old reader goes first, and the new one is kept only when it is fully set up. After a
    // failure reader_ is empty, so the next request cannot go on and opens another.
    reader_.Reset();
    recordsPassed_ = readerEnded_ = false;
    readerStart_ = time;
    framesRead_ = 0;

    OwnedAudioReader reader;
    if (const Status status = OpenReaderAt(time, reader)) return status;
    if (const Status status = records_.PassTo(reader.Get(), recordsPassed_)) return status;
    if (const Status status =
            SetUpReader(reader.Get(), form_, IsPanned(movie_, track_), settings_, format_))
      return status;
    // Describes the format that SetUpReader has just chosen, so it must come after it.
    if (const Status status = HostSoundDescriptionFromFormat(
            &format_.stream, format_.layout.empty() ? nullptr : format_.layout.data(),
            static_cast<u32>(format_.layout.size()), nullptr, 0, 'mvlo', description_.Out()))
      return status;
    reader_ = std::move(reader);
    return kSuccess;
  }

  // In frames. The next request is for at least a unit of time later, so less would be a loss.
  i64 PortionFor(const ExportDataRequest& request) const {
    constexpr i64 kShortPortion = 1024, kMostBytes = 1 << 26;
    const bool isShort = form_ != SoundForm::kForSettings;
    const i64 quarterSecond = (i64{SampleRate()} + 3) / 4;
    const i64 usual = isShort ? kShortPortion : quarterSecond;
    i64 frames = request.requestedSampleCount ? request.requestedSampleCount : usual;
    if (isShort) frames = std::min(frames, kShortPortion);
    // This comes after the short limit and outranks it: at 44100 and a time scale of 10, one unit
    // is 4410 frames, although a short portion has 1024.
    frames = std::max(frames, RescaledUp(1, request.timeScale, SampleRate()));
    return std::min(frames, kMostBytes / format_.stream.bytesPerFrame);
  }

  // Goes on to the end of the sound that the reader has from that time on.
  Status FollowEndOf(MovieAudioReader reader, i64 time) {
    MemoryWatch watch;
    TimeRecord duration{};
    // The duration counts from the given time: 2.5 seconds from 44100 on, in a scale of 44100, end
    // at 154350. The end is only ever moved back, never forward, and stays if the reader does not
    // tell.
    if (watch(HostMovieAudioReaderGetProperty(reader, 'xaud', 'dura', sizeof duration, &duration,
                                              nullptr)))
      end_ = std::max(end_, time + RescaledUp(duration.value, duration.scale, scale_));
    return watch.Failure();
  }

  const SoundForm form_;
  // Not a copy, so the records must outlive the source, which passes them to each reader it
  // delivers from.
  const ExportRecords& records_;
  OwnedAudioReader reader_;
  // The start is in the source's scale, the count in frames of the reader's rate.
  i64 readerStart_ = 0, framesRead_ = 0;  // since then
  PortionOrder order_;
  ReaderFormat format_;
  OwnedHandle description_;
  BufferList buffer_;
  // OpenReader clears recordsPassed_ and readerEnded_, which belong to one reader; the other two
  // hold for the whole source.
  bool reachesLastFrame_ = false, recordsPassed_ = false, endMoved_ = false, readerEnded_ = false;
};

// Only an active movie knows its sound.
Status CheckForSound(Movie movie, Track track) {
  // Must live as long as this function, since movie and track may point into it from here on.
  OwnedMovie active;
  if (!HostMovieIsActive(movie)) {
    if (const Status status = CopyMovie(movie, active)) return status;
    movie = active.get();
    track = SameTrackIn(movie, track);
  }
  OwnedAudioReader reader;
  StreamFormatRecord format{};
  Status status = OpenAudioReader(movie, track, reader);
  if (status == kSuccess) status = GetReaderFormat(reader.Get(), format);
  if (status == kOutOfMemory) return status;
  // A reader that failed leaves the format zeroed, so it gets past this line to the search for the
  // cause.
  if (HostMovieGetDuration(movie) != 0 && format.bytesPerFrame != 0) return kSuccess;

  // Sound that nobody can read is not the same as none.
  const bool hasSound = std::ranges::any_of(EnabledTracksOfType(movie, 'soun'), [&](Track heard) {
    return (!track || heard == track) && HostTrackGetDuration(heard) > 0 && HasSamples(heard);
  });
  if (!hasSound) return kNoTrack;
  // There are samples here. If the reader opened or found no track, their description is to blame;
  // any other failure is passed on as it is.
  return status == kSuccess || status == kNoTrack ? kBadSampleDescription : status;
}

}  // namespace

Status OpenSoundSource(const Selection& selection, SoundForm form, const ExportRecords& records,
                       SettingsQuery settings, OwnedSource& source) {
  if (const Status status = CheckForSound(selection.movie, selection.track)) return status;
  auto made = std::make_unique<SoundSource>(form, records);
  if (const Status status = made->Open(selection, std::move(settings))) return status;
  if (const Status status = made->ReachForLastFrame()) return status;
  // The caller's source is replaced only after every step has succeeded.
  source = std::move(made);
  return kSuccess;
}

}  // namespace exporting
