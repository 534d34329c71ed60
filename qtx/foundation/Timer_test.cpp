/*
 * Runs timers over short sleeps and checks their totals and printed text. A sleep may last longer
 * than asked, so the totals are held against lower bounds, and the expected text is built from the
 * measured total.
 */
#include "qtx/foundation/Timer.h"

#include <gmock/gmock.h>

#include <chrono>
#include <sstream>
#include <thread>

#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

std::string Printed(const CTimer& timer) {
  std::ostringstream stream;
  stream << timer;
  return stream.str();
}

void RunBriefly(CTimer& timer) {
  timer.Start();
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  timer.Stop();
}

TEST(Timer, AddsUpItsRuns) {
  CTimer timer;
  EXPECT_EQ(Printed(timer), "0.0000000000s");
  RunBriefly(timer);
  RunBriefly(timer);
  // Whole milliseconds suffice here: a run of at least 5 ms crosses at least five of them, so two
  // give 10 / 1000.0 or more.
  EXPECT_GE(timer.Total(), 0.010);
  EXPECT_EQ(timer.Usr(), timer.Total());
  EXPECT_EQ(timer.Sys(), timer.Total());
  EXPECT_EQ(Printed(timer), FormatFixed(timer.Total(), 10) + "s");
  timer.Reset();
  EXPECT_EQ(timer.Total(), 0.0);
}

TEST(Timer, CountsCyclesOrNothing) {
  CTimer cycles(CTimer::TIMER_CYCLES), nothing(CTimer::TIMER_TYPE(2));
  RunBriefly(cycles);
  RunBriefly(nothing);
  EXPECT_GT(cycles.Total(), 0.0);
  EXPECT_EQ(Printed(cycles), FormatFixed(cycles.Total(), 10));
  EXPECT_EQ(nothing.Total(), 0.0);
  EXPECT_EQ(Printed(nothing), "");
}

}  // namespace
}  // namespace ZELM::QTX
