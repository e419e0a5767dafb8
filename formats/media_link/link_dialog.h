#pragma once

#include "formats/media_link/link_settings.h"
#include "host/types.h"
#include "support/status.h"

namespace media_link {

// Lets the user edit all of a link. Only OK changes the settings, and only those whose items were
// used: a text that is too long for its field and a mode without an entry stay as they are.
Status RunExportDialog(Instance exporter, LinkSettings& settings);

}  // namespace media_link
