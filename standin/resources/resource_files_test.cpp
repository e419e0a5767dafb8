#include "host/components.h"
#include "host/memory.h"
#include "host/resources.h"
#include "standin/host_testing.h"

namespace {

class HostResources : public HostTest {
 protected:
  void SetUp() override {
    HostTest::SetUp();
    codec_ = HostComponentOpenDefault('imco', 'jpeg');
    before_ = HostCurrentResourceFile();
  }
  void TearDown() override {
    EXPECT_EQ(HostCurrentResourceFile(), before_);
    HostComponentCloseInstance(codec_);
    HostTest::TearDown();
  }

  Instance codec_ = 0;
  ResFile before_ = 0;
};

}  // namespace

TEST_F(HostResources, ResourcesVanishWithTheirFileUnlessTheyAreDetached) {
  const ResFile file = HostComponentResourceFileOpen(codec_);
  EXPECT_EQ(HostCurrentResourceFile(), file);
  const Handle attached = HostResourceGetIndexed('cdci', 1),
               kept = HostResourceGetIndexed('cdci', 2);
  ASSERT_TRUE(attached && kept);
  EXPECT_EQ(HostResourceGetIndexed('cdci', 1), attached) << "one handle a resource";
  EXPECT_EQ(HostResourceGet('cdci', 32767), nullptr);
  EXPECT_EQ(HostResourceError(), kResourceMissing);
  HostResourceDetach(kept);
  HostComponentResourceFileClose(file);
  EXPECT_EQ(HostHandleSize(kept), 72u);
  HostHandleRelease(kept);
}

TEST_F(HostResources, AResourceWithoutMemoryIsNotAnswered) {
  const ResFile file = HostComponentResourceFileOpen(codec_);
  for (const i32 failing : {0, 1}) {
    StandInFailAllocation(failing);
    EXPECT_EQ(HostResourceGetIndexed('cdci', 1), nullptr);
    EXPECT_EQ(HostResourceError(), kOutOfMemory);
  }
  const Handle resource = HostResourceGetIndexed('cdci', 1);
  ASSERT_TRUE(resource);
  EXPECT_TRUE(*resource);
  HostComponentResourceFileClose(file);
}

TEST_F(HostResources, ReferencesOfALongRunStayValid) {
  const ResFile first = HostComponentResourceFileOpen(codec_);
  for (int i = 0; i < 0x8010; ++i) {
    const ResFile file = HostComponentResourceFileOpen(codec_);
    ASSERT_GT(file, 0);
    ASSERT_NE(file, first);
    HostComponentResourceFileClose(file);
  }
  HostComponentResourceFileClose(first);
}
