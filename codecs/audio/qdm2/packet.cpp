/*
 * Lays finished payloads out as one packet of fixed length. PayloadRoom tells beforehand how many
 * bytes the payloads may take together, and WritePacket relies on their keeping to it. Both get
 * the size of the packet's own header from PacketHeaderBytes, so that the room and the layout
 * agree.
 */
#include "codecs/audio/qdm2/packet.h"

#include <algorithm>
#include <numeric>

#include "support/byte_writer.h"

namespace audio::qdm2 {
namespace {

constexpr int kPacketWithChecksum = 2, kEnvelopeType = 9;
constexpr int kShortestTonesType = 17;  // of 128 samples; each doubling adds one

// A header is a type and the size of what follows. From this size on it takes a third byte.
constexpr int kLongSize = 256;
constexpr int kHeaderBytes = 2, kChecksumBytes = 2;

int PacketHeaderBytes(int packetBytes) {
  // A packet of 257 bytes has 255 after a short header. One of 258 would have 256, so it takes the
  // long header, and the size written is then 255. That is why WriteHeader is told which form to
  // use and does not judge by the size.
  return kHeaderBytes + (packetBytes - kHeaderBytes >= kLongSize);
}

void WriteHeader(int type, int size, bool isLong, ByteWriter& writer) {
  constexpr int kLongFlag = 0x80;
  writer.Big(static_cast<u8>(isLong ? type | kLongFlag : type));
  if (isLong) writer.Big(static_cast<u8>(size >> 8));
  writer.Big(static_cast<u8>(size));
}

void WriteSubPacket(int type, const Payload& payload, ByteWriter& writer) {
  WriteHeader(type, payload.Size(), payload.Size() >= kLongSize, writer);
  writer.Bytes(payload.Bytes());
}

}  // namespace

int PayloadRoom(const Settings& settings) {
  constexpr int kSubPackets = 1 + kLevels;
  const int bytes = settings.PacketBytes(),
            body = bytes - PacketHeaderBytes(bytes) - kChecksumBytes;
  // At most body / 256 sub-packets can be long enough for a third header byte. A packet of 600
  // bytes has a body of 595, so two bytes are set aside for that.
  return body - kSubPackets * kHeaderBytes - std::min(body / kLongSize, kSubPackets);
}

void WritePacket(const Payloads& payloads, const Settings& settings, std::span<u8> packet) {
  std::ranges::fill(packet, 0);
  ByteWriter writer(packet);
  const int bytes = settings.PacketBytes(), header = PacketHeaderBytes(bytes);
  WriteHeader(kPacketWithChecksum, bytes - header, header > kHeaderBytes, writer);
  ByteWriter checksum(writer.Reserve(kChecksumBytes));
  WriteSubPacket(kEnvelopeType, payloads.envelope, writer);
  for (int level = kLevels - 1; level >= 0; --level)
    WriteSubPacket(kShortestTonesType + settings.RateClass() + level, payloads.tones[level],
                   writer);
  // The checksum's own two bytes are still zero from the fill while the sum is taken, so they add
  // nothing to it. The sum is kept modulo 65536.
  checksum.Big(static_cast<u16>(std::accumulate(packet.begin(), packet.end(), 0)));
}

}  // namespace audio::qdm2
