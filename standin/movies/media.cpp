/*
 * Adds samples to a media and reads their data back. A run of samples points to a description of
 * the media, and the description names the place where the data lies. References and new data both
 * go through `AddRuns`, which takes its descriptions back on failure. Checking and reading share
 * `VisitStretches`, which turns neighbouring runs into one access.
 */
#include "standin/movies/media.h"

#include "standin/movies/media_handlers.h"
#include "support/byte_writer.h"
#include "support/scope_exit.h"

namespace {

Status AddRuns(MediaRecord& media, const SharedPlace& place,
               std::span<const std::vector<u8>> descriptions, std::vector<SampleRun> runs) {
  const std::size_t countBefore = media.descriptions.size();
  // Runs on each early return below; only after the samples are in is it dismissed.
  ScopeExit takeBack([&] { media.descriptions.resize(countBefore); });
  // Maps the caller's indexes to those of the media. Each description is checked and shared at its
  // first use, and one that no run uses is not added.
  std::vector<std::optional<u32>> indexes(descriptions.size());
  for (SampleRun& run : runs) {
    std::optional<u32>& index = indexes[run.description];
    if (!index) {
      const std::vector<u8>& bytes = descriptions[run.description];
      if (!IsWholeDescription(media.type, bytes)) return kBadSampleDescription;
      index = ShareDescription(media.type, {bytes, place}, media.descriptions);
    }
    run.description = *index;
  }
  if (const Status status = media.samples.Add(std::move(runs))) return status;
  takeBack.Dismiss();
  return kSuccess;
}

// Calls `visit(place, offset, bytes)` for each stretch of the samples that lies together, until one
// answers false.
template <class Visit>
Status VisitStretches(const MediaRecord& media, i64 first, i64 count, Visit visit) {
  DataPlace* place = nullptr;
  u64 offset = 0, bytes = 0;
  // Nothing gathered yet counts as success, which covers the first round and empty samples. Bytes
  // without a place fail.
  const auto finish = [&] { return bytes == 0 || (place && visit(*place, offset, bytes)); };
  for (i64 next = first; next < first + count;) {
    const SampleRun part = media.samples.Part(next, first + count - next);
    DataPlace* const partPlace = media.descriptions[part.description].place.get();
    // Parts of 50 bytes at 100 and 30 bytes at 150 in the same place make one visit of 80 bytes at
    // 100.
    if (partPlace != place || part.offset != offset + bytes) {
      if (!finish()) return kReadFailed;
      place = partPlace;
      offset = part.offset;
      bytes = 0;
    }
    bytes += part.bytes;
    next = part.EndSample();
  }
  // The last stretch is still open when the loop ends.
  return finish() ? kSuccess : kReadFailed;
}

}  // namespace

MediaRecord::~MediaRecord() { CloseHandler(*this); }

bool HasCharacteristic(const MediaRecord& media, FourCC characteristic) {
  const FourCC type = media.type;
  if (characteristic == 'eyes')
    return media.drawnByHandler || type == 'vide' || type == 'text' || type == 'clcp' ||
           type == 'sbtl';
  if (characteristic == 'ears' || characteristic == 'earx') return type == 'soun';
  return characteristic == type;
}

void BeginEditing(MediaRecord& media) {
  // Chosen once and kept, so later edits add to the same place. Where the media's own place cannot
  // be written, the data goes to memory.
  if (!media.addingTo)
    media.addingTo = media.place->Writable() ? media.place : std::make_shared<OwnMemoryPlace>();
  media.editing = true;
}

Status AddSampleReferences(MediaRecord& media, std::span<const std::vector<u8>> descriptions,
                           std::vector<SampleRun> runs) {
  // Who hands over several at once has gathered a chunk.
  if (runs.size() > 1) runs.front().beginsChunk = true;
  return AddRuns(media, media.place, descriptions, std::move(runs));
}

Status AddSampleData(MediaRecord& media, const std::vector<u8>& description, SampleRun run,
                     std::span<const u8> data) {
  // `BeginEditing` sets `addingTo` before this flag, so the place exists below.
  if (!media.editing) return kBadParameter;
  DataPlace& place = *media.addingTo;
  if (const Status status = place.Open(PlaceAccess::kWrite)) return status;
  // The present size becomes the offset, which appends the data.
  if (const Status status = place.Size(run.offset)) return status;
  if (const Status status = place.Write(run.offset, data)) return status;
  run.bytes = static_cast<u32>(data.size());
  // Comes after the write, so that no sample names data that could not be stored.
  return AddRuns(media, media.addingTo, {&description, 1}, {run});
}

Status CheckSamples(const MediaRecord& media, i64 first, i64 count) {
  return VisitStretches(media, first, count, [](DataPlace& place, u64 offset, u64 bytes) {
    return place.Holds(offset, bytes);
  });
}

Status ReadSamplesInto(const MediaRecord& media, i64 first, i64 count, std::span<u8> bytes) {
  ByteWriter writer(bytes);
  return VisitStretches(media, first, count, [&writer](DataPlace& place, u64 offset, u64 size) {
    // The room is compared before it is reserved; a buffer that is too small ends in kReadFailed.
    return size <= writer.Remaining() && place.Read(offset, writer.Reserve(size)) == kSuccess;
  });
}

Status ReadSamples(const MediaRecord& media, i64 first, i64 count, std::vector<u8>& bytes) {
  u64 total = 0;
  // A first pass adds up the sizes and asks whether the places hold them, so that no memory is
  // taken for data that is not there.
  const Status status =
      VisitStretches(media, first, count, [&total](DataPlace& place, u64 offset, u64 size) {
        total += size;
        return place.Holds(offset, size);
      });
  if (status != kSuccess) return status;
  if (total > INT32_MAX) return kOutOfMemory;
  bytes.resize(total);
  return ReadSamplesInto(media, first, count, bytes);
}
