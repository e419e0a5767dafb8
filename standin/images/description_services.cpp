/*
 * Makes, reads and changes image descriptions for the host, mostly by passing calls on to the
 * description functions. The work done here is moving bytes between handles: a new description
 * goes into the caller's handle, and an extension is copied to a new one. Extensions of one type
 * are counted from 1.
 */
#include <algorithm>

#include "host/images.h"
#include "standin/images/image_descriptions.h"
#include "standin/images/pixel_buffers.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"

namespace {

Status DescribePixelBuffer(PixelBuffer buffer, ImageDescHandle description, Bool8* changed) {
  if (!Alive(buffer) || !description) return kBadParameter;
  PixMap* map = &buffer->pixels.Map();
  ImageDescHandle made;
  if (const Status status = DescribePixMap(&map, &made)) return status;
  // Frees the temporary description on each way out from here.
  const HeapHandle owner(made);
  // This must be compared before the copy below overwrites the old contents. A difference in
  // length counts as a change too.
  const bool same = std::ranges::equal(heap.Contents(made), heap.Contents(description));
  if (!heap.ResizeHandle(description, heap.HandleSize(made))) return heap.LastError();
  std::ranges::copy(heap.Contents(made), heap.Contents(description).begin());
  if (changed) *changed = !same;
  return kSuccess;
}

}  // namespace

void ServeImageDescriptions(RoutineTable& host) {
  host.Serve(HostImageDescFromPixmap, DescribePixMap);
  host.Serve(HostImageDescFromPixelBuffer, DescribePixelBuffer);
  host.Serve(HostImageDescAddExtension, [](ImageDescHandle description, Handle data, FourCC type) {
    return AddExtension(description, type, heap.Contents(data));
  });
  host.Serve(HostImageDescCountExtensions,
             [](ImageDescHandle description, FourCC type, i32* count) -> Status {
               // With two extensions of the type, the search finds 1 and 2 and misses 3, which
               // leaves the count at 2.
               for (*count = 0; FindExtension(description, type, *count + 1);) ++*count;
               return kSuccess;
             });
  host.Serve(HostImageDescGetExtension,
             [](ImageDescHandle description, Handle* data, FourCC type, i32 index) -> Status {
               *data = nullptr;
               const auto extension = FindExtension(description, type, index);
               if (!extension) return kPropertyUnknown;
               *data = heap.NewHandle(extension->size(), false);
               // The extension is looked up again, since making a handle may move the description
               // and leave the first span pointing at its old place.
               if (*data)
                 std::ranges::copy(*FindExtension(description, type, index),
                                   heap.Contents(*data).begin());
               return heap.LastError();
             });
  host.Serve(HostImageDescRemoveExtension, RemoveExtension);
  host.Serve(HostImageDescSetProperty, SetDescriptionProperty);
  host.Serve(HostImageDescGetProperty, GetDescriptionProperty);
  host.Serve(HostImageDescGetColourTable, GetDescriptionColours);
  host.Serve(HostImageDescSetColourTable, SetDescriptionColours);
}
