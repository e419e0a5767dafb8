#pragma once

#include "export/track_search.h"
#include "formats/sound/codec_parameters.h"

// The format in which the older exporter writes. All throw std::bad_alloc.
namespace soundfile::older {

// Copies a sample description of a track, which has at least the fields of version 0.
Status ReadDescription(Track track, i32 index, OwnedHandle& description);
// The fields of such a copy.
SoundFormatDesc FieldsOf(const OwnedHandle& description);

// What the client has chosen or, without a choice, the least that loses nothing of the tracks;
// linear PCM where there is no compressor for it.
Status ChooseFormat(FourCC fileType, SoundDescHandle chosen, const exporting::Tracks& tracks,
                    CodecParameters& sound);

// Makes it a format that the file can hold.
void FitFormatToFile(FourCC fileType, CodecParameters& sound);

}  // namespace soundfile::older
