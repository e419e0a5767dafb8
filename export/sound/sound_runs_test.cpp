/*
 * Feeds SoundRuns from made-up sources and checks when it asks them, what it hands on and how it
 * ends. One kind of source finds its portion by the requested time, one hands out a list in order
 * whatever the time, and one lays clips on a time line with gaps. These three note their requests,
 * so a portion passed over or asked for twice shows in the record. To read everything, a test
 * takes data until it is empty, ends the run and begins the next until BeginRun no longer
 * succeeds.
 */
#include "export/sound/sound_runs.h"

#include <cmath>
#include <numeric>

#include "host/handle_bytes.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/code_text.h"

namespace exporting {
namespace {

// Sound in portions of one size, which the source finds by their time.
struct TimedPortions {
  // Turns the time into a frame and the frame into a portion, both rounded down, so a request
  // slightly before the end of a portion finds the same one again. At 8000 Hz in 25ths, with 673
  // frames each, time 2 is frame 640 in portion 0, and time 3 is frame 960 in portion 1.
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
  // Two bytes for a frame. The size comes from framesEach, which therefore has to be declared
  // before it.
  std::vector<u8> bytes = std::vector<u8>(static_cast<std::size_t>(framesEach) * 2);
  std::vector<i64> numbers = {};
};

using SoundRunsTest = HostTest;

TEST_F(SoundRunsTest, AskForEachPortionOnceWhateverTheTimeScale) {
  for (const i32 rate : {8000, 22050, 44100, 48000}) {
    const OwnedHandle description = NewHandle(TestSoundDescription('sowt', 1, 16, rate));
    for (const i32 scale : {25, 600, 44100, 90000}) {
      SCOPED_TRACE(testing::Message() << rate << " Hz in " << scale);
      // A portion lasts over a twelfth of a second, longer than a unit of any scale here, so its
      // end rounded up still lies inside the next. Portion 5 is the pause.
      TimedPortions source{rate, rate / 12 + 7, 300, description.Get(), 5};
      SoundRuns runs(source.In(scale));
      ASSERT_EQ(runs.BeginRun(), kSuccess);
      i32 portions = 0;
      while (!runs.NextData().empty()) ++portions;
      EXPECT_EQ(runs.Failure(), kSuccess);
      EXPECT_EQ(portions, 300) << "the pause too";
      for (i64 number = 0; number < 300; ++number) ASSERT_EQ(source.numbers.at(number), number);
      // The end is rounded up once: at 8000 Hz in 25ths, 300 portions of 673 frames are 630.94
      // units, so 631. Rounding each portion for itself would give 900.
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
                             // With a count of 1 the next request would come at time 1, still in
                             // portion 0. The 800 bytes of two channels tell 400 frames, which
                             // lead to time 400 and portion 1.
                             request->sampleCount = 1;
                             return status;
                           },
                           &source};
  SoundRuns runs(counted);
  ASSERT_EQ(runs.BeginRun(), kSuccess);
  while (!runs.NextData().empty()) continue;
  EXPECT_EQ(source.numbers, (std::vector<i64>{0, 1, 2}));
}

// Hands out its portions in their order, and notes when it was asked for them.
struct ListedPortions {
  struct Portion {
    Handle description;
    std::size_t bytes;  // 0 for a pause
    u32 count = 1;
  };

  DataSource In(i32 scale) {
    return {'soun', scale, nullptr,
            [](void* source, ExportDataRequest* request) {
              return static_cast<ListedPortions*>(source)->Fetch(*request);
            },
            this};
  }
  Status Fetch(ExportDataRequest& request) {
    // Noted before the end is checked, so the list also holds the request that found nothing more.
    times.push_back(request.requestedTime);
    if (times.size() > portions.size()) return kEndOfData;
    const Portion& portion = portions[times.size() - 1];
    request.descriptionType = 'soun';
    request.description = portion.description;
    // The whole part of the rate is the seed, so another rate begins a new run.
    request.descriptionSeed = SoundFormatOf(portion.description).sampleRate >> 16;
    request.sampleCount = portion.count;
    if (portion.bytes == 0) return kSuccess;
    data.resize(portion.bytes);
    request.data = data.data();
    request.dataSize = static_cast<u32>(portion.bytes);
    return kSuccess;
  }

