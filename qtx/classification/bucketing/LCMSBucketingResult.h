#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/classification/preparation/ClassificationPrepResult.h"

namespace ZELM::QTX {

// The summed intensities of an LC-MS run: one row for each interval of time, one column for each
// interval of mass.
class LCMSBucketingResult : public CClassificationPrepResult {
 public:
  using Grid = std::vector<std::vector<double>>;
  using CClassificationPrepResult::operator=;

  E_KORVANT_PREP_RESULT GetClassID() const override { return RESULT_LCMS; }

  const Grid& GetBucketingGrid() const { return m_grid; }
  void GetBucketingGrid(Grid& grid) const { grid = m_grid; }

  // The lower edges of the columns and of the rows.
  std::vector<double> GetMassSamplePoints() const { return m_masses; }
  void GetMassSamplePoints(std::vector<double>& masses) const { masses = m_masses; }
  std::vector<double> GetTimeSamplePoints() const { return m_times; }
  void GetTimeSamplePoints(std::vector<double>& times) const { times = m_times; }

  bool operator==(const LCMSBucketingResult& other) const {
    return m_grid == other.m_grid && m_masses == other.m_masses && m_times == other.m_times;
  }

  // Writes grid and edges, and tells on the standard output how far it is.
  friend std::ostream& operator<<(std::ostream& stream, const LCMSBucketingResult& result);

 private:
  friend class LCMSBucketing;

  Grid m_grid;
  std::vector<double> m_masses;
  std::vector<double> m_times;
};

}  // namespace ZELM::QTX
