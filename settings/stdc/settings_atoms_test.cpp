/*
 * Takes settings to atom containers and back, comparing the bytes on the way. Write flattens the
 * children of the 'vide' atom that an instance makes into a list; Read builds a container from
 * such a list and hands it to an instance. Tests pass the one's result to the other, or give Read
 * handmade children with unusual byte orders, sizes and values. A list with 'vers' is read as
 * big-endian, while for one without it the reader judges the order by the numbers.
 */
#include "host/atom_containers.h"
#include "settings/record_types.h"
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"
#include "support/byte_order.h"
#include "support/code_text.h"

using settings::DratRecord;
using settings::HardRecord;
using settings::MpesRecord;
using settings::SptlRecord;
using settings::TprlRecord;

namespace {

using Bytes = std::vector<u8>;

class SettingsAtoms : public SettingsTest {
 protected:
  // One atom's type and its bytes just as they are stored, without any swapping.
  struct Child {
    FourCC type;
    Bytes data;
  };

  // The children of the 'vide' atom that the instance writes.
  std::vector<Child> Write() {
    AtomContainer container = nullptr;
    EXPECT_EQ(CallStdCompressionGetSettingsAtoms(settings_, &container), 0);
    const Atom vide = HostAtomChildWithId(container, 0, 'vide', 1);
    std::vector<Child> children;
    Atom atom = 0;
    // Starting from atom 0 gives the first child, and atom 0 coming back ends the walk.
    while (HostAtomNextChild(container, vide, atom, &atom) == kSuccess && atom != 0) {
      Child& child = children.emplace_back();
      i32 id = 0;
      HostAtomGetTypeAndId(container, atom, &child.type, &id);
      // The reader looks children up by type and id 1, so another id would make a setting
      // invisible to it.
      EXPECT_EQ(id, 1);
      u32 size = 0;
      void* data = nullptr;
      HostAtomDataPointer(container, atom, &size, &data);
      // Copied, because the container is released before the list is returned.
      child.data.assign(static_cast<u8*>(data), static_cast<u8*>(data) + size);
    }
    HostAtomContainerRelease(container);
    return children;
  }

  // Adds no 'vers' by itself: the caller's list decides whether the container counts as the older
  // form. The target is a parameter, so that settings can go to a second instance.
  static ComponentResult Read(Instance settings, const std::vector<Child>& children) {
    AtomContainer container = nullptr;
    HostAtomContainerCreate(&container);
    Atom vide = 0;
    HostAtomAddChild(container, 0, 'vide', 1, 0, 0, nullptr, &vide);
    for (const Child& child : children)
      EXPECT_EQ(HostAtomAddChild(container, vide, child.type, 1, 0,
                                 static_cast<u32>(child.data.size()), child.data.data()),
                kSuccess);
    const ComponentResult result = CallStdCompressionSetSettingsAtoms(settings, container);
    HostAtomContainerRelease(container);
    return result;
  }

  // Four bytes for each value, highest first: 256 becomes 0, 0, 1, 0, and a four-character code
  // becomes its letters in reading order.
  static Bytes Big(std::initializer_list<u32> values) {
    Bytes bytes;
    for (const u32 value : values) {
      bytes.resize(bytes.size() + 4);
      StoreBig(&bytes[bytes.size() - 4], value);
    }
    return bytes;
  }

  // Gives every setting that can be written a value, mostly ones whose bytes differ, so that a
  // missing swap shows.
  void SetEverything() {
    Set('sptl', SptlRecord{'test', ScriptedCompressor::component, 32, 512});
    Set('cmfr', FourCC{'mine'});
    Set('tprl', TprlRecord{256, 12 << 16, 120});
    Set('drat', DratRecord{92160, 83, 256, 257});
    Set('mpso', u8{1});
    Set('mfra', 2);
    Set('psfr', 3);
    Set('bfra', u8{4});
    Set('mpes', MpesRecord{5, 6});
    Set('hard', HardRecord{1, {{1000, 2}, {7, 8}}});
    Set('ends', u16{0x0A09});
    Set('misk', 11);
    Set('cflg', u16{12});
    SetBytes('cdec', Bytes{13, 14, 15});
    // A colour table in native order: 8 bytes of header and two entries of 8. The 1 at byte 6 is
    // the index of the last entry, not their count.
    Bytes table(24);
    StoreLittle<u16>(&table[6], 1);
    StoreLittle<u16>(&table[8], 0x1234);
    SetBytes('clut', table);
  }
};

}  // namespace

