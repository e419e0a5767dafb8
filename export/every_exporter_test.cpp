#include "export/export_testing.h"
#include "formats/flic/flic_file_testing.h"
#include "runtime/all_components_testing.h"

// What holds for every exporter.

namespace {

TEST_F(ExportTest, NoExporterWritesOverTheFileThatItsMovieReads) {
  const OwnedMovie made = NewTestMovie();
  AddPictureTrack(made.get(), {.count = 2});
  AddSoundTrack(made.get(), TestTone(4410));
  const OwnedMovie movie = SaveMovie(made.get(), file_);
  const std::vector<u8> whole = FileBytes();
  FileSpec file{};
  ASSERT_EQ(HostAliasResolve(alias_.Get(), &file), kSuccess);

  for (const FourCC type : {'spit', 'spt1'})
    for (const Component component : AllComponents(type)) {
      SCOPED_TRACE(NameOf(component));
      ASSERT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
      const bool writesFiles = SpecOf(component).subtype != 'snd ';
      EXPECT_EQ(CallMovieExporterToFile(Exporter(), &file, movie.get(), nullptr, 0, 1200),
                writesFiles ? kFileInUse : kBadParameter);
      EXPECT_EQ(FilesInFolder(), 1u);
      EXPECT_TRUE(FileBytes() == whole);
    }
}

// The decompressor of FLIC frames answers kEndOfData to a chunk that reaches beyond its frame.
TEST_F(ExportTest, NoExporterTakesADamagedFrameForTheEnd) {
  using flic::FrameBytes;
  std::vector<u8> damaged = FrameBytes({{flic::kLiteral, {}}});
  damaged[16] = 100;   // the chunk's size
  damaged[20] = 0xFF;  // of no known type
  const std::vector<u8> good = FrameBytes({flic::AllColours(), flic::PlainImage(3)});
  for (const bool atOnce : {false, true}) {
    const OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('flic', 4, 2, 24),
               {{atOnce ? damaged : good, 60}, {damaged, 60}, {good, 60}});
    for (const Component component : AllComponents('spit'))
      for (const Bool8 renders : {0, 1}) {
        SCOPED_TRACE(NameOf(component));
        ASSERT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
        Bool8 valid = 0;
        CallMovieExporterValidate(Exporter(), movie.get(), nullptr, &valid);
        if (!valid || SpecOf(component).subtype == 'embd') continue;  // a link, and no frames
        Set('vcom', renders);
        EXPECT_NE(Export(movie.get()), kSuccess);
      }
  }
}

}  // namespace
