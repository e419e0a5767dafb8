/*
 * Writes the frames of a video as numbered image files beside a target file. Export first opens
 * the graphics exporter, finds the target's folder and counts the frames, because the names need
 * the number of digits before the first file is written. Then one loop lets Images fetch a frame,
 * StillPicture make it complete in itself, TargetFolder turn its name into a file reference and
 * WriteImage export it. The same exporter instance serves for all images, and the end of the data
 * is the loop's successful way out.
 */
#include "formats/image_sequence/sequence_export.h"

#include "export/video/picture_reader.h"
#include "formats/decoded_picture.h"
#include "formats/image_sequence/sequence_names.h"
#include "formats/write_progress.h"
#include "host/owned_keelwork.h"

namespace image_sequence {
namespace {

using exporting::FrameLength, exporting::PictureReader;
using formats::DataSource;

// What graphics exporters get. They decode each frame by itself, so difference frames are drawn,
// over those before them, and handed over as pixels.
class StillPicture {
 public:
  // Must see the frames in order and without gaps, since a difference builds on what was drawn
  // before it.
  Status Take(const PictureReader& frame) {
    const std::span<const u8> data = frame.Data();
    if (!exporting::IsDifference(frame.Sample())) {
      // Drawing is put off until a difference needs it. A copy is kept for that moment, when the
      // reader has moved on; a video of key frames alone is never decoded here.
      keyFrame_.assign(data.begin(), data.end());
      isDrawn_ = false;
      return kSuccess;
    }
    if (!isDrawn_)
      if (const Status status = DrawKeyFrame(frame.Description())) return status;
    // The drawing already holds a repeated frame, and decoding its difference again would apply it
    // twice.
    return frame.IsRepeated() ? kSuccess : drawing_.Decode(data);
  }

  // Of the frame that was taken last.
  Status SetInput(Instance images, const PictureReader& frame) const {
    // Without a drawing the frame is a key frame and goes to the exporter still compressed, so the
    // reader must still stand at the frame that Take got.
    if (!isDrawn_)
      return static_cast<Status>(CallGraphicsExporterSetInput(
          images, frame.Sample().data, frame.Sample().dataSize, frame.Description()));
    return static_cast<Status>(CallGraphicsExporterSetInput(
        images, HostPixmapBaseAddress(drawing_.Pixels()),
        static_cast<u32>(DescriptionOf(pixels_.Get()).dataSize), pixels_.Get()));
  }

 private:
  Status DrawKeyFrame(ImageDescHandle description) {
    formats::OutputSize size;
    size.TakeMissingFrom(description);
    if (const Status status = drawing_.Begin(description, keyFrame_, size)) return status;
    if (const Status status = HostImageDescFromPixmap(drawing_.Pixels(), pixels_.Out()))
      return status;
    isDrawn_ = true;
    // The key frame is empty when the video begins with a difference, which is then decoded over
    // the drawing as Begin left it.
    return keyFrame_.empty() ? kSuccess : drawing_.Decode(keyFrame_);
  }

  std::vector<u8> keyFrame_;
  bool isDrawn_ = false;
  formats::DecodedPicture drawing_;
  OwnedHandle pixels_;  // their description
};

// One pass over what becomes images: the frames at a rate or, for 0, all samples.
class Images {
 public:
  Images(const DataSource& video, Fixed rate, DataSource::Form form = DataSource::kPlain)
      : reader_(video), rate_(rate), form_(form) {}

  const PictureReader& Picture() const { return reader_; }
  // kEndOfData behind the last one.
  Status FetchNext() {
    const auto length = FrameLength::AtRate(rate_);
    if (const Status status =
            rate_ != 0 ? reader_.FetchFrame(fetched_, length, form_) : reader_.Fetch(time_, form_))
      return status;
    // The reader has stopped at a sample that leads up to the wanted frame. Neither the count nor
    // the time moves, so the next call asks for the same frame again.
    if (reader_.IsOnTheWay()) return kSuccess;
    ++fetched_;
    // With a rate, the time is worked out from the frame's number, so rounding does not add up.
    // Without one, a sample counts for at least 1, so that a duration of 0 still moves on.
    time_ = rate_ != 0 ? exporting::FrameBegin(fetched_, length, reader_.Source().timeScale)
                       : time_ + std::max<i64>(reader_.Sample().sampleDuration, 1);
    return kSuccess;
  }

  i64 Fetched() const { return fetched_; }
  // When the next one begins, in the source's scale.
  i64 Time() const { return time_; }

