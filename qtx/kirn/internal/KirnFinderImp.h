#pragma once

#include <optional>
#include <vector>

#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/kirn/internal/KirnP_AbInitioBaseline.h"
#include "qtx/kirn/internal/KirnP_DetectPeaks.h"
#include "qtx/kirn/internal/KirnP_KirnPeak.h"
#include "qtx/kirn/internal/KirnP_PeakFit.h"
#include "qtx/kirn/internal/KirnSettings.h"
#include "qtx/kirn/internal/detect/RecordsByMass.h"
#include "qtx/kirn/internal/detect/Saturation.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"

namespace ZELM::QTX {

// The finder that annotates isotope patterns; CKirnParameter is its manual. It works in four steps:
// baseline and noise; a loop over the candidates; and for each candidate the search for charge and
// monoisotopic peak, and the fit. No run depends on one before it.
class CKirnFinderImp : public CFinderBaseImp {
 public:
  CKirnFinderImp() = default;
  // Copies have the settings, the result and the prepared spectrum, and nothing of the last run.
  CKirnFinderImp(const CKirnFinderImp& other) : CFinderBaseImp() { *this = other; }
  CKirnFinderImp& operator=(const CKirnFinderImp& other);
  CKirnFinderImp* Clone() const override { return new CKirnFinderImp(*this); }

  void SetParameter(const CParameter& parameter, int& error) override;
  void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  void Detect(std::vector<double>* x, std::vector<double>* y, int& error) override;
  bool PointDetect(double mass, CResult& result, int& error) override;
  void GetResult(CResult& result, int& error) override;

  // What the steps work on during a run.
  CKirnParameter m_parameter;
  internal::KirnSettings m_runSettings;
  std::optional<CKirnInputData> InputData;
  std::vector<double>* m_pXValues = nullptr;
  std::vector<double>* m_pYValues = nullptr;
  CKirnResult m_result;
  internal::RecordsByMass m_accepted;  // the records of the result, while the loop adds to them
  // Of the current candidate: the series that it belongs to, which is the candidate alone until the
  // third step has searched, and the record that the fourth step makes of it.
  internal::IsotopeSeries m_series;
  tagKirnFinderResult m_actualPeak;

  CKirnP_AbInitioBaseline m_abInitioBaseline;
  CKirnP_DetectPeaks m_detectPeaks;
  CKirnP_KirnPeak m_kirnPeak;
  CKirnP_PeakFit m_peakFit;

 private:
  struct Spectrum {
    std::vector<double> x, y;
  };

  int Run(const internal::KirnSettings& settings, std::vector<double>* x, std::vector<double>* y);
  int PrepareRun(const CCalibrator& calibrator);
  int RemoveChemicalNoise();
  int DoKirnStd(const std::vector<internal::Plateau>& saturated);

  internal::KirnSettings m_settings;
  CCalibrator m_calibrator;  // of the run, which sets its limits and may leave an error in it
  std::optional<Spectrum> m_prepared;
};

}  // namespace ZELM::QTX
