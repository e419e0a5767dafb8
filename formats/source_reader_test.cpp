#include "formats/source_reader.h"

#include "export/export_testing.h"

namespace formats {
namespace {

TEST(FrameTime, RoundsOnlyOnce) {
  EXPECT_EQ(FrameTime(24 * 3600, 1000, 24 << 16), 3'600'000);
  EXPECT_EQ(FrameTime(1, 600, 12 << 16), 50);
  EXPECT_EQ(FrameTime(30'000, 90'000, 1 << 16), 2'700'000'000);
}

using SourceReaderTest = HostTest;

TEST_F(SourceReaderTest, TellsNewDescriptionsAndRefusesWhatIsNone) {
  const OwnedHandle whole = NewHandle(TestImageDescription('raw ', 2, 2, 24)), cut = NewHandle({});
  ExportDataRequest answer{};
  const auto fetch = [](void* refCon, ExportDataRequest* request) {
    *request = *static_cast<ExportDataRequest*>(refCon);
    return kSuccess;
  };
  SourceReader reader({'vide', 600, nullptr, fetch, &answer});
  const auto give = [&](FourCC kind, Handle description, i32 seed) {
    answer.descriptionType = kind;
    answer.description = description;
    answer.descriptionSeed = seed;
    return reader.Fetch(0);
  };

  for (const auto& [seed, isNew] : {std::pair(0, true), {0, false}, {5, true}, {5, false}}) {
    ASSERT_EQ(give('vide', whole.Get(), seed), kSuccess);
    EXPECT_EQ(reader.DescriptionIsNew(), isNew);
  }
  EXPECT_EQ(give('soun', whole.Get(), 5), kBadParameter);
  EXPECT_EQ(give('vide', cut.Get(), 6), kBadParameter);
  EXPECT_EQ(give('vide', nullptr, 7), kBadParameter);
}

}  // namespace
}  // namespace formats
