/*
 * Reads a run in two steps: a layout taken from the file's own bytes tells which variables there
 * are and how large, and the netCDF library is then asked only for ranges that fit that layout.
 * The constructor loads the tables of the scans and trims their counts of points. A load looks up
 * its range there, reads and scales masses and intensities, and last fetches the calibrator. The
 * length of m_times decides which indexes are valid.
 */
#include "qtx/spectraseq/YXNetCDFSSA.h"

#include <netcdfcpp.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <mutex>
#include <sstream>

#include "qtx/foundation/internal/Files.h"
#include "qtx/spectraseq/internal/NetCDFLayout.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr std::size_t kLongestCalibratorLine = 2559;
constexpr int kLogLevel = 9;

// Lives around every call of the netCDF library, which serves one thread at a time and otherwise
// ends the process on any error.
class LibraryCall {
  // Static, so all readers in the process share it. The members are built in order and destroyed
  // in reverse, so the library's error mode is changed and restored while the lock is held. The
  // mutex is not recursive: a function that holds a LibraryCall must not call another that makes
  // one.
  static inline std::mutex s_mutex;
  const std::lock_guard<std::mutex> m_lock{s_mutex};
  const NcError m_quiet{NcError::silent_nonfatal};
};

std::vector<std::string> ReadCalibratorLines(const char* fileName) {
  std::vector<std::string> lines;
  const std::string file = ReadTextFile(fileName).value_or("");
  for (std::string_view text = file; !text.empty();) {
    const std::string_view line = TakeLine(text);
    // A line that is too long ends the list instead of being skipped, since line k belongs to scan
    // k and a gap would shift all the calibrators after it.
    if (line.size() > kLongestCalibratorLine) break;
    lines.emplace_back(line);
  }
  return lines;
}

// Turns whatever the operator >> throws into false, so that the loads can answer a bad text with a
// code.
bool Parse(const std::string& text, CCalibrator& calibrator) {
  try {
    std::istringstream(text) >> calibrator;
    return true;
  } catch (...) {
    return false;
  }
}

}  // namespace

// Reads what the layout has found to be there.
class CYXNetCDFSSA::File {
 public:
  File(const char* name, NetCDFLayout layout) : layout(std::move(layout)) {
    const LibraryCall call;
    // The library would take some relative names for web addresses.
    m_file.emplace(std::filesystem::absolute(NativePath(name)).lexically_normal().c_str(),
                   NcFile::ReadOnly);
  }
  // The file is closed here by hand because members are destroyed after this body, when the lock
  // would already be released. For the same reason m_file is optional and is filled in the body of
  // the constructor.
  ~File() {
    const LibraryCall call;
    m_file.reset();
  }

  const NetCDFLayout layout;

  bool IsValid() const { return m_file->is_valid(); }

  // Numbers of any type in the file are converted.
  template <class T>
  bool Read(const char* name, long first, long count, std::vector<T>& values) const {
    const NetCDFLayout::Variable* variable = layout.Find(name, 1);
    if (variable == nullptr || count < 0) return false;
    values.clear();
    // Answered before the start is looked at, so an empty scan whose index is -1 still loads, with
    // no points.
    if (count == 0) return true;
    if (first < 0 || std::cmp_greater(first + count, variable->rows)) return false;
    // Memory is taken only after the range has been checked, so a damaged count cannot ask for
    // more values than the variable has rows.
    values.resize(count);
    const LibraryCall call;
    NcVar* source = m_file->get_var(variable->id);
    return source != nullptr && source->set_cur(first) && source->get(values.data(), count);
  }

