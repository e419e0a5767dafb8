/*
 * Enters the implementations of the host's colour lookup, ICC profile and pixel format routines in
 * the routine table. Locking a lookup does nothing and succeeds.
 */
#include "host/image_codecs.h"
#include "standin/drawing/colour_tables.h"
#include "standin/images/codecs.h"
#include "standin/memory/heap.h"
#include "standin/routine_table.h"
#include "support/byte_reader.h"

void ServeImageCodecs(RoutineTable& host) {
  host.Serve(HostColourLookupNew,
             [](u32, u32, ColourLookup* object, u32, u32) { return MakeColourLookup(object); });
  host.Serve(HostColourLookupLock, [](ColourLookup, u32) -> Status { return kSuccess; });
  host.Serve(HostColourLookupRelease, [](ColourLookup object) { heap.ReleaseHandle(object); });

  host.Serve(HostIccProfileFitsDepth, [](Handle iccProfile, u32, i16 depth, u8* answer) -> Status {
    constexpr std::size_t kColourSpace = 16;
    ByteReader profile(heap.Contents(iccProfile));
    profile.Seek(kColourSpace);
    // An ICC header names its colour space at byte 16. Depth 40 rejects only 'RGB ' and other
    // depths only 'GRAY', so a CMYK profile passes for both; an empty handle gets 0.
    const auto colourSpace = profile.Big<FourCC>();
    *answer = heap.HandleSize(iccProfile) > 0 && colourSpace != (depth == 40 ? 'RGB ' : 'GRAY');
    return kSuccess;
  });
  host.Serve(HostPixelFormatListAdd, ListPixelFormats);
  host.Serve(HostPixelFormatRegister,
             [](FourCC format, const PixelFormatRegistration* record) -> Status {
               RegisterPixelFormat(format, *record);
               return kSuccess;
             });
}
