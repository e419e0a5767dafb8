/*
 * Checks the host's atom containers by calls alone: building and searching a tree, copying one
 * into another, surviving damaged bytes and reading numbers. The fixture gives each test an empty
 * container and short ways to add an atom and to read its text. Atoms can move when the container
 * changes, so the tests look them up again after a change.
 */
#include <cstring>
#include <random>

#include "host/atom_values.h"
#include "standin/host_testing.h"

namespace {

class AtomContainers : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    ASSERT_EQ(HostAtomContainerCreate(container_.Out()), kSuccess);
  }
  void TearDown() override {
    // Given back while the host is still up; the member's own destructor would run only after
    // TearDown.
    container_.Reset(nullptr);
    HostTest::TearDown();
  }

  Atom Add(Atom parent, FourCC type, i32 id, const char* data = nullptr) {
    Atom atom = 0;
    EXPECT_EQ(HostAtomAddChild(container_.Get(), parent, type, id, 0,
                               data ? static_cast<u32>(std::strlen(data)) : 0, data, &atom),
              kSuccess);
    return atom;
  }
  std::string Text(Atom atom) {
    u32 size = 0;
    void* data = nullptr;
    EXPECT_EQ(HostAtomDataPointer(container_.Get(), atom, &size, &data), kSuccess);
    // Copied at once, because the pointer leads into the container and the next change can move
    // what it points to.
    return {static_cast<char*>(data), size};
  }

  OwnedHandle container_;
};

}  // namespace

TEST_F(AtomContainers, KeepsATreeOfAtomsInOrder) {
  const AtomContainer container = container_.Get();
  const Atom video = Add(0, 'vide', 1);
  Add(0, 'soun', 1, "sound");
  const Atom first = Add(video, 'sptl', 1, "one");
  Add(video, 'sptl', 2, "second");
  // The type and id are taken under this parent, and a second atom with both is refused.
  EXPECT_EQ(HostAtomAddChild(container, video, 'sptl', 2, 0, 0, nullptr), -2105);

  i32 id = 0;
  const Atom second = HostAtomNthChildOfType(container, video, 'sptl', 2, &id);
  EXPECT_EQ(id, 2);
  EXPECT_EQ(Text(second), "second");
  EXPECT_EQ(Text(HostAtomChildWithId(container, 0, 'soun', 1)), "sound")
      << "it moved when atoms were added in front of it";
  // There are two of this type, and an index beyond them gives 0 rather than an error.
  EXPECT_EQ(HostAtomNthChildOfType(container, video, 'sptl', 3), 0);

  EXPECT_EQ(HostAtomRemove(container, first), kSuccess);
  EXPECT_EQ(HostAtomChildCount(container, video, 'sptl'), 1);
  // The atom is now the first of its type, though its id is still 2.
  EXPECT_EQ(Text(HostAtomNthChildOfType(container, video, 'sptl', 1)), "second");

  // The text has six bytes and seven are asked for. Nothing is copied, not even the part that is
  // there.
  char buffer[8] = {};
  EXPECT_EQ(HostAtomReadDataInto(container, HostAtomNthChildOfType(container, video, 'sptl', 1), 0,
                                 7, buffer),
            kBadParameter)
      << "shorter than what is read";
  EXPECT_EQ(buffer[0], 0);
}

TEST_F(AtomContainers, CopiedBytesAreAContainerAgain) {
  Add(Add(0, 'vide', 1), 'sptl', 1, "one");
  const OwnedHandle copy(HostHandleDuplicate(container_.Get()));
  EXPECT_EQ(std::memcmp(static_cast<char*>(*copy.Get()) + 16, "sean", 4), 0);
  // The copy goes in below 'all ', so its 'vide' does not clash with the one at the root.
  ASSERT_EQ(HostAtomInsertContainer(container_.Get(), Add(0, 'all ', 1), copy.Get()), kSuccess);
  const Atom all = HostAtomNthChildOfType(container_.Get(), 0, 'all ', 1);
  const Atom video = HostAtomNthChildOfType(container_.Get(), all, 'vide', 1);
  EXPECT_EQ(Text(HostAtomNthChildOfType(container_.Get(), video, 'sptl', 1)), "one");
}

TEST_F(AtomContainers, DamagedBytesNeverLeadOutside) {
  Add(Add(0, 'vide', 1), 'sptl', 1, "one");
  Add(0, 'last', 1);
  // The fixed seed makes each run do the same damage, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    const OwnedHandle damaged(HostHandleDuplicate(container_.Get()));
    u8* bytes = static_cast<u8*>(*damaged.Get());
    const u32 size = HostHandleSize(damaged.Get());
    // Three bytes are changed and then the end is cut off, at any length from nothing to the
    // whole.
    for (int i = 0; i < 3; ++i) bytes[random() % size] = static_cast<u8>(random());
    HostHandleResize(damaged.Get(), random() % (size + 1));
    // Goes down from 'vide' through the first 'sptl' of each level until none is found. Whatever
    // it finds must not claim more data than the container had before the cut.
    for (Atom atom = HostAtomNthChildOfType(damaged.Get(), 0, 'vide', 1); atom != 0;
         atom = HostAtomNthChildOfType(damaged.Get(), atom, 'sptl', 1)) {
      u32 dataSize = 0;
      void* data = nullptr;
      HostAtomDataPointer(damaged.Get(), atom, &dataSize, &data);
      EXPECT_LE(dataSize, size);
    }
    Atom added = 0;
    HostAtomAddChild(damaged.Get(), 0, 'new ', 1, 0, 0, nullptr, &added);
    // Holds either way: an atom that was added is found under its number, and after a refusal both
    // sides are 0.
    EXPECT_EQ(HostAtomChildWithId(damaged.Get(), 0, 'new ', 1), added);

    // The damaged container is put in front of 'last' in a sound one. Taken or refused, it must
    // not keep 'last' from being found.
    const OwnedHandle sound(HostHandleDuplicate(container_.Get()));
    HostAtomInsertContainer(sound.Get(), HostAtomChildWithId(sound.Get(), 0, 'vide', 1),
                            damaged.Get());
    EXPECT_NE(HostAtomChildWithId(sound.Get(), 0, 'last', 1), 0) << "hurt by what was put into it";
  }
}

TEST_F(AtomContainers, NumbersAreReadWholeOrStayAsTheyAre) {
  const AtomContainer container = container_.Get();
  const Atom group = Add(0, 'time', 1);
  EXPECT_EQ(AddNumberAtom(container, group, 'fps ', u32{0x12345678}), kSuccess);
  EXPECT_EQ(AddNumberAtom(container, 0, 'ssrt', u16{9}), kSuccess);

  const Atom rate = AtomAt(container, {'time', 'fps '});
  u16 high = 1, low = 2;
  // Four bytes fill two numbers of two bytes, the high half first.
  EXPECT_EQ(ReadNumberAtom(container, rate, high, low), kSuccess);
  EXPECT_EQ(std::pair(high, low), std::pair(u16{0x1234}, u16{0x5678}));

  u32 number = 7;
  // The atom has two bytes and the number needs four, so nothing is read.
  EXPECT_NE(ReadNumberIfThere(container, {'ssrt'}, number), kSuccess) << "too short";
  EXPECT_EQ(ReadNumberIfThere(container, {'none', 'ssrt'}, number), kSuccess)
      << "a group that is missing does not stand for the root";
  EXPECT_NE(ReadNumberAtom(container, 0, number), kSuccess);
  // Neither the failures nor the missing atom have touched the number.
  EXPECT_EQ(number, 7u);
}
