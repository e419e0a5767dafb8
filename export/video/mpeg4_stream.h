#pragma once

#include <array>
#include <vector>

#include "export/video/stream_descriptor.h"
#include "host/handle_bytes.h"
#include "host/images.h"

// What makes the frames of an 'mp4v' track an elementary stream that can be read without the movie.
namespace exporting {

// visual_object_sequence_end_code of ISO/IEC 14496-2
constexpr std::array<u8, 4> kMpeg4EndCode = {0x00, 0x00, 0x01, 0xB1};

// What goes before the first frame; empty when the description does not tell it, and kBadParameter
// for another codec's.
inline Status GetMpeg4DecoderConfiguration(ImageDescHandle description, std::vector<u8>& bytes) {
  bytes.clear();
  if (DescriptionOf(description).codecType != 'mp4v') return kBadParameter;
  OwnedHandle extension;
  if (HostImageDescGetExtension(description, extension.Out(), 'esds', 1) == kOutOfMemory)
    return kOutOfMemory;
  if (const auto stream = ParseStreamDescriptor(HandleBytes(extension.Get())))
    bytes.assign(stream->decoderConfiguration.begin(), stream->decoderConfiguration.end());
  return kSuccess;
}

}  // namespace exporting
