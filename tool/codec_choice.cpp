#include "tool/codec_choice.h"

#include <algorithm>

#include "formats/flic/flic_settings.h"
#include "host/atom_containers.h"
#include "host/component_calls.h"
#include "host/images.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"
#include "host/settings_calls.h"
#include "settings/atom_group.h"
#include "settings/records.h"
#include "settings/sound_formats.h"
#include "tool/dv_stream_choice.h"
#include "tool/picture_settings.h"

namespace {

constexpr FourCC kGeometry = 'isiz';  // of pictures that the file describes

Atom RootAtom(AtomContainer atoms, FourCC type) {
  return HostAtomNthChildOfType(atoms, 0, type, 1);
}

bool HasSetting(Instance exporter, FourCC type) {
  OwnedHandle atoms;
  CallMovieExporterGetSettings(exporter, atoms.Out());
  return atoms && RootAtom(atoms.Get(), type);
}

// The command has no option for a data rate, and a limit would overrule the quality.
Status LiftDataRate(Instance video) {
  settings::DratRecord rate{};
  CallStdCompressionGetInfo(video, 'drat', &rate);
  if (rate.dataRate == 0) return kSuccess;
  rate.dataRate = 0;
  return CallStdCompressionSetInfo(video, 'drat', &rate);
}

// Full colour, as far as the codec has it; 0 leaves the choice to the host.
i16 DepthFor(FourCC codec) {
  CodecTraits traits{};
  HostCodecGetTraits(&traits, codec, 0);
  if (traits.depthFlags & CodecTraits::kDepth24) return 24;
  return traits.depthFlags & CodecTraits::kDepth16 ? 16 : 0;
}

Status ChooseVideo(const CodecChoice& choice, bool fileDescribesPictures, Instance video) {
  settings::SptlRecord spatial{};
  settings::TprlRecord temporal{};
  CallStdCompressionGetInfo(video, 'sptl', &spatial);
  CallStdCompressionGetInfo(video, 'tprl', &temporal);

  Component compressor = 0;
  const bool defaultIsHere = HostFindCodec(spatial.codecType, 0, &compressor, nullptr) == kSuccess;
  if (choice.video != 0 || !defaultIsHere)
    spatial = {choice.video != 0 ? choice.video : FourCC{'jpeg'}, 0, spatial.depth,
               spatial.spatialQuality};
  if (choice.quality) {
    spatial.spatialQuality = *choice.quality;
    temporal.temporalQuality = std::max(1u, *choice.quality);  // 0 asks for key frames alone
  }
  if (choice.video != 0) spatial.depth = DepthFor(choice.video);
  if (choice.frameRate != 0) temporal.frameRate = choice.frameRate;
  if (const Status status = LiftDataRate(video)) return status;
  if (const Status status = CallStdCompressionSetInfo(video, 'sptl', &spatial)) return status;
  if (const Status status = CallStdCompressionSetInfo(video, 'tprl', &temporal)) return status;
  return choice.movie ? KeepPicturesOf(choice.movie, fileDescribesPictures, video) : kSuccess;
}

Status ChooseSound(const CodecChoice& choice, Instance sound) {
  const Bool8 allowed = 1;
  CallStdCompressionSetInfo(sound, 'cvbr', &allowed);
  Status status = kSuccess;
  const auto set = [&](FourCC type, auto value) {
    if (status == kSuccess && value != 0) status = CallStdCompressionSetInfo(sound, type, &value);
  };
  set('ssrt', choice.sampleRate);
  set('sscc', choice.channels);
  set('ssct', choice.sound);
  return status;
}

// Lets a settings component change its group among the exporter's atoms, if they have one, and with
// that of video the geometry beside it.
Status ChangeGroup(AtomContainer atoms, FourCC group, const auto& change) {
  if (!RootAtom(atoms, group)) return kSuccess;
  OwnedInstance component;
  OwnedHandle changed;
  if (const Status status = HostComponentOpenDefaultOut('scdi', group, component.Out()))
    return status;
  if (const Status status = CallStdCompressionSetSettingsAtoms(component.Get(), atoms))
    return status;
  if (const Status status = change(component.Get())) return status;
  if (const Status status = CallStdCompressionGetSettingsAtoms(component.Get(), changed.Out()))
    return status;
  for (const FourCC type : {group, kGeometry})
    if (const Atom old = RootAtom(atoms, type), own = RootAtom(changed.Get(), type); old && own)
      if (const Status status = HostAtomReplace(atoms, old, changed.Get(), own)) return status;
  return kSuccess;
}

// For a group that holds one number alone, if the exporter has it.
Status ChangeNumber(AtomContainer atoms, FourCC group, FourCC type, u32 number) {
  const Atom old = RootAtom(atoms, group);
  if (!old) return kSuccess;
  HostAtomRemove(atoms, old);
  settings::AtomGroupWriter changed(atoms, group);
  changed.AddBig(type, number);
  return changed.Result();
}

// What exporters that compress no sequence have in groups of their own.
Status ChooseAnimation(const CodecChoice& choice, AtomContainer atoms) {
  if (choice.frameRate != 0)
    if (const Status status =
            ChangeNumber(atoms, 'time', 'fps ', static_cast<u32>(choice.frameRate)))
      return status;
  // Fixed colours leave speckles.
  return ChangeNumber(atoms, 'colr', 'ctid', flic::ExportSettings::kOptimal);
}

Status UseAudioSettings(Instance exporter, Bool8 on) {
  return static_cast<Status>(CallComponentSetProperty(exporter, 'spit', 'hrau', sizeof on, &on));
}

// Exporters whose files lack a format choose another in its place.
Status CheckSoundFormat(FourCC wanted, Instance exporter) {
  OwnedHandle atoms;
  OwnedInstance sound;
  if (const Status status = CallMovieExporterGetSettings(exporter, atoms.Out())) return status;
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'soun', sound.Out())) return status;
  if (const Status status = CallStdCompressionSetSettingsAtoms(sound.Get(), atoms.Get()))
    return status;
  FourCC format = 0;
  CallStdCompressionGetInfo(sound.Get(), 'ssct', &format);
  const bool isPlain = settings::IsUncompressedSound(format);
  return format == wanted || (isPlain && settings::IsUncompressedSound(wanted))
             ? kSuccess
             : kSoundFormatUnknown;
}

}  // namespace

