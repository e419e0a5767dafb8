/*
 * Enters the host's media routines into its table, each as a small function on a MediaRecord.
 * Answer takes those that give a value or nothing, Perform those that return a Status.
 * Descriptions are numbered from 1 for clients and go in and out by copy through handles.
 */
#include "host/media.h"
#include "standin/movie_routines.h"
#include "standin/movies/media_handlers.h"
#include "standin/test_orders.h"

namespace {

Instance GetHandler(MediaRecord& media) {
  // Where the initialisation fails, OpenHandler has closed the handler again, and the client gets
  // 0.
  Leave(OpenHandler(media));
  return media.handler;
}

// With two descriptions, 1 and 2 are found, while 0 and 3 give null.
SampleDescription* DescriptionAt(MediaRecord& media, i32 index) {
  return index >= 1 && index <= std::ssize(media.descriptions) ? &media.descriptions[index - 1]
                                                               : nullptr;
}

Status GetDescription(MediaRecord& media, i32 index, Handle handle) {
  const SampleDescription* description = DescriptionAt(media, index);
  return description ? SetContents(handle, description->bytes) : kNoSampleDescription;
}

Status ReplaceDescription(MediaRecord& media, i32 index, Handle handle) {
  SampleDescription* description = DescriptionAt(media, index);
  if (!description) return kNoSampleDescription;
  // Checked before anything is changed, since `descriptions` may hold whole ones only. Samples
  // refer to a description by index, so those already added take on the new one.
  if (!IsWholeDescription(media.type, heap.Contents(handle))) return kBadSampleDescription;
  description->bytes = CopyOfContents(handle);
  return kSuccess;
}

void ServeFacts(MovieRoutines& routines) {
  routines.Answer(HostMediaGetHandlerType,
                  [](MediaRecord& media, FourCC* type) { Give(type, media.type); });
  routines.Answer(HostMediaGetTimeScale, [](MediaRecord& media) { return media.timeScale; });
  // The sum is 64 bits wide. Beyond the range of an i32 the client gets the nearest limit instead
  // of a wrapped number; the 64-bit routine below gives it in full.
  routines.Answer(HostMediaGetDuration,
                  [](MediaRecord& media) { return Saturate<i32>(media.samples.Duration()); });
  routines.Answer(HostMediaGetDuration64,
                  [](MediaRecord& media) { return media.samples.Duration(); });
  routines.Answer(HostMediaGetSampleCount,
                  [](MediaRecord& media) { return Saturate<i32>(media.samples.Count()); });
  routines.Answer(HostMediaGetSyncSampleCount,
                  [](MediaRecord& media) { return Saturate<i32>(media.samples.KeyCount()); });
  routines.Answer(HostMediaGetLanguage, [](MediaRecord& media) { return media.language; });
}

void ServeSettings(MovieRoutines& routines) {
  routines.Perform(HostMediaGetFlags, [](MediaRecord& media, u32* flags) {
    Give(flags, media.playbackFlags);
    return kSuccess;
  });
  routines.Perform(HostMediaSetFlags, [](MediaRecord& media, u32 flags, u32 mask) {
    // Only bits in the mask change: flags 5 with mask 4 turn 3 into 7, and bit 0 of the flags is
    // ignored.
    media.playbackFlags = (media.playbackFlags & ~mask) | (flags & mask);
    return kSuccess;
  });
  // Samples lie in the file as they were added, whatever the size.
  routines.Perform(HostMediaSetPreferredChunkSize, [](MediaRecord&, i32) { return kSuccess; });
  routines.Answer(StandInSetBalance,
                  [](MediaRecord& media, i16 balance) { media.balance = balance; });
}

}  // namespace

void ServeMedia(RoutineTable& host) {
  MovieRoutines routines(host);
  routines.Answer(HostMediaGetHandler, GetHandler);
  routines.Perform(HostMediaGetSampleDescription, GetDescription);
  routines.Answer(HostMediaGetSampleDescriptionCount,
                  [](MediaRecord& media) { return media.descriptions.size(); });
  routines.Perform(HostMediaSetSampleDescription, ReplaceDescription);
  ServeFacts(routines);
  ServeSettings(routines);
}
