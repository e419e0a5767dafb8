/*
 * Drives the compressors' settings dialogs with scripted steps and checks what they store,
 * describe and put into compressed data. The fixture holds one codec, one settings handle and one
 * image description. Open replaces the codec and empties the handle, Ask runs the dialog on the
 * handle, Set passes it to the codec, and Compress fills the description that later checks read.
 * Steps are given to Do before the call that opens the dialog, since a modal dialog keeps that
 * call from returning.
 */
#include <algorithm>

#include "codecs/shell/settings_container.h"
#include "codecs/svq1/settings.h"
#include "codecs/svq3/settings.h"
#include "dialogs/modal_dialog.h"
#include "host/field_calls.h"
#include "host/images.h"
#include "host/offscreens.h"
#include "host/owned_instance.h"
#include "host/sound_component_calls.h"
#include "settings/codec_options.h"
#include "settings/stdc/dialog/dialog_run_testing.h"

// The compressors' own dialogs and settings, as a host reaches them.
namespace {

using Bytes = std::vector<u8>;
COMPONENT_CALL(26, CallGetSettingsAsText, ComponentResult(Instance, Handle* text));
COMPONENT_CALL(259, CallJpegSetQuantTable, ComponentResult(Instance, i16 tableClass, const u8*));

Bytes Contents(Handle handle) {
  const std::span<const u8> bytes = HandleBytes(handle);
  return {bytes.begin(), bytes.end()};
}

bool Holds(const Bytes& whole, const Bytes& part) {
  return !std::ranges::search(whole, part).empty();
}

class CodecOptions : public HostTest {
 protected:
  // The codec and the handles go while the host is still up: members would otherwise be destroyed
  // only after HostTest::TearDown has run.
  void TearDown() override {
    codec_ = {};
    stored_ = {};
    description_ = {};
    HostTest::TearDown();
  }

  void Open(FourCC subtype, FourCC type = 'imco') {
    codec_ = {};
    ASSERT_EQ(HostComponentOpenDefaultOut(type, subtype, codec_.Out()), kSuccess);
    stored_ = NewHandle({});
  }
  void Ask(const std::string& steps) {
    Do(steps);
    EXPECT_EQ(CallImageCodecRequestSettings(codec_.Get(), stored_.Get(), nullptr, nullptr), 0);
  }
  void Store(std::initializer_list<SettingBytes> atoms) {
    ASSERT_EQ(WriteSettingsAtoms(stored_.Get(), atoms), kSuccess);
  }
  void Set(std::initializer_list<SettingBytes> atoms) {
    Store(atoms);
    EXPECT_EQ(CallImageCodecSetSettings(codec_.Get(), stored_.Get()), 0);
  }
  // 255 means that the setting is absent. Of a longer setting this gives the first byte, such as 7
  // for 7, 8, 9.
  int Byte(FourCC type) const { return ReadSetting<u8>(stored_.Get(), type).value_or(255); }
  std::string Text() const {
    OwnedHandle text;
    EXPECT_EQ(CallGetSettingsAsText(codec_.Get(), text.Out()), 0);
    const Bytes bytes = Contents(text.Get());
    return {bytes.begin(), bytes.end()};
  }
  Bytes Compress(FourCC type) {
    u8 pixels[4 * 16 * 16] = {};
    constexpr Rect bounds{0, 0, 16, 16};
    Offscreen source = nullptr;
    HostOffscreenNewFromPixels(&source, 32, &bounds, nullptr, nullptr, 0, pixels, 4 * 16);
    description_ = NewHandle({});
    Bytes frame(20000);
    EXPECT_EQ(HostImageCompress(HostOffscreenPixmap(source), nullptr, 24, 512, type, codec_.Get(),
                                nullptr, 0, 0, nullptr, nullptr, description_.Get(), frame.data()),
              kSuccess);
    HostOffscreenRelease(source);
    frame.resize(DescriptionOf(description_.Get()).dataSize);
    return frame;
  }
  Bytes SoundSettings() const {
    OwnedHandle wave;
    EXPECT_EQ(CallSoundComponentGetInfo(codec_.Get(), 0, 'wave', wave.Out()), 0);
    return Contents(wave.Get());
  }
  // No handle is passed: the choice stays in the codec, and SoundSettings reads it back from
  // there.
  void AskForSound(const std::string& steps) {
    Do(steps);
    EXPECT_EQ(CallSoundComponentSetInfo(codec_.Get(), 0, 'optd', nullptr), 0);
  }

