/*
 * Writes columns of numbers to text files, as plain rows, as blocks or as sticks for plotting.
 * Most public functions only choose a file name, a range and the columns, and leave the rest to a
 * few templates. These write through WriteDump, whose result goes back to the caller. Where
 * columns differ in length the shortest usually sets the number of rows; the two dumps of a table
 * with a range of rows fill up with zeros instead.
 */
#include "qtx/datainput/ColumnDumps.h"

#include <algorithm>
#include <limits>
#include <span>

#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Column = std::vector<double>;

// Columns that are computed while they are written.
struct Indices {
  // The largest size lets the other columns decide how many rows there are.
  std::size_t size() const { return std::numeric_limits<std::size_t>::max(); }
  std::size_t operator[](std::size_t i) const { return i; }
};
// It refers to the columns without copying them, so it must not outlive the call that it is made
// for.
struct Sum {
  const Column& a;
  const Column& b;
  std::size_t size() const { return std::min(a.size(), b.size()); }
  double operator[](std::size_t i) const { return a[i] + b[i]; }
};

// The values first to last, as far as there are any.
std::span<const double> Range(std::span<const double> values, std::size_t first, std::size_t last) {
  // The last index is included. Of ten values, 3 to 5 gives three, 8 to 20 gives the two that
  // exist, and 12 to 20 gives none.
  const std::size_t end = std::min(last + 1, values.size());
  return first < end ? values.subspan(first, end - first) : std::span<const double>();
}

// A null pointer counts as an empty array, whatever n says.
std::span<const double> Array(const double* values, unsigned int n) {
  return {values, values != nullptr ? n : 0};
}

// Rows stop at the shortest column, so no index leaves its column. Indices with columns of 5 and 3
// values give 3 rows.
template <class... Columns>
std::size_t RecordCount(const Columns&... columns) {
  return std::min({columns.size()...});
}

template <class... Columns>
void WriteRecords(std::ostream& file, const Columns&... columns) {
  const std::size_t count = RecordCount(columns...);
  for (std::size_t i = 0; i < count; ++i) WriteLine(file, columns[i]...);
}

template <class... Columns>
int DumpRecords(const char* fileName, const Columns&... columns) {
  return WriteDump(fileName, [&](std::ostream& file) { WriteRecords(file, columns...); });
}

// The blank line ends the block even when there are no records in it.
template <class... Columns>
int DumpBlock(const char* fileName, const Columns&... columns) {
  return WriteDump(fileName, [&](std::ostream& file) {
    WriteRecords(file, columns...);
    file << '\n';
  });
}

// Each record becomes a stick of its own: a foot at x with zeros, the record itself, and a blank
// line that separates it from the next. For x = 5 and y = 7 the foot reads "5 0.0".
template <class X, class... Values>
int DumpSticks(const char* fileName, const X& x, const Values&... values) {
  return WriteDump(fileName, [&](std::ostream& file) {
    const std::size_t count = RecordCount(x, values...);
    for (std::size_t i = 0; i < count; ++i) {
      file << x[i];
      // The foot needs one zero for each value column to have as many columns as the record.
      for (std::size_t value = 0; value < sizeof...(values); ++value) file << " 0.0";
      file << '\n';
      WriteLine(file, x[i], values[i]...);
      file << '\n';
    }
  });
}

// The real part goes to the first column and the imaginary part to the second.
template <class T>
int DumpComplex(const char* fileName, const std::vector<std::complex<T>>& c) {
  return WriteDump(fileName, [&](std::ostream& file) {
    for (const std::complex<T>& value : c) WriteLine(file, value.real(), value.imag());
  });
}

// A missing base name counts as empty. Base "run" and number 7 with the extension ".dat" give
// "run_7.dat".
std::string NumberedName(const char* baseName, const std::string& number, const char* extension) {
  return (baseName != nullptr ? baseName : "") + ("_" + number) + extension;
}
std::string SeriesName(const char* baseName, int n) {
  return NumberedName(baseName, std::to_string(n), ".dat");
}
// The other extension keeps this series apart from the one numbered by integers.
std::string SeriesName(const char* baseName, double v) {
  return NumberedName(baseName, FormatFixed(v, 6), ".3.dat");
}

