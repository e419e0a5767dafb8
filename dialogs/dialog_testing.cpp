#include "dialogs/dialog_testing.h"

#include <deque>

#include "host/offscreens.h"
#include "host/rectangles.h"
#include "host/resources.h"

namespace {

struct PostedLook {
  std::function<void(Dialog)> look;
  std::source_location where;
};

void TakeLook(Dialog dialog, void* refCon) {
  const PostedLook& posted = *static_cast<PostedLook*>(refCon);
  const testing::ScopedTrace trace(posted.where.file_name(), posted.where.line(), "this look");
  ExpectSoundLayout(dialog);
  posted.look(dialog);
}

}  // namespace

void Do(const std::string& steps) {
  EXPECT_STREQ(StandInPostSteps(steps.c_str(), ExpectSoundLayout), "");
}

void Look(std::function<void(Dialog)> look, std::source_location where) {
  static std::deque<PostedLook> all;  // nobody tells when the queue drops one
  StandInPostLook(TakeLook, &all.emplace_back(PostedLook{std::move(look), where}));
}

void ExpectItems(std::map<i16, std::string> descriptions, std::source_location where) {
  Look(
      [descriptions](Dialog dialog) {
        for (const auto& [item, description] : descriptions)
          EXPECT_EQ(StandInDescribeItem(dialog, item), description) << "item " << item;
      },
      where);
}

void DropInput() {
  CString ignored;
  StandInEndInput(&ignored);
}

std::vector<u8> PixelsOf(Dialog dialog, const Rect* part) {
  const PixMap& map = **HostOffscreenPixmap(dialog);
  const Rect rect = Intersection(part ? *part : map.bounds, map.bounds);
  std::vector<u8> pixels;
  for (i32 y = rect.top; y < rect.bottom && !IsEmpty(rect); ++y) {
    const u8* row = static_cast<const u8*>(map.base) + y * HostPixmapRowBytes(&map);
    pixels.insert(pixels.end(), row + 4 * rect.left, row + 4 * rect.right);
  }
  return pixels;
}

TestResources::TestResources(const char* text) {
  CString problems;
  file_ = StandInOpenResourceText(text, "the test's resources", &problems);
  EXPECT_STREQ(problems, "");
}

TestResources::~TestResources() { HostResourceFileClose(file_); }
