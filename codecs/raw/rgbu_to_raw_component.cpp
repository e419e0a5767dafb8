/*
 * Wraps the row and byte reversal as a transcoder component that serves both directions. Opening
 * creates the instance record, and RgbuBegin describes the target and stores the layout that later
 * frames are converted with. A converted frame goes out in a block of its own, as long as the
 * source frame, and RgbuEnd clears the layout again.
 */
#include "codecs/raw/raw_rgb_order.h"
#include "codecs/shell/image_transcoder.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "support/exported.h"

// Turns 'raw ' frames into 'WRAW' frames and back.

namespace {

struct RgbuTranscoderGlobals {
  Instance self;
  raw::RawFrameLayout layout;  // of the sequence under way
};

ComponentResult RgbuOpen(void*, Instance self) {
  return NewInstanceRecord<RgbuTranscoderGlobals>(self) ? kSuccess : kOutOfMemory;
}
ComponentResult RgbuClose(RgbuTranscoderGlobals* transcoder, Instance) {
  return FreeInstanceRecord(transcoder);
}

ComponentResult RgbuBegin(RgbuTranscoderGlobals* transcoder, ImageDescHandle source,
                          ImageDescHandle* target, const void*, u32) {
  // The component's own subtype names the source format, and the target gets the other of the two.
  // The pixels need no such choice, since the conversion is its own inverse.
  ComponentSpec spec;
  if (const Status status = HostComponentGetDescription(transcoder->self, &spec)) return status;
  if (const Status status =
          CopyDescription(source, spec.subtype == 'raw ' ? 'WRAW' : 'raw ', target))
    return status;
  const auto& description = DescriptionOf(source);
  transcoder->layout = {description.width, description.height, description.depth};
  return kSuccess;
}

ComponentResult TranscodeRgbuToRaw(RgbuTranscoderGlobals* transcoder, const void* data, u32 size,
                                   void** converted, u32* convertedSize) {
  *converted = nullptr;
  *convertedSize = 0;
  void* block = HostBlockNewA(size);
  // A second kind of block is tried before the request fails for lack of memory.
  if (!block) block = HostBlockNewSharedA(size);
  if (!block) return HostMemoryErrorA();
  if (!raw::TranscodeRgbuToRaw({static_cast<const u8*>(data), size}, transcoder->layout,
                               {static_cast<u8*>(block), size})) {
    // On refusal the block is released here, as the caller gets nothing to release: its pointer
    // and size still have the null and 0 from the start.
    HostBlockReleaseA(block);
    return kDamagedData;
  }
  *converted = block;
  *convertedSize = size;
  return kSuccess;
}

ComponentResult RgbuEnd(RgbuTranscoderGlobals* transcoder) {
  // An empty layout has height 0, which the conversion refuses, so a frame sent after the end gets
  // kDamagedData.
  transcoder->layout = {};
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, RgbuOpen>, On<-2, RgbuClose>, CanDo, Version<0x0001000E>, On<1, RgbuBegin>,
                  On<2, TranscodeRgbuToRaw>, On<3, DisposeTranscodedData>, On<4, RgbuEnd>>;

}  // namespace

EXPORTED ComponentResult RGBUtoRawTranscoderComponentDispatch(ComponentParamBlock* block,
                                                              void* storage) {
  return Dispatch<Selectors>(block, storage);
}
