#pragma once

#include <algorithm>
#include <optional>

#include "host/handle_bytes.h"
#include "host/keelwork.h"
#include "host/media.h"
#include "host/media_handler_calls.h"
#include "host/runtime_services.h"
#include "media/timecode/stored_forms.h"

// The timecode media handler's record, and its selectors by the files that serve them. It calls its
// own selectors through its target, so that a component on top of it can replace any of them.
namespace timecode {

struct Handler {
  static constexpr i16 kShown = 1;  // among the display's flags

  struct Drawn {
    i64 frame;
    TimecodeDefinition definition;
  };

  Instance self;
  Instance target = 0, base = 0;
  bool hasWideSamples = false;  // of 64 bits

  Movie movie = nullptr;
  Track track = nullptr;
  Media media = nullptr;
  Fixed width = 0, height = 0;
  Matrix matrix{};

  Display display;
  std::optional<Drawn> drawn;

  bool active = false;
  Fixed rate = 0;
  SchedulingObject schedule = nullptr;
};

// Gives a handle other contents, which must not lie in a handle.
inline Status SetHandleBytes(Handle handle, std::span<const u8> bytes) {
  if (const Status status = HostHandleResize(handle, static_cast<u32>(bytes.size()))) return status;
  std::ranges::copy(bytes, HandleBytes(handle).begin());
  return kSuccess;
}

// ---- conversions.cpp ----

ComponentResult RecordToText(Handler*, const TimecodeDefinition* definition,
                             const TimecodeRecord* record, u8* text);
ComponentResult RecordToFrame(Handler*, const TimecodeDefinition* definition,
                              const TimecodeRecord* record, i32* frame);
ComponentResult FrameToRecord(Handler*, i32 frame, const TimecodeDefinition* definition,
                              TimecodeRecord* record);
ComponentResult TimeToString(Handler* handler, const TimecodeDefinition* definition,
                             const TimecodeTime64* time, KWString* string);
ComponentResult CounterToString(Handler*, const TimecodeDefinition* definition, const i64* counter,
                                KWString* string);
ComponentResult TimeToFrame(Handler*, const TimecodeDefinition* definition,
                            const TimecodeTime64* time, i64* frame);
ComponentResult CounterToFrame(Handler*, const TimecodeDefinition* definition, const i64* counter,
                               i64* frame);
ComponentResult FrameToTime(Handler*, const i64* frame, const TimecodeDefinition* definition,
                            TimecodeTime64* time);
ComponentResult FrameToCounter(Handler*, const i64* frame, const TimecodeDefinition* definition,
                               i64* counter);

// The label or the counter of a frame of a track with wide samples.
Status GetWideText(const Handler& handler, const TimecodeDefinition& definition, i64 frame,
                   std::string& text);

// ---- samples.cpp ----

ComponentResult GetCurrent(Handler* handler, i32* frame, TimecodeDefinition* definition,
                           TimecodeRecord* record, UserData* sourceName);
ComponentResult GetAtTime(Handler* handler, i32 time, i32* frame, TimecodeDefinition* definition,
                          TimecodeRecord* record, UserData* sourceName);
ComponentResult GetCurrent64(Handler* handler, i64* frame, TimecodeDefinition* definition);
ComponentResult GetAtTime64(Handler* handler, const i64* time, i64* frame,
                            TimecodeDefinition* definition);
ComponentResult GetSourceName(Handler*, Handle description, UserData* name);
ComponentResult SetSourceName(Handler*, Handle description, UserData name);

// ---- display.cpp ----

ComponentResult SetFlags(Handler* handler, i32 flags, i32 mask);
ComponentResult SetDisplaySettings(Handler* handler, const TimecodeDisplaySettings* settings);
ComponentResult GetDisplaySettings(Handler* handler, TimecodeDisplaySettings* settings);
ComponentResult ReadAtom(Handler* handler, Handle atom);
ComponentResult WriteAtom(Handler* handler, Handle atom);
ComponentResult Draw(Handler* handler, i32 time, i32 flags, i32* done, void*);

// Tells the host whether the track is seen, and whether it needs time to draw.
void AnnounceDisplay(const Handler& handler);
void AnnounceNeedForTime(const Handler& handler);

}  // namespace timecode
