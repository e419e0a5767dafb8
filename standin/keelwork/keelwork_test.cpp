/*
 * Exercises the keelwork routines, the main bundle and the property listeners through the calls
 * that clients use. Small helpers make literals, read strings and constants back, and build a tree
 * that the property list tests share. Objects sit in OwnedKW holders, except where a test counts
 * holds by hand or the object is only lent.
 */
#include <string>

#include "host/owned_keelwork.h"
#include "host/runtime_services.h"
#include "standin/host_testing.h"

namespace {

using Keelwork = HostTest;
using String = OwnedKW<KWString>;

// Literals are not released by the tests. Equal texts are expected to give the same object, so
// some checks below compare pointers.
KWString Text(CString text) { return KWStringFromLiteral(text); }

// Latin-1 takes one byte for each unit, so the unit count is also the buffer size. A unit beyond
// it shows as '?'.
std::string TextOf(KWString string) {
  std::string text(KWStringLength(string), ' ');
  const i32 length = static_cast<i32>(text.size());
  KWStringEncodeRangeValue(string, {0, length}, kKWEncodingLatin1, '?', 0,
                           reinterpret_cast<u8*>(text.data()), length, nullptr);
  return text;
}

KWObject Constant(CString name) { return *static_cast<KWObject*>(HostGatedSymbolLookup(name)); }

// Holds an object of every kind that can be stored.
OwnedKW<KWDictionary> Tree(f64 rate) {
  // The second unit does not fit in Latin-1, so a byte for each character would not be enough to
  // keep this string.
  const u16 units[] = {'a', 0x20AC};
  const OwnedKW<KWArray> list = NewKWArray();
  KWArrayAppend(list.get(), Constant("kKWBooleanTrue"));
  KWArrayAppend(list.get(), String(KWStringFromUnichars(nullptr, units, 2)).get());
  // Goes in front of the two values already there. Its first byte is zero, so treating the data as
  // a C string would lose it all.
  KWArrayInsertAt(list.get(), 0, OwnedKW<KWData>(KWDataNew(nullptr, "\0\1\2", 3)).get());
  OwnedKW<KWDictionary> tree = NewKWDictionary();
  KWDictionaryStore(tree.get(), Text("List"), list.get());
  KWDictionaryStore(tree.get(), Text("Rate"),
                    OwnedKW<KWNumber>(KWNumberNew(nullptr, kKWNumberF64, &rate)).get());
  return tree;
}

TEST_F(Keelwork, ObjectsLiveAsLongAsSomeoneHoldsThem) {
  // Released from its holder so that the holds can be followed by hand: 1 here, 2 in the array, 1
  // after the release, 2 after the retain, 1 once the array is gone, and 0 at the last release.
  const KWNumber number = NewKWNumber(7).release();
  OwnedKW<KWArray> array = NewKWArray();
  KWArrayAppend(array.get(), number);
  KWObjectRelease(number);
  EXPECT_EQ(KWObjectTypeID(number), KWNumberTypeID());
  EXPECT_EQ(KWObjectRetain(KWArrayValueAt(array.get(), 0)), number);
  array.reset();
  EXPECT_EQ(KWObjectTypeID(number), KWNumberTypeID());
  KWObjectRelease(number);
  EXPECT_EQ(KWObjectTypeID(number), 0u);

  // Nobody here holds these constants, yet releasing them must leave them usable.
  KWObjectRelease(Text("constant"));
  KWObjectRelease(Constant("kKWBooleanTrue"));
  EXPECT_EQ(TextOf(Text("constant")), "constant");
  EXPECT_TRUE(KWBooleanValue(static_cast<KWBoolean>(Constant("kKWBooleanTrue"))));
  EXPECT_FALSE(KWBooleanValue(static_cast<KWBoolean>(Constant("kKWBooleanFalse"))));
}

TEST_F(Keelwork, NumbersConvertWhereTheyFit) {
  // Above the largest i32, 2147483647, but exact as an f32, so the f64 read below can be compared
  // for equality.
  const f32 large = 3e9f;
  const OwnedKW<KWNumber> number(KWNumberNew(nullptr, kKWNumberF32, &large));
  i32 whole = 5;
  f64 real = 0;
  EXPECT_FALSE(KWNumberRead(number.get(), kKWNumberI32, &whole));
  EXPECT_EQ(whole, 5);
  EXPECT_TRUE(KWNumberRead(number.get(), kKWNumberF64, &real));
  EXPECT_EQ(real, 3e9);
  // The lowest i32 is still in range, which a check that is off by one would refuse.
  EXPECT_TRUE(KWNumberRead(NewKWNumber(INT32_MIN).get(), kKWNumberI32, &whole));
  EXPECT_EQ(whole, INT32_MIN);
}

TEST_F(Keelwork, RangesAreHeldToWhatIsThere) {
  const OwnedKW<KWData> data(KWDataNewMutable(nullptr, 0));
  KWDataAppend(data.get(), "abc", 3);
  // Appends the object's own first two bytes, giving "abcab". Growing may move the storage they
  // are read from, so they must be copied beforehand.
  KWDataAppend(data.get(), KWDataBytes(data.get()), 2);
  char bytes[] = "-----";
  // Start plus length would overflow an i32. From index 2 only "cab" is left, and the last two
  // dashes must stay.
  KWDataCopyBytesOutValue(data.get(), {2, INT32_MAX}, bytes);
  EXPECT_STREQ(bytes, "cab--");

  const KWObject values[] = {Text("a"), Text("b")};
  const OwnedKW<KWArray> array(KWArrayNew(nullptr, values, 2, nullptr));
  KWArrayAppend(array.get(), Text("a fixed array takes nothing"));
  EXPECT_EQ(KWArrayCount(array.get()), 2);
  EXPECT_EQ(KWArrayValueAt(array.get(), -1), nullptr);
  EXPECT_EQ(KWArrayValueAt(array.get(), 2), nullptr);
  // A separate object with the same text, so the array has to compare by value. The range {1, 9}
  // is cut to the one element at index 1.
  const String b(KWStringNewCopy(nullptr, Text("b")));
  EXPECT_TRUE(KWArrayHasValueValue(array.get(), {1, 9}, b.get()));
  EXPECT_FALSE(KWArrayHasValueValue(array.get(), {0, 1}, b.get()));
}

TEST_F(Keelwork, DictionariesFindEqualKeysAndMayCopyThem) {
  const OwnedKW<KWDictionary> first(KWDictionaryNewMutable(
      nullptr, 0, HostGatedSymbolLookup("kKWCopyStringDictionaryKeyCallBacks"), nullptr));
  const String key(KWStringNewMutableCopy(nullptr, 0, Text("Width")));
  KWDictionaryStore(first.get(), key.get(), Text("old"));
  // The key object now reads "Widths". As the dictionary copied it while it read "Width", storing
  // under "Width" replaces "old", and the changed key finds nothing.
  KWStringConcat(key.get(), Text("s"));
  KWDictionaryStore(first.get(), Text("Height"), Text("high"));
  KWDictionaryStore(first.get(), Text("Width"), Text("new"));
  EXPECT_FALSE(KWDictionaryHasKey(first.get(), key.get()));

  const OwnedKW<KWDictionary> second(KWDictionaryNewMutableCopy(nullptr, 0, first.get()));
  KWDictionaryRemove(second.get(), Text("Width"));
  EXPECT_FALSE(KWObjectsEqual(first.get(), second.get()));
  EXPECT_EQ(KWDictionaryValue(first.get(), Text("Width")), Text("new"));
  // The entry was removed and put back, so the two are equal again by content, whatever was done
  // to them in between.
  KWDictionaryStore(second.get(), Text("Width"), Text("new"));
  EXPECT_TRUE(KWObjectsEqual(first.get(), second.get()));
}

TEST_F(Keelwork, StringsAreFormatted) {
  // The precision in %.4s cuts "twos and" to "twos", and 4000000000 is too large for a signed
  // 32-bit value. The %@ takes a string as well as a number.
  const String text(KWStringFromFormat(nullptr, nullptr, Text("%@: %.4s %d%% %lu %02ld %.3f %@"),
                                       Text("Sound"), "twos and", -5, 4000000000ul, 7l, 44.1,
                                       NewKWNumber(12).get()));
  EXPECT_EQ(TextOf(text.get()), "Sound: twos -5% 4000000000 07 44.100 12");
  // A format with %n is refused as a whole, with null for the result.
  EXPECT_EQ(KWStringFromFormat(nullptr, nullptr, Text("%n"), nullptr), nullptr);
}

TEST_F(Keelwork, StringsAreChangedAndCompared) {
  const String text(KWStringNewMutableCopy(nullptr, 0, Text("a-a-a-a")));
  // Units 1 to 4 are "-a-a", so the two inner letters are replaced and the outer ones stay. The
  // replacement contains the text sought and must not be searched again.
  EXPECT_EQ(KWStringReplaceAllValue(text.get(), Text("a"), Text("aa"), {1, 4}, 0), 2);
  EXPECT_EQ(TextOf(text.get()), "a-aa-aa-a");
  // Takes six units from index 2 out of nine, leaving "a-" and the final "a".
  KWStringEraseRangeValue(text.get(), {2, 6});
  EXPECT_EQ(TextOf(text.get()), "a-a");
  EXPECT_TRUE(KWStringStartsWith(text.get(), Text("a-")));
  EXPECT_FALSE(KWStringStartsWith(Text("a-"), text.get()));
  // The order is by character code: 'Z' is 0x5A and comes before 'a' at 0x61, while 0xE9 comes
  // after. Read as a signed byte, 0xE9 would come first.
  EXPECT_LT(KWStringOrder(Text("Z"), text.get(), 0), 0);
  EXPECT_GT(KWStringOrder(Text("\xE9"), text.get(), 0), 0);
  EXPECT_EQ(KWStringOrder(Text("a-a"), text.get(), 0), 0);
}

TEST_F(Keelwork, EncodingsTellWhatDoesNotFit) {
  // The leading 3 is the length. 0xE9 has no place in ASCII, so the first reading fails, while
  // Latin-1 takes it.
  const u8 bytes[] = {3, 'a', 0xE9, 'b'};
  EXPECT_EQ(KWStringFromLengthPrefixed(nullptr, bytes, kKWEncodingAscii), nullptr);
  const String text(KWStringFromLengthPrefixed(nullptr, bytes, kKWEncodingLatin1));
  u16 units[2] = {};
  KWStringUnicharsOutValue(text.get(), {1, 1}, units);
  EXPECT_EQ(units[0], 0xE9);
  EXPECT_EQ(units[1], 0);

  char ascii[] = "---";
  i32 used = 0;
  // A null buffer only counts. With loss byte 0 the encoding stops before 0xE9, so 1 unit is done;
  // with '?' all 3 are, or 2 when the buffer holds no more.
  const auto encode = [&](u8 lossByte, void* buffer, i32 most) {
    return KWStringEncodeRangeValue(text.get(), {0, 3}, kKWEncodingAscii, lossByte, 0,
                                    static_cast<u8*>(buffer), most, &used);
  };
  EXPECT_EQ(encode(0, nullptr, 0), 1);
  EXPECT_EQ(encode('?', nullptr, 0), 3);
  EXPECT_EQ(encode('?', ascii, 2), 2);
  EXPECT_EQ(used, 2);
  EXPECT_STREQ(ascii, "a?-");
}

TEST_F(Keelwork, TreesReadBackEqual) {
  const auto tree = Tree(44100.5);
  FailEachAllocation([&] {
    const OwnedKW<KWData> bytes(KWPlistToData(nullptr, tree.get()));
    const OwnedKW<KWObject> read(KWPlistFromData(nullptr, bytes.get()));
    // When memory runs out the result may be null, but a tree that is returned must be complete.
    EXPECT_TRUE(!read || KWObjectsEqual(read.get(), tree.get()));
    return read ? kSuccess : kOutOfMemory;
  });
  EXPECT_FALSE(KWObjectsEqual(Tree(44100).get(), tree.get()));

  const OwnedKW<KWObject> copy(KWPlistDeepCopy(nullptr, tree.get(), kKWPlistChangeable));
  EXPECT_TRUE(KWObjectsEqual(copy.get(), tree.get()));
  const KWObject list = KWDictionaryValue(static_cast<KWDictionary>(copy.get()), Text("List"));
  // Appending to the inner list shows two things: the nested array is changeable too, and it is
  // not shared with the original, which would otherwise still be equal.
  KWArrayAppend(static_cast<KWArray>(list), Text("more"));
  EXPECT_FALSE(KWObjectsEqual(copy.get(), tree.get()));
}

TEST_F(Keelwork, WhatIsNoTreeIsRefused) {
  const auto tree = Tree(1);
  const OwnedKW<KWData> bytes(KWPlistToData(nullptr, tree.get()));
  // Every proper prefix, the empty one included, must be refused and not read as a smaller tree.
  for (i32 length = 0; length < KWDataLength(bytes.get()); ++length) {
    const OwnedKW<KWData> cut(KWDataNew(nullptr, KWDataBytes(bytes.get()), length));
    EXPECT_EQ(KWPlistFromData(nullptr, cut.get()), nullptr) << length;
  }

  PropertyListeners listeners;
  ASSERT_EQ(HostPropertyListenersNew(0, 0, &listeners), kSuccess);
  // Tries an object that no property list can hold, then the tree inside itself, where a writer
  // that simply descends would never finish.
  for (const KWObject foreign : std::initializer_list<KWObject>{listeners, tree.get()}) {
    KWDictionaryStore(tree.get(), Text("Foreign"), foreign);
    EXPECT_EQ(KWPlistToData(nullptr, tree.get()), nullptr);
  }
  // Breaks the cycle; otherwise the tree would hold itself and outlive its owner.
  KWDictionaryRemove(tree.get(), Text("Foreign"));
  KWObjectRelease(listeners);
}

TEST_F(Keelwork, TheMainBundleIsAnApplicationOrAToolInIt) {
  EXPECT_EQ(KWBundleMain(), nullptr);
  StandInSetMainBundle("org.example.editor", "2.1", 0);
  EXPECT_EQ(TextOf(KWBundleIdentifierOf(KWBundleMain())), "org.example.editor");
  EXPECT_EQ(KWDictionaryValue(KWBundleInfo(KWBundleMain()), Constant("kKWBundleVersionKey")),
            Text("2.1"));

  StandInSetMainBundle("org.example.editor", "2.1", 1);
  EXPECT_EQ(KWBundleIdentifierOf(KWBundleMain()), nullptr);
  // The tool's own URL leads to no info, but the folder one level up is the application's and
  // does.
  const OwnedKW<KWURL> own(KWBundleLocation(KWBundleMain())),
      outer(KWURLDerive(nullptr, own.get()));
  EXPECT_EQ(KWBundleInfoAtURL(own.get()), nullptr);
  const OwnedKW<KWDictionary> info(KWBundleInfoAtURL(outer.get()));
  EXPECT_EQ(KWDictionaryValue(info.get(), Constant("kKWBundleIdentifierKey")),
            Text("org.example.editor"));
}

// A listener that notes who notified it and then removes itself from within the call, so the list
// changes while it is being walked. The refCon is the address of the Ear, which must stay in place
// while registered.
struct Ear {
  static void HearOnce(Instance instance, FourCC propertyClass, FourCC id, void* refCon) {
    Ear& ear = *static_cast<Ear*>(refCon);
    ear.heard.push_back(instance);
    EXPECT_EQ(HostPropertyListenersRemove(ear.list, propertyClass, id, HearOnce, refCon), kSuccess);
  }

