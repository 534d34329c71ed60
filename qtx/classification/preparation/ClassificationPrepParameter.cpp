/*
 * Writes the settings of the simple and the area preparation as indented text for a report. Both
 * PrintParameters() methods start with the heading and their method, and leave the last line to
 * PrintOwnParameter() of the base class, which alone can read the private normalization. The area
 * text varies with its settings, so two small helpers choose the lines for recalibration and peak
 * width. Numbers outside an enumeration get a fallback text instead of an error.
 */
#include "qtx/classification/preparation/ClassificationPrepParameter.h"

#include <initializer_list>
#include <utility>

#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {
namespace {

using internal::FormatFixed;
using internal::Report;
using Area = CClassificationPrepParameterArea;

// The name of a mode that is counted from 1.
const char* NameOf(int mode, std::initializer_list<const char*> names, const char* ofOthers) {
  // The first test keeps 0 and negative modes from indexing before the list, and
  // std::cmp_less_equal compares the signed mode with the unsigned size without conversion. Of two
  // names, mode 2 gives the one at index 1, and mode 3 gives ofOthers.
  return mode >= 1 && std::cmp_less_equal(mode, names.size()) ? names.begin()[mode - 1] : ofOthers;
}

void PrintRecalibration(const Report& report, const Area& area) {
  if (!area.Get_UseReCalibration()) {
    report << "\tRecalibration: no\n";
  } else if (area.Get_MaximalPeakShift() > 0.0) {
    report << "\tRecalibration: yes, maximal peak shift "
           << FormatFixed(area.Get_MaximalPeakShift(), 2) << " Da.\n";
  } else {
    report << "\tRecalibration: yes (automatic determination of maximal peak shift)\n";
  }
}

void PrintPeakWidthApproach(const Report& report, const Area& area) {
  report << "\t used peak width determination approach \n";
  switch (area.Get_PeakWidthApproach()) {
    case Area::USER_PEAK_WIDTH:
      report << "\t User setting for peak width     : " << area.Get_PeakWidthValue() << "\n";
      break;
    case Area::USER_RESOLUTION:
      report << "\t User setting for peak resolution: " << area.Get_PeakWidthValue() << "\n";
      break;
    case Area::AUTOMATIC_PEAK_WIDTH:
      report << "\t Automatic peak width determination\n";
      break;
    case Area::ITERATIVE_RESOLUTIONS:
      // Only the two user approaches print their value; for the iterative ones the text names just
      // the method.
      report << "\t Iterative peak detection using multiple resolutions - combining results: \n";
      break;
    case Area::ITERATIVE_PEAK_WIDTHS:
      report << "\t Iterative peak detection using multiple peak width - combining results: \n";
      break;
    // Set_PeakWidthApproach() stores any approach unchecked when its value is above 0, so a number
    // cast to the enumeration can arrive here.
    default:
      report << "\t peak width approach undefined - shouldnt happen\n";
  }
}

}  // namespace

void CClassificationPrepParameter::PrintOwnParameter(std::ostream* const stream) const {
  // The order must follow NORMALIZATION_METHOD, since the position is the value less 1:
  // AUTO_SCALING, 3, takes the third name.
  const auto names = {"zero-one spectrum", "zero-one peak", "auto scaling", "none"};
  Report(stream) << "\tNormalization: " << NameOf(m_normalization, names, "not defined") << "\n";
}

void CClassificationPrepParameterSimple::PrintParameters(std::ostream* const stream) const {
  Report(stream) << "Data Prepatation Parameters:\n\tMethod: simple\n";
  PrintOwnParameter(stream);
}

void CClassificationPrepParameterArea::PrintParameters(std::ostream* const stream) const {
  const Report report(stream);
  report << "Data Prepatation Parameters:\n\tMethod: area calculation\n";
  PrintRecalibration(report, *this);
  report << "\tBaseline segment width: " << FormatFixed(m_segmentWidth, 2) << "\n";
  report << "\tSN threshold: " << FormatFixed(m_threshSN, 2) << "\n";
  report << "\tMinimal peak height: " << FormatFixed(m_relativeThreshold, 2)
         << " % of maximal peak\n";
  report << "\tCentroid over multiple peaks: " << (m_centroidMultiplePeaks ? "yes\n" : "no\n");
  report << "\tIntegration: "
         << NameOf(m_integrationType, {"end point level", "zero level"}, "undefined") << "\n";
  report << "\tBaseline: "
         << NameOf(m_baselineType, {"hierarchical baseline", "tophat baseline"}, "undefined")
         << "\n";
  // These settings keep their values while the approach is off, so they are printed only when it
  // is on. The one number m_ppm is either the bin size or the cut level, as m_binning decides.
  if (m_singlePeakApproach) {
    report << "\tSingle Peak Approach:\n";
    report << "\t  - " << (m_usePeakAreas ? "with peak areas\n" : "with area in bins\n");
    report << (m_binning ? "\t  - binnung using bin size "
                         : "\t  - agglomerative clustering using cut level ")
           << m_ppm << " ppm\n";
  }
  PrintPeakWidthApproach(report, *this);
  PrintOwnParameter(stream);
}

}  // namespace ZELM::QTX
