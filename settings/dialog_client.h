#pragma once

#include "host/length_prefixed.h"
#include "host/settings_calls.h"

namespace settings {

// The 'xprc' information: what a client adds to a settings dialog.
struct DialogClient {
  StdCClientFilterProc filter;
  StdCHookProc hook;
  void* refCon;
  u8 buttonName[32];  // length-prefixed

  // Null takes the client away.
  static DialogClient Given(const void* value) {
    if (!value) return {};
    const DialogClient& given = *static_cast<const DialogClient*>(value);
    DialogClient client{given.filter, given.hook, given.refCon, {}};
    StoreText(TextOf(given.buttonName), client.buttonName);
    return client;
  }
};
static_assert(sizeof(void*) != 4 || sizeof(DialogClient) == 44);

}  // namespace settings