  std::vector<Portion> portions;
  std::vector<i32> times = {};
  std::vector<u8> data = {};
};

TEST_F(SoundRunsTest, AskForEachPortionWhereTheOneBeforeEnds) {
  const OwnedHandle slow = NewHandle(TestSoundDescription('sowt', 1, 16, 8000)),
                    fast = NewHandle(TestSoundDescription('sowt', 1, 16, 44100)),
                    old = NewHandle(TestSoundDescription('sowt', 1, 16, 22254)),
                    dv = NewHandle(TestSoundDescription('vdva', 2, 16, 48000));
  // As 16.16, with its fraction. At 22254 Hz flat, 44509 frames would end at 1200.03 units; with
  // the fraction they end at 1199.998, which rounds up to 1200.
  SoundFormatOf(old.Get()).sampleRate = 0x56EE8BA3;  // 22254.5454
  const Handle a = slow.Get(), b = fast.Get(), frames = dv.Get();
  // Each list of times has one entry more than there are portions. Ten frames at 8000 Hz are 0.03
  // of a 25th, yet the request moves on by a whole unit. 1838 frames at 44100 Hz are 1.0003 of a
  // 24th, and that half frame too much must not turn the second request into 2.
  const struct {
    const char* what;
    i32 scale;
    std::vector<ListedPortions::Portion> portions;
    std::vector<i32> times;
  } cases[] = {{"less than a unit, which a source would take for a request to begin again",
                25,
                {{a, 20}, {a, 20}, {a, 20}},
                {0, 1, 2, 3}},
               {"a portion for each picture",
                24,
                {{b, 2 * 1838}, {b, 2 * 1837}, {b, 2 * 1838}, {b, 2 * 1837}},
                {0, 1, 2, 3, 4}},
               {"a rate with a fraction", 600, {{old.Get(), 2 * 44509}}, {0, 1200}},
               {"DV frames, whose bytes do not tell",
                48000,
                {{frames, 120000, 1600}, {frames, 120000, 1602}, {frames, 120000, 1602}},
                {0, 1600, 3202, 4804}}};
  for (const auto& c : cases) {
    ListedPortions source{c.portions};
    SoundRuns runs(source.In(c.scale));
    // The BeginRun that finds no further run must not ask the source again, or the times would
    // have an entry too many.
    for (; runs.BeginRun() == kSuccess; runs.EndRun())
      while (!runs.NextData().empty()) continue;
    EXPECT_EQ(source.times, c.times) << c.what;
  }
}

// Clips of one rate each, whose portions the source finds by their time; in a gap, the next one.
struct Clips {
  struct Portion {
    f64 begin, end;
    Handle description;
    std::size_t frames;
  };

  void Add(Handle description, std::size_t frames) {
    const f64 begin = end;
    // In units of the scale; 65536 is there because the sample rate is 16.16. 4410 frames at 44100
    // Hz in 25ths are 2.5 units.
    end += f64(frames) * scale * 65536 / SoundFormatOf(description).sampleRate;
    portions.push_back({begin, end, description, frames});
  }
  Status Fetch(ExportDataRequest& request) {
    // The first portion that ends after the time, which in a gap is the one behind it. The search
    // needs the ends in rising order, as Add makes them. The 1e-6 lets a time count as past an end
    // that differs from it by no more than the rounding of f64.
    const auto next =
        std::ranges::upper_bound(portions, request.requestedTime + 1e-6, {}, &Portion::end);
    if (next == portions.end()) return kEndOfData;
    const Portion& portion = *next;
    found.push_back(static_cast<i32>(next - portions.begin()));
    if (tellsBegins) request.actualTime = static_cast<i32>(portion.begin);
    request.descriptionType = 'soun';
    request.descriptionSeed = SoundFormatOf(portion.description).sampleRate >> 16;
    request.description = portion.description;
    bytes.resize(2 * portion.frames);
    request.data = bytes.data();
    request.dataSize = static_cast<u32>(bytes.size());
    return kSuccess;
  }
  // The numbers of the portions, as they are asked for.
  std::vector<i32> Read() {
    SoundRuns runs({'soun', scale, nullptr,
                    [](void* clips, ExportDataRequest* request) {
                      return static_cast<Clips*>(clips)->Fetch(*request);
                    },
                    this});
    for (; runs.BeginRun() == kSuccess; runs.EndRun())
      while (!runs.NextData().empty()) continue;
    return found;
  }

