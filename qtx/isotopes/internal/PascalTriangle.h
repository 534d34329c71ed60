#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

namespace ZELM::QTX {

// Binomial coefficients from a table, and from logarithms beyond it.
class CPascalTriangle {
 public:
  explicit CPascalTriangle(unsigned int rows);

  // The triangle of 1028 rows, whose largest entries a double still holds. Threads may share it.
  static boost::shared_ptr<const CPascalTriangle> GetSharedInstance();

  double Binomial(unsigned int n, unsigned int k) const;
  // n! over the factorials of the counts; 0 unless they sum to n.
  double Multinomial(unsigned int n, const std::vector<unsigned int>& counts) const;

 private:
  std::vector<std::vector<double>> m_rows;
};

}  // namespace ZELM::QTX
