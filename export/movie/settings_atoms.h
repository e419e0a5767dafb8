#pragma once

#include "export/movie/exporter.h"

// The exporter's settings as clients store them: selectors 140 and 141. Beside the atoms of the
// settings components for video and sound, with numbers big-endian:
//
//   'vide'  'effe' 1, 'effe' 2 (an effect's atoms), 'trnc' u8, 'wdth' and 'hegt' Fixed
//   'tmsc'  i32
//   'envi', 'enso'  there when video and sound are exported
//   'save'  'fast' u8, 'cmpm' u8, 'ssty' u16, 'hint' (the hint exporter's atoms)
namespace exporting {

ComponentResult GetSettingsAtoms(MovieExporter* exporter, AtomContainer* container);

// What the container does not hold stays as it is; so does everything after a failure.
ComponentResult SetSettingsAtoms(MovieExporter* exporter, AtomContainer container);

}  // namespace exporting
