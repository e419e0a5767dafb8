/*
 * Writes a sound file by pulling the source's samples through audio converters.
 * WriteViaAudioConverters settles the output format, begins the file and then calls WriteRun for
 * one run after another, a run being consecutive samples with the same description seed. A single
 * Runs object serves them all, so that time and a sample fetched ahead carry over from one run to
 * the next. Each run gets a new converter chain, while the output format stays the same.
 */
#include "export/sound/audio_chain.h"
#include "export/sound/stream_formats.h"
#include "formats/sound/descriptions.h"
#include "formats/sound/format_fitting.h"
#include "formats/sound/source_file.h"
#include "formats/sound/source_writers.h"

namespace soundfile {
namespace {

using exporting::StreamSound;

Status AskSource(const Exporter& exporter, StreamSound& sound) {
  exporting::Questions ask = formats::QuestionsTo(*exporter.source);
  // A format from the source also clears the chosen layout and cookie, which belonged to another
  // format. Both are asked for below.
  if (StreamFormatRecord format{}; ask('osbd', format)) sound = {format, {}, {}, 0};
  sound.quality = kUsualQuality;
  ask('qlty', sound.quality);
  exporting::AskBytes(ask, 'clsz', 'clay', sound.layout);
  exporting::AskBytes(ask, 'mcsz', 'kuki', sound.cookie);
  if (const Status status = ask.Failure()) return status;

  FitSamplesToFile(exporter.fileType, sound.format);
  if (sound.format.format == 'lpcm') return kSuccess;
  sound.format.formatFlags = 0;
  return exporter.fileType == kWave || sound.format.format == 0 ? kBadParameter : kSuccess;
}

// The source's samples, cut into runs of one description.
class Runs {
 public:
  explicit Runs(const exporting::DataSource& source) : reader_(source) {}

  // kEndOfData when there is no other run.
  Status Begin(StreamSound& sound);
  // Empty at the end of the run, which a failure ends too.
  std::span<const u8> NextSample();

  bool Failed() const { return status_ != kSuccess && status_ != kEndOfData; }
  Status Failure() const { return Failed() ? status_ : kSuccess; }
  bool Ended() const { return status_ == kEndOfData; }
  i64 Time() const { return time_; }

 private:
  Status Fetch();
  u64 FramesInSample() const;

  formats::SourceReader reader_;
  Status status_ = kSuccess;
  // Set while the last fetched sample has not been handed out. A run ends by fetching the first
  // sample of the next one, which then waits here for Begin.
  bool holdsSample_ = false;
  i64 time_ = 0;

  i32 seed_ = 0;
  StreamFormatRecord format_{};
  u32 emptySamples_ = 0;
};

// Repeated calls fetch nothing new until NextSample hands the sample out. An end or a failure
// stays in status_ for good.
Status Runs::Fetch() {
  if (status_ == kSuccess && !holdsSample_) status_ = reader_.Fetch(time_);
  holdsSample_ = true;
  return status_;
}

Status Runs::Begin(StreamSound& sound) {
  const bool isFirst = !holdsSample_;
  // A source that ends at once without data is an error, while the end after a run is passed on to
  // finish the file.
  if (const Status status = Fetch())
    return status == kEndOfData && isFirst && reader_.Data().empty() ? kBadParameter : status;
  // Stores the new seed and compares the old one with it. A run has to differ from the one before,
  // and the first from 0.
  if (std::exchange(seed_, reader_.Sample().descriptionSeed) == reader_.Sample().descriptionSeed)
    return kBadParameter;
  const Status status = exporting::ReadDescription(reader_.Description(), sound);
  format_ = sound.format;
  emptySamples_ = 0;
  return status;
}

// Packets of a fixed size are counted from the bytes: 4096 bytes in packets of 4 bytes and 1 frame
// are 1024 frames. Otherwise the sample's own count and duration decide.
u64 Runs::FramesInSample() const {
  if (format_.bytesPerPacket != 0)
    return u64{reader_.Data().size() / format_.bytesPerPacket} * format_.framesPerPacket;
  const ExportDataRequest& sample = reader_.Sample();
  return reader_.Data().empty() ? 0 : u64{sample.sampleCount} * sample.sampleDuration;
}

std::span<const u8> Runs::NextSample() {
  constexpr u32 kMostEmptySamples = 21;
  while (Fetch() == kSuccess && reader_.Sample().descriptionSeed == seed_) {
    holdsSample_ = false;
    if (const u64 frames = FramesInSample()) {
      time_ += static_cast<i64>(std::min<u64>(frames, UINT32_MAX));
      return reader_.Data();
    }
    // An empty sample doesn't advance the time, so the same time is asked for again. The 22nd in a
    // run ends it as a failure, which keeps this loop finite.
    if (++emptySamples_ > kMostEmptySamples) status_ = kBadParameter;
  }
  return {};
}

Status WriteRun(Runs& runs, StreamSound output, KWObject codecSettings, SourceFile& file) {
  constexpr u32 kPacketsAtOnce = 4096;
  StreamSound source;
  if (const Status status = runs.Begin(source)) return status;
  exporting::AudioChain chain([&] { return runs.NextSample(); });
  if (const Status status = chain.Open(source, codecSettings, output)) return status;
  for (;;) {
    exporting::AudioChain::Packets packets;
    if (const Status status = chain.Pull(kPacketsAtOnce, packets)) return status;
    // To the chain a failed source looks like the end of its input, so Runs is asked which it was.
    // A regular end gives kSuccess, and the caller goes on to the next run.
    if (runs.Failed() || packets.count == 0) return runs.Failure();
    if (const Status status = file.Write(packets.bytes, packets.count)) return status;
    if (const Status status = file.Report(runs.Time())) return status;
  }
}

}  // namespace

Status WriteViaAudioConverters(const Exporter& exporter, StreamSound chosen, KWObject codecSettings,
                               exporting::DataRef dataRef) {
  if (!SourceFile::CanWrite(exporter, dataRef)) return kBadParameter;
  if (const Status status = AskSource(exporter, chosen)) return status;
  // The description itself is not used. Sound that can't be described is refused here, before the
  // file is begun.
  if (OwnedHandle unused; const Status status = exporting::DescribeStream(chosen, unused))
    return status;
  SourceFile file(exporter);
  if (const Status status = file.Begin(dataRef, chosen)) return status;

  Runs runs(*exporter.source);
  Status status = kSuccess;
  while (status == kSuccess) status = WriteRun(runs, chosen, codecSettings, file);
  // kEndOfData finishes the file only if the source itself has ended, not if another step returned
  // that status.
  return status == kEndOfData && runs.Ended() ? file.Finish() : status;
}

}  // namespace soundfile
