#pragma once

#include <span>
#include <vector>

#include "qtx/classification/methods/ClassificationKernelParameter.h"

namespace ZELM::QTX::internal {

// The rows of the kernel matrix of a training. A matrix that fits the memory allowed is computed at
// once, as one product; of a larger one as many rows are kept as fit.
class KernelRows {
 public:
  static constexpr std::size_t kUsualCells = std::size_t{1} << 25;  // 256 MB

  // The samples, at least one and all of one length, and the kernel belong to the caller. The
  // addends go to the kernel of each sample with itself.
  KernelRows(const std::vector<std::vector<double>>& samples,
             const CClassificationKernelParameter& kernel, std::vector<double> selfProducts,
             std::span<const double> addends, std::size_t mostCells = kUsualCells);

  const std::vector<double>& Diagonal() const { return m_diagonal; }
  // Valid until the next call.
  std::span<const double> Row(std::size_t i);

 private:
  void MultiplyAll();
  void ApplyKernel(std::size_t i, std::span<double> products) const;

  const std::vector<std::vector<double>>& m_samples;
  const CClassificationKernelParameter& m_kernel;
  std::vector<double> m_selfProducts;
  std::vector<double> m_diagonal;
  std::vector<std::size_t> m_rowOfSlot;  // row i lies in slot i modulo their number
  std::vector<double> m_cells;
};

}  // namespace ZELM::QTX::internal
