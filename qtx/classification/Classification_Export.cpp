/*
 * Writes the prepared data of all classes as a text table, with a line of feature names and then
 * one row per sample for each class. ExportData checks that everything asked for is there before
 * it creates a Table, so missing data leave the stream untouched. The Table constructor writes the
 * three leading names without ending the line, and the first WriteNames call completes it. Names
 * and values both go through WriteFeatures, which keeps their columns in step.
 */
#include <algorithm>
#include <cmath>
#include <fstream>
#include <iomanip>

#include "qtx/classification/Classification.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"
#include "qtx/foundation/xml/internal/XmlElements.h"

namespace ZELM::QTX {
namespace {

using Parameter = CClassificationDataExportParameter;

class Table {
 public:
  Table(const Parameter& parameter, std::ostream& file)
      : m_file(file),
        m_plain(file),
        m_hasCommas(parameter.Get_TypeOfExport() == Parameter::COMMA_SEPARATED),
        m_separator(m_hasCommas ? ", " : parameter.Get_ColumnSeparator()) {
    // The order of these lines is the order of the columns within each feature.
    if (parameter.Get_UseArea()) m_quantities.push_back({"A_", nullptr});
    if (parameter.Get_UseIntensity()) {
      m_quantities.push_back({"I_", &tagPeakFinderResult::m_dIntensity});
    }
    if (parameter.Get_UseSNRatio())
      m_quantities.push_back({"S_", &tagPeakFinderResult::m_dSNRatio});

    // Comma separation overrides both the separator and the delimiter of the settings. The
    // delimiter encloses just these three names; feature names are written bare.
    const std::string delimiter = m_hasCommas ? "\"" : parameter.Get_TextDelimiter();
    // With fixed notation the precision counts decimals. It stays set on the stream, so WriteNames
    // and WriteRow each set their own.
    m_file << std::fixed;
    for (const char* name : {"No", "Class", "SubClass"}) {
      m_file << delimiter << name << delimiter << m_separator;
    }
  }

  // Names each feature by the centre of its mass window: 1234.0 to 1235.134 gives 1234.567.
  void WriteNames(const CClassificationModelPrepArea& model) {
    const std::vector<double>& starts = model.Get_StartMasses();
    const std::vector<double>& ends = model.Get_EndMasses();
    m_file << std::setprecision(2);
    WriteFeatures(std::min(starts.size(), ends.size()), [&](std::size_t f, const Quantity& column) {
      m_file << column.prefix;
      WriteMass((starts[f] + ends[f]) * 0.5);
    });
  }

  void WriteNames(std::size_t count) {
    WriteFeatures(count,
                  [&](std::size_t f, const Quantity& column) { m_file << column.prefix << f; });
  }

  // Without peaks only areas can be written.
  void WriteRow(std::size_t number, std::size_t c, unsigned int subClass,
                const std::vector<double>& areas, const CPeakFinderResult* peaks) {
    m_file << std::setprecision(4);
    // Samples count from 0, but classes from 1.
    m_file << number << m_separator << c + 1 << m_separator << subClass << m_separator;
    // Features beyond the shorter of the two lists are dropped, so neither is read past its end.
    const std::size_t count = std::min(areas.size(), peaks ? peaks->Size() : areas.size());
    WriteFeatures(count, [&](std::size_t f, const Quantity& column) {
      // A column that reads from a peak needs peaks to be non-null; ExportData returns early when
      // such a column is selected and a class has none.
      WriteValue(column.ofPeak ? peaks->GetResultRef()[f].*column.ofPeak : areas[f]);
    });
  }

 private:
  struct Quantity {
    const char* prefix;
    double tagPeakFinderResult::*ofPeak;  // null for the prepared value
  };

  // Ends the line.
  template <class WriteCell>
  void WriteFeatures(std::size_t count, WriteCell writeCell) {
    // Each cell is followed by a separator, and another one stands between cells, so two areas
    // give "1.0000; ; 2.5000; ". Readers of the table see an empty column after each value but the
    // last.
    for (std::size_t f = 0; f < count; ++f) {
      if (f > 0) m_file << m_separator;
      for (const Quantity& column : m_quantities) {
        if (&column != &m_quantities.front()) m_file << m_separator;
        writeCell(f, column);
        m_file << m_separator;
      }
    }
    m_file << '\n';
  }

  // Other programs know "inf" and "nan", but not the words of stored documents.
  void WriteValue(double value) {
    if (std::isfinite(value)) {
      m_file << internal::StoredDouble(value, m_file.precision());
    } else {
      m_file << value;
    }
  }

  // With commas, 1234.567 becomes 1234_56, the decimals being cut off; otherwise the precision of
  // 2 rounds it to 1234.57.
  void WriteMass(double mass) {
    if (m_hasCommas) {
      m_file << internal::SaturatingCast<unsigned int>(mass) << '_'
             << internal::SaturatingCast<unsigned int>((mass - std::floor(mass)) * 100.0);
    } else {
      m_file << mass;
    }
  }

  std::ostream& m_file;
  internal::PlainNumbers m_plain;
  // Has to be declared before m_separator, whose initializer reads it.
  bool m_hasCommas;
  std::string m_separator;
  std::vector<Quantity> m_quantities;
};

}  // namespace

CQTXError::ERRORCODES CClassification::ExportData(const Parameter& parameter,
                                                  std::ofstream& file) const {
  if (m_preparedData.size() != m_subClasses.size()) return CQTXError::UNKNOWN;
  const bool needsPeaks = parameter.Get_UseIntensity() || parameter.Get_UseSNRatio();
  if (needsPeaks && !m_areAreas) return CQTXError::CCLASSIFICATION_EXPORT_DATA_MISSING;
  std::vector<std::vector<CPeakFinderResult>> peaks(m_preparedData.size());
  for (unsigned int c = 0; c < m_preparedData.size(); ++c) {
    if (m_areAreas) m_result->Get_PeakResults(c, peaks[c]);
    // One class without rows or needed peaks fails the whole export. This also guarantees that
    // rows.front() exists below.
    if (m_preparedData[c].empty() || (needsPeaks && peaks[c].empty())) {
      return CQTXError::CCLASSIFICATION_EXPORT_DATA_MISSING;
    }
  }

  const auto* windows =
      dynamic_cast<const CClassificationModelPrepArea*>(m_model.Get_PreparationModel());
  Table table(parameter, file);
  for (std::size_t c = 0; c < m_preparedData.size(); ++c) {
    const Rows& rows = m_preparedData[c];
    // The windows name the features only when the data are areas, since a model with windows may
    // be set beside vectors of another origin.
    if (m_areAreas && windows != nullptr) {
      table.WriteNames(*windows);
    } else {
      table.WriteNames(rows.front().size());
    }
    const bool hasPeaks = !peaks[c].empty();
    for (std::size_t s = 0; s < rows.size() && (!hasPeaks || s < peaks[c].size()); ++s) {
      // Rows beyond the end of the subclass list count as subclass 1: the list {7} with three rows
      // gives 7, 1, 1.
      const unsigned int subClass = s < m_subClasses[c].size() ? m_subClasses[c][s] : 1;
      table.WriteRow(s, c, subClass, rows[s], hasPeaks ? &peaks[c][s] : nullptr);
    }
  }
  // Closing flushes the buffer, so a full disk shows in the stream state before it is tested.
  file.close();
  return file ? CQTXError::QTX_OK : CQTXError::UNKNOWN;
}

}  // namespace ZELM::QTX
