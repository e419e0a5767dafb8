/*
 * Lets the host describe effects, give effect sequences their sources, frames and time base, and
 * lets tests add effects. A source must be added to a sequence before it can be given data, and
 * the sequence owns it from then on. Sequences of another kind are refused.
 */
#include "host/images.h"
#include "standin/images/effects.h"
#include "standin/images/image_descriptions.h"
#include "standin/routine_table.h"
#include "standin/test_orders.h"
#include "support/code_text.h"

namespace {

Status DescribeEffect(FourCC type, ImageDescHandle* description) {
  *description = nullptr;
  if (!FindEffect(type)) return kCodecCannotDo;
  // Starts empty for ResetDescription to fill, and is freed again if that fails.
  HeapHandle made(heap.NewHandle(0, false));
  if (!made) return kOutOfMemory;
  if (const Status status = ResetDescription(made.get(), type, 0, 0, 32)) return status;
  *description = made.release();
  return kSuccess;
}

Status NewSource(ImageSequence sequence, SequenceSource* source, FourCC name, i32,
                 ImageDescHandle description, void*, void*) {
  *source = nullptr;
  auto* effect = ObjectAs<EffectSequence>(sequence);
  if (!effect || !IsDescription(description)) return kBadParameter;
  return effect->AddSource(name, description, source);
}

Status SetSourceData(SequenceSource source, const void* data, u32 size) {
  if (!Alive(source) || (!data && size > 0)) return kBadParameter;
  // Only the address and size are kept, so the client's bytes must stay in place for as long as
  // the sequence may draw them.
  source->frame = {static_cast<const u8*>(data), size};
  return kSuccess;
}

Status AttachTimeBase(ImageSequence sequence, TimeBase timeBase) {
  auto* effect = ObjectAs<EffectSequence>(sequence);
  if (!effect) return kBadParameter;
  // Counts only for frames that are drawn without a time of their own.
  effect->timeBase = timeBase;
  return kSuccess;
}

}  // namespace

void ServeEffects(RoutineTable& host) {
  host.Serve(HostImageDescFromEffect, DescribeEffect);
  host.Serve(HostSequenceNewDataSource, NewSource);
  host.Serve(HostSequenceDataSourceSetData, SetSourceData);
  host.Serve(HostSequenceDataSourceRelease, [](SequenceSource source) {
    // A source that is no longer alive is passed over, and the call still succeeds.
    if (Alive(source)) source->sequence.RemoveSource(source);
    return kSuccess;
  });
  host.Serve(HostSequenceSetTimeBase, AttachTimeBase);

  host.Serve(StandInMakeEffect, [](FourCC type, StandInEffectProc change, void* refCon) {
    SetEffect(type, {change, refCon, CodeText(type)});
  });
}
