/*
 * Holds what sound components in a chain have in common. The Converter functions take the
 * dispatched calls and turn them into virtual calls on the component, or send them on to its
 * source. A record pulled from the source stays in held and is used up in place, until it is
 * passed on or dropped; converted sound leaves through output instead. The object lives in a
 * locked handle, which it must outlive no call after ConverterClose.
 */
#include "codecs/audio/sound_component.h"

#include <algorithm>
#include <utility>

#include "host/memory.h"

namespace audio {
namespace {

// Both zones must keep this much free for the rest of the sound chain.
constexpr u32 kSharedReserve = 32000;
constexpr u32 kCurrentReserve = 32768;

// Free bytes in one piece, in the current zone.
u32 FreeSpace() {
  u32 total, contiguous;
  HostMemoryFreeSpaceA(&total, &contiguous);
  return contiguous;
}

// Null means that the shared zone lacks either the room or the reserve; the caller then turns to
// the current zone.
Handle NewInSharedZone(u32 size) {
  HostMemoryMakeRoomSharedA(size);
  const Handle storage = HostHandleNewSharedA(size);
  if (!storage) return nullptr;

  // FreeSpace measures the current zone, so the shared one is selected just for that call and the
  // former zone put back before any return.
  const Zone zone = HostMemoryZoneCurrentA();
  HostMemoryZoneSelectA(HostMemoryZoneSharedA());
  const u32 free = FreeSpace();
  HostMemoryZoneSelectA(zone);
  if (free >= kSharedReserve) return storage;

  // The zone may still grow when asked.
  const Handle probe = HostHandleNewSharedA(kSharedReserve);
  // A probe that succeeds has proved the reserve and is given back at once; without it the storage
  // itself is given up.
  HostHandleReleaseA(probe ? probe : storage);
  return probe ? storage : nullptr;
}

FourCC OwnName(const SoundComponent& component, FourCC type) {
  return type == 'evaw' && component.IsEncoder() ? 'wave' : type;
}

// Information that is nothing without a place for it.
bool IsRecord(FourCC type) { return type == 'wave' || type == 'cmfa' || type == 'flap'; }

}  // namespace

// The caller may use *storage only after kSuccess.
Status NewConverterStorage(u32 size, Handle* storage) {
  *storage = NewInSharedZone(size);
  if (!*storage) {
    HostMemoryMakeRoomA(size);
    *storage = HostHandleNewA(size);
    if (!*storage) return HostMemoryErrorA();
    // Measured after the allocation, so the reserve is what remains beside the new storage.
    if (FreeSpace() < kCurrentReserve) {
      HostHandleReleaseA(*storage);
      return kOutOfMemory;
    }
  }
  // The object is built at the handle's address and the host keeps that pointer, so the block must
  // not move.
  HostHandleLockA(*storage);
  return kSuccess;
}

// A held record belongs to the old source, so it is dropped with it.
ComponentResult SoundComponent::SetSource(Instance newSource) {
  source = newSource;
  DropHeld();
  return 0;
}

ComponentResult SoundComponent::SourceSetRequestOutput(Instance newSource) {
  // The qualified call bypasses overrides, so an override of SetSource can call this method
  // without recursion.
  SoundComponent::SetSource(newSource);
  SoundBufferRecord* actual = nullptr;
  return CallSoundComponentSetOutput(source, &output, &actual);
}

ComponentResult SoundComponent::PullSource() {
  // Cleared first, so that a failed pull leaves no stale record. Success can still leave null,
  // which callers must check.
  held = nullptr;
  SoundBufferRecord* record = nullptr;
  const ComponentResult result = CallSoundComponentGetSourceData(source, &record);
  if (result == 0) held = record;
  return result;
}

void SoundComponent::LimitHeldFrames(u32 packetFrames, u32 packetBytes) {
  held->sampleCount = FramesIn(*held, packetFrames, packetBytes);
}

// Needs a held record with at least this many frames, as the unsigned count would wrap. With 100
// frames held, taking 64 in 34 bytes leaves 36 and moves the buffer on by 34 bytes; the span
// begins at the old position.
std::span<const u8> SoundComponent::TakeHeldFrames(u32 frames, u32 bytes) {
  held->sampleCount -= frames;
  if (u32* const left = BytesLeftIn(*held)) *left -= bytes;
  return {std::exchange(held->buffer, held->buffer + bytes), bytes};
}

// Clearing held gives the record up, so that its frames are not used twice. If held is already
// null, the caller gets a null record and result 0.
ComponentResult SoundComponent::PassOn(SoundBufferRecord** record) {
  *record = std::exchange(held, nullptr);
  return 0;
}

// The record is the component's own output, so the next call overwrites what the caller was given.
ComponentResult SoundComponent::HandOut(u8* buffer, u32 frames, SoundBufferRecord** record) {
  output.buffer = buffer;
  output.sampleCount = frames;
  *record = &output;
  return 0;
}

ComponentResult SoundComponent::Accept(const SoundBufferRecord& requested) {
  output = requested;
  output.flags &= ~SoundBufferRecord::kExtended;  // nothing follows a component's own record
  return 0;
}

ComponentResult SoundComponent::Refuse(SoundBufferRecord** actual) {
  *actual = &output;
  return kBadParameter;
}

// Needs a held record. Format and sample size stay as they were set.
void SoundComponent::DescribeOutput() {
  output.flags = held->flags & ~SoundBufferRecord::kExtended;
  output.channels = held->channels;
  output.sampleRate = held->sampleRate;
}

std::span<const u8> WaveChainBytes(const void* chain) {
  constexpr u32 kMostBytes = 4096;
  const Handle handle = HostHandleFromContentsA(const_cast<void*>(chain));
  // Without a handle the size is only an upper limit, so a reader must find the chain's end in the
  // chain itself.
  return {static_cast<const u8*>(chain), handle ? HostHandleSizeA(handle) : kMostBytes};
}

Status NewWaveSettings(std::span<const u8> chain, void* value) {
  return HostHandleFromBytesA(chain.data(), static_cast<Handle*>(value),
                              static_cast<u32>(chain.size()));
}

ComponentResult ConverterClose(SoundComponent* component, Instance) {
  // There is no object if opening failed before the storage was set.
  if (!component) return 0;
  HostComponentCloseInstance(component->source);
  // Copied out first, because the field ends with the object. The destructor is called by hand,
  // since the memory belongs to the handle.
  const Handle storage = component->storage;
  component->~SoundComponent();
  HostHandleReleaseA(storage);
  return 0;
}

ComponentResult ConverterSetSource(SoundComponent* component, u32, Instance source) {
  return component->SetSource(source);
}

ComponentResult ConverterGetSource(SoundComponent* component, u32, Instance* source) {
  *source = component->source;
  return 0;
}

ComponentResult ConverterGetSourceData(SoundComponent* component, SoundBufferRecord** record) {
  return component->GetSourceData(record);
}

ComponentResult ConverterSetOutput(SoundComponent* component, const SoundBufferRecord* requested,
                                   SoundBufferRecord** actual) {
  return component->SetOutput(*requested, actual);
}

ComponentResult ConverterGetInfo(SoundComponent* component, u32 sourceId, FourCC type,
                                 void* value) {
  const FourCC name = OwnName(*component, type);
  // Refused before the virtual call, so GetInfo need not check these three types for null.
  if (!value && IsRecord(name)) return kBadParameter;
  const ComponentResult result = component->GetInfo(name, value);
  if (result != kSoundInfoUnknown || component->source == 0) return result;
  // The source gets the type as the caller wrote it, since it does its own renaming.
  return CallSoundComponentGetInfo(component->source, sourceId, type, value);
}

ComponentResult ConverterSetInfo(SoundComponent* component, u32 sourceId, FourCC type,
                                 const void* value) {
  const FourCC name = OwnName(*component, type);
  if (!value && IsRecord(name)) return kBadParameter;
  const ComponentResult result = component->SetInfo(name, value);
  if (result != kSoundInfoUnknown || component->source == 0) return result;
  return CallSoundComponentSetInfo(component->source, sourceId, type, value);
}

ComponentResult ConverterGetInfo16(SoundComponent* component, u32 sourceId, FourCC type,
                                   void* value) {
  // The cast narrows the answer to Status before it is widened again to the return type.
  return static_cast<Status>(ConverterGetInfo(component, sourceId, type, value));
}

ComponentResult ConverterSetInfo16(SoundComponent* component, u32 sourceId, FourCC type,
                                   const void* value) {
  return static_cast<Status>(ConverterSetInfo(component, sourceId, type, value));
}

ComponentResult ConverterStopSource(SoundComponent* component, i16 value, u32 value2) {
  // The component lets go of its leftovers and its state before the source is told to stop.
  component->DropHeld();
  component->Reset();
  return CallSoundComponentStopSource(component->source, value, value2);
}

ComponentResult ConverterStartSource(SoundComponent* component, u32 sourceId,
                                     SoundParameterRecord* parameters, u32 flags) {
  component->DropHeld();
  // Frames counted in output date from before the start. Unlike stopping, starting does not call
  // Reset.
  component->output.sampleCount = 0;
  return CallSoundComponentStartSource(component->source, sourceId, parameters, flags);
}

}  // namespace audio
