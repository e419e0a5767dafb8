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
  const auto movieOf = [&](const std::vector<u8>& first, const std::vector<u8>& second) {
    OwnedMovie movie = NewTestMovie();
    AddTrackOf(movie.get(), 'vide', 600, TestImageDescription('flic', 4, 2, 24),
               {{first, 60}, {second, 60}, {good, 60}});
    return movie;
  };
  const OwnedMovie undamaged = movieOf(good, good);
  const OwnedMovie damagedOnes[] = {movieOf(damaged, damaged), movieOf(good, damaged)};

  for (const Component component : AllComponents('spit'))
    for (const Bool8 renders : {0, 1}) {
      SCOPED_TRACE(NameOf(component));
      ASSERT_EQ(HostComponentOpenInstanceOut(component, exporter_.Out()), kSuccess);
      const FourCC format = SpecOf(component).subtype;
      Bool8 valid = 0;
      CallMovieExporterValidate(Exporter(), undamaged.get(), nullptr, &valid);
      if (!valid || format == 'embd') continue;  // a link, and no frames
      Set('vcom', renders);
      if (format == 'MooV') ChooseVideo('jpeg');
      EXPECT_EQ(Export(undamaged.get()), kSuccess);
      for (const OwnedMovie& movie : damagedOnes) {
        const ComponentResult result = Export(movie.get());
        if (format != 'MooV' || renders) {
          EXPECT_EQ(result, kDamagedData);
          continue;
        }
        // A compression session draws what there is of a frame.
        ASSERT_EQ(result, kSuccess);
        EXPECT_EQ(file_walk::Walk(file_).tracks.at(0).samples.size(), 3u);
      }
    }
}

}  // namespace
