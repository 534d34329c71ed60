#pragma once

namespace ZELM::QTX {

// The orders of a peak list. Peak lists and the settings of peak finders derive from it, so that
// CPeakFinderResult::SORT_MASS_ASC and CBaseFinderParameter::SORT_MASS_ASC are the same.
class CPeakOrder {
 public:
  // DESC has the largest value first, ASC the smallest. A peak that lacks the value comes last.
  enum ENUM_SORTCRITERIA : int {
    SORT_MASS_DESC = 0,
    SORT_MASS_ASC = 1,
    SORT_AREA_DESC = 2,
    SORT_AREA_ASC = 3,
    SORT_INTENSITY_DESC = 4,
    SORT_INTENSITY_ASC = 5,
    SORT_SNRATIO_DESC = 6,  // the signal-to-noise ratio
    SORT_SNRATIO_ASC = 7,
    SORT_GOODNESS_DESC = 8,  // how well a peak or isotope pattern fits the data
    SORT_GOODNESS_ASC = 9,
    SORT_DOUBLEINDEX_DESC = 10,  // the position in the spectrum, counted in data points
    SORT_DOUBLEINDEX_ASC = 11,
  };
};

}  // namespace ZELM::QTX
