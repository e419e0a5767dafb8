#pragma once

#include "settings/stdc/default_records.h"
#include "settings/stdc/instance.h"

namespace stdc {

// What the deepest images in a picture have in common.
struct PictureScan {
  SourceTraits traits;
  OwnedHandle colours;  // none when the depth's standard table will do
};

// Draws a picture or picture file without showing it, to see what is in it.
Status ScanPicture(const Source& picture, PictureScan* scan);

}  // namespace stdc
