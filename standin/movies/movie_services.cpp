#include <algorithm>
#include <list>
#include <vector>

#include "host/movies.h"
#include "standin/areas.h"
#include "standin/memory/heap.h"

// Movies are not there yet; this is what works without one.

struct UserDataRecord {
  std::vector<u8> flat;
};

namespace {
std::list<UserDataRecord> userDataLists;  // no routine releases one
}

void ServeMovies(RoutineTable& host) {
  host.Serve(HostMovieResetState, [](Movie, i32) { return kSuccess; });
  host.Serve(HostUserDataFromHandle, [](Handle handle, UserData* userData) -> Status {
    const std::span<const u8> flat = heap.Contents(handle);
    *userData = &userDataLists.emplace_back(UserDataRecord{{flat.begin(), flat.end()}});
    return kSuccess;
  });
  host.Serve(HostUserDataToHandle, [](UserData userData, Handle handle) -> Status {
    if (!userData) return kBadParameter;
    if (!heap.ResizeHandle(handle, static_cast<u32>(userData->flat.size())))
      return heap.LastError();
    std::ranges::copy(userData->flat, heap.Contents(handle).begin());
    return kSuccess;
  });
}
