#pragma once

#include "host/pixel_buffers.h"
#include "standin/drawing/pixel_maps.h"
#include "standin/images/apertures.h"
#include "standin/memory/counted_objects.h"

// A pixel map with a reference count.
struct PixelBufferRecord {
  explicit PixelBufferRecord(PixelStore store) : pixels(std::move(store)) {}
  ~PixelBufferRecord();

  i32 references = 1;
  PixelStore pixels;
  Aperture aperture = WholeAperture(pixels.Map().bounds);

  // Tells the client that its bytes are no longer needed.
  struct Release {
    PixelBufferReleaseProc procedure = nullptr;
    void* refCon = nullptr;
    const void* bytes = nullptr;
  } release;
};

// What a dictionary of attributes says about buffers.
struct BufferAttributes {
  FourCC format = 32;
  i32 width = 0, height = 0;
};

struct PixelBufferPoolRecord {
  BufferAttributes attributes;
};

// kCodecCannotDo for a format, kBadParameter for a size that no pixel map can have.
Status CheckAttributes(const BufferAttributes& attributes);
// Replaces those that the dictionary has, which may be null, and checks them.
Status ReadAttributes(KWDictionary dictionary, BufferAttributes& attributes);
// The caller's to release; null without memory.
KWDictionary NewAttributeDictionary(const BufferAttributes& attributes);

// With pixels of its own, all zero; null without memory.
CountedObject<PixelBufferRecord> NewPixelBuffer(const BufferAttributes& attributes);
