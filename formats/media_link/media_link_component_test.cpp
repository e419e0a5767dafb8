/*
 * Exports movies as links and compares the text of the files. The movies mostly have only a URL as
 * their place, which is enough because the export does not open their media. Several tests carry
 * settings from one movie or exporter to the next, so the order of their steps matters. The last
 * one lets a separate XML parser judge the escaping.
 */
#include "formats/import_testing.h"
#include "formats/media_link/link_text.h"
#include "host/atom_containers.h"
#include "support/program_testing.h"

namespace media_link {
namespace {

using namespace std::string_literals;

std::vector<u8> BytesOf(const std::string& text) { return {text.begin(), text.end()}; }

class MediaLink : public ExportTest {
 protected:
  MediaLink() : ExportTest('embd') {}

  static OwnedMovie MovieAt(const std::string& url) {
    OwnedMovie movie = NewTestMovie();
    // The reference holds the URL with a closing zero, where TextIn stops.
    HostMovieSetDefaultDataRef(movie.get(), NewHandle(BytesOf(url + '\0')).Get(), 'url ');
    return movie;
  }

  // Of the file that the movie gives, parted by spaces.
  std::string Attributes(Movie movie) {
    EXPECT_EQ(Export(movie), kSuccess);
    const std::vector<u8> bytes = FileBytes();
    std::string text(bytes.begin(), bytes.end());
    // The line end before the closing mark turns into a space as well, which is why the last cut
    // looks for a space there.
    for (std::size_t at; (at = text.find("\r\n\t")) != std::string::npos;) text.replace(at, 3, " ");
    text.erase(0, text.find("<embed ") + 7);
    return text.substr(0, text.rfind(" />"));
  }
};

TEST_F(MediaLink, PointsAtAMovieFileByItsContents) {
  const OwnedMovie made = NewTestMovie();
  AddPictureTrack(made.get());
  SaveMovie(made.get(), folder_ / "typed.mov");
  // The ampersand in the copy's name must come out escaped in the link.
  std::filesystem::copy_file(folder_ / "typed.mov", folder_ / "a&b.mov");
  const OwnedMovie movie = OpenMovieFile(folder_ / "a&b.mov");
  HostMovieSetVolume(movie.get(), 0x80);
  ASSERT_EQ(Export(movie.get()), kSuccess);

  const std::vector<u8> bytes = FileBytes();
  const std::string text(bytes.begin(), bytes.end());
  EXPECT_TRUE(text.starts_with(
      "<?xml version=\"1.0\"?>\r\n<?lumetra "
      "type=\"application/x-lumetra-media-link\"?>\r\n\r\n<embed\r\n\tsrc=\"file:///"))
      << text;
  EXPECT_TRUE(
      text.ends_with("/a&amp;b.mov\"\r\n\ttype=\"video/x-lumetra\"\r\n\tvolume=\"50\"\r\n\t/>"))
      << text;
  const FileSpec spec = SpecOfFile(file_);
  FileTypeInfo info{};
  HostFileGetTypeInfo(&spec, &info);
  EXPECT_EQ(info.type, FourCC{'lmlk'});
}

// The first movie's user data and volume must serve a second movie that has none of them, and then
// a second exporter through the stored atoms. Only src may follow the movie.
TEST_F(MediaLink, KeepsAllOfTheFirstMovieButItsPlace) {
  const OwnedMovie movie = MovieAt("file:///C:/a.dv");
  // The expected text follows from these: ptv 3 is one below kFull, LOOP 1 is kBackAndForth, and
  // the later of the two movie names wins.
  for (const auto& [type, bytes] : {std::pair('play', "\1"s),
                                    {'ctyp', "none"},
                                    {'ptv ', "\0\3"s},
                                    {'href', "here"},
                                    {'nsav', "\1"},
                                    {'LOOP', "\0\0\0\1"s},
                                    {'plug', "moviename=old"},
                                    {'plug', "movieid=7"},
                                    {'plug', "moviename=new"},
                                    {'AllF', "\1"},
                                    {'next', "then"},
                                    {'aqui', "\1"}})
    StandInAddUserDataItem(HostMovieGetUserData(movie.get()), type, static_cast<u32>(bytes.size()),
                           bytes.data());
  // A negative volume counts as silence and gives 0, not -100.
  HostMovieSetVolume(movie.get(), -0x100);
  const auto allFor = [](const std::string& url) {
    return R"(autoplay="true" controller="false" fullscreen="full" href="here" kioskmode="true" )"
           R"(loop="palindrome" movieid="7" moviename="new" playeveryframe="true" lmnext="then" )"
           R"(quitwhendone="true" src=")" +
           url + R"(" volume="0")";
  };
  EXPECT_EQ(Attributes(movie.get()), allFor("file:///C:/a.dv"));
  const OwnedMovie second = MovieAt("file:///C:/b.dv");
  EXPECT_EQ(Attributes(second.get()), allFor("file:///C:/b.dv"));

