#pragma once

#include "settings/stdc/dialog/choices.h"

// The item list has room for everything. Before a run, what it leaves out is taken away and the
// rest closes up. The dialog is the current port.
namespace stdc {

// The window shrinks with its items.
void LayOutDialog(Dialog dialog, const Offer& offer);

// A panel has neither preview nor buttons that end it, and moves none of the client's items.
void LayOutPanel(Dialog dialog, i16 firstItem, const Offer& offer);

}  // namespace stdc
