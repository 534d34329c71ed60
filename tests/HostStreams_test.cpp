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

TEST(HostStreams, LendTheTextsNoLocaleAndKeepTheirFormat) {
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
  for (const auto& [name, write] : std::initializer_list<std::pair<const char*, Writer>>{
           {"elements", [](auto& out) { SharedTable()->PrintOut(out, false); }},
           {"block", [](auto& out) { CBuildingBlock(SharedTable()).PrintOut(out); }},
           {"values", [](auto& out) { CMassAnalyzer(SharedTable()).WriteMvValues(out); }},
           {"calibrator", [&](auto& out) { out << calibrator; }},
           {"patterns", [&](auto& out) { patterns.GetAsAscii(out, 1); }},
           {"patterns as XML", [&](auto& out) { patterns.GetAsXML(out, true); }},
           {"peak in time", [&](auto& out) { peak.GetAsOstream(out); }},
           {"event", [](auto& out) { CDetectionEvent(1234).GetAsOstream(out); }},
           {"settings",
            [](auto& out) { dump_parameter(out, {"a"}, {""}, {1234.5}, {0}, {0}, {1}); }},
           {"kernel", [&](auto& out) { out << kernel; }},
           {"clusters", [](auto& out) { CClusteringCentroid(0.5, {}, 1.0).PrintSolution(out); }},
           {"validation", [&](auto& out) { folds.PrintParameters(&out); }}}) {
    std::ostringstream plain, german;
    german.imbue(GermanLocale());
    write(plain);
    write(german);
    EXPECT_GT(plain.str().size(), 10u) << name;
    EXPECT_EQ(german.str(), plain.str()) << name;
    EXPECT_EQ(german.precision(), 6) << name;
    EXPECT_EQ(german.flags(), std::ostringstream().flags()) << name;
  }
}

}  // namespace
}  // namespace ZELM::QTX
