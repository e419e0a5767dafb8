#pragma once

#include "export/sound/sound_settings.h"

// Between sound descriptions and the formats that audio converters take.
namespace exporting {

// Format, layout and cookie of a description.
Status ReadDescription(SoundDescHandle description, StreamSound& sound);

// The description of a track for audio settings, whose format it completes.
Status DescribeStream(StreamSound& output, OwnedHandle& description);

// The same for sound settings, from which it works out the stream.
Status DescribeAsStream(const DescribedSound& wanted, const SoundFormatDesc& source,
                        StreamSound& output, OwnedHandle& description);

// Whether the samples of such a track are packets. Those of the older descriptions are frames.
bool CountsPackets(const SoundFormatDesc& description);

}  // namespace exporting
