#include "standin/images/pictures.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <vector>

#include "host/drawing.h"
#include "host/images.h"
#include "host/owned_handle.h"
#include "standin/areas.h"
#include "standin/drawing/colour_tables.h"
#include "standin/drawing/pixel_maps.h"
#include "standin/drawing/pixel_rows.h"
#include "standin/drawing/ports.h"
#include "standin/images/decompress_image.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/heap.h"
#include "standin/system/disk.h"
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
  const FourCC format = FormatOf(source);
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

// Stored pixels, ready to be drawn.
struct StoredPixels {
  PixelStore store;
  OwnedHandle colours;
  Rect source, destination;
  i16 mode;
};

Status ReadPixels(std::span<const u8> data, std::optional<StoredPixels>* stored) {
  ByteReader reader(data);
  const Rect source = ReadRect(&reader), destination = ReadRect(&reader);
  const i16 mode = reader.Big<i16>();
  const FourCC format = reader.Big<FourCC>();
  const Rect bounds = ReadRect(&reader);
  Palette palette(std::min<u16>(reader.Big<u16>(), 256));
  for (Argb& colour : palette)
    colour = {reader.Big<u8>(), reader.Big<u8>(), reader.Big<u8>(), reader.Big<u8>()};
  if (!reader.Ok() || !IsPartOf(source, bounds) || BitsPerPixel(format) == 0) return kDamagedData;
  const u32 length = RowLength(format, WidthOf(bounds));
  if (reader.Remaining() / length < static_cast<std::size_t>(HeightOf(bounds))) return kDamagedData;

  OwnedHandle colours;
  if (!palette.empty() && !(colours = OwnedHandle(NewColourTable(palette, 0)))) return kOutOfMemory;
  stored->emplace(PixelStore(format, WidthOf(bounds), HeightOf(bounds)), std::move(colours), source,
                  destination, mode);
  PixMap& map = (*stored)->store.Map();
  map.bounds = bounds;
  map.colours = (*stored)->colours.Get();
  for (i32 y = bounds.top; y < bounds.bottom; ++y)
    std::ranges::copy(reader.Take(length), PixelAt(map, bounds.left, y));
  return kSuccess;
}

// A stored image, with its description in a handle of its own.
struct StoredImage {
  OwnedHandle description;
  ImageSourceRecord image;
};

Status ReadImage(std::span<const u8> data, std::optional<StoredImage>* stored) {
  ByteReader reader(data);
  const Rect source = ReadRect(&reader), destination = ReadRect(&reader);
  const i16 mode = reader.Big<i16>();
  const std::span<const u8> description = reader.Take(reader.Big<u32>());
  if (!reader.Ok() || description.size() < sizeof(ImageFormatDesc)) return kDamagedData;
  OwnedHandle copy(heap.NewHandle(description.size(), false));
  if (!copy) return kOutOfMemory;
  std::ranges::copy(description, heap.Contents(copy.Get()).begin());
  const ImageFormatDesc& desc = DescriptionOf(copy.Get());
  if (!IsPartOf(source, RectOfSize(desc.width, desc.height))) return kDamagedData;
  const ImageDescHandle handle = copy.Get();
  stored->emplace(std::move(copy), ImageSourceRecord{handle, data.last(reader.Remaining()), source,
                                                     destination, mode});
  return kSuccess;
}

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
  if (const Status status = CopyPixels(*bits, *source, port.pixels, *destination, &port.clip))
    drawError = status;
}

void DrawCompressed(ImageSource image) {
  if (RecordCompressedImage(image->data, image->description, &image->source, &image->destination,
                            image->mode))
    return;
  const PortState& port = PortOf(CurrentPort());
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
    const DrawProcs* procs = PortOf(CurrentPort()).procs;
    Status status = kSuccess;
    if (atom->type == 'eras') {
      ByteReader reader(atom->data);
      const Rect erased = MapRect(ReadRect(&reader), frame, destination);
      if (reader.Ok()) HostRectErase(&erased);
    } else if (atom->type == 'bits') {
      std::optional<StoredPixels> stored;
      status = ReadPixels(atom->data, &stored);
      if (stored) {
        const Rect mapped = MapRect(stored->destination, frame, destination);
        (procs ? procs->bits : DrawBits)(&stored->store.Map(), &stored->source, &mapped,
                                         stored->mode, nullptr);
      }
    } else if (atom->type == 'comp') {
      std::optional<StoredImage> stored;
      status = ReadImage(atom->data, &stored);
      if (stored) {
        stored->image.destination = MapRect(stored->image.destination, frame, destination);
        (procs ? procs->compressed : DrawCompressed)(&stored->image);
      }
    }
    if (status) drawError = status;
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
    const ImageFormatDesc& made = DescriptionOf(description);
    StoreCompressed(atoms, std::span(data).first(made.dataSize), heap.Contents(description),
                    RectOfSize(made.width, made.height), to, mode);
    return kSuccess;
  };

  AtomBuilder atoms;
  AtomWalker walker{std::span(bytes).subspan(kHeaderSize)};
  while (const auto atom = walker.Next()) {
    Status status = kSuccess;
    if (atom->type == 'bits') {
      std::optional<StoredPixels> stored;
      if ((status = ReadPixels(atom->data, &stored))) return status;
      status =
          compress(stored->store.Map(), stored->source, stored->destination, stored->mode, &atoms);
    } else if (atom->type == 'comp' && recompress) {
      std::optional<StoredImage> stored;
      if ((status = ReadImage(atom->data, &stored))) return status;
      const ImageSourceRecord& image = stored->image;
      PixelStore pixels(32, WidthOf(image.source), HeightOf(image.source));
      status = DecompressImage(image.data, image.description, pixels.Map(), &image.source,
                               pixels.Map().bounds, 0, nullptr);
      if (status == kSuccess)
        status = compress(pixels.Map(), pixels.Map().bounds, image.destination, image.mode, &atoms);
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
  if (!file) return kBadParameter;
  if (const Status status = disk.AdmitWrite()) return status;
  const std::span<const u8> bytes = heap.Contents(picture);
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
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
                           const Rect* source, const Rect* destinationRect, i16 mode) {
  if (!recording) return false;
  const ImageFormatDesc& desc = DescriptionOf(description);
  const Rect all = RectOfSize(desc.width, desc.height);
  StoreCompressed(&recording->atoms, data, heap.Contents(description), source ? *source : all,
                  destinationRect ? *destinationRect : all, mode);
  return true;
}

void ServePictures(RoutineTable& host) {
  host.Serve(HostPixelsCopy,
             [](PixMapHandle source, PixMapHandle destination, const Rect* sourceRect,
                const Rect* destinationRect, i16 mode, RegionHandle) {
               drawError = kBadParameter;
               if (!source || !destination) return;
               drawError = kSuccess;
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
    drawError = heap.LastError();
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
