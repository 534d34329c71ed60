#pragma once

#include <iosfwd>
#include <string>
#include <vector>

// Write what is more than columns: intervals, combs, whole runs and tables of settings. As
// in ColumnDumps.h a file is replaced, records end with the shortest vector, and the answer is
// QTX_OK or TESTIO_FILEOPEN.

namespace ZELM::QTX {

// A polyline along zero with a box of the given height over each interval. The first form takes
// start and end in turns.
int dump_intervalmarks(const char* fileName, const std::vector<double>& borders, double height);
int dump_intervalmarks(const char* fileName, const std::vector<double>& starts,
                       const std::vector<double>& ends, double height);
int dump_intervalmarks(const char* fileName, const std::vector<int>& starts,
                       const std::vector<int>& ends, double height);

// A tick from just above each peak up to a common bar. Vectors of different lengths give
// QTX_ARRAYSIZE.
int dump_combForGnuPlot(const char* fileName, const std::vector<double>& x,
                        const std::vector<double>& y, bool append);

// The points with low <= x <= high.
int dump_xyintervaldata(const char* fileName, double low, double high, const std::vector<double>& x,
                        const std::vector<double>& y);
int dump_xyzintervaldata(const char* fileName, double low, double high,
                         const std::vector<double>& x, const std::vector<double>& y,
                         const std::vector<double>& z);

// The peaks of a run, with six digits: mass, time and intensity on a line, and an empty one after
// each scan.
int dump_LCMSV1(const char* fileName, const std::vector<double>* times,
                const std::vector<std::vector<double>>* masses,
                const std::vector<std::vector<double>>* intensities);
// The same as a surface over a grid of 0.1 mass units, on which each peak is a Gaussian of one
// step: baseName.t.dat, .m.dat and .i.dat, and the MATLAB script baseName.m that draws them. Masses
// that are not finite are left out. A grid of more than ten million points gives QTX_ARRAYSIZE and
// no files.
int dump_LCMSV2(const char* baseName, const std::vector<double>* times,
                const std::vector<std::vector<double>>* masses,
                const std::vector<std::vector<double>>* intensities);

// A LaTeX table of settings. A row shows its text, or without one its value or the range from there
// to its end, with its `decimals`. The table ends at the first row that lacks what it needs.
// The stream keeps the fixed notation and the decimals of the last value. Always QTX_OK.
int dump_parameter(std::ostream& out, const std::vector<std::string>& names,
                   const std::vector<std::string>& texts, const std::vector<double>& values,
                   const std::vector<double>& ends, const std::vector<double>& steps,
                   const std::vector<int>& decimals);

// Writes intensities, in units of 2^exponent, into an acquisition folder, as CIoTOF::SaveSpec does.
// Raw points are read back without that unit.
int dump_murvek(const char* folder, const char* processing, const std::vector<double>& intensities,
                bool raw, bool real, int exponent);

}  // namespace ZELM::QTX
