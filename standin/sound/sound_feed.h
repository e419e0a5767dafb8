#pragma once

#include "host/sound.h"

// A stage of a conversion, pulled by the one behind it like a sound component: a record with frames
// is data, one without any means nothing now, a null record or buffer the end.
class SoundFeed {
 public:
  virtual ~SoundFeed() = default;
  virtual ComponentResult Next(SoundBufferRecord** record) = 0;
};

// A sound component in a conversion. It gets its sound from another stage, through a source
// component of this host's.
class ComponentFeed : public SoundFeed {
 public:
  ComponentFeed(Component codec, SoundFeed& source);
  ~ComponentFeed() override;

  Instance Codec() const { return codec_; }  // 0 when it did not open
  ComponentResult Next(SoundBufferRecord** record) override;

 private:
  Instance codec_ = 0;
};
