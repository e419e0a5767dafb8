#pragma once

#include "host/image_codec_calls.h"

// Makes a frame of two fields from those of one or two others, without compressing them again. The
// flags have two bits for each field of frame 1 and then of frame 2: the lower one makes it the
// first field of the output, the higher one the second. The output needs room for both fields.
inline ComponentResult CallImageCodecCombineFields(Instance codec, u32 fieldFlags, const u8* data1,
                                                   u32 size1, ImageDescHandle description1,
                                                   const u8* data2, u32 size2,
                                                   ImageDescHandle description2, u8* output,
                                                   u32* outputSize,
                                                   ImageDescHandle outputDescription) {
  // The only call with ten parameters, one more than a block declares.
  struct {
    ComponentParamBlock block;
    ParamSlot last;
  } call{{0,
          4 * 10,
          21,
          {fieldFlags, ToParamSlot(data1), size1, ToParamSlot(description1), ToParamSlot(data2),
           size2, ToParamSlot(description2), ToParamSlot(output), ToParamSlot(outputSize)}},
         ToParamSlot(outputDescription)};
  return HostComponentInvoke(codec, &call.block);
}
