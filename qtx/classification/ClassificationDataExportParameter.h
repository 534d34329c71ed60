#pragma once

#include <string>

namespace ZELM::QTX {

// The form of the table that CClassification::ExportData() writes. Every class has a line of column
// names and one row for each spectrum: its number within the class, the class counted from 1, its
// sub-class (1 without one), and the chosen quantities of each feature. These columns are named
// "A_", "I_" and "S_" with the mass in the middle of the window, or with the index of the feature,
// and have empty columns between them.
class CClassificationDataExportParameter {
 public:
  // How the cells are set apart.
  enum TYPE_OF_EXPORT : int {
    // Commas, quotes around the first three names, and masses cut after the hundredths and written
    // as in "A_1234_56".
    COMMA_SEPARATED = 1,
    USER_DEFINED = 2,  // with the separator and the delimiter below
  };

  // The prepared value of the feature, which alone is written by default, and the height and
  // signal-to-noise ratio of its peak.
  void Set_UseArea(bool use) { m_useArea = use; }
  bool Get_UseArea() const { return m_useArea; }
  void Set_UseIntensity(bool use) { m_useIntensity = use; }
  bool Get_UseIntensity() const { return m_useIntensity; }
  void Set_UseSNRatio(bool use) { m_useSNRatio = use; }
  bool Get_UseSNRatio() const { return m_useSNRatio; }

  // USER_DEFINED by default.
  void Set_TypeOfExport(TYPE_OF_EXPORT type) { m_type = type; }
  TYPE_OF_EXPORT Get_TypeOfExport() const { return m_type; }
  // What follows each cell, "; " by default, and what stands around the first three names, by
  // default nothing.
  void Set_ColumnSeparator(const std::string& separator) { m_separator = separator; }
  const std::string& Get_ColumnSeparator() const { return m_separator; }
  void Set_TextDelimiter(const std::string& delimiter) { m_delimiter = delimiter; }
  const std::string& Get_TextDelimiter() const { return m_delimiter; }

 private:
  bool m_useIntensity = false;
  bool m_useArea = true;
  bool m_useSNRatio = false;
  TYPE_OF_EXPORT m_type = USER_DEFINED;
  std::string m_separator = "; ";
  std::string m_delimiter;
};

}  // namespace ZELM::QTX
