/*
 * Registers a sound source component that hands out the one record kept in a SoundFeed. Opening
 * allocates the instance record, and OpenSoundFeed then stores the feed's address there. Requests
 * for source data go through that address, so a chain that changes its feed changes what the next
 * request gets.
 */
#include "host/component_calls.h"
#include "host/sound_component_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/sound/chain/sound_feed.h"

namespace {

struct FeedComponent {
  Instance self;
  SoundFeed* feed;
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<FeedComponent>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(FeedComponent* component, Instance) { return FreeInstanceRecord(component); }

ComponentResult GetSourceData(FeedComponent* component, SoundBufferRecord** record) {
  SoundFeed* const feed = component->feed;
  if (!feed) return kBadParameter;
  // The flag is read and cleared in one step, so only the first request after it was set sees the
  // frames. Later ones get the same record with sampleCount 0.
  if (!std::exchange(feed->isNew, false)) feed->record.base.sampleCount = 0;
  *record = &feed->record.base;
  return kSuccess;
}

ComponentResult GetInfo(FeedComponent*, u32, FourCC, void*) { return kSoundInfoUnknown; }
ComponentResult SetInfo(FeedComponent*, u32, FourCC, const void*) { return kSoundInfoUnknown; }

// The chain has chosen the format, and knows when it starts and stops.
using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<4, GetSourceData>,
                  Accepted<5>, On<259, GetInfo>, On<260, SetInfo>, Accepted<262>, Accepted<264>>;

}  // namespace

void RegisterSoundFeed() {
  registry.Register({'sour', 'feed', 'brnl', 0, 0}, "Sound source of a conversion", "",
                    Dispatch<Selectors>, nullptr);
}

Status OpenSoundFeed(SoundFeed& feed, Instance& instance) {
  // The component is looked up by the type and subtype that RegisterSoundFeed gives, so that has
  // to run first.
  if (const Status status = registry.Open(FirstComponent('sour', 'feed'), &instance)) return status;
  static_cast<FeedComponent*>(HostComponentGetStorage(instance))->feed = &feed;
  return kSuccess;
}
