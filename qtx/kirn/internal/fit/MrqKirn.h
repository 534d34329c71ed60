#pragma once

#include <utility>
#include <vector>

#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/kirn/internal/fit/PatternMinimizer.h"

namespace ZELM::QTX {

// Fits an isotope pattern as a whole: its peaks keep their theoretical distances and heights and
// share one shape. Gaussians are fitted first, from one or several starts an isotope apart; the
// best of these fits may then be refined with a tail.
//
// One object serves any number of fits, and allocates only for a segment larger than all before.
class CMrqKirn {
 public:
  // Fits the working pattern to the residual intensities. The codes are QTX_OK, that of the
  // calibrator, KIRN_NOPATTERN, KIRN_MRQKIRN_NOCONVERGENCE when no fit ends inside the segment,
  // KIRN_MRQKIRN_NEGINTENSITY with a complete record, and KIRN_OUT_OF_MEMORY for a null pointer.
  int KirnPattern(CKirnInputData* InputData, tagKirnPatternFit* fit);

  // The first and last data point that a pattern reaches with peaks of this width in m/z.
  static void CalcSegmentIndices(const CKirnInputData& data, const tagKirnPattern& pattern,
                                 double width, int& start, int& end);

 private:
  bool CutSegment(const CKirnInputData& data);
  bool IsInSegment(double position) const;
  void StressFirstPeak(const CKirnInputData& data);
  std::pair<int, int> TryRange(const CKirnInputData& data) const;
  double CalcSegmentCentroid() const;
  double CalcPatternCentroid() const;

  internal::BoundedFit NewFit(const CKirnInputData& data) const;
  internal::BoundedFit TryGaussian(const CKirnInputData& data, double start);
  internal::BoundedFit TryIonTrap(const CKirnInputData& data, double start);
  void TakeGaussian(const CKirnInputData& data, const internal::BoundedFit& best,
                    tagKirnPatternFit& fit);
  bool RefineWithTail(const CKirnInputData& data, tagKirnPatternFit& fit);
  void DrawCurve(CGaussPattern&& model, internal::BoundedFit from, tagKirnPatternFit& fit);

  internal::PatternMinimizer m_minimizer;
  internal::PatternSegment m_segment;  // good during a fit
  double m_firstPeak = 0.0;            // its theoretical position
  std::vector<double> m_indices0Theory;
  std::vector<double> m_weights;
  std::vector<double> m_derivData;
};

}  // namespace ZELM::QTX
