/*
 * Turns the exporter's settings into a container of atoms and back. For writing, a video and a
 * sound settings component supply their own atoms, and the exporter adds its sizes, effects,
 * switches and way of saving to them. For reading, the components get the whole container and
 * their flat settings are taken over, followed by the exporter's own atoms. Reading works on a
 * copy of the settings that replaces them at the very end, so a failure changes nothing. Most
 * atoms that a container lacks leave their setting as it was, but some mark a complete set, and
 * then a lack means none.
 */
#include "export/movie/settings_atoms.h"

#include "export/movie/settings_bridge.h"
#include "host/atom_values.h"
#include "host/component_calls.h"
#include "host/settings_calls.h"

namespace exporting {
namespace {

// ---- Writing ----

// Adds atoms until one fails.
class AtomsWriter {
 public:
  // The container stays the caller's; the writer does not dispose of it.
  explicit AtomsWriter(AtomContainer container) : container_(container) {}

  // The atoms of a settings component; none when that is missing.
  void AddFrom(Status opened, const OwnedInstance& component) {
    OwnedHandle atoms;
    MemoryWatch watch;
    if (watch(opened)) watch(CallStdCompressionGetSettingsAtoms(component.Get(), atoms.Out()));
    Note(watch.Failure());
    if (atoms) Note(HostAtomInsertContainer(container_, 0, atoms.Get()));
  }

  // Gives 0 after a failure, which is also the number of the root. Atoms added under it then land
  // in the wrong place, but Result has the failure and the container is thrown away.
  Atom AddParent(FourCC type) {
    Atom added = 0;
    Note(HostAtomAddChild(container_, 0, type, 1, 0, 0, nullptr, &added));
    return added;
  }

  template <std::integral Number>
  void Add(Atom parent, FourCC type, Number number) {
    Note(AddNumberAtom(container_, parent, type, number));
  }

  // Without children no atom is written, which the reader takes for none if the set is complete.
  void AddChildren(Atom parent, FourCC type, i32 id, const OwnedHandle& children) {
    if (children) Note(AddAtomWithChildren(container_, parent, type, id, children.Get()));
  }

  Status Result() const { return status_; }

 private:
  // Keeps the first failure. Later calls still run, but their success cannot hide it.
  void Note(Status status) {
    if (status_ == kSuccess) status_ = status;
  }

  AtomContainer container_;
  Status status_ = kSuccess;
};

Status WriteAtoms(const MovieExporter& exporter, AtomContainer container) {
  const ExportSettings& settings = exporter.settings;
  AtomsWriter writer(container);
  OwnedInstance component;

  const FourCC kind = VideoSettingsKind();
  const u32 prefFlags =
      MovieExporter::kVideoPrefFlags | (kind == 'vide' ? u32{settings::kPrefSequence} : 0);
  // The component is opened while the arguments are worked out, so AddFrom finds it filled in
  // through the reference.
  writer.AddFrom(OpenVideoSettings(kind, settings, prefFlags, component), component);
  // There is a 'vide' atom once the component's atoms are in. Without it the exporter's own video
  // atoms have no place and are left out.
  if (const Atom video = HostAtomNthChildOfType(container, 0, 'vide', 1)) {
    const FixedSize size = settings.geometry.chosen.size;
    writer.AddChildren(video, 'effe', 1, settings.effects[0]);
    writer.AddChildren(video, 'effe', 2, settings.effects[1]);
    // Written in every 'vide' atom, unlike effects and sizes, so the reader can tell by it that
    // the set is complete.
    writer.Add(video, 'trnc', settings.mayCopyVideo);
    // Zero stands for a side that was not chosen. Width and height are independent of each other.
    if (size.width != 0) writer.Add(video, 'wdth', size.width);
    if (size.height != 0) writer.Add(video, 'hegt', size.height);
  }
  writer.AddFrom(OpenSoundSettings(SoundSettingsKind(exporter), settings.sound.Get(), component),
                 component);

  if (settings.movieTimeScale > 0) writer.Add(0, 'tmsc', settings.movieTimeScale);
  // Presence is what counts for 'envi' and 'enso'; the reader does not look at the number.
  if (settings.exportsVideo) writer.Add(0, 'envi', u8{1});
  if (settings.exportsSound) writer.Add(0, 'enso', u8{1});
  const Atom save = writer.AddParent('save');
  writer.Add(save, 'fast', u8{settings.fastStart});
  // The style goes out twice in this case. On reading, 'ssty' has the last word.
  if (settings.saveStyle == SaveStyle::kCompressedHeader) writer.Add(save, 'cmpm', u8{1});
  writer.Add(save, 'ssty', static_cast<u16>(settings.saveStyle));
  writer.AddChildren(save, 'hint', 1, settings.hints);
  return writer.Result();
}

// ---- Reading ----

// The children of one atom.
struct Group {
  AtomContainer container;
  // Zero is the root, but also what a search for an atom gives when it finds none, so a group must
  // be checked before its children are read.
  Atom atom;

  Atom Child(FourCC type, i32 index = 1) const {
    return HostAtomNthChildOfType(container, atom, type, index);
  }

  // The number stays as it is without such a child, which is no failure.
  template <std::integral Number>
  Status Read(FourCC type, Number& number) const {
    const Atom child = Child(type);
    return child ? ReadNumberAtom(container, child, number) : kSuccess;
  }

