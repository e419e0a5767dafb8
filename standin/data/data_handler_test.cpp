/*
 * The tests drive data handlers through the calls that clients use, on files in a temporary folder
 * and on handles in memory. Handler opens an instance for the length of a scope, and ForEachType
 * repeats a test for 'alis', 'url ' and 'hndl', so that all three must behave alike. Since the
 * 'alis' and 'url ' rounds share one file, the second finds what the first left behind.
 */
#include "host/component_calls.h"
#include "host/data_handler_calls.h"
#include "host/handle_bytes.h"
#include "host/length_prefixed.h"
#include "standin/host_testing.h"
#include "standin/movies/movie_testing.h"
#include "support/temporary_folder.h"

namespace {

namespace fs = std::filesystem;

OwnedHandle HandleOf(const std::string& text) {
  return NewHandle({reinterpret_cast<const u8*>(text.data()), text.size()});
}
std::string TextIn(const OwnedHandle& handle) {
  return {HandleBytes(handle.Get()).begin(), HandleBytes(handle.Get()).end()};
}

// Opens an instance that knows its reference but has neither side open, and closes it at the end
// of the scope. A copy would close the same instance twice.
struct Handler {
  Handler(const OwnedHandle& dataRef, FourCC type) {
    // EXPECT, because an ASSERT cannot be used in a constructor.
    EXPECT_EQ(HostDataHandlerOpenWithRef(dataRef.Get(), type, nullptr, nullptr, nullptr, nullptr,
                                         kDataRead | kDataWrite, &instance),
              kSuccess);
  }
  ~Handler() { HostComponentCloseInstance(instance); }
  operator Instance() const { return instance; }

  ComponentResult Write(u32 offset, const std::string& text) const {
    return CallDataHandlerWrite(instance, text.data(), offset, static_cast<u32>(text.size()),
                                nullptr, nullptr);
  }
  std::string All() const {
    u32 size = 0;
    EXPECT_EQ(CallDataHandlerGetFileSize(instance, &size), kSuccess);
    // Bytes that the read fails to fill stay visible as question marks.
    std::string text(size, '?');
    EXPECT_EQ(CallDataHandlerRead(instance, text.data(), 0, size, nullptr, nullptr), kSuccess);
    return text;
  }

  Instance instance = 0;
};

class DataHandlers : public HostTest {
 protected:
  // Runs a test with a reference of each type.
  void ForEachType(const std::function<void(const OwnedHandle&, FourCC)>& test) {
    const OwnedHandle memory(HostHandleNewA(0)), alias = AliasOf(folder_ / "a 100%");
    OwnedHandle url;
    // The temporary Handler lives until the end of this statement, long enough for the call.
    CallDataHandlerGetDataRefAs(Handler(alias, 'alis'), 'url ', url.Out());
    // The space and the percent sign in the file name have to be escaped, as %20 and %25.
    EXPECT_TRUE(TextIn(url).starts_with("file:///") && TextIn(url).ends_with("/a%20100%25"));
    test(alias, 'alis');
    test(url, 'url ');
    test(ReferenceTo(memory.Get()), 'hndl');
  }

