#include "standin/images/pictures.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <vector>

#include "host/drawing.h"
#include "host/images.h"
#include "standin/areas.h"
#include "standin/images/colour_tables.h"
#include "standin/images/decompress_image.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/pixel_maps.h"
#include "standin/images/pixel_rows.h"
#include "standin/images/ports.h"
#include "standin/memory/heap.h"
#include "standin/system/open_files.h"
#include "support/atoms.h"
#include "support/scope_exit.h"

// A compressed image while its picture is drawn.
struct ImageSourceRecord {
  ImageDescHandle description;
  std::span<const u8> data;
  Rect source, destination;
  i16 mode;
};

namespace {

constexpr std::size_t kHeaderSize = 10;

struct Recording {
  Rect frame;
  AtomBuilder atoms;
  PictureHandle picture;
};
std::optional<Recording> recording;
Status drawError = kSuccess;

void Append(AtomBuilder* atoms, const Rect& rect) {
  for (const i16 edge : {rect.top, rect.left, rect.bottom, rect.right}) atoms->Append(edge);
}

Rect ReadRect(ByteReader* reader) {
  Rect rect;
  for (i16* edge : {&rect.top, &rect.left, &rect.bottom, &rect.right}) *edge = reader->Big<i16>();
  return rect;
}

std::vector<u8> PictureBytes(const Rect& frame, std::span<const u8> atoms) {
  std::vector<u8> bytes(kHeaderSize + atoms.size());
  StoreLittle(&bytes[0], static_cast<u16>(bytes.size()));
  const i16 edges[] = {frame.top, frame.left, frame.bottom, frame.right};
  for (int i = 0; i < 4; ++i) StoreBig(&bytes[2 + 2 * i], edges[i]);
  std::ranges::copy(atoms, bytes.begin() + kHeaderSize);
  return bytes;
}

void StorePixels(AtomBuilder* atoms, const PixMap& source, const Rect& sourceRect,
                 const Rect& destinationRect, i16 mode) {
  const FourCC format = PixelFormatOf(source);
  atoms->Open('bits');
  Append(atoms, sourceRect);
  Append(atoms, destinationRect);
  atoms->Append(mode);
  atoms->Append(format);
  Append(atoms, source.bounds);
  const Palette palette = format <= 8 ? PaletteOf(source) : Palette();
  atoms->Append(static_cast<u16>(palette.size()));
  for (const Argb& colour : palette)
    atoms->Append(std::span<const u8>(&colour.alpha, sizeof colour));
  const u32 length = RowLength(format, WidthOf(source.bounds));
  for (i32 y = source.bounds.top; y < source.bounds.bottom; ++y)
    atoms->Append(std::span<const u8>(PixelAt(source, source.bounds.left, y), length));
  atoms->Close();
}

void StoreCompressed(AtomBuilder* atoms, std::span<const u8> data, std::span<const u8> description,
                     const Rect& source, const Rect& destination, i16 mode) {
  atoms->Open('comp');
  Append(atoms, source);
  Append(atoms, destination);
  atoms->Append(mode);
  atoms->Append(static_cast<u32>(description.size()));
  atoms->Append(description);
  atoms->Append(data);
  atoms->Close();
}

// What a stored drawing holds, ready to be drawn.
struct StoredPixels {
  PixelStore store;
  Rect source, destination;
  i16 mode;
  Palette palette;
};

std::optional<StoredPixels> ReadPixels(std::span<const u8> data) {
  ByteReader reader(data);
  const Rect source = ReadRect(&reader), destination = ReadRect(&reader);
  const i16 mode = reader.Big<i16>();
  const FourCC format = reader.Big<FourCC>();
  const Rect bounds = ReadRect(&reader);
  Palette palette(std::min<u16>(reader.Big<u16>(), 256));
  for (Argb& colour : palette)
    colour = {reader.Big<u8>(), reader.Big<u8>(), reader.Big<u8>(), reader.Big<u8>()};
  if (!reader.Ok() || IsEmpty(bounds) || BitsPerPixel(format) == 0) return std::nullopt;
  const u32 length = RowLength(format, WidthOf(bounds));
  if (reader.Remaining() / length < static_cast<std::size_t>(HeightOf(bounds))) return std::nullopt;

  StoredPixels stored{PixelStore(format, WidthOf(bounds), HeightOf(bounds)), source, destination,
                      mode, palette};
  PixMap& map = stored.store.Map();
  map.bounds = bounds;
  for (i32 y = bounds.top; y < bounds.bottom; ++y)
    std::ranges::copy(reader.Take(length), PixelAt(map, bounds.left, y));
  const bool inside = source.top >= bounds.top && source.left >= bounds.left &&
                      source.bottom <= bounds.bottom && source.right <= bounds.right;
  return inside ? std::optional(std::move(stored)) : std::nullopt;
}

// An image's description lies in a handle of its own while it is drawn.
struct StoredImage {
  ImageSourceRecord image;
  explicit StoredImage(std::span<const u8> data) {
    ByteReader reader(data);
    const Rect source = ReadRect(&reader), destination = ReadRect(&reader);
    const i16 mode = reader.Big<i16>();
    const std::span<const u8> description = reader.Take(reader.Big<u32>());
    image = {nullptr, data.last(reader.Remaining()), source, destination, mode};
    if (!reader.Ok() || description.size() < sizeof(ImageFormatDesc)) return;
    image.description = heap.NewHandle(description.size(), false);
    if (image.description) std::ranges::copy(description, heap.Contents(image.description).begin());
  }
  ~StoredImage() { heap.ReleaseHandle(image.description); }
  StoredImage(const StoredImage&) = delete;
  StoredImage& operator=(const StoredImage&) = delete;
};

Rect MapRect(const Rect& rect, const Rect& from, const Rect& to) {
  const auto map = [](i32 edge, i32 from0, i32 fromSize, i32 to0, i32 toSize) {
    return static_cast<i16>(fromSize == 0 ? edge - from0 + to0
                                          : to0 + (2 * i64{edge - from0} * toSize + fromSize) /
                                                      (2 * i64{fromSize}));
  };
  const auto x = [&](i16 edge) {
    return map(edge, from.left, WidthOf(from), to.left, WidthOf(to));
  };
  const auto y = [&](i16 edge) {
    return map(edge, from.top, HeightOf(from), to.top, HeightOf(to));
  };
  return {y(rect.top), x(rect.left), y(rect.bottom), x(rect.right)};
}

void DrawBits(const PixMap* bits, const Rect* source, const Rect* destination, i16 mode,
              RegionHandle) {
  if (RecordPixels(*bits, *source, *destination, mode)) return;
  const PortState& port = PortOf(CurrentPort());
  if (!port.pixels.base) return;
  if (const Status status = CopyPixels(*bits, *source, port.pixels, *destination, &port.clip))
    drawError = status;
}

void DrawCompressed(ImageSource image) {
  if (RecordCompressedImage(image->data, image->description, &image->source, &image->destination))
    return;
  const PortState& port = PortOf(CurrentPort());
  if (!port.pixels.base) return;
  if (const Status status =
          DecompressImage(image->data, image->description, port.pixels, &image->source,
                          image->destination, image->mode, &port.clip))
    drawError = status;
}

// Walks a picture; a status that a drawing procedure sets stands until the next picture.
void DrawPicture(PictureHandle picture, const Rect* rect) {
  drawError = kSuccess;
  const std::span<const u8> contents = heap.Contents(picture);
  const std::vector<u8> bytes(contents.begin(), contents.end());  // procedures may move the handle
  if (bytes.size() < kHeaderSize) {
    drawError = kBadParameter;
    return;
  }
  ByteReader header{std::span(bytes).subspan(2)};
  const Rect frame = ReadRect(&header);
  const Rect destination = rect ? *rect : frame;
  AtomWalker walker{std::span(bytes).subspan(kHeaderSize)};
  while (const auto atom = walker.Next()) {
    DrawProcs* procs = PortOf(CurrentPort()).procs;
    if (atom->type == 'eras') {
      ByteReader reader(atom->data);
      const Rect erased = MapRect(ReadRect(&reader), frame, destination);
      if (reader.Ok()) HostRectErase(&erased);
    } else if (atom->type == 'bits') {
      if (auto stored = ReadPixels(atom->data)) {
        const ColourTable table =
            stored->palette.empty() ? nullptr : NewColourTable(stored->palette, 0);
        const ScopeExit release([&] { heap.ReleaseHandle(table); });
        stored->store.Map().colours = table;
        const Rect mapped = MapRect(stored->destination, frame, destination);
        (procs ? procs->bits : DrawBits)(&stored->store.Map(), &stored->source, &mapped,
                                         stored->mode, nullptr);
      }
    } else if (atom->type == 'comp') {
      StoredImage stored(atom->data);
      if (!stored.image.description) continue;
      stored.image.destination = MapRect(stored.image.destination, frame, destination);
      (procs ? procs->compressed : DrawCompressed)(&stored.image);
    }
  }
  if (walker.Damaged()) drawError = kDamagedData;
}

// The picture with each of its images compressed.
Status CompressPicture(PictureHandle source, PictureHandle destination, i16 depth,
                       ColourTable table, u32 quality, i16, i16 recompress,
                       const CodecProgressRecord* progress, FourCC codecType, Component codec) {
  const std::span<const u8> contents = heap.Contents(source);
  const std::vector<u8> bytes(contents.begin(), contents.end());
  if (bytes.size() < kHeaderSize) return kBadParameter;
  ByteReader header{std::span(bytes).subspan(2)};
  const Rect frame = ReadRect(&header);

  const auto compress = [&](PixMap map, const Rect& sourceRect, const Rect& to, i16 mode,
                            AtomBuilder* atoms) -> Status {
    PixMap* pixels = &map;
    u32 size = 0;
    if (const Status status = HostImageMaxCompressionSize(&pixels, &sourceRect, depth, quality,
                                                          codecType, codec, &size))
      return status;
    std::vector<u8> data(size);
    const ImageDescHandle description = heap.NewHandle(0, false);
    if (!description) return kOutOfMemory;
    const ScopeExit release([&] { heap.ReleaseHandle(description); });
    if (const Status status =
            HostImageCompress(&pixels, &sourceRect, depth, quality, codecType, codec, table, 0, 0,
                              nullptr, progress, description, data.data()))
      return status;
    StoreCompressed(atoms, std::span(data).first(DescriptionIn(description).dataSize),
                    heap.Contents(description),
                    RectOfSize(WidthOf(sourceRect), HeightOf(sourceRect)), to, mode);
    return kSuccess;
  };

  AtomBuilder atoms;
  AtomWalker walker{std::span(bytes).subspan(kHeaderSize)};
  while (const auto atom = walker.Next()) {
    Status status = kSuccess;
    if (atom->type == 'bits') {
      auto stored = ReadPixels(atom->data);
      if (!stored) return kDamagedData;
      const ColourTable colours =
          stored->palette.empty() ? nullptr : NewColourTable(stored->palette, 0);
      const ScopeExit release([&] { heap.ReleaseHandle(colours); });
      stored->store.Map().colours = colours;
      status =
          compress(stored->store.Map(), stored->source, stored->destination, stored->mode, &atoms);
    } else if (atom->type == 'comp' && recompress) {
      const StoredImage stored(atom->data);
      if (!stored.image.description) return kDamagedData;
      const Rect& area = stored.image.source;
      PixelStore pixels(32, WidthOf(area), HeightOf(area));
      status = DecompressImage(stored.image.data, stored.image.description, pixels.Map(), &area,
                               pixels.Map().bounds, 0, nullptr);
      if (status == kSuccess)
        status = compress(pixels.Map(), pixels.Map().bounds, stored.image.destination,
                          stored.image.mode, &atoms);
    } else {
      atoms.Add(atom->type, atom->data);
    }
    if (status) return status;
  }
  const std::vector<u8> compressed = PictureBytes(frame, atoms.Bytes());
  if (!heap.ResizeHandle(destination, static_cast<u32>(compressed.size()))) return heap.LastError();
  std::ranges::copy(compressed, heap.Contents(destination).begin());
  return kSuccess;
}

// A picture file holds a picture's bytes.
PictureHandle ReadPictureFile(i16 fileRef) {
  std::FILE* file = FindOpenFile(fileRef);
  if (!file || std::fseek(file, 0, SEEK_END) != 0) return nullptr;
  const long size = std::ftell(file);
  std::rewind(file);
  const PictureHandle picture = size < 0 ? nullptr : heap.NewHandle(size, false);
  if (picture && std::fread(*picture, 1, size, file) != static_cast<std::size_t>(size))
    heap.ResizeHandle(picture, 0);
  return picture;
}

Status WritePictureFile(i16 fileRef, PictureHandle picture) {
  std::FILE* file = FindOpenFile(fileRef);
  const std::span<const u8> bytes = heap.Contents(picture);
  const bool written = file && std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  return written ? kSuccess : kBadParameter;
}

}  // namespace

