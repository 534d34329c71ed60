#pragma once

#include <cstdint>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/peakfinding/Area.h"
#include "qtx/peakfinding/PeakRecord.h"
#include "qtx/peakfinding/internal/SummationWidths.h"

namespace ZELM::QTX {

// The steps that the strategies of CAreaWidth have in common, and those in which they differ. Keeps
// the memory for derivatives between calls.
class CAreaWidthImp {
 public:
  struct Spectrum {
    const CCalibrator& calibrator;
    const std::vector<double>& heights;
    const internal::SummationWidths& summation;
  };
  struct AreaRule {
    CArea integrator;
    CArea::ENUM_LEVELBASELINE levels;
  };
  using Peaks = std::vector<tagPeakFinderResult>;

  virtual ~CAreaWidthImp() = default;

  // Peaks that lie in the spectrum, in ascending order. Without a rule there are no areas.
  void Complete(const Spectrum& spectrum, Peaks& peaks, const AreaRule* areaRule,
                bool computeWidths);

 protected:
  using Index = std::int64_t;

  // One side of a peak. All walks over data points follow the same rules on both sides.
  struct Flank {
    const std::vector<double>& heights;
    const std::vector<double>& slopes;
    Index top;
    Index out;  // the step away from the top: -1 on the left, +1 on the right

    bool HasPoint(Index i) const { return 0 <= i && i < std::ssize(heights); }
    bool IsFarther(Index i, Index than) const { return (i - than) * out > 0; }
    // How steeply the heights fall on the way out.
    double Fall(Index i) const { return -static_cast<double>(out) * slopes[i]; }
  };

  // The data points on either side of the top, between which the slope changes its sign.
  struct Bracket {
    Index left;
    Index right;
  };

  // Where a flank has half the height of its peak.
  struct Crossing {
    double position;  // as a fractional index; a guess when not found
    bool isFound;
  };

  virtual Bracket FindBracket(const tagPeakFinderResult& peak) const;

  // Where the peak ends, searched from a point of the bracket. Where it runs into its neighbour,
  // half way between both tops.
  virtual Index FindLimit(const Spectrum& spectrum, const Flank& flank, Index start,
                          Index neighbour);

  virtual double HalfHeight(const Spectrum& spectrum, const tagPeakFinderResult& peak) const = 0;
  // The data point next to the crossing, searched between the bracket and the limit of the peak.
  virtual Index FindHalfHeightPoint(const Flank& flank, Index start, Index limit,
                                    double half) const = 0;
  // The crossing next to a point below half height. `farSide` is the point on the other flank.
  virtual Crossing Interpolate(const Flank& flank, Index i, Index farSide, double half) const = 0;
  virtual bool IsWidth(double width) const = 0;

  // The first point of the flank, behind a flat or dented top: where the data fall, or have half
  // the height of the top.
  static Index FindFall(const Flank& flank, Index start, Index neighbour);
  // The point where the flank is steepest, or the neighbour when it comes first. Rises are part of
  // the flank on request.
  static Index FindSteepestPoint(const Flank& flank, Index start, Index neighbour,
                                 bool acrossRises);
  // Of the first point behind a valley and the one before it, that with the smaller slope.
  static Index NearestToValley(const Flank& flank, Index i);
  static Index MiddleToNeighbour(const Flank& flank, Index neighbour) {
    return flank.top + (neighbour - flank.top) / 2;
  }

  const std::vector<double>& Derivative() const { return m_derivative; }
  // Made once for each spectrum, when first needed.
  const std::vector<double>& SecondDerivative(const Spectrum& spectrum);
  virtual internal::SummationWidths WidthsForSecondDerivative(const Spectrum& spectrum) const;

 private:
  void Differentiate(std::vector<double>& signal, const internal::SummationWidths& summation);
  Flank MakeFlank(const Spectrum& spectrum, const tagPeakFinderResult& peak, Index out) const;
  void FindLimits(const Spectrum& spectrum, Peaks& peaks);
  double FindWidth(const Spectrum& spectrum, const tagPeakFinderResult& peak, double half) const;
  Crossing FindCrossing(const Flank& flank, Index i, Index farSide, double apex, double half) const;

  CFilterBase m_filter{CFilterBase::SLIDING_SUM_DERIVATIVE};
  std::vector<double> m_derivative;
  std::vector<double> m_secondDerivative;  // empty until it is needed
};

// Takes the width at half the intensity of the top's data point, where the data first fall to it.
class CAreaWidthV1Imp : public CAreaWidthImp {
 protected:
  double HalfHeight(const Spectrum& spectrum, const tagPeakFinderResult& peak) const override;
  Index FindHalfHeightPoint(const Flank& flank, Index start, Index limit,
                            double half) const override;
  Crossing Interpolate(const Flank& flank, Index i, Index farSide, double half) const override;
  bool IsWidth(double width) const override { return width >= 0.0; }
};

// Takes the width at half the intensity noted for the peak, and goes on over shoulders and dips.
class CAreaWidthV2Imp : public CAreaWidthImp {
 protected:
  Bracket FindBracket(const tagPeakFinderResult& peak) const override;
  double HalfHeight(const Spectrum& spectrum, const tagPeakFinderResult& peak) const override;
  Index FindHalfHeightPoint(const Flank& flank, Index start, Index limit,
                            double half) const override;
  Crossing Interpolate(const Flank& flank, Index i, Index farSide, double half) const override;
  bool IsWidth(double width) const override { return width > 0.0; }
};

// Ends peaks where 5% of the steepest slope are left, and searches the half height from
// there.
class CAreaWidthV2_StartEnd_Level5_Imp : public CAreaWidthV2Imp {
 protected:
  Index FindLimit(const Spectrum& spectrum, const Flank& flank, Index start,
                  Index neighbour) override;
  Index FindHalfHeightPoint(const Flank& flank, Index start, Index limit,
                            double half) const override;
  internal::SummationWidths WidthsForSecondDerivative(const Spectrum& spectrum) const override {
    return spectrum.summation;
  }

 private:
  static Index FindFoot(const std::vector<double>& curvature, const Flank& flank, Index start);
};

}  // namespace ZELM::QTX
