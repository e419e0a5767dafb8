/*
 * Checks that a settings instance carries nothing over from one use to the next, for the kinds
 * 'imag', 'vide' and 'soun'. Presets are made by filling new instances and storing them as atom
 * containers. Each is then restored into one long-used instance after every preset of its kind,
 * and the outcome is compared with an instance that has seen nothing else. The other tests cover a
 * container that is refused, and values set one by one that have to survive when storing completes
 * the settings.
 */
#include <algorithm>
#include <map>

#include "host/atom_values.h"
#include "host/image_codec_calls.h"
#include "host/owned_instance.h"
#include "settings/record_chain.h"
#include "settings/settings_testing.h"
#include "support/atoms.h"
#include "support/byte_order.h"
#include "support/code_text.h"

// What each settings component promises a client that uses one instance again and again.
namespace {

using namespace settings;
using Bytes = std::vector<u8>;

class EverySettings : public SettingsTest {
 protected:
  struct Preset {
    std::string name;
    OwnedHandle container;
  };

  static OwnedInstance Open(FourCC kind) {
    return OwnedInstance(HostComponentOpenDefault('scdi', kind));
  }
  template <class T>
  static void Set(const OwnedInstance& settings, FourCC type, const T& value) {
    EXPECT_EQ(CallStdCompressionSetInfo(settings.Get(), type, &value), 0);
  }
  static void SetBytes(const OwnedInstance& settings, FourCC type, std::span<const u8> bytes) {
    const OwnedHandle handle = NewHandle(bytes);
    Set(settings, type, handle.Get());
  }

  // Those for each compressor with its options, and with more than that for every other one.
  static std::vector<Preset> PresetsForPictures(FourCC kind) {
    std::vector<Preset> presets;
    // The manufacturer limits the search, so test compressors registered as 'mine' or 'test' do
    // not become presets.
    constexpr ComponentSpec search{'imco', 0, 'brnl', 0, 0};
    for (Component codec = 0; (codec = HostComponentNextMatch(codec, &search));) {
      ComponentSpec spec{};
      HostComponentGetDescription(codec, &spec);
      const OwnedInstance settings = Open(kind);
      Set(settings, 'sptl', SptlRecord{spec.subtype, 0, 24, 512});
      const OwnedHandle options = NewHandle({});
      // A compressor that fails to give its settings gets a preset without 'cdec'.
      if (CallImageCodecGetSettings(codec, options.Get()) == 0)
        Set(settings, 'cdec', options.Get());
      // The size is taken before this preset is added, so the second, the fourth and so on get
      // more. Restoring a plain one after them shows whether the additions are cleared.
      if (presets.size() % 2 == 1) AddMore(settings, kind);
      presets.push_back({CodeText(spec.subtype), Stored(settings.Get())});
    }
    return presets;
  }

