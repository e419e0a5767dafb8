#include "formats/dv/stream_import.h"

#include <algorithm>

#include "export/times.h"
#include "formats/dv/movie_descriptions.h"
#include "host/media.h"
#include "host/tracks.h"

namespace dv {
namespace {

// The frames of a stream in their data.
class StreamFile {
 public:
  Status Open(exporting::DataRef file, Movie movie, StreamExtent extent) {
    if (const Status status = formats::OpenForImport(file, movie, handler_)) return status;
    i64 size = 0;
    if (const Status status = exporting::GetFileSize(handler_.Get(), size)) return status;
    end_ = extent.end != 0 ? std::min<u64>(extent.end, size) : size;
    if (extent.begin >= end_) return kEndOfData;

    std::vector<u8> searched;
    if (const Status status = ReadAt(extent.begin, kSearchedBytes, searched)) return status;
    // What seems to be a frame may be chance, or stand in a file of another format. One that is
    // full of such places is no stream.
    constexpr int kMostTries = 100;
    std::size_t at = 0;
    std::span<const u8> rest = searched;
    for (int tries = 0; tries < kMostTries; ++tries, ++at) {
      const std::optional<std::size_t> found = FindFrame(rest);
      if (!found) break;
      at += *found;
      rest = rest.subspan(*found + 1);
      if (const Status status = BeginAt(extent.begin + at)) return status;
      bool isStream = false;
      if (const Status status = FollowFirstFrame(isStream); status || isStream) return status;
    }
    // Data that begin with a frame are a stream even if none follows it: other formats begin with
    // headers of their own.
    if (FindFrame(searched) != 0) return kEndOfData;
    if (const Status status = BeginAt(extent.begin)) return status;
    return Frames() > 0 ? kSuccess : kEndOfData;
  }

  const StreamKind& Kind() const { return kind_; }
  u64 Frames() const { return (end_ - begin_) / kind_.FrameSize(); }
  i64 OffsetOf(u64 frame) const { return static_cast<i64>(begin_ + frame * kind_.FrameSize()); }

  // Of a frame, the bytes that hold its packs.
  std::span<const u8> First() const { return first_; }
  Status Read(u64 frame, std::vector<u8>& bytes) const {
    return ReadAt(OffsetOf(frame), kBytesWithPacks, bytes);
  }

 private:
  Status BeginAt(u64 offset) {
    begin_ = offset;
    if (const Status status = ReadAt(begin_, kBytesWithPacks, first_)) return status;
    kind_ = ReadStreamKind(first_);
    return kSuccess;
  }

  // Whether the data end with the first frame, or others follow it without a gap. As a drop-out may
  // hide where they begin, each sequence of the next ten counts.
  Status FollowFirstFrame(bool& follows) const {
    const int sequences = SequenceCount(kind_.system);
    std::vector<u8> head;
    u64 at = begin_ + kind_.FrameSize();
    follows = at == end_;
    for (int n = 0; !follows && n < 10 * sequences; ++n, at += kSequenceBytes) {
      // The next frame may be cut off; later, a few last bytes could be like a frame's by chance.
      const u64 needed = n == 0 ? 1 : kSequenceBytes;
      if (at + needed > end_) break;
      if (const Status status = ReadAt(at, kSequenceHeadBytes, head)) return status;
      follows = BeginsSequence(head, n % sequences);
    }
    return kSuccess;
  }

  // Fewer bytes where the data end.
  Status ReadAt(u64 offset, std::size_t count, std::vector<u8>& bytes) const {
    bytes.resize(static_cast<std::size_t>(std::min<u64>(count, end_ - offset)));
    return exporting::ReadDataAtOffset(handler_.Get(), bytes, static_cast<i64>(offset));
  }