  // Files that keep masses or intensities as whole numbers tell their unit and origin in
  // attributes. Some writers put 0 or a negative number there for a unit that they do not use.
  bool ReadScaled(const char* name, long first, long count, std::vector<double>& values) const {
    // Must come first: Attribute uses what the layout finds under this name without a check, and
    // Read fails if it is not there.
    if (!Read(name, first, count, values)) return false;
    const double stated = Attribute(name, "scale_factor").value_or(1.0);
    // A stored 2001 with the scale 0.05 and no offset becomes 100.05. NaN fails the comparison and
    // stays the unit, so that the last line refuses the load.
    const double unit = stated <= 0.0 ? 1.0 : stated;
    const double origin = Attribute(name, "add_offset").value_or(0.0);
    for (double& value : values) value = value * unit + origin;
    return std::isfinite(unit) && std::isfinite(origin);
  }

  bool ReadText(const char* name, long row, long length, std::string& text) const {
    const NetCDFLayout::Variable* variable = layout.Find(name, 2);
    if (variable == nullptr || std::cmp_greater_equal(row, variable->rows) || length < 0 ||
        std::cmp_greater(length, variable->columns)) {
      return false;
    }
    text.assign(length, '\0');
    if (length == 0) return true;
    const LibraryCall call;
    NcVar* source = m_file->get_var(variable->id);
    return source != nullptr && source->set_cur(row, 0) && source->get(text.data(), 1, length);
  }

 private:
  // Of a variable that is there; nothing unless it is one number.
  std::optional<double> Attribute(const char* variable, const char* name) const {
    const LibraryCall call;
    const NcVar* source = m_file->get_var(layout.Find(variable, 1)->id);
    // get_att gives the caller an object to delete. It is declared after the lock and so deleted
    // before the lock is released.
    const std::unique_ptr<NcAtt> attribute(source != nullptr ? source->get_att(name) : nullptr);
    if (!attribute || attribute->type() == ncChar || attribute->num_vals() != 1)
      return std::nullopt;
    return attribute->as_double(0);
  }

  std::optional<NcFile> m_file;
};

CYXNetCDFSSA::CYXNetCDFSSA(ERRORCODES& error, const char* fileName, E_TypeOfSpectrum type,
                           const char* calibratorFileName, int maxScans)
    : m_type(type) {
  // Stands until the file has been opened, so the early returns need not set it. They also leave
  // m_times empty, which makes the loads refuse every index before they touch m_file.
  error = CQTXError::TESTIO_FILEOPEN;
  std::ifstream stream = OpenForReading(fileName);
  std::optional<NetCDFLayout> layout = NetCDFLayout::Read(stream);
  if (!layout) return;
  m_file = std::make_unique<File>(fileName, std::move(*layout));
  if (!m_file->IsValid()) return;

  m_calibratorLines = ReadCalibratorLines(calibratorFileName);
  error = ReadScanTables(maxScans) ? CQTXError::QTX_OK
                                   : CQTXError::SPECTRASEQACCESS_INITIALIZATIONFAILED;
  // The times may have been read before another table failed. Emptying them is enough to close the
  // reader, since the loads check against them.
  if (error != CQTXError::QTX_OK) m_times.clear();
}

// Defined here because the unique_ptr needs the complete File to delete it.
CYXNetCDFSSA::~CYXNetCDFSSA() = default;

// Programs that crop a run may leave its former counts of points in the file, so a scan ends at the
// latest where the next one with points starts. Where the indexes are out of order, or the -1 that
// some writers give to empty scans, the counts hold.
bool CYXNetCDFSSA::ReadScanTables(unsigned int maxScans) {
  const auto& dimensions = m_file->layout.dimensions;
  if (!dimensions.contains("point_number") || !dimensions.contains("scan_number")) return false;
  const long scans = dimensions.at("scan_number");
  // Only the times are cut to maxScans. The other tables are read whole, because the last scan on
  // offer may have to end where one beyond it starts.
  if (!m_file->Read("scan_acquisition_time", 0, std::min<long>(scans, maxScans), m_times) ||
      !m_file->Read("scan_index", 0, scans, m_firstPoints) ||
      !m_file->Read("point_count", 0, scans, m_pointCounts)) {
    return false;
  }
  // Goes backwards with end as the start of the following scan. With 6 points, starts {0, 3, 3}
  // and counts {4, 5, 6}, the last scan gets 3 points, the middle one 0 and the first 3.
  long end = dimensions.at("point_number");
  for (long i = scans - 1; i >= 0; --i) {
    const long first = m_firstPoints[i];
    // A scan passed over keeps its count and does not move end, so it cannot shorten the scans
    // before it. The test of first against end also keeps the difference below from being
    // negative.
    if (m_pointCounts[i] <= 0 || first < 0 || first > end) continue;
    m_pointCounts[i] = std::min<long>(m_pointCounts[i], end - first);
    end = first;
  }
  return true;
}

