#pragma once

#include <optional>
#include <vector>

#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/internal/RecurringPeaks.h"
#include "qtx/spectraseq/internal/SpectraSeqFilterImp.h"

namespace ZELM::QTX {

// Recalibrates the spectra of a run against calibrants and adds them up. Of the run it keeps only
// the count of its dominant peaks and the sum, which follows the calibrants as these get better
// known.
class CSpectraSeqOpCalibImp
    : public internal::FilterStrategy<CSpectraSeqOpCalibParameter, CSpectraSeqFilterImp> {
 public:
  void GetResult(CResult& result, int& error) const override;

 private:
  struct Spectrum {
    std::vector<double> x, y;
    CCalibrator calibrator;
  };
  // How a window shrinks to the least width, if the settings name one.
  struct Shrinking {
    unsigned int iterations;
    std::optional<double> dampingFactor;
  };

  void Add(internal::CheckedSpectrum& checked, CSpectrumDataParameter& spectrumData,
           int& error) override;
  bool HasGivenCalibrants() const;
  CSpectraSeqOpParameter Widths() const;
  internal::MassTolerance Window() const;

  void FindPeaks(Spectrum spectrum, std::vector<double>& masses, std::vector<double>& intensities,
                 int& error) const;
  void UpdateCalibrants(std::vector<double>& masses, std::vector<double>& intensities);
  // The first window is taken at one mass, the last one at another. False leaves the spectrum as it
  // is.
  bool Recalibrate(Spectrum& spectrum, std::vector<double> peakMasses, double massOfFirstWindow,
                   double massOfLastWindow, Shrinking shrinking) const;
  int AddToSum(Spectrum& spectrum, double scaling);

  unsigned int m_nSpectra = 0;
  std::optional<internal::PeakCensus> m_census;
  std::vector<double> m_CalibList;
  Spectrum m_sum;
  std::vector<double> m_SumPeakMasses;
  double m_dSumScaling = 0.0;
};

}  // namespace ZELM::QTX
