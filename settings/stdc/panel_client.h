#pragma once

#include "settings/stdc/instance.h"

// While the settings are shown as a panel in a client's dialog, the client has them too.

namespace stdc {

// Passes a change of the record on, when it is one that the client keeps.
void TellPanelClient(const Settings& settings, FourCC changedType);

// Passes all settings on, as far as they are there.
void SendToPanelClient(const Settings& settings);

// Takes the settings over from the client, which from then on is told of changes.
ComponentResult LoadPanelClientSettings(Settings* settings, Instance client);

}  // namespace stdc
