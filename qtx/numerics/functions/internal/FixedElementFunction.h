#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "qtx/numerics/functions/internal/FunctionImp.h"
#include "qtx/numerics/functions/internal/HaarTransform.h"

namespace ZELM::QTX {

// A function over a grid of nodes, made of an element for each grid interval or of Haar wavelets.
// It is 0 outside the grid. The coefficients of the elements can be read and replaced:
//
//   CFixedElementFunction function(CFixedElementFunction::HAAR);
//   function.Init(x, y, error);
//   std::vector<double> coefficients = function.GetCoefficients();
//   ...  // drop the small ones
//   function.SetCoefficients(coefficients);
//   function.Values(x, smoothed);
//
// The coefficients of constant and linear elements are the node values. The Haar transform takes
// the values as samples one unit apart, whatever the widths of the intervals, on a grid that is
// extended to 2^L intervals by reflection at the last node. Its coefficients are those of the one
// wavelet over the whole grid, the two over its halves and so on down to the 2^L over single
// intervals, and last that of the mean.
class CFixedElementFunction final : public CFunctionImp {
 public:
  enum E_ElementType : int {
    CONSTANT = 1,  // the value of the interval's left node
    HAAR = 2,
    LINEAR = 3,  // and every other number
  };

  explicit CFixedElementFunction(int elementType) : m_elementType(elementType) {}

  // Fits the elements through the nodes. The error is left alone; std::invalid_argument when there
  // are fewer values than nodes, and the function stays as it was.
  void Init(const std::vector<double>& x, const std::vector<double>& y, int& error);

  // As many coefficients as GetCoefficients() gives; missing ones count as 0.
  void SetCoefficients(const std::vector<double>& coefficients);
  const std::vector<double>& GetCoefficients() const { return m_coefficients; }

  // The values at as many positions as both vectors hold.
  void Values(const std::vector<double>& x, std::vector<double>& y) const;

  CFunctionImp* Clone() const override { return new CFixedElementFunction(*this); }
  double Value(double x, int kind) const override;
  double Derivative(double x, int kind) const override;
  void Values(std::span<const double> x, std::span<double> y) const override;
  void Inverse(std::span<const double> y, double start, double low, double high,
               const internal::InverseOutputs& out) const override;

  // All nodes of the grid, those of the extension included.
  std::vector<double> GetXValues() const override { return m_x; }

 private:
  void Fit(const std::vector<double>& x, const std::vector<double>& y);
  bool Covers(double x) const;
  double ValueAt(double x, int kind, std::int64_t& place) const;
  double MeanLevel() const;
  double HaarValue(double x, std::int64_t interval, int kind) const;

  int m_elementType;
  std::vector<double> m_x;
  std::vector<double> m_coefficients;
  // The Haar sum on each interval without the finest wavelet, which alone changes inside it.
  std::optional<internal::HaarTransform> m_coarseSums;
  internal::RememberedPlace m_place;
};

}  // namespace ZELM::QTX