bool RecordErase(const Rect& rect) {
  if (!recording) return false;
  recording->atoms.Open('eras');
  Append(&recording->atoms, rect);
  recording->atoms.Close();
  return true;
}

bool RecordPixels(const PixMap& source, const Rect& sourceRect, const Rect& destinationRect,
                  i16 mode) {
  if (recording) StorePixels(&recording->atoms, source, sourceRect, destinationRect, mode);
  return recording.has_value();
}

bool RecordCompressedImage(std::span<const u8> data, ImageDescHandle description,
                           const Rect* source, const Rect* destinationRect) {
  if (!recording) return false;
  const ImageFormatDesc& desc = DescriptionIn(description);
  const Rect all = RectOfSize(desc.width, desc.height);
  StoreCompressed(&recording->atoms, data, heap.Contents(description), source ? *source : all,
                  destinationRect ? *destinationRect : all, 0);
  return true;
}

void ServePictures(RoutineTable& host) {
  host.Serve(HostPixelsCopy,
             [](PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                const Rect* destinationRect, i16 mode, RegionHandle) {
               if (RecordPixels(**source, *sourceRect, *destinationRect, mode)) return;
               const PortState& port = PortOf(CurrentPort());
               const bool intoPort = *destination == port.map;
               drawError = CopyPixels(**source, *sourceRect, **destination, *destinationRect,
                                      intoPort ? &port.clip : nullptr);
             });
  host.Serve(HostPictureRecordBegin, [](const Rect* frame) -> PictureHandle {
    const PictureHandle picture = heap.NewHandle(kHeaderSize, true);
    if (picture) recording = Recording{*frame, {}, picture};
    return picture;
  });
  host.Serve(HostPictureRecordEnd, [] {
    if (!recording) return;
    const std::vector<u8> bytes = PictureBytes(recording->frame, recording->atoms.Bytes());
    if (heap.ResizeHandle(recording->picture, static_cast<u32>(bytes.size())))
      std::ranges::copy(bytes, heap.Contents(recording->picture).begin());
    recording.reset();
  });
  host.Serve(HostPictureRelease, [](PictureHandle picture) { heap.ReleaseHandle(picture); });
  host.Serve(HostPictureDraw, DrawPicture);
  host.Serve(HostPictureCompress, CompressPicture);

  host.Serve(HostPictureFileDraw, [](i16 file, const Rect* rect, const CodecProgressRecord*) {
    const PictureHandle picture = ReadPictureFile(file);
    DrawPicture(picture, rect);
    heap.ReleaseHandle(picture);
    return drawError;
  });
  host.Serve(HostPictureFileGetFrame, [](i16 file, Rect* frame, void* header) -> Status {
    const PictureHandle picture = ReadPictureFile(file);
    const ScopeExit release([&] { heap.ReleaseHandle(picture); });
    if (heap.HandleSize(picture) < kHeaderSize) return kBadParameter;
    ByteReader reader{heap.Contents(picture).subspan(2)};
    *frame = ReadRect(&reader);
    if (header) std::memset(header, 0, 16);
    return kSuccess;
  });
  host.Serve(HostPictureFileCompress,
             [](i16 source, i16 destination, i16 depth, ColourTable table, u32 quality,
                i16 reserved, i16 recompress, const CodecProgressRecord* progress, FourCC codecType,
                Component codec) -> Status {
               const PictureHandle picture = ReadPictureFile(source);
               const ScopeExit release([&] { heap.ReleaseHandle(picture); });
               const Status status =
                   CompressPicture(picture, picture, depth, table, quality, reserved, recompress,
                                   progress, codecType, codec);
               return status ? status : WritePictureFile(destination, picture);
             });

  host.Serve(HostDrawProcsSetStandard, [](DrawProcs* procs) {
    *procs = {DrawBits, DrawCompressed, nullptr};
  });
  host.Serve(HostImageGetCompressedInfo,
             [](ImageSource source, ImageDescHandle* description) -> Status {
               if (!source) return kBadParameter;
               *description = source->description;
               return kSuccess;
             });
  host.Serve(HostDrawError, [] { return drawError; });
  host.Serve(HostDrawSetError, [](Status error) { drawError = error; });
}