  OwnedInstance handler_;
  u64 begin_ = 0, end_ = 0;
  std::vector<u8> first_;
  StreamKind kind_{};
};

// As the first frame has it that tells, for the sake of drop-outs.
Status FindSound(const StreamFile& stream, std::optional<SoundOfFrame>& sound) {
  std::vector<u8> bytes;
  const u64 searched = std::min<u64>(stream.Frames(), Cadence::kMostFramesToAlign);
  for (u64 frame = 0; !sound && frame < searched; ++frame) {
    if (const Status status = stream.Read(frame, bytes)) return status;
    sound = ReadSoundOfFrame(bytes);
  }
  return kSuccess;
}

// The frames before a drop-out must suffice; if they do not, the cycle is taken to begin with the
// first.
Status Align(const StreamFile& stream, Cadence& cadence) {
  std::vector<u8> bytes;
  std::vector<u32> samples;
  for (u64 frame = 0; frame < std::min<u64>(stream.Frames(), Cadence::kMostFramesToAlign);
       ++frame) {
    if (const Status status = stream.Read(frame, bytes)) return status;
    const std::optional<SoundOfFrame> sound = ReadSoundOfFrame(bytes);
    if (!sound && samples.size() < cadence.Cycle().size()) return kSuccess;
    if (!sound) break;
    samples.push_back(sound->samples);
  }
  cadence.AlignWith(samples);
  return kSuccess;
}

// Frames of unlocked sound hold a few samples more or fewer than they count for here.
Status FindCadence(const StreamFile& stream, SoundKind kind, std::optional<ImportedSound>& sound) {
  const System system = stream.Kind().system;
  sound = {kind, system, Cadence({kind.rate, true}, system)};
  const bool showsCycle = kind.locked && stream.Kind().Is525() && kind.rate != AudioRate::k44100;
  return showsCycle ? Align(stream, sound->cadence) : kSuccess;
}

// Adds tracks to a movie whose samples are the frames of a stream.
struct TrackMaker {
  Status AddPictures(formats::AddedTrack& track) const {
    const StreamKind& kind = stream.Kind();
    OwnedHandle description;
    if (const Status status = DescribePictures(kind, description)) return status;
    track.Reset(HostMovieAddTrack(movie, kPictureWidth << 16, PictureHeight(kind.system) << 16, 0));
    if (const Status status = HostMovieError()) return status;
    const auto duration = [] { return u32{StreamKind::kFrameDuration}; };
    return Fill(track.Get(), 'vide', kind.TimeScale(), description.Get(), duration);
  }

  Status AddSound(const SoundOfFrame& first, Cadence cadence, formats::AddedTrack& track) const {
    const OwnedHandle description = DescribeSound(stream.Kind(), first);
    track.Reset(HostMovieAddTrack(movie, 0, 0, kFullVolume));
    if (const Status status = HostMovieError()) return status;
    const auto duration = [&] { return cadence.Next(); };
    return Fill(track.Get(), 'soun', HertzOf(first.kind.rate), description.Get(), duration);
  }

  Status Fill(Track track, FourCC type, i32 timeScale, Handle description,
              auto nextDuration) const {
    const Media media = HostTrackCreateMedia(track, type, timeScale, file.handle, file.type);
    if (const Status status = HostMovieError()) return status;
    HostTrackSetEnabled(track, true);
    if (const Status status = AddFrames(media, description, nextDuration)) return status;
    HostTrackPrepareInsert(track, 0);
    return HostTrackInsertMedia(track, time, 0, HostMediaGetDuration64(media), kNormalRate);
  }

  // A few frames at a time, which hosts take for chunks.
  Status AddFrames(Media media, Handle description, auto nextDuration) const {
    constexpr u32 kTogether = 6;
    SampleReference references[kTogether];
    const auto size = static_cast<u32>(stream.Kind().FrameSize());
    for (u64 frame = 0, frames = stream.Frames(); frame < frames;) {
      u32 count = 0;
      while (count < kTogether && frame < frames)
        references[count++] = {stream.OffsetOf(frame++), size, nextDuration(), 1, 0};
      if (const Status status =
              HostMediaAddSampleReferences64(media, description, count, references, nullptr))
        return status;
    }
    return kSuccess;
  }

  exporting::DataRef file;
  const StreamFile& stream;
  Movie movie;
  i32 time;
};

// Frames of the 525-line system fit no other scale, so the movie gets theirs.
Status FitTimeScale(Movie movie, const StreamKind& kind, i32& time) {
  if (!kind.Is525()) return kSuccess;
  const i64 converted = exporting::Rescaled(time, HostTimeScale(movie), kind.TimeScale());
  if (!std::in_range<i32>(converted)) return kBadTime;
  time = static_cast<i32>(converted);
  HostMovieSetTimeScale(movie, kind.TimeScale());
  return HostMovieError();
}

}  // namespace

Status ImportStream(exporting::DataRef file, StreamExtent extent,
                    const formats::ImportRequest& request, formats::ImportOutcome& outcome,
                    std::optional<ImportedSound>& imported) {
  const Movie movie = request.movie;
  StreamFile stream;
  if (const Status status = stream.Open(file, movie, extent)) return status;
  if (request.flags & kImportIntoTarget) return kBadParameter;

  i32 time = request.time;
  if (const Status status = FitTimeScale(movie, stream.Kind(), time)) return status;
  const TrackMaker maker{file, stream, movie, time};
  formats::AddedTrack videoTrack, soundTrack;
  if (const Status status = maker.AddPictures(videoTrack)) return status;

  std::optional<ImportedSound> sound;
  std::optional<SoundOfFrame> first;
  if (const Status status = FindSound(stream, first)) return status;
  if (first) {
    if (const Status status = FindCadence(stream, first->kind, sound)) return status;
    if (const Status status = maker.AddSound(*first, sound->cadence, soundTrack)) return status;
  }
  StoreRecording(movie, ReadRecording(stream.First()));

  imported = std::move(sound);
  soundTrack.Take();
  const i32 added = std::max(HostTrackGetDuration(videoTrack.Get()) - time, 0);
  outcome = {videoTrack.Take(), added, kImportAddedTrack};
  return kSuccess;
}

}  // namespace dv
