/*
 * Imports a FLIC file as a video track that refers to the frames in the file instead of copying
 * them. The header and an index of the frames are read first, and the movie gets its track only
 * when both are accepted. Each indexed frame becomes one sample reference with its offset, size
 * and duration, and all of them share one image description with the file's last palette.
 */
#include "formats/flic/flic_import.h"

#include <algorithm>

#include "formats/flic/flic_index.h"
#include "host/handle_bytes.h"
#include "host/images.h"
#include "host/media.h"
#include "host/tracks.h"
#include "settings/record_chain.h"

namespace flic {
namespace {

// The reading function keeps the bare instance, so the handler must outlive the input. Import
// declares it first for that reason.
Status OpenInput(exporting::DataRef file, Movie movie, OwnedInstance& handler, InputFile& input) {
  if (const Status status = formats::OpenForImport(file, movie, handler)) return status;
  input.read = [instance = handler.Get()](u32 offset, std::span<u8> bytes) {
    return static_cast<Status>(CallDataHandlerRead(
        instance, bytes.data(), offset, static_cast<u32>(bytes.size()), nullptr, nullptr));
  };
  return static_cast<Status>(CallDataHandlerGetFileSize(handler.Get(), &input.size));
}

Status SetColours(ImageDescHandle description, const Palette& palette) {
  constexpr u16 kAnyPlace = 0x8000;
  ColourTableRecord table{HostColourTableNewSeed(), ColourTableRecord::kAlwaysSet, 255, {}};
  // Spreads 8 bits over 16, so that 255 becomes 65535 and 200 becomes 51400, or 0xC8C8. The high
  // byte is the old level again.
  const auto wide = [](u8 level) { return static_cast<u16>(level * 257); };
  std::ranges::transform(palette, table.entries, [&](pixels::Colour colour) {
    return ColourEntry{kAnyPlace, wide(colour.red), wide(colour.green), wide(colour.blue)};
  });
  return HostImageDescSetColourTable(description, NewHandle(settings::BytesOfValue(table)).Get());
}

OwnedHandle NewDescription(const FileHeader& header) {
  constexpr u32 kMiddleQuality = 512;
  ImageFormatDesc description = PlainImageDescription('flic', header.width, header.height, 24);
  description.vendor = 'brnl';
  description.temporalQuality = description.spatialQuality = kMiddleQuality;
  if (CodecTraits traits{}; HostCodecGetTraits(&traits, 'flic', 0) == kSuccess)
    std::ranges::copy(traits.name, description.name);
  return NewHandle(settings::BytesOfValue(description));
}

Status AddSamples(Media media, const FileHeader& header, const Index& index) {
  const OwnedHandle description = NewDescription(header);
  if (index.palette)
    if (const Status status = SetColours(description.Get(), *index.palette)) return status;
  std::vector<SampleReference32> references;
  for (const IndexedFrame& frame : index.frames)
    references.push_back({frame.offset, frame.size, frame.duration, 1,
                          frame.isKey ? u16{0} : u16{kSampleNotKeyFrame}});
  return HostMediaAddSampleReferences32(
      media, description.Get(), static_cast<u32>(references.size()), references.data(), nullptr);
}

// The track is handed over only at the end, when each step has succeeded.
Status AddTrack(exporting::DataRef file, const FileHeader& header, const Index& index,
                const formats::ImportRequest& request, formats::ImportOutcome& outcome) {
  // The sizes are 16.16 fixed point. Import lets through no more than 32767, which still fits 31
  // bits after the shift.
  formats::AddedTrack track(
      HostMovieAddTrack(request.movie, header.width << 16, header.height << 16, 0));
  if (!track) return HostMovieError();
  // The media counts in the file's own time scale, so the durations of the index go in unchanged.
  const Media media =
      HostTrackCreateMedia(track.Get(), 'vide', header.TimeScale(), file.handle, file.type);
  if (!media) return HostMovieError();
  if (const Status status = AddSamples(media, header, index)) return status;
  // 0x10000 is a rate of 1 in 16.16 fixed point.
  if (const Status status =
          HostTrackInsertMedia(track.Get(), 0, 0, HostMediaGetDuration(media), 0x10000))
    return status;

  // Taken before the gap goes in, so that the outcome tells the length of the frames alone. A gap
  // of 600 at the start moves them to 600 but does not lengthen them.
  const i32 duration = HostTrackGetDuration(track.Get());
  if (request.time != 0)
    if (const Status status = HostTrackInsertGap(track.Get(), 0, request.time)) return status;
  outcome = {track.Take(), duration};
  return kSuccess;
}

}  // namespace

Status Import(exporting::DataRef file, const formats::ImportRequest& request,
              exporting::ProgressClient client, formats::ImportOutcome& outcome) {
  // The frames go into a new track, not into one that the caller names.
  if (request.flags & kImportIntoTarget) return kBadParameter;
  OwnedInstance handler;
  InputFile input;
  FileHeaderBytes bytes;
  if (const Status status = OpenInput(file, request.movie, handler, input)) return status;
  if (const Status status = input.Read(0, bytes)) return status;
  const std::optional<FileHeader> header = ReadFileHeader(bytes);
  if (!header || header->width > INT16_MAX || header->height > INT16_MAX) return kBadParameter;

  std::optional<formats::ImportProgress> progress;
  const auto report = [&](int framesBefore) {
    // Made with the first report, so a file refused before that shows no progress.
    if (!progress) progress.emplace(client, request.movie);
    return progress->Report(framesBefore, header->frames);
  };
  Index index;
  if (const Status status = IndexFrames(input, *header, report, index)) return status;
  // A file without frames to show succeeds and leaves the movie and the outcome as they were.
  return index.frames.empty() ? kSuccess : AddTrack(file, *header, index, request, outcome);
}

}  // namespace flic