CQTXError::ERRORCODES CYXNetCDFSSA::Load_tValues(std::vector<double>& times) const {
  times = m_times;
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CYXNetCDFSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                  std::vector<double>& y) const {
  if (i >= m_times.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  // Both reads use the same range, so on success x and y are equally long. If the intensities
  // fail, x has already been replaced.
  const bool isRead = m_file->ReadScaled("mass_values", m_firstPoints[i], m_pointCounts[i], x) &&
                      m_file->ReadScaled("intensity_values", m_firstPoints[i], m_pointCounts[i], y);
  return isRead ? CQTXError::QTX_OK : CQTXError::SPECTRASEQACCESS_LOADFAILED;
}

CQTXError::ERRORCODES CYXNetCDFSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                  std::vector<double>& y, CCalibrator& calibrator,
                                                  E_TypeOfSpectrum& type) const {
  if (const auto error = CYXNetCDFSSA::Load_Spectrum(i, x, y); error != CQTXError::QTX_OK)
    return error;
  type = m_type;
  return LoadCalibrator(i, calibrator);
}

CQTXError::ERRORCODES CYXNetCDFSSA::Load_Spectrum(
    unsigned int i, std::vector<double>& x, std::vector<double>& intensities,
    std::vector<double>& areas, std::vector<double>& widths, std::vector<double>& snRatios,
    std::vector<double>& extra, CCalibrator& calibrator, E_TypeOfSpectrum& type) const {
  // Done before the index is checked, so these come back empty from a failed load as well.
  for (std::vector<double>* column : {&areas, &widths, &snRatios, &extra}) column->clear();
  return Load_Spectrum(i, x, intensities, calibrator, type);
}

CQTXError::ERRORCODES CYXNetCDFSSA::LoadCalibrator(unsigned int i, CCalibrator& calibrator) const {
  const auto& variables = m_file->layout.variables;
  // One of the two variables is enough to expect a calibrator, and the load fails if the other is
  // missing. With neither, the argument is left alone and the answer is QTX_OK.
  const bool hasOwn = variables.contains("calibrators") || variables.contains("calib_count");
  if (m_type == PROFILE_SPECTRUM && m_calibratorLines.empty() && hasOwn) {
    std::vector<int> length;
    std::string text;
    calibrator = CCalibrator();
    // The order matters: length has its one element only once Read has succeeded. c_str() ends the
    // text at the first zero character, so padding behind it is not parsed.
    if (m_file->Read("calib_count", i, 1, length) &&
        m_file->ReadText("calibrators", i, length[0], text) && Parse(text.c_str(), calibrator)) {
      return calibrator.GetCalibrationError();
    }
    CQTXError::Log(kLogLevel, "CYXNetCDFSSA::Load_Spectrum: cannot establich calibrator %s",
                   text.c_str());
    return CQTXError::SPECTRASEQACCESS_LOADFAILED;
  }
  // A scan past the last line is settled before Parse is called, so its calibrator is not touched.
  if (i >= m_calibratorLines.size() || Parse(m_calibratorLines[i], calibrator))
    return CQTXError::QTX_OK;
  CQTXError::Log(kLogLevel,
                 "CYXNetCDFSSA::LoadSpectrum: cannot establich calibrator from calibString.dat");
  return CQTXError::SPECTRASEQACCESS_LOADFAILED;
}

}  // namespace ZELM::QTX