 private:
  PictureReader reader_;
  const Fixed rate_;
  const DataSource::Form form_;
  i64 fetched_ = 0, time_ = 0;
};

// Where it cannot be worked out, the count takes a walk that fills the first half of the progress.
Status CountFrames(const DataSource& video, Fixed rate, i64 duration,
                   const formats::WriteProgress& progress, i64& count) {
  if (rate != 0 && duration > 0) {
    const auto length = FrameLength::AtRate(rate);
    // The rate has 16 fractional bits, so the scale is shifted to match, in 64 bits as it could
    // overflow 32. For 1200 units at scale 600 and 10 frames a second this gives 1 + 20 = 21. The
    // loop below takes off last frames that do not last into the duration, but leaves at least
    // one.
    count = 1 + MultiplyDivide(duration, rate, i64{video.timeScale} << 16);
    while (count > 1 &&
           !exporting::LastsInto(video, exporting::FrameBegin(count - 1, length, video.timeScale),
                                 duration))
      --count;
    return kSuccess;
  }
  // The count is updated after each successful round, so at the end of the data it holds the
  // images found, and stays as the caller set it if there were none.
  for (Images images(video, rate, DataSource::kTimesOnly);; count = images.Fetched()) {
    if (const Status status = images.FetchNext()) return status == kEndOfData ? kSuccess : status;
    if (const Status status = progress.Report(images.Time() / 2)) return status;
  }
}

// The target's name, and the files beside it.
class TargetFolder {
 public:
  Status Find(exporting::DataRef target) {
    KWString name = nullptr;
    if (const Status status = HostDataRefGetFileName(target.handle, target.type, &name))
      return status;
    // The name is owned from here on, so that it is released on every way out.
    const OwnedKW<KWString> owner(name);
    std::vector<u16> units(KWStringLength(name));
    KWStringUnicharsOutValue(name, {0, static_cast<i32>(units.size())}, units.data());
    targetName_.assign(units.begin(), units.end());
    return HostDataRefGetFolder(target.handle, target.type, 0, folder_.Out(), &type_);
  }

  const std::u16string& TargetName() const { return targetName_; }

  Status NameFile(std::u16string_view name, OwnedHandle& file, FourCC& type) const {
    const std::vector<u16> units(name.begin(), name.end());
    const OwnedKW<KWString> text(
        KWStringFromUnichars(nullptr, units.data(), static_cast<i32>(units.size())));
    if (!text) return kTextNotMade;
    return HostDataRefInFolder(folder_.Get(), type_, text.get(), 0, file.Out(), &type);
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

Status WriteImage(Instance images, const StillPicture& picture, const PictureReader& frame,
                  exporting::DataRef file) {
  ComponentResult result = CallGraphicsExporterSetOutput(images, file.handle, file.type);
  // Output and input are set anew for each image, as the instance still has those of the one
  // before. The first failure skips the remaining steps.
  if (result == kSuccess) result = picture.SetInput(images, frame);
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
  // Without a known duration CountFrames gets 0 and has to walk through the source.
  const std::optional<i64> duration = formats::DurationOf(video, video.timeScale);
  const formats::WriteProgress progress(client, duration);

  OwnedInstance images;
  if (const Status status =
          OpenGraphicsExporter(settings.format, settings.imageSettings.Get(), images))
    return status;
  FourCC extension = 0;
  // An exporter that names no extension is no obstacle: the files then go without one.
  if (CallGraphicsExporterGetExtension(images.Get(), &extension) != kSuccess) extension = 0;

  TargetFolder folder;
  i64 count = 0;
  if (const Status status = folder.Find(target)) return status;
  if (const Status status = CountFrames(video, rate, duration.value_or(0), progress, count))
    return status;
  const SequenceNames names(folder.TargetName(), count, settings.spaceBeforeNumber, extension);

  StillPicture picture;
  for (Images frames(video, rate);;) {
    if (const Status status = frames.FetchNext()) return status == kEndOfData ? kSuccess : status;
    // This comes before the check for frames on the way, because their differences must reach the
    // drawing although they get no file of their own.
    if (const Status status = picture.Take(frames.Picture())) return exporting::AsFailure(status);
    if (frames.Picture().IsOnTheWay()) continue;
    // Must happen before the first image is written: a single image has no number, so for the
    // target "Clip.png" it can bear that very name, and deleting later would remove it. A video
    // without frames never gets here and leaves the target alone.
    if (replacesTarget && frames.Fetched() == 1)
      if (const Status status = DeleteFile(target)) return status;
    OwnedHandle file;
    FourCC type = 0;
    if (const Status status = folder.NameFile(names.Of(frames.Fetched()), file, type))
      return status;
    if (const Status status =
            WriteImage(images.Get(), picture, frames.Picture(), {file.Get(), type}))
      return status;
    if (const Status status = progress.Report(frames.Time())) return status;
  }
}

}  // namespace image_sequence
