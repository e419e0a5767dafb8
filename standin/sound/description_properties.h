#pragma once

#include "standin/sound/property_answer.h"
#include "standin/sound/sound_description.h"

// The properties of a sound description, its texts among them; host/sound.h lists them.
Status FindDescriptionProperty(const SoundDescription& description, FourCC propertyClass, FourCC id,
                               MaybeAnswer& answer);
