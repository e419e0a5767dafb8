#pragma once

#include "host/images.h"
#include "standin/components/registry.h"

// Turns compressed frames into those of another codec type, through the transcoder components.
struct TranscoderRecord {
  ~TranscoderRecord() { registry.Close(instance); }
  Instance instance = 0;
};

Status BeginTranscoding(Transcoder* transcoder, ImageDescHandle source, FourCC targetCodec,
                        ImageDescHandle* target, const void* data, u32 size);
