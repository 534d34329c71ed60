/*
 * Runs a peak search through the FindPeaks of a derived class and keeps the outcome as records.
 * Settings come first, then either a detection of a whole list or a prepared spectrum with point
 * detections. The first point detection searches the prepared spectrum, and later ones look up the
 * nearest peak in that list. Both ways share m_peaks, so a new list detection makes the next point
 * detection search again.
 */
#pragma once

#include <vector>

#include "qtx/peakfinding/BaseFinderParameter.h"
#include "qtx/peakfinding/internal/FinderBaseImp.h"
#include "qtx/peakfinding/internal/PeakDelivery.h"
#include "qtx/peakfinding/internal/PointSearch.h"
#include "qtx/peakfinding/internal/SpectrumBackground.h"

namespace ZELM::QTX::internal {

// A finder that keeps its peaks as records, and answers point detections from one detection of the
// whole prepared spectrum.
template <class Parameter>
class RecordListFinder : public CFinderBaseImp {
 public:
  void SetParameter(const CParameter& parameter, int& error) override {
    const auto* own = AsExactly<Parameter>(parameter);
    error = own != nullptr ? CQTXError::QTX_OK : m_codes.wrongParameter;
    // Settings of another type change nothing: the former ones and their peaks stay in use.
    if (own == nullptr) return;
    m_parameter = *own;
    m_isCalibrated = UsableCalibrator(m_parameter) != nullptr;
    // The prepared peaks were found with the old settings. The spectrum itself is kept, so the
    // next point detection can search it again.
    m_hasPreparedPeaks = false;
  }

  void Detect(std::vector<double>* x, std::vector<double>* y, int& error) override {
    error = Run(x, y, Purpose::kList);
  }

  void GetResult(CResult& result, int& error) override { error = Deliver(m_peaks, result); }

  void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) override {
    // Copies, since the search is put off until the first point detection and the caller's arrays
    // may be gone by then.
    m_preparedX = x != nullptr ? *x : std::vector<double>();
    m_preparedY = y != nullptr ? *y : std::vector<double>();
    m_hasPreparedPeaks = false;
    error = y != nullptr ? CQTXError::QTX_OK : m_codes.noIntensities;
  }

  // False with QTX_OK means that no peak lies within the tolerance; other failures come with a
  // code of their own.
  bool PointDetect(double mass, CResult& result, int& error) override {
    const CCalibrator* calibrator = Calibrator();
    error = calibrator != nullptr ? CQTXError::QTX_OK : m_codes.noCalibratorForPoints;
    if (error == CQTXError::QTX_OK && !m_hasPreparedPeaks) {
      // FindPeaks may change the intensities it gets. The copy keeps the prepared ones intact for
      // another search after new settings.
      std::vector<double> intensities = m_preparedY;
      error = Run(&m_preparedX, &intensities, Purpose::kPoints);
      // A failed search leaves this false, so the next call tries again.
      m_hasPreparedPeaks = error == CQTXError::QTX_OK;
    }
    if (error != CQTXError::QTX_OK) return false;

    const std::vector<tagPeakFinderResult>& peaks = m_peaks.GetResultRef();
    const auto nearest =
        NearestToMass(peaks | std::views::transform(&tagPeakFinderResult::m_dDoubleIndex),
                      *calibrator, mass, ToleranceAt(mass));
    if (!nearest) return false;
    CPeakFinderResult found;
    found.push_back_PeakItem(peaks[*nearest]);
    error = Deliver(found, result);
    return error == CQTXError::QTX_OK;
  }

 protected:
  // The finder's own codes.
  struct Codes {
    CQTXError::ERRORCODES wrongParameter, wrongResult, noIntensities, noCalibratorForPoints;
  };
  enum class Purpose { kList, kPoints };

  explicit RecordListFinder(const Codes& codes) : m_codes(codes) {}

  // Fills the list, which comes empty; x may be null.
  virtual int FindPeaks(const std::vector<double>* x, std::vector<double>& y, Purpose purpose,
                        CPeakFinderResult& peaks) = 0;
  // By default 0.15 plus a hundredth of the mass, so 1.15 at mass 100.
  virtual double ToleranceAt(double mass) const { return PointTolerance(mass); }
  virtual int Deliver(const CPeakFinderResult& peaks, CResult& result) const {
    return DeliverPeaks(peaks, result) ? CQTXError::QTX_OK : m_codes.wrongResult;
  }

  const Parameter& Settings() const { return m_parameter; }
  // Null when the settings have none that can tell masses.
  const CCalibrator* Calibrator() const {
    CCalibrator* calibrator = nullptr;
    if (m_isCalibrated) m_parameter.Get_Calibrator(calibrator);
    return calibrator;
  }

 private:
  int Run(const std::vector<double>* x, std::vector<double>* y, Purpose purpose) {
    // Cleared before the checks, so input that they refuse leaves an empty list and not the peaks
    // of an earlier spectrum.
    m_peaks.Clear();
    m_hasPreparedPeaks = false;
    // Peaks are addressed by int, which limits the number of points.
    if (y == nullptr || y->size() > std::numeric_limits<int>::max()) return m_codes.noIntensities;
    // An error left by an earlier conversion would otherwise be taken for one of this search.
    if (Calibrator() != nullptr) Calibrator()->ClearCalibrationError();
    if (!HasAllPoints(m_parameter, x, y)) return CQTXError::QTX_ARRAYSIZE;
    return FindPeaks(x, *y, purpose, m_peaks);
  }

  Codes m_codes;
  Parameter m_parameter;
  bool m_isCalibrated = false;
  CPeakFinderResult m_peaks;
  std::vector<double> m_preparedX, m_preparedY;
  // True only while m_peaks comes from the prepared spectrum and the current settings.
  bool m_hasPreparedPeaks = false;
};

}  // namespace ZELM::QTX::internal
