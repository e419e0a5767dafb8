/*
 * Exports a video as an FLC file in one or two passes over its source. With optimal colours a
 * first pass only collects the table; the writing pass then turns each sampled picture into
 * indices, codes it and appends it. Both passes share one Sampler, which carries the picture size
 * and the progress from the first to the second. The header goes out last, when the size, the
 * frame count and the offsets are settled.
 */
#include "formats/flic/flic_export.h"

#include "dialogs/drawing_in.h"
#include "export/video/picture_reader.h"
#include "formats/flic/flic_encoder.h"
#include "formats/flic/flic_file.h"
#include "formats/output_file.h"
#include "formats/write_progress.h"
#include "host/handle_bytes.h"

// The road of a frame: fetched and decoded in full colour (Sampler), dithered to the palette
// (IndexedPicture), coded (flic_encoder.h) and appended to the file (AnimationFile).
namespace flic {
namespace {

using formats::OutputSize;

// ---- Frames ----

// Takes the pictures of a source at a frame rate, in as many passes as are needed.
class Sampler {
 public:
  using Receiver = std::function<Status(PixMapHandle pixels, bool descriptionIsNew)>;

  Sampler(const formats::DataSource& source, Fixed rate, OutputSize size,
          const formats::WriteProgress& progress)
      : source_(source), rate_(rate), size_(size), progress_(progress) {}

  OutputSize Size() const { return size_; }

  // Asks for one frame after another until the source reports its end, which counts as success.
  // Any other status, also one from the receiver or from the progress report, ends the pass.
  Status RunPass(const Receiver& receive) {
    exporting::PictureReader reader(source_);
    formats::DecodedPicture picture;
    const i64 passStart = done_;
    for (i64 frame = 0;;) {
      if (const Status status = reader.FetchFrame(frame, exporting::FrameLength::AtRate(rate_)))
        return status == kEndOfData ? kSuccess : status;
      if (const Status status = Decode(reader, picture)) return exporting::AsFailure(status);
      // The frame number has not advanced, so the next round asks for the same frame again.
      if (reader.IsOnTheWay()) continue;
      if (const Status status = receive(picture.Pixels(), reader.DescriptionIsNew())) return status;
      // Time goes on from where the last pass stopped. In a second pass over a source of 600 units
      // the count starts at 600 and not at 0.
      done_ = passStart + exporting::FrameTime(++frame, source_.timeScale, rate_);
      if (const Status status = progress_.Report(done_)) return status;
    }
  }

 private:
  Status Decode(const exporting::PictureReader& reader, formats::DecodedPicture& picture) {
    if (reader.DescriptionIsNew()) {
      // Settles what the caller left open in the size, which is why Size() is of use only after a
      // pass.
      size_.TakeMissingFrom(reader.Description());
      if (const Status status = picture.Begin(reader.Description(), reader.Data(), size_))
        return status;
    }
    // A repeated picture is still in the decoder's pixels and needs no decoding.
    return reader.IsRepeated() ? kSuccess : picture.Decode(reader.Data());
  }

