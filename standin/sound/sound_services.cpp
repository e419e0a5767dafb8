#include "host/sound.h"
#include "standin/components/registry.h"
#include "standin/memory/objects.h"
#include "standin/routine_table.h"
#include "standin/sound/kova_packets.h"
#include "standin/sound/mixer.h"
#include "standin/sound/packet_layout.h"
#include "standin/sound/resource_headers.h"
#include "standin/sound/sound_conversion.h"
#include "support/byte_order.h"

namespace {

void ServeConversions(RoutineTable& host) {
  host.Serve(HostSoundConversionOpen,
             [](const SoundBufferRecord* input, const SoundBufferRecord* output,
                SoundConverter* converter) {
               *converter = nullptr;
               return SoundConverterRecord::Open(*input, *output, converter);
             });
  host.Serve(HostSoundConversionSetSetting, [](SoundConverter converter, FourCC id, void* value) {
    return Alive(converter) ? converter->SetSetting(id, value) : kBadParameter;
  });
  host.Serve(HostSoundConversionGetSetting, [](SoundConverter converter, FourCC id, void* value) {
    return Alive(converter) ? converter->GetSetting(id, value) : kBadParameter;
  });
  host.Serve(HostSoundConversionBufferSizes,
             [](SoundConverter converter, u32 inputBudget, u32* inputFrames, u32* inputBytes,
                u32* outputBytes) -> Status {
               if (!Alive(converter)) return kBadParameter;
               return converter->BufferSizes(inputBudget, inputFrames, inputBytes, outputBytes);
             });
  host.Serve(HostSoundConversionBegin, [](SoundConverter converter) -> Status {
    return Alive(converter) ? converter->chain.Start() : kBadParameter;
  });
  host.Serve(HostSoundConversionRun, [](SoundConverter converter, const void* input,
                                        u32 inputFrames, void* output, u32* outputFrames,
                                        u32* outputBytes) {
    return Alive(converter) ? converter->Run(input, inputFrames, output, outputFrames, outputBytes)
                            : kBadParameter;
  });
  host.Serve(HostSoundConversionPull,
             [](SoundConverter converter, SoundSourceFillProc fill, void* refCon, void* output,
                u32 outputSize, u32* outputBytes, u32* outputFrames, u32* outputFlags) {
               return Alive(converter) ? converter->Pull(fill, refCon, output, outputSize,
                                                         outputBytes, outputFrames, outputFlags)
                                       : kBadParameter;
             });
  host.Serve(HostSoundConversionFinish, [](SoundConverter converter, void* output,
                                           u32* outputFrames, u32* outputBytes) {
    return Alive(converter) ? converter->Finish(output, outputFrames, outputBytes) : kBadParameter;
  });
  host.Serve(HostSoundConversionClose, [](SoundConverter converter) {
    DeleteObject(converter);
    return kSuccess;
  });
}

// Members of packed records are not aligned, so they go by value.
void ServeAiffRecords(RoutineTable& host) {
  host.Serve(HostRuntimeCommonChunkExtToBigEndian, [](AiffCommonChunkExt* c) {
    AiffCommonChunk& common = c->common;
    common.id = SwapBytes(common.id);
    common.size = SwapBytes(common.size);
    common.channels = SwapBytes(common.channels);
    common.frames = SwapBytes(common.frames);
    common.sampleSize = SwapBytes(common.sampleSize);
    c->compressionType = SwapBytes(c->compressionType);
  });
  host.Serve(HostRuntimeSoundDataHeaderToBigEndian, [](AiffSoundDataHeader* h) {
    *h = {SwapBytes(h->id), SwapBytes(h->size), SwapBytes(h->offset), SwapBytes(h->blockSize)};
  });
}

}  // namespace

void ServeSound(RoutineTable& host) {
  ServeConversions(host);
  ServeAiffRecords(host);
  host.Serve(HostSoundVersion, []() -> u32 { return 0x03000000; });
  host.Serve(HostSoundCompressionInfo, [](i16 compressionId, FourCC format, i16 channels,
                                          i16 sampleSize, PacketFormatInfo* info) {
    if (compressionId == 3) format = 'KOV3';
    if (compressionId == 4) format = 'KOV6';
    return FormatLayout(format, channels, sampleSize, info);
  });
  host.Serve(HostSoundWriteHeader, WriteResourceHeader);
  host.Serve(HostSoundFindHeader, FindResourceHeader);
  host.Serve(HostSoundMixerOpen, [](const SoundBufferRecord* output, u32, Instance* source) {
    return OpenMixer(*output, *source);
  });
  host.Serve(HostSoundChainClose, [](Instance head) { return registry.Close(head); });
  host.Serve(HostSoundKova3Compress, CompressKova3);
  host.Serve(HostSoundKova6Compress, CompressKova6);
}