// The row after the last one. The largest number there is means the end of the longest column.
std::size_t EndOfRows(const std::vector<Column>& columns, unsigned int lastRow) {
  // The largest number is excluded here, so adding one cannot wrap to zero.
  if (lastRow < std::numeric_limits<unsigned int>::max()) return lastRow + 1;
  // This dereferences the longest column, so the callers must have turned away an empty table
  // before.
  return std::ranges::max_element(columns, {}, &Column::size)->size();
}

// Short columns are padded, which keeps the rows of a table complete.
double ValueOrZero(const Column& column, std::size_t row) {
  return row < column.size() ? column[row] : 0.0;
}

}  // namespace

int dump_xdata(const char* fileName, const Column& v, unsigned int first, unsigned int last) {
  return DumpRecords(fileName, Range(v, first, last));
}

int dump_xydata(const char* fileName, const Column& x, const Column& y) {
  return DumpRecords(fileName, x, y);
}

int dump_xydata(const char* fileName, const double* x, const double* y, unsigned int n) {
  return DumpRecords(fileName, Array(x, n), Array(y, n));
}

int dump_xyzdata(const char* fileName, const Column& x, const Column& y, const Column& z) {
  return DumpRecords(fileName, x, y, z);
}

int dump_xyzwdata(const char* fileName, const Column& x, const Column& y, const Column& z,
                  const Column& w) {
  return DumpRecords(fileName, x, y, z, w);
}

int dump_xyidata(const char* fileName, const double* x, const double* y, unsigned int n,
                 unsigned int from, unsigned int to) {
  // Limits beyond the data move to the last point: with n = 10, from 20 to 30 writes only point 9.
  // If n is zero, both limits become zero and the empty arrays still give no rows.
  const unsigned int lastPoint = n > 0 ? n - 1 : 0;
  from = std::min(from, lastPoint);
  to = std::min(to, lastPoint);
  return DumpRecords(fileName, Range(Array(x, n), from, to), Range(Array(y, n), from, to));
}

// The sums are formed row by row while writing, and reach as far as the shorter of y and z.
int dump_xyadddata(const char* fileName, const Column& x, const Column& y, const Column& z) {
  return DumpRecords(fileName, x, Sum{y, z});
}

int dump_xycdata(const char* fileName, const std::vector<std::complex<double>>& c) {
  return DumpComplex(fileName, c);
}

int dump_xycdata(const char* fileName, const std::vector<std::complex<float>>& c) {
  return DumpComplex(fileName, c);
}

// The first column is the row number, counted from zero.
int dump_iydata(const char* fileName, const Column& y) {
  return DumpRecords(fileName, Indices(), y);
}

int dump_iydata(const char* fileName, const std::vector<unsigned int>& y) {
  return DumpRecords(fileName, Indices(), y);
}

int dump_iydata(const char* fileName, const std::vector<int>& y) {
  return DumpRecords(fileName, Indices(), y);
}

int dump_xyndata(const char* baseName, int n, const Column& x, const Column& y) {
  return DumpRecords(SeriesName(baseName, n).c_str(), x, y);
}

// Here the file ends with a blank line after the records, unlike that of dump_xyndata.
int dump_ixyndata(const char* baseName, int n, const Column& x, const Column& y) {
  return DumpBlock(SeriesName(baseName, n).c_str(), Indices(), x, y);
}

int dump_ixyzndata(const char* baseName, int n, const Column& x, const Column& y, const Column& z) {
  return DumpBlock(SeriesName(baseName, n).c_str(), Indices(), x, y, z);
}

int dump_xyvdata(const char* baseName, double v, const Column& x, const Column& y) {
  return DumpRecords(SeriesName(baseName, v).c_str(), x, y);
}

int dump_xyzvdata(const char* baseName, double v, const Column& x, const Column& y,
                  const Column& z) {
  return DumpRecords(SeriesName(baseName, v).c_str(), x, y, z);
}

int dump_xyzwvdata(const char* baseName, double v, const Column& x, const Column& y,
                   const Column& z, const Column& w) {
  return DumpRecords(SeriesName(baseName, v).c_str(), x, y, z, w);
}

int dump_xylines(const char* fileName, const Column& x, const Column& y, unsigned int first,
                 unsigned int last) {
  // Both columns get the same range, so that each x keeps its y.
  return DumpSticks(fileName, Range(x, first, last), Range(y, first, last));
}

int dump_xyzlines(const char* fileName, const Column& x, const Column& y, const Column& z) {
  return DumpSticks(fileName, x, y, z);
}

int dump_xyzwlines(const char* fileName, const Column& x, const Column& y, const Column& z,
                   const Column& w) {
  return DumpSticks(fileName, x, y, z, w);
}

