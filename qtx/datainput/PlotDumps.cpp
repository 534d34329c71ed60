/*
 * Turns intervals, peaks, whole runs and settings into text for plotting programs, MATLAB and
 * LaTeX. The simpler dumps hand WriteDump a lambda, and it opens the file, runs the lambda and
 * folds a failed open or write into one code. The comb and the surface open and close their files
 * themselves, since one may append and the other fills four together. Scans limits a run to what
 * its three vectors share; SurfaceGrid is measured from it and must pass its size check before
 * peaks are spread over rows.
 */
#include "qtx/datainput/PlotDumps.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "qtx/datainput/DataInput.h"
#include "qtx/datainput/IoTOF.h"
#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Column = std::vector<double>;

// The feet lie 0.0001 outside the interval, so the sides are drawn almost upright: 1 to 2 at
// height 5 gives the points 0.9999 0, 1 5, 2 5 and 2.0001 0.
template <class Border>
void WriteBox(std::ostream& file, Border start, Border end, double height) {
  constexpr double kFoot = 0.0001;
  WriteLine(file, start - kFoot, 0);
  WriteLine(file, start, height);
  WriteLine(file, end, height);
  WriteLine(file, end + kFoot, 0);
}

template <class Border>
int DumpBoxes(const char* fileName, const std::vector<Border>& starts,
              const std::vector<Border>& ends, double height) {
  return WriteDump(fileName, [&](std::ostream& file) {
    for (std::size_t i = 0; i < std::min(starts.size(), ends.size()); ++i)
      WriteBox(file, starts[i], ends[i], height);
  });
}

template <class... Columns>
int DumpInterval(const char* fileName, double low, double high, const Column& x,
                 const Columns&... columns) {
  return WriteDump(fileName, [&](std::ostream& file) {
    for (std::size_t i = 0; i < std::min({x.size(), columns.size()...}); ++i) {
      // A NaN in x fails the comparison and drops its record, while a NaN in another column is
      // written. The whole of x is tested, so it need not be sorted.
      if (low <= x[i] && x[i] <= high) WriteLine(file, x[i], columns[i]...);
    }
  });
}

// The scans and peaks that all three vectors have.
struct Scans {
  const Column* times;
  const std::vector<Column>* masses;
  const std::vector<Column>* intensities;

  // A null vector counts as a run without scans, which keeps loops up to Count() from touching the
  // pointers.
  std::size_t Count() const {
    return times && masses && intensities
               ? std::min({times->size(), masses->size(), intensities->size()})
               : 0;
  }
  // The scan must be below Count(); the pointers are not tested again here.
  template <class Visit>
  void ForEachPeak(std::size_t scan, Visit visit) const {
    const Column &x = (*masses)[scan], &y = (*intensities)[scan];
    for (std::size_t k = 0; k < std::min(x.size(), y.size()); ++k) visit(x[k], y[k]);
  }
};

// The grid of a surface. Its last point lies one step before the highest mass.
struct SurfaceGrid {
  static constexpr double kPointsPerMass = 10.0, kStep = 0.1;
  static constexpr int kMostPoints = 10'000'000;

  // The initializer of `low` has already run, so `high` starts at minus infinity and the first
  // finite mass replaces both. Masses 10 and 10.2 give size 2, the points 10 and 10.1; a run with
  // one single mass gives no point.
  explicit SurfaceGrid(const Scans& scans) {
    double high = -low;
    for (std::size_t scan = 0; scan < scans.Count(); ++scan) {
      scans.ForEachPeak(scan, [&](double mass, double) {
        if (!std::isfinite(mass)) return;
        low = std::min(low, mass);
        high = std::max(high, mass);
      });
    }
    // The size later serves as a count of elements, so it must not become negative.
    size = std::max(PointOf(high), 0);
  }

  int PointOf(double mass) const { return RoundedIndex((mass - low) * kPointsPerMass); }
  void Spread(double mass, double intensity, Column& row) const {
    constexpr int kReach = 5;
    if (!std::isfinite(mass)) return;
    const int centre = PointOf(mass);
    // Five steps out the factor is down to exp(-12.5), about 4e-6. The highest mass is centred one
    // past the last point, so only its lower flank reaches the row. With intensities 1 at mass 10
    // and 2 at 10.2, point 0 receives 1 + 2 exp(-2) = 1.27067.
    for (int j = std::max(centre - kReach, 0); j <= centre + kReach && j < size; ++j) {
      row[j] += intensity * std::exp(-0.5 * (j - centre) * (j - centre));
    }
  }

