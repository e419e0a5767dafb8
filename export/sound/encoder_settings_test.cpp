/*
 * Runs a test compressor under two names, 'evaw' and 'wave', and checks which settings reach it by
 * two ways: from a client's answers through DescribeOutput, and from a ready handle through
 * AskEncoderForSettings. The compressor keeps what it was last given in static members, so each
 * check has to follow the call that it judges.
 */
#include "export/sound/encoder_settings.h"

#include "export/export_testing.h"
#include "export/sound/sound_settings.h"
#include "settings/other_compressor_testing.h"

namespace exporting {
namespace {

using EncoderSettings = HostTest;

TEST_F(EncoderSettings, AnyCompressorGetsWholeSettingsUnderTheNameThatItKnows) {
  // One atom that fills the 12 bytes it claims, with no closing atom of 8 bytes behind it. The
  // compressor has to get all 12.
  const std::vector<u8> withoutEnd{0, 0, 0, 12, 'f', 'r', 'm', 'a', 'o', 't', 'h', 'r'};
  ScriptedSource client = ScriptedSource::Sound({});
  client.Answer('ssct', OtherCompressor::kFormat).handles['cdec'] = withoutEnd;
  const DataSource source{'soun', 8000,
                          [](void* refCon, i32, FourCC code, void* value) -> Status {
                            auto& script = *static_cast<ScriptedSource*>(refCon);
                            // Handles are looked up before plain answers. Each question gets a new
                            // one, which Take hands over to the asker.
                            if (script.handles.contains(code)) {
                              *static_cast<Handle*>(value) = NewHandle(script.handles[code]).Take();
                              return kSuccess;
                            }
                            if (!script.answers.contains(code)) return kBadParameter;
                            std::ranges::copy(script.answers[code], static_cast<u8*>(value));
                            return kSuccess;
                          },
                          nullptr, &client};
  for (const FourCC name : {'evaw', 'wave'}) {
    OtherCompressor::Register(name);
    SoundSettings sound;
    ASSERT_EQ(AskSoundSettings(
                  source, [](FourCC, void*) { return kBadParameter; }, false, sound),
              kSuccess);
    SoundFormatDesc ofSource{};
    ofSource.channels = 2;
    ofSource.sampleRate = 32000u << 16;
    OwnedHandle description, own;
    ASSERT_EQ(DescribeOutput(sound.described, ofSource, description), kSuccess);
    EXPECT_EQ(OtherCompressor::settings, withoutEnd);
    EXPECT_EQ(std::tuple(OtherCompressor::rate, OtherCompressor::channels),
              std::tuple(32000u << 16, 2u));
    ASSERT_EQ(HostSoundDescriptionExtension(description.Get(), own.Out(), 'wave'), kSuccess);
    EXPECT_EQ(HandleBytes(own.Get()).size(), 8u) << "the compressor's own";
  }
}

// Their handle moves when the host makes another.
TEST_F(EncoderSettings, ACompressorGetsThoseOfADescription) {
  const std::vector<u8> settings{0,   0,   0, 12, 'f', 'r', 'm', 'a', 'o', 't',
                                 'h', 'r', 0, 0,  0,   8,   0,   0,   0,   0};
  for (const FourCC name : {'evaw', 'wave'}) {
    OtherCompressor::Register(name);
    OwnedHandle given = NewHandle(settings);
    ASSERT_EQ(AskEncoderForSettings(OtherCompressor::kFormat, 32000, 2, given), kSuccess);
    // Of the 20 bytes the compressor is to see the first 12; the closing atom of 8 is left off.
    EXPECT_EQ(OtherCompressor::settings, std::vector(settings.begin(), settings.begin() + 12));
    // 'evaw' is tried first in both rounds, and 'wave' follows only where the compressor does not
    // know 'evaw'.
    EXPECT_TRUE(OtherCompressor::notes.starts_with(name == 'evaw' ? "evaw= cprt" : "evaw= wave="));
  }
}

}  // namespace
}  // namespace exporting
