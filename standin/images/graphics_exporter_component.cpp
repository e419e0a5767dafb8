/*
 * Decodes a frame, given as bytes and an image description, into a 24-bit buffer, encodes that as
 * PNG or JPEG and writes the result to the storage that a data reference names. Both formats share
 * the same handlers; a table row, looked up by the component's subtype on opening, supplies the
 * encoder, the extension and the codec type. The instance record carries input, output and quality
 * from call to call, so input and output must both be set, in either order, before the export.
 */
#include "host/atom_containers.h"
#include "host/controls.h"
#include "host/owned_handle.h"
#include "host/resources.h"
#include "host/windows.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/data/data_reference.h"
#include "standin/drawing/pixel_copying.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/png_file.h"
#include "standin/images/single_images.h"
#include "support/byte_order.h"
#include "support/scope_exit.h"

// The graphics exporters: each writes any frame that the host can draw as a still-image file.

namespace {

// A file is made in room that serves the next one too.
Status MakePng(PixMap& pixels, u32, std::vector<u8>& room, u32* size) {
  // The assignment makes the room exactly as long as the file, so its size is the file's.
  room = PngFile(pixels);
  *size = static_cast<u32>(room.size());
  return kSuccess;
}

// A frame of the 'jpeg' compressor is a JPEG file as it is.
Status MakeJpeg(PixMap& pixels, u32 quality, std::vector<u8>& room, u32* size) {
  // The compressor takes a handle, a pointer to a pointer; the address of this local serves as one
  // for the two calls.
  PixMap* map = &pixels;
  u32 mostBytes = 0;
  if (const Status status = MaxCompressedSize(&map, nullptr, 24, quality, 'jpeg', 0, &mostBytes))
    return status;
  // The room only grows. After a picture that needed 9000 bytes, one that needs 5000 leaves it at
  // 9000, which is why the file's length is reported separately.
  if (room.size() < mostBytes) room.resize(mostBytes);
  // CompressImage fills this in, and its dataSize is where the real length of the file comes from.
  const HeapHandle description = NewHeapHandle({});
  if (!description) return kOutOfMemory;
  if (const Status status = CompressImage(&map, nullptr, 24, quality, 'jpeg', 0, nullptr, 0, 0,
                                          nullptr, nullptr, description.get(), room.data()))
    return status;
  *size = static_cast<u32>(DescriptionOf(description.get()).dataSize);
  return kSuccess;
}

// The file type is also the component's subtype and the type given to the created file. What make
// leaves in the room counts only up to the size that it reports.
struct Format {
  FourCC fileType, codecType, extension;
  const char* name;
  bool hasQuality;
  Status (*make)(PixMap& pixels, u32 quality, std::vector<u8>& room, u32* size);
};
constexpr Format kFormats[] = {
    {'PNGf', 'png ', 'png ', "PNG", false, MakePng},
    {'JPEG', 'jpeg', 'jpg ', "JPEG", true, MakeJpeg},
};

// Its settings are 'vide' with an 'sptl' as the compression settings store it, of which it takes
// the quality.
constexpr std::size_t kSptlSize = 14, kDepthInSptl = 8, kQualityInSptl = 10;
// The scale ends at 1024, as the dialog's slider does, so values pass between the two unconverted.
constexpr u32 kHighQuality = 768, kBestQuality = 1024;

struct GraphicsExporter {
  Instance self;
  const Format* format;
  u32 quality = kHighQuality;
  // A view of the caller's bytes, which must stay valid until the last export of them; the
  // description below is a copy of its own.
  std::span<const u8> frame;
  HeapHandle description;
  DataReference output;
  std::vector<u8> room;
};

ComponentResult Open(void*, Instance self) {
  GraphicsExporter* exporter = NewInstanceRecord<GraphicsExporter>(self);
  if (!exporter) return kOutOfMemory;
  // The search finds its row because the components are registered from this same table.
  exporter->format =
      std::ranges::find(kFormats, registry.ComponentOf(self)->spec.subtype, &Format::fileType);
  return kSuccess;
}
ComponentResult Close(GraphicsExporter* exporter, Instance) { return FreeInstanceRecord(exporter); }

// Leaves no part of a file.
Status WriteFile(const DataReference& output, FourCC type, std::span<const u8> file) {
  if (const Status status = CreateStorage(output, {type, 0})) return status;
  const Status status = PlaceOf(output, PlaceAccess::kWrite)->WriteWhole(file);
  // The caller gets the status of the failed write, whatever comes of the deletion.
  if (status != kSuccess) DeleteStorage(output);
  return status;
}

// The storage is touched last: when decoding or encoding fails, an existing file at the output
// stays as it was.
ComponentResult DoExport(GraphicsExporter* exporter, u32* bytesWritten) {
  if (!exporter->description || exporter->output.type == 0) return kBadParameter;
  const Rect bounds = BoundsOf(exporter->description.get());
  if (IsEmpty(bounds)) return kBadParameter;
  PixelStore pixels(24, WidthOf(bounds), HeightOf(bounds));
  if (const Status status = DecompressImage(exporter->frame, exporter->description.get(),
                                            pixels.Map(), nullptr, bounds, kCopyMode, nullptr))
    return status;
  u32 size = 0;
  if (const Status status =
          exporter->format->make(pixels.Map(), exporter->quality, exporter->room, &size))
    return status;
  // Set before the write, so it holds the encoded size even if writing then fails.
  if (bytesWritten) *bytesWritten = size;
  return WriteFile(exporter->output, exporter->format->fileType,
                   std::span(exporter->room).first(size));
}

ComponentResult GetExtension(GraphicsExporter* exporter, FourCC* extension) {
  if (!extension) return kBadParameter;
  *extension = exporter->format->extension;
  return kSuccess;
}

// These must match the numbers in the resource text below.
constexpr i16 kQualityDialog = 128, kQualitySlider = 4;
constexpr char kResources[] = R"(
dialog 128 300 112 "JPEG Options"
  1 button 210 78  76 22 "OK"
  2 button 126 78  76 22 "Cancel"
  3 text    14 16  60 22 "Quality:"
  4 slider  78 16 208 22 0 1024
  5 text    82 40  50 22 "Least"
  6 text   254 40  32 22 "Best"
)";

