/*
 * Reads display modes and the chosen mode out of atom containers. A mode number is first turned
 * into its 'vmif' atom, and the values are then read from the first child of the wanted type. Atom
 * 0 stands for a mode that does not exist.
 */
#include "media/video_output/display_modes.h"

#include "host/atom_values.h"

namespace video_output {
namespace {

Atom AtomOfMode(AtomContainer modes, u32 mode) {
  // Mode 0 and numbers above INT32_MAX, which turn negative here, give no atom.
  return static_cast<i32>(mode) > 0
             ? HostAtomNthChildOfType(modes, 0, 'vmif', static_cast<i32>(mode))
             : 0;
}

template <class... Words>
Status ReadChild(AtomContainer atoms, Atom parent, FourCC type, Words&... words) {
  return ReadNumberAtom(atoms, HostAtomNthChildOfType(atoms, parent, type, 1), words...);
}

}  // namespace

bool HasMode(AtomContainer modes, u32 mode) { return AtomOfMode(modes, mode) != 0; }

Status ReadMode(AtomContainer modes, u32 mode, DisplayMode& read) {
  const Atom atom = AtomOfMode(modes, mode);
  u32 width = 0, height = 0;
  if (!atom) return kBadParameter;
  if (const Status status = ReadChild(modes, atom, 'dimn', width, height)) return status;
  if (const Status status = ReadChild(modes, atom, 'pixl', read.pixelFormat)) return status;
  // A Rect holds 16-bit edges, so 32768 would become negative. The pixel format is already written
  // by then: after a failure, read may be partly filled.
  if (width > INT16_MAX || height > INT16_MAX) return kBadParameter;
  read.bounds = {0, 0, static_cast<i16>(height), static_cast<i16>(width)};
  // Gamma and resolution are optional, so their statuses are ignored.
  ReadChild(modes, atom, 'gama', read.gamma);
  ReadChild(modes, atom, 'resl', read.resolution[0], read.resolution[1]);
  return kSuccess;
}

u32 CodecOfMode(AtomContainer modes, u32 mode, i16 index) {
  const Atom atom = AtomOfMode(modes, mode);
  u32 codec = 0;
  // Ids are tried from 1 up to the first gap: with 1, 2 and 4 present, index 3 gives 0.
  for (i32 id = 1; const Atom entry = atom ? HostAtomChildWithId(modes, atom, 'deco', id) : 0; ++id)
    if (id == index) ReadChild(modes, entry, 'cmpt', codec);
  return codec;
}

Status NewChoiceAtoms(u32 mode, AtomContainer& atoms) {
  atoms = nullptr;
  OwnedHandle made;
  if (const Status status = HostAtomContainerCreate(made.Out())) return status;
  if (const Status status = AddNumberAtom(made.Get(), 0, 'dsmd', mode)) return status;
  // Until here the container is freed on a failure; now the caller owns it.
  atoms = made.Take();
  return kSuccess;
}

Status ReadChoiceAtoms(AtomContainer atoms, u32& mode) { return ReadChild(atoms, 0, 'dsmd', mode); }

}  // namespace video_output
