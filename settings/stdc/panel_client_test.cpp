/*
 * Plays the settings panel against a client that records what it is told. The first request for
 * user data pulls the client's settings into the chain; from then on changes to the chain reach
 * the client, and reading user data brings the stored values back to both.
 */
#include "settings/settings_testing.h"
#include "settings/stdc/panel_client_testing.h"

using settings::DratRecord;
using settings::SptlRecord;
using settings::TprlRecord;

class PanelClient : public SettingsTest {
 protected:
  TestClient client_;
};

TEST_F(PanelClient, GivesItsSettingsOnceAndHearsOfChanges) {
  UserData userData = nullptr;
  ASSERT_EQ(CallSettingsPanelToUserData(settings_, client_.instance, &userData, 0), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'jpeg', 0, 24, 300}));
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{200, 25 << 16, 5}));
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{1000, 1, 300, 200}));
  EXPECT_EQ(GetBytes('cdec'), std::vector<u8>({1, 2}));
  // Loading sets 'drat' as well, but with no panel client at that moment, so nothing goes back.
  EXPECT_EQ(client_.dataRateCalls, 0) << "it knows what it gave";

  Set('drat', DratRecord{2000, 0, 0, 0});
  EXPECT_EQ(client_.dataRateCalls, 1);
  EXPECT_EQ(client_.dataRate, 2000u);
  Set('tprl', TprlRecord{111, 12 << 16, 7});
  EXPECT_EQ(client_.keyFrameRate, 7u);
  EXPECT_EQ(client_.frameRate, 12 << 16);
  // 'tprl' is sent together with the compressor's values, and those must not be lost on the way.
  EXPECT_EQ(client_.spatialQuality, 300u);

  // The user data was written before the two changes, so 2000 goes back to 1000 and 12 frames a
  // second to 25.
  EXPECT_EQ(CallSettingsPanelFromUserData(settings_, client_.instance, userData), 0);
  EXPECT_EQ(client_.dataRate, 1000u);
  EXPECT_EQ(client_.frameRate, 25 << 16);
  EXPECT_EQ(client_.codecSettings, std::vector<u8>({1, 2}));
  HostUserDataDispose(userData);
}

TEST_F(PanelClient, KeepsNoOptionsOfAnotherCompressor) {
  UserData userData = nullptr;
  ASSERT_EQ(CallSettingsPanelToUserData(settings_, client_.instance, &userData, 0), 0);
  HostUserDataDispose(userData);
  Set('sptl', SptlRecord{'rpza', 0, 16, 512});
  Set('cdec', Handle{});
  // The settings are already loaded, so this writes the chain as it now is, without 'cdec', and
  // does not ask the client again, which still holds {1, 2}.
  ASSERT_EQ(CallSettingsPanelToUserData(settings_, client_.instance, &userData, 0), 0);
  EXPECT_EQ(CallSettingsPanelFromUserData(settings_, client_.instance, userData), 0);
  EXPECT_EQ(client_.codecSettings, std::vector<u8>());
  HostUserDataDispose(userData);
}

TEST_F(PanelClient, OnlySomeKindsOfPanelAreThere) {
  OwnedHandle items;
  // Only h, the second number, tells the kind: -1 is known there, while -1 as v means nothing.
  constexpr Point known{0, -1}, unknown{-1, 0};
  EXPECT_EQ(CallSettingsPanelGetItemsOfKind(settings_, items.Out(), &unknown),
            kSelectorUnsupported);
  EXPECT_EQ(CallSettingsPanelGetItemsOfKind(settings_, items.Out(), &known), 0);
  EXPECT_TRUE(items);
}
