#pragma once

#include <algorithm>
#include <vector>

#include "qtx/filters/BaseFilterParameter.h"

namespace ZELM::QTX {

// Settings of the filters that smooth or differentiate a signal. Each filter takes the class of its
// own alone, and replaces what is unset by the defaults named below. Cycles are the times that a
// filter runs over its own output, once by default; widths count points.
class CSmoothingParameter
    : public internal::ParameterKind<CSmoothingParameter, CBaseFilterParameter,
                                     CParameter::SMOOTHING_PARAMETER> {
 public:
  static constexpr int kDefaultCycles = 1;

  using ParameterKind::operator=;
};

// The value of the least-squares parabola through the 2 * width + 1 points around each point.
class CSavitskyGolayParameter
    : public internal::ParameterKind<CSavitskyGolayParameter, CSmoothingParameter,
                                     CParameter::SAVITSKY_GOLAY_PARAMETER> {
 public:
  static constexpr int kDefaultSmoothingWidth = 5;
  // For traces that arrive piece by piece.
  static constexpr int kDefaultSmoothingWidthOfRanges = 2;

  using ParameterKind::operator=;

  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 1, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
  // At least 2, and 5 by default; 2 for traces that arrive piece by piece.
  bool Set_SmoothingWidth(int width) { return m_own.smoothingWidth.Set(std::max(width, 2)); }
  bool Get_SmoothingWidth(int& width) const { return m_own.smoothingWidth.Get(width); }

 private:
  struct {
    internal::Setting<int> cycles;
    internal::Setting<int> smoothingWidth;
  } m_own;
};

// The mean weighted by a Gauss curve that is cut off at 2 * Gauss width standard deviations.
class CGaussParameter : public internal::ParameterKind<CGaussParameter, CSmoothingParameter,
                                                       CParameter::GAUSS_PARAMETER> {
 public:
  static constexpr int kDefaultSigmaWidth = 5;
  static constexpr int kDefaultGaussWidth = 5;

  using ParameterKind::operator=;

  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
  // The standard deviation; at least 1, and 5 by default.
  bool Set_SigmaWidth(int width) { return m_own.sigmaWidth.Set(std::max(width, 1)); }
  bool Get_SigmaWidth(int& width) const { return m_own.sigmaWidth.Get(width); }
  // At least 1, and 5 by default.
  bool Set_GaussWidth(int width) { return m_own.gaussWidth.Set(std::max(width, 1)); }
  bool Get_GaussWidth(int& width) const { return m_own.gaussWidth.Get(width); }

 private:
  struct {
    internal::Setting<int> cycles;
    internal::Setting<int> sigmaWidth;
    internal::Setting<int> gaussWidth;
  } m_own;
};

// The mean of 2 * width + 1 points, for the points from start to end index alone. By default these
// are all points.
class CSquareParameter : public internal::ParameterKind<CSquareParameter, CSmoothingParameter,
                                                        CParameter::SQUARE_PARAMETER> {
 public:
  static constexpr int kDefaultSmoothingWidth = 5;

  using ParameterKind::operator=;

  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
  // At least 1, and 5 by default.
  bool Set_SmoothingWidth(int width) { return m_own.smoothingWidth.Set(std::max(width, 1)); }
  bool Get_SmoothingWidth(int& width) const { return m_own.smoothingWidth.Get(width); }
  bool Set_StartIndex(unsigned int index) { return m_own.startIndex.Set(index); }
  bool Get_StartIndex(unsigned int& index) const { return m_own.startIndex.Get(index); }
  bool Set_EndIndex(unsigned int index) { return m_own.endIndex.Set(index); }
  bool Get_EndIndex(unsigned int& index) const { return m_own.endIndex.Get(index); }

 private:
  struct {
    internal::Setting<int> cycles;
    internal::Setting<int> smoothingWidth;
    internal::Setting<unsigned int> startIndex;
    internal::Setting<unsigned int> endIndex;
  } m_own;
};

// The low frequencies of overlapping segments. Beside a strong peak ripples of some tenths of a
// percent of its height remain, as far as a segment reaches. That holds from a width of 15 points
// on. Peaks up to 8 points wide lose a tenth of their height or more, and want Set_UpperCutOff(32).
class CFourierParameter : public internal::ParameterKind<CFourierParameter, CSmoothingParameter,
                                                         CParameter::FOURIER_PARAMETER> {
 public:
  static constexpr int kDefaultFourierWidth = 128;
  static constexpr int kDefaultUpperCutOff = 10;

  using ParameterKind::operator=;

  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
  // The points of a segment; at least 2, and 128 by default.
  bool Set_FourierWidth(int width) { return m_own.fourierWidth.Set(std::max(width, 2)); }
  bool Get_FourierWidth(int& width) const { return m_own.fourierWidth.Get(width); }
  // The first frequency that is left out, in periods per segment; at least 0, and 10 by default.
  bool Set_UpperCutOff(int frequency) { return m_own.upperCutOff.Set(std::max(frequency, 0)); }
  bool Get_UpperCutOff(int& frequency) const { return m_own.upperCutOff.Get(frequency); }

 private:
  struct {
    internal::Setting<int> cycles;
    internal::Setting<int> fourierWidth;
    internal::Setting<int> upperCutOff;
  } m_own;
};

// Moves every point towards the mean of its two neighbours, from the left and back again.
class CLaplaceParameter : public internal::ParameterKind<CLaplaceParameter, CSmoothingParameter,
                                                         CParameter::LAPLACE_PARAMETER> {
 public:
  using ParameterKind::operator=;

  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }

