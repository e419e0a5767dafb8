/*
 * Brings the sound of a source into one format that AVI can hold and writes it in whole packets.
 * Begin settles that format and finds the packet sizes, by which the writers divide, so it must
 * succeed before they run. ConvertMore goes through the runs of the source one step at a time and
 * appends to converted_; WriteChunk and AppendPiece take bytes from its front, with written_
 * marking how far they have got.
 */
#include "formats/avi/sound_export.h"

#include <algorithm>
#include <array>

#include "export/sound/encoder_settings.h"
#include "formats/avi/codec_codes.h"
#include "formats/avi/sound_formats.h"
#include "formats/data_sources.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"
#include "settings/sound_compressors.h"
#include "support/numbers.h"

namespace avi {

Status SoundExport::Begin(const Settings& settings) {
  constexpr SoundBufferRecord kOfNoSound{0, 'sowt', 1, 16, 22050u << 16, 0, nullptr, 0};
  if (const Status status = AskSource(settings)) return status;
  // This step opens the first run, whose format fills the gaps in output_. A source that ends at
  // once fills nothing, so the fixed values then supply what is still missing, such as 22050 Hz.
  if (const Status status = ConvertMore()) return status;
  CompleteOutput(kOfNoSound);
  return Describe();
}

// The movie exporter's sources answer from our settings; what another does not say stays as its
// sound has it.
Status SoundExport::AskSource(const Settings& settings) {
  OwnedInstance instance;
  if (const Status status = OpenSoundSettings(settings, instance)) return status;
  exporting::Questions stored([&](FourCC code, void* value) {
    return static_cast<Status>(CallStdCompressionGetInfo(instance.Get(), code, value));
  });
  exporting::AskCodecSettings(stored, codecSettings_);
  if (const Status status = stored.Failure()) return status;

  exporting::Questions ask = formats::QuestionsTo(source_);
  ask('ssct', output_.format);
  ask('sscc', output_.channels);
  ask('ssss', output_.sampleSize);
  ask('ssrt', output_.sampleRate);
  exporting::AskCodecSettings(ask, codecSettings_);
  return ask.Failure();
}

// Fills only what is still 0, so later runs leave the choice of the first alone and the stream
// keeps one format. Plain samples of 16 bits then become 'sowt', even where 'twos' was asked for,
// and those of 8 bits become 'raw '.
void SoundExport::CompleteOutput(const SoundBufferRecord& with) {
  if (output_.format == 0) output_.format = with.format;
  if (output_.channels == 0) output_.channels = with.channels;
  if (output_.sampleSize == 0) output_.sampleSize = with.sampleSize;
  if (output_.sampleRate == 0) output_.sampleRate = with.sampleRate;
  // AVI knows one form of plain samples for each size.
  if (std::ranges::count(std::array<FourCC, 4>{'raw ', 'sowt', 'twos', 'NONE'}, output_.format))
    output_.format = output_.sampleSize > 8 ? 'sowt' : 'raw ';
}

Status SoundExport::Describe() {
  if (IsAdpcm(output_.format)) return DescribeBlocks();
  if (WaveTagOf(output_.format) == 0) return kUnsupportedType;
  stream_ =
      DescribeSound(output_.format, output_.channels, output_.sampleSize, output_.sampleRate >> 16);
  if (const Status status = GetSoundSizes(output_.format, static_cast<i16>(output_.channels),
                                          static_cast<i16>(output_.sampleSize), sizes_))
    return status;
  // A format without a fixed packet size is refused here, before anything divides by it.
  return sizes_.packetBytes != 0 && sizes_.packetFrames != 0 ? kSuccess : kVariableRateRefused;
}

// Only a compressor that knows the sound can tell which blocks it makes of it.
Status SoundExport::DescribeBlocks() {
  OwnedInstance compressor;
  if (const Status status = HostComponentOpenDefaultOut('scom', output_.format, compressor.Out()))
    return status;
  settings::TellCompressor(compressor.Get(), HandleBytes(codecSettings_.Get()), output_.sampleRate,
                           output_.channels);
  OwnedHandle chain;
  if (const Status status =
          static_cast<Status>(settings::GetCompressorSettings(compressor.Get(), chain)))
    return status;
  const Status status = DescribeAdpcm(output_.format, HandleBytes(chain.Get()), output_.channels,
                                      output_.sampleRate >> 16, stream_);
  sizes_ = {stream_.blockFrames, stream_.blockBytes};
  return status;
}

// One step for each call: open a run, convert its next piece, or close it with what Finish still
// gives. Success may therefore add no bytes, which is why WriteChunk loops.
Status SoundExport::ConvertMore() {
  if (!runs_.InRun()) return BeginRun();
  if (const std::span<const u8> data = runs_.NextData(); !data.empty())
    return conversion_.Convert(data, converted_);
  // No data means either a failure or the end of the run, so the failure must be asked for before
  // the run is closed.
  if (const Status failure = runs_.Failure()) return failure;
  runs_.EndRun();
  return conversion_.Finish(converted_);
}

Status SoundExport::BeginRun() {
  const Status status = runs_.BeginRun();
  sourceEnded_ = status == kEndOfData;
  if (status != kSuccess) return sourceEnded_ ? kSuccess : status;
  CompleteOutput(exporting::BufferRecordOf(runs_.Description()));
  return conversion_.Open(runs_.Description(), output_, codecSettings_.Get());
}

Status SoundExport::WriteChunk(FileWriter& file, i64 videoFrames, Fixed frameRate) {
  // Both rates are 16.16, so the shifts cancel: 30 video frames at 15 a second and 22050 Hz reach
  // sound frame 44100, less what is written already. The count of video frames must not fall
  // between calls, since the difference is unsigned.
  const u64 due = MultiplyDivide(videoFrames, output_.sampleRate, frameRate) - stream_.frames;
  while (!sourceEnded_ && sizes_.FramesInBytes(Waiting().size()) < due)
    if (const Status status = ConvertMore()) return status;

  // Rounding down leaves a part of a packet to a later chunk; nothing is lost, as stream_.frames
  // counts only what was written.
  const u64 packets = std::min(due, sizes_.FramesInBytes(Waiting().size())) / sizes_.packetFrames;
  if (packets == 0) return kSuccess;
  const Status status = Append(file, packets);
  return status ? status : file.EndChunk(kSoundChunk, 0);
}

Status SoundExport::AppendPiece(FileWriter& file) {
  if (!sourceEnded_)
    if (const Status status = ConvertMore()) return status;
  return Append(file, Waiting().size() / sizes_.packetBytes);
}

Status SoundExport::Append(FileWriter& file, u64 packets) {
  const auto bytes = static_cast<std::size_t>(packets * sizes_.packetBytes);
  if (const Status status = file.Append(Waiting().first(bytes))) return status;
  written_ += bytes;
  // Moving what waits each time would take quadratic time where a client gives all at once.
  if (written_ >= converted_.size() / 2)
    converted_.erase(converted_.begin(),
                     converted_.begin() + static_cast<std::ptrdiff_t>(std::exchange(written_, 0)));
  stream_.frames += sizes_.FramesInPackets(packets);
  return kSuccess;
}

}  // namespace avi
