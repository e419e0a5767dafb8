#pragma once

#include <map>

#include "host/images.h"
#include "host/runtime_services.h"
#include "standin/images/sequences.h"
#include "standin/memory/objects.h"

// The host has one effect of its own, 'blur'. A test makes more from functions that change a
// picture.
struct Effect {
  Status (*change)(const PixMap* picture, const FrameTimeRecord* time, const void* settings,
                   u32 size, void* refCon);
  void* refCon;
  std::string name;
};

void SetEffect(FourCC type, const Effect& effect);  // without a function it is unknown again
const Effect* FindEffect(FourCC type);
const std::map<FourCC, Effect>& AllEffects();

// Frames of one description that an effect works on.
struct SequenceSourceRecord {
  SequenceSourceRecord(struct EffectSequence& owner, FourCC sourceName, ImageDescHandle description)
      : sequence(owner), name(sourceName), decompressor(HeapHandle(DuplicateHandle(description))) {}

  EffectSequence& sequence;
  FourCC name;
  FrameDecompressor decompressor;
  std::span<const u8> frame;  // the client's
};

// Draws the frame of its source 'srca' in the effect's size, lets the effect change it, and copies
// that to its port.
struct EffectSequence : DrawingSequence {
  EffectSequence(const Effect& given, const Rect& bounds)
      : effect(given), picture(32, WidthOf(bounds), HeightOf(bounds)) {}

  Status AddSource(FourCC name, ImageDescHandle description, SequenceSource* source);
  void RemoveSource(SequenceSource source);
  Status Draw(std::span<const u8> settings, const FrameTimeRecord* time) override;

  Effect effect;
  PixelStore picture;
  TimeBase timeBase = nullptr;
  std::vector<OwnedObject<SequenceSourceRecord>> sources;
};
