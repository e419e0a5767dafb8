#pragma once

#include <vector>

#include "host/audio_converters.h"
#include "host/movies.h"
#include "host/owned.h"

// The sound of a movie as the host's reader gives it.
namespace exporting {

using OwnedAudioReader = Owned<MovieAudioReader, HostMovieAudioReaderClose>;

// A ChannelLayoutRecord with all its descriptions; empty for none.
using ChannelLayout = std::vector<u8>;

ChannelLayout LayoutWithTag(u32 tag);
u32 TagOf(const ChannelLayout& layout);
u32 ChannelsOf(const ChannelLayout& layout);  // 0 for none

// The one that the host gives a format by its number of channels.
Status GetUsualLayout(const StreamFormatRecord& format, ChannelLayout& layout);

// A reader of one track or, for 0, of the mix of all that are enabled.
Status OpenAudioReader(Movie movie, Track track, OwnedAudioReader& reader);

// To which side a track leans: -128 left to 128 right.
i16 BalanceOf(Track track);
// Whether another track steers its volume and balance.
bool HasChangingVolume(Track track);
// Whether the track leans to a side, or may do so.
bool IsPanned(Track track);
// The same of the track if one is given, else of any enabled sound track of the movie. Both throw
// std::bad_alloc.
bool IsPanned(Movie movie, Track track);

// Opens a reader, and tells the format of an output for which nobody chose one: the reader's own,
// but with two channels in place of one that is panned.
Status OpenOwnSound(Movie movie, Track track, OwnedAudioReader& reader, StreamFormatRecord& format,
                    ChannelLayout& layout);

// What a reader delivers as it is set now.
Status GetReaderFormat(MovieAudioReader reader, StreamFormatRecord& format);
Status GetReaderLayout(MovieAudioReader reader, ChannelLayout& layout);

// Of the track, or of all that are enabled side by side, unmixed.
Status CountDiscreteChannels(Movie movie, Track track, u32& channels);

// The movie's own summary of its enabled sound; an error when it has none.
Status GetSummaryFormat(Movie movie, StreamFormatRecord& format);

// 48000 when a track that is heard has that rate, else 44100; as 16.16.
u32 PreferredSampleRate(Movie movie);

// The most frames in a packet among the movie's enabled sound tracks, at least 1.
Status GetLargestPacketFrames(Movie movie, u32& frames);

}  // namespace exporting
