/*
 * Enters the transcoding calls in the routine table. Begin hands out a record, the two frame calls
 * pass through to its component instance, and the end call destroys it.
 */
#include "host/image_transcoder_calls.h"
#include "host/images.h"
#include "standin/images/transcoding.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"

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
    // Null has nothing to end and succeeds; another handle that is not alive is an error.
    if (!Alive(transcoder)) return transcoder ? kBadParameter : kSuccess;
    const ComponentResult result = CallImageTranscoderEnd(transcoder->instance);
    // The record goes even if the component reported an error. Its destructor closes the instance,
    // so the component's own end call has to come first.
    DeleteObject(transcoder);
    return static_cast<Status>(result);
  });
}
