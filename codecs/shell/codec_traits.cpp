/*
 * Copies the start of a component's resource into the caller's record.
 */
#include "codecs/shell/codec_traits.h"

#include <cstring>

#include "host/components.h"
#include "host/owned_handle.h"

ComponentResult CopyCodecTraits(Instance self, i16 resourceId, CodecTraits* traits) {
  if (!traits) return kBadParameter;
  OwnedHandle resource;
  if (const Status status = HostComponentLoadResource(self, 'cdci', resourceId, resource.Out()))
    return status;
  // A longer resource is accepted and its rest ignored; a shorter one would be read past its end.
  if (HostHandleSize(resource.Get()) < sizeof *traits) return kResourceMissing;
  std::memcpy(traits, *resource.Get(), sizeof *traits);
  return kSuccess;
}
