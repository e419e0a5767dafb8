/*
 * Exports a small raw picture through the component calls into a temporary folder and compares
 * what Pillow reads from the file with the original. Prepare opens an exporter and sets its output
 * and input, Export runs it and checks the reported size, and LargestError measures the
 * difference. It needs Python with Pillow at the path below.
 */
#include "host/atom_containers.h"
#include "host/movie_exporter_calls.h"
#include "standin/images/images_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/program_testing.h"
#include "support/temporary_folder.h"

namespace {

class GraphicsExport : public HostImages {
 protected:
  // A row is 37 * 3 = 111 bytes, no multiple of 4, so mistaken row padding would show up.
  static constexpr i16 kWidth = 37, kHeight = 21;

  void TearDown() override {
    HostComponentCloseInstance(exporter_);
    HostImages::TearDown();
  }

  void Prepare(FourCC format) {
    HostComponentCloseInstance(exporter_);
    ASSERT_EQ(HostComponentOpenDefaultOut('grex', format, &exporter_), kSuccess);
    ASSERT_EQ(CallGraphicsExporterSetOutput(exporter_, AliasOf(file_).Get(), 'alis'), kSuccess);
    ASSERT_EQ(CallGraphicsExporterSetInput(exporter_, picture_.data(), 3 * kWidth * kHeight,
                                           NewDescription('raw ', kWidth, kHeight, 24).Get()),
              kSuccess);
  }
  u32 Export() {
    u32 size = 0;
    EXPECT_EQ(CallGraphicsExporterDoExport(exporter_, &size), kSuccess);
    EXPECT_EQ(std::filesystem::file_size(file_), size);
    return size;
  }
  // By how much a level differs at most in what Pillow reads.
  int LargestError() const {
    // Pillow cannot go on using an image after verify, so the file is opened a second time for its
    // pixels.
    const auto [code, pixels] = RunCommand(
        "/usr/bin/python3 -c 'import sys; from PIL import Image\n"
        "Image.open(sys.argv[1]).verify()\n"
        "sys.stdout.buffer.write(Image.open(sys.argv[1]).tobytes())' " +
        Quote(file_));
    // The largest possible difference, so an unreadable file fails any limit.
    if (code != 0 || pixels.size() != picture_.size()) return 255;
    int error = 0;
    for (std::size_t i = 0; i < pixels.size(); ++i)
      error = std::max(error, std::abs(static_cast<u8>(pixels[i]) - picture_[i]));
    return error;
  }

  const std::vector<u8> picture_ = TestPicture(kWidth, kHeight, 3);
  const TemporaryFolder folder_;
  const std::filesystem::path file_ = folder_ / "picture";
  Instance exporter_ = 0;
};

}  // namespace

TEST_F(GraphicsExport, PngKeepsEveryPixel) {
  Prepare('PNGf');
  Export();
  EXPECT_EQ(LargestError(), 0);
}

TEST_F(GraphicsExport, JpegFollowsTheQualityOfItsSettings) {
  Prepare('JPEG');
  const u32 usual = Export();
  OwnedHandle settings;
  ASSERT_EQ(CallGraphicsExporterGetSettings(exporter_, settings.Out()), kSuccess);
  const Atom video = HostAtomNthChildOfType(settings.Get(), 0, 'vide', 1);
  u32 size = 0;
  void* sptl = nullptr;
  HostAtomDataPointer(settings.Get(), HostAtomNthChildOfType(settings.Get(), video, 'sptl', 1),
                      &size, &sptl);
  ASSERT_EQ(size, 14u);
  // The quality is big-endian in bytes 10 to 13: 768 is 00 00 03 00, and a 4 in byte 12 makes it
  // 1024. The pointer leads into the container, so this changes the settings themselves.
  static_cast<u8*>(sptl)[12] = 4;  // 1024
  ASSERT_EQ(CallGraphicsExporterSetSettings(exporter_, settings.Get()), kSuccess);
  EXPECT_GT(Export(), usual);
  EXPECT_LT(LargestError(), 12);
}

TEST_F(GraphicsExport, AFailureLeavesNoFile) {
  for (const FourCC format : {'PNGf', 'JPEG'}) {
    Prepare(format);
    Export();
    const auto run = [&] {
      // A file from the run before would look like one that a failure left behind.
      std::filesystem::remove(file_);
      const Status status = static_cast<Status>(CallGraphicsExporterDoExport(exporter_, nullptr));
      EXPECT_EQ(std::filesystem::exists(file_), status == kSuccess);
      return status;
    };
    FailEachAllocation(run);
    FailEachWrite(run);
  }
}
