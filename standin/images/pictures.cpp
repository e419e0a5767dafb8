/*
 * Draws recorded pictures and compresses the images in them. A picture is a header with its frame,
 * followed by atoms: DrawPictureBytes walks these, maps their rectangles from the frame to the
 * destination and passes images to the port's drawing procedures or to DrawBits and
 * DrawCompressedImage. CompressPicture walks the same atoms but writes a new picture. Both parse
 * images through ReadPixels and ReadImage, which check the stored data before it is used. Drawing
 * reports failures through the shared drawing error, compressing through its returned status.
 */
#include "standin/images/pictures.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "standin/drawing/colour_tables.h"
#include "standin/drawing/offscreens.h"
#include "standin/drawing/picture_format.h"
#include "standin/drawing/picture_recording.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/drawing/shapes.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/single_images.h"
#include "standin/memory/handles.h"
#include "support/atoms.h"
#include "support/scope_exit.h"

namespace {

// Stored pixels, ready to be drawn.
struct StoredPixels {
  PixelStore store;
  // Owns the colour table that the store's map points to, so it must live as long as the map is
  // used; empty for pixels without a palette.
  HeapHandle colours;
  Rect source, destination;
  i16 mode;
};

// Fills 'stored' only after the data has passed its checks, so callers may test either the status
// or whether there is a value.
Status ReadPixels(std::span<const u8> data, std::optional<StoredPixels>* stored) {
  ByteReader reader(data);
  const Rect source = ReadRect(&reader), destination = ReadRect(&reader);
  const i16 mode = reader.Big<i16>();
  const FourCC format = reader.Big<FourCC>();
  const Rect bounds = ReadRect(&reader);
  // The limit keeps a damaged count from asking for more than 256 colours.
  Palette palette(std::min<u16>(reader.Big<u16>(), 256));
  // The reads must stay within braces, which evaluate from left to right; the arguments of a call
  // in parentheses could be read in another order.
  for (Argb& colour : palette)
    colour = {reader.Big<u8>(), reader.Big<u8>(), reader.Big<u8>(), reader.Big<u8>()};
  if (!reader.Ok() || !IsPartOf(source, bounds) || BitsPerPixel(format) == 0) return kDamagedData;
  const u32 length = RowLength(format, WidthOf(bounds));
  // Divides instead of multiplying, so that a huge height cannot overflow. With rows of 192 bytes
  // and 1000 bytes left, 1000 / 192 = 5 rows are there, and a height of 6 is damaged data.
  if (reader.Remaining() / length < static_cast<std::size_t>(HeightOf(bounds))) return kDamagedData;

  HeapHandle colours;
  if (!palette.empty() && !(colours = HeapHandle(NewColourTable(palette, 0)))) return kOutOfMemory;
  stored->emplace(PixelStore(format, WidthOf(bounds), HeightOf(bounds)), std::move(colours), source,
                  destination, mode);
  PixMap& map = (*stored)->store.Map();
  // The stored bounds need not begin at 0, and the source rectangle is given in their coordinates.
  map.bounds = bounds;
  map.colours = (*stored)->colours.get();
  // Stored rows follow each other without gaps, while those of the map may lie further apart,
  // hence a copy by rows.
  for (i32 y = bounds.top; y < bounds.bottom; ++y)
    std::ranges::copy(reader.Take(length), PixelAt(map, bounds.left, y));
  return kSuccess;
}

// A stored image, with its description in a handle of its own.
struct StoredImage {
  HeapHandle description;
  ImageSourceRecord image;
};

// The image's data stays a view into 'data', so those bytes must outlive 'stored'; the description
// is copied because codecs take it as a handle.
Status ReadImage(std::span<const u8> data, std::optional<StoredImage>* stored) {
  ByteReader reader(data);
  const Rect source = ReadRect(&reader), destination = ReadRect(&reader);
  const i16 mode = reader.Big<i16>();
  const std::span<const u8> description = reader.Take(reader.Big<u32>());
  // DescriptionOf reads the fixed fields, so they must be there in full; a longer description is
  // kept whole.
  if (!reader.Ok() || description.size() < sizeof(ImageFormatDesc)) return kDamagedData;
  HeapHandle copy = NewHeapHandle(description);
  if (!copy) return kOutOfMemory;
  const ImageFormatDesc& desc = DescriptionOf(copy.get());
  if (!IsPartOf(source, RectOfSize(desc.width, desc.height))) return kDamagedData;
  // Taken before the move below, which leaves 'copy' empty.
  const ImageDescHandle handle = copy.get();
  stored->emplace(std::move(copy), ImageSourceRecord{handle, data.last(reader.Remaining()), source,
                                                     destination, mode});
  return kSuccess;
}

}  // namespace

void DrawBits(const PixMap* bits, const Rect* source, const Rect* destination, i16 mode,
              RegionHandle) {
  // While a picture is being recorded the pixels go into it and nothing is drawn.
  if (RecordPixels(*bits, *source, *destination, mode)) return;
  const PortState& port = PortOf(CurrentPort());
  if (const Status status = CopyPixels(*bits, *source, port.pixels, *destination, &port.clip, mode))
    SetDrawError(status);
}

void DrawCompressedImage(ImageSource image) {
  if (RecordCompressedImage(image->data, image->description, image->source, image->destination,
                            image->mode))
    return;
  const PortState& port = PortOf(CurrentPort());
  if (const Status status =
          DecompressImage(image->data, image->description, port.pixels, &image->source,
                          image->destination, image->mode, &port.clip))
    SetDrawError(status);
}

void DrawPicture(PictureHandle picture, const Rect* rect) {
  const std::span<const u8> contents = heap.Contents(picture);
  DrawPictureBytes(std::vector(contents.begin(), contents.end()), rect);  // the handle may move
}

