#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "qtx/foundation/internal/Kind.h"
#include "qtx/peakfinding/PeakRecord.h"
#include "qtx/peakfinding/internal/CommonPeakList.h"

namespace ZELM::QTX {

class CKirnResult;
class CSumPeakFinderResult;

// A peak list that keeps one record for each peak. Different peaks may know different values.
//
//   CPeakFinderResult peaks;
//   finder.GetResult(peaks, error);
//   peaks.Sort(CPeakFinderResult::SORT_MASS_ASC);
//   for (const tagPeakFinderResult& peak : peaks.GetResultRef()) std::cout << peak.m_dMass << '\n';
class CPeakFinderResult : public internal::ResultKind<CPeakFinderResult, internal::CommonPeakList,
                                                      CResult::PEAK_FINDER_RESULT> {
 public:
  CPeakFinderResult() = default;
  CPeakFinderResult(const CSumPeakFinderResult& columns);
  CPeakFinderResult& operator=(const CSumPeakFinderResult& columns);
  void ConvertToSumPeakFinderResult(CSumPeakFinderResult& columns) const;

  // One peak for each isotope pattern, with its index, mass, intensity, signal-to-noise ratio,
  // width, goodness and area. Their source is qtx/kirn/KirnResult.cpp.
  CPeakFinderResult(const CKirnResult& patterns);
  CPeakFinderResult& operator=(const CKirnResult& patterns);

  // Changing the records leaves the noted order as it is.
  std::vector<tagPeakFinderResult>& GetResultRef() { return m_peaks; }
  const std::vector<tagPeakFinderResult>& GetResultRef() const { return m_peaks; }
  std::vector<tagPeakFinderResult> GetResult() const { return m_peaks; }
  void SetResult(const std::vector<tagPeakFinderResult>& peaks) { m_peaks = peaks; }
  void push_back_PeakItem(const tagPeakFinderResult& peak) { m_peaks.push_back(peak); }

  unsigned int Size() const override { return static_cast<unsigned int>(m_peaks.size()); }
  unsigned int GetCount() const { return Size(); }
  void Resize(unsigned int count) override { m_peaks.resize(count); }
  void Clear() override;
  void ClearResult() { Clear(); }
  void InvalidateResult();  // unsets all values of all peaks

  // The first peak tells whether the list has a value to sort by. An empty list counts as sorted.
  bool SortCriteriaAvailable() const override;
  bool Sort(ENUM_SORTCRITERIA order) override;
  bool PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) override;

  void OverwritePeakAttributes(unsigned int source, unsigned int destination) override;

  // Read intensities from those of the spectrum: at both ends of every peak, or at its position.
  void SetEndPointIntensity(const std::vector<double>* intensities) override;
  void SetIntensityFromData(const std::vector<double>* intensities);

  // The area of a Gaussian with the height and width of the peak; 0 when one is missing.
  void CalcAreaFromIntensityWidth();

  // The mean of the peaks first to last, weighted when there is a weight for every peak of the
  // list. It has the values that all of them have. The noise of the peaks adds up, so that their
  // signal-to-noise ratio falls.
  tagPeakFinderResult Average(const std::vector<double>& weights) const;
  tagPeakFinderResult Average(const std::vector<double>& weights, unsigned int first,
                              unsigned int last) const;

  // Whether both lists have equivalent peaks at the same places; see tagPeakFinderResult.
  bool CheckEquivalence(const CPeakFinderResult& other, double absMass, double absIndex,
                        double absIntensity, double relMass, double relIndex, double relIntensity,
                        double relWidth, double relArea, double relQuality) const;

  // The tags of the XML form.
  static constexpr const char* s_XML_Root = "pklist";
  static constexpr const char* s_XML_Peak = "pk";
  static constexpr const char* s_XML_Mass = "mass";
  static constexpr const char* s_XML_Intensity = "absi";
  static constexpr const char* s_XML_Area = "area";
  static constexpr const char* s_XML_Width = "fwhm";
  static constexpr const char* s_XML_Resolution = "reso";  // mass over width

  // Writes the values that are known, with 12 significant digits; widths and signal-to-noise ratios
  // on request. The number of the method and the creator are the host's to choose. The stream keeps
  // the precision of 12.
  void GetAsXML(std::ostream& out, bool withWidthAndSNRatio, unsigned int method,
                std::string creator) const;
  // Appends the peaks of an XML document, with mass, intensity, area and width.
  // XML_CONVERSION_FAILED when it can't be parsed. XML_ELEMENT_MISSING without peak list, or at the
  // first peak without mass; the peaks before it are appended.
  ERRORCODES GetPeaksFromXML(std::istream& in);

 protected:
  double GetCell(const Value& value, unsigned int i) const override;
  void SetCell(const Value& value, unsigned int i, double number) override;
  void GetCells(const Value& value, std::vector<double>& numbers) const override;
  void SetCells(const Value& value, const std::vector<double>& numbers) override;

 private:
  std::vector<tagPeakFinderResult> m_peaks;
};

}  // namespace ZELM::QTX
