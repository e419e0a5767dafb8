/*
 * Writes the sound of a data source through the host's older sound converter. The source's answers
 * settle the output parameters, the file is begun with them, and ConvertAll then opens a
 * conversion for each run and feeds it the run's samples one request at a time. The converter
 * fetches its input through a callback, so Convert parks the sample in members that Supply hands
 * over. The parameters and the file are held by reference and must outlive the conversion.
 */
#include "export/sound/decoder_packets.h"
#include "export/sound/encoder_settings.h"
#include "export/sound/sound_converter.h"
#include "export/sound/sound_writer.h"
#include "formats/sound/descriptions.h"
#include "formats/sound/format_fitting.h"
#include "formats/sound/source_file.h"
#include "formats/sound/source_writers.h"

namespace soundfile {
namespace {

// Used for input and output alike, so that 16-bit 'raw ' counts as big-endian 'twos' on both
// sides.
SoundBufferRecord FormatToConvert(const CodecParameters& sound) {
  SoundBufferRecord record = exporting::BufferRecordOf(sound);
  if (record.format == 'raw ' && record.sampleSize == 16) record.format = 'twos';
  return record;
}

Status AskSource(const Exporter& exporter, CodecParameters& sound) {
  const FourCC chosenFormat = sound.format;
  exporting::Questions ask = formats::QuestionsTo(*exporter.source);
  ask('ssrt', sound.sampleRate);
  ask('ssss', sound.sampleSize);
  ask('sscc', sound.channels);
  if (exporter.fileType == kWave) {
    // The source is not asked for a codec here; FitSamplesToFile starts from 'raw ' and the sample
    // size.
    sound.format = 'raw ';
  } else {
    const bool hasOwnSettings = exporting::AskCodecSettings(ask, sound.settings);
    ask('ssct', sound.format);
    // Settings chosen for one codec mean nothing to another: if 'ima4' was chosen and the source
    // says 'QDM2' without settings of its own, the chosen ones go.
    if (!hasOwnSettings && sound.format != chosenFormat) sound.settings.Reset();
  }
  // The rate is 16.16 fixed point: 8000 << 16 divided by 65536 gives 8000.0.
  if (const Status status =
          exporting::AskEncoderForSettings(sound.format, sound.sampleRate / 65536.0,
                                           static_cast<u16>(sound.channels), sound.settings))
    return status;
  FitSamplesToFile(exporter.fileType, sound);
  return ask.Failure();
}

// Converts the samples of one description after the other into the file.
class Conversion {
 public:
  Conversion(const CodecParameters& output, SourceFile& file) : output_(output), file_(file) {}

  // Ends the conversion before.
  Status Open(SoundDescHandle description);
  Status Convert(const ExportDataRequest& sample);
  // Writes what the converter still holds.
  Status Finish();

 private:
  static constexpr u32 kBufferSize = 32768;

  static Bool8 Supply(SoundBufferRecord** record, void* conversion);
  Status GiveSettings(SoundDescHandle input);
  Status WriteBuffer(u32 bytes, u32 packets) {
    return file_.Write(std::span(buffer_).first(bytes), packets);
  }

