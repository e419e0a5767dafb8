#pragma once

#include <map>

#include "dialogs/item_states.h"
#include "host/dialogs.h"

// Makes the items of a dialog show their states, and touches only what has changed since the last
// time. The states count their items from firstItem + 1 on.
class ShownItems {
 public:
  // Each user item that has a state gets the procedure.
  ShownItems(Dialog dialog, UserItemDrawProc draw, i16 firstItem = 0)
      : dialog_(dialog), draw_(draw), firstItem_(firstItem) {}

  // The text of the field that is being typed in is left alone.
  void Refresh(const ItemStates& states, i16 typedIn = 0);

  // Null for an item that has had no state.
  const ItemState* Find(i16 item) const;

 private:
  void Fill(const ItemState& now, const ItemState* before, bool typedIn) const;
  void Arrange(const ItemState& now, const ItemState* before) const;

  Dialog dialog_;
  UserItemDrawProc draw_;
  i16 firstItem_;
  std::map<i16, ItemState> shown_;
};
