/*
 * Pulls records of linear PCM from the source component and hands them on with each sample
 * rewritten. The source and the output format must be set before data is asked for. Samples pass
 * through a common form in one vector and end in a byte buffer, both kept in the instance and
 * reused, so a delivered record holds only until the next request.
 */
#include "host/component_calls.h"
#include "host/sound_component_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/components/registry.h"
#include "standin/sound/stream_format.h"

// 'sift' 'conv' gives the linear PCM of its source another sample size, sign or byte order. Rate
// and channels stay.
namespace {

struct PcmConverter {
  Instance self;
  Instance source;
  SoundBufferRecord output;
  std::vector<Sample> samples;
  std::vector<u8> buffer;
};

// The rate is given as 0 because the form of a sample does not depend on it. Without a form,
// SetOutput refuses the request and GetSourceData fails.
std::optional<SampleForm> FormOfSound(const SoundBufferRecord& sound) {
  return FormOf(FormatOfCode(sound.format, 0, sound.channels, sound.sampleSize));
}

ComponentResult Open(void*, Instance self) {
  return NewInstanceRecord<PcmConverter>(self) ? kSuccess : kOutOfMemory;
}

ComponentResult Close(PcmConverter* converter, Instance) {
  // There is no record if Open ran out of memory; otherwise the source is closed together with its
  // converter.
  if (converter) HostComponentCloseInstance(converter->source);
  return FreeInstanceRecord(converter);
}

ComponentResult SetSource(PcmConverter* converter, u32, Instance source) {
  converter->source = source;
  return kSuccess;
}

ComponentResult GetSource(PcmConverter* converter, u32, Instance* source) {
  *source = converter->source;
  return kSuccess;
}

ComponentResult SetOutput(PcmConverter* converter, const SoundBufferRecord* requested,
                          SoundBufferRecord** actual) {
  // A refusal points the caller to the format still in force. On success `actual` is left alone.
  if (!FormOfSound(*requested)) {
    *actual = &converter->output;
    return kBadParameter;
  }
  converter->output = *requested;
  return kSuccess;
}

ComponentResult GetSourceData(PcmConverter* converter, SoundBufferRecord** record) {
  if (const ComponentResult result = CallSoundComponentGetSourceData(converter->source, record))
    return result;
  if (!*record || !(*record)->buffer) return kSuccess;  // the end is handed on
  SoundBufferRecord &given = **record, &output = converter->output;
  const std::optional<SampleForm> from = FormOfSound(given), to = FormOfSound(output);
  if (!from || !to) return kBadSoundFormat;

  const u32 frames = FramesIn(given, 1, from->bytes * given.channels);
  // Counts single samples, not frames: 100 frames of 8-bit stereo are 200 samples, and to 16 bits
  // they need 401 bytes with the spare one.
  converter->samples.resize(std::size_t{frames} * given.channels);
  converter->buffer.resize(converter->samples.size() * to->bytes + 1);  // null would be the end
  ReadSamples(*from, {given.buffer, converter->samples.size() * from->bytes}, converter->samples);
  WriteSamples(*to, converter->samples, converter->buffer);
  // Marks the source's record as used up; its frame count has to be taken before this.
  given.sampleCount = 0;
  // Only format and sample size stay as set; channels and rate follow each record of the source.
  output = {0,
            output.format,
            given.channels,
            output.sampleSize,
            given.sampleRate,
            frames,
            converter->buffer.data(),
            0};
  *record = &output;
  return kSuccess;
}

using Selectors =
    SelectorTable<On<-1, Open>, On<-2, Close>, CanDo, Version<0x00010000>, On<2, SetSource>,
                  On<3, GetSource>, On<4, GetSourceData>, On<5, SetOutput>>;

}  // namespace

void RegisterPcmConverter() {
  registry.Register({'sift', 'conv', 'brnl', 0, 0}, "Sample format converter", "",
                    DispatchConverter<Selectors, &PcmConverter::source>, nullptr);
}
