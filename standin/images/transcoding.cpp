#include "host/image_transcoder_calls.h"
#include "host/images.h"
#include "standin/areas.h"
#include "standin/components/registry.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/objects.h"

// Turns compressed frames into those of another codec type, through the transcoder components.

struct TranscoderRecord {
  ~TranscoderRecord() { registry.Close(instance); }
  Instance instance = 0;
};

namespace {

Status BeginTranscoding(Transcoder* transcoder, ImageDescHandle source, FourCC targetCodec,
                        ImageDescHandle* target, const void* data, u32 size) {
  *transcoder = nullptr;
  *target = nullptr;
  if (!IsDescription(source)) return kBadParameter;
  const ComponentSpec search{'imtc', DescriptionOf(source).codecType, targetCodec, 0, 0};
  const Component component = HostComponentNextMatch(0, &search);
  if (component == 0) return kCodecCannotDo;
  OwnedObject<TranscoderRecord> made(NewObject<TranscoderRecord>());
  if (!made) return kOutOfMemory;
  if (const Status status = registry.Open(component, &made->instance)) return status;
  const ComponentResult result =
      CallImageTranscoderBegin(made->instance, source, target, data, size);
  if (result == kSuccess) *transcoder = made.release();
  return static_cast<Status>(result);
}

}  // namespace

void ServeTranscoding(RoutineTable& host) {
  host.Serve(HostImageTranscodeBegin, BeginTranscoding);
  host.Serve(HostImageTranscodeFrame,
             [](Transcoder transcoder, const void* data, u32 size, void** out, u32* outSize) {
               if (!Alive(transcoder)) return Status{kBadParameter};
               return static_cast<Status>(
                   CallImageTranscoderConvert(transcoder->instance, data, size, out, outSize));
             });
  host.Serve(HostImageTranscodeFrameRelease, [](Transcoder transcoder, void* out) {
    if (!Alive(transcoder)) return Status{kBadParameter};
    return static_cast<Status>(CallImageTranscoderDisposeData(transcoder->instance, out));
  });
  host.Serve(HostImageTranscodeEnd, [](Transcoder transcoder) -> Status {
    if (!Alive(transcoder)) return transcoder ? kBadParameter : kSuccess;
    const ComponentResult result = CallImageTranscoderEnd(transcoder->instance);
    DeleteObject(transcoder);
    return static_cast<Status>(result);
  });
}
