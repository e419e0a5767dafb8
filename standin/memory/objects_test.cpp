/*
 * Runs the same checks over six kinds of objects that clients hold by address. Kinds() describes
 * how to make, use and dispose each one, with the types hidden behind void*, so that a test can
 * hand an object to the routines of another kind. The checks cover memory that runs out, addresses
 * of disposed objects and objects of the wrong kind. The last test separates two uses of one type.
 * The fixture's offscreen, description and frame must be ready before an entry is used.
 */
#include <functional>
#include <vector>

#include "host/images.h"
#include "host/movies.h"
#include "host/offscreens.h"
#include "host/owned_handle.h"
#include "host/sessions.h"
#include "host/sound.h"
#include "standin/host_testing.h"

namespace {

// For an address that is not a live object of this kind, use must answer kBadParameter and dispose
// must do nothing.
struct Kind {
  const char* name;
  std::function<Status(void**)> make;
  std::function<Status(void*)> use;
  std::function<void(void*)> dispose;
};

// Object cannot be deduced and is named by the caller. The functions make and use are copied, but
// dispose is held by reference, so it has to outlive the Kind, as a host routine does.
template <class Object, class Make, class Use, class Dispose>
Kind KindOf(const char* name, Make make, Use use, const Dispose& dispose) {
  return {name,
          [=](void** address) {
            // Starts as null and is handed on after a failure too, so a failed make gives null
            // unless the routine wrote something else.
            Object object = nullptr;
            const Status status = make(&object);
            *address = object;
            return status;
          },
          [=](void* address) { return use(static_cast<Object>(address)); },
          [&dispose](void* address) { dispose(static_cast<Object>(address)); }};
}

class HostObjects : public HostTest {
 protected:
  // The order matters: compressing reads the offscreen and fills the description and the frame,
  // which the transcoder needs later.
  void SetUp() override {
    HostTest::SetUp();
    ASSERT_EQ(HostOffscreenNewForFormat(&world_, 32, &kBounds, nullptr, nullptr, 0), kSuccess);
    description_.Reset(HostHandleNewA(0));
    flat_.Reset(HostHandleNewA(0));
    CompressFrame('mjpa');
  }
  // Released by hand, because the members' destructors run only after HostTest::TearDown.
  void TearDown() override {
    description_.Reset(nullptr);
    flat_.Reset(nullptr);
    HostOffscreenRelease(world_);
    HostTest::TearDown();
  }

  void CompressFrame(FourCC codecType) {
    ASSERT_EQ(HostImageCompress(HostOffscreenPixmap(world_), nullptr, 0, 512, codecType, 0, nullptr,
                                0, 0, nullptr, nullptr, description_.Get(), frame_.data()),
              kSuccess);
  }

  // The functions refer to the fixture's members, so the list must not outlive the test.
  std::vector<Kind> Kinds() {
    return {
        KindOf<UserData>(
            "user data", [&](auto made) { return HostUserDataFromHandle(flat_.Get(), made); },
            [&](auto userData) { return HostUserDataToHandle(userData, flat_.Get()); },
            HostUserDataDispose),
        KindOf<CompressionOptions>(
            "options", [](auto made) { return HostCompressionOptionsNew(nullptr, made); },
            [](auto options) { return HostCompressionOptionsAllowTemporal(options, 1); },
            HostCompressionOptionsRelease),
        KindOf<MultiPassStorage>(
            "pass storage",
            [](auto made) {
              const TmpdRecord folder{};
              return HostMultiPassStorageNew(0, &folder, 0, 0, made);
            },
            [](auto storage) { return StandInPassFolder(storage) ? kSuccess : kBadParameter; },
            HostMultiPassStorageRelease),
        KindOf<SoundConverter>(
            "sound converter",
            [](auto made) {
              // Source and target are the same 16-bit mono sound, which is enough for a converter
              // to exist.
              SoundBufferRecord sound{};
              sound.format = 'sowt';
              sound.channels = 1;
              sound.sampleSize = 16;
              return HostSoundConversionOpen(&sound, &sound, made);
            },
            [](auto converter) { return HostSoundConversionBegin(converter); },
            HostSoundConversionClose),
        KindOf<Transcoder>(
            "transcoder",
            [&](auto made) {
              // Receives the new description and is released on return, while the transcoder lives
              // on.
              OwnedHandle target;
              return HostImageTranscodeBegin(made, description_.Get(), 'mjpb', target.Out(),
                                             frame_.data(), kFrameRoom);
            },
            [](auto transcoder) { return HostImageTranscodeFrameRelease(transcoder, nullptr); },
            HostImageTranscodeEnd),
        KindOf<ImageSequence>(
            "sequence",
            [&](auto made) {
              const OwnedHandle description(HostHandleNewA(0));
              // This handle is an allocation too and can be the one that fails. The sequence is
              // then still null.
              if (!description) return kOutOfMemory;
              return HostSequenceCompressBegin(made, HostOffscreenPixmap(world_), nullptr, nullptr,
                                               nullptr, 0, 'rpza', 0, 512, 0, 0, nullptr, 0,
                                               description.Get());
            },
            [](auto sequence) { return HostSequenceSetProgress(sequence, nullptr); },
            HostSequenceEnd),
    };
  }

