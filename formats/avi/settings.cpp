/*
 * Turns the choices for video and sound from the flat form in which Settings keeps them into atoms
 * and back, and opens the host's settings components with them. The components do the conversion:
 * one is opened, given one form and asked for the other. A Kind holds what differs between video
 * and sound, so that both take the same path. Measuring the output goes a step further and hands
 * the flat video settings to a second component that also knows the movie.
 */
#include "formats/avi/settings.h"

#include "export/movie/settings_bridge.h"
#include "formats/exporter_properties.h"
#include "host/atom_values.h"
#include "host/settings_calls.h"
#include "settings/records.h"

namespace avi {
namespace {

constexpr u32 kPrefFlags = 0x20 | settings::kPrefAnyFrameRate;
constexpr u32 kSequencePrefFlags = kPrefFlags | settings::kPrefSequence;

// Sets one type of information after the other, until one is refused.
class Information {
 public:
  explicit Information(Instance instance) : instance_(instance) {}

  template <class Value>
  Information& Set(FourCC type, const Value& value) {
    // The component gets only an address, so the type of the value must be exactly the one it
    // reads. This is why callers spell out u32{...} and i16{...}.
    if (status_ == kSuccess) status_ = CallStdCompressionSetInfo(instance_, type, &value);
    return *this;
  }
  Status Result() const { return status_; }

