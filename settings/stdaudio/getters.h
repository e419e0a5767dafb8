#pragma once

#include "settings/stdaudio/instance.h"

// The values of properties that the settings do not hold as they are. What they hand out belongs to
// the caller.
namespace stdaudio {

AudioStatus GetPropertyList(Audio& audio, KWData& list);
AudioStatus GetFlatSettings(Audio& audio, Handle& flat);
AudioStatus GetInputDescription(Audio& audio, SoundDescHandle& description);
AudioStatus GetOutputDescription(Audio& audio, SoundDescHandle& description);
AudioStatus GetCodecSettings(Audio& audio, KWArray& codecSettings);
AudioStatus GetBitRate(Audio& audio, u32& bitRate);
AudioStatus GetLargestPacket(Audio& audio, u32& bytes);
AudioStatus GetHasOptionsDialog(Audio& audio, u8& has);
AudioStatus GetNeedsPacketDescriptions(Audio& audio, u8& needs);

AudioStatus GetFormatNames(Audio& audio, KWArray& names);
AudioStatus GetInputLayoutName(Audio& audio, KWString& name);
AudioStatus GetOutputLayoutName(Audio& audio, KWString& name);
AudioStatus GetAvailableLayoutNames(Audio& audio, KWArray& names);
AudioStatus GetApplicableLayoutNames(Audio& audio, KWArray& names);

// The host's words for the output.
AudioStatus GetOutputText(Audio& audio, FourCC id, KWString& text);
template <FourCC id>
AudioStatus GetText(Audio& audio, KWString& text) {
  return GetOutputText(audio, id, text);
}

}  // namespace stdaudio
