#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "host/movie_exporter_calls.h"
#include "host/movies.h"

namespace exporting {

// What feeds one track of an export, as selector 138 registers it.
struct DataSource {
  enum Form {
    kPlain,      // a request that ends before its flags
    kWithFlags,  // the source may ask for a key frame
    kTimesOnly,  // with flags, and no data are wanted
  };

  FourCC kind = 0;
  i32 timeScale = 0;
  DataPropertyProc property = nullptr;
  DataFetchProc fetch = nullptr;
  void* refCon = nullptr;
  i32 trackId = 1;
  u64 number = 0;  // of one that reads a movie: see exporting::WasReleased
  bool IsClientsOwn() const { return number == 0; }

  // Chosen by the exporter when the source is added.
  bool takesOlderRoad = false;    // a compression sequence, or the older sound converter
  bool fetchesTimesOnly = false;  // in passes that need no pictures

  bool Complete() const { return kind != 0 && timeScale > 0 && property && fetch; }
  // What a source is known by when it is disposed of.
  bool IsMadeOf(DataPropertyProc itsProperty, DataFetchProc itsFetch, const void* itsRefCon) const {
    return property == itsProperty && fetch == itsFetch && refCon == itsRefCon;
  }

  // Most questions are put with the id 1, whatever the track's own is.
  Status Ask(FourCC code, void* value, i32 id = 1) const {
    return property(refCon, id, code, value);
  }

  // The sample at a time, which lasts until the next call; kEndOfData behind the last one, and
  // kBadParameter for one of another kind.
  Status Fetch(i64 time, ExportDataRequest& request, Form form = kPlain) const;
};

// How long the source lasts, in that scale and rounded up, if it says so.
std::optional<i64> DurationOf(const DataSource& source, i32 timeScale);
// The longest one among those sources that are there. Nothing when one of them does not know its
// own, or when all say 0.
std::optional<i64> LongestDuration(const std::vector<std::optional<DataSource>>& sources,
                                   i32 timeScale);

// Whether the request is long enough to have flags, and this one is set.
inline bool HasFlag(const ExportDataRequest& request, ExportDataRequest::Flag flag) {
  return request.recordSize > offsetof(ExportDataRequest, flags) && (request.flags & flag);
}

// Whether it only changes the picture before it.
inline bool IsDifference(const ExportDataRequest& sample) {
  return sample.sampleFlags & kSampleNotKeyFrame;
}

// Only a source may say kEndOfData. From a codec or a file it is a complaint, and must not pass for
// the end of the track.
constexpr Status AsFailure(Status status) { return status == kEndOfData ? kDamagedData : status; }

inline std::span<const u8> DataOf(const ExportDataRequest& request) {
  return {static_cast<const u8*>(request.data), request.data ? request.dataSize : 0};
}

}  // namespace exporting
