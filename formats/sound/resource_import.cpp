/*
 * Turns a parsed sound resource into samples of a movie track. ImportSound parses the header and
 * refuses sizes that the later arithmetic could not bear, then Import::Run chooses or adds a
 * track, appends the samples to its media in chunks and inserts them at the requested time. The
 * outcome passes through these steps as shared state: its flags tell Run whether a track must be
 * removed after a failure, and Fill whether a free span must be closed up.
 */
#include "formats/sound/resource_import.h"

#include "export/sound/sound_resource_parser.h"
#include "export/times.h"
#include "export/track_search.h"
#include "host/media.h"
#include "support/scope_exit.h"

namespace sound_resource {
namespace {

using formats::ImportOutcome, formats::ImportRequest;

// For HostTrackSegmentHasMedia.
constexpr i32 kTestOfTarget = 2, kTestOfSearch = 3;

class Import {
 public:
  Import(Handle resource, const exporting::ResourceSound& sound, const ImportSettings& settings,
         const ImportRequest& request)
      : resource_(resource), sound_(sound), settings_(settings), request_(request) {}

  Status Run(ImportOutcome& outcome);

 private:
  // Rounds the 16.16 rate to whole samples a second, in 64 bits so that adding the half cannot
  // overflow: one unit below 6000 << 16 still gives 6000.
  i32 TimeScale() const {
    return static_cast<i32>((u64{sound_.description.sampleRate} + 0x8000) >> 16);
  }
  // The product fits because ImportSound refuses more than INT32_MAX samples.
  i32 Samples() const { return static_cast<i32>(sound_.frames * sound_.samplesPerFrame); }

  Status ChooseTrack(ImportOutcome& outcome) const;
  bool Takes(Track track, i32 test) const;
  bool HasThisFormat(Media media) const;
  Status AddTrack(ImportOutcome& outcome) const;
  Status Fill(ImportOutcome& outcome) const;
  Status AddSamples(Media media, const formats::ImportProgress& progress) const;
  Status FitIntoSpan(ImportOutcome& outcome) const;

