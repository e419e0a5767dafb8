#include "dialogs/dialog_placement.h"
#include "dialogs/resource_files.h"
#include "host/length_prefixed.h"
#include "host/menus.h"
#include "host/resources.h"
#include "settings/stdc/handlers.h"

// What clients ask for around the settings dialog.

namespace stdc {

// Where (-1, -1) centres the rectangle on the main screen, (-2, -2) on the best one; any other
// point becomes its top left. The point is answered.
ComponentResult PositionRectangle(Settings*, Rect* rect, Point* where) {
  if (!rect || !where) return kBadParameter;
  const auto isBoth = [where](i16 value) { return where->v == value && where->h == value; };
  if (isBoth(-1) || isBoth(-2)) {
    Rect screen = HostDeviceGetMain()->bounds;
    screen.top += HostMenuBarHeight();
    if (isBoth(-2)) HostScreenBestRect(0, &screen);
    CentreRectAlertStyle(rect, screen);
    *where = {rect->top, rect->left};
  } else {
    HostRectOffset(rect, where->h - rect->left, where->v - rect->top);
  }
  return 0;
}

ComponentResult PositionDialog(Settings* settings, i16 dialogId, Point* where) {
  if (!where) return kBadParameter;
  std::optional<OpenResourceFiles> files;
  if (!HostResourceGet('DLOG', dialogId)) files.emplace(settings->self);
  const std::span<const u8> dialog = HandleBytes(HostResourceGet('DLOG', dialogId));
  Rect bounds;
  if (dialog.size() < sizeof bounds) return kNoDialog;
  std::memcpy(&bounds, dialog.data(), sizeof bounds);
  return PositionRectangle(settings, &bounds, where);
}

ComponentResult BestScreenRectangle(Settings*, Rect* rect) { return HostScreenBestRect(0, rect); }

// A codec type of 0 clears the list; otherwise the first name that is not empty counts.
ComponentResult AddClientCompressor(Settings* settings, Component codec, FourCC codecType,
                                    PString name, PString alternativeName, u32 depthFlags,
                                    u32 capabilityFlags) {
  if (codecType == 0) {
    settings->clientCompressors.clear();
    return 0;
  }
  if (!name || name[0] == 0) name = alternativeName;
  if (!name || name[0] == 0) return kBadParameter;
  ClientCompressor entry{codec, codecType, {}, depthFlags, capabilityFlags};
  StoreText(TextOf(name), entry.name);
  settings->clientCompressors.push_back(entry);
  return 0;
}

}  // namespace stdc
