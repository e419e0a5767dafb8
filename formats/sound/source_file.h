#pragma once

#include "formats/data_sources.h"
#include "formats/sound/exporter.h"
#include "formats/write_progress.h"

namespace soundfile {

// What both writers for data sources do around their conversion: a new file with its header, and
// reports of progress when the source tells its duration.
class SourceFile {
 public:
  explicit SourceFile(const Exporter& exporter) : exporter_(exporter) {}

  static bool CanWrite(const Exporter& exporter, exporting::DataRef file) {
    return exporter.source && !exporting::WasReleased(*exporter.source) && file.handle &&
           file.type != 0;
  }

  template <class Sound>
  Status Begin(exporting::DataRef file, const Sound& sound) {
    const exporting::DataSource& source = *exporter_.source;
    duration_ = formats::DurationOf(source, source.timeScale);
    output_.emplace(file, exporter_.fileType, SoundOutput::kIsReplaced);
    if (const Status status = output_->Begin(sound)) return status;
    progress_.emplace(exporter_.progress, duration_);
    return kSuccess;
  }

  Status Write(std::span<const u8> data, u32 packets) { return output_->Write(data, packets); }

  // A status other than 0 ends the write.
  Status Report(i64 sourceTime) const {
    return duration_ > 0 ? progress_->Report(sourceTime) : kSuccess;
  }

  Status Finish() { return output_->Finish(); }

 private:
  const Exporter& exporter_;
  std::optional<i64> duration_;
  std::optional<formats::WriteProgress> progress_;
  std::optional<SoundOutput> output_;
};

}  // namespace soundfile
