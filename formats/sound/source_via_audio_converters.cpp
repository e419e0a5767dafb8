/*
 * Carries the sound of a data source into a new file through chains of audio converters. The
 * output format is settled first from the source's answers, the file is begun with it, and then
 * each run of the source's data is pulled through a chain of its own. One output format serves for
 * every run, so the file holds one sound even when the source changes its description midway.
 */
#include "export/sound/audio_chain.h"
#include "export/sound/sound_runs.h"
#include "export/sound/stream_formats.h"
#include "formats/sound/descriptions.h"
#include "formats/sound/format_fitting.h"
#include "formats/sound/source_file.h"
#include "formats/sound/source_writers.h"

namespace soundfile {
namespace {

using exporting::SoundRuns;
using exporting::StreamSound;

Status AskSource(const Exporter& exporter, StreamSound& sound) {
  exporting::Questions ask = formats::QuestionsTo(*exporter.source);
  // An answer replaces the whole choice, because a layout or cookie chosen for another format
  // would not fit this one.
  if (StreamFormatRecord format{}; ask('osbd', format)) sound = {format, {}, {}, 0};
  sound.quality = kUsualQuality;
  ask('qlty', sound.quality);
  exporting::AskBytes(ask, 'clsz', 'clay', sound.layout);
  exporting::AskBytes(ask, 'mcsz', 'kuki', sound.cookie);
  if (const Status status = ask.Failure()) return status;

  FitSamplesToFile(exporter.fileType, sound.format);
  if (sound.format.format == 'lpcm') return kSuccess;
  sound.format.formatFlags = 0;
  // Anything but linear PCM is refused for WAVE, and a format of 0 for any file.
  return exporter.fileType == kWave || sound.format.format == 0 ? kBadParameter : kSuccess;
}

Status WriteRun(SoundRuns& runs, StreamSound output, KWObject codecSettings, SourceFile& file) {
  constexpr u32 kPacketsAtOnce = 4096;
  StreamSound source;
  if (const Status status = exporting::ReadDescription(runs.Description(), source)) return status;
  exporting::AudioChain chain([&] { return runs.NextData(); });
  if (const Status status = chain.Open(source, codecSettings, output)) return status;
  for (;;) {
    exporting::AudioChain::Packets packets;
    if (const Status status = chain.Pull(kPacketsAtOnce, packets)) return status;
    // The run's failure is looked at before the packets, so what was pulled together with a
    // failure is not written.
    if (runs.Failure() || packets.count == 0) return runs.Failure();
    if (const Status status = file.Write(packets.bytes, packets.count)) return status;
    if (const Status status = file.Report(runs.Time())) return status;
  }
}

// A source that ends at once is refused, and so is a run that follows one of its own seed; before
// the first one, that is 0.
Status WriteRuns(SoundRuns& runs, const StreamSound& output, KWObject codecSettings,
                 SourceFile& file) {
  for (i32 lastSeed = 0;; runs.EndRun()) {
    if (const Status status = runs.BeginRun())
      return status != kEndOfData ? status : runs.Time() == 0 ? kBadParameter : kSuccess;
    if (std::exchange(lastSeed, runs.Seed()) == runs.Seed()) return kBadParameter;
    if (const Status status = WriteRun(runs, output, codecSettings, file)) return status;
  }
}

}  // namespace

Status WriteViaAudioConverters(const Exporter& exporter, StreamSound chosen, KWObject codecSettings,
                               exporting::DataRef dataRef) {
  if (!SourceFile::CanWrite(exporter, dataRef)) return kBadParameter;
  if (const Status status = AskSource(exporter, chosen)) return status;
  // The description is made only as a test: a format that it refuses ends the write before Begin
  // replaces an older file.
  if (OwnedHandle unused; const Status status = exporting::DescribeStream(chosen, unused))
    return status;
  SourceFile file(exporter);
  if (const Status status = file.Begin(dataRef, chosen)) return status;

  SoundRuns runs(*exporter.source);
  if (const Status status = WriteRuns(runs, chosen, codecSettings, file)) return status;
  return file.Finish();
}

}  // namespace soundfile
