#pragma once

#include <vector>

#include "qtx/foundation/internal/RecordFields.h"
#include "qtx/peakfinding/BasePeakFinderResult.h"

namespace ZELM::QTX::internal {

template <class T>
class PeakValue;

// What the record list and the column list have in common: the noted order, and all accessors,
// which come down to four operations on a value of the table of peak values.
class CommonPeakList : public CBasePeakFinderResult {
 public:
  void SetSortCriteria(ENUM_SORTCRITERIA order) override { m_order = order; }
  ENUM_SORTCRITERIA GetSortCriteria() const override { return m_order; }
  void SetSorted(bool isSorted) override { m_isSorted = isSorted; }
  bool IsSorted() const override { return m_isSorted; }

  double Get_XValue(unsigned int i) const override;
  void Set_XValue(unsigned int i, double mass) override;
  double Get_Width(unsigned int i) const override;
  void Set_Width(unsigned int i, double width) override;
  double Get_Intensity(unsigned int i) const override;
  void Set_Intensity(unsigned int i, double intensity) override;
  double Get_Area(unsigned int i) const override;
  void Set_Area(unsigned int i, double area) override;
  double Get_SNRatio(unsigned int i) const override;
  void Set_SNRatio(unsigned int i, double ratio) override;

  ERRORCODES Get_XValues(std::vector<double>& masses) const override;
  void Set_XValues(const std::vector<double>& masses) override;
  ERRORCODES Get_Widths(std::vector<double>& widths) const override;
  void Set_Widths(const std::vector<double>& widths) override;
  ERRORCODES Get_Intensities(std::vector<double>& intensities) const override;
  void Set_Intensities(const std::vector<double>& intensities) override;
  ERRORCODES Get_Areas(std::vector<double>& areas) const override;
  void Set_Areas(const std::vector<double>& areas) override;
  ERRORCODES Get_SNRatios(std::vector<double>& ratios) const override;
  void Set_SNRatios(const std::vector<double>& ratios) override;

 protected:
  using Value = PeakValue<double>;

  virtual double GetCell(const Value& value, unsigned int i) const = 0;
  virtual void SetCell(const Value& value, unsigned int i, double number) = 0;
  virtual void GetCells(const Value& value, std::vector<double>& numbers) const = 0;
  virtual void SetCells(const Value& value, const std::vector<double>& numbers) = 0;

  // The value that an order sorts by; null when there is no such order.
  static const Value* SortKey(ENUM_SORTCRITERIA order);
  static internal::SortDirection DirectionOf(ENUM_SORTCRITERIA order);
  void NoteUnsorted();

  // The intensity at the data point nearest to a fractional index; null outside the data.
  static const double* FindIntensity(const std::vector<double>& intensities, double index);

 private:
  ERRORCODES GetColumn(const Value& value, std::vector<double>& numbers) const;

  bool m_isSorted = false;
  ENUM_SORTCRITERIA m_order = SORT_GOODNESS_DESC;
};

}  // namespace ZELM::QTX::internal
