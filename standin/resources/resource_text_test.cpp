#include "standin/resources/resource_text.h"

#include <gtest/gtest.h>

#include "host/image_records.h"

TEST(ResourceText, ReadsEachKindOfEntry) {
  std::vector<std::string> problems;
  const ResourceSet set = ReadResourceText(R"(# A comment
component 'imco' 'jpeg' 'brnl' JPEG_CComponentDispatch "JPEG"   # another
  flags 0x40000000 mask 7
  info "Still # pictures"
  publishes 'ccop' 1 0000 0102

codec -19131 "JPEG" compress 0x100400 depths 0x460
strings 128 "One" ""
  "Three"
data 'thui' 5 0001 FFfe
)",
                                           "a.lmr", &problems);
  EXPECT_EQ(problems, std::vector<std::string>());
  ASSERT_EQ(set.components.size(), 1u);
  const ComponentRegistration& component = set.components[0];
  EXPECT_EQ(component.spec.subtype, FourCC{'jpeg'});
  EXPECT_EQ(component.spec.flags, 0x40000000u);
  EXPECT_EQ(component.spec.flagsMask, 7u);
  EXPECT_EQ(component.dispatch, "JPEG_CComponentDispatch");
  EXPECT_EQ(component.info, "Still # pictures");
  ASSERT_TRUE(component.published);
  EXPECT_EQ(component.published->type, FourCC{'ccop'});
  EXPECT_EQ(component.published->bytes, std::vector<u8>({0, 0, 1, 2}));

  const Resource* codec = set.Find('cdci', -19131);
  ASSERT_TRUE(codec && codec->bytes.size() == sizeof(CodecTraits));
  EXPECT_EQ(codec->bytes[0], 4);
  EXPECT_EQ(reinterpret_cast<const CodecTraits*>(codec->bytes.data())->depthFlags, 0x460u);

  const Resource* strings = set.Find('STR#', 128);
  ASSERT_TRUE(strings);
  EXPECT_EQ(*StringInList(strings->bytes, 2), 0);
  EXPECT_EQ(StringInList(strings->bytes, 3)[1], 'T');
  EXPECT_EQ(StringInList(strings->bytes, 4), nullptr);
  EXPECT_EQ(StringInList(strings->bytes, 0), nullptr);
  EXPECT_EQ(set.Find('thui', 5)->bytes, std::vector<u8>({0, 1, 0xFF, 0xFE}));
}

TEST(ResourceText, NamesFileLineAndReasonOfWhatItCannotRead) {
  std::vector<std::string> problems;
  const ResourceSet set = ReadResourceText(R"(file "codecs/one.lmr"
strings 1 "kept"

strings 1 "again"
picture 3
file "codecs/two.lmr"
component 'imco' 'jpg' 'brnl' Dispatch "x"
codec 99999 "x"
strings 2 "open
  "belongs to it"
data 'thui' 5 012
strings 3 unquoted
codec 4 "a name that is longer than a codec may have"
)",
                                           "joined.lmr", &problems);
  EXPECT_EQ(set.resources.size(), 1u);
  EXPECT_EQ(problems, std::vector<std::string>({
                          "codecs/one.lmr:3: this type and id exist already, in codecs/one.lmr:1",
                          "codecs/one.lmr:4: there is no kind of entry picture",
                          "codecs/two.lmr:1: the subtype needs four characters",
                          "codecs/two.lmr:2: the id is not a number that fits: 99999",
                          "codecs/two.lmr:3: a quotation mark is not closed",
                          "codecs/two.lmr:4: the kind of entry is missing",
                          "codecs/two.lmr:5: data are pairs of hexadecimal digits, not 012",
                          "codecs/two.lmr:6: a text is missing",
                          "codecs/two.lmr:7: a codec's name has at most 31 characters",
                      }));
}