  static void AddMore(const OwnedInstance& settings, FourCC kind) {
    Set(settings, 'cmfr', FourCC{'brnl'});
    Set(settings, 'tprl', TprlRecord{300, 25 << 16, 10});
    // The 40 fits the 25 frames a second above: FrameMilliseconds computes 2000 / 25 = 80, then
    // (80 + 1) / 2 = 40.
    Set(settings, 'drat', DratRecord{100'000, 40, 1, 2});
    Set(settings, 'hard', HardRecord{1, {{1000, 2}, {}}});
    for (const FourCC type : {'psfr', 'mfra', 'misk'}) Set(settings, type, u32{5});
    for (const FourCC type : {'mpes', 'ends'}) Set(settings, type, u16{0x0101});
    // What follows is set for 'vide' alone; presets for 'imag' end here.
    if (kind != 'vide') return;
    for (const FourCC type : {'iwdt', 'ihgt', 'pwdt', 'phgt'}) Set(settings, type, u32{320});
    for (const FourCC type : {'dint', 'uenf'}) Set(settings, type, u8{1});
    Set(settings, 'scam', FourCC{'lett'});
  }

  static std::vector<Preset> PresetsForSound() {
    std::vector<Preset> presets;
    for (const FourCC format : {'raw ', 'fl32', 'ulaw', 'in24', 'ima4'}) {
      const OwnedInstance settings = Open('soun');
      Set(settings, 'ssct', format);
      // These two formats also get options: an atom 'frma' that holds the format's code in
      // big-endian order.
      if (format == 'fl32' || format == 'in24') {
        AtomBuilder options;
        Bytes code(4);
        StoreBig(code.data(), format);
        options.Add('frma', code);
        SetBytes(settings, 'cdec', options.Bytes());
      }
      // The rate is a 16.16 number. 48000 << 16 is 3,145,728,000, too large for a signed 32-bit
      // number, hence the unsigned literal.
      if (format == 'ulaw') Set(settings, 'ssir', 48000u << 16);
      presets.push_back({CodeText(format), Stored(settings.Get())});
    }
    return presets;
  }

  // Zeros are what was never set.
  static std::map<FourCC, Bytes> Held(const OwnedInstance& settings) {
    std::map<FourCC, Bytes> held;
    const OwnedHandle container = Stored(settings.Get());
    // A group that the container lacks gives the atom 0, and the loop below is skipped. The groups
    // share one map, keyed by type alone.
    for (const FourCC group : {'vide', 'isiz', 'soun'}) {
      const Atom parent = HostAtomNthChildOfType(container.Get(), 0, group, 1);
      for (Atom atom = 0;
           parent && HostAtomNextChild(container.Get(), parent, atom, &atom) == 0 && atom != 0;) {
        FourCC type = 0;
        HostAtomGetTypeAndId(container.Get(), atom, &type, nullptr);
        const Bytes bytes = AtomBytes(container.Get(), atom);
        // An atom is left out if its zeros are as many as its bytes, which also drops an empty
        // one. A form that stores a zero thus equals one that stores nothing.
        if (std::ranges::count(bytes, 0) != std::ssize(bytes)) held[type] = bytes;
      }
    }
    return held;
  }

  static void ExpectThatNothingStays(FourCC kind, const std::vector<Preset>& presets) {
    // With no presets the loops would pass without comparing anything. Sound has five, just
    // enough.
    ASSERT_GT(presets.size(), 4u);
    // This instance stays open through all the pairs, so leftovers from any earlier restore can
    // show up, not just those of the preset right before.
    const OwnedInstance used = Open(kind);
    for (const Preset& preset : presets) {
      const auto restore = [](const OwnedInstance& settings, const Preset& from) {
        EXPECT_EQ(CallStdCompressionSetSettingsAtoms(settings.Get(), from.container.Get()), 0);
      };
      const OwnedInstance fresh = Open(kind);
      restore(fresh, preset);
      // The preset itself is among these, so restoring the same form twice is covered too. Five
      // presets make 25 pairs.
      for (const Preset& before : presets) {
        restore(used, before);
        restore(used, preset);
        EXPECT_EQ(Held(used), Held(fresh)) << before.name << ", then " << preset.name;
      }
    }
  }
};

TEST_F(EverySettings, ARestoredFormReplacesTheOneBefore) {
  ExpectThatNothingStays('imag', PresetsForPictures('imag'));
  ExpectThatNothingStays('vide', PresetsForPictures('vide'));
  ExpectThatNothingStays('soun', PresetsForSound());
}

TEST_F(EverySettings, ARefusedFormChangesNothing) {
  // Each row has a value to accept and one to refuse. The 0 stands for a bad value in another
  // group than the good one: a 'tprl' under 'vide', while 'iwdt' is under 'isiz'.
  for (const auto& [kind, group, good, bad] :
       {std::tuple<FourCC, FourCC, FourCC, FourCC>{'imag', 'vide', 'sptl', 'misk'},
        {'vide', 'isiz', 'iwdt', 'phgt'},
        {'vide', 'isiz', 'iwdt', 0},
        {'soun', 'soun', 'ssrt', 'sscc'}}) {
    const OwnedInstance settings = Open(kind);
    OwnedHandle container;
    HostAtomContainerCreate(container.Out());
    const auto add = [&](FourCC parent, FourCC type, u32 size) {
      // The group is created at its first use, so two values of one group end up under the same
      // parent.
      Atom atom = HostAtomNthChildOfType(container.Get(), 0, parent, 1);
      if (!atom) HostAtomAddChild(container.Get(), 0, parent, 1, 0, 0, nullptr, &atom);
      HostAtomAddChild(container.Get(), atom, type, 1, 0, size, Bytes(size, 1).data());
    };
    add(group, good, good == 'sptl' ? 14 : 4);
    // One byte is too short for these values; 'misk' and 'phgt', for example, are set as u32 in
    // AddMore. The good value was added first, so a component that applied values while reading
    // would already have changed.
    bad ? add(group, bad, 1) : add('vide', 'tprl', 1);
    // 'ssta' is compared as bytes before and after, which catches a change in any value it
    // contains.
    const Bytes before = GetBytes(settings.Get(), 'ssta');
    EXPECT_LT(CallStdCompressionSetSettingsAtoms(settings.Get(), container.Get()), 0);
    EXPECT_EQ(GetBytes(settings.Get(), 'ssta'), before) << CodeText(kind);
  }
}

TEST_F(EverySettings, ACompressorChosenAloneStaysWhenTheRestIsAdded) {
  constexpr SptlRecord chosen{'jpeg', 0, 32, 800};
  const OwnedHandle colours(HostColourTableGetStandard(8));
  for (const FourCC kind : {'imag', 'vide'}) {
    const OwnedInstance settings = Open(kind);
    Set(settings, 'pref', u32{kPrefSequence});
    Set(settings, 'sptl', chosen);
    SetBytes(settings, 'cdec', Bytes{1, 2});
    Set(settings, 'clut', colours.Get());
    // Called for its effect on the instance, which fills in what the client has not set; the
    // container it returns is dropped.
    Stored(settings.Get());
    EXPECT_EQ(Get<SptlRecord>(settings.Get(), 'sptl'), chosen);
    EXPECT_EQ(GetBytes(settings.Get(), 'cdec'), (Bytes{1, 2}));
    EXPECT_EQ(GetBytes(settings.Get(), 'clut'), BytesIn(CopyOfHandle(colours.Get())));
    // With null for the value, just the result counts: it shows that 'tprl', which was not set
    // here, has been added.
    EXPECT_EQ(CallStdCompressionGetInfo(settings.Get(), 'tprl', nullptr), 0);
  }
}

TEST_F(EverySettings, WhatWasSetWithoutAFrameRateStaysWhenTheRestIsAdded) {
  // No frame rate is set, and FrameMilliseconds gives 0 for that. By the rule in FollowFrameRate,
  // a duration of 20 counts as the client's own and stays when a rate arrives.
  constexpr DratRecord limit{50'000, 20, 1, 2};
  const OwnedHandle colours(HostColourTableGetStandard(8));
  for (const FourCC kind : {'imag', 'vide'})
    for (const bool withCompressor : {false, true}) {
      const OwnedInstance settings = Open(kind);
      Set(settings, 'pref', u32{kPrefSequence});
      // Without this the compressor is itself part of what gets added, and the values below have
      // to survive that as well.
      if (withCompressor) Set(settings, 'sptl', SptlRecord{'jpeg', 0, 32, 800});
      Set(settings, 'drat', limit);
      Set(settings, 'psfr', u32{5});
      Set(settings, 'clut', colours.Get());
      Stored(settings.Get());
      EXPECT_EQ(Get<DratRecord>(settings.Get(), 'drat'), limit) << CodeText(kind);
      EXPECT_EQ(Get<u32>(settings.Get(), 'psfr'), 5u) << CodeText(kind);
      EXPECT_FALSE(GetBytes(settings.Get(), 'clut').empty()) << CodeText(kind);
    }
}

}  // namespace
