#include "host/settings_panel_calls.h"
#include "runtime/dispatch.h"
#include "settings/settings_testing.h"

using settings::DratRecord;
using settings::SptlRecord;
using settings::TprlRecord;

namespace {

// A component in whose dialog the settings are shown; it keeps them as one would.
struct Client {
  static inline FourCC codecType;
  static inline i16 depth;
  static inline u32 spatialQuality, temporalQuality, keyFrameRate, dataRate;
  static inline Fixed frameRate;
  static inline std::vector<u8> codecSettings;
  static inline int dataRateCalls;

  static Component Register() {
    codecType = 'jpeg';
    depth = 24;
    spatialQuality = 300;
    temporalQuality = 200;
    keyFrameRate = 5;
    dataRate = 1000;
    frameRate = 25 << 16;
    codecSettings = {1, 2};
    dataRateCalls = 0;
    const ComponentSpec spec{'clnt', 'test', 'mine', 0, 0};
    return HostComponentRegister(&spec, Dispatch<Selectors>, 1, nullptr, nullptr, nullptr);
  }

 private:
  static ComponentResult Open(void*, Instance) { return 0; }
  static ComponentResult GetType(void*, FourCC* type) {
    *type = codecType;
    return 0;
  }
  static ComponentResult SetType(void*, FourCC type) {
    codecType = type;
    return 0;
  }
  static ComponentResult GetCompressor(void*, i16* depthOut, Component* codec, u32* spatial,
                                       u32* temporal, u32* keys) {
    *depthOut = depth;
    *codec = 0;
    *spatial = spatialQuality;
    *temporal = temporalQuality;
    *keys = keyFrameRate;
    return 0;
  }
  static ComponentResult SetCompressor(void*, i16 newDepth, Component, u32 spatial, u32 temporal,
                                       u32 keys) {
    depth = newDepth;
    spatialQuality = spatial;
    temporalQuality = temporal;
    keyFrameRate = keys;
    return 0;
  }
  static ComponentResult GetFrameRate(void*, Fixed* rate) {
    *rate = frameRate;
    return 0;
  }
  static ComponentResult SetFrameRate(void*, Fixed rate) {
    frameRate = rate;
    return 0;
  }
  static ComponentResult GetDataRate(void*, u32* rate) {
    *rate = dataRate;
    return 0;
  }
  static ComponentResult SetDataRate(void*, u32 rate) {
    dataRate = rate;
    ++dataRateCalls;
    return 0;
  }
  static ComponentResult GetCodecData(void*, Handle* data) {
    *data = NewHandle(codecSettings).Take();
    return 0;
  }
  static ComponentResult SetCodecData(void*, Handle data) {
    const std::span<const u8> bytes = HandleBytes(data);
    codecSettings.assign(bytes.begin(), bytes.end());
    return 0;
  }

  using Selectors =
      SelectorTable<On<-1, Open>, On<-2, Open>, On<1003, GetType>, On<1004, SetType>,
                    On<1005, GetCompressor>, On<1006, SetCompressor>, On<1007, GetFrameRate>,
                    On<1008, SetFrameRate>, On<1009, GetDataRate>, On<1010, SetDataRate>,
                    On<1011, GetCodecData>, On<1012, SetCodecData>>;
};

class PanelClient : public SettingsTest {
 protected:
  void SetUp() override {
    SettingsTest::SetUp();
    client_ = HostComponentOpenInstance(Client::Register());
  }
  void TearDown() override {
    HostComponentCloseInstance(client_);
    SettingsTest::TearDown();
  }

  Instance client_ = 0;
};

}  // namespace

TEST_F(PanelClient, GivesItsSettingsOnceAndHearsOfChanges) {
  UserData userData = nullptr;
  ASSERT_EQ(CallSettingsPanelToUserData(settings_, client_, &userData, 0), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'jpeg', 0, 24, 300}));
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{200, 25 << 16, 5}));
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{1000, 1, 300, 200}));
  EXPECT_EQ(GetBytes('cdec'), std::vector<u8>({1, 2}));
  EXPECT_EQ(Client::dataRateCalls, 0) << "it knows what it gave";

  Set('drat', DratRecord{2000, 0, 0, 0});
  EXPECT_EQ(Client::dataRateCalls, 1);
  EXPECT_EQ(Client::dataRate, 2000u);
  Set('tprl', TprlRecord{111, 12 << 16, 7});
  EXPECT_EQ(Client::keyFrameRate, 7u);
  EXPECT_EQ(Client::frameRate, 12 << 16);
  EXPECT_EQ(Client::spatialQuality, 300u);

  EXPECT_EQ(CallSettingsPanelFromUserData(settings_, client_, userData), 0);
  EXPECT_EQ(Client::dataRate, 1000u);
  EXPECT_EQ(Client::frameRate, 25 << 16);
  EXPECT_EQ(Client::codecSettings, std::vector<u8>({1, 2}));
  HostUserDataDispose(userData);
}

TEST_F(PanelClient, OnlySomeKindsOfPanelAreThere) {
  OwnedHandle items;
  constexpr Point known{0, -1}, unknown{-1, 0};
  EXPECT_EQ(CallSettingsPanelGetItemsOfKind(settings_, items.Out(), &unknown),
            kSelectorUnsupported);
  EXPECT_EQ(CallSettingsPanelGetItemsOfKind(settings_, items.Out(), &known),
            CallSettingsPanelGetItems(settings_, items.Out()));
}
