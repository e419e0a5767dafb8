/*
 * Serves the calls that read samples out of a media and those that add to it. A reading call finds
 * its samples through FindSamples, fetches their bytes, and gives its numbers only once all of
 * that has worked. The adding calls turn their arguments into runs and a copy of the description,
 * and answer with the media time where the new samples begin. Clients count samples and
 * descriptions from 1, the lists count from 0, so numbers are shifted on the way out.
 */
#include <algorithm>

#include "host/media.h"
#include "standin/movie_routines.h"

// Reading a media's samples, and adding to them.

namespace {

// Finds the samples that a reading call is to give, makes sure that their bytes are there, and
// hands out their description.
Status FindSamples(const MediaRecord& media, i64 time, i32 mostSamples, u32 mostBytes,
                   Handle description, SampleRun& found) {
  const auto first = media.samples.SampleAt(time);
  if (!first) return kBadTime;
  // Takes only samples like the first, so that one description, duration and set of flags hold for
  // the whole answer. A count of zero or less still asks for one sample. None come back when not
  // even the first fits into `mostBytes`, and that is refused.
  found = media.samples.Alike(first->first, std::max(mostSamples, 1), mostBytes);
  if (found.samples == 0) return kBadParameter;
  if (const Status status = CheckSamples(media, found.first, found.samples)) return status;
  return description ? SetContents(description, media.descriptions[found.description].bytes)
                     : kSuccess;
}

// Without `data` the call only tells about the samples. A `maxSize` of zero or less sets no limit.
Status GetSample(MediaRecord& media, Handle data, i32 maxSize, u32* size, i32 time, i32* sampleTime,
                 i32* duration, Handle description, i32* descriptionIndex, i32 maxSamples,
                 i32* sampleCount, u16* flags) {
  SampleRun found;
  const u32 mostBytes = maxSize > 0 ? maxSize : UINT32_MAX;
  if (const Status status = FindSamples(media, time, maxSamples, mostBytes, description, found))
    return status;
  if (data) {
    // The size has to be set before the contents are taken, since growing a handle may move them.
    if (!heap.ResizeHandle(data, found.bytes)) return heap.LastError();
    if (const Status status =
            ReadSamplesInto(media, found.first, found.samples, heap.Contents(data)))
      return status;
  }
  Give(size, found.bytes);
  Give(sampleTime, found.time);
  Give(duration, found.duration);
  Give(descriptionIndex, found.description + 1);
  Give(sampleCount, found.samples);
  Give(flags, static_cast<u16>(found.flags));
  return kSuccess;
}

Status GetSample64(MediaRecord& media, void* buffer, u32 bufferSize, u32* size, i64 time,
                   i64* sampleTime, i64* duration, i64* displayOffset, Handle description,
                   i32* descriptionIndex, i32 maxSamples, i32* sampleCount, u32* flags) {
  SampleRun found;
  // Without a buffer there is no limit, so a client can ask for the size first and come back with
  // enough room. With one, `found.bytes` is at most `bufferSize`, which keeps the span below
  // within the buffer.
  const u32 mostBytes = buffer ? bufferSize : UINT32_MAX;
  if (const Status status = FindSamples(media, time, maxSamples, mostBytes, description, found))
    return status;
  if (buffer)
    if (const Status status = ReadSamplesInto(media, found.first, found.samples,
                                              {static_cast<u8*>(buffer), found.bytes}))
      return status;
  Give(size, found.bytes);
  Give(sampleTime, found.time);
  Give(duration, found.duration);
  Give(displayOffset, found.displayOffset);
  Give(descriptionIndex, found.description + 1);
  Give(sampleCount, found.samples);
  Give(flags, found.flags);
  return kSuccess;
}

Status TimeToSample(MediaRecord& media, i32 time, i32* number, i32* sampleTime, i32* duration) {
  const auto sample = media.samples.SampleAt(time);
  if (!sample) return kBadTime;
  // The run holds one sample, so these are its own start and length: with samples of 100 units,
  // time 250 gives number 3, time 200 and duration 100.
  Give(number, sample->first + 1);
  Give(sampleTime, sample->time);
  Give(duration, sample->duration);
  return kSuccess;
}

Status AddData(MediaRecord& media, const void* data, u32 size, i32 duration, i32 displayOffset,
               Handle description, u32 count, u32 flags, i32* sampleTime) {
  // A negative duration has to be caught before the cast below, where -1 would become 4294967295.
  // Missing data is fine as long as the size is zero.
  if (duration < 0 || (!data && size != 0)) return kBadParameter;
  // Taken before adding: a media that lasts 600 units so far gets its new samples at 600.
  const i64 time = media.samples.Duration();
  // `size` is that of all samples together: 4000 bytes with a count of 1000 make samples of 4
  // bytes.
  const SampleRun run{0, size, count, static_cast<u32>(duration), displayOffset, flags};
  const Status status =
      AddSampleData(media, CopyOfContents(description), run, {static_cast<const u8*>(data), size});
  if (status == kSuccess) Give(sampleTime, time);
  return status;
}

Status AddDataFromHandle(MediaRecord& media, Handle data, u32 offset, u32 size, i32 duration,
                         Handle description, u32 count, u16 flags, i32* sampleTime) {
  const std::span<const u8> contents = heap.Contents(data);
  // Added up in 64 bits, since 4294967295 + 1 would be 0 in 32 and pass the test.
  if (u64{offset} + size > contents.size()) return kBadParameter;
  return AddData(media, contents.subspan(offset).data(), size, duration, 0, description, count,
                 flags, sampleTime);
}

template <class Reference>
Status AddReferences(MediaRecord& media, Handle description, u32 count, const Reference* references,
                     i32* sampleTime) {
  if (!references && count != 0) return kBadParameter;
  std::vector<SampleRun> runs;
  // All runs keep description 0, the only one handed over below. A negative offset becomes a
  // number beyond SampleList::kLastOffset.
  for (const Reference& r : std::span(references, count))
    runs.push_back(
        {static_cast<u64>(r.dataOffset), r.dataSize, r.sampleCount, r.duration, 0, r.flags});
  const i64 time = media.samples.Duration();
  const std::vector<u8> bytes = CopyOfContents(description);
  const Status status = AddSampleReferences(media, {&bytes, 1}, std::move(runs));
  if (status == kSuccess) Give(sampleTime, time);
  return status;
}

Status AddOneReference(MediaRecord& media, i32 offset, u32 size, i32 duration, Handle description,
                       u32 count, u32 flags, i32* sampleTime) {
  if (duration < 0) return kBadParameter;
  // Only the low 16 bits of the flags go into a reference.
  const SampleReference reference{offset, size, static_cast<u32>(duration), count,
                                  static_cast<u16>(flags)};
  return AddReferences(media, description, 1, &reference, sampleTime);
}

}  // namespace

void ServeSamples(RoutineTable& host) {
  MovieRoutines routines(host);
  routines.Perform(HostMediaGetSample, GetSample);
  routines.Perform(HostMediaGetSample64, GetSample64);
  routines.Perform(HostMediaTimeToSample, TimeToSample);

  routines.Perform(HostMediaEditsOpen, [](MediaRecord& media) {
    BeginEditing(media);
    return kSuccess;
  });
  routines.Perform(HostMediaEditsClose, [](MediaRecord& media) {
    media.editing = false;
    return kSuccess;
  });
  routines.Perform(HostMediaEditsPrepareClose, [](MediaRecord&, u32) { return kSuccess; });
  routines.Perform(HostMediaAddSampleData, AddData);
  routines.Perform(HostMediaAddSampleDataFromHandle, AddDataFromHandle);
  routines.Perform(HostMediaAddSamples, AddOneReference);
  routines.Perform(HostMediaAddSampleReferences, AddReferences<SampleReference>);
  host.ServeSame(HostMediaAddSampleReferences64, HostMediaAddSampleReferences);
  routines.Perform(HostMediaAddSampleReferences32, AddReferences<SampleReference32>);
}
