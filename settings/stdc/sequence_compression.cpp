#include <algorithm>

#include "host/movies.h"
#include "settings/stdc/compression_arguments.h"
#include "settings/stdc/default_settings.h"
#include "settings/stdc/handlers.h"
#include "support/numbers.h"
#include "support/scope_exit.h"

// A sequence is begun, given frame after frame, and ended. The host compresses; the settings decide
// what it is told of the data rate, and whether a frame is dropped or compressed again.

namespace stdc {

namespace {

constexpr u8 kSameAsBefore = 255;  // a similarity

ComponentResult EnsureSequenceSettings(Settings* settings, PixMapHandle source) {
  if (!SettingsMissing(*settings, true)) return 0;
  settings->testImage.Set(Source::Pixels(source), nullptr, 0);
  const ComponentResult answer = RequestSequenceSettings(settings);
  settings->testImage.Set({}, nullptr, 0);
  return answer;
}

// ---- The road of one frame ----

// Tells the host how the last second kept to the data rate, when the settings have one.
Status ControlDataRate(Settings& settings, FrameRequest& frame) {
  const auto drat = settings.chain.Read<DratRecord>('drat');
  if (!drat || drat->dataRate == 0) return kSuccess;
  const auto tprl = settings.chain.Read<TprlRecord>('tprl');
  if (!tprl) return kInformationUnsupported;

  frame.milliseconds = drat->frameDuration;
  if (frame.milliseconds <= 1)  // a settings panel stores 1 for a duration that it does not know
    frame.milliseconds =
        tprl->frameRate > 0 ? std::max(FrameMilliseconds(tprl->frameRate), u32{1}) : 83;
  std::optional<DataRateWindow>& window = settings.sequence.rateWindow;
  if (!window) window.emplace(drat->dataRate);
  // With key frames only, a compressor that heard 0 would plan for small frames between them.
  const u32 keyFrameRate = tprl->temporalQuality == 0 ? 1 : tprl->keyFrameRate;
  const DataRateParams params{Saturate<i32>(drat->dataRate),
                              Saturate<i32>(window->Bytes() - drat->dataRate),
                              frame.milliseconds,
                              keyFrameRate,
                              drat->minSpatialQuality,
                              drat->minTemporalQuality};
  HostSequenceSetDataRate(settings.sequence.id, &params);
  return kSuccess;
}

void FrameDone(Status status, i16 done, void* request);

Status StartCompression(FrameRequest& frame) {
  const Settings& settings = *frame.owner;
  const Handle data = settings.sequence.data.Get();
  frame.done = 0;
  HostHandleLock(data);
  return HostSequenceCompressFrame(
      settings.sequence.id, frame.source, &frame.area,
      settings.compressionFlags | (frame.forcedKey ? FrameCompressRequest::kForceKeyFrame : 0),
      *data, &frame.size, &frame.similarity, frame.client.proc ? &frame.completion : nullptr);
}

void CompressAsKeyFrame(FrameRequest& frame) {
  frame.forcedKey = true;
  const bool awaited = !frame.client.proc;  // a completed request may be another frame's already
  const Status status = StartCompression(frame);
  if (awaited || status != kSuccess) FrameDone(status, CodecCompletionRecord::kAllDone, &frame);
}

bool IsDifference(const FrameRequest& frame) { return frame.similarity != 0 && !frame.forcedKey; }

// Writes all three answers: a client may give every frame the same variables.
void Answer(FrameRequest& frame) {
  Sequence& sequence = frame.owner->sequence;
  const bool made = frame.result == kSuccess;
  if (!made || frame.dropped) frame.size = 0;
  *frame.dataOut = made && !frame.dropped ? sequence.data.Get() : nullptr;
  *frame.sizeOut = frame.size;
  *frame.differenceOut = made && IsDifference(frame);
  HostHandleUnlock(sequence.data.Get());
  sequence.frameBusy = false;
}

void FinishFrame(FrameRequest& frame) {
  Sequence& sequence = frame.owner->sequence;
  Answer(frame);
  if (frame.result == kSuccess) {
    if (frame.milliseconds != 0) sequence.rateWindow->Add(frame.milliseconds, frame.size);
    sequence.firstFramePending = false;
  }

  // The client's procedure may go on to the next frame, which takes the request's place.
  const CodecCompletionRecord client = frame.client;
  if (client.proc) client.proc(frame.result, CodecCompletionRecord::kAllDone, client.refCon);
}

// The host calls this once for the source and once for the destination, or once for both.
void FrameDone(Status status, i16 done, void* request) {
  FrameRequest& frame = *static_cast<FrameRequest*>(request);
  if (frame.result == kSuccess) frame.result = status;
  frame.done |= done;
  if ((frame.done & CodecCompletionRecord::kAllDone) != CodecCompletionRecord::kAllDone) return;
  if (frame.result != kSuccess) return FinishFrame(frame);

  const Settings& settings = *frame.owner;
  Sequence& sequence = frame.owner->sequence;
  const bool difference = IsDifference(frame);
  if (difference && frame.similarity == kSameAsBefore &&
      (settings.compressFlags & kDropsSimilarFrames)) {
    frame.dropped = !sequence.firstFramePending;
  } else if (difference && frame.similarity < frame.keyThreshold) {
    if (!frame.client.proc) return CompressAsKeyFrame(frame);
    sequence.keyFramePending = true;  // compression can't begin inside the host's completion call
    return;
  }
  FinishFrame(frame);
}

// Lets the host complete the last frame, whose client may then do anything, end the sequence too.
void WaitForFrame(Settings* settings) {
  const Sequence& sequence = settings->sequence;
  while (sequence.frameBusy) {
    RunPendingCompletion(settings);
    HostSequenceTask(sequence.id);
    HostMovieIdleAll(nullptr, 0);
  }
}

}  // namespace

ComponentResult BeginSequence(Settings* settings, PixMapHandle source, const Rect* area,
                              ImageDescHandle* description) {
  if (description) *description = nullptr;
  if (settings->sequence.id || !source) return kBadParameter;
  if (const ComponentResult result = EnsureSequenceSettings(settings, source)) return result;
  const auto sptl = settings->chain.Read<SptlRecord>('sptl');
  const auto tprl = settings->chain.Read<TprlRecord>('tprl');
  if (!sptl || !tprl) return kInformationUnsupported;
  const Rect whole = (*source)->bounds;
  if (!area) area = &whole;

  Sequence sequence;
  Component codec = FindCodec(settings->chain, *sptl);
  sequence.codec = OpenCodecWithSettings(codec, settings->chain.Find('cdec'));
  ScopeExit closeCodec([instance = sequence.codec] { HostComponentCloseInstance(instance); });
  if (sequence.codec) codec = sequence.codec;

  u32 size = 0;
  Status status = HostImageMaxCompressionSize(source, area, sptl->depth, sptl->spatialQuality,
                                              sptl->codecType, codec, &size);
  if (status != kSuccess) return status;
  sequence.data.Reset(HostHandleNewChecked(size, &status));
  if (!sequence.data) return status;
  sequence.description.Reset(HostHandleNewZeroedChecked(sizeof(ImageFormatDesc), &status));
  if (!sequence.description) return status;
  status = HostSequenceCompressBegin(
      &sequence.id, source, nullptr, area, nullptr, sptl->depth, sptl->codecType, codec,
      sptl->spatialQuality, tprl->temporalQuality, tprl->keyFrameRate, settings->colourTable.Get(),
      settings->compressionFlags, sequence.description.Get());
  if (status != kSuccess) return status;
  HostSequenceSetProgress(sequence.id, ProgressArgument(*settings));

  // Temporal compression of this type reorders frames, which a sequence can't.
  sequence.singleFrameOnly = sptl->codecType == 'avc1' && tprl->temporalQuality != 0;
  closeCodec.Dismiss();
  settings->sequence = std::move(sequence);
  if (description) *description = settings->sequence.description.Get();
  return 0;
}

ComponentResult CompressFrame(Settings* settings, PixMapHandle source, const Rect* area,
                              Handle* data, u32* size, i16* difference) {
  return CompressFrameAsync(settings, source, area, data, size, difference, nullptr);
}

ComponentResult CompressFrameAsync(Settings* settings, PixMapHandle source, const Rect* area,
                                   Handle* data, u32* size, i16* difference,
                                   const CodecCompletionRecord* completion) {
  if (!data || !size || !difference) return kBadParameter;
  *data = nullptr;
  *size = 0;
  *difference = 0;
  Sequence& sequence = settings->sequence;
  if (!source || settings->sequenceEnding) return kBadParameter;
  if (sequence.singleFrameOnly && sequence.framesAsked++ > 0) return kCodecCannotDo;
  WaitForFrame(settings);
  if (!sequence.id) return kBadParameter;

  FrameRequest& frame = sequence.frame;
  frame = {.owner = settings,
           .source = source,
           .area = area ? *area : (*source)->bounds,
           .dataOut = data,
           .sizeOut = size,
           .differenceOut = difference,
           .completion = {FrameDone, &frame},
           .keyThreshold = settings->chain.Read<u32>('misk').value_or(0)};
  if (completion && !IsMinusOne(completion) && !IsMinusOne(completion->proc))
    frame.client = *completion;
  if (const Status status = ControlDataRate(*settings, frame)) return status;

  if (!frame.client.proc) {
    FrameDone(StartCompression(frame), CodecCompletionRecord::kAllDone, &frame);
    return frame.result;
  }
  sequence.frameBusy = true;
  const Status status = StartCompression(frame);
  if (status != kSuccess && sequence.frameBusy) {  // the host will not call for this frame
    frame.result = status;
    Answer(frame);
  }
  return status;
}

ComponentResult RunPendingCompletion(Settings* settings) {
  if (std::exchange(settings->sequence.keyFramePending, false))
    CompressAsKeyFrame(settings->sequence.frame);
  return 0;
}

ComponentResult EndSequence(Settings* settings) {
  const bool wasEnding = std::exchange(settings->sequenceEnding, true);
  WaitForFrame(settings);
  settings->sequenceEnding = wasEnding;
  if (!settings->sequence.id) return 0;
  HostSequenceEnd(settings->sequence.id);
  const Instance codec = settings->sequence.codec;
  settings->sequence = {};
  HostComponentCloseInstance(codec);
  return 0;
}

}  // namespace stdc
