/*
 * Sets records in an instance through the host's information calls and reads them back, to pin
 * down what is kept, altered or refused on the way. Fixed-size values go in and out as themselves,
 * those of variable length in handles. 'ssta' gives the chain in one flat form: for each record a
 * big-endian size that counts itself, the type and the payload, then four zero bytes at the end.
 * Several tests use its length or bytes to see what the chain holds and in which order. The order
 * of the Set calls matters, since one record can change another.
 */
#include "host/component_calls.h"
#include "settings/settings_testing.h"
#include "settings/stdc/instance.h"
#include "support/byte_order.h"

using settings::DratRecord;
using settings::MpesRecord;
using settings::SptlRecord;
using settings::TprlRecord;

using Information = SettingsTest;

TEST_F(Information, ChainRecordsAreThereOnceSet) {
  EXPECT_FALSE(Has('sptl'));
  for (const u32 quality : {100, 512}) {
    const SptlRecord sptl{'jpeg', 0, 32, quality};
    EXPECT_EQ(Set('sptl', sptl), 0);
    EXPECT_EQ(Get<SptlRecord>('sptl'), sptl);
  }
  // Size and type take 8 bytes and the record 4 + 4 + 2 + 4 = 14, so one 'sptl' makes 22. Had the
  // chain kept both, this would be 44 + 4.
  EXPECT_EQ(GetBytes('ssta').size(), 22u + 4) << "the second one took the first one's place";
  EXPECT_EQ(Set('zzzz', 1), kInformationUnsupported);
  EXPECT_EQ(CallStdCompressionSetInfo(settings_, 'sptl', nullptr), kBadParameter);
}

