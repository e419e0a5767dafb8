#include "standin/areas.h"
#include "standin/sound/kova_packets.h"
#include "standin/sound/packet_layout.h"

void ServeSound(RoutineTable& host) {
  host.Serve(HostSoundCompressionInfo, [](i16 compressionId, FourCC format, i16 channels,
                                          i16 sampleSize, PacketFormatInfo* info) {
    if (compressionId == 3) format = 'KOV3';
    if (compressionId == 4) format = 'KOV6';
    return FormatLayout(format, channels, sampleSize, info);
  });
  host.Serve(HostSoundKova3Compress, CompressKova3);
  host.Serve(HostSoundKova6Compress, CompressKova6);
}
