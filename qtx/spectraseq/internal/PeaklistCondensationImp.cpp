/*
 * Condenses many peak lists into one list of the peaks that recur in enough of them.
 * FilterSpectrum prepares each list and adds it to m_census, while m_lists counts the accepted
 * ones; GetResult selects peaks by their share of that count. It leaves both members as they are,
 * so more lists can follow a result.
 */
#include "qtx/spectraseq/internal/PeaklistCondensationImp.h"

#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/spectraseq/internal/operator/Combination.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Condensation = CPeaklistCondensationParameter;

CSpectraSeqOpParameter WidthsOf(const Condensation& settings) {
  CSpectraSeqOpParameter widths;
  widths.Set_MassWidth(
      SettingOr(settings, &Condensation::Get_MassWidth, Condensation::kDefaultMassWidth));
  if (double ppm; settings.Get_MassWidthPPM(ppm)) widths.Set_MassWidthPPM(ppm);
  return widths;
}

}  // namespace

void CPeaklistCondensationImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  CSpectrumDataParameter nothing;
  FilterSpectrum(x, y, nothing, error);
}

void CPeaklistCondensationImp::FilterSpectrum(std::vector<double>* x, std::vector<double>* y,
                                              CParameter& spectrumData, int& error) {
  // Each check sets its error code beforehand, so that a plain return reports it. A list refused
  // here is not counted.
  error = CQTXError::PEAKLISTCONDENSATION_DATA_SIZE;
  if (x == nullptr || y == nullptr || x->size() != y->size()) return;
  error = CQTXError::PEAKLISTCONDENSATION_WRONG_DATAPARAMETERCLASS;
  const auto* own = AsExactly<CSpectrumDataParameter>(spectrumData);
  if (own == nullptr) return;

  // The census is created with the first accepted list and takes the widths set at that time.
  if (!m_census) m_census.emplace(WidthsOf(m_parameter));
  // An empty list counts too, and so lowers the share of every peak.
  ++m_lists;
  if (double scaling; own->Get_Scaling(scaling)) {
    // This scales the caller's own vector, before dominant peaks are picked and the list is added.
    for (double& intensity : *y) intensity *= scaling;
  }
  if (SettingOr(m_parameter, &Condensation::Get_LocalCondensationMode,
                Condensation::kDefaultLocalCondensationMode) == Condensation::DOMINANT_PEAKS) {
    KeepDominantPeaks(*x, *y);
  }
  m_census->Add(*x, *y, error);
}

void CPeaklistCondensationImp::GetResult(CResult& result, int& error) const {
  error = CQTXError::PEAKLISTCONDENSATION_INVALID_RESULT;
  if (m_lists == 0) return;
  const double share =
      SettingOr(m_parameter, &Condensation::Get_Probability, Condensation::kDefaultProbability);
  constexpr double kRounding = 1e-6;  // in doubles 100 * 0.07 is more than 7
  // With 10 lists and a share of 0.25 the bound is 2.499999, which a count of 3 reaches and a
  // count of 2 does not.
  std::vector<RecurringPeak> peaks = m_census->SeenAtLeast(m_lists * share - kRounding, error);
  if (error != CQTXError::QTX_OK) return;
  if (SettingOr(m_parameter, &Condensation::Get_GlobalCondensationMode,
                Condensation::kDefaultGlobalCondensationMode) ==
      Condensation::STRONGEST_OF_NEIGHBOURS) {
    KeepStrongestOfNeighbours(peaks, WidthOf(WidthsOf(m_parameter)));
  }

  std::vector<double> masses, intensities, probabilities;
  for (const RecurringPeak& peak : peaks) {
    masses.push_back(peak.mass);
    intensities.push_back(peak.intensity);
    // A peak counted 3 times in 4 lists gets 0.75. The check at the top rules out a division by
    // zero.
    probabilities.push_back(peak.count * (1.0 / m_lists));
  }
  CPeaklistCondensationResult condensed;
  condensed.Set_XValues(std::move(masses));
  condensed.Set_YValues(std::move(intensities));
  condensed.Set_ProbabilityValues(std::move(probabilities));
  condensed.GetResult(result, error);
}

}  // namespace ZELM::QTX
