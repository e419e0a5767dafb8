/*
 * Turns the switches of video and sound into item states, and hits on their boxes back into
 * switches. Show derives all dimming from the two groups, so after Apply it has to be asked again.
 * HooksFor adds the keys and the drawing of the panes.
 */
#include "dialogs/media_groups.h"

#include "dialogs/dialog_items.h"
#include "dialogs/dialog_runner.h"
#include "dialogs/key_filters.h"

ItemStates MediaGroups::Show() const {
  ItemStates states = {{.item = kOkItem, .dimmed = !video.isOn && !sound.isOn}};
  for (const MediaGroup* group : {&video, &sound}) {
    const MediaGroup::Items& items = group->items;
    // Dimming the box is what keeps a missing kind off, as Apply does not look at isPresent.
    Append(states, {{.item = items.box, .value = group->isOn, .dimmed = !group->isPresent},
                    {.item = items.frame, .title = items.box},
                    {.item = items.pane, .text = group->summary, .dimmed = !group->isOn}});
    for (const i16 button : items.buttons)
      Append(states, {{.item = button, .dimmed = !group->isOn}});
  }
  return states;
}

void MediaGroups::Apply(const Hit& hit) {
  for (MediaGroup* group : {&video, &sound})
    if (hit.item == group->items.box) group->isOn = hit.value;
}

DialogHooks HooksFor(const MediaGroups& groups, i16 filterButton) {
  std::vector<Shortcut> shortcuts{{'v', groups.video.items.box}, {'s', groups.sound.items.box}};
  if (filterButton) shortcuts.push_back({'f', filterButton});
  return {
      .filter = [shortcuts](Dialog dialog, Event* event,
                            i16* item) { return HitByShortcut(shortcuts, dialog, *event, item); },
      .draw =
          [](Dialog dialog, const ItemState& pane) {
            DrawSummaryPane(dialog, pane.item, pane.text.value_or(""));
          }};
}
