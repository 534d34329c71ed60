/*
 * Runs the finder on simulated traces and compares its answers, mostly as text from TextOf. The
 * tests of WorkingStrategy run once for each of the strategies 1, 2 and 3. They cover traces that
 * grow piece by piece, copies, repeated use, events and refused input; the last test covers the
 * strategies that detect nothing.
 */
#include "qtx/chromatography/ChromPeakFinder.h"

#include <gmock/gmock.h>

#include <random>
#include <sstream>

#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/SmoothingParameter.h"
#include "qtx/testing/ElutionProfile.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Finder = CChromPeakFinder;

const SimulatedTrace kTrace(400, {{80, 5, 2e4}, {100, 4, 3e3}, {200, 4, 1e4, 8}, {310, 5, 8e3}},
                            {100.0, 0.2}, 4.0);

std::string TextOf(Finder& finder) {
  CChromPeakFinderResult result;
  CQTXError::ERRORCODES error;
  finder.GetResult(result, error);
  std::ostringstream text;
  // Seventeen significant digits tell any two different doubles apart, hence the precision asked
  // for here.
  text.precision(17);
  result.GetAsOstream(text);
  return text.str();
}

// Cuts times and intensities to the same length, as the finder gets them while a trace is still
// being recorded.
SimulatedTrace Beginning(std::size_t points) {
  SimulatedTrace trace = kTrace;
  trace.times.resize(points);
  trace.intensities.resize(points);
  return trace;
}

class WorkingStrategy : public testing::TestWithParam<int> {
 protected:
  Finder Make(CChromPeakFinderParameter parameter = {}) {
    // Holds for every finder made here, whatever the caller passes. A test that sets parameters
    // itself has to switch it on as well to get comparable answers.
    parameter.Set_UseLinearRegression(true);
    Finder finder(static_cast<Finder::STRATEGY_ID>(GetParam()));
    finder.SetParameter(parameter, error);
    return finder;
  }
  std::string Detect(Finder& finder, const SimulatedTrace& trace = kTrace) {
    finder.Detect(&trace.times, &trace.intensities, error);
    EXPECT_EQ(error, CQTXError::QTX_OK);
    return TextOf(finder);
  }

  CQTXError::ERRORCODES error;
};
INSTANTIATE_TEST_SUITE_P(ChromPeakFinder, WorkingStrategy, testing::Values(1, 2, 3));

TEST_P(WorkingStrategy, PiecesCopiesAndEarlyResultsChangeNothing) {
  CChromPeakFinderParameter parameter;
  parameter.Set_SmoothingWidth(3);
  parameter.Set_Segments({150, 260});
  Finder atOnce = Make(parameter), inPieces = Make(parameter);
  const std::string expected = Detect(atOnce);
  // The same trace once more, without a new start, must not change the answer.
  EXPECT_EQ(Detect(atOnce), expected);

  // The generator has its default seed, so the steps, between 1 and 40 points, are the same in
  // every run.
  std::mt19937 random;
  for (std::size_t points = 1; points < 400; points += 1 + random() % 40) {
    // Detect also fetches the result, so an early result is taken at each length before the trace
    // goes on.
    Detect(inPieces, Beginning(points));
    // The target starts with another strategy, so the assignment has to bring over the strategy
    // along with the state. The copy then finishes the trace at once, while the original goes on
    // in pieces.
    Finder copy(Finder::CHROM_FINDER_V4);
    copy = inPieces;
    EXPECT_EQ(Detect(copy), expected) << points;
  }
  EXPECT_EQ(Detect(inPieces), expected);
}

TEST_P(WorkingStrategy, AnswersLikeANewOneWhenUsedAgain) {
  CChromPeakFinderParameter other;
  other.Set_SmoothingWidth(6);
  other.Set_Segments({50});
  Finder used = Make(other), fresh = Make();
  // Fills the finder from a trace that is longer than kTrace and under other settings, so that
  // anything left over would show in the comparison below.
  Detect(used, SimulatedTrace(500, {}, {}, 300.0));

  CChromPeakFinderParameter parameter;
  parameter.Set_UseLinearRegression(true);
  used.SetParameter(parameter, error);
  used.Initialize(error);
  EXPECT_EQ(Detect(used), Detect(fresh));

  parameter.Set_ThreshSN(30.0);
  // This time without Initialize: new parameters after a detection must be enough to make the
  // finder answer like a new one.
  used.SetParameter(parameter, error);
  fresh = Make(parameter);
  EXPECT_EQ(Detect(used), Detect(fresh));

  const SimulatedTrace few(19, {ElutionProfile::OfHeight(9.3, 2, 1000)}, {100}, 5.0);
  fresh = Make(parameter);
  const std::string expected = Detect(fresh, few);
  // Setting equal parameters again must not change the answer either, here on a trace of only 19
  // points.
  fresh.SetParameter(parameter, error);
  EXPECT_EQ(Detect(fresh, few), expected);
}

