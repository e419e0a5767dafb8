/*
 * Runs the base video output component through MemoryOutput, a small output that keeps its picture
 * in plain memory. MemoryOutput opens the 'base' instance and names itself as its target; its own
 * table answers for modes and pixels, and other calls are delegated to the base. Client registers
 * and opens such an output, names the client and chooses mode 1, after which a test can begin,
 * draw, echo and end. Outputs with the same hardware number compete for one use, which is what
 * most expectations here turn on.
 */
#include "host/atom_containers.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "host/offscreens.h"
#include "host/owned_instance.h"
#include "host/video_output_calls.h"
#include "runtime/dispatch.h"
#include "runtime/instance_record.h"
#include "standin/host_testing.h"
#include "standin/output_orders.h"

namespace {

// An output over plain memory, with one mode of 3 x 2 pixels in rows of 16 bytes.
struct MemoryOutput {
  Instance self;
  Instance base;
  // Two rows of 16 bytes: three pixels of 4 bytes fill 12, and 4 bytes of each row are a gap. The
  // array is static, so all instances share it.
  static inline u8 pixels[32];

  static ComponentResult Open(void*, Instance self) {
    MemoryOutput* const output = NewInstanceRecord<MemoryOutput>(self);
    if (!output) return kOutOfMemory;
    if (const Status status = HostComponentOpenDefaultOut('vout', 'base', &output->base))
      return status;
    // The base has to ask this instance for modes and pixels, which it can only do once it knows
    // it as its target.
    return CallComponentSetTarget(output->base, self);
  }
  static ComponentResult Close(MemoryOutput* output, Instance) {
    // Close can come without a record, when Open could not make one; then there is no base to
    // close.
    if (output) HostComponentCloseInstance(output->base);
    return FreeInstanceRecord(output);
  }
  static ComponentResult GetModes(MemoryOutput*, AtomContainer* modes) {
    HostAtomContainerCreate(modes);
    Atom mode = 0, codec = 0;
    HostAtomAddChild(*modes, 0, 'vmif', 1, 0, 0, nullptr, &mode);
    // Numbers in the atoms are big-endian: width 3, then height 2.
    HostAtomAddChild(*modes, mode, 'dimn', 1, 0, 8, "\0\0\0\3\0\0\0\2");
    HostAtomAddChild(*modes, mode, 'pixl', 1, 0, 4, "BGRA");
    // The ids leave out 3 on purpose, so the codec under id 4 lies behind a gap and is not found.
    // The escape \11 is octal, thus 9.
    for (const auto& [id, value] : {std::pair(1, "\0\0\0\5"), {2, "\0\0\0\11"}, {4, "\0\0\0\1"}}) {
      HostAtomAddChild(*modes, mode, 'deco', id, 0, 0, nullptr, &codec);
      HostAtomAddChild(*modes, codec, 'cmpt', 1, 0, 4, value);
    }
    return kSuccess;
  }
  static ComponentResult GetPixels(MemoryOutput*, void** address, i32* rowBytes, ColourTable*) {
    *address = pixels;
    *rowBytes = 16;
    return kSuccess;
  }
  using Selectors = SelectorTable<On<-1, Open>, On<-2, Close>, On<1, GetModes>, On<13, GetPixels>>;
};

class VideoOutputTest : public HostTest {
 protected:
  // Each call registers a component of its own, yet two of them with the same hardware number
  // still stand for one output. The name starts with its length, as in "\3one".
  static OwnedInstance Client(CString name = "\3one", u32 hardware = 77) {
    const ComponentSpec spec{'vout', 'memo', 'mine', 0, hardware};
    OwnedInstance output(HostComponentOpenInstance(HostComponentRegister(
        &spec, DispatchDelegating<MemoryOutput::Selectors, &MemoryOutput::base>, 1, nullptr,
        nullptr, nullptr)));
    CallVideoOutputSetClientName(output.Get(), reinterpret_cast<PString>(name));
    EXPECT_EQ(CallVideoOutputBegin(output.Get()), kBadParameter) << "no mode is chosen";
    // The output has a single mode, so 2 is one past the end.
    EXPECT_EQ(CallVideoOutputSetDisplayMode(output.Get(), 2), kBadParameter);
    EXPECT_EQ(CallVideoOutputSetDisplayMode(output.Get(), 1), kSuccess);
    return output;
  }
  // Gives the name of the client that holds the output, whichever instance asks, and an empty text
  // when nobody does.
  static std::string Holder(Instance output) {
    u8 name[kTextFieldSize];
    CallVideoOutputGetHolderName(output, name);
    return std::string(TextOf(name));
  }
};

TEST_F(VideoOutputTest, IsOneClientsUntilThatEndsOrCloses) {
  OwnedInstance first = Client(), second = Client("\3two");
  ASSERT_EQ(CallVideoOutputBegin(first.Get()), kSuccess);
  EXPECT_EQ(CallVideoOutputBegin(second.Get()), kOutputInUse);
  // A mode cannot be changed during use, not even by the client that holds the output.
  EXPECT_EQ(CallVideoOutputSetDisplayMode(first.Get(), 1), kOutputInUse);
  EXPECT_EQ(Holder(second.Get()), "one");
  CallVideoOutputEnd(first.Get());
  ASSERT_EQ(CallVideoOutputBegin(second.Get()), kSuccess);
  EXPECT_EQ(Holder(first.Get()), "two");
  // Closes the instance without an End before it; closing has to give the output back too.
  second.Reset();
  EXPECT_EQ(Holder(first.Get()), "");
}

TEST_F(VideoOutputTest, EndsTheUseThatItBeganAlsoForAnotherTarget) {
  const OwnedInstance first = Client(), second = Client("\3two"), other = Client("\5other", 78);
  PortRecord port;
  CallVideoOutputSetEchoPort(first.Get(), &port);
  ASSERT_EQ(CallVideoOutputBegin(first.Get()), kSuccess);
  ASSERT_EQ(CallVideoOutputBegin(other.Get()), kSuccess);
  // From here on the target of first is an output with hardware 78, while its use was begun for
  // 77. End has to release 77.
  ASSERT_EQ(CallComponentSetTarget(first.Get(), other.Get()), kSuccess);
  EXPECT_EQ(CallVideoOutputSetEchoPort(first.Get(), &port), kSuccess);
  EXPECT_EQ(CallVideoOutputEnd(first.Get()), kSuccess);
  EXPECT_EQ(StandInEchoPortOf(first.Get()), nullptr);
  // Succeeds only if 77 was released; the next line shows that the entry for 78 was left alone.
  EXPECT_EQ(CallVideoOutputBegin(second.Get()), kSuccess);
  EXPECT_EQ(Holder(other.Get()), "other");
}

TEST_F(VideoOutputTest, WhatIsDrawnStandsInItsMemory) {
  const OwnedInstance owner = Client();
  const Instance output = owner.Get();
  Offscreen world = nullptr;
  EXPECT_EQ(CallVideoOutputGetOffscreen(output, &world), kOutputNotBegun);
  FailEachAllocation([&] {
    // The body may run more than once, so it first ends what the run before began. A Begin that
    // failed must not leave a holder behind.
    CallVideoOutputEnd(output);
    EXPECT_EQ(Holder(output), "");
    const ComponentResult begun = CallVideoOutputBegin(output);
    return static_cast<Status>(begun ? begun : CallVideoOutputGetOffscreen(output, &world));
  });
  // The mode has no 'resl' atom, so the default of 72 per inch stays, as a 16.16 number.
  EXPECT_EQ(Fixed{(*HostOffscreenPixmap(world))->verticalResolution}, 72 << 16);
  PortRecord echo;
  for (const Port port : {&echo, Port{}}) {
    CallVideoOutputSetEchoPort(output, port);
    EXPECT_EQ(StandInOffscreenOf(output), world) << "the host shows it, whatever echoes it";
  }

  // Top 1, left 2, bottom 2, right 3: the third pixel of the second row, at byte 1 * 16 + 2 * 4 =
  // 24. Erasing makes it white, and its left neighbour at byte 20 stays 0.
  const Rect lastPixel{1, 2, 2, 3};
  HostOffscreenSetCurrent(world, nullptr);
  HostRectErase(&lastPixel);
  EXPECT_EQ(MemoryOutput::pixels[16 + 8], 0xFF);
  EXPECT_EQ(MemoryOutput::pixels[16 + 4], 0);
}

TEST_F(VideoOutputTest, KeepsItsModeInAtomsAndListsItsCodecs) {
  // The order counts: Client registers the component that the second instance is opened from. That
  // instance has chosen no mode and gets it from the atoms alone.
  const OwnedInstance first = Client(), second(HostComponentOpenDefault('vout', 'memo'));
  OwnedHandle atoms, codecs;
  CallVideoOutputGetModeAtoms(first.Get(), atoms.Out());
  ASSERT_EQ(CallVideoOutputSetModeAtoms(second.Get(), atoms.Get()), kSuccess);
  ASSERT_EQ(
      CallVideoOutputListCodecs(second.Get(), nullptr, nullptr, codecs.Out(), nullptr, nullptr),
      kSuccess);
  // The big-endian 5 and 9 come out as little-endian 32-bit numbers, and the list ends at the
  // missing id 3.
  EXPECT_TRUE(
      std::ranges::equal(HandleBytes(codecs.Get()), std::vector<u8>{5, 0, 0, 0, 9, 0, 0, 0}));
}

TEST_F(VideoOutputTest, EchoesWhileItIsBegunAndStaysFreeWhenThatFails) {
  const OwnedInstance owner = Client();
  const Instance output = owner.Get();
  PortRecord ports[2];
  // Before Begin the port is only remembered. Begin attaches it, and when that is refused, it
  // returns the error and gives up the output.
  CallVideoOutputSetEchoPort(output, &ports[0]);
  EXPECT_EQ(StandInEchoPortOf(output), nullptr);
  StandInRefuseNextAttachment(-1234);
  EXPECT_EQ(CallVideoOutputBegin(output), -1234);
  EXPECT_EQ(Holder(output), "");

  ASSERT_EQ(CallVideoOutputBegin(output), kSuccess);
  // A default does not replace a port that the client chose; it counts once that choice is
  // forgotten.
  CallVideoOutputSetDefaultEchoPort(output, &ports[1], 0);
  EXPECT_EQ(StandInEchoPortOf(output), &ports[0]);
  CallVideoOutputForgetEchoChoice(output);
  CallVideoOutputSetDefaultEchoPort(output, &ports[1], 0);
  EXPECT_EQ(StandInEchoPortOf(output), &ports[1]);

  // After a refused change of port, End must still leave nothing attached.
  StandInRefuseNextAttachment(-1234);
  EXPECT_EQ(CallVideoOutputSetEchoPort(output, &ports[0]), -1234);
  CallVideoOutputEnd(output);
  EXPECT_EQ(StandInEchoPortOf(output), nullptr);
}

}  // namespace
