/*
 * Answers property requests for movies, tracks and media from one table. A request's object is
 * first resolved to a movie, a media or both; Find then checks the request for Get and Set alike
 * and picks the store of the owner. A value that was set is kept as bytes in that store and takes
 * precedence; otherwise the row's function computes one.
 */
#include <algorithm>

#include "host/audio_converters.h"
#include "host/media.h"
#include "host/tracks.h"
#include "runtime/property_table.h"
#include "standin/movie_routines.h"

// The properties of movies and media. A track answers for both its movie and its media.

namespace {

// Either pointer may be null. A track without media still answers for its movie.
struct Subject {
  MovieRecord* movie = nullptr;
  MediaRecord* media = nullptr;
};

Subject SubjectOf(MovieObject object) {
  if (TrackRecord* track = ObjectAs<TrackRecord>(object))
    return {&track->movie, track->media.get()};
  return {ObjectAs<MovieRecord>(object), ObjectAs<MediaRecord>(object)};
}

template <auto Value>
Status Constant(Subject, void* value) {
  StorePropertyValue(value, Value);
  return kSuccess;
}

// For a property that has no value until one is set.
Status NotUnlessSet(Subject, void*) { return kPropertyUnknown; }

template <FourCC Id, class Value>
Status AskAudioReader(Subject subject, void* value) {
  MovieAudioReader reader;
  if (const Status status = HostMovieAudioReaderOpen(subject.movie, 0, &reader)) return status;
  // The status is kept rather than returned at once, so that the reader is closed after a failure
  // too.
  const Status status =
      HostMovieAudioReaderGetProperty(reader, 'xaud', Id, sizeof(Value), value, nullptr);
  HostMovieAudioReaderClose(reader);
  return status;
}

Bool8 SamplesSuffice(const MediaRecord& media) {
  const auto stored = media.properties.find({'trak', 'suff'});
  // A stored value has at least one byte, as Set stores exactly the row's size. Without one, only
  // video whose samples are all key frames suffices.
  if (stored != media.properties.end()) return stored->second[0] != 0;
  return media.type == 'vide' && media.samples.KeyCount() == media.samples.Count();
}

Status MediaSuffices(Subject subject, void* value) {
  // The media is not null here: Find refuses a row of kOfMedia without one.
  StorePropertyValue(value, SamplesSuffice(*subject.media));
  return kSuccess;
}

Status OneVideoTrackSuffices(Subject subject, void* value) {
  std::vector<const MediaRecord*> seen;
  for (const auto& track : subject.movie->tracks)
    if (IsSeen(*track)) seen.push_back(track->media.get());
  // The entry is looked at only when it is the sole one. This relies on IsSeen holding only for
  // tracks with media.
  StorePropertyValue<Bool8>(
      value, seen.size() == 1 && seen[0]->type == 'vide' && SamplesSuffice(*seen[0]));
  return kSuccess;
}

enum Owner { kOfMovie, kOfMedia };

// `size` is the exact length of the value, the least a caller must offer and what Set stores.
// `compute` runs only while nothing is stored.
struct Row {
  FourCC propertyClass, id;
  Owner owner;
  u32 size;
  Status (*compute)(Subject subject, void* value);
};

constexpr Row kProperties[] = {
    {'visu', 'hamd', kOfMovie, sizeof(Bool8), Constant<Bool8{1}>},
    {'visu', 'apmd', kOfMovie, sizeof(u32), Constant<u32{0}>},
    {'audi', 'aucp', kOfMovie, sizeof(Bool8), Constant<Bool8{0}>},
    {'audi', 'sasd', kOfMovie, sizeof(StreamFormatRecord),
     AskAudioReader<'asbd', StreamFormatRecord>},
    {'audi', 'mssz', kOfMovie, sizeof(u32), AskAudioReader<'mssz', u32>},
    {'moov', 'vsuf', kOfMovie, sizeof(Bool8), OneVideoTrackSuffices},
    {'trak', 'suff', kOfMedia, sizeof(Bool8), MediaSuffices},
    {'audi', 'strf', kOfMedia, sizeof(StreamFormatRecord), NotUnlessSet},
};

struct Found {
  Status status;
  const Row* row = nullptr;
  StoredProperties* stored = nullptr;
};

// Checks in a fixed order: object, property, value, size. A property whose owner the subject lacks
// counts as unknown. A larger size than needed is accepted.
Found Find(Subject subject, FourCC propertyClass, FourCC id, u32 size, const void* value) {
  if (!subject.movie && !subject.media) return {kNoTrack};
  const Row* row = FindProperty(kProperties, propertyClass, id);
  if (!row || (row->owner == kOfMovie ? !subject.movie : !subject.media)) return {kPropertyUnknown};
  if (!value) return {kBadParameter};
  if (size < row->size) return {kPropertySizeWrong};
  return {kSuccess, row,
          row->owner == kOfMovie ? &subject.movie->properties : &subject.media->properties};
}

Status Get(Subject subject, FourCC propertyClass, FourCC id, u32 size, void* value, u32* sizeUsed) {
  const auto [status, row, stored] = Find(subject, propertyClass, id, size, value);
  if (status != kSuccess) return status;
  // The stored bytes fit, as they are as long as the row's size and Find has made sure that the
  // caller offers that much.
  if (const auto set = stored->find({propertyClass, id}); set != stored->end())
    std::ranges::copy(set->second, static_cast<u8*>(value));
  else if (const Status failure = row->compute(subject, value))
    return failure;
  Give(sizeUsed, row->size);
  return kSuccess;
}

// Works for each row of the table, the constant ones included: after 'hamd' is set to 0, Get
// returns 0 instead of 1. Setting 'suff' on a media also affects the movie's 'vsuf', which reads
// the same stored value. Bytes beyond the row's size are ignored.
Status Set(MovieObject object, FourCC propertyClass, FourCC id, u32 size, const void* value) {
  const auto [status, row, stored] = Find(SubjectOf(object), propertyClass, id, size, value);
  if (status == kSuccess) {
    const std::span bytes(static_cast<const u8*>(value), row->size);
    stored->insert_or_assign({propertyClass, id}, std::vector<u8>(bytes.begin(), bytes.end()));
  }
  return Leave(status);
}

// Only whether a media takes export records is ever asked; it has no value to read.
Status GetInfo(MovieObject object, FourCC propertyClass, FourCC id, FourCC* type, u32* size,
               u32* flags) {
  const MediaRecord* media = SubjectOf(object).media;
  if (!media) return Leave(kBadParameter);
  if (propertyClass != 'audi' || id != 'regt' || media->type != 'soun')
    return Leave(kPropertyUnknown);
  // Success is itself the answer; the size reported is 0.
  DescribeProperty({propertyClass, id, id, 0, 0}, type, size, flags);
  return Leave(kSuccess);
}

}  // namespace

void ServeMovieProperties(RoutineTable& host) {
  host.Serve(HostMovieObjectGetProperty, [](MovieObject object, FourCC propertyClass, FourCC id,
                                            u32 size, void* value, u32* sizeUsed) {
    return Leave(Get(SubjectOf(object), propertyClass, id, size, value, sizeUsed));
  });
  host.Serve(HostMovieObjectSetProperty, Set);
  // The subject has no movie here, so movie properties are unknown to this routine, even for the
  // media of a track.
  MovieRoutines(host).Perform(HostMediaGetProperty, [](MediaRecord& media, auto... request) {
    return Get({nullptr, &media}, request...);
  });
  host.Serve(HostMovieObjectPropertyInfo, GetInfo);
}