  const OwnedHandle stored = SettingsAtoms();
  ASSERT_EQ(HostComponentOpenDefaultOut('spit', 'embd', exporter_.Out()), kSuccess);
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), stored.Get()), kSuccess);
  EXPECT_EQ(Attributes(second.get()), allFor("file:///C:/b.dv"));
  // A place in the settings goes before that of the movie.
  SetAtom(0, 'src ', BytesOf("chosen"));
  EXPECT_EQ(Attributes(second.get()), allFor("chosen"));

  OwnedHandle empty;
  HostAtomContainerCreate(empty.Out());
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), empty.Get()), kSuccess);
  // The empty container clears the text of href, while autoplay stays on from before. The movie's
  // own href is not asked for again, as the exporter already has settings.
  EXPECT_EQ(Attributes(movie.get()).find("href"), std::string::npos);
  EXPECT_TRUE(Attributes(movie.get()).starts_with("autoplay"));
}

TEST_F(MediaLink, SettingsThatSawNoMovieServeAny) {
  ASSERT_EQ(CallMovieExporterSetSettings(Exporter(), SettingsAtoms().Get()), kSuccess);
  // With defaults throughout, only the place is worth an attribute.
  EXPECT_EQ(Attributes(MovieAt("file:///C:/a.dv").get()), R"(src="file:///C:/a.dv")");
  // Now the defaults are written too, apart from the full screen mode, as kInWindow has no name.
  SetAtom(0, 'outd', {1});
  const OwnedMovie movie = MovieAt("file:///C:/b.dv");
  EXPECT_EQ(Attributes(movie.get()),
            R"(autoplay="false" controller="true" kioskmode="false" loop="false" )"
            R"(playeveryframe="false" quitwhendone="false" src="file:///C:/b.dv" volume="100")");
  // A mode without a name is left out even when defaults are written.
  SetAtom(0, 'LOOP', {0, 5});
  EXPECT_EQ(Attributes(movie.get()).find("loop"), std::string::npos);
  EXPECT_EQ(Export(NewTestMovie().get()), kNoMovie);
}

TEST_F(MediaLink, IsWrittenThroughAUrlAndTellsFailures) {
  const OwnedMovie movie = MovieAt("file:///C:/a.dv");
  OwnedHandle url;
  OwnedInstance handler;
  exporting::OpenDataHandler({alias_.Get(), 'alis'}, kDataRead, handler);
  // Asks for the output file's alias as a URL, so that the export has to go through FindFile's
  // data handler before it can write.
  CallDataHandlerGetDataRefAs(handler.Get(), 'url ', url.Out());
  const auto run = [&] {
    return static_cast<Status>(
        CallMovieExporterToDataRef(Exporter(), url.Get(), 'url ', movie.get(), nullptr, 0, 0));
  };
  FailEachAllocation(run);
  EXPECT_FALSE(FileBytes().empty());
  FailEachWrite(run);
}

TEST_F(MediaLink, AParserReadsBackWhatWasSet) {
  const OwnedMovie movie = MovieAt("file:///C:/a.dv");
  // The first name tries to end its attribute early and the second is valid UTF-8. In the third,
  // E9 and the final C3 lack their following bytes and become Latin-1 letters, while 01 is
  // dropped. The fourth holds an overlong quotation mark, a surrogate and U+FFFE, whose bytes are
  // each read as Latin-1.
  for (const auto& [given, parsed] : {
           std::pair("a\" autoplay=\"true & <b>'\t"s, "a\" autoplay=\"true & <b>'\t"s),
           {"caf\xC3\xA9 \xF0\x9F\x8E\xAC", "café 🎬"},
           {"caf\xE9\x01!\xC3", "café!Ã"},
           {"\xC0\xA2\xED\xA0\xBD\xEF\xBF\xBE", "À¢í\u00A0½ï¿¾"},
       }) {
    SetAtom(0, 'mvnm', BytesOf(given));
    ASSERT_EQ(Export(movie.get()), kSuccess);
    const ProgramResult result =
        RunCommand("xmllint --xpath 'string(/embed/@moviename)' " + Quote(file_));
    EXPECT_EQ(result.code, 0);
    EXPECT_EQ(result.output, parsed + "\n");
  }
  EXPECT_EQ(Escaped("\xE9"), "&#233;");
}

}  // namespace
}  // namespace media_link
