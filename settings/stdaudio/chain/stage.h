#pragma once

#include "host/component_calls.h"
#include "settings/stdaudio/chain/chain.h"

namespace stdaudio {

// The part of a chain whose own properties a class of properties reaches.
class Stage {
 public:
  // Nothing for any other class.
  static std::optional<Stage> Of(const Chain& chain, FourCC propertyClass) {
    switch (propertyClass) {
      case 'inac':
        return Stage(chain.Input().Get(), 0, kMixerGlobal);
      case 'otac':
        return Stage(chain.Output().Get(), 0, kMixerGlobal);
      case 'imix':
        return Stage(nullptr, chain.Mix().Get(), kMixerInput);
      case 'omix':
        return Stage(nullptr, chain.Mix().Get(), kMixerOutput);
      case 'gmix':
        return Stage(nullptr, chain.Mix().Get(), kMixerGlobal);
      default:
        return std::nullopt;
    }
  }

  // Fills in all but class and id. -2209 where the chain has no such part; only after a success may
  // the others be called.
  AudioStatus Describe(Property& property) const {
    if (!converter_ && !mixer_) return kNoOutputConverter;
    Bool8 isWritable = 0;
    const AudioStatus status = converter_
                                   ? HostAudioConverterDescribeProperty(converter_, property.id,
                                                                        &property.size, &isWritable)
                                   : CallAudioMixerGetPropertyInfo(mixer_, property.id, scope_, 0,
                                                                   &property.size, &isWritable);
    property.type = 'opaq';
    property.flags = isWritable ? Property::kReadWrite : Property::kReadable;
    return status;
  }

  AudioStatus Read(FourCC id, u32& size, void* value) const {
    return converter_ ? HostAudioConverterReadProperty(converter_, id, &size, value)
                      : CallAudioMixerGetProperty(mixer_, id, scope_, 0, value, &size);
  }

  AudioStatus Write(FourCC id, u32 size, const void* value) const {
    return converter_ ? HostAudioConverterWriteProperty(converter_, id, size, value)
                      : CallAudioMixerSetProperty(mixer_, id, scope_, 0, value, size);
  }

 private:
  Stage(AudioConverter converter, Instance mixer, MixerScope scope)
      : converter_(converter), mixer_(mixer), scope_(scope) {}

  AudioConverter converter_;
  Instance mixer_;
  MixerScope scope_;
};

}  // namespace stdaudio
