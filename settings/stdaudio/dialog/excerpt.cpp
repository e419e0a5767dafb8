/*
 * Reads up to ten seconds of a movie's sound into memory through the host's audio reader.
 * ReadExcerpt sets track, channels and quality, lets AgreeOnFormat settle on an interleaved
 * format, and has ReadSamples allocate a block and fill it. The first failing step ends the work,
 * and its status is returned. Suits compares the reading options kept in the excerpt with new
 * settings, so that a caller can reuse it.
 */
#include "settings/stdaudio/dialog/excerpt.h"

#include "settings/stdaudio/model/layouts.h"

namespace stdaudio {
namespace {

using enum StreamFormatRecord::FormatFlag;

constexpr f64 kSeconds = 10;
constexpr Status kNoSound = -2166;

class Reader {
 public:
  Status Open(Movie movie) { return HostMovieAudioReaderOpen(movie, 0, reader_.Out()); }

  template <class T>
  Status Set(FourCC propertyClass, FourCC id, const T& value) const {
    return HostMovieAudioReaderSetProperty(reader_.Get(), propertyClass, id, sizeof value, &value);
  }
  template <class T>
  Status Get(FourCC id, T& value) const {
    return HostMovieAudioReaderGetProperty(reader_.Get(), 'xaud', id, sizeof value, &value,
                                           nullptr);
  }
  Status GetLayout(Bytes& layout) const {
    u32 size = 0;
    if (const Status status = HostMovieAudioReaderPropertyInfo(reader_.Get(), 'xaud', 'clay',
                                                               nullptr, &size, nullptr))
      return status;
    layout.resize(size);
    return HostMovieAudioReaderGetProperty(reader_.Get(), 'xaud', 'clay', size, layout.data(),
                                           nullptr);
  }
  // frames goes in as the room of the buffer and comes out as the number of frames read.
  Status Read(u32& frames, SoundBufferList list) const {
    return HostMovieAudioReaderRead(reader_.Get(), &frames, &list, nullptr);
  }

 private:
  Owned<MovieAudioReader, HostMovieAudioReaderClose> reader_;
};

bool WantsDiscrete(const Settings& settings) {
  return IsDiscreteTag(ValueOf<u32>(settings.output.layout));
}

// A movie that stands at its end is heard from its beginning.
TimeRecord StartOf(Movie movie) {
  TimeRecord start{};
  // Only the value is reset; the rest of the record stays as the host filled it.
  if (HostMovieGetCurrentTime(movie, &start) == HostMovieGetDuration(movie)) start.value = 0;
  return start;
}

// As deep as the movie's deepest samples, in whole bytes.
Status AgreeOnFormat(const Reader& reader, StreamFormatRecord& format) {
  u32 bits = 0;
  if (const Status status = reader.Get('asbd', format)) return status;
  if (const Status status = reader.Get('mssz', bits)) return status;
  if (format.sampleRate == 0 || format.channelsPerFrame == 0 || bits == 0) return kNoSound;
  // Rounded up to whole bytes as signed integers: 12 bits become 16, 20 become 24. Deeper samples,
  // such as those of 64 bits, keep the kind and depth that the reader gave.
  if (bits <= 32) {
    format.formatFlags = (format.formatFlags & ~kFloat) | kSigned;
    format.bitsPerChannel = (bits + 7) / 8 * 8;
  }
  HostPcmFormatMakeInterleaved(&format);
  return reader.Set('xaud', 'asbd', format);
}

Status ReadSamples(const Reader& reader, Excerpt& excerpt) {
  const StreamFormatRecord& format = excerpt.sound.format;
  // Worked out in floating point before Size multiplies in 32 bits, where a huge format would wrap
  // around.
  if (format.sampleRate * kSeconds * format.bytesPerFrame > INT32_MAX) return kOutOfMemory;
  excerpt.frames = static_cast<u32>(format.sampleRate * kSeconds);
  excerpt.samples.Reset(HostBlockNew(excerpt.Size()));
  if (!excerpt.samples) return kOutOfMemory;
  const Status status = reader.Read(
      excerpt.frames, {1, {{format.channelsPerFrame, excerpt.Size(), excerpt.samples.Get()}}});
  // Read has set frames to what really came, so Size now gives the bytes in use and not those of
  // the block.
  return status || excerpt.frames > 0 ? status : kNoSound;
}

}  // namespace

bool Excerpt::Suits(const Settings& settings) const {
  return samples && isDiscrete == WantsDiscrete(settings) && quality == settings.quality;
}

// After a failure the excerpt may be half filled, so read into a fresh one and keep it on success.
Status ReadExcerpt(const Settings& settings, Excerpt& excerpt) {
  if (!settings.previewMovie) return kBadParameter;
  excerpt.isDiscrete = WantsDiscrete(settings);
  excerpt.quality = settings.quality;
  Reader reader;
  Status status = reader.Open(settings.previewMovie);
  if (!status && settings.previewTrack) status = reader.Set('xmov', '1trk', settings.previewTrack);
  if (!status && excerpt.isDiscrete) status = reader.Set('xmov', 'disc', Bool8{1});
  if (!status) status = reader.Set('xaud', 'qual', excerpt.quality);
  if (!status) status = AgreeOnFormat(reader, excerpt.sound.format);
  if (!status) status = reader.Set('xmov', 'time', StartOf(settings.previewMovie));
  if (!status) status = ReadSamples(reader, excerpt);
  return status ? status : reader.GetLayout(excerpt.sound.layout);
}

}  // namespace stdaudio
