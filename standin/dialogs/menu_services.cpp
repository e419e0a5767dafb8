#include "host/menus.h"
#include "standin/routine_table.h"

void ServeMenus(RoutineTable& host) {
  host.Serve(HostMenuBarHeight, [] { return i16{0}; });  // the screen has no menu bar
}
