/*
 * Checks the exact summary after each of several changes to the settings. The scripted compressor
 * is registered first, because its name, depths and abilities decide which lines appear.
 */
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"

using settings::DratRecord;
using settings::MpesRecord;
using settings::SptlRecord;
using settings::TprlRecord;

namespace {

class Summary : public SettingsTest {
 protected:
  // Copies the bytes into a string, since the handle is released on return.
  std::string Describe() {
    OwnedHandle text;
    EXPECT_EQ(CallStdCompressionGetSettingsDescription(settings_, text.Out()), 0);
    const std::span<const u8> characters = HandleBytes(text.Get());
    return {characters.begin(), characters.end()};
  }
};

}  // namespace

TEST_F(Summary, HasALineForEachSetting) {
  ScriptedCompressor::Register();
  EXPECT_EQ(Describe(), "");
  // 383 is the highest quality that still rounds to low; the 384 below is the lowest that is
  // medium.
  Set('sptl', SptlRecord{'test', ScriptedCompressor::component, 24, 383});
  EXPECT_EQ(Describe(), "Compressor: Scripted\rDepth: Millions of colours\rQuality: Low\r");

  Set('sptl', SptlRecord{'test', ScriptedCompressor::component, 24, 384});
  Set('tprl', TprlRecord{512, 1964113, 120});
  Set('drat', DratRecord{102400, 0, 0, 0});
  SetBytes('cdec', {});
  EXPECT_EQ(Describe(),
            "Compressor: Scripted\rDepth: Millions of colours\rQuality: Medium\r"
            "Frame rate: 29.97\rKey frame every 120 frames\rData rate: 100 KB per second\r"
            "Of its own");

  // A null handle resets all settings, so the frame rate and data rate set above are gone.
  Set('ssta', Handle());
  // No compressor is found for this type, which leaves the quality as the only line.
  Set('sptl', SptlRecord{'none', 0, 32, 1024});
  EXPECT_EQ(Describe(), "Quality: Best\r");
  Set('sptl', SptlRecord{'test', 0, 0, 1024});
  Set('drat', DratRecord{102400, 0, 0, 0});
  Set('bfra', u8{1});
  Set('mpes', MpesRecord{1, 0});
  // Turns on both kilobits and the session options, without which the last two lines would be
  // missing.
  Set('pref', 0x180);
  EXPECT_EQ(Describe(),
            "Compressor: Scripted\rQuality: Best\rData rate: 800 kbit per second\r"
            "Frame reordering: on\rEncoding: several passes\r");
}
