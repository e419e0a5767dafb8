/*
 * Lays out a movie's header and interleaved samples, then writes them. Plan cuts each track's runs
 * at half seconds, sorts the pieces by time, gives them new offsets and notes in stretches_ where
 * their bytes come from. WriteTo copies along that list, so it needs a Plan that succeeded.
 */
#include "standin/movies/file/flattening.h"

#include <algorithm>

#include "standin/movies/file/movie_storage.h"
#include "standin/movies/file/movie_writer.h"
#include "support/byte_writer.h"
#include "support/numbers.h"

namespace movie_file {
namespace {

constexpr i64 kTurnsASecond = 2;
constexpr std::size_t kBufferSize = 0x100000;

// Samples of one track that begin in the same half second of their media.
struct Piece {
  i64 turn;
  std::size_t track;
  SampleRun run;
};

void CutIntoPieces(const StoredRuns& runs, i32 timeScale, std::size_t track,
                   std::vector<Piece>& pieces) {
  for (const SampleRun& run : runs)
    for (u32 done = 0; done < run.samples; done += pieces.back().run.samples) {
      const i64 time = run.time + i64{done} * run.duration;
      const i64 turn = time * kTurnsASecond / timeScale;
      // Rounded up, this is the first media time of the next half second. At a scale of 6400 and
      // from time 0 it is 3200, so of samples 64 long (3200 - 1) / 64 + 1 = 50 go into the piece.
      const i64 nextTurn = ((turn + 1) * timeScale + kTurnsASecond - 1) / kTurnsASecond;
      i64 count = run.samples - done;
      // Samples without a duration all begin at one time, so the rest of such a run stays in one
      // piece.
      if (run.duration != 0) count = std::min(count, (nextTurn - time - 1) / run.duration + 1);
      pieces.push_back({turn, track, run.Part(done, static_cast<u32>(count))});
    }
}

}  // namespace

Status FlatFile::Plan(const MovieRecord& movie, PacketSizer sizer) {
  std::vector<StoredRuns> samples;
  if (const Status status = StoreSamples(movie, sizer, samples)) return status;
  std::size_t runCount = 0;
  for (const StoredRuns& runs : samples) runCount += runs.size();
  std::vector<Piece> pieces;
  pieces.reserve(runCount);
  for (std::size_t track = 0; track < samples.size(); ++track) {
    const MediaRecord* media = movie.tracks[track]->media.get();
    if (!media) continue;
    if (const Status status = CheckSamples(*media, 0, media->samples.Count())) return status;
    CutIntoPieces(samples[track], media->timeScale, track, pieces);
    samples[track].clear();
  }
  // A stable sort keeps the tracks in their order within a half second, and each track's samples
  // in the order of its runs.
  std::ranges::stable_sort(pieces, {}, &Piece::turn);
  for (auto& [turn, track, run] : pieces) {
    const MediaRecord& media = *movie.tracks[track]->media;
    // The new offset counts from the first sample byte, and has to be taken before AddStretch
    // raises sampleBytes_.
    const u64 source = std::exchange(run.offset, sampleBytes_);
    AddStretch(media.descriptions[run.description].place.get(), source, run.bytes);
    samples[track].push_back(run);
  }
  return MakeHeader(movie, samples);
}

void FlatFile::AddStretch(DataPlace* place, u64 offset, u32 bytes) {
  if (bytes == 0) return;
  if (stretches_.empty() || stretches_.back().place != place ||
      stretches_.back().offset + stretches_.back().bytes != offset)
    stretches_.push_back({place, offset, 0});
  stretches_.back().bytes += bytes;
  sampleBytes_ += bytes;
}

// The header's size moves the samples, and their offsets may then need more room in the header.
Status FlatFile::MakeHeader(const MovieRecord& movie, std::span<const StoredRuns> samples) {
  const std::vector<u8> mediaData = MediaDataHeader(sampleBytes_);
  std::size_t assumed;
  // On a fresh object the first round assumes no header at all. The loop ends once a header comes
  // out as long as the one that its offsets were made for.
  do {
    assumed = header_.size();
    if (const Status status = WriteMovieAtom(movie, samples, Form::kFile, assumed, header_))
      return status;
    header_.insert(header_.end(), mediaData.begin(), mediaData.end());
  } while (header_.size() != assumed);
  return kSuccess;
}

Status FlatFile::WriteTo(DataPlace& file, const std::function<Status(Fixed)>& report) const {
  if (const Status status = file.Write(0, header_)) return status;
  std::vector<u8> buffer(std::min<u64>(kBufferSize, sampleBytes_));
  ByteWriter gathered(buffer);
  u64 written = 0;
  for (const auto& [place, offset, bytes] : stretches_)
    for (u64 done = 0; done < bytes;) {
      const std::span<u8> room =
          gathered.Reserve(std::min<u64>(gathered.Remaining(), bytes - done));
      if (place->Read(offset + done, room) != kSuccess) return kReadFailed;
      done += room.size();
      // A write waits until the buffer is full or holds the last sample byte, so that many small
      // stretches share one write.
      if (gathered.Remaining() != 0 && written + gathered.Position() != sampleBytes_) continue;
      if (const Status status = file.Write(header_.size() + written, gathered.Written()))
        return status;
      written += gathered.Position();
      gathered = ByteWriter(buffer);
      // The last report is exactly kFixedOne, as written then equals sampleBytes_.
      if (const Status status =
              report(static_cast<Fixed>(MultiplyDivide(written, kFixedOne, sampleBytes_))))
        return status;
    }
  return kSuccess;
}

}  // namespace movie_file
