/*
 * Finds the depth, codec, grayness and colours of the deepest images in a picture by playing it
 * into a port without pixels. The port's drawing procedures are replaced by two that look at each
 * image and draw nothing; they reach the result through the refCon of those procedures. What they
 * find adds up in the caller's scan, which should therefore start out empty.
 */
#include "settings/stdc/picture_scan.h"

#include <algorithm>

#include "support/scope_exit.h"

namespace stdc {

namespace {

constexpr i16 kGrayDepths = 32;  // grays of depth n are numbered n + 32

// The drawing procedures find the scan where the port keeps them.
PictureScan& CurrentScan() { return *static_cast<PictureScan*>(HostPortGetDrawProcs()->refCon); }

void ScanBits(const PixMap* bits, const Rect*, const Rect*, i16, RegionHandle) {
  if (!bits) return;
  PictureScan& scan = CurrentScan();
  const bool isPixelMap = bits->rowBytes & PixMap::kIsPixelMap;
  if (!isPixelMap) {
    // A plain bitmap has one bit per pixel and counts only as long as nothing else was found.
    if (scan.traits.depth == 0) scan.traits.depth = 1;
    return;
  }
  const i16 depth = bits->pixelSize;
  // An image of equal depth changes nothing here, whereas ScanCompressed also takes the codec type
  // and grayness from one.
  if (depth <= scan.traits.depth) return;

  const bool first = scan.traits.depth == 0;
  scan.traits.depth = depth;
  scan.colours.Reset(nullptr);
  const ColourTable colours = depth <= 8 ? bits->colours : nullptr;
  const bool gray = colours && static_cast<ColourTableRecord*>(*colours)->seed ==
                                   static_cast<u32>(depth + kGrayDepths);
  // One image in colour is enough to rule out gray, even if a deeper gray one follows.
  scan.traits.gray = gray && (first || scan.traits.gray);
  if (colours && !gray) scan.colours.Reset(HostHandleDuplicateChecked(colours));
}

void ScanCompressed(ImageSource source) {
  ImageDescHandle handle = nullptr;
  if (HostImageGetCompressedInfo(source, &handle) != kSuccess) return;
  const ImageFormatDesc description = DescriptionOf(handle);
  const bool gray = description.depth > kGrayDepths;
  // Grays are stored as 33 to 40, so 40 becomes depth 8 and gray, while 32 itself remains a depth
  // in colour.
  const i16 depth = static_cast<i16>(gray ? description.depth - kGrayDepths : description.depth);

  PictureScan& scan = CurrentScan();
  if (depth >= scan.traits.depth) {
    const bool first = scan.traits.depth == 0;
    if (depth > scan.traits.depth) scan.colours.Reset(nullptr);
    scan.traits = {description.codecType, depth, gray && (first || scan.traits.gray)};
    // An id of 0 says that the description carries a table of its own.
    if (description.colourTableId == 0) HostImageDescGetColourTable(handle, scan.colours.Out());
  }
  HostDrawSetError(-1);  // so that the image is not decompressed
}

// Compares the entries alone, since tables with the same colours can differ in their seeds. The
// minimum keeps the start within the bytes of an empty or short handle.
bool HasColoursOf(ColourTable table, i16 standardDepth) {
  const OwnedHandle standard(HostColourTableGetStandard(standardDepth));
  const auto entries = [](ColourTable of) {
    const std::span<u8> bytes = HandleBytes(of);
    return bytes.subspan(std::min(bytes.size(), offsetof(ColourTableRecord, entries)));
  };
  return std::ranges::equal(entries(table), entries(standard.Get()));
}

}  // namespace

Status ScanPicture(const Source& picture, PictureScan* scan) {
  Rect frame{};
  if (const Status status = GetFrame(picture, &frame)) return status;

  DrawState state;
  HostDrawStateSave(&state);
  HostPortSetPixelless();
  DrawProcs procs;
  HostDrawProcsSetStandard(&procs);
  procs.bits = ScanBits;
  procs.compressed = ScanCompressed;
  procs.refCon = scan;
  HostPortSetDrawProcs(&procs);
  if (picture.kind == Source::kPicture)
    HostPictureDraw(picture.picture, &frame);
  else
    HostPictureFileDraw(picture.file, &frame, nullptr);
  // Clears the error that ScanCompressed leaves behind on purpose.
  HostDrawSetError(kSuccess);
  // The procedures are a local variable, so the port must let go of them before the function
  // returns.
  HostPortSetDrawProcs(nullptr);
  HostDrawStateRestore(&state);

  // Only a table of the full record size is compared with the standard ones for 8 bits. One that
  // matches is dropped, and a match with the grays marks the picture as gray.
  if (HandleBytes(scan->colours.Get()).size() == sizeof(ColourTableRecord)) {
    if (HasColoursOf(scan->colours.Get(), 8)) {
      scan->colours.Reset(nullptr);
    } else if (HasColoursOf(scan->colours.Get(), 8 + kGrayDepths)) {
      scan->colours.Reset(nullptr);
      scan->traits.gray = true;
    }
  }
  return kSuccess;
}

}  // namespace stdc
