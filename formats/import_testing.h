#pragma once

#include "dialogs/drawing_in.h"
#include "export/export_testing.h"
#include "export/offscreen.h"
#include "formats/importing.h"
#include "os/files.h"

inline FileSpec SpecOfFile(const std::filesystem::path& path) {
  FileSpec spec{};
  PathText(path).copy(spec.path, sizeof spec.path - 1);
  return spec;
}

// What a movie shows at a time, within its box: R G B in rows without gaps, and white where there is
// no picture.
inline std::vector<u8> PixelsShownAt(Movie movie, i32 time) {
  Rect box{};
  HostMovieGetBox(movie, &box);
  const std::size_t width = box.right - box.left, height = box.bottom - box.top;
  std::vector<u8> pixels(3 * width * height, 0xFF);
  const Owned<PictureHandle, HostPictureRelease> picture(HostMoviePictureAt(movie, time));
  if (pixels.empty() || !picture) return pixels;
  OwnedOffscreen world;
  HostOffscreenNewFromPixels(world.Out(), 24, &box, nullptr, nullptr, 0, pixels.data(),
                             static_cast<i32>(3 * width));
  const DrawingIn drawing(world.Get());
  HostPictureDraw(picture.Get(), &box);
  EXPECT_EQ(HostDrawError(), kSuccess);
  return pixels;
}

// Tests that use a movie importer as its clients do, with a file and an empty movie.
class ImportTest : public HostTest {
 protected:
  explicit ImportTest(FourCC subtype) : subtype_(subtype) {}
  void SetUp() override {
    HostTest::SetUp();
    ASSERT_EQ(HostComponentOpenDefaultOut('eat ', subtype_, importer_.Out()), kSuccess);
    movie_ = NewTestMovie();
  }
  void TearDown() override {
    importer_.Reset();
    movie_.reset();
    HostTest::TearDown();
  }

  Instance Importer() const { return importer_.Get(); }
  void PutFile(std::span<const u8> bytes) const {
    std::ofstream(file_, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
  }

  // The answers go to outcome_.
  Status Import(u32 flags = 0, i32 time = 0, Track target = nullptr) {
    return static_cast<Status>(
        CallMovieImporterFromFile(Importer(), &spec_, movie_.get(), target, &outcome_.track, time,
                                  &outcome_.addedDuration, flags, &outcome_.flags));
  }
  i32 TrackCount() const { return HostMovieGetTrackCount(movie_.get()); }

  // Progress is told, and a client that stops the import at an update gets no track.
  void ExpectProgressAndCancelling(const std::vector<Fixed>& updates) {
    ProgressLog log;
    CallMovieImporterSetProgressProc(Importer(), ProgressLog::Proc, &log);
    ASSERT_EQ(Import(), kSuccess);
    log.ExpectOneRun();
    ASSERT_EQ(log.reports.size(), updates.size() + 2);
    for (std::size_t i = 0; i < updates.size(); ++i) EXPECT_EQ(log.reports[i + 1].done, updates[i]);
    EXPECT_EQ(log.reports[0].operation, kProgressOfImport);

    log = {.reports = {}, .refusedUpdate = 2};
    EXPECT_EQ(Import(), kCancelled);
    log.ExpectOneRun();
    EXPECT_EQ(TrackCount(), 1);
    EXPECT_EQ(outcome_.track, nullptr);
  }

  void ExpectFailuresLeaveNoTrack() {
    const auto run = [&] {
      const Status status = Import();
      EXPECT_EQ(TrackCount(), status == kSuccess ? 1 : 0) << status;
      if (status == kSuccess) HostMovieRemoveTrack(outcome_.track);
      return status;
    };
    ASSERT_EQ(run(), kSuccess);
    FailEachAllocation(run);
  }

  const FourCC subtype_;
  const TemporaryFolder folder_;
  const std::filesystem::path file_ = folder_ / "in";
  const FileSpec spec_ = SpecOfFile(file_);
  OwnedInstance importer_;
  OwnedMovie movie_;
  formats::ImportOutcome outcome_;
};
