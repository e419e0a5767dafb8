/*
 * Serves sample tables, in which a client gathers descriptions and runs of samples before adding a
 * range of them to a media. Descriptions come first, since each reference names one by its number
 * from 1. The table's SampleList numbers and times the samples, and AddToMedia hands a part of it
 * over together with the descriptions.
 */
#include <utility>

#include "host/media.h"
#include "standin/movie_routines.h"

// Samples on their way into a media.
struct SampleTableRecord {
  i32 timeScale = 0;
  SampleList samples;
  std::vector<std::vector<u8>> descriptions;
};

namespace {

// Clients count samples from 1.
bool HoldsRange(const SampleTableRecord& table, i64 first, i64 count) {
  // Subtracts rather than adding `first` and `count`, whose sum could overflow. Of 10 samples, 3
  // from the 8th on pass (3 <= 10 - 7) and 4 do not. An empty range may begin right behind the
  // last sample.
  return first >= 1 && count >= 0 && count <= table.samples.Count() - (first - 1);
}

SampleRun SampleOf(const SampleTableRecord& table, i64 number) {
  return HoldsRange(table, number, 1) ? table.samples.Sample(number - 1)
                                      : Refuse<SampleRun>(kBadParameter);
}

Status Create(KWAllocator, i32 timeScale, u32, SampleTable* table) {
  *table = nullptr;
  if (timeScale <= 0) return Leave(kBadParameter);
  *table = NewObject<SampleTableRecord>();
  if (!*table) return Leave(kOutOfMemory);
  (*table)->timeScale = timeScale;
  return Leave(kSuccess);
}

Status AddDescription(SampleTableRecord& table, Handle description, u32, u32* index) {
  if (!description) return kBadParameter;
  table.descriptions.push_back(CopyOfContents(description));
  // The new size is also the number of the newest description, counted from 1.
  Give(index, table.descriptions.size());
  return kSuccess;
}

Status AddReferences(SampleTableRecord& table, i64 offset, u32 size, i64 duration,
                     i64 displayOffset, i64 count, u32 flags, u32 description, i64* number) {
  if (description < 1 || description > table.descriptions.size()) return kNoSampleDescription;
  // These have to fit before the casts below cut them down. A negative offset needs no test here:
  // as unsigned it lies beyond kLastOffset, and the list refuses it.
  if (!std::in_range<u32>(duration) || !std::in_range<u32>(count) ||
      !std::in_range<i32>(displayOffset))
    return kBadParameter;
  const Status status = table.samples.Add(
      {{static_cast<u64>(offset), size, static_cast<u32>(count), static_cast<u32>(duration),
        static_cast<i32>(displayOffset), flags, description - 1}});
  // The first of the new samples: 3 added to 7 give 10 - 3 + 1 = 8.
  if (status == kSuccess) Give(number, table.samples.Count() - count + 1);
  return status;
}

// Builds a new list from what lies before and behind the range, so that the later samples move up
// in number and time. Descriptions stay even if unused, as the runs refer to them by position.
Status RemoveSamples(SampleTableRecord& table, i64 first, i64 count) {
  if (!HoldsRange(table, first, count)) return kBadParameter;
  // Counted from 0: removing 2 from the 3rd on keeps samples 0 and 1 and goes on at 4.
  const i64 behind = first - 1 + count;
  SampleList rest;
  rest.Add(table.samples.Parts(0, first - 1));
  rest.Add(table.samples.Parts(behind, table.samples.Count() - behind));
  table.samples = std::move(rest);
  return kSuccess;
}

Status AddToMedia(MediaRecord& media, SampleTable table, i64 first, i64 count, i64* sampleTime) {
  // Durations are carried over as they are, which is only right when both count in the same scale.
  if (!Alive(table) || !HoldsRange(*table, first, count) || table->timeScale != media.timeScale)
    return kBadParameter;
  const i64 time = media.samples.Duration();
  const Status status =
      AddSampleReferences(media, table->descriptions, table->samples.Parts(first - 1, count));
  if (status == kSuccess) Give(sampleTime, time);
  return status;
}

}  // namespace

void ServeSampleTables(RoutineTable& host) {
  MovieRoutines tables(host);
  host.Serve(HostSampleTableNew, Create);
  host.Serve(HostSampleTableRelease, [](SampleTable table) { DeleteObject(table); });
  tables.Perform(HostSampleTableAddDescription, AddDescription);
  tables.Perform(HostSampleTableAddReferences, AddReferences);
  tables.Perform(HostSampleTableRemoveSamples, RemoveSamples);
  tables.Answer(HostSampleTableCount,
                [](SampleTableRecord& table) { return table.samples.Count(); });
  tables.Answer(HostSampleTableDataOffset, [](SampleTableRecord& table, i64 number) {
    return SampleOf(table, number).offset;
  });
  tables.Answer(HostSampleTableDataSize,
                [](SampleTableRecord& table, i64 number) { return SampleOf(table, number).bytes; });
  tables.Perform(HostMediaAddSampleTable, AddToMedia);
}
