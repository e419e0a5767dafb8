#include "standin/images/effects.h"

#include <algorithm>
#include <map>

#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/ports.h"
#include "standin/system/time_base.h"

namespace {

std::map<FourCC, Effect> effects;

FrameTimeRecord TimeOf(TimeBase timeBase) {
  FrameTimeRecord time{};
  time.recordSize = sizeof time;
  if (Alive(timeBase)) {
    time.value = timeBase->time.value;
    time.scale = timeBase->time.scale;
  }
  return time;
}

}  // namespace

void SetEffect(FourCC type, const Effect& effect) { effects[type] = effect; }

const Effect* FindEffect(FourCC type) {
  const auto found = effects.find(type);
  return found != effects.end() && found->second.change ? &found->second : nullptr;
}

Status EffectSequence::AddSource(FourCC name, ImageDescHandle description, SequenceSource* source) {
  OwnedObject<SequenceSourceRecord> made(NewObject<SequenceSourceRecord>(*this, name, description));
  if (!made) return kOutOfMemory;
  if (const Status status = made->decompressor.OpenStatus()) return status;
  *source = sources.emplace_back(std::move(made)).get();
  return kSuccess;
}

void EffectSequence::RemoveSource(SequenceSource source) {
  std::erase_if(sources, [source](const auto& own) { return own.get() == source; });
}

Status EffectSequence::Draw(std::span<const u8> settings, const FrameTimeRecord* time) {
  const auto source = std::ranges::find(sources, FourCC{'srca'}, &SequenceSourceRecord::name);
  if (source == sources.end()) return kBadParameter;
  const PixMap& pixels = picture.Map();
  if (const Status status = (*source)->decompressor.Decompress((*source)->frame, pixels, nullptr,
                                                               pixels.bounds, kCopyMode, nullptr))
    return status;
  const FrameTimeRecord when = time ? *time : TimeOf(timeBase);
  if (const Status status = effect.change(&pixels, &when, settings.data(),
                                          static_cast<u32>(settings.size()), effect.refCon))
    return status;
  return CopyPixels(pixels, sourceRect, MapOf(port), destinationRect, nullptr, mode);
}
