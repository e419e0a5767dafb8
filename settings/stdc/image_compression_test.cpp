/*
 * Checks the compression of images, pictures and picture files against ScriptedCompressor, a codec
 * of type 'test' whose results each test can script and which records what it was asked. Tests
 * store settings with Set or SetBytes, compress, and then look at the results and at those
 * records. Where settings are missing, Do supplies the input for the dialog that appears.
 */
#include "dialogs/dialog_testing.h"
#include "settings/scripted_compressor_testing.h"
#include "settings/settings_testing.h"
#include "settings/temporary_file_testing.h"

using settings::SptlRecord;

namespace {

class ImageCompression : public SettingsTest {
 protected:
  void SetUp() override {
    ScriptedCompressor::Register();
    SettingsTest::SetUp();
  }

  // Passes no area, so the whole image is compressed.
  ComponentResult Compress(PixMapHandle source) {
    return CallStdCompressionCompressImage(settings_, source, nullptr, description_.Out(),
                                           data_.Out());
  }
  // Members are destroyed only after TearDown, so the results are released by hand to be gone
  // before the base class finishes.
  void TearDown() override {
    description_.Reset(nullptr);
    data_.Reset(nullptr);
    SettingsTest::TearDown();
  }

  OwnedHandle description_, data_;
};

}  // namespace

TEST_F(ImageCompression, GivesTheDataAndTheirDescription) {
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  SetBytes('cdec', std::vector<u8>{1, 2, 3});
  ScriptedCompressor::script = [](const auto&) { return ScriptedCompressor::Frame{.size = 123}; };
  EXPECT_EQ(Compress(NewPixels(32)), 0);
  // The handle has exactly the scripted size and not the larger bound it was allocated with.
  EXPECT_EQ(HandleBytes(data_.Get()).size(), 123u);
  const auto& description = DescriptionOf(description_.Get());
  EXPECT_EQ(description.codecType, u32{'test'});
  EXPECT_EQ(description.width, 16);
  EXPECT_EQ(ScriptedCompressor::codecSettings, std::vector<u8>({1, 2, 3}));
}

// Each run may fail or succeed, but a success must have given the codec all three bytes of its
// settings; compressing without them unnoticed would be wrong.
TEST_F(ImageCompression, LackOfMemoryCostsNoOptions) {
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  SetBytes('cdec', std::vector<u8>{1, 2, 3});
  const PixMapHandle source = NewPixels(32);
  FailEachAllocation([&] {
    // Otherwise the bytes of an earlier run could pass for this one's.
    ScriptedCompressor::codecSettings.clear();
    const ComponentResult result = Compress(source);
    if (result == 0) {
      EXPECT_EQ(ScriptedCompressor::codecSettings.size(), 3u);
    }
    return static_cast<Status>(result);
  });
}

// Covers three failures: no source, a codec type that can't be served and an error from the codec
// itself, whose status comes back unchanged. Both results are empty afterwards.
TEST_F(ImageCompression, AnswersNothingWhenItFails) {
  EXPECT_EQ(Compress(nullptr), kBadParameter);
  Set('sptl', SptlRecord{'none', 0, 32, 512});
  EXPECT_EQ(Compress(NewPixels(32)), kCodecCannotDo);
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  ScriptedCompressor::script = [](const auto&) {
    return ScriptedCompressor::Frame{.status = kDamagedData};
  };
  EXPECT_EQ(Compress(NewPixels(32)), kDamagedData);
  EXPECT_FALSE(data_ || description_);
}

TEST_F(ImageCompression, TakesDepthsAsTheyWereStored) {
  const OwnedHandle colours(HostColourTableGetStandard(8));
  Set('clut', colours.Get());
  // None of these is a usual pixel depth; they are stored unchecked, and compressing must cope
  // with them.
  for (const i16 depth : {-1, 0, 0x7FFF}) {
    Set('sptl', SptlRecord{'test', 0, depth, 512});
    EXPECT_EQ(Compress(NewPixels(8)), 0) << depth;
  }
}

