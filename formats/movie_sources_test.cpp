#include "export/export_testing.h"
#include "support/code_text.h"

// What holds for every exporter of another format.

namespace {

class ForeignExport : public ExportTest {
 protected:
  void Open(FourCC subtype) {
    ASSERT_EQ(HostComponentOpenDefaultOut('spit', subtype, exporter_.Out()), kSuccess);
  }
  std::vector<u8> Written(Movie movie, Track track = nullptr) {
    EXPECT_EQ(Export(movie, track), kSuccess);
    return FileBytes();
  }
};

TEST_F(ForeignExport, ATrackIsWrittenAsAMovieOfNothingElse) {
  const std::vector<i16> tone = TestTone(17640);
  const OwnedMovie both = NewTestMovie(), silent = NewTestMovie(), unseen = NewTestMovie();
  const Track pictures = AddPictureTrack(both.get()), sound = AddSoundTrack(both.get(), tone);
  AddPictureTrack(silent.get());
  AddSoundTrack(unseen.get(), tone);
  for (const auto& [subtype, track, alone] : {std::tuple('VfW ', pictures, silent.get()),
                                              {'VfW ', sound, unseen.get()},
                                              {'dvc!', pictures, silent.get()},
                                              {'FLI ', pictures, silent.get()}}) {
    SCOPED_TRACE(CodeText(subtype));
    Open(subtype);
    const std::vector<u8> expected = Written(alone);
    EXPECT_TRUE(Written(both.get(), track) == expected);
    EXPECT_TRUE(Written(nullptr, track) == expected);  // whose movie is known
  }
}

TEST_F(ForeignExport, WhatCannotBeReadIsNotTakenForMissing) {
  // Their pictures or their sound would last longer than its scale can count.
  const OwnedMovie finePictures = NewTestMovie(), longPicture = NewTestMovie();
  AddPictureTrack(finePictures.get(), {8, 8, 4, 600'000'000, 10'000'000});
  AddPictureTrack(longPicture.get(), {8, 8, 1, 14 * 3600, 1});
  for (const OwnedMovie* movie : {&finePictures, &longPicture})
    AddSoundTrack(movie->get(), TestTone(100));
  for (const auto& [subtype, movie] : {std::pair('VfW ', finePictures.get()),
                                       {'VfW ', longPicture.get()},
                                       {'dvc!', finePictures.get()},
                                       {'dvc!', longPicture.get()},
                                       {'FLI ', finePictures.get()}}) {
    SCOPED_TRACE(CodeText(subtype));
    Open(subtype);
    StandInFailWrite(0);  // hours of frames would fill the disk
    EXPECT_EQ(Export(movie), kBadTime);
    EXPECT_EQ(FilesInFolder(), 0u);
  }
}

}  // namespace
