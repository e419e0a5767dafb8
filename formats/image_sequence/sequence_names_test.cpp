/*
 * Checks file names from a table of targets, frame counts and numbers, one SequenceNames for each
 * row.
 */
#include "formats/image_sequence/sequence_names.h"

#include <gtest/gtest.h>

using image_sequence::SequenceNames;

TEST(SequenceNames, NumberAndExtension) {
  // Of 62 units, the space, three digits and "png" leave 55 for the front: 54 x and the y. The
  // film clapper takes two units, 54 and 55, so it would be split and is dropped whole.
  const std::u16string long54(54, u'x');
  const struct {
    std::u16string target;
    i64 frames;
    bool space;
    FourCC extension;
    // May exceed the count of frames: image 2 of 1 still gets a number, so it cannot replace
    // "Clip.png".
    i64 number;
    std::u16string name;
  } cases[] = {
      {u"Clip.mov", 3, true, 'png ', 2, u"Clip 2.png"},
      {u"Clip.mov", 120, true, 'PNG\0', 1, u"Clip 001.png"},
      {u"Clip.mov", 120, false, 'TIFF', 120, u"Clip120.tiff"},
      {u"Clip.mov", 1, true, 'png ', 1, u"Clip.png"},
      {u"Clip.mov", 1, true, 'png ', 2, u"Clip2.png"},
      {u"Clip", 0, true, 0, 12, u"Clip 12"},
      {u"a.b.mov", 65537, true, 'png ', 7, u"a.b 00007.png"},
      {u"100%d %@.mov", 2, true, 'png ', 1, u"100%d %@ 1.png"},
      {long54 + u"yz.mov", 100, true, 'png ', 5, long54 + u"y 005.png"},
      {long54 + u"\U0001F3AC.mov", 100, true, 'png ', 5, long54 + u" 005.png"},
  };
  for (const auto& test : cases)
    EXPECT_TRUE(
        SequenceNames(test.target, test.frames, test.space, test.extension).Of(test.number) ==
        test.name)
        << "case " << &test - cases;
}
