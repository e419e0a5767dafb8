/*
 * Drives a sound component as a codec that pulls its input. Open connects the component to a
 * source that reads from feed_; Code puts the caller's bytes into that feed and then asks for
 * output until there is no more, handing each buffer to the taker. Start must come before Code,
 * because it fills the parameters from which Code copies the input format. The bytes are not
 * copied, so the feed still points into them after Code returns.
 */
#include "standin/sound/chain/sound_codec.h"

#include "host/sound_component_calls.h"
#include "standin/components/libraries.h"
#include "standin/components/registry.h"
#include "standin/memory/handles.h"

// The component closes its source.
SoundCodec::~SoundCodec() {
  // Must precede closing, since stopping is a call to the open instance.
  Stop();
  registry.Close(instance_);
}

Status SoundCodec::Open(FourCC type, FourCC format) {
  if (format == 0) return kNoComponent;  // which a search takes for any
  if (const Status status = registry.Open(FirstComponent(type, format), &instance_)) return status;
  Instance source;
  if (const Status status = OpenSoundFeed(feed_, source)) return status;
  const ComponentResult result = CallSoundComponentSetSource(instance_, 0, source);
  // The component has not taken the source over in this case, so it is closed here. The component
  // itself stays open until the destructor.
  if (result != 0) registry.Close(source);
  return StatusOfResult(result);
}

Status SoundCodec::GetInfo(FourCC type, void* value) const {
  if (instance_ == 0) return kSoundInfoUnknown;
  return StatusOfResult(CallSoundComponentGetInfo(instance_, 0, type, value));
}

Status SoundCodec::SetInfo(FourCC type, const void* value) {
  if (instance_ == 0) return kSoundInfoUnknown;
  return StatusOfResult(CallSoundComponentSetInfo(instance_, 0, type, value));
}

std::vector<u8> SoundCodec::Settings(FourCC type) const {
  Handle answer = nullptr;
  // A failed call and a missing handle both give empty settings.
  if (GetInfo(type, &answer) != kSuccess || !answer) return {};
  const HeapHandle handle(answer);
  const std::span<const u8> settings = heap.Contents(answer);
  return {settings.begin(), settings.end()};
}

// A component learns the size of its settings from the handle in which they lie.
Status SoundCodec::SetSettings(FourCC type, std::span<const u8> settings) {
  const std::vector<u8> copy(settings.begin(), settings.end());  // they may be about to move
  const HeapHandle handle(heap.NewHandle(copy.size(), false));
  if (!handle) return kOutOfMemory;
  std::ranges::copy(copy, heap.Contents(handle.get()).begin());
  // The component is given the address of the contents, not the handle, so the block must not move
  // during the call.
  heap.SetLocked(handle.get(), true);
  return SetInfo(type, *handle);
}

Status SoundCodec::Start(const SoundBufferRecord& input, const SoundBufferRecord& output) {
  SoundBufferRecord* actual = nullptr;
  if (const Status status =
          StatusOfResult(CallSoundComponentSetOutput(instance_, &output, &actual)))
    return status;
  constexpr u32 kOwnRate = 0x10000;
  constexpr u16 kFullVolume = 0x100;
  parameters_.recordSize = sizeof parameters_;
  parameters_.data = input;
  parameters_.rateMultiplier = kOwnRate;
  parameters_.leftVolume = parameters_.rightVolume = kFullVolume;
  const Status status =
      StatusOfResult(CallSoundComponentStartSource(instance_, 0, &parameters_, 0));
  // Stays false when the source does not start, so that a later Stop makes no call.
  isRunning_ = status == kSuccess;
  return status;
}

Status SoundCodec::Code(std::span<const u8> bytes, u32 frames, const Taker& take) {
  SoundBufferRecord& given = feed_.record.base;
  // Copied afresh for each call, since the last one has moved the buffer and used up the count.
  // The flag must be added after this, or the copy would overwrite it.
  given = parameters_.data;
  given.flags |= SoundBufferRecord::kExtended;
  given.sampleCount = frames;
  given.buffer = const_cast<u8*>(bytes.data());
  feed_.record.recordSize = sizeof feed_.record;
  feed_.record.extendedFlags = ExtendedSoundBufferRecord::kHasBufferSize;
  feed_.record.bufferSize = static_cast<u32>(bytes.size());
  feed_.isNew = true;

  for (;;) {
    SoundBufferRecord* made = nullptr;
    if (const Status status = StatusOfResult(CallSoundComponentGetSourceData(instance_, &made)))
      return status;
    // An empty buffer alone does not end the loop: while input frames remain, the component is
    // asked again.
    if (!made || !made->buffer || (made->sampleCount == 0 && given.sampleCount == 0)) break;
    if (const Status status = take(*made)) return status;
    // Marks the buffer as taken, so that its frames are not counted as output again.
    made->sampleCount = 0;
  }
  // The buffer pointer moves on as input is consumed, so its distance from the start is the number
  // of bytes used. On an early return the old value stays.
  bytesUsed_ = static_cast<std::size_t>(given.buffer - bytes.data());
  return kSuccess;
}

void SoundCodec::Stop() {
  // The flag is cleared along with the test, so a second Stop, or one without a successful Start,
  // does nothing.
  if (std::exchange(isRunning_, false)) CallSoundComponentStopSource(instance_, 0, 0);
}