TEST_P(WorkingStrategy, ReportsEventsWhileTheTraceGrows) {
  const SimulatedTrace trace(100, {ElutionProfile::OfHeight(50.3, 4, 1000)}, {10.0}, 0.0);
  const std::vector<float> x(trace.times.begin(), trace.times.end());
  const std::vector<float> y(trace.intensities.begin(), trace.intensities.end());
  CChromPeakFinderParameter parameter;
  parameter.Set_SlopeThreshold(1.0);
  Finder finder = Make(parameter);

  std::string story;
  bool isStart, isEnd, isApex;
  double time;
  // The trace grows by one point for each call, and an event is noted at the call that first
  // reports it.
  for (unsigned int count = 1; count <= x.size(); ++count) {
    finder.DetectEvents(x.data(), y.data(), count, error);
    if (!finder.Has_NewEvent(isStart, isEnd, isApex, time)) continue;
    // Only the end has no blank behind it, so the story matches just when each event comes once
    // and in this order.
    story += isStart ? "start " : isApex ? "apex " : "end";
    EXPECT_TRUE(!isApex || std::abs(time - 50.3) < 0.02) << time;
    // An event is reported once: the same points again bring nothing new.
    finder.DetectEvents(x.data(), y.data(), count, error);
    EXPECT_FALSE(finder.Has_NewEvent(isStart, isEnd, isApex, time));
  }
  EXPECT_EQ(story, "start apex end");
}

TEST_P(WorkingStrategy, RefusesWhatDoesNotFit) {
  Finder finder(static_cast<Finder::STRATEGY_ID>(GetParam()));
  const std::vector<double> none, two{1, 2}, notFinite{1, NAN};
  // No parameters have been set yet, so even fitting arrays are refused.
  finder.Detect(&two, &two, error);
  EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_NOTINIT);
  finder.SetParameter(CGaussParameter(), error);
  EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_WRONG_PARAMETERCLASS);
  CBaseLineResult wrong;
  finder.GetResult(wrong, error);
  EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_WRONG_RESULTCLASS);

  finder = Make();
  // Three ways to be refused next to two good times: another length, a value that is not finite,
  // and no array at all.
  for (const auto* y : {&none, &notFinite, static_cast<const std::vector<double>*>(nullptr)}) {
    finder.Detect(&two, y, error);
    EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_ARRAY);
  }
  CChromPeakFinderParameter negativeSlope, negativeNoise;
  negativeSlope.Set_SlopeThreshold(-50.0);
  negativeNoise.Set_Noise(-100.0);
  for (const auto& parameter : {negativeSlope, negativeNoise}) {
    Finder refusing = Make(parameter);
    refusing.Detect(&two, &two, error);
    EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_NOISE);
  }
  int status;
  CChromPeakFinderParameter negativeAtAPoint;
  // The function is 5 up to 1.9 and falls to -1 at 2, the second time of the trace. Unlike the
  // constant -100 above, this is accepted.
  negativeAtAPoint.Set_Noise(CFunction(CFunction::FM_LINEAR, {1, 1.9, 2}, {5, 5, -1}, status));
  Make(negativeAtAPoint).Detect(&two, &two, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  const float point = 0;
  // Plain pointers with a count of 0 are refused, whereas two empty vectors are accepted and give
  // a result without peaks.
  finder.Detect(&point, &point, 0, error);
  EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_ARRAY);
  EXPECT_EQ(Detect(finder, Beginning(0)), "Events:\nPeakList:\n");
}

TEST(ChromPeakFinder, OtherStrategiesDoNothing) {
  // A code that no detection here would give, so that it shows whether the idle finder writes to
  // it.
  CQTXError::ERRORCODES error = CQTXError::QTX_ALLOC;
  Finder idle(Finder::CHROM_FINDER_V4), unknown(Finder::STRATEGY_ID{7});
  idle.Detect(&kTrace.times, &kTrace.intensities, error);
  EXPECT_EQ(error, CQTXError::QTX_ALLOC);
  unknown.SetParameter(CChromPeakFinderParameter(), error);
  EXPECT_EQ(error, CQTXError::CHROMPEAKFINDER_NOTINIT);

  bool flag = true;
  double time = 1.0;
  // The idle finder leaves the arguments as they were, while the unknown strategy clears the flag.
  EXPECT_FALSE(idle.Has_NewEvent(flag, flag, flag, time));
  EXPECT_TRUE(flag);
  EXPECT_FALSE(unknown.Has_NewEvent(flag, flag, flag, time));
  EXPECT_FALSE(flag);
}

}  // namespace
}  // namespace ZELM::QTX