ComponentResult RequestSettings(GraphicsExporter* exporter, DialogFilterProc filter, void*) {
  // The dialog is looked up in the component's own resources, so their file is opened for just
  // that and the former one made current again, before the check for a missing dialog can return.
  const ResFile before = HostCurrentResourceFile(),
                own = HostComponentResourceFileOpen(exporter->self);
  const Dialog dialog =
      HostDialogCreateFromResource(kQualityDialog, nullptr, kInFront, kOptionsDialog);
  HostComponentResourceFileClose(own);
  HostUseResourceFile(before);
  if (!dialog) return kResourceMissing;
  const ScopeExit close([dialog] { HostDialogDispose(dialog); });

  void* handle = nullptr;
  HostDialogGetItem(dialog, kQualitySlider, nullptr, &handle, nullptr);
  const Control slider = static_cast<Control>(handle);
  // The cast loses nothing, as SetSettings keeps the quality at 1024 or less.
  HostControlSetValue(slider, static_cast<i16>(exporter->quality));
  HostWindowShow(dialog);
  i16 item = 0;
  while (item != kOkItem && item != kCancelItem) HostDialogRunModal(filter, &item);
  // Cancelling leaves the former quality; the dialog is disposed of on either way out.
  if (item == kCancelItem) return kCancelled;
  exporter->quality = static_cast<u32>(HostControlGetValue(slider));
  return kSuccess;
}

ComponentResult SetSettings(GraphicsExporter* exporter, AtomContainer settings) {
  if (!settings) return kBadParameter;
  const Atom video = HostAtomNthChildOfType(settings, 0, 'vide', 1);
  // Parent 0 is the root, so without this test an 'sptl' lying directly in the root would be taken
  // when there is no 'vide'. Settings that lack either atom are accepted and change nothing.
  const Atom spatial = video ? HostAtomNthChildOfType(settings, video, 'sptl', 1) : 0;
  if (!spatial) return kSuccess;
  u8 sptl[kSptlSize];
  if (const Status status = HostAtomReadDataInto(settings, spatial, 0, sizeof sptl, sptl))
    return status;
  // Bytes 10 to 13, big-endian: 00 00 04 00 is 1024, and anything larger is lowered to that.
  exporter->quality = std::min(LoadBig<u32>(&sptl[kQualityInSptl]), kBestQuality);
  return kSuccess;
}

ComponentResult GetSettings(GraphicsExporter* exporter, AtomContainer* settings) {
  if (!settings) return kBadParameter;
  *settings = nullptr;
  u8 sptl[kSptlSize] = {};
  StoreBig(sptl, exporter->format->codecType);
  StoreBig<i16>(&sptl[kDepthInSptl], 24);
  StoreBig(&sptl[kQualityInSptl], exporter->quality);

  // Owns the container until it is complete; on a failure it is released and the caller's pointer
  // stays null.
  OwnedHandle made;
  Atom video = 0;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  if (const Status status = HostAtomAddChild(made.Get(), 0, 'vide', 1, 0, 0, nullptr, &video))
    return status;
  if (const Status status = HostAtomAddChild(made.Get(), video, 'sptl', 1, 0, sizeof sptl, sptl))
    return status;
  *settings = made.Take();
  return kSuccess;
}

ComponentResult SetInput(GraphicsExporter* exporter, const void* data, u32 size,
                         ImageDescHandle description) {
  if (!data || !IsDescription(description)) return kBadParameter;
  exporter->frame = {static_cast<const u8*>(data), size};
  // If the copy fails the description is null, and DoExport refuses to run.
  exporter->description.reset(DuplicateHandle(description));
  return exporter->description ? kSuccess : kOutOfMemory;
}

ComponentResult SetOutput(GraphicsExporter* exporter, Handle dataRef, FourCC type) {
  // Read into a local first, so that a bad reference leaves the former output in place.
  DataReference output;
  if (const Status status = ReadDataReference(dataRef, type, output)) return status;
  exporter->output = output;
  return kSuccess;
}

template <class... Own>
using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>,
                                On<1, DoExport>, On<8, GetExtension>, On<12, SetSettings>,
                                On<13, GetSettings>, On<43, SetInput>, On<62, SetOutput>, Own...>;

}  // namespace

// Only a format with a quality gets the selector for the settings dialog.
void RegisterGraphicsExporters() {
  std::vector<std::string> problems;
  const auto resources = std::make_shared<const ResourceSet>(
      ReadResourceText(kResources, "the graphics exporters", &problems));
  for (const Format& format : kFormats)
    registry.Register(
        {'grex', format.fileType, 'brnl', 0, 0}, format.name, "",
        format.hasQuality ? Dispatch<Selectors<On<11, RequestSettings>>> : Dispatch<Selectors<>>,
        resources);
}
