/*
 * Keeps the sound format that a client has chosen and works out the format of an export from it,
 * from the host's settings component and from the movie. A choice arrives as a description, a
 * container of settings or through a dialog, and passes through Choose, which checks it before it
 * replaces the last. With usesAudioSettings the component holds the output: Configure gives it the
 * source, then the choice, then the limits of the file, and audioSettingsKnowChosen_ tells whether
 * it has the present choice. The older way keeps to chosen_. Most failures close the component,
 * and the next call of Configure opens another.
 */
#include "formats/sound/output_choice.h"

#include "export/sound/encoder_settings.h"
#include "export/sound/sound_writer.h"
#include "export/sound/stream_formats.h"
#include "formats/sound/audio_limits.h"
#include "formats/sound/descriptions.h"
#include "formats/sound/file_headers.h"
#include "formats/sound/format_fitting.h"
#include "formats/sound/own_sound.h"
#include "formats/sound/sound_dialog.h"
#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/settings_calls.h"

namespace soundfile {
namespace {

using exporting::StreamSound;

template <class Value>
Status SetAudio(Instance settings, FourCC id, Value value) {
  return static_cast<Status>(CallComponentSetProperty(settings, 'scda', id, sizeof value, &value));
}

template <class Value>
Status GetAudio(Instance settings, FourCC id, Value* value) {
  return static_cast<Status>(
      CallComponentGetProperty(settings, 'scda', id, sizeof *value, value, nullptr));
}

Status GiveAsDescription(Instance settings, FourCC id, const StreamSound& sound) {
  OwnedHandle description;
  const Status status = DescribeInVersion2(sound, description);
  return status ? status : SetAudio(settings, id, description.Get());
}

// Sound that the older descriptions cannot say becomes the nearest that every reader knows.
Status NarrowForOlderServices(StreamSound& sound) {
  CodecParameters unused;
  // The conversion serves as a test: kBadParameter means that the sound cannot be said. Success
  // and other failures go back with the sound unchanged.
  const Status status = ParametersOfStream(sound, unused);
  if (status != kBadParameter) return status;
  StreamFormatRecord& format = sound.format;
  KeepToStereo(sound);
  // The older field for the rate has 16 bits before the point, so 96000 becomes 48000 while 44100
  // stays.
  if (format.sampleRate >= 65536) format.sampleRate = 48000;
  // Wider samples, floating point among them, become packed signed integers of 16 bits.
  if (format.bitsPerChannel > 16) {
    format.bitsPerChannel = 16;
    format.formatFlags = (format.formatFlags & ~StreamFormatRecord::kFloat) |
                         StreamFormatRecord::kSigned | StreamFormatRecord::kPacked;
  }
  HostPcmFormatMakeInterleaved(&format);
  return kSuccess;
}

// Clients that ask for a resource play it at once: uncompressed sound is in the machine's order.
void NamePlainSoundForResource(SoundFormatDesc& sound) {
  // Version 2 keeps its true values in fields of its own, so those tested below would mislead.
  if (sound.version >= 2) return;
  // The order matters: 'NONE' with 16 bits first becomes 'raw ' and then 'sowt'. Signed samples of
  // 8 bits end as 'raw '.
  if (sound.format == 0 || sound.format == 'NONE') sound.format = 'raw ';
  if (sound.format == 'raw ' && sound.sampleSize == 16) sound.format = 'sowt';
  if ((sound.format == 'twos' || sound.format == 'sowt') && sound.sampleSize == 8)
    sound.format = 'raw ';
}

}  // namespace

Status OutputChoice::SetDescription(SoundDescHandle description) {
  // Kept to be put back, as the component may refuse a choice that Choose has accepted.
  std::optional<StreamSound> former = chosen_;
  const bool knewFormer = audioSettingsKnowChosen_;
  if (const Status status = Choose(description)) return status;
  // Without a movie, for the description stands by itself. The older component is not asked here.
  const Status status = usesAudioSettings ? Configure(nullptr, nullptr) : kSuccess;
  if (status == kSuccess) return kSuccess;

  chosen_ = std::move(former);
  // Where only the limits failed, the component has taken the new choice.
  const bool hasTakenIt = std::exchange(audioSettingsKnowChosen_, knewFormer);
  // A component that has taken the refused choice is closed, and a new one will get the former.
  // One that has not taken it stays open.
  return hasTakenIt ? ClosingOnFailure(status) : status;
}

Status OutputChoice::Choose(SoundDescHandle description) {
  if (HandleBytes(description).size() < sizeof(SoundFormatDesc)) return kBadParameter;
  // The steps below change the description, and the client's own must stay as it is.
  const OwnedHandle copy(HostHandleDuplicate(description));
  if (!copy) return kOutOfMemory;
  if (fileType_ == kResource) NamePlainSoundForResource(exporting::SoundFormatOf(copy.Get()));

  if (const Status status = exporting::CompleteCodecSettings(copy.Get())) return status;
  StreamSound sound;
  if (const Status status = exporting::ReadDescription(copy.Get(), sound))
    return status == kSoundFormatUnknown ? kNoHandler : status;
  // The older way fits the choice to the file at once, and the fields of the older descriptions
  // must be able to say it. With audio settings the component gets its limits in Configure.
  if (!usesAudioSettings) {
    FitToFile(fileType_, sound);
    if (CodecParameters unused; const Status status = ParametersOfStream(sound, unused))
      return status;
  }
  if (const Status status = CheckReadable(sound.format)) return status;
  // Set after the last check, so a failure above leaves the former choice in place. The component
  // does not have the new one yet.
  chosen_ = std::move(sound);
  audioSettingsKnowChosen_ = false;
  return kSuccess;
}

// The limits come last and every time, for they also move an output that lies outside them.
Status OutputChoice::Configure(Movie movie, Track track) {
  if (!movie && usesAudioSettings)
    if (const Status status = ForgetSource()) return status;
  OwnedInstance& component = Component();
  const bool isNew = !component;
  if (isNew)
    if (const Status status = HostComponentOpenDefaultOut(
            'scdi', usesAudioSettings ? 'audi' : 'soun', component.Out()))
      return status;
  // The older component does not get the choice here; GetAtoms and SetAtoms call GiveChosen for
  // that.
  if (!usesAudioSettings) return LimitOfferedFormats(fileType_, component.Get());

  // A new component goes through this even without a movie, since the layouts for AIFF are offered
  // there.
  if (movie || isNew)
    if (const Status status = GiveSource(movie, track)) return status;
  if (const Status status = GiveChosen()) return status;
  return LimitAudioSettings(fileType_, component.Get());
}

// What is stored, restored or described has no movie, and the last one's sound must not limit it.
// Only a new component has no source.
Status OutputChoice::ForgetSource() {
  if (!audioSettings_ || !audioSettingsKnowMovie_) return kSuccess;
  OwnedHandle flat;
  // The settings move to the new component as a whole. Channels that the last source took away are
  // given back first, or their loss would move along; UINT32_MAX stands for a source that limits
  // nothing.
  if (chosen_) {
    if (const Status status = GiveBackChannels(UINT32_MAX)) return status;
    if (const Status status = GetAudio(audioSettings_.Get(), 'ssta', flat.Out())) return status;
  }
  OwnedInstance without;
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'audi', without.Out()))
    return status;
  if (flat)
    if (const Status status = SetAudio(without.Get(), 'ssta', flat.Get())) return status;
  // Replaced once the new component has the settings, so that a failure above leaves the old one
  // in use.
  audioSettings_ = std::move(without);
  return GiveSource(nullptr, nullptr);
}