  Status ReadChildren(FourCC type, i32 index, OwnedHandle& children) const {
    const Atom parent = Child(type, index);
    return parent ? CopyAtomChildren(container, parent, children) : kSuccess;
  }
};

// The side is a 16.16 number and the component takes whole pixels: 0x01400000 becomes 320. The
// component is told just when the container has the atom, so its own value stays otherwise.
Status ReadSide(const Group& video, FourCC type, Instance component, FourCC property, Fixed& side) {
  if (const Status status = video.Read(type, side)) return status;
  const i32 pixels = side >> 16;
  if (!video.Child(type) || !component) return kSuccess;
  return CallComponentSetProperty(component, 'scdv', property, sizeof pixels, &pixels);
}

Status ReadVideo(const Group& video, ExportSettings& read) {
  // With 'trnc' the set is complete, and effects or sizes that do not appear in it were not
  // chosen. They are cleared first, or those from before would live on. Without it the container
  // changes just what it names.
  const bool isWhole = video.Child('trnc');
  if (isWhole)
    for (OwnedHandle& effect : read.effects) effect.Reset();
  if (isWhole || AtomAt(video.container, {'isiz'})) read.geometry.chosen.size = {};

  const FourCC kind = VideoSettingsKind();
  OwnedInstance component;
  if (const Status status = HostComponentOpenDefaultOut('scdi', kind, component.Out()))
    return status;
  if (const Status status =
          CallStdCompressionSetInfo(component.Get(), 'pref', &MovieExporter::kVideoPrefFlags))
    return status;
  if (const Status status = CallStdCompressionSetSettingsAtoms(component.Get(), video.container))
    return status;

  for (const i32 index : {1, 2})
    if (const Status status = video.ReadChildren('effe', index, read.effects[index - 1]))
      return status;
  if (const Status status = video.Read('trnc', read.mayCopyVideo)) return status;

  // Zero for the other kind of component, which then gets no sizes and gives no geometry.
  const Instance withGeometry = kind == 'vide' ? component.Get() : 0;
  FixedSize& size = read.geometry.chosen.size;
  if (const Status status = ReadSide(video, 'wdth', withGeometry, 'iwdt', size.width))
    return status;
  if (const Status status = ReadSide(video, 'hegt', withGeometry, 'ihgt', size.height))
    return status;
  // Comes after both sides were handed to the component, so that the geometry taken from it
  // already reflects them.
  if (withGeometry)
    if (const Status status = PullGeometry(withGeometry, read.geometry)) return status;
  return TakeFlatSettings(kind, component.Get(), read.video);
}

Status ReadSound(AtomContainer container, FourCC kind, ExportSettings& read) {
  OwnedInstance component;
  // Sound atoms may come to a host without such a component. They are passed over and the sound
  // settings stay, instead of the whole container being refused.
  if (const Status status = OpenSoundSettings(kind, nullptr, component))
    return status == kNoComponent ? kSuccess : status;
  if (const Status status = CallStdCompressionSetSettingsAtoms(component.Get(), container))
    return status;
  return TakeFlatSettings(kind, component.Get(), read.sound);
}

// Three atoms can tell the style, of which the youngest counts. Those that are too short do not.
Status ReadSaving(const Group& save, ExportSettings& read) {
  // 'ssty' also tells that the set is complete: hints are then cleared unless a 'hint' atom brings
  // new ones.
  const bool hasHints = save.Child('hint'), isWhole = save.Child('ssty');
  u8 fast = read.fastStart;
  save.Read('fast', fast);
  read.fastStart = fast != 0;

  // A zero chooses the plain style, while an atom that cannot be read leaves the style alone.
  if (u8 compressed = 0; save.Child('cmpm') && save.Read('cmpm', compressed) == kSuccess)
    read.saveStyle = compressed ? SaveStyle::kCompressedHeader : SaveStyle::kPlain;
  if (isWhole) read.hints.Reset();
  if (const Status status = save.ReadChildren('hint', 1, read.hints)) return status;
  // Hints outrank 'cmpm', and 'ssty' outranks both: with a 'hint' atom the style starts as hinted,
  // and a readable 'ssty' then replaces it.
  u16 style = static_cast<u16>(hasHints ? SaveStyle::kHinted : read.saveStyle);
  save.Read('ssty', style);
  read.saveStyle = SaveStyle{style};
  return kSuccess;
}

Status ReadAtoms(AtomContainer container, FourCC soundKind, ExportSettings& read) {
  const Group root{container, 0};
  const Group video{container, root.Child('vide')}, save{container, root.Child('save')};
  if (video.atom)
    if (const Status status = ReadVideo(video, read)) return status;
  if (root.Child('soun'))
    if (const Status status = ReadSound(container, soundKind, read)) return status;
  // Settings and choice are separate: with 'vide' but no 'envi' the video settings are taken over
  // and video is still not exported. Both choices are made anew by each container, whatever held
  // before.
  read.exportsVideo = video.atom && root.Child('envi');
  read.exportsSound = root.Child('soun') && root.Child('enso');
  const Status scaleRead = root.Read('tmsc', read.movieTimeScale);
  return save.atom ? ReadSaving(save, read) : scaleRead;
}

}  // namespace

ComponentResult GetSettingsAtoms(MovieExporter* exporter, AtomContainer* container) {
  if (!container) return kBadParameter;
  *container = nullptr;
  // Owns the container until it is complete, so a failure on the way disposes of it and the caller
  // is left with null.
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  if (const Status status = WriteAtoms(*exporter, made.Get())) return status;
  *container = made.Take();
  return kSuccess;
}

ComponentResult SetSettingsAtoms(MovieExporter* exporter, AtomContainer container) {
  if (!container) return kBadParameter;
  ExportSettings read = CopyOf(exporter->settings);
  // Without a 'tmsc' atom no time scale is chosen, as the writer leaves the atom out for zero. The
  // old scale must not survive in the copy.
  read.movieTimeScale = 0;
  if (const Status status = ReadAtoms(container, SoundSettingsKind(*exporter), read)) return status;
  exporter->settings = std::move(read);
  return kSuccess;
}

}  // namespace exporting
