/*
 * Runs an effect as a decompression sequence that draws into an offscreen, with the track's frame
 * as its one data source. Begin sets up the offscreen, the description, the sequence and a clock.
 * SetSource then attaches the description of the incoming frames, and Render needs both calls
 * behind it, since it sets the clock, hands over the frame's bytes and runs the sequence.
 */
#include "export/video/frame_filter.h"

#include "host/atom_values.h"

namespace exporting {
namespace {

constexpr FourCC kSourceName = 'srca';

}  // namespace

FourCC EffectTypeOf(AtomContainer effect) {
  FourCC type = 0;
  ReadNumberAtom(effect, HostAtomChildWithId(effect, 0, 'what', 1), type);
  return type;
}

Status FrameFilter::Begin(AtomContainer effect, FourCC pixelFormat, const Rect& bounds) {
  if (const Status status = NewErasedOffscreen(pixelFormat, bounds, world_)) return status;

  // Atoms that were used before already carry the name, so kAtomExists is as good as success.
  const Status named = AddNumberAtom(effect, 0, 'src ', kSourceName);
  if (named != kSuccess && named != kAtomExists) return named;

  if (const Status status = HostImageDescFromEffect(EffectTypeOf(effect), description_.Out()))
    return status;
  DescriptionOf(description_.Get()).width = static_cast<i16>(bounds.right - bounds.left);
  DescriptionOf(description_.Get()).height = static_cast<i16>(bounds.bottom - bounds.top);

  // Render takes the bytes from this same lock, so it has to be made before the first frame.
  const std::span<const u8> atoms = effect_.emplace(effect).Bytes();
  if (const Status status = HostSequenceDecompressBeginWithData(
          sequence_.Out(), description_.Get(), atoms.data(), static_cast<u32>(atoms.size()),
          world_.Get(), nullptr, nullptr, nullptr, kDitherMode, nullptr, 0, kHighAccuracy, 0))
    return status;

  clock_.Reset(HostTimeBaseCreate());
  if (!clock_) return kOutOfMemory;
  // At rate 0 the clock stands still, and moves only when Render sets it.
  HostTimeBaseSetRate(clock_.Get(), 0);
  return HostSequenceSetTimeBase(sequence_.Get(), clock_.Get());
}

Status FrameFilter::SetSource(ImageDescHandle description) {
  return HostSequenceNewDataSource(sequence_.Get(), source_.Out(), kSourceName, 1, description,
                                   nullptr, nullptr);
}

Status FrameFilter::Render(std::span<const u8> frame, i32 time, i32 duration) {
  FrameTimeRecord at{};
  at.value = time;
  // With the duration as the scale, 15 of 60 is a quarter of the effect.
  at.scale = at.duration = at.virtualDuration = duration;
  at.recordSize = sizeof at;
  at.frameNumber = 1;
  at.flags = 1;
  HostTimeBaseSetTime(clock_.Get(), time, duration);

  if (const Status status = HostSequenceDataSourceSetData(source_.Get(), frame.data(),
                                                          static_cast<u32>(frame.size())))
    return status;
  const std::span<const u8> atoms = effect_->Bytes();
  return HostSequenceDecompressData(sequence_.Get(), atoms.data(), static_cast<u32>(atoms.size()),
                                    0, nullptr, nullptr, &at);
}

}  // namespace exporting
