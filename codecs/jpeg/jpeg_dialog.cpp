/*
 * Translates between JPEG options and the items of their dialog. ShowOptions derives each item's
 * value and dimming from the options alone, and ApplyHit changes the options for one hit and
 * settles fields that would conflict with it. No state is kept here, so items that other choices
 * have altered follow only when the options are shown again.
 */
#include "codecs/jpeg/jpeg_dialog.h"

namespace jpeg {
namespace {

// Items without a number continue from the one before: kTwoFields is 5, and kOddFirst to
// kNoRestarts are 8 to 10.
enum Item : i16 { kOneField = 4, kTwoFields, kEvenFirst = 7, kOddFirst, kRtp, kNoRestarts };

}  // namespace

ItemStates ShowOptions(const Options& options, FourCC subtype) {
  const bool oneField = options.fieldCount == 1, rtp = options.rtpMode != RtpMode::kOff;
  ItemStates states;
  if (HasFields(subtype))
    states = {{.item = kOneField, .value = oneField},
              {.item = kTwoFields, .value = !oneField},
              {.item = kEvenFirst, .value = options.evenRowsFirst, .dimmed = oneField},
              {.item = kOddFirst, .value = !options.evenRowsFirst, .dimmed = oneField}};
  if (HasRtpMode(subtype))
    states.insert(states.end(), {{.item = kRtp, .value = rtp},
                                 {.item = kNoRestarts,
                                  .value = options.rtpMode == RtpMode::kWithoutRestarts,
                                  .dimmed = !rtp}});
  return states;
}

// RTP carries two fields only with the odd rows first and with restart markers.
Reaction ApplyHit(Options& options, const Hit& hit) {
  switch (hit.item) {
    case kOneField:
      options.fieldCount = 1;
      break;
    case kTwoFields:
      options.fieldCount = 2;
      if (options.rtpMode == RtpMode::kWithoutRestarts) options.rtpMode = RtpMode::kWithRestarts;
      break;
    case kEvenFirst:
      options.evenRowsFirst = true;
      options.rtpMode = RtpMode::kOff;
      break;
    case kOddFirst:
      options.evenRowsFirst = false;
      break;
    case kRtp:
      options.rtpMode = RtpMode::kOff;
      // Turning RTP on replaces the whole set of options; turning it off leaves field count and
      // row order alone.
      if (hit.value)
        options = {.fieldCount = 1, .evenRowsFirst = false, .rtpMode = RtpMode::kWithRestarts};
      break;
    case kNoRestarts:
      options.rtpMode = hit.value ? RtpMode::kWithoutRestarts : RtpMode::kWithRestarts;
      if (hit.value) options.fieldCount = 1;
      break;
  }
  return {};
}

}  // namespace jpeg