// Every time: a movie at the address of the last one may be another.
Status OutputChoice::GiveSource(Movie movie, Track track) {
  const Instance settings = audioSettings_.Get();
  // Set ahead of the calls that may fail, so ForgetSource also replaces a component that got just
  // a part of the source.
  audioSettingsKnowMovie_ = movie != nullptr;
  SetAudio(settings, 'prmv', movie);
  SetAudio(settings, 'prtk', track);
  u32 channels = 0;
  if (movie) {
    StreamSound source;
    if (const Status status = exporting::CountDiscreteChannels(movie, track, channels))
      return status;
    if (const Status status = DescribeOwnSound(movie, track, source)) return status;
    // Comes after the source has been described, as its channels are the bound, and before the
    // component learns of that source.
    if (const Status status = GiveBackChannels(source.format.channelsPerFrame)) return status;
    if (const Status status = GiveAsDescription(settings, 'isdh', source)) return status;
  }
  return fileType_ == kAiff ? OfferAiffLayouts(settings, channels) : kSuccess;
}

// An output has no more channels than its source, so one that was chosen with more may have lost
// some to the source before.
Status OutputChoice::GiveBackChannels(u32 channelsOfSource) {
  StreamFormatRecord output{};
  // A choice that the component does not have yet is given to it in full by GiveChosen.
  if (!chosen_ || !audioSettingsKnowChosen_) return kSuccess;
  if (const Status status = GetAudio(audioSettings_.Get(), 'osbd', &output)) return status;
  // With 6 channels chosen and an output of 2, a source of 6 makes 6 possible, and the choice is
  // given again. A source of 1 makes 1 possible, and the output is left alone.
  const u32 possible = std::min(chosen_->format.channelsPerFrame, channelsOfSource);
  return output.channelsPerFrame < possible
             ? GiveAsDescription(audioSettings_.Get(), 'osdh', *chosen_)
             : kSuccess;
}

Status OutputChoice::GiveChosen() {
  if (!chosen_) return kSuccess;
  // The older component has no flag that tells what it knows and gets the choice at each call.
  if (!usesAudioSettings) {
    CodecParameters parameters;
    const Status status = ParametersOfStream(*chosen_, parameters);
    return status ? status : GiveToSettings(parameters, soundSettings_.Get());
  }
  if (audioSettingsKnowChosen_) return kSuccess;
  const Status status = GiveAsDescription(audioSettings_.Get(), 'osdh', *chosen_);
  // After a failure the flag stays false, and the next call tries again.
  audioSettingsKnowChosen_ = status == kSuccess;
  return status;
}

