#pragma once

#include <vector>

#include "qtx/foundation/internal/Kind.h"
#include "qtx/peakfinding/internal/CommonPeakList.h"

namespace ZELM::QTX {

struct tagPeakFinderResult;
class CPeakFinderResult;

// A peak list that keeps one column for each value of a peak; row i of every column belongs to peak
// i. Peak finders fill the columns directly.
//
// A flag tells whether the list has a value at all. A single peak without it has -1 in the columns
// Width, Area, StartIdx, EndIdx, SNRatio and Goodness. Columns should have the same length: a row
// that is missing counts as a value that is not set. DoubleIndex is to be filled in any case, it
// counts the rows that become records.
class CSumPeakFinderResult
    : public internal::ResultKind<CSumPeakFinderResult, internal::CommonPeakList,
                                  CResult::SUM_PEAK_FINDER_RESULT> {
 public:
  bool m_bPeakIndex = false;
  bool m_bDoubleIndex = false;
  bool m_bMass = false;
  bool m_bIntensity = false;
  bool m_bWidth = false;
  bool m_bArea = false;
  bool m_bStartIdx = false;
  bool m_bEndIdx = false;
  bool m_bSNRatio = false;
  bool m_bGoodness = false;
  bool m_bBaseline = false;
  bool m_bStartIntensity = false;
  bool m_bEndIntensity = false;

  std::vector<int> m_nPeakIndex;
  std::vector<double> m_dDoubleIndex;
  std::vector<double> m_dMass;
  std::vector<double> m_dIntensity;
  std::vector<double> m_dWidth;
  std::vector<double> m_dArea;
  std::vector<double> m_dStartIdx;
  std::vector<double> m_dEndIdx;
  std::vector<double> m_dSNRatio;
  std::vector<double> m_dGoodness;
  std::vector<double> m_dBaseline;
  std::vector<double> m_dStartIntensity;
  std::vector<double> m_dEndIntensity;

  CSumPeakFinderResult() = default;
  CSumPeakFinderResult(const CPeakFinderResult& records);
  CSumPeakFinderResult& operator=(const CPeakFinderResult& records);

  // The length of the shortest column that the list has. An empty one counts only when no filled
  // one follows it in the order above.
  unsigned int Size() const override;
  unsigned int Get_Size() const { return Size(); }
  // New rows hold 0.
  void Resize(unsigned int count) override;
  void Reserve(unsigned int count);
  void Clear() override;

  // Columns of different lengths can't be sorted, nor can a list be cut to 0 peaks.
  bool SortCriteriaAvailable() const override;
  bool Sort(ENUM_SORTCRITERIA order) override;
  bool PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) override;

  void OverwritePeakAttributes(unsigned int source, unsigned int destination) override;
  void SetEndPointIntensity(const std::vector<double>* intensities) override;

  // Gives the record what the row holds; the record keeps its other values.
  void Get_Peak(unsigned int i, tagPeakFinderResult& peak) const;
  void ConvertToPeakFinderResult(CPeakFinderResult& records) const;

  // Leaves the rows named, in their order; those beyond the list are passed over.
  void KeepRows(const std::vector<unsigned int>& rows);
  // Removes the rows from first up to, but not including, last. Columns that end before stay as
  // they are.
  void Erase(int first, int last);
  // Appends the columns of the other list. The flags stay as they are.
  void Push_back(const CSumPeakFinderResult& other);

  // Whether both lists have the same columns, and these agree; see tagPeakFinderResult.
  bool CheckEquivalence(const CSumPeakFinderResult& other, double absMass, double absIndex,
                        double absIntensity, double relMass, double relIndex, double relIntensity,
                        double relWidth, double relArea, double relQuality) const;

 protected:
  double GetCell(const Value& value, unsigned int i) const override;
  void SetCell(const Value& value, unsigned int i, double number) override;
  void GetCells(const Value& value, std::vector<double>& numbers) const override;
  void SetCells(const Value& value, const std::vector<double>& numbers) override;

 private:
  bool KeepFirstRows(ENUM_SORTCRITERIA order, std::size_t count);
};

}  // namespace ZELM::QTX
