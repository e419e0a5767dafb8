/*
 * Settles the PCM format and channel layout in which an audio reader delivers sound, and sets both
 * on the reader. SetUpReader asks the settings, takes the reader's own format as a start and lets
 * one of three choosers change it in place and find the layout. The layout is set before the
 * format, and an empty one is not set at all.
 */
#include "export/sources/reader_formats.h"

#include <algorithm>

#include "host/tracks.h"

namespace exporting {
namespace {

// The older sound descriptions hold a rate in 16.16.
constexpr f64 kHighestIntegerRate = 64000;

// Keeps only the sample rate of the old format. One packet is one frame: 16 bits in two channels
// make 4 bytes.
void MakeInterleaved(StreamFormatRecord& stream, u32 channels, u32 bits, u32 kindFlag) {
  const u32 frameBytes = bits / 8 * channels;
  stream = {stream.sampleRate, 'lpcm', kindFlag | StreamFormatRecord::kPacked,
            frameBytes,        1,      frameBytes,
            channels,          bits,   0};
}

void MakeIntegers(StreamFormatRecord& stream, u32 channels) {
  // Sound at 96000 is read at 64000, while lower rates stay as they are.
  stream.sampleRate = std::min(stream.sampleRate, kHighestIntegerRate);
  MakeInterleaved(stream, channels, 16, StreamFormatRecord::kSigned);
}

Status ChooseShort(MovieAudioReader reader, bool stereo, ReaderFormat& format) {
  const u32 channels = format.stream.channelsPerFrame;
  // Six channels become two, and so does one if stereo is wanted. Otherwise the count stays, and
  // the reader's own layout still fits it.
  const bool remixes = channels > 2 || (channels < 2 && stereo);
  MakeIntegers(format.stream, remixes ? 2 : channels);
  if (!remixes) return GetReaderLayout(reader, format.layout);
  format.layout = LayoutWithTag(ChannelLayoutRecord::kStereo);
  return kSuccess;
}

Status ChooseForSoundSettings(bool stereo, ReaderFormat& format) {
  MakeIntegers(format.stream, stereo ? 2 : std::min<u32>(format.stream.channelsPerFrame, 2));
  return GetUsualLayout(format.stream, format.layout);
}

// The reader does the mixing, into the channels of the output.
Status ChooseForAudioSettings(MovieAudioReader reader, const SettingsQuery& settings,
                              ReaderFormat& format) {
  StreamFormatRecord output{};
  if (const Status status = settings('osbd', &output)) return status;
  MakeInterleaved(format.stream, output.channelsPerFrame, 32, StreamFormatRecord::kFloat);

  u32 layoutSize = 0;
  // Of the failures only a lack of memory ends the export here. A size of 0 leads to the usual
  // layout for the output's channels.
  if (settings('clsz', &layoutSize) == kOutOfMemory) return kOutOfMemory;
  if (layoutSize == 0) return GetUsualLayout(output, format.layout);
  format.layout.resize(layoutSize);
  if (const Status status = settings('clay', format.layout.data())) return status;
  // The mask drops the low half of the tag, which holds the number of channels, so discrete
  // layouts of any size match.
  if ((TagOf(format.layout) & 0xFFFF0000) != ChannelLayoutRecord::kDiscrete) return kSuccess;
  const Bool8 discrete = 1;
  return HostMovieAudioReaderSetProperty(reader, 'xmov', 'disc', sizeof discrete, &discrete);
}

}  // namespace

Status SetUpReader(MovieAudioReader reader, SoundForm form, bool isPanned,
                   const SettingsQuery& settings, ReaderFormat& format) {
  const auto set = [&](FourCC id, std::size_t size, const void* value) {
    return HostMovieAudioReaderSetProperty(reader, 'xaud', id, static_cast<u32>(size), value);
  };

  Questions ask(settings);
  u32 quality = 64;
  Bool8 audioSettings = 0;
  i16 channels = 0;
  ask('qlty', quality);
  ask('hrau', audioSettings);
  // One channel is the reader's to mix: made of stereo it would have other levels.
  if (isPanned) ask('sscc', channels);
  const bool stereo = form == SoundForm::kShortStereo || (isPanned && channels != 1);
  if (const Status status = ask.Failure()) return status;
  set('qual', sizeof quality, &quality);

  format = {};
  // This must come before the choice, since the choosers keep the reader's rate or lower it, and
  // look at its channel count.
  if (const Status status = GetReaderFormat(reader, format.stream)) return status;
  if (const Status status = form != SoundForm::kForSettings ? ChooseShort(reader, stereo, format)
                            : audioSettings ? ChooseForAudioSettings(reader, settings, format)
                                            : ChooseForSoundSettings(stereo, format))
    return status;

  if (!format.layout.empty())
    if (const Status status = set('clay', format.layout.size(), format.layout.data()))
      return status;
  return set('asbd', sizeof format.stream, &format.stream);
}

}  // namespace exporting
