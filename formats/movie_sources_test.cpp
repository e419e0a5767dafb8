/*
 * Tests exporters of several formats against the same rules: a single track gives the same bytes
 * as a movie that holds nothing else, and media that cannot be read give an error, not a file
 * without them. ForeignExport opens an exporter by its subtype, and Written exports with it and
 * returns the bytes of the file.
 */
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
    // The same exporter makes the expected bytes from a movie that has one kind of media from the
    // start.
    const std::vector<u8> expected = Written(alone);
    EXPECT_TRUE(Written(both.get(), track) == expected);
    EXPECT_TRUE(Written(nullptr, track) == expected);  // whose movie is known
  }
}

TEST_F(ForeignExport, WhatCannotBeReadIsNotTakenForMissing) {
  // Nobody decodes the pictures of the one, and the other's sound would last longer than its scale
  // can count.
  const OwnedMovie unreadable = NewTestMovie(), longPicture = NewTestMovie();
  AddTrackOf(unreadable.get(), 'vide', 600, TestImageDescription('none', 8, 8, 24), {{{1}, 600}});
  // Fourteen hours are 50,400 seconds. At 44,100 samples a second that makes 2,222,640,000
  // samples, more than the 2,147,483,647 that an i32 can count.
  AddPictureTrack(longPicture.get(), {8, 8, 1, 14 * 3600, 1});
  for (const OwnedMovie* movie : {&unreadable, &longPicture})
    AddSoundTrack(movie->get(), TestTone(100));
  for (const auto& [subtype, movie] : {std::pair('VfW ', unreadable.get()),
                                       {'VfW ', longPicture.get()},
                                       {'dvc!', unreadable.get()},
                                       {'dvc!', longPicture.get()},
                                       {'FLI ', unreadable.get()}}) {
    SCOPED_TRACE(CodeText(subtype));
    Open(subtype);
    StandInFailWrite(0);  // hours of frames would fill the disk
    // The error has to be that of the reading, although writes are made to fail as well.
    EXPECT_EQ(Export(movie), movie == unreadable.get() ? kCodecCannotDo : kBadTime);
    EXPECT_EQ(FilesInFolder(), 0u);
  }
}

}  // namespace
