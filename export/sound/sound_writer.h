#pragma once

#include "export/sound/sound_runs.h"
#include "export/sound/sound_settings.h"
#include "export/track_writer.h"
#include "host/media.h"

namespace exporting {

// What both roads share. The source's sound is cut into runs of one description. Each run goes
// through a conversion of its own, which is emptied before the next is opened; the track and its
// description are made for the first.
class SoundWriter : public TrackWriter {
 public:
  i32 KilobitsPerSecond() const override { return sound_.kilobitsPerSecond; }
  Status AdvanceTo(i64 time) final;
  Status Finish() final { return track_ ? track_.Place() : kSuccess; }

 protected:
  SoundWriter(const DataSource& source, TrackDestination destination, SoundSettings sound)
      : TrackWriter(source), sound_(std::move(sound)), destination_(destination), runs_(source) {}

  // Fills in description_, and answers the output's sample rate.
  virtual Status Describe(SoundDescHandle source, i32& sampleRate) = 0;
  virtual Status OpenConversion(SoundDescHandle source) = 0;
  // Writes about that many frames; kEndOfData when the run is all written and the conversion
  // closed.
  virtual Status Convert(i64 frames) = 0;

  // For the conversion's input: the run's next sample, or null at its end. A failure of the source
  // ends the run too, and becomes the result of the export.
  const ExportDataRequest* NextSample() { return runs_.NextSample(); }
  std::span<const u8> NextData() { return runs_.NextData(); }

  // Appends the data. Offsets of the references count from its beginning.
  Status Write(std::span<const u8> data, std::span<SampleReference> references);
  // The same for `count` samples of one size and duration.
  Status Write(std::span<const u8> data, u64 count, u32 duration);

  SoundSettings sound_;
  OwnedHandle description_;

 private:
  Status BeginRun();

  const TrackDestination destination_;
  NewTrack track_;
  i32 outputRate_ = 0;
  i64 framesWritten_ = 0;
  SoundRuns runs_;
};

// Through the host's older sound converter.
OwnedTrackWriter NewSoundConverterWriter(const DataSource& source, TrackDestination destination,
                                         SoundSettings sound);

// Through an audio converter that decodes, the mixer, and one that encodes.
OwnedTrackWriter NewAudioConverterWriter(const DataSource& source, TrackDestination destination,
                                         SoundSettings sound);

}  // namespace exporting
