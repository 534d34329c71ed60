#pragma once

#include <memory>
#include <vector>

#include "qtx/peakfinding/Area.h"

namespace ZELM::QTX {

class CAreaWidthImp;
class CCalibrator;
class CPeakFinderResult;

// Completes peaks whose positions are known: finds where each begins and ends in the spectrum, its
// area in units of intensity times mass, and its full width at half maximum.
//
// The limits come from the derivative of the intensities, a difference of sums over a number of
// data points. These summation widths belong to segments of the spectrum, as
// CCalibrationTools::CalcPointWidth() delivers them; half the width of a peak is a good choice.
//
// An object keeps memory for the next spectrum. It belongs to one thread at a time; copies are
// independent.
class CAreaWidth {
 public:
  // Any other number means STEADY_FLANKS.
  enum ENUM_STRATEGY : int {
    STEADY_FLANKS = 0,      // the width is taken where the data first fall to half their height
    SHOULDERED_FLANKS = 1,  // also beyond shoulders, at half the intensity noted for the peak
    LEVEL5_LIMITS = 2,      // the same between limits at 5% of the steepest slope
  };

  explicit CAreaWidth(ENUM_STRATEGY strategy = STEADY_FLANKS);
  CAreaWidth(const CAreaWidth& other);
  CAreaWidth& operator=(const CAreaWidth& other);
  virtual ~CAreaWidth();

  ENUM_STRATEGY GetStrategyID() const { return m_strategyID; }
  int GetErrorCode() const { return 1; }  // failures are told by the operation alone

  // Sets the limits of all peaks, and their areas and widths where wanted and possible. The peaks
  // need their data point, fractional index and mass, for the width also their intensity. A list
  // without order ends up in that of ascending masses.
  //
  // The error is 1 (QTX_OK) on success. Without intensities, with a peak outside them and without
  // masses it is AREAWIDTH_INIT, and no peak changes.
  void FindAreaAndWidth(const CCalibrator& calibrator, const std::vector<double>* intensities,
                        CPeakFinderResult* peaks, int& error,
                        const std::vector<unsigned int>& segmentBounds,
                        const std::vector<unsigned int>& segmentWidths, bool computeAreas,
                        bool computeWidths, CArea::ENUM_LEVELBASELINE levelRule,
                        CArea::ENUM_STRATEGY areaStrategy);

 private:
  ENUM_STRATEGY m_strategyID;
  std::unique_ptr<CAreaWidthImp> m_strategy;  // made on first use
};

}  // namespace ZELM::QTX
