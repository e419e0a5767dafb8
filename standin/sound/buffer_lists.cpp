#include "standin/sound/buffer_lists.h"

#include <array>
#include <cstring>

#include "standin/sound/stream_format.h"

namespace {

// Strides count samples.
template <std::size_t bytes>
void CopySamples(const u8* from, std::size_t fromStride, u8* to, std::size_t toStride,
                 std::size_t count) {
  for (std::size_t i = 0; i < count; ++i)
    std::memcpy(to + i * toStride * bytes, from + i * fromStride * bytes, bytes);
}

auto SampleCopier(u32 bytes) {
  constexpr std::array kCopiers{CopySamples<1>, CopySamples<2>, CopySamples<3>, CopySamples<4>};
  return bytes <= kCopiers.size() ? kCopiers[bytes - 1] : CopySamples<8>;
}

// Most sound is stereo in floats, and one loop over both channels can be vectorized.
bool IsPairOfFloats(std::span<const SoundBuffer> buffers, std::size_t sampleSize) {
  return buffers.size() == 2 && sampleSize == sizeof(f32);
}

void JoinPair(const u8* __restrict left, const u8* __restrict right, u8* __restrict to,
              std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) {
    std::memcpy(to + 8 * i, left + 4 * i, 4);
    std::memcpy(to + 8 * i + 4, right + 4 * i, 4);
  }
}

void PartPair(const u8* __restrict from, u8* __restrict left, u8* __restrict right,
              std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) {
    std::memcpy(left + 4 * i, from + 8 * i, 4);
    std::memcpy(right + 4 * i, from + 8 * i + 4, 4);
  }
}

u8* BytesOf(const SoundBuffer& buffer) { return static_cast<u8*>(buffer.data); }

}  // namespace

SoundBufferList& EmptyBufferList::For(const StreamFormatRecord& format) {
  const u32 count = BufferCountOf(format);
  memory_.resize(count);
  memory_[0].count = count;
  std::ranges::fill(BuffersOf(memory_[0]),
                    SoundBuffer{format.channelsPerFrame / count, 0, nullptr});
  return memory_[0];
}

std::optional<u32> PacketsIn(SoundBufferList& list, const StreamFormatRecord& format) {
  if (list.count != BufferCountOf(format) || format.bytesPerPacket == 0) return std::nullopt;
  u32 bytes = UINT32_MAX;
  for (const SoundBuffer& buffer : BuffersOf(list)) {
    if (!buffer.data) return std::nullopt;
    bytes = std::min(bytes, buffer.byteSize);
  }
  return bytes / format.bytesPerPacket;
}

std::span<const u8> Interleaved(SoundBufferList& list, const StreamFormatRecord& format,
                                u32 packets, std::vector<u8>& scratch) {
  const std::span<SoundBuffer> buffers = BuffersOf(list);
  const std::size_t size = format.bytesPerPacket;
  if (buffers.size() == 1 || packets == 0) return {BytesOf(buffers[0]), packets * size};
  scratch.resize(packets * size * buffers.size());
  if (IsPairOfFloats(buffers, size)) {
    JoinPair(BytesOf(buffers[0]), BytesOf(buffers[1]), scratch.data(), packets);
    return scratch;
  }
  for (std::size_t c = 0; c < buffers.size(); ++c)
    SampleCopier(format.bytesPerPacket)(BytesOf(buffers[c]), 1, &scratch[c * size], buffers.size(),
                                        packets);
  return scratch;
}

void StoreInterleaved(std::span<const u8> bytes, const StreamFormatRecord& format,
                      SoundBufferList& list, u32 firstPacket) {
  const std::span<SoundBuffer> buffers = BuffersOf(list);
  const std::size_t size = format.bytesPerPacket, at = firstPacket * size;
  if (buffers.size() == 1 || bytes.empty()) {
    std::copy(bytes.begin(), bytes.end(), BytesOf(buffers[0]) + at);
    return;
  }
  if (IsPairOfFloats(buffers, size))
    return PartPair(bytes.data(), BytesOf(buffers[0]) + at, BytesOf(buffers[1]) + at,
                    bytes.size() / 8);
  for (std::size_t c = 0; c < buffers.size(); ++c)
    SampleCopier(format.bytesPerPacket)(&bytes[c * size], buffers.size(), BytesOf(buffers[c]) + at,
                                        1, bytes.size() / size / buffers.size());
}

void SetByteSizes(SoundBufferList& list, const StreamFormatRecord& format, u32 packets) {
  for (SoundBuffer& buffer : BuffersOf(list)) buffer.byteSize = packets * format.bytesPerPacket;
}
