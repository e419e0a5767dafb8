/*
 * Runs through pairs of settings depth and client colour table, and checks the depth and the table
 * of the offscreen that results.
 */
#include "settings/settings_testing.h"

using SettingsOffscreen = SettingsTest;

TEST_F(SettingsOffscreen, HasTheDepthAndColoursOfTheSettings) {
  constexpr u32 own = 0x1234;  // the seed of a table of the client's
  struct Case {
    i16 settingsDepth, colourCount, depth;
    u32 seed;
  };
  for (const auto& [settingsDepth, colourCount, depth, seed] : {
           Case{0, 256, 32, 0},
           Case{16, 256, 16, 0},
           Case{24, 256, 32, 0},
           Case{40, 256, 8, 40},
           Case{8, 256, 8, own},
           Case{8, 16, 8, 8},
           Case{4, 256, 4, 4},
           Case{4, 16, 4, own},
       }) {
    SCOPED_TRACE(testing::Message() << settingsDepth << " with " << colourCount << " colours");
    const OwnedHandle table(HostColourTableGetStandard(colourCount == 16 ? 4 : 8));
    // The colours are standard ones, so only this seed tells the client's table from the host's,
    // whose seeds here are 4, 8 and 40.
    static_cast<ColourTableRecord*>(*table.Get())->seed = own;
    Set('clut', table.Get());
    Set('sptl', settings::SptlRecord{'test', 0, settingsDepth, 512});

    Offscreen world = nullptr;
    constexpr Rect bounds{0, 0, 3, 5};
    ASSERT_EQ(CallStdCompressionNewOffscreen(settings_, &world, &bounds, 0), 0);
    const PixMap& map = **HostOffscreenPixmap(world);
    EXPECT_EQ(map.pixelSize, depth);
    // A table of 16 colours is passed over at 8 bits, hence seed 8; without a table the seed
    // counts as 0.
    EXPECT_EQ(map.colours ? static_cast<ColourTableRecord*>(*map.colours)->seed : 0, seed);
    HostOffscreenRelease(world);
  }
}
