/*
 * Feeds sound through the converter in steps that fit its buffers. Open settles the size of a
 * packet and the largest step, Convert runs whole packets and keeps a broken one in begun_, and
 * Finish completes that one and drains the converter.
 */
#include "formats/sound_conversion.h"

#include <algorithm>

#include "export/data_source.h"

namespace formats {

Status SoundConversion::Open(SoundDescHandle input, SoundBufferRecord output,
                             Handle codecSettings) {
  const SoundBufferRecord from = exporting::BufferRecordOf(input);
  output.flags = SoundBufferRecord::kDescribesOutput;
  if (const Status status = HostSoundConversionOpen(&from, &output, converter_.Out()))
    return status;
  if (const Status status = exporting::GiveCodecSettings(converter_.Get(), input, codecSettings))
    return status;

  u32 stepBytes = 0, outputBytes = 0;
  if (const Status status =
          HostSoundConversionBufferSizes(converter_.Get(), exporting::BytesOfOneSecond(from),
                                         &stepPackets_, &stepBytes, &outputBytes))
    return status;
  // Convert divides by packetBytes_, which must therefore not come out as 0.
  if (stepPackets_ == 0 || stepBytes < stepPackets_) return kBadSoundFormat;
  packetBytes_ = stepBytes / stepPackets_;
  step_.resize(outputBytes);
  return HostSoundConversionBegin(converter_.Get());
}

Status SoundConversion::Convert(std::span<const u8> input, std::vector<u8>& output) {
  if (!begun_.empty()) {
    begun_.insert(begun_.end(), input.begin(), input.end());
    input = begun_;
  }
  // With packets of 4 bytes and steps of 100 packets, 1002 bytes run as 100, 100 and 50 packets
  // and leave 2 bytes.
  while (const u32 packets =
             std::min(static_cast<u32>(input.size() / packetBytes_), stepPackets_)) {
    u32 frames = 0, bytes = 0;
    if (const Status status = HostSoundConversionRun(converter_.Get(), input.data(), packets,
                                                     step_.data(), &frames, &bytes))
      return exporting::AsFailure(status);
    output.insert(output.end(), step_.begin(), step_.begin() + bytes);
    input = input.subspan(packets * packetBytes_);
  }
  // The input may be a view of begun_ itself, so the rest is copied to a new vector before the old
  // one goes.
  begun_ = std::vector<u8>(input.begin(), input.end());
  return kSuccess;
}

Status SoundConversion::Finish(std::vector<u8>& output) {
  if (!converter_) return kSuccess;
  // Zeros fill the packet: one byte waiting for a packet of 2 gets one more.
  if (!begun_.empty())
    if (const Status status = Convert(std::vector<u8>(packetBytes_ - begun_.size()), output))
      return status;
  u32 frames = 0, bytes = 0;
  const Status status = HostSoundConversionFinish(converter_.Get(), step_.data(), &frames, &bytes);
  converter_.Reset();
  if (status == kSuccess) output.insert(output.end(), step_.begin(), step_.begin() + bytes);
  return exporting::AsFailure(status);
}

}  // namespace formats