Status OutputChoice::DescribeComponent(OwnedHandle& description) {
  return usesAudioSettings ? GetAudio(audioSettings_.Get(), 'osdh', description.Out())
                           : DescribeSettings(soundSettings_.Get(), description);
}

Status OutputChoice::ChooseAsComponent() {
  OwnedHandle description;
  if (const Status status = DescribeComponent(description)) return status;
  if (const Status status = Choose(description.Get())) return status;
  // Choose has just cleared the flag, but this choice came from the component itself. The older
  // way does not use it.
  audioSettingsKnowChosen_ = usesAudioSettings;
  return kSuccess;
}

Status OutputChoice::ClosingOnFailure(Status status) {
  if (status != kSuccess) {
    // A component in which a step has failed may hold half of a change. chosen_ stays, and goes to
    // the next component because the flag is cleared.
    Component().Reset();
    audioSettingsKnowChosen_ = false;
  }
  return status;
}

Status OutputChoice::GetAtoms(Movie movie, Track track, AtomContainer* atoms) {
  *atoms = nullptr;
  // In this chain the first failure skips the steps after it and is what the caller gets.
  Status status = Configure(movie, track);
  // Does nothing for audio settings, where Configure has already given the choice; the older
  // component gets it here.
  if (!status) status = GiveChosen();
  if (!status) status = CallStdCompressionGetSettingsAtoms(Component().Get(), atoms);
  return ClosingOnFailure(status);
}

Status OutputChoice::SetAtoms(Movie movie, Track track, AtomContainer atoms) {
  Status status = Configure(movie, track);
  if (!status) status = GiveChosen();  // the container need not name every value
  if (!status) status = CallStdCompressionSetSettingsAtoms(Component().Get(), atoms);
  // GiveChosen within this does nothing, as the component counts as knowing the choice; the limits
  // are set once more, for the container may have moved the output outside them.
  if (!status) status = Configure(movie, track);  // the container may name another source
  if (!status) status = ChooseAsComponent();
  return ClosingOnFailure(status);
}

Status OutputChoice::AskUser(Movie movie, Track track) {
  if (!usesAudioSettings) return AskUserOfOlderServices(movie, track);
  Status status = Configure(movie, track);
  // A movie without a sound track can still have its settings chosen, just without a source.
  if (status == kNoTrack) status = Configure(nullptr, nullptr);
  if (!status) status = CallStdCompressionRequestImageSettings(audioSettings_.Get());
  if (!status) status = ChooseAsComponent();
  // After a cancelled dialog the component stays open and the choice is the former one.
  return status == kCancelled ? status : ClosingOnFailure(status);
}

// The dialog begins with what an export would write now, where that can be said.
Status OutputChoice::AskUserOfOlderServices(Movie movie, Track track) {
  StreamSound sound;
  CodecParameters shown;
  exporting::MemoryWatch watch;
  // A sound that cannot be found or said merely leaves the dialog without a beginning; a lack of
  // memory ends the call.
  const bool isKnown =
      watch(ForMovie(movie, track, sound)) && watch(ParametersOfStream(sound, shown));
  if (const Status status = watch.Failure()) return status;
  OwnedHandle description;
  const Status status = AskForSound(fileType_, isKnown ? &shown : nullptr, description);
  return status ? status : Choose(description.Get());
}

Status OutputChoice::ForMovie(Movie movie, Track track, StreamSound& sound) {
  sound = {};
  if (usesAudioSettings) {
    OwnedHandle description;
    // The component is asked after it has got this movie, since the source can change its output.
    if (const Status status = Configure(movie, track)) return status;
    if (const Status status = DescribeComponent(description)) return status;
    if (const Status status = exporting::ReadDescription(description.Get(), sound)) return status;
    // A resource is described in the older way, so even the component's output is narrowed to what
    // that can say.
    if (fileType_ == kResource)
      if (const Status status = NarrowForOlderServices(sound)) return status;
    FitSamplesToFile(fileType_, sound.format);
    // The quality is a property of its own, which is asked for separately.
    return GetAudio(audioSettings_.Get(), 'qlty', &sound.quality);
  }
  if (chosen_) {
    sound = *chosen_;
  } else {
    // Without a choice the export follows the movie's own sound, narrowed to the older
    // descriptions, and a Sun audio file gets mu-law.
    if (const Status status = DescribeOwnSound(movie, track, sound)) return status;
    if (const Status status = NarrowForOlderServices(sound)) return status;
    if (fileType_ == kSunAudio) MakeMuLaw(sound);
  }
  FitToFile(fileType_, sound);
  sound.quality = kUsualQuality;
  return kSuccess;
}

Status OutputChoice::GetCodecSettings(OwnedKW<KWObject>& settings) const {
  KWObject answer = nullptr;
  const Status status =
      usesAudioSettings && audioSettings_ ? GetAudio(audioSettings_.Get(), 'cdst', &answer) : 0;
  settings.reset(answer);
  // A component that has no such settings is no failure: the caller then gets success and whatever
  // the answer holds, which is null where no component was asked.
  return status == kOutOfMemory ? status : kSuccess;
}

}  // namespace soundfile