 private:
  struct {
    internal::Setting<int> cycles;
  } m_own;
};

// Moves intensity between every two neighbours: a part of the third difference of the four points
// around them. The sum of the signal stays. By default the whole difference is moved, which makes
// the noise nine times as large.
class CLaplaceRoughParameter
    : public internal::ParameterKind<CLaplaceRoughParameter, CSmoothingParameter,
                                     CParameter::LAPLACE_ROUGH_PARAMETER> {
 public:
  static constexpr double kDefaultScaling = 1.0;

  using ParameterKind::operator=;

  bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
  bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
  // The part that is moved; 1 by default. The filter refuses 0.
  bool Set_Scaling(double scaling) { return m_own.scaling.Set(scaling); }
  bool Get_Scaling(double& scaling) const { return m_own.scaling.Get(scaling); }

 private:
  struct {
    internal::Setting<int> cycles;
    internal::Setting<double> scaling;
  } m_own;
};

// What the largest coefficients of the signal's Haar decomposition make: a curve of steps.
class CHaarSmoothParameter
    : public internal::ParameterKind<CHaarSmoothParameter, CSmoothingParameter,
                                     CParameter::HAAR_SMOOTH_PARAMETER> {
 public:
  static constexpr double kDefaultCompressionRate = 0.1;

  using ParameterKind::operator=;

  // The part of the coefficients that is kept, 0 to 1; 0.1 by default.
  bool Set_CompressionRate(double rate) {
    return m_own.compressionRate.SetIf(rate >= 0.0 && rate <= 1.0, rate);
  }
  bool Get_CompressionRate(double& rate) const { return m_own.compressionRate.Get(rate); }

 private:
  struct {
    internal::Setting<double> compressionRate;
  } m_own;
};

// The difference of the sums on either side of each point.
class CSlidingSumParameter
    : public internal::ParameterKind<CSlidingSumParameter, CSmoothingParameter,
                                     CParameter::SLIDING_SUM_PARAMETER> {
 public:
  static constexpr int kDefaultSummationWidth = 2;

  using ParameterKind::operator=;

  // The points on one side; 2 or more, and 2 by default.
  bool Set_SummationWidth(int width) { return m_own.summationWidth.SetIf(width >= 2, width); }
  bool Get_SummationWidth(int& width) const { return m_own.summationWidth.Get(width); }

  // A width for each segment of the signal, in place of the one width. The start indices begin at 0
  // and never decrease.
  bool Set_VaryingSummationWidth(const std::vector<unsigned int>& startIndices,
                                 const std::vector<unsigned int>& summationWidths);
  bool Has_VaryingSummationWidth() const { return m_own.hasVaryingWidth; }
  const std::vector<unsigned int>& Get_StartIndices() const { return m_own.startIndices; }
  const std::vector<unsigned int>& Get_SummationWidths() const { return m_own.summationWidths; }

 private:
  struct {
    internal::Setting<int> summationWidth;
    bool hasVaryingWidth = false;
    std::vector<unsigned int> startIndices;
    std::vector<unsigned int> summationWidths;
  } m_own;
};

// The slope of the least-squares parabola through the 2 * width + 1 points around each point.
class CSGDerivativeParameter
    : public internal::ParameterKind<CSGDerivativeParameter, CSmoothingParameter,
                                     CParameter::SG_DERIVATIVE_PARAMETER> {
 public:
  static constexpr int kDefaultSmoothingWidth = 2;
  static constexpr int kDefaultOrder = 1;

  using ParameterKind::operator=;

  // At least 1, and 2 by default.
  bool Set_SmoothingWidth(int width) { return m_own.smoothingWidth.SetIf(width >= 1, width); }
  bool Get_SmoothingWidth(int& width) const { return m_own.smoothingWidth.Get(width); }
  // Which derivative, by repeated filtering; the first by default.
  bool Set_Order(int order) { return m_own.order.SetIf(order >= 1, order); }
  bool Get_Order(int& order) const { return m_own.order.Get(order); }

 private:
  struct {
    internal::Setting<int> smoothingWidth;
    internal::Setting<int> order;
  } m_own;
};

}  // namespace ZELM::QTX
