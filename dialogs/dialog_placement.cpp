#include "dialogs/dialog_placement.h"

void CentreRectAlertStyle(Rect* rect, const Rect& bounds) {
  const int width = rect->right - rect->left, height = rect->bottom - rect->top;
  const int left = (bounds.left + bounds.right - width) >> 1;
  const int top = bounds.top + (bounds.bottom - bounds.top - height) / 3;
  *rect = {static_cast<i16>(top), static_cast<i16>(left), static_cast<i16>(top + height),
           static_cast<i16>(left + width)};
}
