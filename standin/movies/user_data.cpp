#include <algorithm>
#include <vector>

#include "host/movies.h"
#include "standin/areas.h"
#include "standin/memory/heap.h"

// User data in its flat form. Only whole sets are read and written here.
struct UserDataRecord {
  std::vector<u8> bytes;
};

void ServeMovies(RoutineTable& host) {
  host.Serve(HostMovieResetState, [](Movie, i32) { return kSuccess; });
  host.Serve(HostUserDataFromHandle, [](Handle handle, UserData* userData) -> Status {
    const std::span<const u8> contents = heap.Contents(handle);
    *userData = new UserDataRecord{{contents.begin(), contents.end()}};
    return kSuccess;
  });
  host.Serve(HostUserDataToHandle, [](UserData userData, Handle handle) -> Status {
    if (!userData || !handle) return kBadParameter;
    if (!heap.ResizeHandle(handle, static_cast<u32>(userData->bytes.size())))
      return heap.LastError();
    std::ranges::copy(userData->bytes, heap.Contents(handle).begin());
    return kSuccess;
  });
  host.Serve(HostUserDataDispose, [](UserData userData) { delete userData; });
}
