/*
 * Keeps the effects by type and draws the sequences that use them. A draw renews the sequence's
 * own picture from a source, has the effect change it in place and then copies it to the port. The
 * table is shared, but each sequence works with its own copy of an effect, so later changes to the
 * table don't reach it.
 */
#include "standin/images/effects.h"

#include <algorithm>

#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/ports.h"
#include "standin/system/time_base.h"

namespace {

// Weighs each byte and its neighbours, `step` bytes away, as 1:2:1.
void BlurLine(u8* line, i32 count, std::ptrdiff_t step) {
  // The first byte stands in for the neighbour that it lacks, as the last one does for its own
  // below.
  u8 before = line[0];
  for (i32 at = 0; at < count; ++at) {
    const u8 own = line[at * step], after = line[std::min(at + 1, count - 1) * step];
    // Adding 2 rounds to the nearest value. The bytes 0, 100, 0 become 25, 50, 25. The byte before
    // has been overwritten by now, which is why its old value is carried along in a variable.
    line[at * step] = static_cast<u8>((before + 2 * own + after + 2) / 4);
    before = own;
  }
}

// Blurs along the rows and then down the columns, each of the four bytes of a pixel on its own.
// That needs 32-bit pixels, which the picture of an effect sequence has.
Status Blur(const PixMap* picture, const FrameTimeRecord*, const void*, u32, void*) {
  constexpr i32 kPixelSize = 4;
  const i32 width = WidthOf(picture->bounds), height = HeightOf(picture->bounds);
  const std::ptrdiff_t rowBytes = RowBytesOf(*picture);
  u8* const pixels = static_cast<u8*>(picture->base);
  for (i32 y = 0; y < height; ++y)
    for (i32 part = 0; part < kPixelSize; ++part)
      BlurLine(pixels + y * rowBytes + part, width, kPixelSize);
  for (i32 column = 0; column < kPixelSize * width; ++column)
    BlurLine(pixels + column, height, rowBytes);
  return kSuccess;
}

std::map<FourCC, Effect> effects{{'blur', {Blur, nullptr, "Blur"}}};

FrameTimeRecord TimeOf(TimeBase timeBase) {
  FrameTimeRecord time{};
  time.recordSize = sizeof time;
  // Without a living time base the effect gets a time of 0.
  if (Alive(timeBase)) {
    time.value = timeBase->time.value;
    time.scale = timeBase->time.scale;
  }
  return time;
}

}  // namespace

void SetEffect(FourCC type, const Effect& effect) {
  // Pointers that FindEffect gave for this type are no longer valid after this.
  effects.erase(type);
  if (effect.change) effects[type] = effect;
}

const std::map<FourCC, Effect>& AllEffects() { return effects; }

const Effect* FindEffect(FourCC type) {
  const auto found = effects.find(type);
  return found != effects.end() ? &found->second : nullptr;
}

Status EffectSequence::AddSource(FourCC name, ImageDescHandle description, SequenceSource* source) {
  OwnedObject<SequenceSourceRecord> made(NewObject<SequenceSourceRecord>(*this, name, description));
  if (!made) return kOutOfMemory;
  // A source whose codec doesn't open is dropped before it joins the sequence.
  if (const Status status = made->decompressor.OpenStatus()) return status;
  *source = sources.emplace_back(std::move(made)).get();
  return kSuccess;
}

void EffectSequence::RemoveSource(SequenceSource source) {
  std::erase_if(sources, [source](const auto& own) { return own.get() == source; });
}

Status EffectSequence::Draw(std::span<const u8> settings, const FrameTimeRecord* time) {
  // The first source of this name is used; others are kept but not drawn.
  const auto source = std::ranges::find(sources, FourCC{'srca'}, &SequenceSourceRecord::name);
  if (source == sources.end()) return kBadParameter;
  const PixMap& pixels = picture.Map();
  // The picture is drawn anew each time, so changes by the effect don't build up from frame to
  // frame.
  if (const Status status = (*source)->decompressor.Decompress((*source)->frame, pixels, nullptr,
                                                               pixels.bounds, kCopyMode, nullptr))
    return status;
  const FrameTimeRecord when = time ? *time : TimeOf(timeBase);
  if (const Status status = effect.change(&pixels, &when, settings.data(),
                                          static_cast<u32>(settings.size()), effect.refCon))
    return status;
  return CopyPixels(pixels, sourceRect, MapOf(port), destinationRect, nullptr, mode);
}
