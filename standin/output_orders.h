#pragma once

#include "host/components.h"
#include "host/routine.h"

// What the host was last told: of a video output, null when it is not attached; of a media
// handler's scheduling object. The next attachment of an output fails with that status.
HOST_ROUTINE(0x7F0300, StandInEchoPortOf, struct PortRecord*(Instance output));
HOST_ROUTINE(0x7F0303, StandInOffscreenOf, struct OffscreenRecord*(Instance output));
HOST_ROUTINE(0x7F0301, StandInNeedsTime, Bool8(struct SchedulingObjectRecord* object));
HOST_ROUTINE(0x7F0302, StandInRefuseNextAttachment, void(Status status));
