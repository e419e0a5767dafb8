#pragma once

#include <optional>

#include "formats/sound/codec_parameters.h"
#include "host/atom_containers.h"
#include "host/owned_instance.h"
#include "host/owned_keelwork.h"

namespace soundfile {

// In which format an exporter writes. With audio settings ('hrau') an instance of StdAudio decides;
// else the description that was set does, or the movie's own sound, and StdSound1 only stores and
// restores it. A movie may be 0 where none is exported. All throw std::bad_alloc.
class OutputChoice {
 public:
  explicit OutputChoice(FourCC fileType = 0) : fileType_(fileType) {}
  void SetFileType(FourCC fileType) { fileType_ = fileType; }  // before all else

  Bool8 usesAudioSettings = 0;

  // Selectors 133, 134, 140 and 141. After a failure of the last three the settings component is a
  // new one.
  Status SetDescription(SoundDescHandle description);
  Status AskUser(Movie movie, Track track);
  Status GetAtoms(Movie movie, Track track, AtomContainer* atoms);
  Status SetAtoms(Movie movie, Track track, AtomContainer atoms);

  Status ForMovie(Movie movie, Track track, exporting::StreamSound& sound);
  // What one of the setters chose.
  const std::optional<exporting::StreamSound>& Chosen() const { return chosen_; }
  // Null where the encoder has none.
  Status GetCodecSettings(OwnedKW<KWObject>& settings) const;

 private:
  OwnedInstance& Component() { return usesAudioSettings ? audioSettings_ : soundSettings_; }
  Status ClosingOnFailure(Status status);
  Status Configure(Movie movie, Track track);
  Status ForgetSource();
  Status GiveSource(Movie movie, Track track);
  Status GiveBackChannels(u32 channelsOfSource);
  Status DescribeComponent(OwnedHandle& description);
  Status Choose(SoundDescHandle description);
  Status ChooseAsComponent();
  Status GiveChosen();
  Status AskUserOfOlderServices(Movie movie, Track track);

  FourCC fileType_;
  std::optional<exporting::StreamSound> chosen_;
  bool audioSettingsKnowChosen_ = false, audioSettingsKnowMovie_ = false;
  OwnedInstance soundSettings_, audioSettings_;
};

}  // namespace soundfile