// Only there the settings name the kind of image.
bool WritesSeries(Instance exporter) { return HasSetting(exporter, 'ftyp'); }

const char* OptionWithoutPlace(const CodecChoice& choice, Instance exporter) {
  const auto has = [&](FourCC type) { return HasSetting(exporter, type); };
  // The kind of image is the codec.
  if (choice.video != 0 && (!has('vide') || WritesSeries(exporter))) return "--video";
  if (choice.quality && !has('vide')) return "--quality";
  if (choice.frameRate != 0 && !has('vide') && !has('time')) return "--fps";
  if (choice.system != 0 &&
      CallComponentGetPropertyInfo(exporter, 'vide', 'frmt', nullptr, nullptr, nullptr) != kSuccess)
    return "--system";
  return choice.sound != 0 && !has('soun') ? "--sound" : nullptr;
}

Status ApplyChoice(const CodecChoice& choice, Instance exporter) {
  if (const Status status = ChooseStream(choice, exporter)) return status;
  // Exporters of sound files keep the movie's own format, as long as nobody sets one. With audio
  // settings it may have more than 16 bits, two channels and 65535 Hz; but Sun audio would lose its
  // mu-law, and sound resources can hold no more.
  ComponentSpec spec{};
  HostComponentGetDescription(exporter, &spec);
  if (spec.manufacturer == 'soun' && choice.sound == 0)
    return UseAudioSettings(exporter, spec.subtype == 'AIFF' || spec.subtype == 'WAVE');
  // Without them a movie file's sound has 16 bits, whatever its format.
  if (spec.subtype == 'MooV' && settings::IsWidePcm(choice.sound))
    if (const Status status = UseAudioSettings(exporter, true)) return status;

  OwnedHandle atoms;
  if (const Status status = CallMovieExporterGetSettings(exporter, atoms.Out())) return status;
  const bool describesPictures = RootAtom(atoms.Get(), kGeometry) != 0;
  if (const Status status = ChangeGroup(atoms.Get(), 'vide', [&](Instance video) {
        return ChooseVideo(choice, describesPictures, video);
      }))
    return status;
  if (const Status status = ChangeGroup(atoms.Get(), 'soun',
                                        [&](Instance sound) { return ChooseSound(choice, sound); }))
    return status;
  if (const Status status = ChooseAnimation(choice, atoms.Get())) return status;
  if (const Status status = CallMovieExporterSetSettings(exporter, atoms.Get())) return status;
  return choice.sound != 0 ? CheckSoundFormat(choice.sound, exporter) : kSuccess;
}