  const CodecParameters& output_;
  SourceFile& file_;
  ExtendedSoundBufferRecord input_{};
  // inputWaits_ is set from Convert until Supply has handed the sample over.
  bool packetsVary_ = false, inputWaits_ = false;
  std::vector<u32> packetSizes_;
  std::vector<u8> buffer_ = std::vector<u8>(kBufferSize);
  exporting::OwnedSoundConverter converter_;
};

Status Conversion::Open(SoundDescHandle description) {
  // What the converter holds of the description before must reach the file ahead of the new sound.
  if (const Status status = Finish()) return status;
  OwnedHandle version1;
  if (exporting::SoundFormatOf(description).version > 1) {
    if (const Status status = ConvertToVersion1(description, version1)) return status;
    description = version1.Get();
  }
  CodecParameters input;
  if (const Status status = ReadParameters(description, input)) return status;
  packetsVary_ = exporting::SoundFormatOf(description).compressionId == kPacketsVary;

  input_ = {};
  input_.base = FormatToConvert(input);
  input_.recordSize = sizeof input_;
  const SoundBufferRecord output = FormatToConvert(output_);
  if (const Status status = HostSoundConversionOpen(&input_.base, &output, converter_.Out()))
    return status;
  if (const Status status = GiveSettings(description)) return status;
  return HostSoundConversionBegin(converter_.Get());
}

Status Conversion::GiveSettings(SoundDescHandle input) {
  exporting::MemoryWatch watch;
  const auto give = [&](FourCC id, void* value) {
    watch(HostSoundConversionSetSetting(converter_.Get(), id, value));
  };
  u32 rate = output_.sampleRate, channels = static_cast<u16>(output_.channels);
  give('cprt', &rate);
  give('cpct', &channels);
  if (const Status status = watch.Failure()) return status;
  return exporting::GiveCodecSettings(converter_.Get(), input, output_.settings.Get());
}

Status Conversion::Convert(const ExportDataRequest& sample) {
  input_.base.flags = SoundBufferRecord::kExtended;
  // Counts frames: 800 samples of duration 1 and one sample of duration 800 both give 800.
  input_.base.sampleCount = sample.sampleCount * sample.sampleDuration;
  input_.base.buffer = static_cast<u8*>(sample.data);
  input_.extendedFlags = ExtendedSoundBufferRecord::kHasBufferSize;
  input_.bufferSize = sample.dataSize;
  // Only the total size of a request is read, so its packets are taken as equal: 1200 bytes in 3
  // samples are 400 each. A count of 0 is kept out of the division.
  if (packetsVary_ && sample.sampleCount != 0) {
    packetSizes_.assign(sample.sampleCount, sample.dataSize / sample.sampleCount);
    input_.extendedFlags |= ExtendedSoundBufferRecord::kHasPacketSizes;
    input_.packetCount = sample.sampleCount;
    input_.packetSizes = packetSizes_.data();
  }
  inputWaits_ = true;

  u32 bytes = 0, packets = 0, flags = 0;
  // One sample may fill the buffer more than once, so pulling goes on while the converter says
  // that it holds more. A pull that gives no bytes ends the loop too, which keeps it from
  // spinning.
  do {
    if (const Status status = HostSoundConversionPull(
            converter_.Get(), Supply, this, buffer_.data(), kBufferSize, &bytes, &packets, &flags))
      return exporting::AsFailure(status);
    if (const Status status = WriteBuffer(bytes, packets)) return status;
  } while ((flags & kMoreSoundIsHeld) && bytes != 0);
  return kSuccess;
}

Bool8 Conversion::Supply(SoundBufferRecord** record, void* refCon) {
  Conversion& conversion = *static_cast<Conversion*>(refCon);
  SoundBufferRecord& input = conversion.input_.base;
  // The sample is handed over once; a later call gets an empty record with a null buffer and a
  // false result, so the converter does not take the same sound twice.
  if (!std::exchange(conversion.inputWaits_, false)) {
    input.sampleCount = 0;
    input.buffer = nullptr;
  }
  *record = &input;
  return input.buffer != nullptr;
}

Status Conversion::Finish() {
  if (!converter_) return kSuccess;
  u32 bytes = 0, packets = 0;
  const Status status =
      HostSoundConversionFinish(converter_.Get(), buffer_.data(), &packets, &bytes);
  // Closed even after a failure, so a second Finish does nothing.
  converter_.Reset();
  return status ? exporting::AsFailure(status) : WriteBuffer(bytes, packets);
}

Status ConvertAll(exporting::SoundRuns& runs, Conversion& conversion, SourceFile& file) {
  for (;; runs.EndRun()) {
    if (const Status status = runs.BeginRun())
      return status == kEndOfData ? conversion.Finish() : status;
    if (const Status status = conversion.Open(runs.Description())) return status;
    while (const ExportDataRequest* const sample = runs.NextSample()) {
      if (const Status status = conversion.Convert(*sample)) return status;
      if (const Status status = file.Report(runs.Time())) return status;
    }
    // NextSample gives null at the end of a run and on a failure, and only this tells them apart.
    if (const Status status = runs.Failure()) return status;
  }
}

}  // namespace

Status WriteViaSoundConverter(const Exporter& exporter, CodecParameters chosen,
                              exporting::DataRef dataRef) {
  if (!SourceFile::CanWrite(exporter, dataRef)) return kBadParameter;
  if (const Status status = AskSource(exporter, chosen)) return status;
  SourceFile file(exporter);
  if (const Status status = file.Begin(dataRef, chosen)) return status;
  Conversion conversion(chosen, file);
  exporting::SoundRuns runs(*exporter.source);
  if (const Status status = ConvertAll(runs, conversion, file)) return status;
  return file.Finish();
}

}  // namespace soundfile
