/*
 * Answers questions about a movie's sound from two sides: from a reader that the host opens on the
 * movie or one track, and from the tracks' own media and handlers. OpenAudioReader comes first,
 * and GetReaderFormat and GetReaderLayout then ask the reader it opened. OpenOwnSound joins these
 * steps and turns panned mono into stereo.
 */
#include "export/sound/movie_sound.h"

#include <algorithm>
#include <cstring>

#include "export/sound/sound_sizes.h"
#include "export/track_search.h"
#include "host/handle_bytes.h"
#include "host/media.h"
#include "host/media_handler_calls.h"
#include "support/byte_reader.h"

namespace exporting {
namespace {

// What the description is too short for stays 0.
Status GetFirstDescription(Media media, SoundFormatDesc1& description) {
  // Cleared before anything can fail, since SampleRateOf ignores the status and then has to find a
  // rate of 0.
  description = {};
  const OwnedHandle handle(HostHandleNewChecked(0));
  if (!handle) return kOutOfMemory;
  HostMediaGetSampleDescription(media, 1, handle.Get());
  if (const Status status = HostMovieError()) return status;
  const std::span<const u8> bytes = HandleBytes(handle.Get());
  std::memcpy(&description, bytes.data(), std::min(bytes.size(), sizeof description));
  return kSuccess;
}

// Sound media hold the rate as 16.16, so 48000 << 16 divided by 65536 gives exactly 48000.0. Other
// media are asked for a stream format, whose rate stays 0 unless the host fills it in.
f64 SampleRateOf(Track track) {
  if (MediaTypeOf(track) == 'soun') {
    SoundFormatDesc1 description;
    GetFirstDescription(HostTrackMedia(track), description);
    return description.base.sampleRate / 65536.0;
  }
  StreamFormatRecord format{};
  HostMediaGetProperty(HostTrackMedia(track), 'audi', 'strf', sizeof format, &format, nullptr);
  return format.sampleRate;
}

}  // namespace

ChannelLayout LayoutWithTag(u32 tag) {
  // The vector starts as zeros, so everything but the tag is 0.
  ChannelLayout layout(sizeof(ChannelLayoutRecord));
  std::memcpy(layout.data(), &tag, sizeof tag);
  return layout;
}

u32 TagOf(const ChannelLayout& layout) { return ByteReader(layout).Little<u32>(); }

u32 ChannelsOf(const ChannelLayout& layout) {
  // Covers the empty layout too, and keeps the host from reading fixed members that the bytes do
  // not hold.
  if (layout.size() < offsetof(ChannelLayoutRecord, descriptions)) return 0;
  return HostChannelLayoutChannelCount(reinterpret_cast<const ChannelLayoutRecord*>(layout.data()));
}

Status GetUsualLayout(const StreamFormatRecord& format, ChannelLayout& layout) {
  u32 size = 0;
  ChannelLayoutRecord* made = nullptr;
  if (const Status status = HostChannelLayoutForFormat(&format, &size, &made)) return status;
  // The host allocated the block, and this owner releases it even if assign throws. With no block
  // the size is ignored and the layout ends up empty.
  const Owned<void*, HostBlockRelease> block(made);
  const auto* bytes = static_cast<const u8*>(block.Get());
  layout.assign(bytes, bytes + (made ? size : 0));
  return kSuccess;
}

Status OpenAudioReader(Movie movie, Track track, OwnedAudioReader& reader) {
  if (const Status status = HostMovieAudioReaderOpen(movie, 0, reader.Out())) return status;
  if (!track) return kSuccess;
  return HostMovieAudioReaderSetProperty(reader.Get(), 'xmov', '1trk', sizeof track, &track);
}

i16 BalanceOf(Track track) {
  i16 balance = 0;
  const Instance handler = HostMediaGetHandler(HostTrackMedia(track));
  // A handler that cannot tell its balance counts as centred.
  return CallMediaHandlerGetBalance(handler, &balance) == kSuccess ? balance : i16{0};
}

bool HasChangingVolume(Track track) { return HostTrackReferenceCount(track, 'ssrc') > 0; }

bool IsPanned(Track track) {
  // Without this check a handler missing for lack of memory would pass for a centred track,
  // because BalanceOf turns failures into 0.
  if (!HostMediaGetHandler(HostTrackMedia(track)) && HostMovieError() == kOutOfMemory)
    throw std::bad_alloc();
  return BalanceOf(track) != 0 || HasChangingVolume(track);
}

bool IsPanned(Movie movie, Track track) {
  return std::ranges::any_of(SoundTracksOf(movie, track),
                             [](Track heard) { return IsPanned(heard); });
}

Status OpenOwnSound(Movie movie, Track track, OwnedAudioReader& reader, StreamFormatRecord& format,
                    ChannelLayout& layout) {
  if (const Status status = OpenAudioReader(movie, track, reader)) return status;
  if (const Status status = GetReaderFormat(reader.Get(), format)) return status;
  // Only mono is widened: one channel with a balance of 128 is told as two with the stereo tag,
  // while two channels keep the reader's layout. The reader itself is not told of the change.
  if (format.channelsPerFrame != 1 || !IsPanned(movie, track))
    return GetReaderLayout(reader.Get(), layout);
  format.channelsPerFrame = 2;
  layout = LayoutWithTag(ChannelLayoutRecord::kStereo);
  return kSuccess;
}

Status GetReaderFormat(MovieAudioReader reader, StreamFormatRecord& format) {
  return HostMovieAudioReaderGetProperty(reader, 'xaud', 'asbd', sizeof format, &format, nullptr);
}

Status GetReaderLayout(MovieAudioReader reader, ChannelLayout& layout) {
  u32 size = 0;
  if (const Status status =
          HostMovieAudioReaderPropertyInfo(reader, 'xaud', 'clay', nullptr, &size, nullptr))
    return status;
  // A layout varies in length with its descriptions, so its size is asked first and the room made
  // before the bytes are fetched.
  layout.assign(size, 0);
  return HostMovieAudioReaderGetProperty(reader, 'xaud', 'clay', size, layout.data(), nullptr);
}

Status CountDiscreteChannels(Movie movie, Track track, u32& channels) {
  OwnedAudioReader reader;
  if (const Status status = OpenAudioReader(movie, track, reader)) return status;
  // Has to be set before the format is asked for, as the reader tells its format as it is set at
  // that moment.
  const Bool8 discrete = 1;
  if (const Status status =
          HostMovieAudioReaderSetProperty(reader.Get(), 'xmov', 'disc', sizeof discrete, &discrete))
    return status;
  StreamFormatRecord format{};
  const Status status = GetReaderFormat(reader.Get(), format);
  channels = format.channelsPerFrame;
  return status;
}

Status GetSummaryFormat(Movie movie, StreamFormatRecord& format) {
  return HostMovieObjectGetProperty(movie, 'audi', 'sasd', sizeof format, &format, nullptr);
}

u32 PreferredSampleRate(Movie movie) {
  // Comparing for equality works because a 16.16 rate converts to f64 without rounding.
  const bool has48k = std::ranges::any_of(EnabledTracksWith(movie, 'earx'),
                                          [](Track track) { return SampleRateOf(track) == 48000; });
  // Needs an unsigned type: 48000 << 16 is 3145728000, more than an i32 holds.
  return u32{has48k ? 48000u : 44100u} << 16;
}

Status GetLargestPacketFrames(Movie movie, u32& frames) {
  // The floor for the maximum below, and the answer for a movie without sound tracks.
  frames = 1;
  for (const Track track : EnabledTracksOfType(movie, 'soun')) {
    if (!HasSamples(track)) continue;
    SoundFormatDesc1 description;
    if (const Status status = GetFirstDescription(HostTrackMedia(track), description))
      return status;
    const SoundFormatDesc& base = description.base;
    SoundSizes sizes;
    // Version 1 states its packet length itself; for other versions it is looked up by format. A
    // failed lookup does not end the search.
    if (base.version == 1)
      sizes.packetFrames = description.samplesPerPacket;
    else
      GetSoundSizes(base.format, base.channels, base.sampleSize, sizes);
    frames = std::max(frames, sizes.packetFrames);
  }
  return kSuccess;
}

}  // namespace exporting
