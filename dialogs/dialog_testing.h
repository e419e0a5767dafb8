#pragma once

#include <functional>
#include <map>
#include <source_location>
#include <string>
#include <vector>

#include "dialogs/layout_testing.h"
#include "standin/host_testing.h"

// For a HostTest that uses a dialog. All of this is posted first, and happens in its order inside
// the call that opens the dialog:
//
//   Do("5=JPEG 16=12.5 Tab");
//   ExpectItems({{5, R"(popup "JPEG")"}, {18, R"(check "Key frames" off dimmed)"}, {6, "hidden"}});
//   Do("1");
//   EXPECT_EQ(CallStdCompressionRequestImageSettings(settings), kSuccess);
//
// standin/dialog_orders.h has the steps, the descriptions of items, raw events, cursor and beeps.

// The layout is checked before each step.
void Do(const std::string& steps);
// The layout is checked here too.
void Look(std::function<void(Dialog)> look,
          std::source_location where = std::source_location::current());
void ExpectItems(std::map<i16, std::string> descriptions,
                 std::source_location where = std::source_location::current());
// Forgets what was posted, for a run that may end early, as in FailEachAllocation.
void DropInput();

// The A R G B bytes of a part of the window, row by row; without a rectangle all of it.
std::vector<u8> PixelsOf(Dialog dialog, const Rect* part = nullptr);

// A resource file of a test's own, open and current while this lives.
class TestResources {
 public:
  explicit TestResources(const char* text);
  ~TestResources();
  TestResources(const TestResources&) = delete;
  TestResources& operator=(const TestResources&) = delete;

 private:
  ResFile file_;
};
