/*
 * Opens a settings component, gives it the shown sound, limits it to the formats of the file type,
 * runs its dialog and reads the answer back. A failure before the last step leaves the description
 * as it was.
 */
#include "formats/sound/sound_dialog.h"

#include "host/owned_instance.h"
#include "host/settings_calls.h"

namespace soundfile {

Status AskForSound(FourCC fileType, const CodecParameters* shown, OwnedHandle& description) {
  OwnedInstance settings;
  if (const Status status = HostComponentOpenDefaultOut('scdi', 'soun', settings.Out()))
    return status;
  if (shown)
    if (const Status status = GiveToSettings(*shown, settings.Get())) return status;
  if (const Status status = LimitOfferedFormats(fileType, settings.Get())) return status;
  if (const ComponentResult result = CallStdCompressionRequestImageSettings(settings.Get()))
    return static_cast<Status>(result);
  return DescribeSettings(settings.Get(), description);
}

}  // namespace soundfile
