#pragma once

#include "standin/movies/movie.h"
#include "standin/sound/packet_layout.h"

// Samples as a file counts them. Compressed sound of fixed packets counts in frames in memory, but
// in packets in a file: else no other reader would find its bytes.
namespace movie_file {

// Tells the packets of a sound description; zeros when nobody knows them. The oldest version does
// not say it, so they may have to come from the format's codec.
using PacketSizer = Status (*)(std::span<const u8> description, PacketSize& size);

// The samples of each run are equally large.
using StoredRuns = std::vector<SampleRun>;
// Flag of a stored run: one sample for frames that make no whole packets. Its duration gets an
// entry of its own, so that it is read back as a run of its own.
constexpr u32 kLooseFrames = 0x10000;

// One list for each track.
Status StoreSamples(const MovieRecord& movie, PacketSizer sizer, std::vector<StoredRuns>& stored);

// The way back; nothing when there would be more frames than a run can count.
std::optional<SampleRun> RunOfStored(const MediaRecord& media, SampleRun stored);

}  // namespace movie_file
