/*
 * Combines spectra one by one into a running result whose kind is settled by the mode of the first
 * spectrum. Add passes further spectra to that same combination, and GetResult asks it for the
 * columns as they stand, so results can be fetched between spectra. Both read the algorithm from
 * the parameters at the time of the call, while the sum of the scalings is kept here and handed
 * over with each result.
 */
#include "qtx/spectraseq/internal/operator/SpectraSeqOpImp.h"

#include "qtx/spectraseq/internal/operator/GridCombination.h"
#include "qtx/spectraseq/internal/operator/LineListCombination.h"
#include "qtx/spectraseq/internal/operator/RecordCombinations.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

enum class Family { kGrid, kLineList, kBinned, kMerged };

// The plain and the weighted mode of a pair share a family. A mode without a case of its own falls
// to the grid.
Family FamilyOf(SpectrumMode mode) {
  switch (mode) {
    case OperatorSettings::LINE_LIST:
    case OperatorSettings::WEIGHTED_LINE_LIST:
      return Family::kLineList;
    case OperatorSettings::BINNED_LINES:
    case OperatorSettings::WEIGHTED_BINNED_LINES:
      return Family::kBinned;
    case OperatorSettings::MERGED_LINES:
    case OperatorSettings::WEIGHTED_MERGED_LINES:
      return Family::kMerged;
    default:
      return Family::kGrid;
  }
}

std::unique_ptr<Combination> NewCombination(const OperatorSettings& settings,
                                            const CheckedSpectrum& first, SpectrumMode mode,
                                            AlgorithmMode algorithm) {
  switch (FamilyOf(mode)) {
    case Family::kLineList:
      return std::make_unique<LineListCombination>(settings, first, algorithm);
    case Family::kBinned:
      return std::make_unique<BinnedCombination>(settings, first);
    case Family::kMerged:
      return std::make_unique<MergedCombination>(settings, first);
    default:
      return std::make_unique<GridCombination>(settings, first, mode);
  }
}

}  // namespace

AlgorithmMode CSpectraSeqOpImp::Algorithm() const {
  return SettingOr(m_parameter, &OperatorSettings::Get_AlgorithmMode,
                   OperatorSettings::NO_ALGORITHM);
}

// A spectrum that is refused by an exception leaves no trace.
void CSpectraSeqOpImp::Add(CheckedSpectrum& spectrum, CSpectrumDataParameter&, int&) {
  const SpectrumMode mode =
      SettingOr(m_parameter, &OperatorSettings::Get_SpectrumMode, OperatorSettings::GRID_ONLY);
  if (m_combination) {
    if (FamilyOf(mode) == FamilyOf(m_mode)) m_mode = mode;
    // If the first spectrum had 2 data vectors, one with 3 keeps 2 of them for bins and none for
    // the other families.
    if (spectrum.data.size() != m_nDataVectors) {
      spectrum.data.resize(
          FamilyOf(m_mode) == Family::kBinned ? std::min(spectrum.data.size(), m_nDataVectors) : 0);
    }
    m_combination->Add(spectrum, m_mode, Algorithm());
  } else {
    // Held locally until Add has succeeded, so that after an exception the next spectrum is again
    // the first and may choose the family.
    auto combination = NewCombination(m_parameter, spectrum, mode, Algorithm());
    combination->Add(spectrum, mode, Algorithm());
    m_combination = std::move(combination);
    m_mode = mode;
    m_nDataVectors = spectrum.data.size();
  }
  // Comes after the combination has accepted the spectrum, since a refused one must not raise the
  // sum of the scalings.
  m_dSumScaling += spectrum.scaling;
}

void CSpectraSeqOpImp::GetResult(CResult& result, int& error) const {
  const auto combined = m_combination ? m_combination->Result(Algorithm(), m_dSumScaling)
                                      : PointColumns(0).Deliver(CCalibrator());
  combined.GetResult(result, error);
}

}  // namespace ZELM::QTX
