#pragma once

#include <complex>
#include <string>
#include <vector>

namespace ZELM::QTX {

// Write vectors of numbers into text files that plotting tools read: a record on each line, its
// values separated by a blank. Algorithms leave their diagnostic files with them.
//
// A file of the same name is replaced. There are as many records as the shortest column has values,
// a missing array having none. The answer is 1, or TESTIO_FILEOPEN when the file cannot be written.

// Columns side by side. Ranges include their last index and end with the data.
int dump_xdata(const char* fileName, const std::vector<double>& v, unsigned int first,
               unsigned int last);
int dump_xydata(const char* fileName, const std::vector<double>& x, const std::vector<double>& y);
int dump_xydata(const char* fileName, const double* x, const double* y, unsigned int n);
int dump_xyzdata(const char* fileName, const std::vector<double>& x, const std::vector<double>& y,
                 const std::vector<double>& z);
int dump_xyzwdata(const char* fileName, const std::vector<double>& x, const std::vector<double>& y,
                  const std::vector<double>& z, const std::vector<double>& w);
// A range in which an end beyond the data means the last point.
int dump_xyidata(const char* fileName, const double* x, const double* y, unsigned int n,
                 unsigned int from, unsigned int to);
// x and the sum y + z.
int dump_xyadddata(const char* fileName, const std::vector<double>& x, const std::vector<double>& y,
                   const std::vector<double>& z);
// Real and imaginary parts.
int dump_xycdata(const char* fileName, const std::vector<std::complex<double>>& c);
int dump_xycdata(const char* fileName, const std::vector<std::complex<float>>& c);
// The index, from 0, and the value.
int dump_iydata(const char* fileName, const std::vector<double>& y);
int dump_iydata(const char* fileName, const std::vector<unsigned int>& y);
int dump_iydata(const char* fileName, const std::vector<int>& y);

// Files of a series. With the base name "run" and the number 7 they are called run_7.dat; those
// with an index in front end with an empty line.
int dump_xyndata(const char* baseName, int n, const std::vector<double>& x,
                 const std::vector<double>& y);
int dump_ixyndata(const char* baseName, int n, const std::vector<double>& x,
                  const std::vector<double>& y);
int dump_ixyzndata(const char* baseName, int n, const std::vector<double>& x,
                   const std::vector<double>& y, const std::vector<double>& z);
// With the value 1.5 they are called run_1.500000.3.dat.
int dump_xyvdata(const char* baseName, double v, const std::vector<double>& x,
                 const std::vector<double>& y);
int dump_xyzvdata(const char* baseName, double v, const std::vector<double>& x,
                  const std::vector<double>& y, const std::vector<double>& z);
int dump_xyzwvdata(const char* baseName, double v, const std::vector<double>& x,
                   const std::vector<double>& y, const std::vector<double>& z,
                   const std::vector<double>& w);

// Sticks from zero up to the values: a line for either end and an empty one.
int dump_xylines(const char* fileName, const std::vector<double>& x, const std::vector<double>& y,
                 unsigned int first, unsigned int last);
int dump_xyzlines(const char* fileName, const std::vector<double>& x, const std::vector<double>& y,
                  const std::vector<double>& z);
int dump_xyzwlines(const char* fileName, const std::vector<double>& x, const std::vector<double>& y,
                   const std::vector<double>& z, const std::vector<double>& w);
int dump_xyaddlines(const char* fileName, const std::vector<double>& x,
                    const std::vector<double>& y, const std::vector<double>& z);

// Any number of columns. Without a column there is no file, and the answer is 0 (UNKNOWN).
//
// The columns `first` to `last` that are not null, under a header if there is one.
int dump_data(const char* fileName, const std::vector<std::vector<double>*>& columns,
              unsigned int first, unsigned int last, std::string header);
// The rows firstRow to lastRow, all of them: 0 stands for values that a column does not have. A
// lastRow of 4294967295 ends with the longest column.
int dump_data(const char* fileName, const std::vector<std::vector<double>>& columns,
              unsigned int firstRow, unsigned int lastRow);
// The same with a line for each column.
int dump_dataTransposed(const char* fileName, const std::vector<std::vector<double>>& columns,
                        unsigned int firstRow, unsigned int lastRow);
// A polyline with a spike for each row at the x of the first column.
int dump_lines(const char* fileName, const std::vector<std::vector<double>>& columns,
               unsigned int firstRow, unsigned int lastRow);
// Blocks of x and y, one for each pair of columns, with an empty line after each. An odd number of
// columns is refused as well.
int dump_xyblocks(const char* fileName, const std::vector<std::vector<double>>& columns);

}  // namespace ZELM::QTX
