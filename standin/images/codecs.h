#pragma once

#include "host/components.h"
#include "host/image_records.h"

// A codec for one piece of work. Where a caller gives a component, or 0 for the first of the codec
// type, an instance is opened for the work and closed with it; a caller's own instance is used as
// it is.
class CodecInstance {
 public:
  CodecInstance() = default;
  CodecInstance(FourCC componentType, FourCC codecType, u32 componentOrInstance);
  ~CodecInstance();
  CodecInstance(const CodecInstance&) = delete;
  CodecInstance& operator=(const CodecInstance&) = delete;

  Status OpenStatus() const { return status_; }
  operator Instance() const { return instance_; }

 private:
  Instance instance_ = 0;
  bool owned_ = false;
  Status status_ = 0;
};

Status GetCodecTraits(FourCC codecType, u32 codec, CodecTraits* traits);

// The depth of compressed images whose client leaves it to the codec (0): the source's own, or the
// nearest that the codec has.
i16 ChooseDepth(i16 asked, const PixMap& source, const CodecTraits& traits);

void RegisterPixelFormat(FourCC format, const PixelFormatRegistration& record);
Status DescribePixelFormat(FourCC format, PixelFormatRegistration* info);
// Appends the host's formats of a depth, the preferred one first, and moves the cursor on.
void ListPixelFormats(u32 depth, u32** cursor, FourCC preferred);
