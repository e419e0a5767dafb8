/*
 * Turns a sound's format into one that a given type of file can hold. FitToFile keeps a coding
 * that the type takes, or else replaces it with mu-law or linear PCM; it then settles channels and
 * sample size, and FitSamplesToFile derives byte order and kind of number from that size. The
 * overloads for CodecParameters work on format codes where the others set flags. CheckReadable
 * stands apart and changes nothing.
 */
#include "formats/sound/format_fitting.h"

#include <algorithm>

#include "formats/sound/file_headers.h"
#include "settings/sound_formats.h"

namespace soundfile {
namespace {

using enum StreamFormatRecord::FormatFlag;
using exporting::StreamSound;

bool HasVariableRate(const StreamFormatRecord& format) {
  // Starts as 1 so that a format counts as variable if the host gives no answer, and AIFF then
  // does not take it.
  u32 varies = 1, size = sizeof varies;
  HostAudioFormatReadProperty('fvbr', sizeof format.format, &format.format, &size, &varies);
  return varies != 0;
}

bool TakesCompressed(FourCC fileType, const StreamFormatRecord& format) {
  if (fileType == kWave) return false;
  if (fileType == kAiff) return !HasVariableRate(format);
  if (fileType == kSunAudio) return IsAmong(format.format, {'ulaw', 'alaw'});
  return IsAmong(format.format, {'ima4', 'KOV3', 'KOV6', 'ulaw', 'alaw'});
}

// The widest size of the file that is no wider, or else its narrowest.
u32 FittingBits(FourCC fileType, u32 bits) {
  // For example, 20 bits become 16, 64 bits in WAVE become 32, and 32 bits in a resource become
  // 16.
  if (bits >= 64 && (fileType == kAiff || fileType == kSunAudio)) return 64;
  if (bits >= 32 && HasFileHeader(fileType)) return 32;
  if (bits >= 24 && (fileType == kAiff || fileType == kWave)) return 24;
  return bits >= 16 ? 16 : 8;
}

}  // namespace

Status CheckReadable(const StreamFormatRecord& format) {
  // The target keeps the rate and the channels, so that opening the converter asks for nothing but
  // decoding. It is closed again on return.
  StreamFormatRecord floats{};
  HostFillCanonicalFormat(&floats, format.sampleRate, format.channelsPerFrame);
  HostPcmFormatMakeInterleaved(&floats);
  Owned<AudioConverter, HostAudioConverterClose> converter;
  const AudioStatus status = HostAudioConverterOpen(&format, &floats, converter.Out());
  return status == kSuccess ? kSuccess : status == kOutOfMemory ? kOutOfMemory : kNoHandler;
}

void KeepToStereo(StreamSound& sound) {
  StreamFormatRecord& format = sound.format;
  if (format.channelsPerFrame <= 2) return;
  // The channel count has to change last, since both divisions need the old one: 6 channels of 16
  // bits go from 12 bytes to 12 / 6 * 2 = 4. The layout described the channels before the cut and
  // goes with them.
  format.bytesPerPacket = format.bytesPerPacket / format.channelsPerFrame * 2;
  format.bytesPerFrame = format.bytesPerFrame / format.channelsPerFrame * 2;
  format.channelsPerFrame = 2;
  sound.layout.clear();
}

void MakeMuLaw(StreamSound& sound) {
  KeepToStereo(sound);
  const u32 channels = sound.format.channelsPerFrame;
  // One byte for each channel, and one frame in a packet. The cookie belonged to the former
  // coding.
  sound.format = {sound.format.sampleRate, 'ulaw', 0, channels, 1, channels, channels, 0, 0};
  sound.cookie.clear();
}

void MakeMuLaw(CodecParameters& sound) {
  sound.format = 'ulaw';
  sound.channels = std::min<i16>(sound.channels, 2);
  sound.settings.Reset();
}

void FitToFile(FourCC fileType, StreamSound& sound) {
  StreamFormatRecord& format = sound.format;
  if (format.format != 'lpcm') {
    if (TakesCompressed(fileType, format)) return;
    if (fileType == kSunAudio) return MakeMuLaw(sound);
    // Becomes 16-bit samples; the zero byte counts are left for HostPcmFormatFillOut. The
    // big-endian flag matters for resources, where FitSamplesToFile keeps the byte order it finds.
    format = {format.sampleRate, 'lpcm', kBigEndian, 0, 1, 0, format.channelsPerFrame, 16, 0};
    sound.cookie.clear();
  }
  if (fileType != kAiff) KeepToStereo(sound);
  // The size comes first because FitSamplesToFile chooses between integers and floats by it.
  format.bitsPerChannel = FittingBits(fileType, format.bitsPerChannel);
  FitSamplesToFile(fileType, format);
}

void FitSamplesToFile(FourCC fileType, StreamFormatRecord& format) {
  if (format.format != 'lpcm') return;
  u32& bits = format.bitsPerChannel;
  // 64 bits are taken as floats whatever the flags say; 32 bits stay integers unless the sound was
  // float already.
  const bool isFloat = bits == 64 || (bits == 32 && (format.formatFlags & kFloat));
  u32 flags = kBigEndian | (isFloat ? kFloat : kSigned);
  if (fileType == kWave) {
    // WAVE gets integers only, so floats of 32 or 64 bits become signed integers of 32.
    bits = std::min(bits, 32u);
    flags = bits > 8 ? u32{kSigned} : 0;
  } else if (!HasFileHeader(fileType) && bits <= 16) {
    // A resource names the byte order of these by 'twos' and 'sowt', and that of no wider ones.
    flags = (format.formatFlags & kBigEndian) | (bits > 8 ? u32{kSigned} : 0);
  }
  format.formatFlags = flags | kPacked;
  HostPcmFormatFillOut(&format);
}

void FitSamplesToFile(FourCC fileType, CodecParameters& sound) {
  // The settings of linear PCM could only ask for another byte order.
  const bool isPlain = sound.format == 0 || settings::IsUncompressedSound(sound.format);
  // Wide PCM loses its settings but keeps its code, which already names the size; compressed sound
  // keeps both.
  if (isPlain || settings::IsWidePcm(sound.format)) sound.settings.Reset();
  if (!isPlain) return;
  // AIFF and Sun audio take 'twos' even for 8 bits, where the other types use the unsigned 'raw '.
  // In a resource a chosen 'sowt' stays, and a format of 0 with wider samples becomes 'twos'.
  if (fileType == kAiff || fileType == kSunAudio)
    sound.format = 'twos';
  else if (sound.sampleSize <= 8)
    sound.format = 'raw ';
  else if (fileType == kWave)
    sound.format = 'sowt';
  else if (sound.format != 'sowt')
    sound.format = 'twos';
}

}  // namespace soundfile