void DrawPictureBytes(std::span<const u8> bytes, const Rect* rect) {
  // Cleared once here, so that what stands at the end comes from this picture.
  SetDrawError(kSuccess);
  if (bytes.size() < kPictureHeaderSize) {
    SetDrawError(kBadParameter);
    return;
  }
  const Rect frame = FrameOfPicture(bytes);
  // Without a rectangle the picture is drawn at its own place and size. Otherwise a frame 100 wide
  // drawn into one 50 wide halves the distances within it.
  const Rect destination = rect ? *rect : frame;
  AtomWalker walker(bytes.subspan(kPictureHeaderSize));
  while (const auto atom = walker.Next()) {
    // Looked up again for each atom, since a drawing procedure may have changed the port.
    const DrawProcs* procs = PortOf(CurrentPort()).procs;
    Status status = kSuccess;
    if (atom->type == 'eras' || atom->type == 'fram') {
      ByteReader reader(atom->data);
      const Rect mapped = MapRect(ReadRect(&reader), frame, destination);
      if (reader.Ok()) (atom->type == 'eras' ? EraseRect : FrameRect)(mapped);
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
        // Changed within the record, because the procedure gets the whole record and no separate
        // rectangle.
        stored->image.destination = MapRect(stored->image.destination, frame, destination);
        (procs ? procs->compressed : DrawCompressedImage)(&stored->image);
      }
    }
    // Success is not stored, as it would wipe out the error of an earlier atom; drawing goes on
    // after a failed one.
    if (status) SetDrawError(status);
  }
  if (walker.Damaged()) SetDrawError(kDamagedData);
}

Status DrawPictureFrame(ImageDescHandle, std::span<const u8> frame, const PixMap& pixels) {
  // A frame may hold compressed images, but none that is such a frame again: that has no end.
  static bool drawing = false;
  // Refused before anything is changed, so the outer call keeps its port and its flag.
  if (drawing) return kDamagedData;
  OffscreenPort port(pixels.bounds);
  port.state.pixels = pixels;
  // With a picture being recorded, DrawBits and DrawCompressedImage would add to it instead of
  // drawing into 'pixels'.
  const RecordingPause pause;
  // Keeps the port and error from before this frame, so it must come before SetCurrentPort. It is
  // destroyed before 'port', so the current port never refers to one that is gone.
  const ScopeExit restore([outer = CurrentPort(), error = DrawError()] {
    SetCurrentPort(outer);
    SetDrawError(error);
    drawing = false;
  });
  drawing = true;
  SetCurrentPort(&port);
  EraseRect(pixels.bounds);
  DrawPictureBytes(frame, &pixels.bounds);
  // The result is read before 'restore' puts the outer error back, so the caller gets the frame's
  // own status.
  return DrawError();
}

Status CompressPicture(PictureHandle source, PictureHandle destination, i16 depth,
                       ColourTable table, u32 quality, bool recompress,
                       const CodecProgressRecord* progress, FourCC codecType, Component codec) {
  const std::span<const u8> contents = heap.Contents(source);
  // A copy, because 'destination' may be the same handle as 'source', and the allocations below
  // may move the heap's blocks.
  const std::vector<u8> bytes(contents.begin(), contents.end());
  if (bytes.size() < kPictureHeaderSize) return kBadParameter;
  const Rect frame = FrameOfPicture(bytes);

  // Compresses one part of a map and adds it to the atoms. The map is taken by value, since the
  // codec calls want a pointer to a pointer to it.
  const auto compress = [&](PixMap map, const Rect& sourceRect, const Rect& to, i16 mode,
                            AtomBuilder* atoms) -> Status {
    PixMap* pixels = &map;
    u32 size = 0;
    if (const Status status =
            MaxCompressedSize(&pixels, &sourceRect, depth, quality, codecType, codec, &size))
      return status;
    std::vector<u8> data(size);
    const HeapHandle owner(heap.NewHandle(0, false));
    const ImageDescHandle description = owner.get();
    if (!description) return kOutOfMemory;
    if (const Status status =
            CompressImage(&pixels, &sourceRect, depth, quality, codecType, codec, table, 0, 0,
                          nullptr, progress, description, data.data()))
      return status;
    const ImageFormatDesc& made = DescriptionOf(description);
    // The new image holds just the source rectangle, so its own source begins at 0: columns 10 to
    // 42 of the old pixels become 0 to 32 of the new image.
    StoreCompressed(atoms, std::span(data).first(made.dataSize), heap.Contents(description),
                    RectOfSize(made.width, made.height), to, mode);
    return kSuccess;
  };

  AtomBuilder atoms;
  AtomWalker walker{std::span(bytes).subspan(kPictureHeaderSize)};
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
      // As large as the part that is shown; the rest of the old image is dropped when it is
      // compressed again.
      PixelStore pixels(32, WidthOf(image.source), HeightOf(image.source));
      status = DecompressImage(image.data, image.description, pixels.Map(), &image.source,
                               pixels.Map().bounds, 0, nullptr);
      if (status == kSuccess)
        status = compress(pixels.Map(), pixels.Map().bounds, image.destination, image.mode, &atoms);
    } else {
      // Takes over other atoms unchanged, among them compressed images when 'recompress' is false.
      atoms.Add(atom->type, atom->data);
    }
    if (status) return status;
  }
  const std::vector<u8> compressed = PictureBytes(frame, atoms.Bytes());
  // The destination is first touched here, so a failure above leaves it as it was.
  if (!heap.ResizeHandle(destination, static_cast<u32>(compressed.size()))) return heap.LastError();
  // The contents are looked up after resizing, which may have moved them.
  std::ranges::copy(compressed, heap.Contents(destination).begin());
  return kSuccess;
}
