#pragma once

#include <span>

namespace ZELM::QTX {

namespace internal {

// A stretch of a spectrum, and the peaks that are to explain it. Positions count data points.
struct PatternSegment {
  int first = 0;                        // the index of its first point
  std::span<const double> intensities;  // of consecutive points
  std::span<const double> offsets;      // of the peaks from the first peak
  std::span<const double> heights;      // of the peaks, relative to each other
};

}  // namespace internal

// What a model is asked, and where it answers.
struct tagPatternEval {
  // The nParams fitted parameters. The model writes two more: the offset, 0, and the amplitude.
  double* pParams = nullptr;
  double* pModel = nullptr;  // one value for each point
  double* pDeriv = nullptr;  // point after point, the derivative by each fitted parameter
  int nParams = 0;
};

// A row of peaks of one shape as the model of a segment, whose arrays outlive it. The common
// amplitude is not left to the fit: every evaluation solves for it by least squares.
class CGaussPattern {
 public:
  explicit CGaussPattern(const internal::PatternSegment& segment) : m_segment(segment) {}
  virtual ~CGaussPattern() = default;

  // Returns the number of points.
  virtual int Evaluate(tagPatternEval* evaluation) = 0;
  // False for a parameter that has nothing to act on.
  virtual bool Depends(int /*parameter*/) const { return true; }

  std::span<const double> Intensities() const { return m_segment.intensities; }

 protected:
  internal::PatternSegment m_segment;
};

// Gaussians. The parameters are the position of the first peak and sigma, and the amplitude is the
// height of a peak of relative height 1. The points of the first peak weigh four times in it.
class CGaussPatternV3 : public CGaussPattern {
 public:
  using CGaussPattern::CGaussPattern;
  int Evaluate(tagPatternEval* evaluation) override;
};

// Gaussians of an ion trap, whose space charge moves the first peak against the others. The
// parameters are the position at which the others put the first peak, sigma, and the position of
// the first peak itself. The amplitude is the height times sigma.
//
// The derivatives include the change of the amplitude.
class CHalvornGaussPatternV2 : public CGaussPattern {
 public:
  using CGaussPattern::CGaussPattern;
  int Evaluate(tagPatternEval* evaluation) override;
  bool Depends(int parameter) const override {
    return parameter != 0 || m_segment.offsets.size() > 1;
  }
};

// Exponentially modified Gaussians. The parameters are the centre of the first peak, sigma and tau,
// which counts as a least share of sigma. The amplitude is the area of a peak of relative height 1.
class CExpModGaussPatternV3 : public CGaussPattern {
 public:
  static constexpr double kShortestTail = 0.01;  // in sigma

  using CGaussPattern::CGaussPattern;
  int Evaluate(tagPatternEval* evaluation) override;
};

}  // namespace ZELM::QTX