  // The number of blocks and handles not yet released, apart from those kept for good; the text is
  // not needed.
  static i32 MemoryInUse() {
    const char* list;
    return StandInListMemory(&list);
  }

  static constexpr Rect kBounds{0, 0, 16, 16};
  static constexpr u32 kFrameRoom = 20000;
  Offscreen world_ = nullptr;
  OwnedHandle description_, flat_;
  std::vector<u8> frame_ = std::vector<u8>(kFrameRoom);
};

}  // namespace

TEST_F(HostObjects, AreListedAndFailWithTheMemory) {
  for (const Kind& kind : Kinds()) {
    SCOPED_TRACE(kind.name);
    const i32 before = MemoryInUse();
    // Each run must either succeed and leave an object that is listed, or fail with null and leave
    // nothing behind. Dispose is called in both cases, so it has to accept null.
    FailEachAllocation([&] {
      void* object;
      const Status status = kind.make(&object);
      EXPECT_EQ(object != nullptr, status == kSuccess);
      EXPECT_EQ(MemoryInUse() > before, status == kSuccess);
      kind.dispose(object);
      return status;
    });
  }
}

TEST_F(HostObjects, ThatAreGoneAreRefusedAndNotTakenForTheNext) {
  for (const Kind& kind : Kinds()) {
    SCOPED_TRACE(kind.name);
    void *gone, *next;
    ASSERT_EQ(kind.make(&gone), kSuccess);
    // Disposed before the next one is made, when the heap could most easily give out the same
    // address again. The retired block prevents that.
    kind.dispose(gone);
    ASSERT_EQ(kind.make(&next), kSuccess);
    EXPECT_EQ(kind.use(nullptr), kBadParameter);
    EXPECT_EQ(kind.use(gone), kBadParameter);
    // A second dispose must not hit the newer object, which the use after it confirms.
    kind.dispose(gone);
    EXPECT_EQ(kind.use(next), kSuccess);
    kind.dispose(next);
  }
}

TEST_F(HostObjects, OfAnotherKindAreRefusedAndLeftAlone) {
  // Kept in a variable because the loops below tell a kind from itself by its address in this
  // list.
  const std::vector<Kind> kinds = Kinds();
  for (const Kind& kind : kinds) {
    void* object;
    ASSERT_EQ(kind.make(&object), kSuccess);
    // Six kinds give 5 foreign ones for each object, 30 pairs in all. The final use shows that no
    // foreign dispose destroyed it.
    for (const Kind& other : kinds) {
      if (&other == &kind) continue;
      EXPECT_EQ(other.use(object), kBadParameter) << kind.name << " as " << other.name;
      other.dispose(object);
    }
    EXPECT_EQ(kind.use(object), kSuccess) << kind.name;
    kind.dispose(object);
  }
}

TEST_F(HostObjects, ASequenceThatDecompressesIsNoneThatCompresses) {
  // Replaces the description and frame from SetUp, so that the sequence has this codec's data to
  // decompress.
  CompressFrame('rpza');
  FailEachAllocation([&] {
    ImageSequence sequence;
    const Status status = HostSequenceDecompressBegin(
        &sequence, description_.Get(), world_, nullptr, nullptr, nullptr, 0, nullptr, 0, 0, 0);
    // Both directions share the type ImageSequence, so the address alone is not enough: a live
    // decompressing sequence must be refused here, just as none at all is after a failed begin.
    EXPECT_EQ(HostSequenceSetProgress(sequence, nullptr), kBadParameter);
    HostSequenceEnd(sequence);
    return status;
  });
}
