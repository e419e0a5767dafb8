#include <algorithm>

#include "host/movies.h"
#include "standin/memory/heap.h"
#include "standin/memory/objects.h"
#include "standin/movies/user_data.h"
#include "standin/routine_table.h"

void ServeMovies(RoutineTable& host) {
  host.Serve(HostMovieResetState, [](Movie, i32) { return kSuccess; });
  host.Serve(HostUserDataFromHandle, [](Handle handle, UserData* userData) -> Status {
    *userData = nullptr;
    OwnedObject<UserDataRecord> made(NewObject<UserDataRecord>());
    if (!made) return kOutOfMemory;
    const std::span<const u8> contents = heap.Contents(handle);
    made->bytes.assign(contents.begin(), contents.end());
    *userData = made.release();
    return kSuccess;
  });
  host.Serve(HostUserDataToHandle, [](UserData userData, Handle handle) -> Status {
    if (!Alive(userData) || !handle) return kBadParameter;
    if (!heap.ResizeHandle(handle, static_cast<u32>(userData->bytes.size())))
      return heap.LastError();
    std::ranges::copy(userData->bytes, heap.Contents(handle).begin());
    return kSuccess;
  });
  host.Serve(HostUserDataDispose, [](UserData userData) { DeleteObject(userData); });
}