  const formats::DataSource source_;
  const Fixed rate_;
  OutputSize size_;
  const formats::WriteProgress& progress_;
  i64 done_ = 0;  // the source's time in all passes so far
};

// ---- Colours ----

constexpr i16 kColours = 256;

ColourTableRecord& RecordOf(ColourTable table) { return *static_cast<ColourTableRecord*>(*table); }

bool IsBlack(const ColourEntry& entry) { return (entry.red | entry.green | entry.blue) == 0; }

// A black frame means index 0.
void MoveBlackToFront(ColourTableRecord& table) {
  ColourEntry* const black = std::ranges::find_if(table.entries, IsBlack);
  if (black == std::end(table.entries)) return;
  std::swap(*black, table.entries[0]);
  std::swap(black->value, table.entries[0].value);
}

// Runs a whole pass of the sampler in which no frame is written. The caller gets a duplicate of
// the table, as the collector itself is released on return.
Status CollectColours(Sampler& sampler, OwnedHandle& table) {
  constexpr u32 kMedianMethod = 2;
  Owned<ColourCollector, HostColourCollectorRelease> collector;
  if (const Status status = HostColourCollectorNew(1, kColours, kMedianMethod, 0, collector.Out()))
    return status;
  if (const Status status = sampler.RunPass([&](PixMapHandle pixels, bool) {
        return HostColourCollectorAdd(collector.Get(), pixels);
      }))
    return status;
  ColourTable best = nullptr;
  if (const Status status = HostColourCollectorGetTable(collector.Get(), kColours, &best))
    return status;
  table.Reset(HostHandleDuplicateChecked(best));
  return kSuccess;
}

// A table with all 256 entries.
Status ChooseColours(Instance self, ExportSettings::Colours choice, Sampler& sampler,
                     OwnedHandle& table) {
  Status status = kSuccess;
  if (choice == ExportSettings::kOptimal)
    status = CollectColours(sampler, table);
  else if (choice == ExportSettings::kOwnTable)
    status = HostComponentLoadResource(self, 'clut', -19183, table.Out());
  else
    table.Reset(HostColourTableGetStandard(8));
  if (status != kSuccess) return status;
  if (!table) return kOutOfMemory;
  // RecordOf gives access to 256 entries whatever the handle holds, so a shorter table must be
  // refused before its first use.
  if (HandleBytes(table.Get()).size() < sizeof(ColourTableRecord)) return kBadParameter;

  if (choice != ExportSettings::kStandard) {
    MoveBlackToFront(RecordOf(table.Get()));
    // The seed identifies a table's contents, and these may just have changed.
    const u32 seed = HostColourTableNewSeed();
    RecordOf(table.Get()).seed = seed;
  }
  return kSuccess;
}

Palette PaletteOf(ColourTable table) {
  Palette palette;
  // Keeps the high byte of 16 bits: 0xC8C8 becomes 0xC8.
  const auto high = [](u16 level) { return static_cast<u8>(level >> 8); };
  std::ranges::transform(RecordOf(table).entries, palette.begin(), [&](const ColourEntry& entry) {
    return pixels::Colour{255, high(entry.red), high(entry.green), high(entry.blue)};
  });
  return palette;
}

// Pictures in the colours of a table. Codecs are not asked to draw into it themselves: their
// lookup of 15 bits would change colours that the table has exactly.
class IndexedPicture {
 public:
  explicit IndexedPicture(ColourTable table) : table_(table) {}

  // Gives the indices as a view into the offscreen world, good until the next call and no longer
  // than this object. The world is made for the bounds of the first picture and serves all later
  // ones, so they must have the same size. The bounds are taken to start at 0, 0, since right and
  // bottom serve as width and height.
  Status Take(PixMapHandle pixels, Picture& indices) {
    const Rect bounds = (*pixels)->bounds;
    if (!world_)
      if (const Status status = HostOffscreenNew(world_.Out(), 8, &bounds, table_, nullptr, 0))
        return status;
    const PixMapHandle own = HostOffscreenPixmap(world_.Get());
    // The view handed out below holds a bare address, so the pixels must not move.
    HostPixelsLock(own);
    const std::span colours(static_cast<const u8*>(HostPixmapBaseAddress(pixels)),
                            static_cast<std::size_t>(HostPixmapRowBytes(*pixels)) * bounds.bottom);
    // Compares whole rows, with whatever pads them. The copy is empty before the first picture,
    // which is therefore dithered.
    if (!std::ranges::equal(colours, dithered_)) {
      const DrawingIn drawing(world_.Get());
      HostPixelsCopy(pixels, own, &bounds, &bounds, kDitherMode, nullptr);
      if (const Status status = HostDrawError()) return status;
      // Remembered only after the drawing succeeded; otherwise a repeated picture could pass for
      // one that was drawn.
      dithered_.assign(colours.begin(), colours.end());
    }
    indices = {static_cast<const u8*>(HostPixmapBaseAddress(own)),
               static_cast<std::size_t>(HostPixmapRowBytes(*own)),
               static_cast<std::size_t>(bounds.right), static_cast<std::size_t>(bounds.bottom)};
    return kSuccess;
  }