  double low = std::numeric_limits<double>::infinity();
  int size;
};

// Leaves the line open, so the caller decides whether a line break follows.
template <class ValueAt>
void WriteRow(std::ostream& file, std::size_t count, ValueAt valueAt) {
  file.precision(kFewDigits);
  for (std::size_t i = 0; i < count; ++i) file << (i > 0 ? " " : "") << valueAt(i);
}

}  // namespace

int dump_intervalmarks(const char* fileName, const Column& borders, double height) {
  return WriteDump(fileName, [&](std::ostream& file) {
    // Steps over the ends, so a last start without an end is left out: 1, 2, 3 draws just the box
    // from 1 to 2.
    for (std::size_t i = 1; i < borders.size(); i += 2)
      WriteBox(file, borders[i - 1], borders[i], height);
  });
}

int dump_intervalmarks(const char* fileName, const Column& starts, const Column& ends,
                       double height) {
  return DumpBoxes(fileName, starts, ends, height);
}

int dump_intervalmarks(const char* fileName, const std::vector<int>& starts,
                       const std::vector<int>& ends, double height) {
  return DumpBoxes(fileName, starts, ends, height);
}

int dump_combForGnuPlot(const char* fileName, const Column& x, const Column& y, bool append) {
  constexpr double kFar = 1e200;
  constexpr double kBar = 1.3, kGap = 0.05;  // of the highest peak
  constexpr double kAbovePeak = 1.1;
  std::ofstream file = OpenDump(fileName, append ? std::ios::app : std::ios::trunc);
  if (!file.is_open()) return CQTXError::TESTIO_FILEOPEN;
  if (x.size() != y.size()) return CQTXError::QTX_ARRAYSIZE;
  // A NaN compares false and leaves these extremes as they are.
  double left = kFar, right = -kFar, highest = -kFar;
  for (std::size_t i = 0; i < x.size(); ++i) {
    left = std::min(left, x[i]);
    right = std::max(right, x[i]);
    highest = std::max(highest, y[i]);
  }
  // The empty line after each segment makes gnuplot lift the pen; without it the ticks would be
  // joined.
  const auto writeToBar = [&](double fromX, double fromY, double toX) {
    WriteLine(file, fromX, fromY);
    WriteLine(file, toX, kBar * highest);
    file << '\n';
  };
  // Separates the comb from what an appended file already holds.
  file << '\n';
  // For heights 10 and 20 the bar lies at 1.3 * 20 = 26, and the ticks start at 11 + 1 = 12 and 22
  // + 1 = 23.
  for (std::size_t i = 0; i < x.size(); ++i)
    writeToBar(x[i], kAbovePeak * y[i] + kGap * highest, x[i]);
  writeToBar(left, kBar * highest, right);
  return CloseDumps(file);
}

int dump_xyintervaldata(const char* fileName, double low, double high, const Column& x,
                        const Column& y) {
  return DumpInterval(fileName, low, high, x, y);
}

int dump_xyzintervaldata(const char* fileName, double low, double high, const Column& x,
                         const Column& y, const Column& z) {
  return DumpInterval(fileName, low, high, x, y, z);
}

int dump_LCMSV1(const char* fileName, const Column* times, const std::vector<Column>* masses,
                const std::vector<Column>* intensities) {
  const Scans scans{times, masses, intensities};
  return WriteDump(fileName, [&](std::ostream& file) {
    file.precision(kFewDigits);
    for (std::size_t scan = 0; scan < scans.Count(); ++scan) {
      scans.ForEachPeak(scan, [&](double mass, double intensity) {
        WriteLine(file, mass, (*times)[scan], intensity);
      });
      // A scan without peaks gets its empty line too, so the blocks still match the times by
      // position.
      file << '\n';
    }
  });
}

