/*
 * Tests the player button with a fake player that remembers the text it was handed, first without
 * a player registered and then with one.
 */
#include "settings/player_button.h"

#include "dialogs/resource_files.h"
#include "runtime/dispatch.h"
#include "settings/settings_testing.h"

namespace {

std::string played;

ComponentResult Open(void*, Instance) { return 0; }
ComponentResult Act(void*, i16 action, Handle text) {
  const std::span<const u8> characters = HandleBytes(text);
  // A text sent with another action is not remembered, so the test checks the action too.
  if (action == 59) played.assign(characters.begin(), characters.end());
  return 0;
}
using Player = SelectorTable<On<-1, Open>, On<-2, Open>, On<101, Act>>;

}  // namespace

using PlayerButton = SettingsTest;

TEST_F(PlayerButton, GivesAPlayerTheText) {
  // The button's texts come from these files, which must stay open during both calls.
  const OpenResourceFiles files(settings_);
  settings::PlayerButtonHit(1);
  EXPECT_EQ(played, "") << "there is no player";
  const ComponentSpec spec{'play', 0x00737464, 'mine', 0, 0};
  HostComponentRegister(&spec, Dispatch<Player>, 1, nullptr, nullptr, nullptr);
  settings::PlayerButtonHit(1);
  EXPECT_EQ(played, "Standard compression");
}
