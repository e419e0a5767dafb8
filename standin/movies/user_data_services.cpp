/*
 * Puts the host's user data routines on top of UserDataRecord. Clients hold user data by pointer,
 * either their own, made from a handle and disposed of by them, or a movie's, which stays in the
 * movie's keeping. Data passes through handles, except for the routine that adds an item from
 * plain memory.
 */
#include "host/movies.h"
#include "standin/movie_routines.h"
#include "standin/test_orders.h"

namespace {

// The result is null until the record is complete, so a failure leaves no pointer behind; release
// then hands the record to the client.
Status FromHandle(Handle handle, UserData* userData) {
  *userData = nullptr;
  OwnedObject<UserDataRecord> made(NewObject<UserDataRecord>());
  if (!made) return Leave(kOutOfMemory);
  made->bytes = CopyOfContents(handle);
  *userData = made.release();
  return Leave(kSuccess);
}

Status GetItem(UserDataRecord& userData, Handle data, FourCC type, i32 index) {
  const auto item = userData.Item(type, index);
  return item ? SetContents(data, *item) : kBadParameter;
}

}  // namespace

void ServeUserData(RoutineTable& host) {
  MovieRoutines lists(host);
  lists.Answer(HostMovieGetUserData, [](MovieRecord& movie) { return movie.userData.get(); });
  host.Serve(HostUserDataFromHandle, FromHandle);
  lists.Perform(HostUserDataToHandle, [](UserDataRecord& userData, Handle handle) {
    return SetContents(handle, userData.bytes);
  });
  host.Serve(HostUserDataDispose, [](UserData userData) { DeleteObject(userData); });

  lists.Answer(HostUserDataCountItems, [](UserDataRecord& userData, FourCC type) {
    // The answer has 16 bits: 40000 items are told as 32767.
    return Saturate<i16>(userData.Count(type));
  });
  lists.Perform(HostUserDataGetItem, GetItem);
  lists.Perform(HostUserDataSetTextItem,
                [](UserDataRecord& userData, Handle text, FourCC type, i32 index, i16 region) {
                  return userData.SetText(type, index, region, heap.Contents(text));
                });
  lists.Perform(StandInAddUserDataItem, [](UserDataRecord& userData, FourCC type, u32 size,
                                           const void* bytes) {
    // The index behind the last item makes SetItem add and never replace.
    return userData.SetItem(type, userData.Count(type) + 1, {static_cast<const u8*>(bytes), size});
  });
}
