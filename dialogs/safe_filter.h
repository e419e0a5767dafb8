#pragma once

#include "host/dialogs.h"
#include "support/no_throw.h"

// For the filter of a dialog, which the host calls: no exception may leave it. What fails in it or
// has failed before, such as the drawing of an item, cancels the dialog; whoever runs that looks at
// the failure first.
template <class Filter>
Bool8 FilterSafely(Status& failure, i16* item, Filter filter) {
  bool handled = false;
  if (failure == kSuccess)
    failure = WithoutThrowing([&] {
      handled = filter();
      return kSuccess;
    });
  if (failure == kSuccess) return handled;
  *item = kCancelItem;
  return true;
}
