#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/kirn/KirnDeconvolutionResults.h"
#include "qtx/kirn/KirnRecord.h"
#include "qtx/peakfinding/PeakFinderResult.h"

namespace ZELM::QTX {

// The isotope patterns of a spectrum, one record each, as the annotating and the deisotoping finder
// deliver them.
//
//   CKirnResult patterns;
//   finder.GetResult(patterns, error);
//   patterns.Sort(CKirnResult::SORT_MASS_ASC);
//   for (const tagKirnFinderResult& pattern : patterns.GetResultRef()) {
//     std::cout << pattern.m_dMass << ' ' << pattern.Charge << '\n';
//   }
//
// Everything that CBasePeakFinderResult offers works on these records. The members that
// CPeakFinderResult adds see a list of plain peaks instead, which only an assignment fills; for a
// list that is up to date, construct a CPeakFinderResult from this object.
class CKirnResult
    : public internal::ResultKind<CKirnResult, CPeakFinderResult, CResult::KIRN_RESULT> {
 public:
  CKirnResult() = default;
  CKirnResult(const CKirnResult&) = default;
  CKirnResult& operator=(const CKirnResult& other);

  // Changing the records in place leaves the noted order as it is.
  std::vector<tagKirnFinderResult>& GetResultRef() { return m_vPeaks; }
  const std::vector<tagKirnFinderResult>& GetResultRef() const { return m_vPeaks; }
  std::vector<tagKirnFinderResult>* GetResultPointer() { return &m_vPeaks; }
  std::vector<tagKirnFinderResult> GetResult() const { return m_vPeaks; }
  void GetResult(std::vector<tagKirnFinderResult>& peaks) const { peaks = m_vPeaks; }
  void SetResult(const std::vector<tagKirnFinderResult>& peaks);
  void push_back_PeakItem(const tagKirnFinderResult& peak);

  unsigned int Size() const override { return static_cast<unsigned int>(m_vPeaks.size()); }
  void Resize(unsigned int count) override { m_vPeaks.resize(count); }
  void Clear() override;    // the compounds and the new calibrator stay
  void InvalidateResult();  // unsets all values of all records
  void OverwritePeakAttributes(unsigned int source, unsigned int destination) override;

  // The orders are those of tagKirnFinderResult. The first record tells whether the list has a
  // value to sort by; later ones without it come last.
  bool SortCriteriaAvailable() const override;
  bool Sort(ENUM_SORTCRITERIA order) override;
  bool PartialSortResize(ENUM_SORTCRITERIA order, unsigned int count) override;

  // What the annotation saw, one value for each data point: the baseline, the noise, and the sum of
  // all fitted patterns. Null stands for an empty vector.
  void SetResult(const std::vector<double>* baseline, const std::vector<double>* averageDeviations,
                 const std::vector<double>* simPeaks);
  void SetResultSimPeaks(const std::vector<double>* simPeaks);
  std::vector<double> GetAbInitioBaseline() const { return m_vAbInitioBaseline; }
  std::vector<double> GetAverageDeviations() const { return m_vAverageDeviations; }
  std::vector<double> GetSimPeaks() const { return m_vSimPeaks; }

  // What a charge deconvolution adds: the compounds, and the calibrator if it has changed it. The
  // getters write only what was set, and tell whether it was; writing through the reference does
  // not count as setting.
  void SetDeconvolutionResults(const std::vector<CKirnDeconvolutionResults>& compounds);
  bool GetDeconvolutionResults(std::vector<CKirnDeconvolutionResults>& compounds) const;
  std::vector<CKirnDeconvolutionResults>& GetDeconvolutionResultsRef() {
    return m_vDeconvolutionResults;
  }
  const std::vector<CKirnDeconvolutionResults>& GetDeconvolutionResultsRef() const {
    return m_vDeconvolutionResults;
  }
  void SetNewCalibrator(const CCalibrator& calibrator) { m_NewCalibrator.Set(calibrator); }
  bool GetNewCalibrator(CCalibrator& calibrator) const { return m_NewCalibrator.Get(calibrator); }

  // Whether records, compounds and noted order agree; see tagPeakFinderResult for the tolerances.
  // The vectors over the data points are compared where this object has them, with the tolerances
  // of intensities that are above 0.
  bool CheckEquivalence(const CKirnResult& other, double absMass, double absIndex,
                        double absIntensity, double relMass, double relIndex, double relIntensity,
                        double relWidth, double relArea, double relQuality) const;

  // Writes a peak list that CPeakFinderResult::GetPeaksFromXML reads. A charge is written only when
  // it is trusted. The stream keeps the precision of 12.
  void GetAsXML(std::ostream& out, bool withDeclaration) const;
  void GetAsXML(std::ostream& out, const std::string& xmlVersion, const std::string& date,
                const std::string& creator, const std::string& version, bool withDeclaration) const;

  // Writes a table for people; any other number is TABLE_WITH_SHIFT. Its second column is charge
  // times m/z, and (*) marks a charge that is not trusted. The shift is MzShift, the fuzzy charge
  // ChargeFuzzy of the records. The stream keeps the fixed notation with four decimals.
  enum E_TABLE_LAYOUT : unsigned int {
    TABLE_BARE = 0,  // numbers alone, without head and frame
    TABLE_WITH_SHIFT = 1,
    TABLE_FRAMED = 9,
    TABLE_WITH_FUZZY_CHARGE = 10,
  };
  void GetAsAscii(std::ostream& out, unsigned int layout) const;

 protected:
  double GetCell(const Value& value, unsigned int i) const override;
  void SetCell(const Value& value, unsigned int i, double number) override;
  void GetCells(const Value& value, std::vector<double>& numbers) const override;
  void SetCells(const Value& value, const std::vector<double>& numbers) override;

 private:
  std::vector<tagKirnFinderResult> m_vPeaks;
  std::vector<CKirnDeconvolutionResults> m_vDeconvolutionResults;
  bool m_bDeconvolutionResultsSet = false;
  internal::Setting<CCalibrator> m_NewCalibrator;
  std::vector<double> m_vAbInitioBaseline;
  std::vector<double> m_vAverageDeviations;
  std::vector<double> m_vSimPeaks;
};

}  // namespace ZELM::QTX
