#include "host/media_handler_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/movies/media_handlers.h"

// The generic media handler: for media without a handler of their own, and the delegate of those
// that have one.

namespace {

struct MediaHandler {
  Instance self;
  Instance target;  // the handler that stands on this instance
  Media media;
  i32 capabilities;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<MediaHandler>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(MediaHandler* handler, Instance) { return FreeInstanceRecord(handler); }

ComponentResult SetTarget(MediaHandler* handler, Instance target) {
  handler->target = target;
  return kSuccess;
}

ComponentResult Initialize(MediaHandler* handler, const MediaHandlerInit* init) {
  if (!init) return kBadParameter;
  handler->media = init->media;
  return kSuccess;
}

ComponentResult SetCapabilities(MediaHandler* handler, i32 flags, i32 mask) {
  handler->capabilities = (handler->capabilities & ~mask) | (flags & mask);
  // A handler on top keeps the initialisation to itself; this is the first that is heard of it.
  if (!handler->media) handler->media = MediaOfHandler(handler->target);
  if (Alive(handler->media))
    handler->media->drawnByHandler =
        (handler->capabilities & kHandlerVisibilityMask) == kHandlerShown;
  return kSuccess;
}

ComponentResult Has(MediaHandler* handler, FourCC characteristic, Bool8* has) {
  if (!Alive(handler->media) || !has) return kBadParameter;
  *has = HasCharacteristic(*handler->media, characteristic);
  return kSuccess;
}

ComponentResult GetVolume(MediaHandler* handler, i16* volume) {
  if (!Alive(handler->media) || !volume) return kBadParameter;
  *volume = handler->media->track.volume;
  return kSuccess;
}

ComponentResult GetBalance(MediaHandler* handler, i16* balance) {
  if (!Alive(handler->media) || !balance) return kBadParameter;
  *balance = handler->media->balance;
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<-6, SetTarget>,
                  On<1281, Initialize>, On<1282, SetCapabilities>, On<1296, Has>,
                  On<1297, GetVolume>, On<1298, GetBalance>, On<1299, GetBalance>>;

}  // namespace

void RegisterMediaHandler() {
  registry.Register({'mhlr', 'gnrc', 'brnl', 0, 0}, "Generic media handler", "",
                    Dispatch<Selectors>, nullptr);
}
