#pragma once

#include "host/atom_values.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"

namespace exporting {

// Opens the exporter that adds hint tracks, with its stored atoms or none, and asks it for a file
// that holds its own samples.
inline Status OpenHintExporter(Component component, AtomContainer hints, OwnedInstance& hinter) {
  constexpr FourCC kSelfContained = 'fcon';
  if (const Status status = HostComponentOpenInstanceOut(component, hinter.Out())) return status;
  const OwnedHandle atoms = CopyOrNewContainer(hints);
  const bool lacksMemory =
      !atoms ||
      HostAtomAddChild(atoms.Get(), 0, kSelfContained, 1, 0, 0, nullptr) == kOutOfMemory ||
      CallMovieExporterSetSettings(hinter.Get(), atoms.Get()) == kOutOfMemory;
  return lacksMemory ? kOutOfMemory : kSuccess;
}

}  // namespace exporting
