/*
 * Connects the host's routines for movie audio readers to MovieAudioReaderRecord. Calls on an open
 * reader go through Check before they reach the record, because the record uses its movie without
 * asking whether it is still there. ServeAudioReaders registers the functions with the host.
 */
#include "host/audio_converters.h"
#include "standin/movies/audio_reader.h"
#include "standin/routine_table.h"

namespace {

// The reader has to be checked first, since the movie is found through it. A reader can outlive
// its movie, and then gives kNoMovie.
Status Check(MovieAudioReader reader) {
  if (!Alive(reader)) return kBadParameter;
  return Alive(reader->movie) ? kSuccess : kNoMovie;
}

// Once the result pointer is known to be there, failures leave null in it.
Status Open(Movie movie, u32, MovieAudioReader* result) {
  if (!result) return kBadParameter;
  *result = nullptr;
  if (!Alive(movie)) return kNoMovie;
  OwnedObject<MovieAudioReaderRecord> reader(NewObject<MovieAudioReaderRecord>(*movie));
  if (!reader) return kOutOfMemory;
  // A movie without enabled sound gets no reader; the owner deletes the new one on the way out.
  if (reader->Tracks().empty()) return kNoTrack;
  *result = reader.release();
  return kSuccess;
}

Status FindProperty(MovieAudioReader reader, FourCC propertyClass, FourCC id, MaybeAnswer& answer) {
  const Status status = Check(reader);
  return status != kSuccess ? status : reader->FindProperty(propertyClass, id, answer);
}

Status PropertyInfo(MovieAudioReader reader, FourCC propertyClass, FourCC id, FourCC* type,
                    u32* size, u32* flags) {
  MaybeAnswer answer;
  if (const Status status = FindProperty(reader, propertyClass, id, answer)) return status;
  DescribeAnswer(answer, MovieAudioReaderRecord::IsSettable(id), type, size, flags);
  // An empty answer without a failure means that the reader has no such property.
  return answer ? kSuccess : kPropertyUnknown;
}

Status GetProperty(MovieAudioReader reader, FourCC propertyClass, FourCC id, u32 size, void* value,
                   u32* sizeUsed) {
  MaybeAnswer answer;
  if (const Status status = FindProperty(reader, propertyClass, id, answer)) return status;
  return ReadAnswer(answer, size, value, sizeUsed);
}

Status SetProperty(MovieAudioReader reader, FourCC propertyClass, FourCC id, u32 size,
                   const void* value) {
  if (const Status status = Check(reader)) return status;
  return reader->SetProperty(propertyClass, id, GivenBytes(value, size));
}

Status Read(MovieAudioReader reader, u32* frames, SoundBufferList* data, u32* flags) {
  // Both pointers are needed, as the record takes references to them.
  if (const Status status = frames && data ? Check(reader) : kBadParameter) return status;
  bool hasEnded = false;
  const Status status = reader->Read(*frames, *data, hasEnded);
  // Set also when the read failed, but left alone when the checks above did.
  if (flags) *flags = hasEnded ? kMovieAudioEnded : 0u;
  return status;
}

}  // namespace

void ServeAudioReaders(RoutineTable& host) {
  host.Serve(HostMovieAudioReaderOpen, Open);
  host.Serve(HostMovieAudioReaderClose, [](MovieAudioReader reader) { DeleteObject(reader); });
  host.Serve(HostMovieAudioReaderPropertyInfo, PropertyInfo);
  host.Serve(HostMovieAudioReaderGetProperty, GetProperty);
  host.Serve(HostMovieAudioReaderSetProperty, SetProperty);
  host.Serve(HostMovieAudioReaderRead, Read);
}