int dump_LCMSV2(const char* baseName, const Column* times, const std::vector<Column>* masses,
                const std::vector<Column>* intensities) {
  const Scans scans{times, masses, intensities};
  const SurfaceGrid grid(scans);
  // Must precede the opening of the files, which would replace existing ones, and the allocation
  // of a row of this size.
  if (grid.size > SurfaceGrid::kMostPoints) return CQTXError::QTX_ARRAYSIZE;
  if (baseName == nullptr) return CQTXError::TESTIO_FILEOPEN;
  std::string base = baseName;
  const auto open = [&](const char* suffix) { return OpenDump((base + suffix).c_str()); };
  std::ofstream timeFile = open(".t.dat"), massFile = open(".m.dat"), surface = open(".i.dat"),
                script = open(".m");
  if (!timeFile.is_open() || !massFile.is_open() || !surface.is_open() || !script.is_open())
    return CQTXError::TESTIO_FILEOPEN;

  WriteRow(timeFile, scans.Count(), [&](std::size_t scan) { return (*times)[scan]; });
  timeFile << '\n';
  // Multiplying by the index keeps rounding errors from adding up along the grid.
  WriteRow(massFile, grid.size, [&](std::size_t j) { return grid.low + SurfaceGrid::kStep * j; });
  massFile << '\n';
  Column row;
  for (std::size_t scan = 0; scan < scans.Count(); ++scan) {
    // Spread adds to what is there, so each scan needs a row of zeros.
    row.assign(grid.size, 0.0);
    scans.ForEachPeak(scan,
                      [&](double mass, double intensity) { grid.Spread(mass, intensity, row); });
    if (scan > 0) surface << '\n';
    WriteRow(surface, row.size(), [&](std::size_t j) { return row[j]; });
  }

  // The files are open by now; `open` refers to `base` itself and would use the doubled quotes in
  // their names.
  ReplaceSymbolsInString("'", "''", base);  // or the name would end the script's string
  for (const char matrix : {'i', 'm', 't'})
    script << matrix << " = dlmread('" << base << '.' << matrix << ".dat',' ');\n";
  // meshgrid gives a row for each time and a column for each mass, the layout of the intensity
  // file. The square root lets small peaks show beside large ones.
  script << "[mass, time] = meshgrid(m,t);\nsurf(mass,time,sqrt(i))\n";
  return CloseDumps(timeFile, massFile, surface, script);
}

int dump_parameter(std::ostream& out, const std::vector<std::string>& names,
                   const std::vector<std::string>& texts, const Column& values, const Column& ends,
                   const Column& steps, const std::vector<int>& decimals) {
  const PlainNumbers plain(out);
  out.precision(kAllDigits);
  out << "\\begin{tabular}{|l|r|}\n\\hline\n\\em{Parameter} & \\em{Value} \\\\\n\\hline\n";
  for (std::size_t i = 0; i < std::min(names.size(), texts.size()); ++i) {
    // A row with text needs no numbers and may stand beyond the end of the numeric vectors.
    if (texts[i].empty() &&
        i >= std::min({values.size(), ends.size(), steps.size(), decimals.size()}))
      break;
    out << names[i] << " & " << texts[i];
    if (texts[i].empty()) {
      out.precision(decimals[i]);
      out << std::fixed << values[i];
      // Only a value that varies shows a range: 0.5 to 1.5 by 0.1 with two decimals reads 0.50 ..
      // 1.50 (0.10), while 3 to 3 stays 3.
      if (ends[i] != values[i] && steps[i] != 0.0)
        out << " .. " << ends[i] << " (" << steps[i] << ')';
    }
    out << " \\\\\n";
  }
  out << "\\hline\n\\end{tabular}" << std::endl;
  return CQTXError::QTX_OK;
}

int dump_murvek(const char* folder, const char* processing, const Column& intensities, bool raw,
                bool real, int exponent) {
  // The strings built from these names cannot be made from null.
  if (folder == nullptr || processing == nullptr) return CQTXError::TESTIO_FILEOPEN;
  UNSUPPORTED::CIoTOF spectrum(".\\", ".\\", folder, processing);
  spectrum.m_vIntensities = intensities;
  spectrum.m_nNCProc = exponent;
  return spectrum.SaveSpec(raw, real) == CQTXError::QTX_OK ? CQTXError::QTX_OK
                                                           : CQTXError::TESTIO_FILEOPEN;
}

}  // namespace ZELM::QTX