  OwnedInstance codec_;
  OwnedHandle stored_, description_;
};

TEST_F(CodecOptions, JpegDialogsFollowTheirRules) {
  struct Case {
    FourCC subtype;
    const char* steps;
    std::array<int, 3> fieldsOrderAndMode;
    const char* text;
  };
  // Item 1 alone stores the defaults: two fields, upper first, mode 0. Item 9 sets mode 1 and
  // brings the fields down to 1. With one field the text leaves out the order, though 'fdom' is
  // still stored.
  for (const Case& c : {
           Case{'mjpa', "1", {2, 1, 0}, "Fields: 2\rFirst Field: Upper\r"},
           Case{'mjpa', "9 1", {1, 2, 1}, "Fields: 1\rPrepared for RTP\r"},
           Case{'mjpa', "9 10 5 1", {2, 2, 1}, "Fields: 2\rFirst Field: Lower\rPrepared for RTP\r"},
           Case{'mjpa', "9 5 7 4 1", {1, 1, 0}, "Fields: 1\r"},
           Case{'jpeg', "9 10 1", {255, 255, 2}, "Prepared for RTP, without restart markers\r"},
           Case{'mjpb', "4 1", {1, 1, 255}, "Fields: 1\r"},
           Case{'dmb1', "8 1", {2, 2, 255}, ""},
       }) {
    Open(c.subtype);
    Ask(c.steps);
    EXPECT_EQ((std::array{Byte('fiel'), Byte('fdom'), Byte('rtpj')}), c.fieldsOrderAndMode);
    EXPECT_EQ(Text(), c.text);
  }
}

TEST_F(CodecOptions, CancelLeavesTheHandleAndNoneIsRefused) {
  for (const auto& [subtype, steps] :
       {std::pair{'mjpa', "4 9 2"}, {'dvc ', "4=16:9 2"}, {'h263', "3 7 Escape"}}) {
    Open(subtype);
    // Gives the handle some content, so that emptying it would show as well as adding to it.
    Store({{'else', Bytes{1}}});
    const Bytes before = Contents(stored_.Get());
    Ask(steps);
    EXPECT_EQ(Contents(stored_.Get()), before);
    EXPECT_EQ(CallImageCodecRequestSettings(codec_.Get(), nullptr, nullptr, nullptr),
              kBadParameter);
  }
}

TEST_F(CodecOptions, JpegDialogEditsTheHandleAndKeepsTheRest) {
  Open('mjpa');
  const Bytes exif{7, 8, 9};
  Store({{'fdom', Bytes{2}}, {'exdi', exif}});
  Ask("4 1");
  EXPECT_EQ((std::array{Byte('fiel'), Byte('fdom'), Byte('exdi')}), (std::array{1, 2, 7}));
  // There was no Set, so the dialog itself must have given the codec its one field; the default is
  // two. The extension then has order 0, although 'fdom' is 2.
  Compress('mjpa');
  OwnedHandle fields;
  HostImageDescGetExtension(description_.Get(), fields.Out(), 'fiel', 1);
  EXPECT_EQ(Contents(fields.Get()), (Bytes{1, 0}));
}

TEST_F(CodecOptions, JpegPicturesCarryWhatTheSettingsHoldUntilItIsCleared) {
  Open('jpeg');
  const Bytes plain = Compress('jpeg'), profile(30, 'p'), exif(30, 'e');
  // The head of a JPEG quantization table segment: the marker, the length 67 = 2 + 1 + 64, and
  // table 0 with 8-bit steps.
  Bytes steps, segment{0xFF, 0xDB, 0, 67, 0};
  for (u8 step = 1; step <= 64; ++step) steps.push_back(step), segment.push_back(step);
  Set({{'iccp', profile}, {'exdi', exif}, {'jpqt', segment}});
  const Bytes frame = Compress('jpeg');
  EXPECT_TRUE(Holds(frame, profile) && Holds(frame, exif) && Holds(frame, steps));
  ASSERT_EQ(CallImageCodecGetSettings(codec_.Get(), stored_.Get()), 0);
  const Bytes answered = Contents(stored_.Get());
  EXPECT_TRUE(Holds(answered, profile) && Holds(answered, segment) && !Holds(answered, exif));

  Set({{'iccp', {}}, {'exdi', {}}, {'jpqt', {}}});
  EXPECT_EQ(Compress('jpeg'), plain);
  segment.insert(segment.end(), {0xFF, 0xDB});
  Set({{'jpqt', segment}});
  EXPECT_EQ(Compress('jpeg'), plain) << "a tail spoils all tables";

  // This table comes through a call of its own and not from 'jpqt', so clearing that setting must
  // leave it in use.
  const Bytes own(64, 77);
  CallJpegSetQuantTable(codec_.Get(), 0, own.data());
  Set({{'jpqt', {}}});
  EXPECT_TRUE(Holds(Compress('jpeg'), own));
}

TEST_F(CodecOptions, FieldsAreCombinedOnlyUnderOneDescription) {
  Open('mjpa');
  const Bytes frame = Compress('mjpa');
  Bytes output(frame.size());
  u32 size = 0;
  const auto combine = [&](u32 flags) {
    return CallImageCodecCombineFields(codec_.Get(), flags, frame.data(),
                                       static_cast<u32>(frame.size()), description_.Get(), nullptr,
                                       0, nullptr, output.data(), &size, description_.Get());
  };
  EXPECT_EQ(combine(0x09), 0);
  EXPECT_EQ(std::pair(output, std::size_t{size}), std::pair(frame, frame.size()));
  EXPECT_EQ(combine(0x01), kDamagedData);
  EXPECT_EQ(combine(0x21), kDescriptionMismatch);
  DescriptionOf(description_.Get()).height = 15;
  EXPECT_EQ(combine(0x09), kDescriptionMismatch);
  // The lambda reads codec_ when it is called, so the same frame and description now go to the
  // JPEG codec.
  Open('jpeg');
  EXPECT_EQ(combine(0x09), kSelectorUnsupported);
}

TEST_F(CodecOptions, DvAndH263StoreWhatWasChosen) {
  Open('dvc ');
  Store({{'prog', Bytes{1}}});
  Ask("4=16:9 1");
  EXPECT_EQ(std::pair(Byte('prog'), Byte('16x9')), std::pair(1, 1));

  Open('h263');
  // Stated before Ask, because the items can only be looked at while the dialog is open.
  ExpectItems({{5, R"-(radio "QCIF (176 x 144)" off dimmed)-"}});
  Ask("3 4 7 1");
  EXPECT_EQ(ReadSetting<u32>(stored_.Get(), 'scal'), u32{'cif '});
  EXPECT_EQ(ReadSetting<u32>(stored_.Get(), 'iCyc'), 1u);
}

TEST_F(CodecOptions, OneDvPanelOutlivesAnother) {
  // The client's dialog has a single item, so item 3 exists only once a panel is installed.
  constexpr i16 kArea = 1, kAspectPopup = 3;
  const TestResources resources("dialog 500 300 80 \"Client\"\n  1 user 10 10 266 54 disabled\n");
  Open('dvc ');
  const ComponentSpec spec{'imco', 'dvc ', 0, 0, 0};
  const Component dv = HostComponentNextMatch(0, &spec);
  const ModalDialog one(0, 500), other(0, 500);
  settings::CodecPanel first, second;
  ASSERT_EQ(first.Install(one.Get(), kArea, dv, nullptr), 0);
  ASSERT_EQ(second.Install(other.Get(), kArea, dv, nullptr), 0);
  // The first panel goes while the second is in use. The second must keep its popup entries and
  // still store a choice.
  first.Remove(stored_.Get());
  EXPECT_EQ(GetPopupEntries(other.Get(), kAspectPopup), (std::vector<std::string>{"4:3", "16:9"}));
  // Popup values count from 1, so 2 picks "16:9", which is stored as 1.
  SetDialogItemValue(other.Get(), kAspectPopup, 2);
  second.Remove(stored_.Get());
  EXPECT_EQ(Byte('16x9'), 1);
}

TEST_F(CodecOptions, LookingAtFactsLeavesASoundRecord) {
  Open('SVQ1');
  svq1::Settings fast{.fast = 1};
  stored_ = NewHandle(settings::BytesOfValue(fast));
  ExpectItems({{6, R"(text "Off")"}, {29, R"(user "Version 2.11.305")"}});
  Ask("Escape");
  // Even after Escape the handle is not quite as before: updates is filled in, while the rest must
  // equal the record put in.
  fast.updates = 0x3FFFFE;
  EXPECT_TRUE(std::ranges::equal(HandleBytes(stored_.Get()), settings::BytesOfValue(fast)));

  Open('SVQ3');
  const svq3::Settings standard;
  // The handle holds nothing but the size field. The dialog then shows standard values, and
  // closing it writes the complete record.
  stored_ = NewHandle(settings::BytesOfValue(standard.size));
  ExpectItems({{12, R"(text "0")"}, {14, R"(text "On")"}, {26, R"(text "None")"}});
  Ask("Return");
  EXPECT_TRUE(std::ranges::equal(HandleBytes(stored_.Get()), settings::BytesOfValue(standard)));
}

TEST_F(CodecOptions, SoundEncodersTakeTheChoiceWithOkAlone) {
  // The first is the type 'enda' with a 16-bit 1 behind it, the second 0x7D00 = 32000 in
  // big-endian order.
  const Bytes littleEndian{'e', 'n', 'd', 'a', 0, 1}, rate32000{0, 0, 0x7D, 0};
  struct Case {
    FourCC format;
    std::string choice;
    Bytes stored;
  };
  for (const Case& c : {Case{'fl32', "4", littleEndian}, Case{'fl64', "4", littleEndian},
                        Case{'in24', "4", littleEndian}, Case{'in32', "4", littleEndian},
                        Case{'QDM2', R"(3="32 kbit/s")", rate32000}}) {
    Open(c.format, 'scom');
    AskForSound(c.choice + " 2");
    EXPECT_FALSE(Holds(SoundSettings(), c.stored));
    AskForSound(c.choice + " 1");
    // OK without a new choice: the dialog has to start from the stored value, or it would put the
    // default back.
    AskForSound("1");
    EXPECT_TRUE(Holds(SoundSettings(), c.stored));
  }
}

using CodecOptionsInStdC = StdCDialogTest;

TEST_F(CodecOptionsInStdC, TheButtonLeadsToTheCompressorsDialog) {
  // Items 5 and 3 belong to the standard dialog, where 3 opens the compressor's own. There, 4
  // chooses one field and 1 is OK.
  Accept(R"(5="Motion JPEG A" 3 4 1)");
  EXPECT_NE(Summary().find("Fields: 1"), std::string::npos) << Summary();
}

TEST_F(CodecOptionsInStdC, DvHasItsChoicesInTheDialogItself) {
  i16 aspectPopup = 0;
  Do(R"(5="DV - NTSC")");
  // The panel's items come after the dialog's own, so the popup is found from the end: of 20 items
  // it would be number 18. They exist only while the dialog is open.
  Look([&](Dialog dialog) { aspectPopup = HostDialogItemCount(dialog) - 2; });
  Accept();
  Accept(std::to_string(aspectPopup) + "=16:9");
  ExpectItems({{aspectPopup, R"(popup "16:9")"}});
  Accept();
  EXPECT_NE(Summary().find("Aspect Ratio: 16:9"), std::string::npos) << Summary();
}

}  // namespace