TEST_F(Information, AFrameLastsAsItsRateSaysUnlessTheClientKnowsBetter) {
  Set('tprl', TprlRecord{512, 12 << 16, 24});
  // 1000 / 12 is 83 in whole milliseconds, so this duration agrees with the rate and follows it:
  // at 30 frames a second it becomes 1000 / 30 = 33.
  Set('drat', DratRecord{20'000, 83, 1, 2});
  Set('tprl', TprlRecord{512, 30 << 16, 24});
  EXPECT_EQ(Get<DratRecord>('drat'), (DratRecord{20'000, 33, 1, 2}));
  // 50 is not the 33 that the present rate gives, so it counts as the client's own choice and
  // outlives the next change of rate, which would otherwise make it 83.
  Set('drat', DratRecord{20'000, 50, 1, 2});
  Set('tprl', TprlRecord{512, 12 << 16, 24});
  EXPECT_EQ(Get<DratRecord>('drat').frameDuration, 50u);
}

TEST_F(Information, VideoSettingsNeedAVideoTarget) {
  EXPECT_EQ(Set('iwdt', 640), kInformationUnsupported);
  const ComponentSpec video{'test', 'vide', 'test', 0, 0};
  // The target answers no selector at all; its subtype 'vide' is enough for 'iwdt' to be accepted.
  const auto refuse = [](ComponentParamBlock*, void*) { return kSelectorUnsupported; };
  const Component target = HostComponentRegister(&video, refuse, 1, nullptr, nullptr, nullptr);
  EXPECT_EQ(CallComponentSetTarget(settings_, target), 0);
  EXPECT_EQ(Set('iwdt', 640), 0);
  EXPECT_EQ(Get<u32>('iwdt'), 640u);
}

TEST_F(Information, PreferencesLeaveOutTheKindOfRequest) {
  EXPECT_EQ(Get<u32>('pref'), 0x30u);
  // Bit 0 alone is dropped, so 0x131 comes back as 0x130.
  EXPECT_EQ(Set('pref', 0x131), 0);
  EXPECT_EQ(Get<u32>('pref'), 0x130u);
}

TEST_F(Information, AProgressProcedureMayBeTheHostsOwn) {
  int client = 0;
  const CodecProgressRecord given{[](i16, Fixed, void*) -> Status { return kSuccess; }, &client};
  EXPECT_EQ(Set('prog', given), 0);
  const void* const hostsOwn = reinterpret_cast<void*>(-1);
  // The pointer itself is -1 here and there is no record behind it to read, so only the procedure
  // changes and the refCon given before stays.
  EXPECT_EQ(CallStdCompressionSetInfo(settings_, 'prog', hostsOwn), 0);
  const auto answered = Get<CodecProgressRecord>('prog');
  EXPECT_EQ(reinterpret_cast<void*>(answered.proc), hostsOwn);
  EXPECT_EQ(answered.refCon, &client);
}

TEST_F(Information, ANameIsCutToItsField) {
  // The length byte claims 63 characters, and 31 are left after the cut. A null pointer later
  // takes the client away, which shows as a name of length 0.
  settings::DialogClient given{nullptr, nullptr, this, {63, 'A'}};
  EXPECT_EQ(Set('xprc', given), 0);
  const auto answered = Get<settings::DialogClient>('xprc');
  EXPECT_EQ(answered.refCon, this);
  EXPECT_EQ(answered.buttonName[0], 31);
  EXPECT_EQ(answered.buttonName[1], 'A');
  EXPECT_EQ(CallStdCompressionSetInfo(settings_, 'xprc', nullptr), 0);
  EXPECT_EQ(Get<settings::DialogClient>('xprc').buttonName[0], 0);
}

TEST_F(Information, TheRunningSequenceCannotBeSet) {
  EXPECT_EQ(Get<ImageSequence>('sequ'), nullptr);
  EXPECT_EQ(Set('sequ', ImageSequence()), kBadParameter);
}

TEST_F(Information, HandlesAreCopiedBothWays) {
  std::vector<u8> table(8 + 2 * 8);
  // Offset 6 holds the number of colours less one, so 1 means two entries of 8 bytes behind a
  // header of 8, the 24 bytes of this table.
  StoreLittle<u16>(&table[6], 1);
  for (const FourCC type : {'cdec', 'ctyl', 'clut'}) {
    EXPECT_EQ(SetBytes(type, table), 0);
    EXPECT_EQ(GetBytes(type), table);
    EXPECT_EQ(Set(type, Handle()), 0);
  }
  EXPECT_FALSE(Has('cdec'));
  EXPECT_EQ(Get<Handle>('ctyl'), nullptr);
  EXPECT_EQ(Get<Handle>('clut'), nullptr);

  // Three colours would need 8 + 3 * 8 = 32 bytes and only 24 are there. The call still answers 0,
  // but no table is kept.
  StoreLittle<u16>(&table[6], 2);
  EXPECT_EQ(SetBytes('clut', table), 0);
  EXPECT_EQ(Get<Handle>('clut'), nullptr) << "a table that counts more colours than it has";
}

TEST_F(Information, NewCodecSettingsAreStoredLast) {
  // This record enters the chain before 'bfra', yet its replacement comes out behind it: new codec
  // settings go to the end and not to the old place.
  SetBytes('cdec', std::vector<u8>{1});
  Set('bfra', u8{1});
  SetBytes('cdec', std::vector<u8>{2, 3});
  EXPECT_EQ(GetBytes('ssta'), (std::vector<u8>{0, 0, 0, 9,  'b', 'f', 'r', 'a', 1,  //
                                               0, 0, 0, 10, 'c', 'd', 'e', 'c', 2, 3, 0, 0, 0, 0}));
}

// The flat form is stored by exporters and read on other days, by other instances.
TEST_F(Information, FlatSettingsCarryEverythingToAnotherInstance) {
  const TprlRecord tprl{512, 12 << 16, 120};
  const std::vector<u8> codecSettings{0xAA, 0xBB, 0xCC};
  // The component number means nothing to the instance that reads it, so 0 comes back there while
  // the codec type stays.
  Set('sptl', SptlRecord{'jpeg', 0x11223344, 32, 512});
  Set('tprl', tprl);
  SetBytes('cdec', codecSettings);
  Set('ends', u16{0x0201});
  const std::vector<u8> flat = GetBytes('ssta');
  // 'sptl' takes 8 + 14, 'tprl' 8 + 12, 'cdec' 8 + 3 and 'ends' 8 + 2, which makes 63, and the end
  // mark adds 4.
  ASSERT_EQ(flat.size(), 67u);

  const Instance other = OpenSettings();
  const OwnedHandle handle = NewHandle(flat);
  const Handle given = handle.Get();
  EXPECT_EQ(CallStdCompressionSetInfo(other, 'ssta', &given), 0);
  EXPECT_EQ(Get<SptlRecord>(other, 'sptl'), (SptlRecord{'jpeg', 0, 32, 512}))
      << "no component has this number today";
  EXPECT_EQ(Get<TprlRecord>(other, 'tprl'), tprl);
  EXPECT_EQ(GetBytes(other, 'cdec'), codecSettings);
  EXPECT_EQ(Get<u16>(other, 'ends'), 0x0201);
  HostComponentCloseInstance(other);

  // A null handle empties the chain, and only the end mark is left of the flat form.
  EXPECT_EQ(Set('ssta', Handle()), 0);
  EXPECT_EQ(GetBytes('ssta'), std::vector<u8>(4));
}

TEST_F(Information, LacksOfMemoryChangeNothing) {
  Set('sptl', SptlRecord{'jpeg', 0, 32, 512});
  // A record without bytes is still there, and answering with it still takes a handle, so the
  // failure below reaches it too.
  SetBytes('cdec', {});
  const std::vector<u8> flat = GetBytes('ssta');
  const OwnedHandle types = NewHandle(flat);
  for (const FourCC type : {'cdec', 'ssta'}) {
    // Starts as a valid handle, so that the null found afterwards must have been written by the
    // failing call.
    Handle answer = types.Get();
    StandInFailAllocation(0);
    EXPECT_EQ(CallStdCompressionGetInfo(settings_, type, &answer), kOutOfMemory);
    EXPECT_EQ(answer, nullptr);
  }
  StandInFailAllocation(0);
  EXPECT_EQ(Set('ctyl', types.Get()), kOutOfMemory);
  EXPECT_EQ(Get<Handle>('ctyl'), nullptr);
  EXPECT_EQ(GetBytes('ssta'), flat);
}
