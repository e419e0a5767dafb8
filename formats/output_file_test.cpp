/*
 * Tests what exporters do to the file they write to: an older one survives an export that makes no
 * picture, and data handlers that cannot set a file type are no obstacle.
 */
#include "export/export_testing.h"
#include "host/data_handler_calls.h"
#include "support/code_text.h"

namespace {

using OutputFileTest = ExportTest;

TEST_F(OutputFileTest, AnOlderFileStaysWhenNoPictureCanBeMade) {
  for (const FourCC subtype : {'VfW ', 'dvc!', 'FLI ', 'grex'})
    for (const FourCC codec : {'none', 'jpeg'}) {  // without a decoder, and damaged
      SCOPED_TRACE(CodeText(subtype) + " of " + CodeText(codec));
      const OwnedMovie movie = NewTestMovie();
      AddTrackOf(movie.get(), 'vide', 600, TestImageDescription(codec, 32, 24, 24), {{{1, 2}, 24}});
      // The stream is closed at the end of this statement, so the old bytes are in place before
      // the export, anew in each round.
      std::ofstream(file_) << "old";
      ASSERT_EQ(HostComponentOpenDefaultOut('spit', subtype, exporter_.Out()), kSuccess);
      EXPECT_LT(Export(movie.get()), 0);
      // The three bytes of "old".
      EXPECT_EQ(FileBytes().size(), 3u);
    }
}

TEST_F(OutputFileTest, IsWrittenWhereNoHandlerKnowsFileTypes) {
  const OwnedMovie movie = NewTestMovie();
  AddPictureTrack(movie.get());
  AddSoundTrack(movie.get(), TestTone(4410));
  StandInDataHandlersLack(CallDataHandlerSetFileType.selector);
  for (const FourCC subtype : {'VfW ', 'dvc!', 'FLI ', 'WAVE'}) {
    ASSERT_EQ(HostComponentOpenDefaultOut('spit', subtype, exporter_.Out()), kSuccess);
    EXPECT_EQ(Export(movie.get()), kSuccess) << CodeText(subtype);
  }
}

}  // namespace
