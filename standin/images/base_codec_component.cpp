#include "host/image_codec_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"

// The base image codec: decompressors open it as their delegate and leave to it what they do not
// answer themselves.

namespace {

struct BaseCodec {
  Instance self;
  Instance target;  // the decompressor that stands on this instance
};

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<BaseCodec>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult Close(BaseCodec* codec, Instance) { return FreeInstanceRecord(codec); }

ComponentResult SetTarget(BaseCodec* codec, Instance target) {
  codec->target = target;
  return kSuccess;
}

ComponentResult IgnoreValue(BaseCodec*, ParamSlot) { return kSuccess; }
ComponentResult Initialize(BaseCodec*, DecompressorSetupInfo* info) {
  if (!info) return kBadParameter;
  info->frameRecordSize = 0;
  return kSuccess;
}
ComponentResult EndBand(BaseCodec*, BandDrawRecord*, Status, u32) { return kSuccess; }
ComponentResult Nothing(BaseCodec*) { return kSuccess; }

using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>,
                                On<-6, SetTarget>, On<7, IgnoreValue>, On<513, Initialize>,
                                On<516, EndBand>, On<517, Nothing>, On<518, Nothing>>;

}  // namespace

void RegisterBaseCodec() {
  registry.Register({'imdc', 'base', 'brnl', 0, 0}, "Base image codec", "", Dispatch<Selectors>,
                    nullptr);
}
