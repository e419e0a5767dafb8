#include "host/menus.h"
#include "standin/areas.h"

void ServeMenus(RoutineTable& host) {
  host.Serve(HostMenuBarHeight, [] { return i16{0}; });  // the screen has no menu bar
}