TEST_F(ImageCompression, TellsTheClientOfItsProgress) {
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  const CodecProgressRecord client{[](i16, Fixed, void*) -> Status { return kSuccess; }, this};
  Set('prog', client);
  EXPECT_EQ(Compress(NewPixels(32)), 0);
  EXPECT_EQ(ScriptedCompressor::asked.back().progress.proc, client.proc);
  EXPECT_EQ(ScriptedCompressor::asked.back().progress.refCon, this);

  // Here the pointer itself is -1 and not the address of a record, which selects the host's own
  // progress procedure.
  CallStdCompressionSetInfo(settings_, 'prog', reinterpret_cast<void*>(-1));
  EXPECT_EQ(Compress(NewPixels(32)), 0);
  EXPECT_EQ(ScriptedCompressor::asked.back().progress.proc, nullptr) << "the host's own has none";
}

TEST_F(ImageCompression, TakesPicturesAndPictureFiles) {
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  const OwnedHandle picture = Draw({NewPixels(32), NewPixels(16)}), compressed = NewHandle({});
  EXPECT_EQ(CallStdCompressionCompressPicture(settings_, picture.Get(), compressed.Get()), 0);
  // The picture holds two images, and each is compressed separately.
  EXPECT_EQ(ScriptedCompressor::asked.size(), 2u);

  TemporaryFile source, destination;
  u32 size = HostHandleSize(picture.Get());
  const i16 opened = source.OpenToWrite();  // which may move the picture
  // The handle is dereferenced only after the file is open, so the pointer is still good if the
  // block has moved.
  HostFileWrite(opened, &size, *picture.Get());
  FailEachWrite([&] {
    // The routine runs repeatedly, so the count of 2 checked below belongs to the last run alone.
    ScriptedCompressor::asked.clear();
    return static_cast<Status>(CallStdCompressionCompressPictureFile(settings_, source.OpenToRead(),
                                                                     destination.OpenToWrite()));
  });
  EXPECT_EQ(ScriptedCompressor::asked.size(), 2u);
  // Reading the result back shows that the file carries the settings it was compressed with.
  EXPECT_EQ(CallStdCompressionDefaultsFromPictureFile(settings_, destination.OpenToRead(), 0), 0);
  EXPECT_EQ(Get<SptlRecord>('sptl'), (SptlRecord{'test', 0, 32, 512}));
}

TEST_F(ImageCompression, ColoursOfOnePictureDoNotServeTheNext) {
  const OwnedHandle own(HostColourTableGetStandard(8)), compressed = NewHandle({});
  // Makes the table differ from the standard one, so the picture brings colours of its own.
  static_cast<ColourTableRecord*>(*own.Get())->entries[7].red = 1234;
  const OwnedHandle picture = Draw({NewPixels(8, own.Get())});
  Do("5=Scripted 1");
  EXPECT_EQ(CallStdCompressionCompressPicture(settings_, picture.Get(), compressed.Get()), 0);
  // Reading 'clut' gives a copy that the caller must release, hence the owner around it.
  EXPECT_FALSE(OwnedHandle(Get<Handle>('clut')));
}

// Without settings, those that suit the image serve the one operation.
TEST_F(ImageCompression, LeavesAnInstanceWithoutSettingsAsItWas) {
  Set('sptl', SptlRecord{'test', 0, 32, 512});
  const OwnedHandle picture = Draw({NewPixels(32)}), once = NewHandle({}), twice = NewHandle({});
  CallStdCompressionCompressPicture(settings_, picture.Get(), once.Get());
  // A null handle for 'ssta' leaves the chain empty, so the next compression has to ask.
  Set('ssta', Handle());

  // Escape cancels the first request, which answers 1; Return accepts the second.
  Do("Escape Return");
  EXPECT_EQ(CallStdCompressionCompressPicture(settings_, once.Get(), twice.Get()), 1);
  // Codec settings alone don't count as settings: the dialog still appears, but the codec gets
  // these bytes.
  SetBytes('cdec', std::vector<u8>{4});
  EXPECT_EQ(CallStdCompressionCompressPicture(settings_, once.Get(), twice.Get()), 0);
  EXPECT_GT(HandleBytes(twice.Get()).size(), 10u);
  EXPECT_EQ(ScriptedCompressor::codecSettings, std::vector<u8>{4});
  // An empty chain is four zero bytes when flat, so neither the accepted settings nor the 'cdec'
  // remained.
  EXPECT_EQ(GetBytes('ssta'), std::vector<u8>(4));
}
