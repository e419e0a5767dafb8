/*
 * Checks the estimates of ClientTimes with a table of clients that tell their times differently.
 * Each case feeds its answers in order to a new estimator and looks at the result only after the
 * last one.
 */
#include "export/video/client_times.h"

#include <gtest/gtest.h>

#include <vector>

namespace exporting {
namespace {

TEST(ClientTimes, KnowWhenAPictureEndsWhateverItsClientTells) {
  constexpr bool kSame = true;
  const struct {
    const char* name;
    // Each lists the time of the request, the begin and the duration as told, and whether the
    // picture looks like the last one.
    std::vector<ClientTimes::Answer> answers;
    // They differ where the begin stays uncertain. In "a number", the begin 2 lies before the
    // previous request at 420 and is not believed. The picture may have begun at 401, where the
    // one before ended, or at its request at 830, so its end lies between 801 and 1230.
    i64 end, earliestEnd;
    // True where a picture outlasts its word: told to begin at 40 and last 40, it is still there
    // at 80.
    bool hadEnded = false;
  } cases[] = {
      {"begins", {{0, 0, 400}, {420, 400, 400}}, 800, 800},
      {"the request, and what is left", {{0, 0, 400}, {420, 420, 380}}, 800, 780},
      {"what is left", {{0, 0, 400}, {200, 0, 200, kSame}, {420, 0, 380}}, 800, 780},
      {"durations", {{0, 0, 400}, {420, 0, 400}}, 800, 800},
      {"a number", {{0, 0, 400}, {420, 1, 400}, {830, 2, 400}}, 1230, 801},
      {"more behind a cut", {{0, 0, 400}, {200, 200, 500, kSame}, {720, 720, 380}}, 1100, 780},
      {"durations of a fade", {{0, 0, 40}, {80, 0, 40}, {120, 0, 400}}, 520, 480},
      {"the nearest frame", {{0, 0, 40}, {30, 40, 3000}, {3030, 40, 3000, kSame}}, 3040, 3040},
      {"it stays for a moment", {{0, 0, 400}, {420, 0, 400}, {810, 0, 400, kSame}}, 800, 800},
      {"the next one is equal", {{0, 0, 400}, {420, 0, 400}, {830, 0, 400, kSame}}, 1200, 1200},
      {"and so are more", {{0, 0, 400}, {410, 0, 400, kSame}, {800, 0, 400, kSame}}, 1200, 1200},
      {"but not for ever",
       {{0, 0, 400},
        {410, 0, 400, kSame},
        {820, 0, 400},
        {1230, 0, 400},
        {1640, 0, 400},
        {2010, 0, 400, kSame}},
       2000,
       2000},
      {"more may follow soon",
       {{0, 0, 400}, {410, 0, 400, kSame}, {820, 0, 400}, {1230, 0, 400}, {1620, 0, 400, kSame}},
       2000,
       2000},
      {"it goes on", {{0, 0, 40}, {40, 40, 40}, {80, 40, 40, kSame}}, 80, 80, true},
      {"it goes on, drawn anew", {{0, 0, 40}, {40, 40, 40}, {80, 40, 40}}, 80, 80, true},
      {"nothing is left", {{0, 0, 40}, {40, 0, 0, kSame}}, 40, 40, true},
      {"begins behind equal pictures",
       {{0, 0, 60}, {60, 0, 50, kSame}, {110, 0, 770}, {886, 880, 31}},
       911,
       911},
      {"an equal slide", {{0, 0, 400}, {400, 0, 417}, {817, 0, 417, kSame}}, 1234, 1234},
      {"stills of one length", {{0, 0, 400}, {400, 0, 400, kSame}}, 800, 800},
      {"frames of one length", {{0, 0, 41}, {41, 41, 41, kSame}}, 82, 82},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Hear builds on all earlier answers, so cases must not share an estimator. The scale makes
    // the numbers milliseconds.
    ClientTimes times(1000);
    for (const ClientTimes::Answer& answer : c.answers) times.Hear(answer);
    EXPECT_EQ(times.End(), c.end);
    EXPECT_EQ(times.EarliestEnd(), c.earliestEnd);
    EXPECT_EQ(times.HadEnded(), c.hadEnded);
  }
}

}  // namespace
}  // namespace exporting
