/*
 * Drives the link dialog with scripts of item numbers and keys, then looks at the items shown, the
 * atoms stored and the file exported. The tests share the fixture's movie and exporter, so within
 * a test each dialog begins with what the one before has left in the exporter.
 */
#include "export/export_dialog_testing.h"

namespace {

class LinkDialog : public ExportDialogTest {
 protected:
  LinkDialog() : ExportDialogTest('embd') {}
};

TEST_F(LinkDialog, BeginsWithTheMovieAndEndsInTheFile) {
  EXPECT_LT(RunDialog(""), 0) << "the movie lies nowhere";
  const u8 url[] = "file:///C:/a.mov";
  HostMovieSetDefaultDataRef(movie_.get(), NewHandle(url).Get(), 'url ');
  HostMovieSetVolume(movie_.get(), 0x80);
  // Half of the full movie volume, 0x80 of 0x100, is shown as 50 percent.
  ExpectItems({{4, R"(field "file:///C:/a.mov")"}, {14, "slider 50"}, {33, R"(text "50 %")"}});
  // The movie id ends as 47: x is refused, which leaves 427, and Backspace after Left removes the
  // 2.
  Do("6=kind 8=name 14=80 15=#5 16=#3 17 18 19 20 21 25=next 29=click 10=4x27 Left Backspace");
  ExpectRefusal("");
  ASSERT_EQ(RunDialog("Return"), kSuccess);

  ASSERT_EQ(Export(movie_.get()), kSuccess);
  const Bytes bytes = FileBytes();
  std::string text(bytes.begin(), bytes.end());
  std::erase_if(text, [](char character) {
    return character == '\r' || character == '\n' || character == '"';
  });
  EXPECT_EQ(text.substr(text.find("<embed")),
            "<embed\tautoplay=true\tcontroller=false\tfullscreen=full\thref=click\tkioskmode=true"
            "\tloop=palindrome\tmovieid=47\tmoviename=name\tplayeveryframe=true\tlmnext=next"
            "\tquitwhendone=true\tsrc=file:///C:/a.mov\ttype=kind\tvolume=80\t/>");
}

TEST_F(LinkDialog, KeepsOnlyAPlaceThatTheUserHasChanged) {
  const auto setPlace = [this](std::string url) {
    HostMovieSetDefaultDataRef(
        movie_.get(), NewHandle({reinterpret_cast<const u8*>(url.c_str()), url.size() + 1}).Get(),
        'url ');
  };
  setPlace("file:///C:/a.mov");
  // A cancelled dialog keeps nothing, so item 17 is off again below and the next movie's place is
  // shown.
  EXPECT_EQ(RunDialog("17 2"), kCancelled);
  setPlace("file:///C:/b.mov");
  ExpectItems({{4, R"(field "file:///C:/b.mov")"}, {17, R"(check "Play automatically" off)"}});
  Confirm("17 6=kind");
  // The place was shown but not edited, so it is not stored and c.mov can take its turn.
  EXPECT_EQ(StoredAtom({'src '}), std::nullopt);
  setPlace("file:///C:/c.mov");
  ExpectItems({{4, R"(field "file:///C:/c.mov")"}, {6, R"(field "kind")"}});
  Confirm("4=mine");
  EXPECT_EQ(StoredAtom({'src '}), (Bytes{'m', 'i', 'n', 'e'}));

  SaveMovie(movie_.get(), folder_ / "typed.mov");
  movie_ = OpenMovieFile(folder_ / "typed.mov");
  exporter_.Reset(HostComponentOpenDefault('spit', 'embd'));
  ExpectItems({{6, R"(field "video/x-lumetra")"}});
  Confirm("17");
  // The type was only found in the file, not chosen, so confirming another item must not store it.
  EXPECT_EQ(StoredAtom({'type'}), std::nullopt);
}

TEST_F(LinkDialog, WhatItsItemsCannotShowSurvives) {
  // A text of 400 bytes, a volume of 256, and the modes 5 and 9, which no pop-up entry stands for.
  const std::pair<FourCC, Bytes> stored[] = {
      {'src ', Bytes(400, 'a')}, {'volu', {1, 0}}, {'LOOP', {0, 5}}, {'ptv ', {0, 9}}};
  for (const auto& [type, bytes] : stored) SetAtom(0, type, bytes);
  // Uses the items of the text and of the full screen mode as well as a check box; only the check
  // box may change its atom.
  Confirm("4 15 32");
  for (const auto& [type, bytes] : stored) EXPECT_EQ(StoredAtom({type}), bytes);
  EXPECT_EQ(StoredAtom({'outd'}), Bytes{1});
}

}  // namespace
