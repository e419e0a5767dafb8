/*
 * Connects the host's calls for compression sessions, frame options and encoded frames to the
 * records behind them. The routines check their objects with Alive and then leave the work to
 * CompressionSessionRecord or read a field of the frame. A client makes a session, may ask for
 * pass flags and begin and end passes, and gets its frames through the callback given at the
 * start. That callback may release the session, so nothing here uses a session after a call that
 * can deliver.
 */
#include <cstring>

#include "host/movies.h"
#include "host/sessions.h"
#include "standin/images/compression_session.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"

namespace {

Status NewSession(KWAllocator, i32 width, i32 height, FourCC codecType, i32 timeScale,
                  CompressionOptions options, KWDictionary, const EncodedFrameCallback* callback,
                  CompressionSession* session) {
  *session = nullptr;
  // Options may be null, but ones that are given must be alive.
  if (!callback || (options && !Alive(options))) return kBadParameter;
  // Owned until Begin has succeeded; on an early return the unfinished session is deleted and the
  // client is left with null.
  OwnedObject<CompressionSessionRecord> made(NewObject<CompressionSessionRecord>(
      CompressionSessionRecord::Setup{width, height, codecType, timeScale, options, *callback}));
  if (!made) return kOutOfMemory;
  if (const Status status = made->Begin()) return status;
  *session = made.release();
  return kSuccess;
}

Status GetProperty(CompressionSession session, FourCC propertyClass, FourCC id, u32 size,
                   void* value, u32* used) {
  if (!Alive(session) || !value) return kBadParameter;
  // A share of 0 means that none is planned, and the property then counts as unknown.
  if (const Fixed share = session->ShareOfPass();
      propertyClass == 'h264' && id == 'rpct' && share) {
    if (size < sizeof share) return kPropertySizeWrong;
    std::memcpy(value, &share, sizeof share);
    return kSuccess;
  }
  if (propertyClass != 'icse' || (id != 'idsc' && id != 'batt')) return kPropertyUnknown;
  // Both properties are pointers, so the caller needs room for one.
  if (size < sizeof(void*)) return kPropertySizeWrong;
  // The description is lent and stays the session's own, whereas 'batt' gets a dictionary made
  // anew for each call, which the session does not keep.
  void* object = session->Description();
  if (id == 'batt') object = NewAttributeDictionary(session->WantedAttributes());
  std::memcpy(value, &object, sizeof object);
  if (used) *used = sizeof object;
  return object ? kSuccess : kOutOfMemory;
}

Status EncodeFrame(CompressionSession session, PixelBuffer buffer, i64, i64 duration,
                   u32 validTimes, FrameOptions options, const FrameReleaseRecord* release,
                   void* sourceRefCon) {
  // A null buffer passes here; Encode accepts it only in a pass that delivers nothing.
  if (!Alive(session) || (buffer && !Alive(buffer)) || (options && !Alive(options)))
    return kBadParameter;
  if (const Status status =
          session->Encode({buffer, duration, validTimes, options && options->forcesKeyFrame}))
    return status;
  // The pixels have been read by now and the session keeps no pointer to the buffer, so the client
  // can have it back.
  if (release && release->proc)
    release->proc(release->refCon, FrameReleaseRecord::kDoneWithBuffer, sourceRefCon);
  return kSuccess;
}

// The frame that waits has no end yet, so it lies before no time that a client can name.
Status CompleteFrames(CompressionSession session, u32 completeAll, u32, u32, i64) {
  // Null has nothing to complete and succeeds, while a session that is no longer alive is an
  // error.
  if (!Alive(session)) return session ? kBadParameter : kSuccess;
  return session->Complete(completeAll != 0);
}

void ServePasses(RoutineTable& host) {
  // The same question as after a finished query: NextPassFlags goes by the number of passes ended
  // so far, which is 0 at the start.
  host.Serve(HostCompressionSessionFirstPassFlags,
             [](CompressionSession session, u32, u32* passFlags) -> Status {
               if (!Alive(session)) return kBadParameter;
               *passFlags = session->NextPassFlags();
               return kSuccess;
             });
  host.Serve(HostCompressionSessionBeginPass,
             [](CompressionSession session, u32 passFlags, u32) -> Status {
               if (!Alive(session)) return kBadParameter;
               session->BeginPass(passFlags);
               return kSuccess;
             });
  host.Serve(HostCompressionSessionEndPass, [](CompressionSession session) {
    return Alive(session) ? session->EndPass() : kBadParameter;
  });
  host.Serve(HostCompressionSessionPassQuery,
             [](CompressionSession session, u32, Bool8* finished, u32* nextPassFlags) -> Status {
               if (!Alive(session)) return kBadParameter;
               *finished = session->KnowsNextPass();
               // The flags are written only once the answer is yes. With 3 queries planned, the
               // first two calls say no and the third says yes; BeginPass starts the count again.
               if (*finished) *nextPassFlags = session->NextPassFlags();
               return kSuccess;
             });
  host.Serve(StandInWantLastPassAfter, WantLastPassAfter);
  host.Serve(StandInPlanPasses, [](const PlannedPass* passes, u32 count) {
    // PlanPasses copies the entries, so the caller's array need not last. A count of 0 removes the
    // plan, and WantLastPassAfter's number applies again.
    PlanPasses({passes, count});
  });
}

void ServeFrameOptions(RoutineTable& host) {
  host.Serve(HostFrameOptionsNew,
             [](KWAllocator, CompressionSession session, FrameOptions* options) -> Status {
               *options = nullptr;
               // The session is only checked; the options are not tied to it and can be used with
               // another.
               if (!Alive(session)) return kBadParameter;
               *options = NewObject<FrameOptionsRecord>();
               return *options ? kSuccess : kOutOfMemory;
             });
  host.Serve(HostFrameOptionsSetProperty,
             [](FrameOptions options, FourCC propertyClass, FourCC id, u32 size,
                const void* value) -> Status {
               if (!Alive(options) || !value) return kBadParameter;
               if (propertyClass != 'icfo' || id != 'keyf') return kPropertyUnknown;
               // The value is a single byte, and anything but 0 forces a key frame.
               if (size != sizeof(Bool8)) return kPropertySizeWrong;
               options->forcesKeyFrame = *static_cast<const Bool8*>(value) != 0;
               return kSuccess;
             });
  // These records have no reference count, so a release deletes them at once.
  host.Serve(HostFrameOptionsRelease, DeleteObject<FrameOptionsRecord>);
}

void ServeEncodedFrames(RoutineTable& host) {
  // Points into the frame's own bytes, valid as long as the frame lives. A client that needs them
  // after the callback has to retain the frame.
  host.Serve(HostEncodedFrameData, [](EncodedFrame frame) -> void* {
    return Alive(frame) ? frame->bytes.data() : nullptr;
  });
  host.Serve(HostEncodedFrameSize, [](EncodedFrame frame) {
    return Alive(frame) ? static_cast<u32>(frame->bytes.size()) : 0;
  });
  // Lent without a reference of its own: the frame keeps the description alive, even beyond the
  // session.
  host.Serve(HostEncodedFrameImageDesc, [](EncodedFrame frame, ImageDescHandle* description) {
    *description = Alive(frame) ? frame->description.get() : nullptr;
    return *description ? kSuccess : kBadParameter;
  });
  host.Serve(HostEncodedFrameSampleFlags, [](EncodedFrame frame) {
    return Alive(frame) && !frame->isKey ? u32{kSampleNotKeyFrame} : 0;
  });
  host.Serve(HostEncodedFrameType, [](EncodedFrame frame) -> u16 {
    // 0 stands for a frame that is not alive, apart from both real types.
    if (!Alive(frame)) return 0;
    return frame->isKey ? kEncodedKey : kEncodedPredicted;
  });
  host.Serve(HostEncodedFrameValidTimes,
             [](EncodedFrame frame) { return Alive(frame) ? frame->validTimes : 0; });
  // Includes the time of dropped frames that followed, which is why frames are handed over late.
  host.Serve(HostEncodedFrameDecodeDuration,
             [](EncodedFrame frame) { return Alive(frame) ? frame->duration : 0; });
  host.Serve(HostEncodedFrameDisplayOffset,
             [](EncodedFrame frame) { return Alive(frame) ? frame->displayOffset : 0; });
  host.Serve(HostEncodedFrameRetain, RetainObject<EncodedFrameRecord>);
  host.Serve(HostEncodedFrameRelease, ReleaseObject<EncodedFrameRecord>);
}

}  // namespace

void ServeCompressionSessions(RoutineTable& host) {
  host.Serve(HostCompressionSessionNew, NewSession);
  host.Serve(HostCompressionSessionGetProperty, GetProperty);
  host.Serve(HostCompressionSessionEncodeFrameValue, EncodeFrame);
  host.ServeSame(HostCompressionSessionEncodeFrame, HostCompressionSessionEncodeFrameValue);
  host.Serve(HostCompressionSessionDeliverFramesValue, CompleteFrames);
  host.ServeSame(HostCompressionSessionDeliverFrames, HostCompressionSessionDeliverFramesValue);
  host.Serve(HostCompressionSessionInvalidate, [](CompressionSession session) {
    if (Alive(session)) session->Invalidate();
  });
  // Deletes the session without delivering a frame that still waits; clients that want it complete
  // all frames first.
  host.Serve(HostCompressionSessionRelease, DeleteObject<CompressionSessionRecord>);
  ServePasses(host);
  ServeFrameOptions(host);
  ServeEncodedFrames(host);
}
