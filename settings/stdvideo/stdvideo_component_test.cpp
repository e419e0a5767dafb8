/*
 * Drives the video settings component through its public calls and checks what comes back: derived
 * sizes, refusals, stored atoms, options for sessions and the summary. The fixture sets the kind
 * of component and wraps access to properties of the class 'scdv'. The tests mix these properties
 * with the infos of StdC, since both reach the same settings. Much of what is expected is
 * arithmetic on frame sizes, or depends on which selectors the component answers, refuses or
 * passes on.
 */
#include "host/component_calls.h"
#include "host/owned_keelwork.h"
#include "settings/atom_group.h"
#include "settings/record_chain.h"
#include "settings/settings_testing.h"
#include "settings/stdvideo/geometry.h"

namespace stdvideo {
namespace {

using settings::SptlRecord;

constexpr CleanAperture kAperture{{720, 1}, {480, 1}, {0, 1}, {0, 1}};

class StdVideo : public SettingsTest {
 protected:
  // GoogleTest runs the constructor before SetUp, so the kind is known by then.
  StdVideo() { kind_ = 'vide'; }

  template <class T>
  ComponentResult SetProperty(FourCC id, const T& value) {
    return CallComponentSetProperty(settings_, 'scdv', id, sizeof value, &value);
  }
  // The default value lets a test ask for the status alone, with four bytes of room. Given a
  // variable, T is a reference, and sizeof still yields the size of what it refers to.
  template <class T = u32>
  ComponentResult Ask(FourCC id, T&& value = {}) {
    return CallComponentGetProperty(settings_, 'scdv', id, sizeof value, &value, nullptr);
  }
  template <class T = u32>
  T Value(FourCC id) {
    T value{};
    EXPECT_EQ(Ask(id, value), 0);
    return value;
  }
  void Choose(FourCC codecType) {
    // The defaults come first, so that they cannot replace the compressor chosen after them.
    CallStdCompressionDefaultsFromPicture(settings_, nullptr, 0);
    Set('sptl', SptlRecord{codecType, 0, 24, 512});
  }
};

TEST_F(StdVideo, TakesTheFrameOfTheDvCompressor) {
  Choose('dvc ');
  SetProperty('swdt', 320);
  SetProperty('shgt', 240);
  // The compressor has a frame of its own here, but the size stays 320 as long as 'uenf' is not
  // set.
  EXPECT_EQ(Value<u8>('henf'), 1);
  EXPECT_EQ(Value('derw'), 320u) << "until it is asked to";
  SetProperty('uenf', u8{1});
  EXPECT_EQ((Size{Value('derw'), Value('derh')}), (Size{720, 480}));
  EXPECT_EQ((Size{Value('drpw'), Value('drph')}), (Size{720, 480}));
  // The display width is not simply 720 x 10/11, which would be about 655; 640 is 704 x 10/11.
  EXPECT_EQ((Size{Value('dedw'), Value('dedh')}), (Size{640, 480}));
  EXPECT_EQ(Value<PixelAspect>('derp'), (PixelAspect{10, 11}));
  EXPECT_TRUE(Summary().ends_with("\rSize: 720 x 480 (640 x 480) (set by the compressor)\r"));

  OwnedHandle wide;
  HostAtomContainerCreate(wide.Out());
  HostAtomAddChild(wide.Get(), 0, '16x9', 1, 0, 1, "\1");
  Set('cdec', wide.Get());
  // 480 x 16/9 is 853.3, and the fraction is dropped.
  EXPECT_EQ(Value('dedw'), 853u);
  // The wide setting is taken away before the compressor changes, so that the next size is that of
  // a 4:3 picture: 576 x 4/3 is 768.
  Set('cdec', Handle{});
  Set('sptl', SptlRecord{'dvcp', 0, 24, 512});
  EXPECT_EQ((Size{Value('dedw'), Value('dedh')}), (Size{768, 576}));
}

TEST_F(StdVideo, DerivesOnlyPlainSizesWithoutACompressor) {
  SetProperty('iwdt', 640);
  SetProperty('uenf', u8{1});
  EXPECT_EQ(Value('derw'), 640u);
  // The frame can be told from the width set above, but a display size needs a compressor's
  // answer.
  EXPECT_EQ(Ask('dedw'), kInformationUnsupported);
  Choose('none');
  // The error of a compressor that gives no answers is kept, because 'derw' must fail with the
  // same one while 'uenf' is set. Once that is off, the frame no longer depends on the compressor.
  const ComponentResult notOpened = Ask('dedw');
  EXPECT_LT(notOpened, 0);
  EXPECT_EQ(Ask('derw'), notOpened);
  SetProperty('uenf', u8{0});
  EXPECT_EQ(Ask('derw'), 0);
}

TEST_F(StdVideo, RefusesWhatItDoesNotOffer) {
  EXPECT_EQ(SetProperty('derw', 1), kPropertyNotSettable);
  // The width takes four bytes, and two are refused rather than widened.
  EXPECT_EQ(SetProperty('iwdt', u16{1}), kPropertySizeWrong);
  // The four bytes asked for are fewer than an aperture has.
  EXPECT_EQ(Ask('clap'), kBadValueSize);
  EXPECT_EQ(Ask('what'), kPropertyUnknown);
  // The property is known but has not been set, which is a different error from that of an unknown
  // one.
  EXPECT_EQ(Ask('iwdt'), kInformationUnsupported);
  // These lie in the refused range, have no handler in the component's table and are not among
  // those left to StdC.
  for (const i16 selector : {11, 12, 13, 15, 16, 17, 23}) {
    ComponentParamBlock block{0, 0, selector, {}};
    EXPECT_EQ(HostComponentInvoke(settings_, &block), kSelectorUnsupported) << selector;
  }
  EXPECT_EQ(CallComponentCanDo(settings_, 17), 1) << "StdC answers for it";
  EXPECT_EQ(CallStdCompressionSetTestImagePixMap(settings_, NewPixels(32), nullptr, 0), -4);
  // Nine bytes are one short of what GetFrame reads: two that it skips and four numbers of two
  // bytes.
  const OwnedHandle cut = NewHandle(std::vector<u8>(9, 1));
  EXPECT_EQ(CallStdCompressionSetTestImagePicture(settings_, cut.Get(), nullptr, 0), -1);
}

// So are selectors 21 and 22, with which all tests read and write settings.
TEST_F(StdVideo, PassesOnWhatConcernsStdCAlone) {
  constexpr ComponentCall<25, ComponentResult(Instance, u32*)> getCompressFlags;
  EXPECT_EQ(CallStdCompressionSetCompressFlags(settings_, kDropsSimilarFrames), 0);
  u32 flags = 0;
  EXPECT_EQ(getCompressFlags(settings_, &flags), 0);
  EXPECT_EQ(flags, u32{kDropsSimilarFrames});
  EXPECT_EQ(CallStdCompressionRequestImageSettings(settings_), 1) << "cancelled";
}

TEST_F(StdVideo, BeginsWithH264AndBringsEverythingBack) {
  // Saving makes sure that there are settings, so the defaults of a fresh instance can be read
  // right after it.
  Stored(settings_);
  EXPECT_EQ(Get<SptlRecord>('sptl').codecType, FourCC{'avc1'});
  EXPECT_EQ(Get<settings::DratRecord>('drat').dataRate, 0u);
  Choose('jpeg');
  Set('cmfr', FourCC{'else'});
  SetBytes('cdec', std::vector<u8>{1, 2});
  SetProperty('iwdt', 640);
  SetProperty('clap', kAperture);
  SetProperty('dint', u8{1});
  const OwnedHandle stored = Stored(settings_);
  const Atom group = HostAtomNthChildOfType(stored.Get(), 0, 'isiz', 1);
  // 640 is 0x280, stored with the high byte first.
  EXPECT_EQ(AtomBytes(stored.Get(), HostAtomNthChildOfType(stored.Get(), group, 'iwdt', 1)),
            (std::vector<u8>{0, 0, 2, 0x80}));
  // The height was never set, so it has no atom at all rather than one of zero.
  EXPECT_EQ(HostAtomChildCount(stored.Get(), group, 'ihgt'), 0);
  Set('cmfr', FourCC{'brnl'});
  ExpectContainerComesBack();
}

TEST_F(StdVideo, RepairsAperturesOfOlderVersionsOnly) {
  for (const u32 version : {0x00030010, 0x0003001C}) {
    OwnedHandle container;
    HostAtomContainerCreate(container.Out());
    settings::AtomGroupWriter(container.Get(), 'vide').AddVersion(version);
    settings::AtomGroupWriter(container.Get(), 'isiz')
        .Add('clap', settings::BytesOfValue(kAperture));
    ASSERT_EQ(CallStdCompressionSetSettingsAtoms(settings_, container.Get()), 0);
    EXPECT_EQ(Value<CleanAperture>('clap') == kAperture, version == 0x00030010);
  }
}

TEST_F(StdVideo, GivesSessionsOnlyWhatWasChosen) {
  Choose('jpeg');
  // 'fit ' is kept from the session, so the mode read below is the session's own, 'sc2c'.
  SetProperty('scam', FourCC{'fit '});
  SetProperty('dscm', FourCC{'sc2c'});
  // An aperture of zeros counts as not given, and reading it from the options has to fail.
  SetProperty('clap', CleanAperture{});
  SetProperty('pasp', PixelAspect{4, 3});
  CompressionOptions options = nullptr;
  ASSERT_EQ(CallStdCompressionGetSessionOptions(settings_, &options), 0);
  FourCC mode = 0;
  PixelAspect aspect;
  CleanAperture aperture;
  StandInReadCompressionOption(options, 'icso', 'scam', sizeof mode, &mode);
  StandInReadCompressionOption(options, 'icso', 'pasp', sizeof aspect, &aspect);
  EXPECT_EQ(mode, FourCC{'sc2c'});
  EXPECT_EQ(aspect, (PixelAspect{4, 3}));
  EXPECT_NE(StandInReadCompressionOption(options, 'icso', 'clap', sizeof aperture, &aperture), 0);
  HostCompressionOptionsRelease(options);
}

TEST_F(StdVideo, TellsSizeAndScalingAsFarAsTheyAreKnown) {
  Choose('none');
  SetProperty('swdt', 720);
  SetProperty('shgt', 576);
  // A mode without a name gets no line, so the summary ends with the size.
  SetProperty('scam', FourCC{'what'});
  EXPECT_TRUE(Summary().ends_with("\rSize: 720 x 576 (as the source)\r")) << Summary();
  SetProperty('iwdt', 640);
  SetProperty('ihgt', 480);
  SetProperty('scam', FourCC{'fitn'});
  // 576 lines brought down to 480 is a factor of 5/6, which makes 720 columns 600. The brackets
  // hold the size asked for, and 'fitn' goes by the same name as 'fit '.
  EXPECT_TRUE(Summary().ends_with("\rSize: 600 x 480\rScaling: Fit within (640 x 480)\r"));

  FailEachAllocation([&] {
    OwnedHandle text;
    KWString string = nullptr;
    CallStdCompressionGetSettingsDescription(settings_, text.Out());
    const ComponentResult result = CallStdCompressionGetDescriptionString(settings_, &string);
    const OwnedKW<KWString> owned(string);
    // Under failing allocations too, there is a string exactly when the call reports success.
    EXPECT_EQ(result == 0, string != nullptr);
    return static_cast<Status>(result);
  });
}

}  // namespace
}  // namespace stdvideo
