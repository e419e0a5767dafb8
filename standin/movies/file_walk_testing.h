#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "support/types.h"

// Reads a movie file as another program would, from ISO/IEC 14496-12 and with no code of the host.
// Throws std::runtime_error unless atoms fill the file and each other exactly, the sample tables
// agree, and all samples lie in an 'mdat' atom.
namespace file_walk {

struct Sample {
  u64 offset;
  u32 size, duration = 0, description, chunk;
  i32 displayOffset = 0;
  bool key = true;
};

struct Edit {
  u64 duration;
  i64 mediaTime;
  Fixed rate;
};

struct Track {
  FourCC kind = 0;
  u32 timeScale = 0;
  u64 mediaDuration = 0;
  std::vector<std::vector<u8>> descriptions;  // each with its size and type
  std::vector<Edit> edits;
  std::vector<Sample> samples;
  // The contents of the atoms that hold no others, by path: "mdia/minf/stbl/stsz".
  std::map<std::string, std::vector<u8>> atoms;
};

struct File {
  std::filesystem::path path;
  std::vector<std::pair<FourCC, u64>> topAtoms;  // type and offset
  u32 timeScale = 0;
  u64 duration = 0;
  std::vector<Track> tracks;

  std::vector<u8> Bytes(const Sample& sample) const;
  std::vector<u8> Bytes(const Track& track) const;  // of all samples, joined
};

File Walk(const std::filesystem::path& path);

}  // namespace file_walk
