/*
 * Checks the text of a dump for two peaks that differ in their end border and in whether they have
 * a baseline.
 */
#include "qtx/peakfinding/PlotDumps_Peaks.h"

#include <gtest/gtest.h>

#include "qtx/peakfinding/PeakFinderResult.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

TEST(PeakPlot, DrawsBordersOnlyInsideTheSpectrum) {
  const internal::ScratchFolder folder;
  CPeakFinderResult peaks;
  // With three points, 2.9 is cut to the last index, 2, but 3.0 equals the size and is refused.
  for (const double end : {2.9, 3.0}) {
    tagPeakFinderResult& peak = peaks.GetResultRef().emplace_back();
    peak.Set_Mass(500);
    peak.Set_Intensity(100);
    peak.Set_StartIdx(0.7);
    peak.Set_EndIdx(end);
  }
  peaks.GetResultRef()[0].Set_Baseline(20);
  EXPECT_EQ(dump_peakFinderResult("plot", peaks, {499, 500, 501}, {21, 120, 22}), 1);
  // Only the first peak has a border line. Its start of 0.7 is cut to index 0, hence 499.
  EXPECT_EQ(folder.Read("plot"), "499 21\n501 22\n\n500 20\n500 120\n\n500 0.0\n500 100\n\n");
}

}  // namespace
}  // namespace ZELM::QTX
