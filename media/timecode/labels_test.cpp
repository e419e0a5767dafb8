/*
 * Checks the label arithmetic against a simple count and the display atom against shortened input.
 * The expected numbers come from walking or from literals, not from the functions under test.
 */
#include "media/timecode/labels.h"

#include <gtest/gtest.h>

#include "media/timecode/stored_forms.h"

namespace timecode {
namespace {

// Odd frames are tested as negative. Frame 0 is even, which matters because a label of minus zero
// would not compare equal.
TEST(TimecodeLabels, AgreeWithACounterThatWalksAWholeDay) {
  for (const Counting counting :
       {Counting{30, true}, {24, false}, {25, false}, {30, false}, {60, true}}) {
    i64 frame = 0, wrong = 0;
    for (i32 second = 0; second < 24 * 3600; ++second) {
      const bool drops = counting.dropsFrames && second % 60 == 0 && second % 600 != 0;
      for (i32 inSecond = drops ? 2 : 0; inSecond < counting.framesPerSecond; ++inSecond, ++frame) {
        const bool negative = frame % 2;
        const Label label{negative, second / 3600, second / 60 % 60, second % 60, inSecond};
        const i64 number = negative ? -frame : frame;
        wrong += LabelOf(number, counting) != label || FrameOf(label, counting) != number;
      }
    }
    EXPECT_EQ(wrong, 0) << +counting.framesPerSecond;
    // 2,592,000 places less two for each of 1,296 minutes.
    EXPECT_TRUE(counting.framesPerSecond != 30 || !counting.dropsFrames || frame == 2'589'408);
  }
}

TEST(TimecodeLabels, OneThatIsLeftOutCountsAsTheOneBefore) {
  for (const auto& [frames, frame] : {std::pair(0, 1799), {1, 1799}, {2, 1800}})
    EXPECT_EQ(FrameOf({.minutes = 1, .frames = frames}, {30, true}), frame);
}

TEST(TimecodeDisplayAtom, TakesOnlyWhatLiesWithinItAndItsHandle) {
  const Display display{-2, 3, 1, 5000, 0x1234, {1, 2, 3}, {4, 5, 6}, "Letters"};
  std::vector<u8> atom = DisplayAtomOf(display);
  ASSERT_EQ(atom.size(), 40u);
  // A display needs 32 bytes; its name appears only when all 40 are there.
  for (std::size_t size = 0; size <= atom.size(); ++size) {
    const auto read = ReadDisplayAtom(std::span(atom).first(size));
    ASSERT_EQ(read.has_value(), size >= 32);
    EXPECT_EQ(read && !read->fontName.empty(), size == 40);
  }
  // The size 5000 comes back limited to 2000.
  EXPECT_EQ(ReadDisplayAtom(atom),
            (Display{-2, 3, 1, 2000, 0x1234, {1, 2, 3}, {4, 5, 6}, "Letters"}));
  // The atom now claims one byte less than its name needs, though the handle still holds it.
  atom[3] = 39;
  EXPECT_EQ(ReadDisplayAtom(atom)->fontName, "");
}

}  // namespace
}  // namespace timecode
