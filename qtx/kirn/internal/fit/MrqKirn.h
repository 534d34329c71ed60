#pragma once

#include <vector>

#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/kirn/internal/KirnKind.h"
#include "qtx/kirn/internal/fit/PatternMinimizer.h"

namespace ZELM::QTX {

namespace internal {

// A pattern to be fitted to the residual intensities, and what is known before.
struct FitTask {
  const CKirnInputData& data;
  const KirnKind& kind;
  const tagKirnPattern& pattern;
  const tagKirnPeak& peak;  // the first measured one, whose width tells how far the pattern reaches
  double sigma;             // with which the fit starts, in m/z
  double noise;             // around the pattern, a level that it seldom exceeds
  double margin = 1.0;      // of the segment beyond the width of the peak, in m/z
};

}  // namespace internal

// Fits an isotope pattern as a whole: its peaks keep their theoretical distances and heights and
// share one shape. Gaussians are fitted first, from one or several starts an isotope apart; the
// best of these fits may then be refined with a tail.
//
// One object serves any number of fits, and allocates only for a segment larger than all before.
class CMrqKirn {
 public:
  // The codes are QTX_OK, that of the calibrator, KIRN_NOPATTERN for a pattern without peaks,
  // KIRN_MRQKIRN_NOCONVERGENCE when no fit ends inside the segment, and KIRN_MRQKIRN_NEGINTENSITY
  // with a complete record.
  int KirnPattern(const internal::FitTask& task, tagKirnPatternFit& fit);

  // The first and last data point that a pattern reaches with peaks of this width in m/z.
  static void CalcSegmentIndices(const CKirnInputData& data, const tagKirnPattern& pattern,
                                 double width, int& start, int& end);

 private:
  bool CutSegment(const internal::FitTask& task);
  bool IsInSegment(double position) const;
  void StressFirstPeak(const internal::FitTask& task, double reach);
  double MisfitUpToSecondPeak(const internal::FitTask& task, const tagKirnPatternFit& fit);
  bool MayBeginLower(const internal::FitTask& task) const;

  internal::BoundedFit NewFit(const internal::FitTask& task) const;
  double ScatterAround(const internal::BoundedFit& fit) const;
  internal::BoundedFit TryGaussian(const internal::FitTask& task, double start);
  internal::BoundedFit TryIonTrap(const internal::FitTask& task, double start);
  void TakeGaussian(const internal::FitTask& task, const internal::BoundedFit& best,
                    tagKirnPatternFit& fit);
  bool RefineWithTail(const internal::FitTask& task, tagKirnPatternFit& fit);
  void DrawCurve(CGaussPattern&& model, internal::BoundedFit from, tagKirnPatternFit& fit);

  internal::PatternMinimizer m_minimizer;
  internal::PatternSegment m_segment;  // good during a fit
  double m_firstPeak = 0.0;            // its theoretical position
  std::vector<double> m_indices0Theory;
  std::vector<double> m_weights;
  std::vector<double> m_derivData;
};

}  // namespace ZELM::QTX
