#pragma once

#include <vector>

namespace ZELM::QTX {

// Erosion and dilation of a sequence: each value becomes the smallest (erosion) or the largest
// (dilation) one of the window around it, which is clipped at the ends of the data. An erosion
// followed by a dilation is an opening: it takes away the peaks that are narrower than the window
// and leaves the baseline.
//
// The window has an odd number of points, either the same everywhere or one that varies along the
// data: the widths then cut the data into blocks, and each block has its own length as the window
// of its points. Neighbouring widths a and b must satisfy b <= 2a + 1 and a <= 2b + 1, and together
// the widths must reach beyond the last point.
//
// The time does not depend on the width. All operations work in place.
template <class T>
class CMorphology {
 public:
  enum E_ERRORCODES : int {
    MORPHOLOGY_OK = 0,
    // A width is even, below 1 or above the number of points, or an array is missing.
    MORPHOLOGY_WIDTH = 2,
    // Neighbouring widths differ too much.
    MORPHOLOGY_NEIGHBOURS = 3,
    // The widths do not reach beyond the last point.
    MORPHOLOGY_TOO_SHORT = 4,
  };
};

template <class T>
class CMorphologyCoreAlgorithms;
template <class T>
class CMorphologyVanHerkOperator;
template <class T>
class CMorphologyVariableWidthVanHerkOperator;

template <>
class CMorphologyCoreAlgorithms<double> {
 public:
  using E_ERRORCODES = CMorphology<double>::E_ERRORCODES;

  E_ERRORCODES Dilation1DFixedFlatSE(std::vector<double>& x, unsigned int p) const {
    return FixedWidth(x, p, true);
  }
  E_ERRORCODES Erosion1DFixedFlatSE(std::vector<double>& x, unsigned int p) const {
    return FixedWidth(x, p, false);
  }
  E_ERRORCODES Dilation1DVariableWidthFlatSE(std::vector<double>& x,
                                             std::vector<int>& widths) const {
    return VariableWidth(x, widths, true);
  }
  E_ERRORCODES Erosion1DVariableWidthFlatSE(std::vector<double>& x,
                                            std::vector<int>& widths) const {
    return VariableWidth(x, widths, false);
  }

  // The same for n values in memory of the caller; `work` has room for 2n values.
  E_ERRORCODES Dilation1DFixedFlatSE(double* x, double* work, unsigned int n,
                                     unsigned int p) const {
    return FixedWidth(x, work, n, p, true);
  }
  E_ERRORCODES Erosion1DFixedFlatSE(double* x, double* work, unsigned int n, unsigned int p) const {
    return FixedWidth(x, work, n, p, false);
  }
  E_ERRORCODES Dilation1DVariableWidthFlatSE(double* x, int* widths, double* work, unsigned int n,
                                             unsigned int nWidths) const {
    return VariableWidth(x, widths, work, n, nWidths, true);
  }
  E_ERRORCODES Erosion1DVariableWidthFlatSE(double* x, int* widths, double* work, unsigned int n,
                                            unsigned int nWidths) const {
    return VariableWidth(x, widths, work, n, nWidths, false);
  }

 private:
  static E_ERRORCODES FixedWidth(std::vector<double>& x, unsigned int p, bool dilation);
  static E_ERRORCODES FixedWidth(double* x, double* work, unsigned int n, unsigned int p,
                                 bool dilation);
  static E_ERRORCODES VariableWidth(std::vector<double>& x, std::vector<int>& widths,
                                    bool dilation);
  static E_ERRORCODES VariableWidth(double* x, int* widths, double* work, unsigned int n,
                                    unsigned int nWidths, bool dilation);
};

// The operators behind them, after van Herk and Gil and Werman. The working arrays g and h have n
// values each; the others are not needed.
template <>
class CMorphologyVanHerkOperator<double> {
 public:
  using E_ERRORCODES = CMorphology<double>::E_ERRORCODES;

  E_ERRORCODES ErosionDilation1DFixedFlatSE(double* x, double* g, double* h, double* r,
                                            unsigned int n, unsigned int p, bool dilation) const;
};

template <>
class CMorphologyVariableWidthVanHerkOperator<double> {
 public:
  using E_ERRORCODES = CMorphology<double>::E_ERRORCODES;

  E_ERRORCODES ErosionDilation1DVariableWidthFlatSE(double* x, double* g, double* h, double* r1,
                                                    double* r2, int* widths, int n, int nWidths,
                                                    bool dilation) const;
};

}  // namespace ZELM::QTX