TEST_F(SettingsAtoms, HoldEverySettingBigEndian) {
  ScriptedCompressor::Register();
  SetEverything();
  // The order counts too, with 'vers' last. In 'sptl' the codec is written as 0, though one was
  // set. In 'hard' the count is 1, so only the first limit is converted, 1000 / 2 = 500; the
  // second keeps its 7.
  const std::vector<Child> expected = {
      {'sptl', {'t', 'e', 's', 't', 0, 0, 0, 0, 0, 32, 0, 0, 2, 0}},
      {'cmfr', Big({'mine'})},
      {'tprl', Big({256, 12 << 16, 120})},
      {'drat', Big({92160, 83, 256, 257})},
      {'mpso', {1}},
      {'mfra', Big({2})},
      {'psfr', Big({3})},
      {'bfra', {4}},
      {'mpes', {5, 6}},
      {'hard', Big({1, 500, 0x40000000, 7, 0x41000000})},
      {'ends', {9, 10}},
      {'misk', Big({11})},
      {'cflg', {0, 12}},
      {'clut', {0, 0, 0, 0, 0, 0, 0, 1, 0x12, 0x34, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
      {'cdec', {13, 14, 15}},
      {'vers', {0, 3, 0, 0x1C, 0, 1, 0, 0}},
  };
  const std::vector<Child> written = Write();
  // Must stop the test when the sizes differ, since the loop indexes both lists.
  ASSERT_EQ(written.size(), expected.size());
  for (std::size_t i = 0; i < written.size(); ++i) {
    EXPECT_EQ(written[i].type, expected[i].type) << i;
    EXPECT_EQ(written[i].data, expected[i].data) << i;
  }
}

TEST_F(SettingsAtoms, CarryEverythingToAnotherInstance) {
  ScriptedCompressor::Register();
  SetEverything();
  const Instance other = OpenSettings();
  ASSERT_EQ(Read(other, Write()), 0);
  for (const FourCC type : {'cdec', 'clut'}) EXPECT_EQ(GetBytes(other, type), GetBytes(type));
  EXPECT_EQ(Get<u16>(other, 'cflg'), 12);
  // The atoms carry no codec number, so equal records mean that the reader found the compressor
  // again from type 'test' and manufacturer 'mine'.
  EXPECT_EQ(Get<SptlRecord>(other, 'sptl'), Get<SptlRecord>('sptl'));
  // Written as 500 for a second, then multiplied by the scale of 2 again.
  EXPECT_EQ(Get<HardRecord>(other, 'hard').limits[0].value, 1000);
  // The chains hold the same records, in an order of their own.
  EXPECT_EQ(GetBytes(other, 'ssta').size(), GetBytes('ssta').size());
  HostComponentCloseInstance(other);
}

// 1000 / 0.3 is stored as 3333, and 3333 * 0.3 = 999.9 rounds back to 1000. Cutting off the
// fraction would give 999 and lose more on each trip.
TEST_F(SettingsAtoms, HardLimitsDoNotShrinkFromTripToTrip) {
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  Set('hard', HardRecord{1, {{1000, 0.3f}, {}}});
  for (int trip = 0; trip < 5; ++trip) ASSERT_EQ(Read(settings_, Write()), 0);
  EXPECT_EQ(Get<HardRecord>('hard').limits[0].value, 1000);
}

TEST_F(SettingsAtoms, KeepTheCodecsOptionsWhenOnlyItsTypeIsNamed) {
  // The test gives neither a codec number nor a 'cmfr', only the type.
  Set('sptl', SptlRecord{'jpeg', 0, 32, 512});
  SetBytes('cdec', Bytes{1, 2, 3});
  const Instance other = OpenSettings();
  ASSERT_EQ(Read(other, Write()), 0);
  EXPECT_EQ(GetBytes(other, 'cdec'), (Bytes{1, 2, 3}));
  HostComponentCloseInstance(other);
}

// Any number that makes sense in one order alone gives it away.
TEST_F(SettingsAtoms, OlderOnesAreInEitherOrder) {
  // Each case reaches another number that LookNative judges by. A quality of 512 in the wrong
  // order reads as 0x20000, and 256 as 0x10000, which is just at the limit and so already too
  // large. The second case has no quality and is decided by whether a codec is found for its type.
  const Child cases[] = {
      {'sptl', {0, 0, 0, 0, 0, 0, 0, 0, 0, 32, 0, 0, 2, 0}},
      {'sptl', {'r', 'p', 'z', 'a', 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
      {'tprl', Big({512, 12 << 16, 24})},
      {'drat', Big({92160, 83, 256, 0})},
      {'drat', Big({92160, 83, 0, 256})},
  };
  for (const Child& big : cases) {
    Child native = big;
    settings::SwapFields(*settings::FindRecordType(big.type), native.data);
    // Whichever order goes in, Write must give the big-endian bytes.
    for (const Child& stored : {big, native}) {
      ASSERT_EQ(Read(settings_, {stored}), 0);
      const std::vector<Child> written = Write();
      const auto found = std::ranges::find(written, big.type, &Child::type);
      ASSERT_NE(found, written.end());
      EXPECT_EQ(found->data, big.data) << CodeText(big.type);
    }
  }
  // Depth 32 in native order lies within 1 to 255. In the other order it would read as 8192, which
  // proves nothing: the checks go on and end at native all the same.
  ASSERT_EQ(Read(settings_, {{'sptl', {0, 0, 0, 0, 0, 0, 0, 0, 32, 0, 0, 0, 0, 0}}}), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl').depth, 32) << "alone it speaks for the native order only";
}

TEST_F(SettingsAtoms, MayNameTheCompressorByItsManufacturer) {
  ScriptedCompressor::Register();
  // For 'else' no compressor fits, and the codec stays 0 although the type 'test' is registered: a
  // named manufacturer is not replaced by another. The 'cmfr' itself is kept in both cases.
  for (const FourCC manufacturer : {'mine', 'else'}) {
    EXPECT_EQ(Read(settings_, {{'sptl', {'t', 'e', 's', 't', 0, 0, 0, 0, 0, 32, 0, 0, 2, 0}},
                               {'cmfr', Big({manufacturer})},
                               {'vers', Bytes(8)}}),
              0);
    EXPECT_EQ(Get<FourCC>('cmfr'), manufacturer);
    EXPECT_EQ(Get<SptlRecord>('sptl').codec,
              manufacturer == 'mine' ? ScriptedCompressor::component : 0);
  }
}

TEST_F(SettingsAtoms, AreNotTrusted) {
  // Only the presence of 'vers' matters to the reader, so zeros will do.
  const Child version{'vers', Bytes(8)};
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  Set('tprl', TprlRecord{1, 2, 3});
  // Five bytes are too few for a 'tprl'. Reading fails before the chain is replaced, so the old
  // record stays.
  EXPECT_NE(Read(settings_, {{'tprl', Bytes(5)}, version}), 0);
  EXPECT_EQ(Get<TprlRecord>('tprl'), (TprlRecord{1, 2, 3}));

  // The count of 1000 exceeds the two limits there are. The first product is far beyond an i32 and
  // is clamped; the second is 3 * 2 = 6. The colour table claims 0x7FFF as its last index but has
  // 16 bytes.
  EXPECT_EQ(Read(settings_, {{'hard', Big({1000, 0x7FFFFFFF, 0x7F7FFFFF, 3, 0x40000000})},
                             {'clut', Big({0, 0x7FFF, 0, 0})},
                             version}),
            0);
  const auto hard = Get<HardRecord>('hard');
  EXPECT_EQ(hard.limits[0].value, 0x7FFFFFFF);
  EXPECT_EQ(hard.limits[1].value, 6);
  EXPECT_EQ(Get<Handle>('clut'), nullptr);
  EXPECT_EQ(Write().back().type, u32{'vers'});
}

TEST_F(SettingsAtoms, AFailedContainerIsNotHandedOut) {
  SetEverything();
  // A first, successful run counts the allocations; the loop then lets each of them fail in turn.
  // The pointer must stay null whether the container itself or a later child could not be made.
  const i32 before = StandInAllocationCount();
  Write();
  const i32 allocations = StandInAllocationCount() - before;
  for (i32 failing = 0; failing < allocations; ++failing) {
    AtomContainer container = nullptr;
    StandInFailAllocation(failing);
    EXPECT_EQ(CallStdCompressionGetSettingsAtoms(settings_, &container), kOutOfMemory) << failing;
    EXPECT_EQ(container, nullptr);
  }
}
