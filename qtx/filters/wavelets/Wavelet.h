#pragma once

#include <span>
#include <vector>

#include "qtx/filters/wavelets/WaveLibError.h"

namespace ZELM::QTX {

// A wavelet as a bank of filters, and its transforms of a signal, which counts as periodic. Each
// level splits an approximation into a coarser one and its details; level 1 is the finest.
//
//   CWavelet::ERRORCODES status;
//   CWavelet wavelet(CWavelet::DAUBECHIES_4, status);
//   CWavelet::Coefficients coefficients;
//   wavelet.ExtendData(signal, CWavelet::EXTEND_LAST_VALUE);
//   wavelet.DWTAnalysis(signal, 3, coefficients);
//   wavelet.DWTSynthesis(coefficients, signal);
//
// More levels than the signal has room for, or a negative number, give WAVELIB_LEVEL_TOOLARGE.
class CWavelet {
 public:
  using ERRORCODES = CWaveLibError::ERRORCODES;

  // The numbers of Daubechies' wavelets and of coiflets count vanishing moments: the details of
  // polynomials below that degree are 0. Burt-Adelson, pseudo-coiflet and splines are biorthogonal.
  enum FILTERTYPES : int {
    BURT_ADELSON = 0,
    COIFLET_2 = 1,
    COIFLET_4 = 2,
    COIFLET_6 = 3,
    DAUBECHIES_2 = 4,
    DAUBECHIES_3 = 5,
    DAUBECHIES_4 = 6,
    DAUBECHIES_5 = 7,
    DAUBECHIES_6 = 8,
    DAUBECHIES_8 = 9,
    DAUBECHIES_10 = 10,
    DAUBECHIES_12 = 11,
    DAUBECHIES_20 = 12,
    HAAR = 13,
    PSEUDO_COIFLET_4_4 = 14,
    SPLINE_2_2 = 15,
    SPLINE_2_4 = 16,
    SPLINE_3_3 = 17,
    SPLINE_3_7 = 18,
  };

  // What a signal is padded with.
  enum DATA_EXTENSION_MODE : int { EXTEND_ZEROS = 0, EXTEND_LAST_VALUE = 1 };

  struct Filter {
    std::vector<double> m_vdCoeff;
    int m_nOffset = 0;  // the tap that stands on the current sample
  };

  struct Coefficients {
    std::vector<double> m_vdApprox;                // of the coarsest level
    std::vector<std::vector<double>> m_vvdDetail;  // the finest level first
  };

  CWavelet();  // Haar's
  // With another number the status, and that of every transform, is WAVELIB_UNDEFINED_WAVELET.
  CWavelet(FILTERTYPES type, ERRORCODES& status);
  CWavelet(const CWavelet&) = default;
  CWavelet& operator=(const CWavelet&) = default;
  virtual ~CWavelet() = default;

  // Pads a signal to a power of two of at least 2 values.
  ERRORCODES ExtendData(std::vector<double>& x, DATA_EXTENSION_MODE mode) const;

  // The decimated transform: each level has half the values of the one before.
  ERRORCODES DWTAnalysisOneStep(const std::vector<double>& x, std::vector<double>& approx,
                                std::vector<double>& detail) const;
  ERRORCODES DWTSynthesisOneStep(const std::vector<double>& approx,
                                 const std::vector<double>& detail, std::vector<double>& out) const;
  ERRORCODES DWTAnalysis(const std::vector<double>& x, int levels, Coefficients& c) const;
  ERRORCODES DWTSynthesis(const Coefficients& c, std::vector<double>& out) const;

  // The undecimated transform: all levels, 31 at most, are as long as the signal, and the taps of
  // the filters stand a stride apart that doubles with each.
  ERRORCODES UDWTAnalysisOneStep(const std::vector<double>& x, std::vector<double>& approx,
                                 std::vector<double>& detail, int stride) const;
  ERRORCODES UDWTSynthesisOneStep(const std::vector<double>& approx,
                                  const std::vector<double>& detail, std::vector<double>& out,
                                  int stride) const;
  ERRORCODES UDWTAnalysis(const std::vector<double>& x, int levels, Coefficients& c) const;
  ERRORCODES UDWTSynthesis(const Coefficients& c, std::vector<double>& out) const;
  // The signal, and its undecimated approximation at each level.
  ERRORCODES MultiScaleSmoothing(const std::vector<double>& x, int levels,
                                 std::vector<std::vector<double>>& smoothed) const;

  // The decimated transform within one vector of n values, a multiple of 2^levels: first the
  // approximation, then the details from the coarsest level on, those of level j from n / 2^j.
  ERRORCODES WaveletTransform(const std::vector<double>& in, std::vector<double>& out,
                              std::vector<double>& work, bool forward, int levels) const;
  // One level of it, from the first `length` values of `in` to those of `out`, which may be `in`.
  ERRORCODES WaveletConvolve(bool forward, const std::vector<double>& in, int length,
                             std::vector<double>& out, std::vector<double>& work) const;

  // Single coefficients of either form. WAVELIB_SCALE_TOOLARGE for a level that is not there,
  // WAVELIB_TOOLARGE_POSITION_IN_LEVEL for such a position.
  ERRORCODES DetailCoefficient(const Coefficients& c, int level, int position, double& value) const;
  ERRORCODES ApproximationCoefficient(const Coefficients& c, int level, int position,
                                      double& value) const;
  ERRORCODES DetailCoefficient(const std::vector<double>& w, int level, int position,
                               double& value) const;
  ERRORCODES ApproximationCoefficient(const std::vector<double>& w, int level, int position,
                                      double& value) const;

  // The lowpass filters. Each adds up to the root of 2.
  static const double cHHaar[2];
  static const double cHDaubechies_2[4], cHDaubechies_3[6], cHDaubechies_4[8], cHDaubechies_5[10],
      cHDaubechies_6[12], cHDaubechies_8[16], cHDaubechies_10[20], cHDaubechies_12[24],
      cHDaubechies_20[40];
  static const double cHCoiflet_2[6], cHCoiflet_4[12], cHCoiflet_6[18];
  static const double cHBurtAdelson[6], cHTildeBurtAdelson[8];
  static const double cHPseudocoiflet_4[14], cHTildePseudocoiflet_4[8];
  static const double cHSpline_2[4], cHSpline_3[4];
  static const double cHTildeSpline_2_2[6], cHTildeSpline_2_4[10], cHTildeSpline_3_3[8],
      cHTildeSpline_3_7[16];

 protected:
  // Whether `size` can be halved `levels` times without a remainder.
  static bool Divides(std::size_t size, int levels);

 private:
  // A level that moves the filters by `step` values, with their taps `stride` apart.
  struct Sampling {
    int step;
    int stride;
  };

  ERRORCODES SelectWaveletCoefficients(FILTERTYPES type);
  ERRORCODES Analyse(std::span<const double> x, Sampling sampling, std::vector<double>& approx,
                     std::vector<double>& detail) const;
  ERRORCODES Synthesise(std::span<const double> approx, std::span<const double> detail,
                        Sampling sampling, std::vector<double>& out) const;
  ERRORCODES AnalyseLevels(const std::vector<double>& x, int levels, int step,
                           Coefficients& c) const;
  ERRORCODES SynthesiseLevels(const Coefficients& c, int step, std::vector<double>& out) const;

  Filter m_FilterH;       // lowpass of the analysis
  Filter m_FilterHTilde;  // lowpass of the synthesis
  Filter m_FilterG;       // highpass of the analysis
  Filter m_FilterGTilde;  // highpass of the synthesis
};

}  // namespace ZELM::QTX
