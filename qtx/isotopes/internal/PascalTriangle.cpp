/*
 * Fills a triangle of binomials by additions, looks coefficients up there or takes them from a
 * logarithm when n is beyond the last row, and multiplies them into multinomials.
 */
#include "qtx/isotopes/internal/PascalTriangle.h"

#include <boost/make_shared.hpp>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "qtx/numerics/statistics/StatisticalFunctions.h"

namespace ZELM::QTX {

CPascalTriangle::CPascalTriangle(unsigned int rows) : m_rows(rows) {
  for (unsigned int n = 0; n < rows; ++n) {
    m_rows[n].assign(n + 1, 1.0);
    for (unsigned int k = 1; k < n; ++k) m_rows[n][k] = m_rows[n - 1][k - 1] + m_rows[n - 1][k];
  }
}

boost::shared_ptr<const CPascalTriangle> CPascalTriangle::GetSharedInstance() {
  constexpr unsigned int kRows = 1028;
  static const auto triangle = boost::make_shared<const CPascalTriangle>(kRows);
  return triangle;
}

double CPascalTriangle::Binomial(unsigned int n, unsigned int k) const {
  if (k == 0 || k == n) return 1.0;
  if (k == 1) return n;
  // Has to precede the lookup, since row n ends at k = n.
  if (k > n) return 0.0;
  if (n < m_rows.size()) return m_rows[n][k];
  CQTXError::ERRORCODES status = CQTXError::QTX_OK;
  const double logarithm = CStatisticalFunctions::LogBinomialCoefficient(status, n, k);
  return status == CQTXError::QTX_OK ? std::exp(logarithm) : 0.0;
}

double CPascalTriangle::Multinomial(unsigned int n, const std::vector<unsigned int>& counts) const {
  // Summed in 64 bits, so that counts whose 32-bit sum would wrap around to n are refused and n
  // cannot drop below 0 in the loop.
  if (std::accumulate(counts.begin(), counts.end(), std::uint64_t{0}) != n) return 0.0;
  double product = 1.0;
  for (const unsigned int count : counts) {
    // Chooses each group from what the earlier ones left: 4 with {2, 1, 1} gives 6 * 2 * 1 = 12.
    product *= Binomial(n, count);
    n -= count;
  }
  return product;
}

}  // namespace ZELM::QTX
