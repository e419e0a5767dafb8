#include "formats/image_sequence/sequence_export.h"

#include "formats/image_sequence/sequence_names.h"
#include "formats/write_progress.h"
#include "host/owned_keelwork.h"

namespace image_sequence {
namespace {

using formats::DataSource;
using formats::SourceReader;

// The time of the next frame: at a rate or, for 0, behind the sample.
i64 NextTime(const DataSource& video, Fixed rate, i64 number, i64 time,
             const ExportDataRequest& sample) {
  return rate != 0 ? formats::PictureTime(number, formats::FrameLength::AtRate(rate),
                                          video.timeScale, formats::EndOf(sample))
                   : time + std::max<i64>(sample.sampleDuration, 1);
}

// Where it cannot be worked out, the count takes a walk that fills the first half of the progress.
Status CountFrames(const DataSource& video, Fixed rate, i64 duration,
                   const formats::WriteProgress& progress, i64& count) {
  count = 0;
  if (rate != 0 && duration > 0) {
    const auto length = formats::FrameLength::AtRate(rate);
    count = 1 + MultiplyDivide(duration, rate, i64{video.timeScale} << 16);
    while (count > 1 &&
           formats::PictureTime(count - 1, length, video.timeScale, duration) >= duration)
      --count;
    return kSuccess;
  }
  ExportDataRequest sample;
  for (i64 time = 0;;) {
    if (const Status status = video.Fetch(time, sample, DataSource::kTimesOnly))
      return status == kEndOfData ? kSuccess : status;
    time = NextTime(video, rate, ++count, time, sample);
    if (const Status status = progress.Report(time / 2)) return status;
  }
}

// The target's name, and the files beside it.
class TargetFolder {
 public:
  Status Find(exporting::DataRef target) {
    KWString name = nullptr;
    if (const Status status = HostImageExportQuery3ee(target.handle, target.type, &name))
      return status;
    const OwnedKW<KWString> owner(name);
    std::vector<u16> units(KWStringLength(name));
    KWStringUnicharsOutValue(name, {0, static_cast<i32>(units.size())}, units.data());
    targetName_.assign(units.begin(), units.end());
    return HostImageExportDo3ed(target.handle, target.type, 0, folder_.Out(), &type_);
  }

  const std::u16string& TargetName() const { return targetName_; }

  Status NameFile(std::u16string_view name, OwnedHandle& file, FourCC& type) const {
    const std::vector<u16> units(name.begin(), name.end());
    const OwnedKW<KWString> text(
        KWStringFromUnichars(nullptr, units.data(), static_cast<i32>(units.size())));
    if (!text) return kTextNotMade;
    return HostImageExportDo3e9(folder_.Get(), type_, text.get(), 0, file.Out(), &type);
  }

 private:
  std::u16string targetName_;
  OwnedHandle folder_;
  FourCC type_ = 0;
};

// kFileInUse when it is the movie itself; one that is not there is as good as deleted.
Status DeleteFile(exporting::DataRef file) {
  OwnedInstance handler;
  if (exporting::OpenDataHandler(file, kDataRead | kDataWrite, handler) != kSuccess)
    return kSuccess;
  return CallDataHandlerDeleteFile(handler.Get()) == kFileInUse ? kFileInUse : kSuccess;
}

Status WriteImage(Instance images, const SourceReader& frame, exporting::DataRef file) {
  ComponentResult result = CallGraphicsExporterSetOutput(images, file.handle, file.type);
  if (result == kSuccess)
    result = CallGraphicsExporterSetInput(images, frame.Sample().data, frame.Sample().dataSize,
                                          frame.Description());
  if (result == kSuccess) result = CallGraphicsExporterDoExport(images, nullptr);
  return static_cast<Status>(result);
}

}  // namespace

Status OpenGraphicsExporter(FourCC format, AtomContainer settings, OwnedInstance& exporter) {
  if (const Status status = HostComponentOpenDefaultOut('grex', format, exporter.Out()))
    return status;
  return settings ? static_cast<Status>(CallGraphicsExporterSetSettings(exporter.Get(), settings))
                  : kSuccess;
}

Status Export(const Settings& settings, Fixed rate, const DataSource& video,
              exporting::DataRef target, bool replacesTarget, exporting::ProgressClient client) {
  const std::optional<i64> duration = formats::DurationOf(video, video.timeScale);
  const formats::WriteProgress progress(client, duration);

  OwnedInstance images;
  if (const Status status =
          OpenGraphicsExporter(settings.format, settings.imageSettings.Get(), images))
    return status;
  FourCC extension = 0;
  if (CallGraphicsExporterGetExtension(images.Get(), &extension) != kSuccess) extension = 0;

  TargetFolder folder;
  i64 count = 0;
  if (const Status status = folder.Find(target)) return status;
  if (const Status status = CountFrames(video, rate, duration.value_or(0), progress, count))
    return status;
  const SequenceNames names(folder.TargetName(), count, settings.spaceBeforeNumber, extension);

  SourceReader frame(video);
  for (i64 number = 1, time = 0;; ++number) {
    if (const Status status = frame.Fetch(time)) return status == kEndOfData ? kSuccess : status;
    if (replacesTarget && number == 1)
      if (const Status status = DeleteFile(target)) return status;
    OwnedHandle file;
    FourCC type = 0;
    if (const Status status = folder.NameFile(names.Of(number), file, type)) return status;
    if (const Status status = WriteImage(images.Get(), frame, {file.Get(), type})) return status;
    time = NextTime(video, rate, number, time, frame.Sample());
    if (const Status status = progress.Report(time)) return status;
  }
}

}  // namespace image_sequence
