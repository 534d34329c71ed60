#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/spectraseq/ICalibSSA.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"

namespace ZELM::QTX {

// A run after its lock-mass calibration. Lock peaks that were missing between two spectra that had
// them are interpolated, and count like those found.
class CSequenceLockMassResult
    : public internal::FilterResultKind<CSequenceLockMassResult, CResult::SEQUENCE_LOCK_MASS_RESULT,
                                        CQTXError::SEQUENCE_WRONG_RESULTCLASS> {
 public:
  using Calibrators = std::vector<boost::shared_ptr<CCalibrator>>;
  using Table = std::vector<std::vector<double>>;

  // Both keep the calibrators, unless another result of this class brings its own.
  CBaseFilterResult& operator=(const CBaseFilterResult& other) override;
  void InvalidateResult() override { m_figures = {}; }

  // For each spectrum of the run: its corrected calibrator, which copies of the result share.
  virtual void Get_Calibrators(Calibrators& calibrators) const { calibrators = m_calibrators; }
  virtual Calibrators& Get_Calibrators() { return m_calibrators; }
  // The corrected m/z of the lock peaks that it has, and their errors in ppm; none but in MS1
  // spectra.
  virtual Table& Get_ResultingLockMasses() { return m_figures.lockMasses; }
  virtual void Get_ResultingLockMasses(Table& masses) const { masses = m_figures.lockMasses; }
  virtual Table& Get_ResultingErrorInPPM() { return m_figures.errorsPPM; }
  virtual void Get_ResultingErrorInPPM(Table& errors) const { errors = m_figures.errorsPPM; }
  // The standard deviation of these errors; NaN for fewer than two.
  virtual std::vector<double>& Get_StandardDeviationPPMLockPeaks() { return m_figures.spreadsPPM; }
  virtual void Get_StandardDeviationPPMLockPeaks(std::vector<double>& deviations) const {
    deviations = m_figures.spreadsPPM;
  }

  // The share of the MS1 spectra that have a lock peak, and how many these have on average.
  virtual double Get_Coverage() const { return m_figures.coverage; }
  virtual void Set_Coverage(double share) { m_figures.coverage = share; }
  virtual double Get_MeanNumberOfLocks() const { return m_figures.meanNumberOfLocks; }
  virtual void Set_MeanNumberOfLocks(double count) { m_figures.meanNumberOfLocks = count; }

  // For each lock mass: how its corrected peaks deviate from it, in units of m/z; NaN for fewer
  // than two.
  virtual std::vector<double>& Get_RMSLockPeaks() { return m_figures.rms; }
  virtual std::vector<double>& Get_MeanDeviationLockPeaks() { return m_figures.mean; }
  virtual std::vector<double>& Get_MeanAbsDeviationLockPeaks() { return m_figures.meanAbsolute; }
  virtual std::vector<double>& Get_StandardDeviationLockPeaks() {
    return m_figures.standardDeviation;
  }

  // The lists of numbers need only agree to seven digits.
  bool operator==(const CSequenceLockMassResult& other) const;

 private:
  struct Figures {
    Table lockMasses, errorsPPM;
    std::vector<double> spreadsPPM;
    double coverage = 0.0, meanNumberOfLocks = 0.0;
    std::vector<double> rms, mean, meanAbsolute, standardDeviation;
  };

  Calibrators m_calibrators;
  Figures m_figures;
};

// A run after its operator calibration.
class CSequenceOpCalibResult
    : public internal::FilterResultKind<CSequenceOpCalibResult, CResult::SEQUENCE_OP_CALIB_RESULT,
                                        CQTXError::SEQUENCE_WRONG_RESULTCLASS> {
 public:
  using FilterResultKind::operator=;

  // Takes the view over; null leaves none. Tells whether there is one.
  bool Set_ICalibSSA(ICalibSSA* view) {
    if (view != m_view.get()) m_view = std::unique_ptr<ICalibSSA>(view);
    return view != nullptr;
  }
  // The recalibrated run as a new view, which the caller owns and the reader of the run must
  // outlive; or null and false.
  bool Get_IAccessResult(const ISpectraSeqAccess*& run) const {
    run = m_view ? new ICalibSSA(*m_view) : nullptr;
    return run != nullptr;
  }

  // The sum of the recalibrated spectra, and the calibrants.
  void Set_SpectraSeqResult(const CSpectraSeqFilterResult& sum) { m_sum = sum; }
  void Get_SpectraSeqResult(CSpectraSeqFilterResult& sum) const { sum = m_sum; }

 private:
  CSpectraSeqFilterResult m_sum;
  internal::ClonePtr<ICalibSSA> m_view;
};

}  // namespace ZELM::QTX
