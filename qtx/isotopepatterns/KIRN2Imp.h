#pragma once

#include <boost/shared_ptr.hpp>
#include <memory>
#include <vector>

#include "qtx/isotopepatterns/Kirn2Parameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"

namespace ZELM::QTX {

// Deisotoping: one peak for each isotope pattern, with its charge, its monoisotopic m/z and, as
// goodness, a reliability from 0 to 1; and the compounds behind the charge states. It takes the
// largest peak first and subtracts its pattern, so that weak patterns under strong ones are found.
//
// It is the strategy behind CFinderBase::KIRN2_FINDER, and is used directly for peak lists:
//
//   CKirn2Parameter settings;
//   settings.Set_Calibrator(calibrator);
//   CKIRN2Imp finder;
//   int error;
//   finder.SetParameter(settings, error);
//   CQTXError::ERRORCODES code;
//   finder.Detect(nullptr, nullptr, 0, peakList, code);
//   CKirnResult patterns;
//   finder.GetResult(patterns, error);
//
// A profile comes back without the patterns found, that of a time-of-flight instrument also without
// its baseline. A detection that fails leaves the result of the one before.
class CKIRN2Imp : public CFinderBaseImp {
 public:
  CKIRN2Imp();
  CKIRN2Imp(const CKIRN2Imp& other);
  CKIRN2Imp& operator=(const CKIRN2Imp& other);
  ~CKIRN2Imp() override;
  CKIRN2Imp* Clone() const override { return new CKIRN2Imp(*this); }

  void SetParameter(const CParameter& parameter, int& error) override;
  // Finds its peaks in a profile by the number of the data point. KIRN_DATAVECTORS unless there are
  // m/z values and an intensity for each; QTX_ARRAYSIZE when the m/z values have gaps, because
  // these are no profile but lines, or because points are missing. The latter is so in exports
  // without zeros: find the peaks with CFinderBase::STANDARD_FINDER, which takes the m/z values as
  // they are, and give their list to the other form.
  void Detect(std::vector<double>* mzValues, std::vector<double>* intensities, int& error) override;
  // Works on the peak list, which needs masses, intensities, widths and signal-to-noise ratios in
  // any order. The profile of `count` points may then be null, and stays as it is when points are
  // missing. An empty pointer receives the peaks that the finder picks from the profile.
  void Detect(double* mzValues, double* intensities, unsigned int count,
              boost::shared_ptr<CBasePeakFinderResult>& peakList, CQTXError::ERRORCODES& error);
  // Into a CKirnResult or a CPeakFinderResult.
  void GetResult(CResult& result, int& error) override;

  // These answer QTX_NO_IMPLEMENTATION.
  void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  bool PointDetect(double mass, CResult& result, int& error) override;

 private:
  CKirn2Parameter m_parameter;
  CKirnResult m_result;
  std::unique_ptr<CDeisotoping<double, double>> m_engine;  // made by the first detection
};

}  // namespace ZELM::QTX