 private:
  const ColourTable table_;
  OwnedOffscreen world_;
  std::vector<u8> dithered_;  // what it holds, as it was taken: a slide show repeats its pictures
};

// ---- The file ----

// The header is written last: a file that was broken off is no FLIC file.
class AnimationFile {
 public:
  explicit AnimationFile(exporting::DataRef file) : file_(file, 'FLI ') {}

  // The header counts frames in 16 bits and bytes in 32, so the limits are tested before either is
  // raised. The file size so far is also the offset of the new frame: a first frame of 808 bytes
  // goes to 128 and the second to 128 + 808 = 936.
  Status Append(std::span<const u8> frame) {
    if (header_.frames == UINT16_MAX || frame.size() > UINT32_MAX - header_.fileSize)
      return kFileTooLarge;
    if (header_.frames == 0) header_.firstFrame = header_.fileSize;
    if (header_.frames == 1) header_.secondFrame = header_.fileSize;
    ++header_.frames;
    const u32 offset = header_.fileSize;
    header_.fileSize += static_cast<u32>(frame.size());
    return file_.WriteAt(offset, frame);
  }

  Status Finish(OutputSize size, Fixed frameRate) {
    header_.width = static_cast<u16>(size.width);
    header_.height = static_cast<u16>(size.height);
    // In thousandths of a second: 12.5 frames a second give 80. The least is 1, because readers
    // take a speed of 0 as not given.
    header_.speed =
        static_cast<u32>(std::max<i64>(exporting::FrameTime(1, header_.TimeScale(), frameRate), 1));
    if (const Status status = file_.WriteAt(0, BytesOf(header_))) return status;
    return file_.Close();
  }

 private:
  formats::LateOutputFile file_;
  FileHeader header_{.fileSize = kFileHeaderBytes};
};

Status WriteFrames(Sampler& sampler, ColourTable table, AnimationFile& file) {
  IndexedPicture indexed(table);
  // Made with the first picture, as the size is not known before.
  std::optional<FrameEncoder> encoder;
  return sampler.RunPass([&](PixMapHandle pixels, bool descriptionIsNew) {
    Picture picture;
    if (const Status status = indexed.Take(pixels, picture)) return status;
    if (!encoder)
      encoder.emplace(picture.width, picture.height, PaletteOf(table),
                      IsBlack(RecordOf(table).entries[0]));
    // The first picture under a new description is coded whole instead of as a delta.
    if (descriptionIsNew) encoder->ForgetPrevious();
    return file.Append(encoder->Encode(picture));
  });
}

}  // namespace

Status Export(const formats::Exporter& exporter, const ExportSettings& settings,
              const formats::DataSource& video, OutputSize size, exporting::DataRef file) {
  std::optional<i64> work = formats::DurationOf(video, video.timeScale);
  // Optimal colours take two passes, so the work is twice the duration, in line with the time that
  // Sampler adds up over both.
  if (work && settings.colours == ExportSettings::kOptimal) work = MultiplyDivide(*work, 2, 1);
  const formats::WriteProgress progress(exporter.progress, work);

  Sampler sampler(video, settings.frameRate, size, progress);
  OwnedHandle table;
  if (const Status status = ChooseColours(exporter.self, settings.colours, sampler, table))
    return status;
  AnimationFile animation(file);
  if (const Status status = WriteFrames(sampler, table.Get(), animation)) return status;
  // The size is asked for only here, after the passes have completed it.
  return animation.Finish(sampler.Size(), settings.frameRate);
}

}  // namespace flic
