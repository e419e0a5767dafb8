/*
 * Turns a movie's sound from some time on into packets of the output's format. Open prepares the
 * host's reader to deliver floats at the output's rate and channels, and then the converter chain
 * behind it. Each Pull lets the chain call back Read for as many floats as it needs.
 */
#include "formats/sound/movie_stream.h"

#include "export/times.h"
#include "support/no_throw.h"

namespace soundfile {

Status MovieStream::Open(const MovieRange& range, exporting::StreamSound output,
                         KWObject codecSettings, const exporting::ExportRecords& records) {
  output_ = std::move(output);
  const StreamFormatRecord& format = output_.format;
  // Put as a negation so that NaN is refused too. The upper bound lets the rate be cast to 32 bits
  // later.
  if (!(format.sampleRate >= 1 && format.sampleRate < 0x1p31)) return kBadParameter;
  if (output_.layout.empty())
    if (const Status status = exporting::GetUsualLayout(format, output_.layout)) return status;
  HostFillCanonicalFormat(&floats_, format.sampleRate, format.channelsPerFrame);

  bool hasRecords = false;
  if (const Status status = exporting::OpenAudioReader(range.movie, range.track, reader_))
    return status;
  // The records go in before the length is measured, so that it includes what they add.
  if (const Status status = records.PassTo(reader_.Get(), hasRecords)) return status;
  if (const Status status = SetUpReader(range)) return status;
  if (hasRecords)
    if (const Status status = MeasureWithRecords()) return status;
  return chain_.Open({floats_, {}, output_.layout}, codecSettings, output_);
}

// The reader mixes and changes the rate; the converter is left with the coding.
Status MovieStream::SetUpReader(const MovieRange& range) {
  Status status = kSuccess;
  // After a failure the remaining properties are skipped, and the first status is returned.
  const auto set = [&](FourCC propertyClass, FourCC id, std::size_t size, const void* value) {
    if (status == kSuccess)
      status = HostMovieAudioReaderSetProperty(reader_.Get(), propertyClass, id,
                                               static_cast<u32>(size), value);
  };
  // The low 16 bits hold the number of channels and are left out of the comparison.
  const Bool8 discrete =
      (exporting::TagOf(output_.layout) & 0xFFFF0000) == ChannelLayoutRecord::kDiscrete;
  const TimeRecord start{range.start, HostTimeScale(range.movie), nullptr};
  set('xmov', 'disc', sizeof discrete, &discrete);
  set('xaud', 'clay', output_.layout.size(), output_.layout.data());
  set('xaud', 'asbd', sizeof floats_, &floats_);
  set('xaud', 'qual', sizeof output_.quality, &output_.quality);
  set('xmov', 'time', sizeof start, &start);
  return status;
}

Status MovieStream::MeasureWithRecords() {
  TimeRecord length{};
  if (const Status status = HostMovieAudioReaderGetProperty(reader_.Get(), 'xaud', 'dura',
                                                            sizeof length, &length, nullptr))
    return status;
  // For example, 900 units at 600 a second are 12000 frames at 8000 Hz.
  framesWithRecords_ =
      exporting::Rescaled(length.value, length.scale, static_cast<i32>(floats_.sampleRate));
  return kSuccess;
}

AudioStatus MovieStream::Read(AudioConverter, u32* frames, SoundBufferList* list,
                              PacketDescription**, void* refCon) {
  // The converter calls this from C code, which no exception may cross.
  return WithoutThrowing([&] {
    constexpr u32 kFramesAtOnce = 4096;
    MovieStream& stream = *static_cast<MovieStream*>(refCon);
    *frames = std::min(*frames, kFramesAtOnce);
    SoundBufferList* const read = stream.buffers_.Prepare(stream.floats_, *frames * sizeof(f32));
    const Status status = HostMovieAudioReaderRead(stream.reader_.Get(), frames, read, nullptr);
    // The converter gets pointers and no copy, so the buffers are a member and last beyond this
    // call.
    exporting::PointAtBuffers(*list, *read);
    return status;
  });
}

}  // namespace soundfile
