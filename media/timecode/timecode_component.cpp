/*
 * Opens, sets up and dispatches the instances that handle timecode media. Each instance keeps one
 * Handler record, which the host fills through Initialize and the setters and which the drawing
 * and timecode calls then read. Changes that bear on whether the movie must give the handler time
 * are followed by an announcement, made after the record holds the new value. The selector table
 * at the end binds call numbers to these functions and to those declared in the handler's header.
 */
#include "host/handle_bytes.h"
#include "host/text.h"
#include "media/timecode/handler.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// The media handler of timecode tracks. It stands on the host's generic handler, which gets every
// call that is not about timecodes or their display.

namespace timecode {
namespace {

// The base learns the target as well, so that calls it makes on the target reach the same
// outermost component.
ComponentResult SetTarget(Handler* handler, Instance target) {
  handler->target = target;
  CallComponentSetTarget(handler->base, target);
  return kSuccess;
}

ComponentResult Open(void*, Instance self) {
  ComponentSpec spec{};
  if (const Status status = HostComponentGetDescription(self, &spec)) return status;
  Handler* const handler = NewInstanceRecord<Handler>(self);
  if (!handler) return kOutOfMemory;
  // One dispatcher serves both kinds of track; any subtype but 'tmcd' is taken to hold 64-bit
  // samples.
  handler->hasWideSamples = spec.subtype != 'tmcd';
  if (const Status status = HostComponentOpenDefaultOut('mhlr', 'gnrc', &handler->base))
    return status;
  // The base must be open before it can be told its target. The display settings come last because
  // that call goes through the instance and needs the finished record.
  SetTarget(handler, self);
  return CallTimeCodeSetDisplaySettings(self, nullptr);
}

ComponentResult Close(Handler* handler, Instance) {
  // The record may be null, in which case there is no base to close.
  if (handler) HostComponentCloseInstance(handler->base);
  return FreeInstanceRecord(handler);
}

ComponentResult Initialize(Handler* handler, const MediaHandlerInit* init) {
  if (!init) return kBadParameter;
  handler->movie = init->movie;
  handler->track = init->track;
  handler->media = init->media;
  handler->width = init->width;
  handler->height = init->height;
  handler->matrix = init->matrix;
  // The announcement reads the handler, so it follows the copying of the movie, track, size and
  // matrix.
  AnnounceDisplay(*handler);
  return kSuccess;
}

ComponentResult GetFlags(Handler* handler, i32* flags) {
  if (!flags) return kBadParameter;
  *flags = handler->display.flags;
  return kSuccess;
}

ComponentResult SetActive(Handler* handler, Bool8 active) {
  handler->active = active;
  AnnounceNeedForTime(*handler);
  return kSuccess;
}

ComponentResult SetRate(Handler* handler, Fixed rate) {
  // The exchange stores the new rate and yields the old one, so setting the same rate again
  // announces nothing.
  if (std::exchange(handler->rate, rate) != rate) AnnounceNeedForTime(*handler);
  return kSuccess;
}

ComponentResult SetSize(Handler* handler, Fixed width, Fixed height) {
  handler->width = width;
  handler->height = height;
  return kSuccess;
}

ComponentResult SetMatrix(Handler* handler, const Matrix* matrix) {
  if (!matrix) return kBadParameter;
  handler->matrix = *matrix;
  return kSuccess;
}

ComponentResult GetName(Handler* handler, u8* name, i32, i32* language) {
  constexpr i16 kTexts = -19151;
  if (!name) return kBadParameter;
  if (language) {
    // The caller's name buffer first serves as scratch space: string 1 is the language as text,
    // which is turned into a number before string 2 overwrites it with the name.
    if (const Status status = HostComponentLoadIndexedString(handler->self, name, kTexts, 1))
      return status;
    HostTextToNumber(name, language);
  }
  return HostComponentLoadIndexedString(handler->self, name, kTexts, 2);
}

ComponentResult Swap(Handler*, Handle description) {
  // Both swap selectors lead here, since the same reversal converts in either direction. A
  // description that is too short is refused unchanged.
  return SwapDescription(HandleBytes(description)) ? kSuccess : kBadParameter;
}

ComponentResult GetSchedule(Handler* handler, SchedulingObject* schedule) {
  if (!schedule) return kBadParameter;
  *schedule = handler->schedule;
  return kSuccess;
}

ComponentResult SetSchedule(Handler* handler, SchedulingObject schedule) {
  // A new scheduling object knows nothing of the present need, so it is announced again.
  handler->schedule = schedule;
  AnnounceNeedForTime(*handler);
  return kSuccess;
}

// clang-format off
using Selectors = SelectorTable<
    On<-6, SetTarget>, Version<0x00040017>, CanDoOrAsk<&Handler::base>, On<-2, Close>, On<-1, Open>,
    Unsupported<256>, On<257, GetCurrent>, On<258, GetAtTime>,
    On<259, RecordToText>, On<260, RecordToFrame>, On<261, FrameToRecord>,
    On<262, GetSourceName>, On<263, SetSourceName>, On<264, SetFlags>, On<265, GetFlags>,
    On<266, SetDisplaySettings>, On<267, GetDisplaySettings>,
    On<268, GetCurrent64>, On<269, GetAtTime64>, On<270, TimeToString>, On<271, CounterToString>,
    On<272, TimeToFrame>, On<273, CounterToFrame>, On<274, FrameToTime>, On<275, FrameToCounter>,
    On<1281, Initialize>, On<1283, Draw>, On<1284, ReadAtom>, On<1285, WriteAtom>,
    On<1286, SetActive>, On<1287, SetRate>, On<1293, SetSize>, On<1295, SetMatrix>,
    On<1309, GetName>, On<1342, Swap>, On<1343, Swap>, On<1388, GetSchedule>, On<1389, SetSchedule>>;
// clang-format on

}  // namespace

// Calls missing from the table are passed to the instance in the record's base field.
EXPORTED ComponentResult TimeCodeComponentDispatch(ComponentParamBlock* block, void* storage) {
  return DispatchDelegating<Selectors, &Handler::base>(block, storage);
}

}  // namespace timecode
