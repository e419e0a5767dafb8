#pragma once

#include "host/atom_containers.h"
#include "host/movies.h"
#include "host/owned_handle.h"
#include "host/owned_instance.h"

namespace avi {

// What a client stores as settings atoms, and what a dialog edits.
struct Settings {
  bool exportsVideo = true, exportsSound = true;
  OwnedHandle video, sound;  // the flat settings of their components; none = the defaults of AVI
};

// Instances of the settings components that hold these settings.
Status OpenVideoSettings(const Settings& settings, OwnedInstance& instance);
Status OpenSoundSettings(const Settings& settings, OwnedInstance& instance);

// A kind whose settings component is missing is left out.
Status SettingsToAtoms(const Settings& settings, OwnedHandle& atoms);
// After a failure the settings are as before.
Status SettingsFromAtoms(AtomContainer atoms, Settings& settings);

// Answers a size property ('dedw' and its like) for a movie that is written with these settings.
Status MeasureOutput(const Settings& settings, Movie movie, FourCC id, i32& pixels);

}  // namespace avi