int dump_xyaddlines(const char* fileName, const Column& x, const Column& y, const Column& z) {
  return DumpSticks(fileName, x, Sum{y, z});
}

// The limits select columns here, not rows as in the overload below. Null columns are left out,
// and the remaining ones close up.
int dump_data(const char* fileName, const std::vector<Column*>& columns, unsigned int first,
              unsigned int last, std::string header) {
  if (columns.empty()) return CQTXError::UNKNOWN;
  std::vector<const Column*> written;
  // The second condition ends the loop even if last is the largest number there is.
  for (std::size_t c = first; c <= last && c < columns.size(); ++c) {
    if (columns[c] != nullptr) written.push_back(columns[c]);
  }
  // With no column left there are no rows, and the file gets the header at most.
  std::size_t rowCount = written.empty() ? 0 : written[0]->size();
  for (const Column* column : written) rowCount = std::min(rowCount, column->size());

  return WriteDump(fileName, [&](std::ostream& file) {
    if (!header.empty()) WriteLine(file, header);
    for (std::size_t row = 0; row < rowCount; ++row) {
      for (const Column* column : written) file << (*column)[row] << ' ';
      file << '\n';
    }
  });
}

int dump_data(const char* fileName, const std::vector<Column>& columns, unsigned int firstRow,
              unsigned int lastRow) {
  if (columns.empty()) return CQTXError::UNKNOWN;
  // A given last row is honoured beyond the data: columns of 3 values and a last row of 9 give ten
  // rows from row 0, seven of them zeros.
  const std::size_t end = EndOfRows(columns, lastRow);
  return WriteDump(fileName, [&](std::ostream& file) {
    for (std::size_t row = firstRow; row < end; ++row) {
      for (const Column& column : columns) file << ValueOrZero(column, row) << ' ';
      file << '\n';
    }
  });
}

// Each column becomes one line of the file, with the same padding as in dump_data.
int dump_dataTransposed(const char* fileName, const std::vector<Column>& columns,
                        unsigned int firstRow, unsigned int lastRow) {
  if (columns.empty()) return CQTXError::UNKNOWN;
  const std::size_t end = EndOfRows(columns, lastRow);
  return WriteDump(fileName, [&](std::ostream& file) {
    for (const Column& column : columns) {
      for (std::size_t row = firstRow; row < end; ++row) {
        file << ValueOrZero(column, row) << ' ';
      }
      file << '\n';
    }
  });
}

int dump_lines(const char* fileName, const std::vector<Column>& columns, unsigned int firstRow,
               unsigned int lastRow) {
  if (columns.empty()) return CQTXError::UNKNOWN;
  // Each row is drawn as a narrow spike: for x = 5 the feet stand at 4.9999 and 5.0001 with the
  // values between them at 5. The curve thus returns to zero on both sides without blank lines.
  constexpr double kHalfWidth = 0.0001;
  // There is no padding here, since a missing x or value would draw a false spike at zero.
  std::size_t rowCount = columns[0].size();
  for (const Column& column : columns) rowCount = std::min(rowCount, column.size());

  return WriteDump(fileName, [&](std::ostream& file) {
    const auto writeFoot = [&](double x) {
      file << x << ' ';
      // The loop starts at 1, as column 0 holds the x that has just been written.
      for (std::size_t c = 1; c < columns.size(); ++c) file << "0.0 ";
      file << '\n';
    };
    for (std::size_t row = firstRow; row <= lastRow && row < rowCount; ++row) {
      writeFoot(columns[0][row] - kHalfWidth);
      for (const Column& column : columns) file << column[row] << ' ';
      file << '\n';
      writeFoot(columns[0][row] + kHalfWidth);
    }
  });
}

int dump_xyblocks(const char* fileName, const std::vector<Column>& columns) {
  // The columns are taken in pairs of x and y, so an odd number is refused before a file is
  // written.
  if (columns.empty() || columns.size() % 2 != 0) return CQTXError::UNKNOWN;
  return WriteDump(fileName, [&](std::ostream& file) {
    for (std::size_t pair = 0; pair < columns.size(); pair += 2) {
      // Each pair has its own number of rows. Six columns give three blocks, with a blank line
      // after each.
      WriteRecords(file, columns[pair], columns[pair + 1]);
      file << '\n';
    }
  });
}

}  // namespace ZELM::QTX
