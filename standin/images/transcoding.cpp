/*
 * Finds a component that turns the source's codec type into the target's, opens it and begins the
 * work. The record handed out keeps the component instance open until it is destroyed.
 */
#include "standin/images/transcoding.h"

#include "host/image_transcoder_calls.h"
#include "standin/components/libraries.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/objects.h"

Status BeginTranscoding(Transcoder* transcoder, ImageDescHandle source, FourCC targetCodec,
                        ImageDescHandle* target, const void* data, u32 size) {
  *transcoder = nullptr;
  *target = nullptr;
  if (!IsDescription(source)) return kBadParameter;
  const Component component = FirstComponent('imtc', DescriptionOf(source).codecType, targetCodec);
  if (component == 0) return kCodecCannotDo;
  // Until release, made owns the record, so a Begin that fails destroys it and thereby closes the
  // instance.
  OwnedObject<TranscoderRecord> made(NewObject<TranscoderRecord>());
  if (!made) return kOutOfMemory;
  if (const Status status = registry.Open(component, &made->instance)) return status;
  const ComponentResult result =
      CallImageTranscoderBegin(made->instance, source, target, data, size);
  if (result == kSuccess) *transcoder = made.release();
  return static_cast<Status>(result);
}
