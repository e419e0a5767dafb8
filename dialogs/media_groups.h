#pragma once

#include "dialogs/item_states.h"

// Video or sound in the dialog of an exporter: a frame whose title switches it on, and in it the
// summary of its settings and the buttons that change them.
struct MediaGroup {
  struct Items {
    i16 box, frame, pane;
    std::vector<i16> buttons;
  };

  // What the movie lacks is off, and cannot be switched on.
  MediaGroup(Items its, bool present, bool wanted)
      : items(std::move(its)), isPresent(present), isOn(present && wanted) {}
  // For OK: a kind that the movie lacks stays as it was, for later movies.
  void StoreSwitch(bool& isExported) const {
    if (isPresent) isExported = isOn;
  }

  Items items;
  bool isPresent, isOn;
  std::string summary;
};

struct MediaGroups {
  ItemStates Show() const;  // with OK, which needs one of them
  void Apply(const Hit& hit);

  MediaGroup video, sound;
};

struct DialogHooks;
// They draw the panes, and take Command-V and Command-S for the two boxes. Command-F is the filter
// button's, where there is one.
DialogHooks HooksFor(const MediaGroups& groups, i16 filterButton = 0);
