// Texts written to streams that a host has set up in its own way.

#include <gtest/gtest.h>

#include <functional>
#include <sstream>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/chemistry/BuildingBlock.h"
#include "qtx/chromatography/ChromPeakRecord.h"
#include "qtx/chromatography/DetectionEvent.h"
#include "qtx/classification/CrossvalidationParameter.h"
#include "qtx/classification/clustering/ClusteringCentroid.h"
#include "qtx/classification/methods/ClassificationKernelParameter.h"
#include "qtx/datainput/PlotDumps.h"
#include "qtx/isotopes/MassAnalyzer.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/testing/GermanLocale.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// Runs each writer twice, on a plain stream and on one with a German locale, where 1234.5 would
// come out as 1.234,5. Both texts must agree, so a writer has to set the locale aside and put it
// back. Values such as 1234.5 show up digit grouping as well as the decimal comma.
TEST(HostStreams, LendTheTextsNoLocaleAndKeepTheirPrecision) {
  tagKirnFinderResult pattern;
  pattern.Set_Mass(1234.5);
  pattern.Set_Intensity(1e5);
  CKirnResult patterns;
  patterns.push_back_PeakItem(pattern);
  tagChromPeakFinderResult peak;
  peak.Set_RetTime(1234.5);
  CClassificationKernelParameter kernel;
  kernel.SetRadialBasisFunctionKernel(0.5);
  CCrossvalidationParameter folds;
  folds.Set_K_Fold_CrossValidation(1234);
  const CCalibrator calibrator(CTOFCalibrationConstants(1234.0, 0.5, 1.5, 2.5, 3.5));

  using Writer = std::function<void(std::ostream&)>;
  struct Text {
    const char* name;
    // A stream starts with 6; another number in the table is what the writer sets for its own
    // output and leaves behind, as the calibrator does with 18.
    int precision;  // that the stream keeps
    Writer write;
  };
  const std::locale germany = GermanLocale();
  for (const auto& [name, precision, write] : std::initializer_list<Text>{
           {"elements", 14, [](auto& out) { SharedTable()->PrintOut(out, false); }},
           {"block", 6, [](auto& out) { CBuildingBlock(SharedTable()).PrintOut(out); }},
           {"values", 6, [](auto& out) { CMassAnalyzer(SharedTable()).WriteMvValues(out); }},
           {"calibrator", 18, [&](auto& out) { out << calibrator; }},
           {"patterns", 4, [&](auto& out) { patterns.GetAsAscii(out, 1); }},
           {"patterns as XML", 12, [&](auto& out) { patterns.GetAsXML(out, true); }},
           {"peak in time", 6, [&](auto& out) { peak.GetAsOstream(out); }},
           {"event", 6, [](auto& out) { CDetectionEvent(1234).GetAsOstream(out); }},
           {"settings", 1,
            [](auto& out) { dump_parameter(out, {"a"}, {""}, {1234.5}, {0}, {0}, {1}); }},
           {"kernel", 6, [&](auto& out) { out << kernel; }},
           {"clusters", 6, [](auto& out) { CClusteringCentroid(0.5, {}, 1.0).PrintSolution(out); }},
           {"validation", 6, [&](auto& out) { folds.PrintParameters(&out); }}}) {
    std::ostringstream plain, german;
    // Set before writing and on this stream alone, so plain stays the reference.
    german.imbue(germany);
    write(plain);
    write(german);
    // Two empty texts would be equal as well; this makes sure that something was written.
    EXPECT_GT(plain.str().size(), 10u) << name;
    EXPECT_EQ(german.str(), plain.str()) << name;
    EXPECT_EQ(german.precision(), precision) << name;
    // The host's locale has to be back in place after the call.
    EXPECT_EQ(german.getloc(), germany) << name;
  }
}

}  // namespace
}  // namespace ZELM::QTX
