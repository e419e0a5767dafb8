#pragma once

#include "standin/sound/chain/sound_chain.h"

// The older converter: a chain that clients open by two descriptions of sound, and feed in steps or
// through a procedure. All their counts are in packets.
struct SoundConverterRecord {
  static Status Open(const SoundBufferRecord& input, const SoundBufferRecord& output,
                     SoundConverter* converter);

  Status SetSetting(FourCC id, void* value);
  Status GetSetting(FourCC id, void* value);
  Status BufferSizes(u32 inputBudget, u32* inputFrames, u32* inputBytes, u32* outputBytes);

  Status Run(const void* input, u32 inputFrames, void* output, u32* outputFrames, u32* outputBytes);
  Status Pull(SoundSourceFillProc fill, void* refCon, void* output, u32 outputSize,
              u32* outputBytes, u32* outputFrames, u32* outputFlags);
  Status Finish(void* output, u32* outputFrames, u32* outputBytes);

  SoundChain chain;

 private:
  Status SetChannels(u32 channels);
  Status WriteRecord(const SoundBufferRecord& sound);
  Status Deliver(void* output, u32* frames, u32* bytes);

  bool hasInputRate_ = true;   // a side without one follows the other
  u32 room_ = UINT32_MAX;      // in the client's buffer, as it was told or told us
  Status failure_ = kSuccess;  // answered once all that was made before it is out
};