  const Handle resource_;
  const exporting::ResourceSound& sound_;
  const ImportSettings& settings_;
  const ImportRequest& request_;
  // Made by Run before a track is chosen; AddSamples hands it over with each chunk.
  OwnedHandle description_;
};

Status Import::Run(ImportOutcome& outcome) {
  if (const Status status =
          HostHandleFromBytes(&sound_.description, description_.Out(), sizeof sound_.description))
    return status;
  // Runs on every failure from here on, a refusal by the progress callback included. A track that
  // existed before is not removed, but the outcome is emptied in either case.
  ScopeExit takeBack([&] {
    if (outcome.flags & kImportAddedTrack) HostMovieRemoveTrack(outcome.track);
    outcome = {};
  });
  if (const Status status = ChooseTrack(outcome)) return status;
  if (const Status status = Fill(outcome)) return status;
  takeBack.Dismiss();
  return kSuccess;
}

// A given target is taken or refused, never replaced by another track. Otherwise the first track
// that fits wins, and a new one is added if none does; its flags then lack kImportUsedFreeSpan, so
// Fill skips FitIntoSpan.
Status Import::ChooseTrack(ImportOutcome& outcome) const {
  if (request_.flags & kImportIntoTarget) {
    outcome.track = request_.target;
    return Takes(request_.target, kTestOfTarget) ? kSuccess : kNoTrack;
  }
  if (request_.flags & kImportIntoNewTrack) return AddTrack(outcome);
  for (i32 index = 1; const Track track = HostMovieGetTrackAt(request_.movie, index); ++index) {
    if (!Takes(track, kTestOfSearch)) continue;
    outcome.track = track;
    if (request_.flags & kImportIntoFreeSpan) outcome.flags = kImportUsedFreeSpan;
    return kSuccess;
  }
  return AddTrack(outcome);
}

bool Import::Takes(Track track, i32 test) const {
  if (exporting::MediaTypeOf(track) != 'soun' || !HasThisFormat(HostTrackMedia(track)))
    return false;
  if (!(request_.flags & kImportIntoFreeSpan)) return true;
  // In units of the movie: 100 samples at 6000 a second last 10 units where the movie has 600 a
  // second.
  const i64 ownDuration =
      exporting::Rescaled(Samples(), TimeScale(), HostTimeScale(request_.movie));
  return !HostTrackSegmentHasMedia(
      track, test, request_.time,
      settings_.duration != 0 ? settings_.duration : Saturate<i32>(ownDuration));
}

// The code of the format may differ: a media holds any number of descriptions.
bool Import::HasThisFormat(Media media) const {
  if (HostMediaGetTimeScale(media) != TimeScale()) return false;
  const OwnedHandle handle(HostHandleNewA(0));
  if (!handle) return false;
  HostMediaGetSampleDescription(media, 1, handle.Get());
  // A media that has no description yet takes a sound of any format, provided that its time scale
  // matches.
  if (const Status status = HostMovieError()) return status == kNoSampleDescription;
  if (HostHandleSize(handle.Get()) < sizeof(SoundFormatDesc)) return false;
  const SoundFormatDesc &first = *static_cast<const SoundFormatDesc*>(*handle.Get()),
                        &own = sound_.description;
  return first.channels == own.channels && first.sampleSize == own.sampleSize &&
         first.compressionId == own.compressionId && first.sampleRate == own.sampleRate;
}

Status Import::AddTrack(ImportOutcome& outcome) const {
  const Track track = HostMovieAddTrack(request_.movie, 0, 0, kFullVolume);
  if (!track) return HostMovieError();
  // Set before the media is created, so that Run removes the track if both attempts below fail.
  outcome = {track, 0, kImportAddedTrack};
  if (!HostTrackCreateMedia(track, 'soun', TimeScale(), settings_.mediaPlace.Get(), 'alis') &&
      !HostTrackCreateMedia(track, 'soun', TimeScale(), nullptr, 0))
    return HostMovieError();
  HostTrackSetEnabled(track, 1);
  return kSuccess;
}

Status Import::Fill(ImportOutcome& outcome) const {
  const Media media = HostTrackMedia(outcome.track);
  // Must be read before samples are added: they go to the end of the media, and the growth since
  // then is what gets inserted.
  const i32 mediaStart = HostMediaGetDuration(media);
  if (const Status status = HostMediaEditsOpen(media)) return status;
  const formats::ImportProgress progress(settings_.progress, request_.movie);
  const ScopeExit close([&] { HostMediaEditsClose(media); });
  if (const Status status = AddSamples(media, progress)) return status;

  if (const Status status =
          formats::InsertSamples(outcome.track, request_.time, mediaStart,
                                 HostMediaGetDuration(media) - mediaStart, outcome.addedDuration))
    return status;
  return outcome.flags & kImportUsedFreeSpan ? FitIntoSpan(outcome) : kSuccess;
}

Status Import::AddSamples(Media media, const formats::ImportProgress& progress) const {
  // At least 1, since ImportSound refuses frames larger than a chunk; with 0 the loop would not
  // end. For frames of 4 bytes the usual 22528 bytes give 5632.
  const u32 chunkFrames = settings_.chunkBytes / sound_.bytesPerFrame;
  for (u32 done = 0; done < sound_.frames;) {
    const u32 frames = std::min(chunkFrames, sound_.frames - done);
    if (const Status status = HostMediaAddSampleDataFromHandle(
            media, resource_, sound_.dataOffset + done * sound_.bytesPerFrame,
            frames * sound_.bytesPerFrame, 1, description_.Get(), frames * sound_.samplesPerFrame,
            0, nullptr))
      return status;
    done += frames;
    if (const Status status = progress.Report(done, sound_.frames)) return status;
  }
  return kSuccess;
}

// The insertion has pushed the free span back; taking that out returns all behind it to its place.
Status Import::FitIntoSpan(ImportOutcome& outcome) const {
  // Example: 10 units inserted at 50 are to fill 40, and a sound at 100 has moved to 110. Deleting
  // 40 units from 60 on brings it to 70, and scaling the 10 to 40 returns it to 100.
  const i32 inserted = outcome.addedDuration;
  if (settings_.duration != 0) outcome.addedDuration = settings_.duration;
  const Status status =
      HostTrackDeleteSegment(outcome.track, request_.time + inserted, outcome.addedDuration);
  if (status != kSuccess || settings_.duration == 0) return status;
  return HostTrackScaleSegment(outcome.track, request_.time, inserted, settings_.duration);
}

}  // namespace

Status ImportSound(Handle resource, const ImportSettings& settings, const ImportRequest& request,
                   ImportOutcome& outcome) {
  exporting::ResourceSound sound;
  if (const Status status =
          exporting::ParseSoundResourceHeader(resource, std::endian::little, sound))
    return status;
  if (sound.frames == 0 || sound.bytesPerFrame > settings.chunkBytes ||
      u64{sound.frames} * sound.samplesPerFrame > INT32_MAX)
    return kBadParameter;
  return Import(resource, sound, settings, request).Run(outcome);
}

}  // namespace sound_resource
