/*
 * Serves the host's routines for compressing pictures and for pictures kept in open files. A
 * file's bytes are read whole into a new handle, passed to the picture code as if recorded in
 * memory, and the handle is released before the routine returns. Read errors travel as a null or
 * empty handle, which the later size checks refuse.
 */
#include <cstring>

#include "host/images.h"
#include "standin/drawing/picture_format.h"
#include "standin/drawing/ports.h"
#include "standin/images/pictures.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"
#include "standin/system/disk.h"
#include "standin/system/open_files.h"
#include "support/scope_exit.h"

namespace {

// A picture file holds a picture's bytes.
PictureHandle ReadPictureFile(i16 fileRef) {
  std::FILE* file = FindOpenFile(fileRef);
  if (!file || std::fseek(file, 0, SEEK_END) != 0) return nullptr;
  const long size = std::ftell(file);
  std::rewind(file);
  const PictureHandle picture = size < 0 ? nullptr : heap.NewHandle(size, false);
  // A short read leaves an empty handle instead of a partly filled one: its size of 0 is below
  // kPictureHeaderSize, so the users of the picture refuse it.
  if (picture && std::fread(*picture, 1, size, file) != static_cast<std::size_t>(size))
    heap.ResizeHandle(picture, 0);
  return picture;
}

Status WritePictureFile(i16 fileRef, PictureHandle picture) {
  std::FILE* file = FindOpenFile(fileRef);
  if (!file) return kBadParameter;
  // Asked before anything is written, so a refusal by the disk leaves the file as it was.
  if (const Status status = disk.AdmitWrite()) return status;
  const std::span<const u8> bytes = heap.Contents(picture);
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
  return written ? kSuccess : kBadParameter;
}

}  // namespace

void ServePictureImages(RoutineTable& host) {
  host.Serve(HostPictureCompress,
             [](PictureHandle source, PictureHandle destination, i16 depth, ColourTable table,
                u32 quality, i16, i16 recompress, const CodecProgressRecord* progress,
                FourCC codecType, Component codec) {
               return CompressPicture(source, destination, depth, table, quality, recompress != 0,
                                      progress, codecType, codec);
             });

  host.Serve(HostPictureFileDraw, [](i16 file, const Rect* rect, const CodecProgressRecord*) {
    const PictureHandle picture = ReadPictureFile(file);
    DrawPicture(picture, rect);
    heap.ReleaseHandle(picture);
    // DrawPicture clears the error when it begins, so this tells of this picture and not of
    // earlier drawing.
    return DrawError();
  });
  host.Serve(HostPictureFileGetFrame, [](i16 file, Rect* frame, void* header) -> Status {
    const PictureHandle picture = ReadPictureFile(file);
    const ScopeExit release([&] { heap.ReleaseHandle(picture); });
    // Also catches the empty handle of a failed read; FrameOfPicture needs the header to be there.
    if (heap.HandleSize(picture) < kPictureHeaderSize) return kBadParameter;
    *frame = FrameOfPicture(heap.Contents(picture));
    if (header) std::memset(header, 0, 16);
    return kSuccess;
  });
  host.Serve(HostPictureFileCompress,
             [](i16 source, i16 destination, i16 depth, ColourTable table, u32 quality, i16,
                i16 recompress, const CodecProgressRecord* progress, FourCC codecType,
                Component codec) -> Status {
               const PictureHandle picture = ReadPictureFile(source);
               const ScopeExit release([&] { heap.ReleaseHandle(picture); });
               // One handle serves as source and destination, which works because CompressPicture
               // copies the source's bytes before it resizes the destination.
               const Status status = CompressPicture(picture, picture, depth, table, quality,
                                                     recompress != 0, progress, codecType, codec);
               // The destination file is touched only once the whole picture has been compressed.
               return status ? status : WritePictureFile(destination, picture);
             });
  host.Serve(HostImageGetCompressedInfo,
             [](ImageSource source, ImageDescHandle* description) -> Status {
               if (!source) return kBadParameter;
               *description = source->description;
               // Hands out the handle held by the source, not a copy, so it stays the source's to
               // release.
               return kSuccess;
             });
}