 private:
  Instance instance_;
  Status status_ = kSuccess;
};

// A component that refuses our defaults chooses its own.
Status OrOwnDefaults(Status status, Instance instance) {
  // Running out of memory says nothing about the defaults, so it is passed on instead of being
  // hidden by a second attempt.
  if (status == kSuccess || status == kOutOfMemory) return status;
  return CallStdCompressionDefaultsFromPicture(instance, nullptr, 1);
}

Status GiveVideoSettings(Handle flat, Instance video) {
  Information information(video);
  information.Set('pref', kPrefFlags);
  // Saved settings that are refused are an error for the caller. Only our defaults may be replaced
  // by the component's own.
  if (flat) return information.Set('ssta', flat).Result();
  information.Set('sptl', settings::SptlRecord{'cvid', 0, 16, 512})
      .Set('tprl', settings::TprlRecord{512, 0, 24})
      .Set('drat', settings::DratRecord{92160, 83, 256, 256});
  return OrOwnDefaults(information.Result(), video);
}

Status GiveSoundSettings(Handle flat, Instance sound) {
  Information information(sound);
  if (flat) return information.Set('ssta', flat).Result();
  // The format 'sowt' has a wave tag of its own, 1, so the default sound can be named in the file.
  // The rate is in 16.16 fixed point, which puts 22050 into the upper half.
  information.Set('ssct', FourCC{'sowt'})
      .Set('ssrt', u32{22050} << 16)
      .Set('ssss', i16{16})
      .Set('sscc', i16{1});
  return OrOwnDefaults(information.Result(), sound);
}

struct Kind {
  FourCC component;  // the subtype of its settings component
  FourCC group;      // the root atom of that component
  FourCC enabled;    // a root atom that counts by being there
  // A null handle asks for the defaults.
  Status (*give)(Handle flat, Instance instance);
};
constexpr Kind kVideo{'imag', 'vide', 'envi', GiveVideoSettings};
constexpr Kind kSound{'soun', 'soun', 'enso', GiveSoundSettings};

// Unlike OpenIfThere, this reports a missing component as a failure, because the caller needs the
// instance.
Status Open(const Kind& kind, Handle flat, OwnedInstance& instance) {
  const Status status = HostComponentOpenDefaultOut('scdi', kind.component, instance.Out());
  return status ? status : kind.give(flat, instance.Get());
}

// Leaves the instance empty for a component that is missing.
Status OpenIfThere(const Kind& kind, OwnedInstance& instance) {
  const Status status = HostComponentOpenDefaultOut('scdi', kind.component, instance.Out());
  // Success does not mean that there is an instance, so callers have to test for it as well.
  return status == kOutOfMemory ? status : kSuccess;
}

Status AddGroup(AtomContainer atoms, const Kind& kind, Handle flat) {
  OwnedInstance instance;
  OwnedHandle group;
  // A missing component ends this with success and without a group, so the other kind can still be
  // stored.
  if (const Status status = OpenIfThere(kind, instance); status || !instance) return status;
  if (const Status status = kind.give(flat, instance.Get())) return status;
  if (const Status status = CallStdCompressionGetSettingsAtoms(instance.Get(), group.Out()))
    return status;
  return HostAtomInsertContainer(atoms, 0, group.Get());
}

Status AddEnabled(AtomContainer atoms, const Kind& kind, bool enabled) {
  return enabled ? AddNumberAtom(atoms, 0, kind.enabled, u8{1}) : kSuccess;
}

// Atoms of a type are counted from 1, and 0 as the answer means that there is none.
bool Has(AtomContainer atoms, FourCC type) { return HostAtomNthChildOfType(atoms, 0, type, 1); }

// Leaves `flat` empty for atoms that have no such group.
Status ReadGroup(AtomContainer atoms, const Kind& kind, OwnedHandle& flat) {
  if (!Has(atoms, kind.group)) return kSuccess;
  OwnedInstance instance;
  if (const Status status = OpenIfThere(kind, instance); status || !instance) return status;
  if (kind.group == 'vide')
    if (const Status status = Information(instance.Get()).Set('pref', kPrefFlags).Result())
      return status;
  // The component gets the whole container, not just its group, and is then asked for what it took
  // from it in flat form.
  if (const Status status = CallStdCompressionSetSettingsAtoms(instance.Get(), atoms))
    return status;
  return CallStdCompressionGetInfo(instance.Get(), 'ssta', flat.Out());
}

}  // namespace

Status OpenVideoSettings(const Settings& settings, OwnedInstance& instance) {
  return Open(kVideo, settings.video.Get(), instance);
}

Status OpenSoundSettings(const Settings& settings, OwnedInstance& instance) {
  return Open(kSound, settings.sound.Get(), instance);
}

// The container gets a group even for settings that are still empty, as the component is then
// given the defaults. Whether a kind is exported is stored apart from its group, so switching it
// off does not lose its settings.
Status SettingsToAtoms(const Settings& settings, OwnedHandle& atoms) {
  if (const Status status = HostAtomContainerCreate(atoms.Out())) return status;
  if (const Status status = AddGroup(atoms.Get(), kVideo, settings.video.Get())) return status;
  if (const Status status = AddGroup(atoms.Get(), kSound, settings.sound.Get())) return status;
  if (const Status status = AddEnabled(atoms.Get(), kVideo, settings.exportsVideo)) return status;
  return AddEnabled(atoms.Get(), kSound, settings.exportsSound);
}

Status SettingsFromAtoms(AtomContainer atoms, Settings& settings) {
  // Both groups are read into locals first, so a failure in the second leaves `settings` as it
  // was.
  OwnedHandle video, sound;
  if (const Status status = ReadGroup(atoms, kVideo, video)) return status;
  if (const Status status = ReadGroup(atoms, kSound, sound)) return status;
  // An enabling atom without its group does not count, as there would be no settings to export
  // with.
  settings.exportsVideo = Has(atoms, kVideo.group) && Has(atoms, kVideo.enabled);
  settings.exportsSound = Has(atoms, kSound.group) && Has(atoms, kSound.enabled);
  // Empty when the atoms lack the group or the component is missing; the earlier settings then
  // stay.
  if (video) settings.video = std::move(video);
  if (sound) settings.sound = std::move(sound);
  return kSuccess;
}

// The settings pass through their own component first, so that empty ones become defaults. Its
// flat form then sets up a 'vide' component, which gets the geometry of the movie before it is
// asked for a size.
Status MeasureOutput(const Settings& settings, Movie movie, FourCC id, i32& pixels) {
  OwnedInstance own;
  OwnedHandle flat;
  if (const Status status = OpenVideoSettings(settings, own)) return status;
  if (const Status status = CallStdCompressionGetInfo(own.Get(), 'ssta', flat.Out())) return status;

  const OwnedInstance video(HostComponentOpenDefault('scdi', 'vide'));
  if (!video) return kBadParameter;
  const Bool8 usesEncoderFrame = 1;
  Information(video.Get()).Set('pref', kSequencePrefFlags).Set('ssta', flat.Get());
  CallComponentSetProperty(video.Get(), 'scdv', 'uenf', sizeof usesEncoderFrame, &usesEncoderFrame);
  exporting::GiveSourceGeometry(video.Get(), movie, nullptr);

  const auto ask = [&](FourCC asked) -> Status {
    return CallComponentGetProperty(video.Get(), 'scdv', asked, sizeof pixels, &pixels, nullptr);
  };
  // Only a question that the component does not know falls back to the plain width or height.
  // Other failures go to the caller.
  const Status status = ask(id);
  if (status != kInformationUnsupported) return status;
  return ask(formats::AsksForWidth(id) ? 'swdt' : 'shgt');
}

}  // namespace avi
