/*
 * Checks that a facade built with an id that has no strategy can still be made, copied and asked
 * for its id, while its other operations answer QTX_NO_IMPLEMENTATION instead of doing any work.
 */
#include "qtx/peakfinding/FinderBase.h"

#include <gtest/gtest.h>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX {
namespace {

TEST(FinderBase, AnswersThatAnUnknownFinderIsNotImplemented) {
  for (const int id : {0, 3, 8, 99, 101, -4}) {
    CFinderBase finder(static_cast<CFinderBase::STRATEGY_ID>(id));
    const auto expectRefusal = [](auto call) {
      // Starts from QTX_OK for each call, so an operation that leaves the code untouched fails the
      // check.
      int error = CQTXError::QTX_OK;
      call(error);
      EXPECT_EQ(error, CQTXError::QTX_NO_IMPLEMENTATION);
    };
    std::vector<double> x{1.0}, y{1.0};
    CPeakFinderResult peaks;
    expectRefusal([&](int& error) { finder.SetParameter(CMedianBaseLineParameter(), error); });
    expectRefusal([&](int& error) { finder.Detect(&x, &y, error); });
    expectRefusal([&](int& error) { finder.EnhanceResult(&x, &y, error); });
    expectRefusal([&](int& error) { finder.GetResult(peaks, error); });
    expectRefusal([&](int& error) { finder.PreparePointDetect(&x, &y, error); });
    expectRefusal([&](int& error) { EXPECT_FALSE(finder.PointDetect(1.0, peaks, error)); });
    EXPECT_EQ(CFinderBase(finder).GetStrategyID(), id);
  }
}

}  // namespace
}  // namespace ZELM::QTX
