#include <algorithm>

#include "host/images.h"
#include "standin/images/image_descriptions.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"

void ServeImageDescriptions(RoutineTable& host) {
  host.Serve(HostImageDescFromPixmap, DescribePixMap);
  host.Serve(HostImageDescAddExtension, [](ImageDescHandle description, Handle data, FourCC type) {
    return AddExtension(description, type, heap.Contents(data));
  });
  host.Serve(HostImageDescCountExtensions,
             [](ImageDescHandle description, FourCC type, i32* count) -> Status {
               for (*count = 0; FindExtension(description, type, *count + 1);) ++*count;
               return kSuccess;
             });
  host.Serve(HostImageDescGetExtension,
             [](ImageDescHandle description, Handle* data, FourCC type, i32 index) -> Status {
               *data = nullptr;
               const auto extension = FindExtension(description, type, index);
               if (!extension) return kPropertyUnknown;
               *data = heap.NewHandle(extension->size(), false);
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