  i32 scale;
  bool tellsBegins = true;
  f64 end = 0;
  std::vector<Portion> portions = {};
  std::vector<u8> bytes = {};
  std::vector<i32> found = {};
};

TEST_F(SoundRunsTest, AskForEachClipOnceWhereverItBegins) {
  const OwnedHandle fast = NewHandle(TestSoundDescription('sowt', 1, 16, 44100)),
                    slow = NewHandle(TestSoundDescription('sowt', 1, 16, 32000));
  const struct {
    i32 scale;
    std::size_t frames;
    bool atWholeUnits;
  } cases[] = {{25, 4410, false}, {600, 4407, false}, {600, 50'000, true}, {44100, 4407, true}};
  for (const auto& [scale, frames, atWholeUnits] : cases) {
    Clips clips{scale};
    for (int i = 0; i < 100; ++i) {
      clips.Add(i % 2 ? slow.Get() : fast.Get(), frames);
      // Leaves a gap of less than a unit: 50,000 frames at 44100 Hz in 600ths end at 680.27, and
      // the next clip begins at 681.
      if (atWholeUnits) clips.end = std::ceil(clips.end);
    }
    std::vector<i32> all(100);
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(clips.Read(), all) << frames << " frames in " << scale;
  }
}

TEST_F(SoundRunsTest, AskForEachPortionOfAClipOnceWhateverIsBeforeIt) {
  const OwnedHandle fast = NewHandle(TestSoundDescription('sowt', 1, 16, 44100)),
                    slow = NewHandle(TestSoundDescription('sowt', 1, 16, 32000));
  // In the first case the fifth portion ends at 69.66 units, so 70 is asked for, when the sixth,
  // number 5, is over at 69.93. In the second, 14 is asked for and the clip begins at 15. Counted
  // from 14, its first portion would seem to end at 33.2 instead of 34.2, and a request for 34
  // would find it again.
  const struct {
    const char* what;
    std::vector<std::size_t> before;
    f64 begin;  // 0 where the clip before ends
    bool tellsBegins;
    i32 passedOver;
  } cases[] = {
      {"a rest between two units", {1024, 1024, 1024, 1024, 1024, 20}, 0, true, 5},
      {"a gap", {1024}, 15, true, -1},
      {"three units, where 0 does not tell that the clip began there", {150}, 3, false, -1}};
  for (const auto& c : cases) {
    Clips clips{600, c.tellsBegins};
    for (const std::size_t frames : c.before) clips.Add(fast.Get(), frames);
    clips.end = std::max(clips.end, c.begin);
    for (int i = 0; i < 20; ++i) clips.Add(slow.Get(), 1024);
    std::vector<i32> others(clips.portions.size());
    std::iota(others.begin(), others.end(), 0);
    std::erase(others, c.passedOver);
    EXPECT_EQ(clips.Read(), others) << c.what;
  }

  Clips cutAtAPicture{90'000};
  cutAtAPicture.Add(slow.Get(), 4270);  // down to whole frames
  // The 4270 frames end at 12009.4 units, the picture at 12012. The request for 12010 falls into
  // the gap, and the next clip has to be counted from its own beginning.
  cutAtAPicture.end = 4 * 3003;
  for (int i = 0; i < 20; ++i) cutAtAPicture.Add(fast.Get(), 1024);
  std::vector<i32> all(21);
  std::iota(all.begin(), all.end(), 0);
  EXPECT_EQ(cutAtAPicture.Read(), all);
}

TEST_F(SoundRunsTest, HandOnAPauseAsSilence) {
  constexpr u32 kFrames = 100'000;
  const struct {
    FourCC format;
    i16 bits;
    std::optional<u8> silence;
  } cases[] = {{'raw ', 8, 0x80},  {'twos', 8, 0},     {'sowt', 16, 0}, {'fl32', 32, 0},
               {'ulaw', 16, 0xFF}, {'alaw', 16, 0xD5}, {'ima4', 16, {}}};
  for (const auto& [format, bits, silence] : cases) {
    SCOPED_TRACE(CodeText(format));
    const OwnedHandle description = NewHandle(TestSoundDescription(format, 2, bits, 8000));
    PacketFormatInfo packet{sizeof packet, 0, 0, 0, 0, 0, 0, 0};
    HostSoundCompressionInfo(-1, format, 2, bits, &packet);
    const u32 packetBytes = packet.bytesPerFrame;
    ListedPortions source{{{description.Get(), packetBytes},
                           {description.Get(), 0, kFrames},
                           {description.Get(), packetBytes}}};
    SoundRuns runs(source.In(8000));
    ASSERT_EQ(runs.BeginRun(), kSuccess);
    EXPECT_EQ(runs.NextData().size(), packetBytes);
    u32 bytes = 0;
    // Silence may come in several pieces, which must add up to the pause exactly. 'ima4' has no
    // byte for silence here: nothing is handed on for its pause, and the loop is passed over.
    while (bytes < kFrames * packetBytes && silence) {
      const ExportDataRequest* const sample = runs.NextSample();
      ASSERT_TRUE(sample);
      EXPECT_EQ(sample->dataSize, sample->sampleCount * sample->sampleDuration * packetBytes);
      EXPECT_EQ(std::ranges::count(DataOf(*sample), *silence), sample->dataSize);
      bytes += sample->dataSize;
    }
    EXPECT_EQ(bytes, silence ? kFrames * packetBytes : 0);
    EXPECT_EQ(runs.NextData().size(), packetBytes);
    EXPECT_TRUE(runs.NextData().empty());
    // Handed on or not, the pause takes its time; rate and scale are equal, so a frame is a unit.
    EXPECT_EQ(source.times[2], source.times[1] + static_cast<i32>(kFrames));
  }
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
                    // Success with neither data nor a count gives no frame, so the time would
                    // stand still.
                    return kSuccess;
                  },
                  &stuck});
  EXPECT_EQ(runs.BeginRun(), kBadParameter);
  EXPECT_EQ(stuck.requests, 22u);
}

TEST_F(SoundRunsTest, GiveDescriptionsInTheirLowestVersion) {
  // A rate of 16.16 ends below 65536, so 96000 Hz needs version 2, as six channels do here. The
  // first format goes down to version 0 although it was made in a newer form.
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