  PropertyListeners list;
  std::vector<Instance> heard = {};
};

TEST_F(Keelwork, ListenersHearTheirPropertyAndMayLeaveMeanwhile) {
  PropertyListeners list;
  ASSERT_EQ(HostPropertyListenersNew(0, 0, &list), kSuccess);
  const OwnedKW<PropertyListeners> owner(list);
  Ear ears[] = {{list}, {list}, {list}};
  HostPropertyListenersAdd(list, 'audi', 'rate', Ear::HearOnce, &ears[0]);
  HostPropertyListenersAdd(list, 'audi', 'rate', Ear::HearOnce, &ears[1]);
  HostPropertyListenersAdd(list, 'audi', 'size', Ear::HearOnce, &ears[2]);

  // The first two hear 7 and leave, so nobody is left to hear 8. The third waits for 'size' of
  // 'audi', and the same id under 'visu' must not reach it.
  EXPECT_EQ(HostPropertyListenersNotify(list, 7, 'audi', 'rate', 0, 0), kSuccess);
  HostPropertyListenersNotify(list, 8, 'audi', 'rate', 0, 0);
  HostPropertyListenersNotify(list, 9, 'visu', 'size', 0, 0);
  EXPECT_EQ(ears[0].heard, std::vector<Instance>{7});
  EXPECT_EQ(ears[1].heard, std::vector<Instance>{7});
  EXPECT_TRUE(ears[2].heard.empty());

  // The refCon is part of what identifies a listener: this property and routine are registered,
  // but with the third Ear.
  EXPECT_EQ(HostPropertyListenersRemove(list, 'audi', 'size', Ear::HearOnce, &ears[0]),
            kBadParameter);
  EXPECT_FALSE(HostPropertyListenersIsEmpty(list));
  HostPropertyListenersNotify(list, 9, 'audi', 'size', 0, 0);
  EXPECT_TRUE(HostPropertyListenersIsEmpty(list));
}

}  // namespace
