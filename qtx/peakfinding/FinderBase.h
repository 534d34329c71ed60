#pragma once

#include <vector>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/Result.h"
#include "qtx/foundation/internal/ClonePtr.h"

namespace ZELM::QTX {

class CFinderBaseImp;

// Finds the peaks of a spectrum, which is given by the intensities y of its data points and, for
// finders without calibrator, their positions x.
//
//   #include "qtx/filters/BaseLineParameter.h"
//   #include "qtx/peakfinding/PeakFinderResult.h"
//   #include "qtx/peakfinding/SumPeakFinderParameter.h"
//
//   CSumPeakFinderParameter settings;
//   settings.Set_Calibrator(calibrator);
//   CMedianBaseLineParameter baseline;  // without one there is no noise to compare the peaks with
//   settings.Set_BaseLineParameter(&baseline);
//   settings.Set_ThreshSN(3.0);
//   int error;
//   CFinderBase finder(CFinderBase::SUM_PEAK_FINDER);
//   finder.SetParameter(settings, error);
//   finder.Detect(&masses, &intensities, error);
//   CPeakFinderResult peaks;
//   finder.GetResult(peaks, error);
//
// The summation finder suits most profile spectra: it needs the width of the peaks and gets along
// with noise and uneven axes. The Murvek finder needs no width, and takes every maximum that stands
// out of a known noise. The standard finder also works without calibrator and noise. The enhanced
// finder separates peaks that overlap, where their width is known well. The correlation finder is
// for weak fragment spectra with peaks about 0.25 wide: it flattens their heights, and merges
// closer or much narrower ones, such as the isotopes of multiply charged ions.
//
// Each finder takes the parameter class of its own alone, keeps a copy, and may run any number of
// times. The error is 1 (QTX_OK) on success. An identifier that has no finder answers
// QTX_NO_IMPLEMENTATION. Exceptions reach the caller. Copies are independent. A finder belongs to
// one thread at a time.
class CFinderBase {
 public:
  // The finders, each with the class of its settings.
  enum STRATEGY_ID : int {
    STANDARD_FINDER = 1,       // CStandardFinderParameter
    KIRN_FINDER = 2,           // CKirnParameter: annotates isotope patterns in a profile
    SUM_PEAK_FINDER = 4,       // CSumPeakFinderParameter
    ENH_SUM_PEAK_FINDER = 5,   // CEnhSumPeakFinderParameter
    MURVEK_FINDER = 6,         // CMurvekPeakFinderParameter
    CORR_ENH_PEAK_FINDER = 7,  // CCorrEnhPeakFinderParameter
    KIRN2_FINDER = 9,          // CKirn2Parameter: removes isotopes
    // CSumPeakFinderParameter, whose noise may follow from the statistics of ions.
    SUM_PEAK_FINDER_ION_NOISE = 100,
  };

  explicit CFinderBase(STRATEGY_ID id);
  CFinderBase(const CFinderBase& other);
  CFinderBase& operator=(const CFinderBase& other);
  ~CFinderBase();

  STRATEGY_ID GetStrategyID() const { return m_id; }

  void SetParameter(const CParameter& parameter, int& error);

  // Finds all peaks. The intensities lose the baseline that the settings ask for, except with the
  // standard finder, which leaves them alone. That finder also takes the masses in x as they are.
  // The others take those of the calibrator, whatever x holds, and answer QTX_ARRAYSIZE when it has
  // gaps: then points are missing, as in exports without zeros.
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error);
  // Refines the peaks by a fit to the data, with masses in x. One whose fit is not plausible gets
  // the height 0. Some finders have no such fit and do nothing.
  void EnhanceResult(const std::vector<double>* x, const std::vector<double>* y, int& error);
  // Copies the peaks into a list of the caller's.
  void GetResult(CResult& result, int& error);

  // Keeps the spectrum, and then looks for single peaks near a mass. True when there is one; the
  // result then holds it.
  void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error);
  bool PointDetect(double mass, CResult& result, int& error);

 private:
  // The table of strategies names classes of later folders; it stands in
  // wiring/FinderStrategies.cpp.
  static std::unique_ptr<CFinderBaseImp> NewStrategy(STRATEGY_ID id);

  // Makes the strategy on first use. Null, with its error, when there is none.
  CFinderBaseImp* GetStrategy(int& error);

  STRATEGY_ID m_id;
  internal::ClonePtr<CFinderBaseImp> m_strategy;
};

}  // namespace ZELM::QTX
