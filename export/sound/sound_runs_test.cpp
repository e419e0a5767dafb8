#include "export/sound/sound_runs.h"

#include "host/handle_bytes.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"

namespace exporting {
namespace {

// Sound in portions of one size, which the source finds by their time.
struct TimedPortions {
  Status Fetch(ExportDataRequest& request) {
    const i64 frame = i64{request.requestedTime} * rate / request.timeScale;
    const i64 portion = frame / framesEach;
    if (portion >= portions) return kEndOfData;
    numbers.push_back(portion);
    request.descriptionType = 'soun';
    request.description = description;
    request.sampleCount = static_cast<u32>(framesEach);
    if (portion == pause) return kSuccess;
    request.data = bytes.data();
    request.dataSize = static_cast<u32>(bytes.size());
    return kSuccess;
  }
  DataSource In(i32 scale) {
    return {'soun', scale, nullptr,
            [](void* source, ExportDataRequest* request) {
              return static_cast<TimedPortions*>(source)->Fetch(*request);
            },
            this};
  }

  i32 rate;
  i64 framesEach, portions;
  Handle description;
  i64 pause = -1;
  std::vector<u8> bytes = std::vector<u8>(static_cast<std::size_t>(framesEach) * 2);
  std::vector<i64> numbers = {};
};

using SoundRunsTest = HostTest;

TEST_F(SoundRunsTest, AskForEachPortionOnceWhateverTheTimeScale) {
  for (const i32 rate : {8000, 22050, 44100, 48000}) {
    const OwnedHandle description = NewHandle(TestSoundDescription('sowt', 1, 16, rate));
    for (const i32 scale : {25, 600, 44100, 90000}) {
      SCOPED_TRACE(testing::Message() << rate << " Hz in " << scale);
      TimedPortions source{rate, rate / 12 + 7, 300, description.Get(), 5};
      SoundRuns runs(source.In(scale));
      ASSERT_EQ(runs.BeginRun(), kSuccess);
      i32 portions = 0;
      while (!runs.NextData().empty()) ++portions;
      EXPECT_EQ(runs.Failure(), kSuccess);
      EXPECT_EQ(portions, 299);
      for (i64 number = 0; number < 300; ++number) ASSERT_EQ(source.numbers.at(number), number);
      EXPECT_EQ(runs.Time(), (300 * source.framesEach * scale + rate - 1) / rate);
    }
  }
}

TEST_F(SoundRunsTest, CountFramesByTheirBytes) {
  const OwnedHandle description = NewHandle(TestSoundDescription('ulaw', 2, 16, 8000));
  TimedPortions source{8000, 400, 3, description.Get()};
  const DataSource counted{'soun', 8000, nullptr,
                           [](void* refCon, ExportDataRequest* request) {
                             const Status status =
                                 static_cast<TimedPortions*>(refCon)->Fetch(*request);
                             request->sampleCount = 1;
                             return status;
                           },
                           &source};
  SoundRuns runs(counted);
  ASSERT_EQ(runs.BeginRun(), kSuccess);
  while (!runs.NextData().empty()) continue;
  EXPECT_EQ(source.numbers, (std::vector<i64>{0, 1, 2}));
}

// To a source that would be a request to begin again.
TEST_F(SoundRunsTest, NeverAskForOneTimeTwice) {
  const OwnedHandle description = NewHandle(TestSoundDescription('sowt', 1, 16, 8000));
  struct Source {
    Handle description;
    u8 tenFrames[20] = {};
    std::vector<i32> times = {};
  } source{description.Get()};
  SoundRuns runs({'soun', 25, nullptr,
                  [](void* refCon, ExportDataRequest* request) -> Status {
                    auto& asked = *static_cast<Source*>(refCon);
                    asked.times.push_back(request->requestedTime);
                    if (asked.times.size() == 4) return kEndOfData;
                    request->descriptionType = 'soun';
                    request->description = asked.description;
                    request->data = asked.tenFrames;
                    request->dataSize = sizeof asked.tenFrames;
                    return kSuccess;
                  },
                  &source});
  ASSERT_EQ(runs.BeginRun(), kSuccess);
  while (!runs.NextData().empty()) continue;
  EXPECT_EQ(source.times, (std::vector<i32>{0, 1, 2, 3}));
}

TEST_F(SoundRunsTest, GiveUpASourceThatNeverGetsOn) {
  const OwnedHandle description = NewHandle(TestSoundDescription('sowt', 1, 16, 8000));
  struct Stuck {
    Handle description;
    u32 requests;
  } stuck{description.Get(), 0};
  SoundRuns runs({'soun', 600, nullptr,
                  [](void* refCon, ExportDataRequest* request) {
                    auto& source = *static_cast<Stuck*>(refCon);
                    ++source.requests;
                    request->descriptionType = 'soun';
                    request->description = source.description;
                    return kSuccess;
                  },
                  &stuck});
  EXPECT_EQ(runs.BeginRun(), kBadParameter);
  EXPECT_EQ(stuck.requests, 22u);
}

TEST_F(SoundRunsTest, GiveDescriptionsInTheirLowestVersion) {
  for (const auto& [rate, channels, version] :
       {std::tuple(44100.0, 2u, 0), {96000.0, 2u, 2}, {44100.0, 6u, 2}}) {
    const StreamFormatRecord format{rate,     'lpcm', 12, 2 * channels, 1, 2 * channels,
                                    channels, 16,     0};
    OwnedHandle description;
    ASSERT_EQ(
        HostSoundDescriptionFromFormat(&format, nullptr, 0, nullptr, 0, 'mvv2', description.Out()),
        kSuccess);
    TimedPortions source{static_cast<i32>(rate), 1000, 3, description.Get()};
    SoundRuns runs(source.In(600));
    ASSERT_EQ(runs.BeginRun(), kSuccess);
    EXPECT_EQ(SoundFormatOf(runs.Description()).version, version) << rate << ' ' << channels;
  }
}

}  // namespace
}  // namespace exporting