  const TemporaryFolder folder_;
};

TEST_F(DataHandlers, WriteAnywhereAndReadItBack) {
  ForEachType([](const OwnedHandle& dataRef, FourCC type) {
    const Handler writer(dataRef, type), reader(dataRef, type);
    // Having a reference is not enough; the writing side is still closed.
    EXPECT_EQ(writer.Write(0, "a"), kFileNotOpen);
    // Needed in the 'url ' round, where the file still holds the eight bytes of the 'alis' round
    // and has to be emptied.
    ASSERT_EQ(CallDataHandlerCreateFileWithFlags(writer, 0, 0, kReplaceFile), kSuccess);
    ASSERT_EQ(CallDataHandlerOpenForWrite(writer), kSuccess);
    // The writer has no reading side, so this reads through its writing side.
    EXPECT_EQ(writer.All(), "");
    writer.Write(0, "abc");
    // The text ends at 3, so this leaves a gap at 3 and 4 that must read as zeros. With the X at 1
    // the result is seven bytes.
    writer.Write(5, "de");
    writer.Write(1, "X");
    // Writing nothing far past the end must not lengthen the file; the reader still finds seven
    // bytes below.
    EXPECT_EQ(writer.Write(99, ""), kSuccess);
    ASSERT_EQ(CallDataHandlerOpenForRead(reader), kSuccess);
    EXPECT_EQ(reader.All(), std::string("aXc\0\0de", 7));
    char bytes[2];
    // Only one byte is left at offset 6 of 7, so asking for two runs past the end.
    EXPECT_EQ(CallDataHandlerRead(reader, bytes, 6, 2, nullptr, nullptr), kEndOfData);
    EXPECT_EQ(reader.Write(0, "a"), kFileNotOpen);

    // Reopening for writing must keep the contents, which the last check of this test relies on.
    CallDataHandlerCloseForWrite(writer);
    CallDataHandlerOpenForWrite(writer);
    // One more write is let through and later ones fail, until -1 lifts the limit.
    StandInFailWrite(1);
    EXPECT_EQ(writer.Write(7, "f"), kSuccess);
    EXPECT_EQ(writer.Write(8, "g"), kDiskFull);
    EXPECT_EQ(writer.Write(8, "g"), kDiskFull);
    StandInFailWrite(-1);
    // The reader was opened before the f was written and must see it all the same; the refused g
    // left no trace.
    EXPECT_EQ(reader.All(), std::string("aXc\0\0def", 8));
  });
}

TEST_F(DataHandlers, ATemporaryFileOutlivesItsHandlerAndSparesTheOneNamed) {
  ForEachType([](const OwnedHandle& dataRef, FourCC type) {
    const Handler named(dataRef, type);
    // Opening for writing makes the file if it is missing, so no create call is needed.
    CallDataHandlerOpenForWrite(named);
    named.Write(0, "old");
    OwnedHandle temporary;
    {
      const Handler handler(dataRef, type);
      ASSERT_EQ(CallDataHandlerSetWriteMode(handler, kWriteToTemporaryFile), kSuccess);
      ASSERT_EQ(CallDataHandlerGetDataRef(handler, temporary.Out()), kSuccess);
      // SetWriteMode has only chosen a name. Even for 'hndl' that name is a file, hence this
      // error.
      EXPECT_EQ(CallDataHandlerOpenForRead(handler), kFileNotFound);
      CallDataHandlerCreateFile(handler, 0, 0);
      CallDataHandlerOpenForWrite(handler);
      handler.Write(0, "new");
    }
    // The handler that wrote the file is closed by now; its reference alone must lead back to it.
    const Handler again(temporary, type);
    ASSERT_EQ(CallDataHandlerOpenForRead(again), kSuccess);
    EXPECT_EQ(again.All(), "new");
    EXPECT_EQ(named.All(), "old");
    EXPECT_EQ(CallDataHandlerDeleteFile(again), kSuccess);
    // The file is already gone, so a second deletion finds nothing.
    EXPECT_EQ(HostDataRefDeleteStorage(temporary.Get(), type), kFileNotFound);
  });
  // Just the named file remains: the temporary ones beside it were deleted, and that of the handle
  // was never in this folder.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder_.Path()), {}), 1);
}

TEST_F(DataHandlers, OnlyFilesOfThisMachineAndHandlesAreServed) {
  // Among these are another scheme, another machine, an escape cut short and an escaped zero byte.
  for (const char* url : {"http://a/b", "file://elsewhere/b", "file:///a%0", "file:///a%00b", ""})
    EXPECT_EQ(HostDataHandlerFind(HandleOf(url).Get(), 'url ', kDataRead), 0u) << url;
  EXPECT_NE(HostDataHandlerFind(HandleOf("file://localhost/b").Get(), 'url ', kDataRead), 0u);
  // Any value but 0 will do, to show that a failed open clears it.
  Instance handler = 7;
  EXPECT_EQ(HostDataHandlerOpen(HandleOf("a").Get(), 'rsrc', kDataRead, &handler), kNoHandler);
  EXPECT_EQ(handler, 0u);
  OwnedHandle memory(HostHandleNewA(0)), url;
  EXPECT_EQ(
      CallDataHandlerGetDataRefAs(Handler(ReferenceTo(memory.Get()), 'hndl'), 'url ', url.Out()),
      kNoHandler);

  // Opening for writing makes a missing file but not a missing folder.
  EXPECT_EQ(CallDataHandlerOpenForWrite(Handler(AliasOf(folder_ / "no" / "a"), 'alis')),
            kFileNotFound);
  EXPECT_EQ(CallDataHandlerOpenForRead(Handler(AliasOf(folder_.Path()), 'alis')), kCannotOpenFile);
  // Opening a folder gives kCannotOpenFile, but deletion looks for regular files only and so
  // reports it as not found.
  EXPECT_EQ(HostDataRefDeleteStorage(AliasOf(folder_.Path()).Get(), 'alis'), kFileNotFound);
}

TEST_F(DataHandlers, LackWhatATestTakesAway) {
  const Handler handler(AliasOf(folder_ / "a"), 'alis');
  constexpr i16 kSelector = CallDataHandlerCreateFileWithFlags.selector;
  EXPECT_EQ(CallComponentCanDo(handler, kSelector), 1);
  // No handler serves this selector, so the answer is 0 before anything is taken away.
  EXPECT_EQ(CallComponentCanDo(handler, 74), 0);
  StandInDataHandlersLack(kSelector);
  EXPECT_EQ(CallComponentCanDo(handler, kSelector), 0);
  EXPECT_EQ(CallDataHandlerCreateFileWithFlags(handler, 0, 0, kReplaceFile), kSelectorUnsupported);
  // Only the selector named is lacking, so a client can fall back on the older call.
  EXPECT_EQ(CallDataHandlerCreateFile(handler, 0, 0), kSuccess);
}

TEST_F(DataHandlers, AFileKeepsItsTypeUntilItIsDeleted) {
  const OwnedHandle alias = AliasOf(folder_ / "a.mov");
  FileSpec file;
  ASSERT_EQ(HostAliasResolve(alias.Get(), &file), kSuccess);
  const auto type = [&file] {
    // Starting from ones shows that the zeros expected after the deletion were really written.
    FileTypeInfo info{1, 1};
    EXPECT_EQ(HostFileGetTypeInfo(&file, &info), kSuccess);
    return std::pair<int, int>(info.type, info.creator);
  };
  const Handler handler(alias, 'alis');
  u8 text[kTextFieldSize];
  CallDataHandlerCreateFile(handler, 'VWER', 0);
  // The new file has no type and no contents, so nothing marks it as a movie.
  EXPECT_NE(CallDataHandlerGetMimeType(handler, text), kSuccess);
  CallDataHandlerSetFileType(handler, 'MooV');
  EXPECT_EQ(type(), std::pair('MooV', 'VWER'));
  // The file is still empty; the recorded type alone decides.
  ASSERT_EQ(CallDataHandlerGetMimeType(handler, text), kSuccess);
  EXPECT_EQ(TextOf(text), "video/x-lumetra");
  CallDataHandlerDeleteFile(handler);
  // The type is forgotten with the file. A missing file in an existing folder still gets an
  // answer, unlike one whose folder is missing, as below.
  EXPECT_EQ(type(), std::pair(0, 0));

  HostAliasResolve(AliasOf(folder_ / "no" / "a").Get(), &file);
  FileTypeInfo info;
  EXPECT_EQ(HostFileGetTypeInfo(&file, &info), kFileNotFound);
}

TEST_F(DataHandlers, AReferenceLeadsToItsNameItsFolderAndItsNeighbours) {
  const OwnedHandle alias = AliasOf(folder_ / "frame.png");
  u8 text[kTextFieldSize];
  ASSERT_EQ(HostAliasGetInfo(alias.Get(), 0, text), kSuccess);
  EXPECT_EQ(TextOf(text), "frame.png");
  KWString name;
  ASSERT_EQ(HostDataRefGetFileName(alias.Get(), 'alis', &name), kSuccess);
  EXPECT_TRUE(KWObjectsEqual(name, KWStringFromLiteral("frame.png")));
  KWObjectRelease(name);

  OwnedHandle folder, neighbour;
  FourCC type = 0;
  ASSERT_EQ(HostDataRefGetFolder(alias.Get(), 'alis', 0, folder.Out(), &type), kSuccess);
  const auto inFolder = [&](const char* file) {
    return HostDataRefInFolder(folder.Get(), type, KWStringFromLiteral(file), 0, neighbour.Out(),
                               &type);
  };
  // A name that climbs out of the folder is refused.
  EXPECT_EQ(inFolder("../frame1.png"), kBadParameter);
  ASSERT_EQ(inFolder("frame1.png"), kSuccess);
  // The neighbour's reference must match, byte for byte, one made directly for that file.
  EXPECT_EQ(TextIn(neighbour), TextIn(AliasOf(folder_ / "frame1.png")));
}

}  // namespace
