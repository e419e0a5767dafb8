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

// After a failure everything stays as it is. So does what the container lacks, but for what the
// exporter itself would have stored: a 'vide' atom with 'trnc' says all of the video's filter and
// size, and a 'save' atom with 'ssty' all of the hints.
ComponentResult SetSettingsAtoms(MovieExporter* exporter, AtomContainer container);

}  // namespace exporting
