/*
 * Derives one PCM format from the sample descriptions of the sound tracks that an export covers.
 * OpenOwnSound first fills in the format and the layout; the survey then goes through the
 * descriptions and collects the largest sample size and the kinds of PCM it meets. Its result
 * replaces the flags and the bit depth, and HostPcmFormatMakeInterleaved comes last, once both are
 * final. A failing host call ends the work with its status.
 */
#include "formats/sound/own_sound.h"

#include <algorithm>

#include "export/track_search.h"
#include "host/handle_bytes.h"
#include "host/media.h"

namespace soundfile {
namespace {

using enum StreamFormatRecord::FormatFlag;

// What the sample descriptions of all tracks hold.
struct Survey {
  bool hasPcm = false, hasFloat = false, hasBigEndian = false, hasUnsigned = false;
  u32 largestBits = 0;

  void Add(const StreamFormatRecord& format);
  u32 Flags() const;
};

constexpr u32 kUsualBits = 16;  // of what decoders deliver

// Lossless codecs tell the size of their source by their flags, and others none.
u32 BitsOf(const StreamFormatRecord& format) {
  // Flags 1 to 4 pick 16, 20, 24 or 32 bits. Flags of 0 wrap to the largest u32, miss the table
  // and fall through to bitsPerChannel.
  constexpr u32 kSourceBits[] = {16, 20, 24, 32};
  const bool isLossless = format.format == 'alac' || format.format == 'flac';
  const u32 index = format.formatFlags - 1;
  if (isLossless && index < std::size(kSourceBits)) return kSourceBits[index];
  return format.bitsPerChannel ? format.bitsPerChannel : kUsualBits;
}

void Survey::Add(const StreamFormatRecord& format) {
  largestBits = std::max(largestBits, BitsOf(format));
  if (format.format != 'lpcm') return;
  hasPcm = true;
  hasFloat |= (format.formatFlags & kFloat) != 0;
  hasBigEndian |= (format.formatFlags & kBigEndian) != 0;
  hasUnsigned |= (format.formatFlags & kSigned) == 0;
}

u32 Survey::Flags() const {
  // Float wins over integers. Unsigned is kept only while nothing exceeds 8 bits: unsigned 8-bit
  // beside signed 16-bit sound gives signed 16.
  const u32 kind = hasFloat ? kFloat : hasUnsigned && largestBits == 8 ? 0 : u32{kSigned};
  return kind | (hasBigEndian || !hasPcm ? u32{kBigEndian} : 0) | kPacked;
}

Status SurveyTrack(Track track, Survey& survey) {
  const Media media = HostTrackMedia(track);
  const OwnedHandle description = NewHandle({});
  for (i32 index = HostMediaGetSampleDescriptionCount(media); index >= 1; --index) {
    HostMediaGetSampleDescription(media, index, description.Get());
    if (const Status status = HostMovieError()) return status;
    StreamFormatRecord format{};
    if (const Status status = HostSoundDescriptionGetProperty(description.Get(), 'sdes', 'asbd',
                                                              sizeof format, &format, nullptr))
      return status;
    survey.Add(format);
  }
  return kSuccess;
}

}  // namespace

Status DescribeOwnSound(Movie movie, Track track, exporting::StreamSound& sound) {
  exporting::OwnedAudioReader reader;
  StreamFormatRecord& format = sound.format;
  if (const Status status = exporting::OpenOwnSound(movie, track, reader, format, sound.layout))
    return status;

  Survey survey;
  for (const Track surveyed : exporting::SoundTracksOf(movie, track))
    if (const Status status = SurveyTrack(surveyed, survey)) return status;
  format.formatFlags = survey.Flags();
  // Without a single description largestBits is still 0, which would be no usable depth.
  format.bitsPerChannel = survey.largestBits ? survey.largestBits : kUsualBits;
  HostPcmFormatMakeInterleaved(&format);
  return kSuccess;
}

}  // namespace soundfile
