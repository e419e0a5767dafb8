#include "host/component_calls.h"
#include "host/sound_component_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/sound/sound_feed.h"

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
  return component->feed ? component->feed->Next(record) : kBadParameter;
}

// The stages of a conversion know each other's format, and run whenever they are pulled.
ComponentResult SetOutput(FeedComponent*, const SoundBufferRecord*, SoundBufferRecord**) {
  return kSuccess;
}
ComponentResult StopSource(FeedComponent*, i16, u32) { return kSuccess; }
ComponentResult StartSource(FeedComponent*, u32, SoundParameterRecord*, u32) { return kSuccess; }

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<4, GetSourceData>,
                  On<5, SetOutput>, On<262, StopSource>, On<264, StartSource>>;

}  // namespace

void RegisterSoundFeed() {
  registry.Register({'sour', 'feed', 'brnl', 0, 0}, "Sound source of a conversion", "",
                    Dispatch<Selectors>, nullptr);
}

ComponentFeed::ComponentFeed(Component codec, SoundFeed& source) {
  if (HostComponentOpenInstanceOut(codec, &codec_) != kSuccess) return;
  const Instance feed = HostComponentOpenDefault('sour', 'feed');
  if (feed != 0) static_cast<FeedComponent*>(HostComponentGetStorage(feed))->feed = &source;
  CallSoundComponentSetSource(codec_, 0, feed);
}

ComponentFeed::~ComponentFeed() { HostComponentCloseInstance(codec_); }

ComponentResult ComponentFeed::Next(SoundBufferRecord** record) {
  return CallSoundComponentGetSourceData(codec_, record);
}
