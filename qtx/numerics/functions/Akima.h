#pragma once

#include <vector>

namespace ZELM::QTX {

// Local interpolation through nodes with strictly ascending x: a cubic between each two
// neighbouring nodes, whose slopes follow the nearby nodes only. A step or an outlier does not make
// it swing elsewhere, as it would a spline.
//
//   const CAkima akima;
//   std::vector<double> slopes, values, derivatives;
//   int status;
//   akima.CalcAkimaDerivatives(x, y, slopes, status);
//   akima.CalcAkimaInterpolation(positions, values, derivatives, x, y, slopes, status, 0);
//
// Beyond the nodes the curve keeps the end values; through two nodes it is a straight line.
class CAkima {
 public:
  // The slope d at every node. The status becomes 1, or CAKIMA_NODES_ARRAYSIZE_MISMATCH with zeros
  // in d when x and y do not match.
  void CalcAkimaDerivatives(const std::vector<double>& x, const std::vector<double>& y,
                            std::vector<double>& d, int& status) const;

  // The curve y and its slope dy at one or many positions, for the nodes xn, yn with the slopes dn.
  // A positive mode keeps the curve from falling below the smaller of the two node values around a
  // position, a negative one from rising above the larger. The status becomes 1, or
  // CAKIMA_NODES_ARRAYSIZE_MISMATCH with y and dy untouched when the nodes do not match.
  void CalcAkimaInterpolation(double x, double& y, double& dy, const std::vector<double>& xn,
                              const std::vector<double>& yn, const std::vector<double>& dn,
                              int& status, int mode) const;
  void CalcAkimaInterpolation(const std::vector<double>& x, std::vector<double>& y,
                              std::vector<double>& dy, const std::vector<double>& xn,
                              const std::vector<double>& yn, const std::vector<double>& dn,
                              int& status, int mode) const;
};

}  // namespace ZELM::QTX
