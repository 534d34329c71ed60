/*
 * A run is flattened into one long list of masses and one of intensities, with the start and
 * length of each spectrum kept per scan, and these arrays are written as netCDF variables. The
 * masses and intensities of a spectrum must be equal in number, since both lists share the same
 * starts and counts.
 */
#pragma once

#include <netcdfcpp.h>

#include <algorithm>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "qtx/testing/Runs.h"

namespace ZELM::QTX::internal {

struct AndiOptions {
  NcFile::FileFormat format = NcFile::Classic;
  // As floats, masses near 800 are rounded to steps of about 6e-5; ncDouble keeps them as they
  // are.
  NcType typeOfMasses = ncFloat;
  bool hasUnlimitedPoints = true;
  bool hasCalibrators = false;
};

// Writes a run as an ANDI-MS file.
inline void WriteAndiFile(const char* name, const HostRun& run, const AndiOptions& options = {}) {
  std::vector<double> times, masses, intensities;
  std::vector<int> firstPoints, pointCounts, textLengths;
  std::vector<std::string> texts;
  for (const auto& [time, x, y, calibrator] : run.spectra) {
    times.push_back(time);
    // Taken before the masses are appended: spectra of 3 and 2 points start at 0 and 3.
    firstPoints.push_back(masses.size());
    pointCounts.push_back(x.size());
    masses.insert(masses.end(), x.begin(), x.end());
    intensities.insert(intensities.end(), y.begin(), y.end());
    texts.push_back((std::ostringstream() << calibrator).str());
    textLengths.push_back(texts.back().size());
  }

  // Keeps the netCDF library from printing or ending the program on an error, so that the check
  // below can throw. It is declared before the file and thus outlives it.
  const NcError quiet(NcError::silent_nonfatal);
  NcFile file(name, NcFile::Replace, nullptr, 0, options.format);
  if (!file.is_valid()) throw std::runtime_error(std::string(name) + ": cannot be written");
  file.add_att("ms_template_revision", "1.0.1");
  const NcDim* scans = file.add_dim("scan_number", times.size());
  const NcDim* points =
      file.add_dim("point_number", options.hasUnlimitedPoints ? NC_UNLIMITED : masses.size());
  const auto add = [&](const char* variable, NcType type, const NcDim* over, const auto& values) {
    file.add_var(variable, type, over)->put(values.data(), values.size());
  };
  add("scan_acquisition_time", ncDouble, scans, times);
  add("scan_index", ncInt, scans, firstPoints);
  add("point_count", ncInt, scans, pointCounts);
  add("mass_values", options.typeOfMasses, points, masses);
  add("intensity_values", ncFloat, points, intensities);
  if (!options.hasCalibrators) return;

  add("calib_count", ncInt, scans, textLengths);
  // The longest text sets the width of all rows. The run needs at least one spectrum here, as an
  // empty list has no maximum.
  const NcDim* characters = file.add_dim("calib_length", std::ranges::max(textLengths));
  NcVar* calibrators = file.add_var("calibrators", ncChar, scans, characters);
  for (std::size_t i = 0; i < texts.size(); ++i) {
    // Shorter texts leave the rest of their row unwritten; calib_count holds their true lengths.
    calibrators->set_cur(i, 0);
    calibrators->put(texts[i].data(), 1, texts[i].size());
  }
}

}  // namespace ZELM::QTX::internal
