#pragma once

#include <map>

#include "host/movies.h"
#include "standin/movies/sample_descriptions.h"
#include "standin/movies/sample_list.h"

// The values that a client has set, by class and id. They win over computed ones.
using StoredProperties = std::map<std::pair<FourCC, FourCC>, std::vector<u8>>;

// The samples of a track, in a time of their own.
struct MediaRecord {
  MediaRecord(TrackRecord& owner, FourCC mediaType, i32 scale, SharedPlace home)
      : track(owner), type(mediaType), timeScale(scale), place(std::move(home)) {}
  ~MediaRecord();

  TrackRecord& track;
  FourCC type;
  i32 timeScale;
  SampleList samples;
  std::vector<SampleDescription> descriptions;  // each whole, by IsWholeDescription

  SharedPlace place;     // that new references point into
  SharedPlace addingTo;  // for new data: the same, or the host's memory when that is only read
  bool editing = false;

  i16 language = 0;
  i16 balance = 0;  // -128 left to 128 right
  u32 playbackFlags = 0;
  StoredProperties properties;
  Instance handler = 0;  // opened when it is first asked for
  bool drawnByHandler = false;
};

// 'eyes', 'ears', 'earx', or the media's own type.
bool HasCharacteristic(const MediaRecord& media, FourCC characteristic);

// Allows AddSampleData.
void BeginEditing(MediaRecord& media);
// Adds samples that lie in the media's place already. The runs come with indexes into
// `descriptions`. All are added or none.
Status AddSampleReferences(MediaRecord& media, std::span<const std::vector<u8>> descriptions,
                           std::vector<SampleRun> runs);
// Writes the bytes, and adds the run with their offset and size.
Status AddSampleData(MediaRecord& media, const std::vector<u8>& description, SampleRun run,
                     std::span<const u8> data);

// These take samples that exist. Where their bytes are missing, as in a file that was cut, they
// answer kReadFailed and never kEndOfData, which clients take for the end of the track.

// Whether the bytes are there. Ask before allocating for a size that a file gave.
Status CheckSamples(const MediaRecord& media, i64 first, i64 count);
// Reads them back to back into a buffer of just their size.
Status ReadSamplesInto(const MediaRecord& media, i64 first, i64 count, std::span<u8> bytes);
// Checks, sizes the vector and reads.
Status ReadSamples(const MediaRecord& media, i64 first, i64 count, std::vector<u8>& bytes);
