#pragma once

#include <vector>

#include "qtx/numerics/fits/internal/LinearAmplitudes.h"
#include "qtx/numerics/fits/internal/ParameterFunctorImp.h"

namespace ZELM::QTX {

// A sum of Gaussian peaks, each 0 beyond 7 sigma. The free parameters are the centre, the width
// (sigma) and the height of every peak.
//
// The fit varies centres as offsets from the start value in tenths of the x unit, and widths and
// heights as factors on it. The mode tells which of them:
//
//   1  centres, widths and heights; flags can exclude peaks
//   2  centres and widths; the heights are linear
//   3  one width for all peaks, and the centres; the heights are linear
//   4  one width for all peaks; the heights are linear, the centres fixed
//   5  widths and heights; the centres are fixed, flags can exclude peaks
//
// A common width is that of the first peak. Heights start at half their start value.
class CMultipleGaussParameterFunctorImp : public internal::RelativeParameterFunctorImp {
 public:
  CMultipleGaussParameterFunctorImp(int count, int mode);
  CParameterFunctorImp* Clone() const override {
    return new CMultipleGaussParameterFunctorImp(*this);
  }

  double Value(double x) const override { return Sum(x, m_mode); }
  int LinOptResiduum(const std::vector<double>& x, std::vector<double>& y, int mode) override;
  int CalcDerivMat(const std::vector<double>& x, const std::vector<double>& y,
                   double* jacobian) override;

 private:
  // The parameters of a peak, whose first one has the index kValues * peak.
  enum : std::size_t { CENTRE, WIDTH, HEIGHT, kValues };

  struct Shape {
    double centre;
    double width;
    bool operator==(const Shape&) const = default;
  };

  static bool HasLinearHeights(int mode) { return 2 <= mode && mode <= 4; }
  bool HasCommonWidth() const { return m_mode == 3 || m_mode == 4; }

  double Sum(double x, int mode) const;
  void UpdateParameters() override;
  bool SolveHeights(const std::vector<double>& x, std::vector<double>& y);
  void EvaluateProfile(const std::vector<double>& x, std::size_t peak, double height);
  int AnalyticDerivatives(const std::vector<double>& x, double* jacobian);
  int NumericDerivatives(const std::vector<double>& x, const std::vector<double>& y,
                         double* jacobian);

  std::size_t m_count;
  int m_mode;

  internal::LinearAmplitudes m_heights;
  std::vector<Shape> m_profiled;  // the shapes whose profiles m_heights holds; empty for new data
  std::vector<double> m_profile;
};

}  // namespace ZELM::QTX
