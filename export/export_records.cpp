/*
 * Keeps what a client attaches to a movie's sound or to single tracks, and hands it on to an audio
 * reader. The setters store each record in a Copy, which takes over the blocks' bytes and the duty
 * to call dispose. Getters answer from those copies without blocks, while PassTo lends the reader
 * records that point into them.
 */
#include "export/export_records.h"

#include <algorithm>

#include "host/media.h"
#include "host/tracks.h"

namespace exporting {

// If copying a block throws, the destructor does not run, so the client's dispose procedure stays
// uncalled.
ExportRecords::Copy::Copy(const MovieExportRecord& record) : record_(record) {
  for (std::size_t i = 0; i < blocks_.size(); ++i) {
    if (const auto* bytes = static_cast<const u8*>(record.blocks[i].data))
      blocks_[i].assign(bytes, bytes + record.blocks[i].size);
    record_.blocks[i] = {};
  }
}

ExportRecords::Copy::~Copy() {
  if (record_.dispose) record_.dispose(record_.value);
}

// The blocks point into this copy, which must outlive their use. Without its dispose procedure the
// record cannot be disposed of a second time by its receiver.
MovieExportRecord ExportRecords::Copy::ForReader() const {
  MovieExportRecord record = record_;
  record.dispose = nullptr;
  for (std::size_t i = 0; i < blocks_.size(); ++i)
    if (!blocks_[i].empty())
      record.blocks[i] = {static_cast<u32>(blocks_[i].size()), blocks_[i].data()};
  return record;
}

void ExportRecords::SetOfMovie(const MovieExportRecord& record) {
  movie_.reset();
  if (record.present) movie_.emplace(record);
}

Status ExportRecords::SetOfTrack(const TrackExportRecord& record) {
  if (!record.track || HostTrackGetId(record.track) == 0) return kNoTrack;
  auto kept = std::ranges::find(tracks_, record.track, &OfTrack::track);
  if (!record.contents.present) {
    if (kept != tracks_.end()) tracks_.erase(kept);
    return kSuccess;
  }
  if (kept == tracks_.end()) kept = tracks_.emplace(kept, record.track);
  // The old copy goes before the media is asked. After a refusal the entry stays without one, so
  // GetOfTrack answers an empty record instead of kNoTrack.
  kept->copy.reset();
  if (const Status status =
          HostMovieObjectPropertyInfo(record.track, 'audi', 'regt', nullptr, nullptr, nullptr))
    return status;
  kept->copy.emplace(record.contents);
  return kSuccess;
}

MovieExportRecord ExportRecords::OfMovie() const {
  return movie_ ? movie_->WithoutBlocks() : MovieExportRecord{};
}

Status ExportRecords::GetOfTrack(TrackExportRecord& record) const {
  const auto kept = std::ranges::find(tracks_, record.track, &OfTrack::track);
  if (kept == tracks_.end() || HostTrackGetId(record.track) == 0) return kNoTrack;
  record.contents = kept->copy ? kept->copy->WithoutBlocks() : MovieExportRecord{};
  return kSuccess;
}

Status ExportRecords::PassTo(MovieAudioReader reader, bool& any) const {
  const auto pass = [&](FourCC id, const auto& record) {
    // Set before the call, so a refused record counts too. Nothing here sets it to false, which is
    // up to the caller.
    any = true;
    return HostMovieAudioReaderSetProperty(reader, 'xaud', id, sizeof record, &record);
  };
  if (movie_)
    if (const Status status = pass('regm', movie_->ForReader())) return status;
  for (const auto& [track, copy] : tracks_)
    if (copy)
      if (const Status status = pass('regt', TrackExportRecord{track, copy->ForReader()}))
        return status;
  return kSuccess;
}

}  // namespace exporting
