/*
 * Serves rows of a kernel matrix from a fixed block of cells, divided into slots of one row each.
 * If all rows fit, the constructor fills them at once; otherwise Row() computes a row on demand
 * and overwrites the one in its slot.
 */
#include "qtx/classification/methods/internal/solvers/KernelRows.h"

#include <Eigen/Core>
#include <algorithm>

#include "qtx/classification/internal/FeatureVectors.h"

namespace ZELM::QTX::internal {

KernelRows::KernelRows(const std::vector<std::vector<double>>& samples,
                       const CClassificationKernelParameter& kernel,
                       std::vector<double> selfProducts, std::span<const double> addends,
                       std::size_t mostCells)
    : m_samples(samples), m_kernel(kernel), m_selfProducts(std::move(selfProducts)) {
  const std::size_t n = samples.size();
  for (std::size_t i = 0; i < n; ++i) {
    const double product = m_selfProducts[i];
    m_diagonal.push_back(kernel.KernelOfProducts(product, product, product, addends[i]));
  }
  // The value n marks an empty slot, as no row has that index. For 10000 samples the usual cells
  // hold 3355 rows, so rows 0 and 3355 share slot 0.
  m_rowOfSlot.assign(std::clamp<std::size_t>(mostCells / n, 1, n), n);
  m_cells.resize(m_rowOfSlot.size() * n);
  if (m_rowOfSlot.size() == n) MultiplyAll();
}

// A slice of the features at a time, so that the samples need not be copied as a whole.
void KernelRows::MultiplyAll() {
  constexpr Eigen::Index kSlice = 256;
  const Eigen::Index n = m_samples.size(), features = m_samples.front().size();
  Eigen::Map<Eigen::MatrixXd> products(m_cells.data(), n, n);
  Eigen::MatrixXd slice;
  for (Eigen::Index first = 0; first < features; first += kSlice) {
    slice.resize(std::min(kSlice, features - first), n);
    for (Eigen::Index i = 0; i < n; ++i) {
      std::copy_n(&m_samples[i][first], slice.rows(), &slice(0, i));
    }
    // Adds to the lower triangle only, so the cells must start at 0.
    products.selfadjointView<Eigen::Lower>().rankUpdate(slice.transpose());
  }
  // The order matters: row i is completed from columns before i, which must still hold plain
  // products. Going upwards, they would already hold kernel values.
  for (Eigen::Index i = n - 1; i >= 0; --i) {
    for (Eigen::Index j = 0; j < i; ++j) products(j, i) = products(i, j);
    ApplyKernel(i, {&products(0, i), m_samples.size()});
    m_rowOfSlot[i] = i;
  }
}

void KernelRows::ApplyKernel(std::size_t i, std::span<double> products) const {
  for (std::size_t j = 0; j < products.size(); ++j) {
    products[j] = m_kernel.KernelOfProducts(products[j], m_selfProducts[i], m_selfProducts[j]);
  }
  // The loop leaves out the addend, which only the stored diagonal contains.
  products[i] = m_diagonal[i];
}

std::span<const double> KernelRows::Row(std::size_t i) {
  const std::size_t n = m_samples.size(), slot = i % m_rowOfSlot.size();
  const std::span<double> row(&m_cells[slot * n], n);
  if (m_rowOfSlot[slot] != i) {
    for (std::size_t j = 0; j < n; ++j) row[j] = FeatureProduct(m_samples[i], m_samples[j]);
    ApplyKernel(i, row);
    m_rowOfSlot[slot] = i;
  }
  return row;
}

}  // namespace ZELM::QTX::internal
