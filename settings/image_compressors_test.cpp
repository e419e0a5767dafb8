/*
 * Tests the search, the choice and the hiding of image compressors with ones that the tests
 * register themselves. Hiding is followed through a series of changes to the same settings, so the
 * order of the steps matters there.
 */
#include "settings/image_compressors.h"

#include "host/atom_containers.h"
#include "settings/dialog_compressors_testing.h"
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"

using ImageCompressors = SettingsTest;

TEST_F(ImageCompressors, AreFoundAndChecked) {
  ScriptedCompressor::Register();
  const Component codec = ScriptedCompressor::component;
  EXPECT_EQ(FindImageCompressor('test', 0), codec);
  EXPECT_EQ(FindImageCompressor('test', 'mine'), codec);
  EXPECT_EQ(FindImageCompressor('test', 'else'), 0u);
  EXPECT_TRUE(IsImageCompressor(codec, 'test', 0));
  EXPECT_FALSE(IsImageCompressor(codec, 'test', 'else'));
  EXPECT_FALSE(IsImageCompressor(codec, 'jpeg', 0));
  EXPECT_FALSE(IsImageCompressor(0x11223344, 'test', 0));
  const Instance instance = HostComponentOpenInstance(codec);
  // The instance is of a matching compressor, but the search walks registered components and does
  // not come across it.
  EXPECT_FALSE(IsImageCompressor(instance, 'test', 0));
  HostComponentCloseInstance(instance);
}

TEST_F(ImageCompressors, AreChosenAsASessionOpensThem) {
  dialog_compressors::Register();
  const Component first = FindImageCompressor('able', 0);
  // Now two compressors share the type, by 'mine' and by 'test', so the results below show which
  // rule picked one.
  const Component other = dialog_compressors::RegisterOther('able', "Other");
  EXPECT_EQ(ChosenImageCompressor(other, 'able', 'mine'), other);
  EXPECT_EQ(ChosenImageCompressor(0, 'able', 'test'), other);
  // An unknown manufacturer falls back to the first of the type, while an unknown type gives 0.
  EXPECT_EQ(ChosenImageCompressor(0, 'able', 'gone'), first);
  EXPECT_EQ(ChosenImageCompressor(0, 'able', 0), first);
  EXPECT_EQ(ChosenImageCompressor(0, 'gone', 'mine'), 0u);
  EXPECT_EQ(ChosenImageCompressor(0, 0, 0), 0u);
}

TEST_F(ImageCompressors, MayHideUntilTheSettingsNameThem) {
  ScriptedCompressor::Register();
  const Component codec = ScriptedCompressor::component;
  // Nothing is published yet, so the compressor is listed although the settings do not name it.
  EXPECT_FALSE(CodecChoiceDiffers(settings_, codec, 'imco'));
  const u8 hidden[] = {0, 0, 0, 0, 0, 0, 0, 1};
  // Seven of the eight bytes cut the second number short, and the flags read as 0 despite the
  // published length.
  StandInPublishResource(codec, 'thui', 1, 7, hidden);
  EXPECT_FALSE(CodecHiddenUnlessChosen(codec)) << "too short to say so";
  StandInPublishResource(codec, 'thui', 1, sizeof hidden, hidden);

  EXPECT_TRUE(CodecChoiceDiffers(settings_, codec, 'imco'));
  Set('sptl', settings::SptlRecord{'jpeg', 0, 32, 512});
  EXPECT_TRUE(CodecChoiceDiffers(settings_, codec, 'imco'));
  Set('sptl', settings::SptlRecord{'test', 0, 32, 512});
  EXPECT_FALSE(CodecChoiceDiffers(settings_, codec, 'imco'));
  // The settings name this codec type, but the component's own type is 'imco', so asking for
  // 'imdc' makes it differ.
  EXPECT_TRUE(CodecChoiceDiffers(settings_, codec, 'imdc'));
  // The type still matches; now the manufacturer alone makes the difference.
  Set('cmfr', FourCC{'else'});
  EXPECT_TRUE(CodecChoiceDiffers(settings_, codec, 'imco'));
}

TEST_F(ImageCompressors, HiddenOnesAreAskedForByAPreference) {
  EXPECT_FALSE(ReadLegacyPreference());
  OwnedHandle preferences;
  HostAtomContainerCreate(preferences.Out());
  constexpr u32 wanted = 1;
  // The value must have four bytes, as ReadLegacyPreference ignores other sizes.
  HostAtomAddChild(preferences.Get(), 0, 'legc', 1, 0, sizeof wanted, &wanted);
  StandInSetPreferences(preferences.Get());
  EXPECT_TRUE(ReadLegacyPreference());
  // Takes the preferences away again, since the first check of this test relies on there being
  // none.
  StandInSetPreferences(nullptr);
}
