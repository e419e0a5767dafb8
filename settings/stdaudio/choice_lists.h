#pragma once

#include "settings/stdaudio/chain/converter.h"
#include "settings/stdaudio/model/rates_and_depths.h"

// What may be chosen for the output, and the nearest choice where that is something else.
namespace stdaudio {

// Each makes its lists in the settings anew.
AudioStatus UpdateFormatList(Settings& settings);
AudioStatus UpdateRateLists(Settings& settings, const Converter& output);
AudioStatus UpdateDepthLists(Settings& settings);  // -2018 when linear PCM is left with none
AudioStatus UpdateLayoutLists(Settings& settings);

// Gives a format the applicable rate that is nearest to its own, or 0 when there is none. It keeps
// its own where no converter can be asked.
AudioStatus FitRate(const Settings& settings, StreamFormatRecord& format);

// The layout that the output needs in place of its own, with the number of its channels.
struct LayoutChoice {
  Bytes layout;  // none where its own is applicable
  u32 channels = 0;
};
// For the output in that format; -206 when no layout is applicable.
AudioStatus ChooseLayout(const Settings& settings, const StreamFormatRecord& format,
                         LayoutChoice& choice);

// Whether the layout is one that the applicable tags, which may hold 0, stand for.
bool IsListed(const Settings& settings, std::span<const u32> tags, u32 tag, ByteView layout);

}  // namespace stdaudio
