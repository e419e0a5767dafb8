/*
 * Puts decompression sessions and their options within the host's reach, checking arguments before
 * the records do the work. A client fills options, makes a session with them, decodes frames and
 * releases both. The session copies what it needs from the options, so they may go as soon as it
 * is made.
 */
#include "host/sessions.h"
#include "standin/images/decompression_session.h"
#include "standin/images/image_descriptions.h"
#include "standin/routine_table.h"

namespace {

Status NewSession(KWAllocator, ImageDescHandle description, KWDictionary attributes,
                  DecompressionOptions options, const DecodedFrameCallback* callback,
                  DecompressionSession* session) {
  *session = nullptr;
  // Null options are allowed and stand for the defaults, but options that are given must be alive.
  if (!IsDescription(description) || !callback || !callback->proc || (options && !Alive(options)))
    return kBadParameter;
  OwnedObject<DecompressionSessionRecord> made(NewObject<DecompressionSessionRecord>(
      description, options ? *options : DecompressionOptionsRecord(), *callback));
  if (!made) return kOutOfMemory;
  // The session is still owned here, so a failing Begin deletes it and the client keeps the null
  // that was stored at the start.
  if (const Status status = made->Begin(attributes)) return status;
  *session = made.release();
  return kSuccess;
}

Status SetProperty(DecompressionSession session, FourCC propertyClass, FourCC id, u32 size,
                   const void* value) {
  if (!Alive(session) || !value) return kBadParameter;
  // This is the one property that a session takes. It decides whether a frame that fails to decode
  // may still reach the procedure.
  if (propertyClass != 'icds' || id != 'cwer') return kPropertyUnknown;
  if (size != sizeof(Bool8)) return kPropertySizeWrong;
  session->deliversDamagedFrames = *static_cast<const Bool8*>(value) != 0;
  return kSuccess;
}

Status DecodeFrame(DecompressionSession session, const void* data, u32 size, FrameOptions,
                   const FrameTimeRecord* time, void* sourceRefCon) {
  // Null data passes only with a size of 0, which gives Decode an empty frame.
  if (!Alive(session) || (!data && size > 0)) return kBadParameter;
  return session->Decode({static_cast<const u8*>(data), size}, time, sourceRefCon);
}

// Every frame is delivered in the call that brings it.
Status Flush(DecompressionSession session) { return Alive(session) ? kSuccess : kBadParameter; }

}  // namespace

void ServeDecompressionSessions(RoutineTable& host) {
  host.Serve(HostDecompressionOptionsNew, [](KWAllocator, DecompressionOptions* options) {
    *options = NewObject<DecompressionOptionsRecord>();
    return *options ? kSuccess : kOutOfMemory;
  });
  host.Serve(HostDecompressionOptionsSetProperty, [](DecompressionOptions options,
                                                     FourCC propertyClass, FourCC id, u32 size,
                                                     const void* value) {
    return Alive(options) && value ? options->Set(propertyClass, id, size, value) : kBadParameter;
  });
  host.Serve(HostDecompressionOptionsRelease, DeleteObject<DecompressionOptionsRecord>);

  host.Serve(HostDecompressionSessionNew, NewSession);
  host.Serve(HostDecompressionSessionSetProperty, SetProperty);
  host.Serve(HostDecompressionSessionDecodeFrame, DecodeFrame);
  // The time arguments are ignored, because no frame is ever held back until its time comes.
  host.Serve(HostDecompressionSessionDeliverFrames,
             [](DecompressionSession session, i64, i32, u32) { return Flush(session); });
  host.Serve(HostDecompressionSessionFlush, Flush);
  host.Serve(HostDecompressionSessionRelease, DeleteObject<DecompressionSessionRecord>);
}
