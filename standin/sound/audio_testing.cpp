#include "standin/sound/audio_testing.h"

#include <span>

namespace {

StreamFormatRecord FormatOf(AudioConverter converter, FourCC side) {
  StreamFormatRecord format{};
  u32 size = sizeof format;
  EXPECT_EQ(HostAudioConverterReadProperty(converter, side, &size, &format), kSuccess);
  return format;
}

struct Source {
  std::span<const u8> rest;
  u32 packetBytes, piece;
  std::vector<u8> given{};
};

AudioStatus Give(AudioConverter, u32* packets, SoundBufferList* data, PacketDescription**,
                 void* refCon) {
  Source& source = *static_cast<Source*>(refCon);
  *packets = std::min(source.piece, static_cast<u32>(source.rest.size() / source.packetBytes));
  const u32 bytes = *packets * source.packetBytes;
  source.given = std::vector(source.rest.begin(), source.rest.begin() + bytes);
  source.rest = source.rest.subspan(bytes);
  data->buffers[0].byteSize = bytes;
  data->buffers[0].data = source.given.data();
  return kSuccess;
}

}  // namespace

SoundBufferList* PlanarBuffers::List() {
  list_.resize(channels.size());
  list_[0].count = static_cast<u32>(channels.size());
  SoundBuffer* buffer = list_[0].buffers;
  for (std::vector<f32>& channel : channels)
    *buffer++ = {1, static_cast<u32>(channel.size() * sizeof(f32)), channel.data()};
  return list_.data();
}

std::vector<u8> PullAll(AudioConverter converter, const std::vector<u8>& input, u32 inputPiece,
                        u32 outputPiece) {
  Source source{input, FormatOf(converter, 'acid').bytesPerPacket, inputPiece};
  const StreamFormatRecord format = FormatOf(converter, 'acod');
  std::vector<u8> all, room(outputPiece * format.bytesPerPacket);
  for (u32 packets = outputPiece; packets > 0;) {
    packets = outputPiece;
    SoundBufferList list{1,
                         {{format.channelsPerFrame, static_cast<u32>(room.size()), room.data()}}};
    EXPECT_EQ(HostAudioConverterPull(converter, Give, &source, &packets, &list, nullptr), kSuccess);
    EXPECT_EQ(list.buffers[0].byteSize, packets * format.bytesPerPacket);
    all.insert(all.end(), room.begin(), room.begin() + packets * format.bytesPerPacket);
  }
  return all;
}

std::vector<u8> Converted(const StreamFormatRecord& from, const StreamFormatRecord& to,
                          const std::vector<u8>& input) {
  AudioConverter converter;
  EXPECT_EQ(HostAudioConverterOpen(&from, &to, &converter), kSuccess);
  std::vector<u8> output = converter ? PullAll(converter, input) : std::vector<u8>();
  HostAudioConverterClose(converter);
  return output;
}
