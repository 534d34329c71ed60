#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/Result.h"
#include "qtx/peakfinding/PeakOrder.h"

namespace ZELM::QTX {

class CCalibrator;

// A list of peaks, whichever way it keeps them: as records (CPeakFinderResult) or as columns
// (CSumPeakFinderResult). Peaks are counted from 0. The X value of a peak is its mass.
//
// The filters at the end thin out any list; the peaks that stay keep their order.
class CBasePeakFinderResult : public CResult, public CPeakOrder {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  virtual unsigned int Size() const = 0;
  virtual void Resize(unsigned int count) = 0;
  virtual void Clear() = 0;

  // The order that was last asked for, and whether the peaks are in it. The setters only note it.
  virtual void SetSortCriteria(ENUM_SORTCRITERIA order) = 0;
  virtual ENUM_SORTCRITERIA GetSortCriteria() const = 0;
  virtual void SetSorted(bool isSorted) = 0;
  virtual bool IsSorted() const = 0;
  // Whether the list has the values that the noted order needs.
  virtual bool SortCriteriaAvailable() const = 0;

  // Sorts the list, or keeps the first `count` peaks of the order. Peaks without the value come
  // last, equal ones keep their order. False when the list can't be sorted that way.
  virtual bool Sort(ENUM_SORTCRITERIA order) = 0;
  virtual bool PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) = 0;

  // Removes the peaks with these indices, which end up sorted and without repeats.
  // PEAKFINDERRESULT_INVALIDINDEX when there is no such peak; the list then stays as it is.
  virtual ERRORCODES EraseIndexedPeaks(std::vector<unsigned int>& indices);
  virtual void OverwritePeakAttributes(unsigned int source, unsigned int destination) = 0;

  // One value of one peak. NaN when the peak or the value is missing; what is written to a peak
  // that doesn't exist is lost.
  virtual double Get_XValue(unsigned int i) const = 0;
  virtual void Set_XValue(unsigned int i, double mass) = 0;
  virtual double Get_Width(unsigned int i) const = 0;
  virtual void Set_Width(unsigned int i, double width) = 0;
  virtual double Get_Intensity(unsigned int i) const = 0;
  virtual void Set_Intensity(unsigned int i, double intensity) = 0;
  virtual double Get_Area(unsigned int i) const = 0;
  virtual void Set_Area(unsigned int i, double area) = 0;
  virtual double Get_SNRatio(unsigned int i) const = 0;
  virtual void Set_SNRatio(unsigned int i, double ratio) = 0;

  // One value of all peaks; nothing when the list lacks it. Writing changes the numbers of as many
  // peaks as there are values, but never makes a value known.
  virtual ERRORCODES Get_XValues(std::vector<double>& masses) const = 0;
  virtual void Set_XValues(const std::vector<double>& masses) = 0;
  virtual ERRORCODES Get_Widths(std::vector<double>& widths) const = 0;
  virtual void Set_Widths(const std::vector<double>& widths) = 0;
  virtual ERRORCODES Get_Intensities(std::vector<double>& intensities) const = 0;
  virtual void Set_Intensities(const std::vector<double>& intensities) = 0;
  virtual ERRORCODES Get_Areas(std::vector<double>& areas) const = 0;
  virtual void Set_Areas(const std::vector<double>& areas) = 0;
  virtual ERRORCODES Get_SNRatios(std::vector<double>& ratios) const = 0;
  virtual void Set_SNRatios(const std::vector<double>& ratios) = 0;

  // Reads the intensities at both ends of every peak from those of the spectrum.
  virtual void SetEndPointIntensity(const std::vector<double>* intensities) = 0;

  // Removes the peaks that are weak beside a stronger one, at most halfWindow away: those below
  // `percent` of its intensity. With a neighbourFactor above 0 the threshold falls with the
  // distance, and peaks stand that are by this factor higher than both their neighbours.
  virtual ERRORCODES ApplyLocalRelativeThreshold(double halfWindow, double percent,
                                                 double neighbourFactor);

  // Removes the side peaks that Fourier transforms leave beside strong peaks. How high they are is
  // learned from the strongest peaks of the list. Calibrators other than those of ICR instruments
  // give CALIBRATOR_PARAMETER.
  virtual ERRORCODES ApplyFTMSPeakFilter(const CCalibrator& calibrator, double halfWindow);

  // The second generation also sweeps away very small peaks, and removes the third harmonics of
  // strong peaks. It cannot tell a side peak from a weak ion of that height beside a strong one: in
  // crowded mixtures it costs a tenth of the clear peaks and more. Side peaks are removed unless
  // sidePeakStage is 0. The presets 0, 3 and 4 stand for windows of 1.5, 0.25 and 0.15; with any
  // other the window given counts. The last four numbers mean nothing.
  virtual ERRORCODES ApplyFTMSPeakFilterV2(const CCalibrator& calibrator, double window,
                                           int sidePeakStage, int windowPreset, double, double,
                                           double, double);

 protected:
  CBasePeakFinderResult() = default;
  CBasePeakFinderResult(const CBasePeakFinderResult&) = default;
  CBasePeakFinderResult& operator=(const CBasePeakFinderResult&) = default;
};

}  // namespace ZELM::QTX
