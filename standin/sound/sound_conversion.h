#pragma once

#include <memory>
#include <vector>

#include "standin/sound/pcm_converter.h"

// The conversions that clients open by two descriptions of sound. Data takes this road, less the
// stages that it does not need:
//
//   client -> decoder component -> PCM converter -> encoder component -> client
//
// A packet of PCM is a frame; all counts of the client are in packets.
struct SoundConverterRecord {
  static Status Open(const SoundBufferRecord& input, const SoundBufferRecord& output,
                     SoundConverter* converter);

  Status SetSetting(FourCC id, void* value);
  Status GetSetting(FourCC id, void* value);
  void BufferSizes(u32 inputBudget, u32* inputFrames, u32* inputBytes, u32* outputBytes);

  Status Run(const void* input, u32 inputFrames, void* output, u32* outputFrames, u32* outputBytes);
  Status Pull(SoundSourceFillProc fill, void* refCon, void* output, u32 outputSize,
              u32* outputBytes, u32* outputFrames, u32* outputFlags);
  Status Finish(void* output, u32* outputFrames, u32* outputBytes);

 private:
  // What the client gives: the buffer of one step, or buffer after buffer from its procedure.
  struct ClientFeed : SoundFeed {
    ComponentResult Next(SoundBufferRecord** record) override;

    SoundSourceFillProc fill = nullptr;
    void* refCon = nullptr;
    ExtendedSoundBufferRecord given{};
    bool hasBuffer = false;
    bool isDry = false;
  };

  PacketFormatInfo InputLayout() const;
  PacketFormatInfo OutputLayout() const;
  void CompletePacket();
  Status Deliver(void* output, u32 wantedBytes, u32 room, u32* frames, u32* bytes);

  SoundBufferRecord input_{};
  ClientFeed client_;
  std::unique_ptr<ComponentFeed> decoder_;
  std::unique_ptr<PcmConverter> pcm_;
  std::unique_ptr<ComponentFeed> encoder_;  // closed first, since it pulls from the others
  std::vector<u8> made_;                    // that the client has not taken yet
  u32 stepRoom_ = ~0u;                      // in the client's buffer, as it was told
};
