/*
 * Finds the frame number that a timecode track shows at a time, and reads and writes the source
 * name in a sample description. The calls for the current time turn the movie's time into media
 * time, then go through the handler's target to the calls for a given time, so a component that
 * has made itself the target receives them too. Those fetch one sample with its description from
 * the host and add the frames that have passed since the sample began. Their outputs may be null,
 * and are filled only once the sample and its definition have passed the checks.
 */
#include "host/arithmetic.h"
#include "host/handle_bytes.h"
#include "host/tracks.h"
#include "media/timecode/handler.h"
#include "runtime/property_table.h"
#include "support/byte_reader.h"

namespace timecode {
namespace {

// The very end of the movie shows the last frame once more.
std::optional<i32> CurrentMediaTime(const Handler& handler) {
  i32 time = HostMovieGetCurrentTime(handler.movie, nullptr);
  // In a movie and track that both last 600, time 600 is looked up as 599. When the movie outlasts
  // the track the time is left alone, and the lookup then finds no media.
  if (time == HostMovieGetDuration(handler.movie) && time == HostTrackGetDuration(handler.track))
    --time;
  const i32 mediaTime = HostTrackMapTimeToMedia(time, handler.track);
  return mediaTime < 0 ? std::nullopt : std::optional(mediaTime);
}

// A sample holds the number of its first frame; this counts on from there.
Status CountFrames(const Handler& handler, Handle description, i64 sinceSample,
                   TimecodeDefinition& definition, u64& frame) {
  const std::span<const u8> bytes = HandleBytes(description);
  if (bytes.size() < kDescriptionSize) return kBadParameter;
  definition = LoadPropertyValue<TimecodeDefinition>(&bytes[kDefinitionOffset]);
  // Both values come from the file. The duration is the divisor below, and the scale is what the
  // elapsed time is converted to.
  if (definition.timeScale <= 0 || definition.frameDuration <= 0) return kBadParameter;
  TimeRecord since{sinceSample, HostMediaGetTimeScale(handler.media), nullptr};
  HostTimeRecordRescale(&since, definition.timeScale);
  // Only whole frames count: 300 units at a media scale of 600 become 15000 at a scale of 30000,
  // and 15000 / 1001 adds 14 frames.
  frame += static_cast<u64>(since.value / definition.frameDuration);
  return kSuccess;
}

}  // namespace

ComponentResult GetCurrent(Handler* handler, i32* frame, TimecodeDefinition* definition,
                           TimecodeRecord* record, UserData* sourceName) {
  const std::optional<i32> time = CurrentMediaTime(*handler);
  return time ? CallTimeCodeGetAtTime(handler->target, *time, frame, definition, record, sourceName)
              : kBadTime;
}

ComponentResult GetCurrent64(Handler* handler, i64* frame, TimecodeDefinition* definition) {
  const std::optional<i64> time = CurrentMediaTime(*handler);
  return time ? CallTimeCodeGetCounter64AtTime(handler->target, &*time, frame, definition)
              : kBadTime;
}

ComponentResult GetAtTime(Handler* handler, i32 time, i32* frame, TimecodeDefinition* definition,
                          TimecodeRecord* record, UserData* sourceName) {
  if (time < 0) return kBadTime;
  const OwnedHandle data = NewHandle({}), description = NewHandle({});
  i32 sampleTime = 0;
  if (const Status status =
          HostMediaGetSample(handler->media, data.Get(), 0, nullptr, time, &sampleTime, nullptr,
                             description.Get(), nullptr, 1, nullptr, nullptr))
    return status;
  ByteReader sample(HandleBytes(data.Get()));
  // A sample shorter than four bytes fails the reader, which is checked before the number is used.
  u64 number = sample.Big<u32>();
  TimecodeDefinition found{};
  if (!sample.Ok()) return kBadParameter;
  if (const Status status =
          CountFrames(*handler, description.Get(), time - sampleTime, found, number))
    return status;

  if (frame) *frame = static_cast<i32>(number);
  if (definition) *definition = found;
  // The frame and definition are already written here, so they stay set even if the record or the
  // name fails.
  if (record)
    if (const Status status = FrameToRecord(handler, static_cast<i32>(number), &found, record))
      return status;
  return sourceName ? CallTimeCodeGetSourceReference(handler->target, description.Get(), sourceName)
                    : kSuccess;
}

ComponentResult GetAtTime64(Handler* handler, const i64* time, i64* frame,
                            TimecodeDefinition* definition) {
  if (!time) return kBadParameter;
  if (*time < 0) return kBadTime;
  const OwnedHandle description = NewHandle({});
  u8 sample[8];
  u32 size = 0;
  i64 sampleTime = 0;
  if (const Status status =
          HostMediaGetSample64(handler->media, sample, sizeof sample, &size, *time, &sampleTime,
                               nullptr, nullptr, description.Get(), nullptr, 1, nullptr, nullptr))
    return status;
  // The number must fill the sample exactly; a size below eight would leave part of the buffer
  // unset.
  if (size != sizeof sample) return kBadParameter;
  u64 number = LoadBig<u64>(sample);
  TimecodeDefinition found{};
  if (const Status status =
          CountFrames(*handler, description.Get(), *time - sampleTime, found, number))
    return status;

  if (frame) *frame = static_cast<i64>(number);
  if (definition) *definition = found;
  return kSuccess;
}

ComponentResult GetSourceName(Handler*, Handle description, UserData* name) {
  if (!name) return kBadParameter;
  *name = nullptr;
  if (!description) return kBadParameter;
  // The bytes are read in place, so the handle stays locked while the new handle for the name is
  // made.
  const HandleLock lock(description);
  const auto userData = SourceNameOf(lock.Bytes());
  if (!userData) return kBadParameter;
  // A description without a name is a success that leaves the caller's name null, while damaged
  // user data was refused above.
  return userData->empty() ? kSuccess : HostUserDataFromHandle(NewHandle(*userData).Get(), name);
}

ComponentResult SetSourceName(Handler*, Handle description, UserData name) {
  if (HandleBytes(description).size() < kDescriptionSize || !name) return kBadParameter;
  const OwnedHandle flat = NewHandle({});
  if (const Status status = HostUserDataToHandle(name, flat.Get())) return status;
  // The new bytes are complete before the handle is changed, and any earlier name is dropped.
  return SetHandleBytes(description,
                        WithSourceName(HandleBytes(description), HandleBytes(flat.Get())));
}

}  // namespace timecode
