/*
 * Stands in as a decompressor by forwarding information requests to a QDM2 compressor that it
 * opens for itself. Clients can set and read what decides the packets, but requests for sound or
 * an output format fail. The compressor lives exactly as long as the instance.
 */
#include "host/component_calls.h"
#include "host/sound_component_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"

// A decompressor of QDM2 that decodes nothing. It is there because exporters learn from a format's
// decompressor what packets their settings make; this one asks a compressor.
namespace {

struct Qdm2Layout {
  Instance self;
  Instance compressor;
  Instance source;
};

ComponentResult Open(void*, Instance self) {
  Qdm2Layout* const layout = NewInstanceRecord<Qdm2Layout>(self);
  // Without a QDM2 compressor the open fails with the error of that call, as there would be nobody
  // to ask.
  return layout ? HostComponentOpenDefaultOut('scom', 'QDM2', &layout->compressor) : kOutOfMemory;
}

ComponentResult Close(Qdm2Layout* layout, Instance) {
  // The record is null if it could not be allocated. A source that was set is closed here too, so
  // its setter gives it away.
  if (layout) {
    HostComponentCloseInstance(layout->compressor);
    HostComponentCloseInstance(layout->source);
  }
  return FreeInstanceRecord(layout);
}

ComponentResult SetSource(Qdm2Layout* layout, u32, Instance source) {
  layout->source = source;
  return kSuccess;
}

ComponentResult GetSourceData(Qdm2Layout*, SoundBufferRecord**) { return kBadSoundFormat; }
ComponentResult SetOutput(Qdm2Layout*, const SoundBufferRecord*, SoundBufferRecord**) {
  return kBadSoundFormat;
}

ComponentResult GetInfo(Qdm2Layout* layout, u32 sourceId, FourCC type, void* value) {
  // This selector is answered as unknown in both directions and never reaches the compressor.
  if (type == 'optd') return kSoundInfoUnknown;
  return CallSoundComponentGetInfo(layout->compressor, sourceId, type, value);
}

ComponentResult SetInfo(Qdm2Layout* layout, u32 sourceId, FourCC type, const void* value) {
  if (type == 'optd') return kSoundInfoUnknown;
  return CallSoundComponentSetInfo(layout->compressor, sourceId, type, value);
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<2, SetSource>,
                  On<4, GetSourceData>, On<5, SetOutput>, On<259, GetInfo>, On<260, SetInfo>>;

}  // namespace

void RegisterQdm2Layout() {
  registry.Register({'sdec', 'QDM2', 'brnl', 0, 0}, "VOredir Music 2 (packet layout only)", "",
                    Dispatch<Selectors>, nullptr);
}
