#include "export/export_testing.h"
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

}  // namespace
