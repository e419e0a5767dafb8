#pragma once

#include <fstream>
#include <map>
#include <optional>

#include "host/component_calls.h"
#include "host/handle_bytes.h"
#include "host/movie_exporter_calls.h"
#include "host/owned_instance.h"
#include "settings/record_chain.h"
#include "settings/records.h"
#include "standin/host_testing.h"
#include "standin/movies/file_walk_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/temporary_folder.h"

// Where a client puts each answer, in place of the one before.
struct OnePlace {
  std::vector<u8> bytes = std::vector<u8>(1 << 20);
  OwnedHandle description = {};
};

// A client's data source, whose answers and samples a test lays out beforehand.
struct ScriptedSource {
  struct Sample {
    std::vector<u8> bytes;
    u32 duration = 1, count = 1;
    i32 description = 0;  // its index, which is also its seed
    u16 flags = 0;
    bool forcesKeyFrame = false;
    Status status = kSuccess;
  };

  // Uncompressed pictures as TestPicture makes them.
  static ScriptedSource Pictures(const TestPictures& pictures = {});
  // Three frames of 'rpza', 60 a second: all red, then green above and blue below. After the first,
  // each changes one of two blocks.
  static ScriptedSource Differences();
  // 16-bit 'sowt' in portions of a tenth of a second.
  static ScriptedSource Sound(std::span<const i16> sound, i16 channels = 2, i32 rate = 44100);

  template <class Value>
  ScriptedSource& Answer(FourCC code, const Value& value) {
    const std::span<const u8> bytes = settings::BytesOfValue(value);
    answers[code].assign(bytes.begin(), bytes.end());
    return *this;
  }
  ScriptedSource& Compress(FourCC codec, u32 quality = 768) {
    return Answer('sptl', settings::SptlRecord{codec, 0, 24, quality});
  }
  ScriptedSource& TellDuration();

  // The source must stay where it is from here on.
  ComponentResult AddTo(Instance exporter);
  ComponentResult TakeOutOf(Instance exporter);

  FourCC kind;
  i32 timeScale;
  std::vector<std::vector<u8>> descriptions;
  std::vector<Sample> samples = {};
  std::map<FourCC, std::vector<u8>> answers = {};
  std::map<FourCC, std::vector<u8>> handles = {};  // each answer is a new handle of these bytes
  std::vector<i32> askedTimes = {};
  i32 askedForTimesOnly = 0;
  std::vector<OwnedHandle> descriptionHandles = {};
  OnePlace* place = nullptr;  // for samples, if there is but one
};

// A client's pictures of 2 x 2 pixels that have nothing but their numbers, from 0. It keeps their
// times in seconds and hands them over in milliseconds, cut off.
struct TimedPictures {
  enum Tells { kBeginAndDuration, kDuration, kWhatIsLeft };

  static Status Fetch(void* pictures, ExportDataRequest* request);
  ComponentResult AddTo(Instance exporter);

  std::vector<f64> begins;  // and where the last one ends
  i32 longestTold = INT32_MAX;
  Tells tells = kBeginAndDuration;
  std::size_t equalEach = SIZE_MAX;  // such a picture has the number of the one before it
  bool hasDifferences = false;       // behind the first one
  std::vector<u8> bytes = std::vector<u8>(12);
  OwnedHandle description = NewHandle(TestImageDescription('raw ', 2, 2, 24));
};

// What a progress procedure was told. It answers `refusal` to the update of that number.
struct ProgressLog {
  struct Report {
    i16 message, operation;
    Fixed done;
  };

  static Status Proc(Movie, i16 message, i16 operation, Fixed done, void* log);
  // Opened once, never going back, and closed once.
  void ExpectOneRun() const;

  std::vector<Report> reports;
  std::size_t refusedUpdate = SIZE_MAX;
  Status refusal = kCancelled;
};

// Tests that use a movie exporter as its clients do, with a folder for its file.
class ExportTest : public HostTest {
 protected:
  explicit ExportTest(FourCC subtype = 'MooV') : subtype_(subtype) {}
  void SetUp() override;
  void TearDown() override;

  Instance Exporter() const { return exporter_.Get(); }
  template <class Value>
  ComponentResult Set(FourCC id, const Value& value) {
    return CallComponentSetProperty(Exporter(), 'spit', id, sizeof value, &value);
  }
  void SwitchOn(FourCC id) { ASSERT_EQ(Set(id, Bool8{1}), kSuccess); }

  OwnedHandle SettingsAtoms() const;
  // The bytes of one of them; none when it is missing.
  std::optional<std::vector<u8>> StoredAtom(std::initializer_list<FourCC> path) const;
  // Lets a settings component of that kind change the exporter's settings.
  void ChangeSettings(FourCC kind, const std::function<void(Instance)>& change);
  void ChooseVideo(FourCC codec, u32 quality = 768);
  void ChooseFrameRate(Fixed rate);
  void ChooseSound(FourCC format, i16 channels = 2, u32 rate = 44100, i16 sampleSize = 16);
  // Puts an atom under the root atom of that type (0: the root itself), in place of its like.
  void SetAtom(FourCC parent, FourCC type, const std::vector<u8>& bytes);

  ComponentResult ExportSources();
  ComponentResult Export(Movie movie, Track track = nullptr, i32 start = 0,
                         i32 duration = INT32_MAX);

  std::vector<u8> FileBytes() const;
  std::size_t FilesInFolder() const;
  // An export with each allocation and each write failing in turn either fails, or makes the file
  // that it makes without.
  void ExpectFailuresAreTold(const std::function<ComponentResult()>& run);
  // The same, and a failure leaves no file.
  void ExpectFailuresLeaveNoTrace(const std::function<ComponentResult()>& run);

  const FourCC subtype_;
  const TemporaryFolder folder_;
  const std::filesystem::path file_ = folder_ / "out";
  OwnedInstance exporter_;
  OwnedHandle alias_;
};

// The mean difference of two rows of bytes of one length.
f64 MeanDifference(std::span<const u8> a, std::span<const u8> b);
// A sound description of version 2.
std::vector<u8> NewestDescription(const StreamFormatRecord& format);
// 16-bit samples as a file holds them under 'twos'.
std::vector<u8> BigEndianBytes(std::span<const i16> sound);
