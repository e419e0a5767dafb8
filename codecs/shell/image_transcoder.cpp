/*
 * Duplicates an image description's handle before changing the codec type, so that the source
 * keeps its own, and releases the blocks of converted frames.
 */
#include "codecs/shell/image_transcoder.h"

#include "host/image_records.h"
#include "host/memory.h"

Status CopyDescription(ImageDescHandle source, FourCC codecType, ImageDescHandle* target) {
  *target = source;
  if (const Status status = HostHandleDuplicateInPlaceA(target)) return status;
  DescriptionOf(*target).codecType = codecType;
  return kSuccess;
}

ComponentResult DisposeTranscodedData(void*, void* converted) {
  if (converted) HostBlockReleaseA(converted);
  return kSuccess;
}
