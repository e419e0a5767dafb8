#pragma once

#include "export/export_records.h"
#include "export/sound/audio_chain.h"
#include "formats/sound/exporter.h"

namespace soundfile {

// The mixed sound of a movie from some time on, in the output's format: the host's reader and a
// converter behind it. All throw std::bad_alloc.
class MovieStream {
 public:
  MovieStream() : chain_(Read, this) {}

  // The codec's settings may be null.
  Status Open(const MovieRange& range, exporting::StreamSound output, KWObject codecSettings,
              const exporting::ExportRecords& records);

  const exporting::StreamSound& Output() const { return output_; }
  // How many frames there are from the start on, where a client's records may have added some;
  // else 0.
  i64 FramesWithRecords() const { return framesWithRecords_; }

  // Up to that many packets, good until the next call; none at the end.
  Status Pull(u32 count, exporting::AudioChain::Packets& packets) {
    return chain_.Pull(count, packets);
  }

 private:
  static AudioStatus Read(AudioConverter, u32* frames, SoundBufferList* list, PacketDescription**,
                          void* stream);
  Status SetUpReader(const MovieRange& range);
  Status MeasureWithRecords();

  exporting::StreamSound output_;
  StreamFormatRecord floats_{};
  i64 framesWithRecords_ = 0;
  exporting::OwnedAudioReader reader_;
  exporting::BufferList buffers_;
  exporting::AudioChain chain_;
};

}  // namespace soundfile
