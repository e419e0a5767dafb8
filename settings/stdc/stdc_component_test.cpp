/*
 * Calls each listed selector with zeroed parameters and expects kBadParameter, so these handlers
 * must check their pointers before they write through them.
 */
#include "settings/settings_testing.h"

using StdCComponent = SettingsTest;

TEST_F(StdCComponent, RefusesCallsThatLeaveNoPlaceForTheAnswer) {
  for (const i16 selector : {2, 3, 7, 11, 16, 23, 25, 26, 27, 29, 31, 512, 521, 525}) {
    ComponentParamBlock block{0, 36, selector, {}};
    EXPECT_EQ(HostComponentInvoke(settings_, &block), kBadParameter) << selector;
  }
}
