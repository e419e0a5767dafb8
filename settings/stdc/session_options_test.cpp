/*
 * Builds compression session options from settings and checks what is in them: values carried
 * over, options absent because nothing was set, and the folder that goes with the pass storage.
 * The tests change settings through the fixture, call Make for a fresh options object and read
 * single options back by their code. Make is called again after settings change, before the
 * options are read. The fixture holds one options object at a time and releases it before the
 * instance is closed.
 */
#include "host/files.h"
#include "host/owned_instance.h"
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"

using settings::DratRecord;
using settings::HardRecord;
using settings::MpesRecord;
using settings::SptlRecord;
using settings::TprlRecord;
using Bytes = std::vector<u8>;

namespace {

class SessionOptions : public SettingsTest {
 protected:
  void SetUp() override {
    ScriptedCompressor::Register();
    SettingsTest::SetUp();
    // With 'pref' at 0 Make fails with kBadParameter, so the fixture sets this for all tests and
    // the first test takes it away again.
    Set('pref', 0x100);
    Set('sptl', SptlRecord{'test', 0, 32, 512});
  }
  void TearDown() override {
    HostCompressionOptionsRelease(options_);
    SettingsTest::TearDown();
  }

  ComponentResult Make() {
    HostCompressionOptionsRelease(options_);
    // Cleared so that a failing call does not leave the released pointer for TearDown to release a
    // second time.
    options_ = nullptr;
    return CallStdCompressionGetSessionOptions(settings_, &options_);
  }
  // Any status but success gives nullopt. T sets the number of bytes asked for, so it must fit the
  // option.
  template <class T>
  std::optional<T> Option(FourCC id, FourCC optionClass = 'icso') {
    T value;
    if (StandInReadCompressionOption(options_, optionClass, id, sizeof value, &value) != kSuccess)
      return std::nullopt;
    return value;
  }
  std::optional<u8> Flag(FourCC id) { return Option<u8>(id, 'flag'); }

  CompressionOptions options_ = nullptr;
};

}  // namespace

TEST_F(SessionOptions, NeedAClientThatKnowsThem) {
  Set('pref', 0);
  EXPECT_EQ(Make(), kBadParameter);
}

TEST_F(SessionOptions, HoldWhatTheSettingsSay) {
  ASSERT_EQ(Make(), 0);
  EXPECT_EQ(Option<u32>('qual'), 512u);
  EXPECT_EQ(Option<i32>('deep'), 32);
  // The record was set with a codec of 0; the component was found from the type 'test'.
  EXPECT_EQ(Option<Component>('imco'), ScriptedCompressor::component);
  for (const FourCC id : {'temp', 'reor', 'drop'}) EXPECT_FALSE(Flag(id));
  for (const FourCC id : {'kyfr', 'fran', 'psfr'}) EXPECT_FALSE(Option<u32>(id));
  EXPECT_FALSE(Option<u64>('hard'));

  Set('tprl', TprlRecord{512, 10 << 16, 24});
  Set('drat', DratRecord{1000, 0, 0, 0});
  Set('bfra', u8{1});
  Set('psfr', 7);
  Set('hard', HardRecord{1000, {{1, 1}, {2, 2}}});
  SetBytes('cdec', std::vector<u8>{9});
  CallStdCompressionSetCompressFlags(settings_, 1);
  ASSERT_EQ(Make(), 0);
  for (const FourCC id : {'temp', 'reor', 'none', 'drop'}) EXPECT_EQ(Flag(id), 1);
  // 24 and 10 << 16, which is 10.0 as Fixed, come from 'tprl'; 1000 below comes from 'drat'.
  EXPECT_EQ(Option<u32>('kyfr'), 24u);
  EXPECT_EQ(Option<Fixed>('fran'), 10 << 16);
  EXPECT_EQ(Option<u32>('aver'), 1000u);
  EXPECT_EQ(Option<u32>('psfr'), 7u);
  EXPECT_EQ(HandleBytes(Option<Handle>('cost').value()).front(), 9) << "a copy of their own";
  EXPECT_TRUE((Option<std::array<u64, 2>>('hard'))) << "a count of 1000, but two limits are there";

  Set('sptl', SptlRecord{'none', 0, 32, 512});
  ASSERT_EQ(Make(), 0);
  EXPECT_FALSE(Option<Component>('imco')) << "nobody makes this type";
}

// Settings travel in files; where their writer kept its passes is no place to write to here.
TEST_F(SessionOptions, PassesAreStoredWhereThisInstanceChose) {
  // Makes new options on each call, so the answer follows the settings of that moment.
  const auto passFolder = [this] {
    EXPECT_EQ(Make(), 0);
    return std::string(StandInPassFolder(Option<MultiPassStorage>('imps').value()));
  };
  const auto folderAt = [](const char* path) {
    TmpdRecord folder{};
    std::strcpy(folder.path, path);
    return folder;
  };
  Set('tmpd', folderAt("/the/wish"));
  Set('mpes', MpesRecord{1, 0});
  const std::vector<u8> own = GetBytes('ssta');
  SetBytes('ssta', own);
  EXPECT_EQ(passFolder(), "/the/wish") << "the client's, also when its settings are put back";

  // A second instance plays the writer: the same settings, but with a folder of its own.
  const OwnedInstance writer(OpenSettings());
  const OwnedHandle copy = NewHandle(own);
  const Handle given = copy.Get();
  const TmpdRecord elsewhere = folderAt("/somewhere/else");
  CallStdCompressionSetInfo(writer.Get(), 'ssta', &given);
  CallStdCompressionSetInfo(writer.Get(), 'tmpd', &elsewhere);
  SetBytes('ssta', GetBytes(writer.Get(), 'ssta'));
  EXPECT_STREQ(Get<TmpdRecord>('tmpd').path, "/somewhere/else");
  const std::string found = passFolder();
  EXPECT_EQ(HostFileValidatePath(found.c_str(), 0), kSuccess);
  // Until Make runs, 'tmpd' still names the writer's folder; afterwards it names the one the
  // session uses.
  EXPECT_EQ(Get<TmpdRecord>('tmpd').path, found);
  SetBytes('ssta', own);
  EXPECT_EQ(passFolder(), "/the/wish") << "also after a session with other settings";
}

TEST_F(SessionOptions, LeaveOutWhatTheCompressorRefuses) {
  const Bytes refused{1, 2, 3};
  SetBytes('cdec', refused);
  ASSERT_EQ(Make(), 0);
  EXPECT_TRUE(Option<Handle>('cost'));
  Set('sptl', SptlRecord{'SVQ1', 0, 24, 512});
  // Making the options still succeeds; a refusal costs only the 'cost' option.
  ASSERT_EQ(Make(), 0);
  EXPECT_FALSE(Option<Handle>('cost'));
}
