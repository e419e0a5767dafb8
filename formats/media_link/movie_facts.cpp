/*
 * Gathers from a movie what its link needs. PlaybackOf reads the volume and the user data, where a
 * missing item leaves the default and only a lack of memory is an error, thrown as an exception.
 * TakeLocation asks a data handler for the movie's reference as a URL and for the MIME type, and
 * reports failures as a status.
 */
#include "formats/media_link/movie_facts.h"

#include <algorithm>

#include "export/data_file.h"
#include "host/arithmetic.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "support/byte_reader.h"

namespace media_link {
namespace {

// Up to a zero, if there is one.
std::string TextIn(Handle handle) {
  const std::span<const u8> bytes = HandleBytes(handle);
  return {bytes.begin(), std::ranges::find(bytes, 0)};
}

// Loads each item into the same handle, so a value must be copied out before the next call. Text
// and Number do so. Indices count from 1.
class UserItems {
 public:
  explicit UserItems(Movie movie) : items_(HostMovieGetUserData(movie)) {}

  i32 Count(FourCC type) const { return HostUserDataCountItems(items_, type); }

  std::string Text(FourCC type, i32 index = 1) const {
    return Load(type, index) ? TextIn(item_.Get()) : "";
  }

  // Items are big-endian; one that is too short counts as 0.
  template <std::integral Value>
  std::optional<Value> Number(FourCC type) const {
    if (!Load(type, 1)) return std::nullopt;
    return ByteReader(HandleBytes(item_.Get())).Big<Value>();
  }

  bool Flag(FourCC type) const { return Number<u8>(type).value_or(0) != 0; }

 private:
  bool Load(FourCC type, i32 index) const {
    const Status status = HostUserDataGetItem(items_, item_.Get(), type, index);
    // Other failures count as a missing item.
    if (status == kOutOfMemory) throw std::bad_alloc();
    return status == kSuccess;
  }

  const UserData items_;
  const OwnedHandle item_ = NewHandle({});
};

void TakeValue(const std::string& item, std::string_view key, std::string& value) {
  if (item.starts_with(key)) value = item.substr(key.size());
}

}  // namespace

LinkSettings PlaybackOf(Movie movie) {
  const UserItems items(movie);
  LinkSettings settings;
  settings.autoplay = items.Flag('play');
  settings.kioskMode = items.Flag('nsav');
  settings.playEveryFrame = items.Flag('AllF');
  settings.quitWhenDone = items.Flag('aqui');
  // A missing item compares unequal to none, so the controller stays on.
  settings.controller = items.Number<FourCC>('ctyp') != FourCC{'none'};
  settings.href = items.Text('href');
  settings.next = items.Text('next');
  // The stored numbers are those of the enum: 0 repeats and 1 goes back and forth. Without the
  // item it stays at kOnce.
  if (const auto loop = items.Number<i32>('LOOP')) settings.loop = static_cast<i16>(*loop);
  if (const auto size = items.Number<u16>('ptv '))
    settings.fullScreen = *size + LinkSettings::kNormal;
  for (i32 index = 1; index <= items.Count('plug'); ++index) {
    const std::string item = items.Text('plug', index);
    TakeValue(item, "moviename=", settings.movieName);
    TakeValue(item, "movieid=", settings.movieId);
  }
  // Scales 0x100 to 100, so 0x80 gives 50. Negative volumes are raised to 0 first.
  settings.volume =
      static_cast<i16>(HostFixedScale(std::max<i16>(HostMovieGetVolume(movie), 0),
                                      LinkSettings::kFullVolume << 16, kFullVolume << 16));
  return settings;
}

Status TakeLocation(Movie movie, LinkSettings& settings) {
  exporting::DataRef place{};
  if (const Status status = HostMovieGetDefaultDataRef(movie, &place.handle, &place.type))
    return status;
  if (HostDataHandlerFind(place.handle, place.type, kDataRead) == 0) return kNoHandler;
  OwnedInstance handler;
  if (const Status status = exporting::OpenDataHandler(place, kDataRead, handler)) return status;
  OwnedHandle url;
  if (const Status status = CallDataHandlerGetDataRefAs(handler.Get(), 'url ', url.Out()))
    return status;

  u8 type[kTextFieldSize];
  settings.url = TextIn(url.Get());
  // A type that the settings already have is kept. Failing to find one is no error; the link then
  // goes without.
  if (settings.mimeType.empty() && CallDataHandlerGetMimeType(handler.Get(), type) == kSuccess)
    settings.mimeType = TextOf(type);
  return kSuccess;
}

}  // namespace media_link
