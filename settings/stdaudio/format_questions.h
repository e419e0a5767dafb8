#pragma once

#include "host/owned_keelwork.h"
#include "settings/stdaudio/model/layouts.h"
#include "settings/stdaudio/model/rates_and_depths.h"

// What the host knows of formats and layouts.
namespace stdaudio {

template <class T>
AudioStatus AskForValue(FourCC id, ByteView about, T& value) {
  u32 size = sizeof value;
  return HostAudioFormatReadProperty(id, SizeOf(about), AddressOf(about), &size, &value);
}

// Linear PCM, and then the host's encoders.
AudioStatus AskForFormats(bool excludeVariableRate, std::vector<FourCC>& formats);
AudioStatus AskForRates(FourCC format, RateRanges& ranges);
AudioStatus AskForLayouts(FourCC format, CodecLayouts& layouts);
AudioStatus AskAboutLayout(ByteView layout, LayoutFacts& facts);

// Its four characters where the host has none; std::bad_alloc without memory.
OwnedKW<KWString> NameOfFormat(FourCC format);

// A cookie may hold several formats, the richest first. Takes one of them, with its layout.
enum class Listed { kFirst, kLast };
void TakeListedFormat(Listed which, Side& side);

}  // namespace stdaudio
