#include "qtx/spectraseq/internal/SpectraSeqFilterImp.h"

#include "qtx/spectraseq/internal/OrderedPoints.h"

namespace ZELM::QTX {

using namespace internal;

CheckedSpectrum::CheckedSpectrum(const std::vector<double>* masses,
                                 const std::vector<double>* intensities,
                                 const CSpectrumDataParameter& spectrumData)
    : scaling(SettingOr(spectrumData, &CSpectrumDataParameter::Get_Scaling, 1.0)) {
  if (masses == nullptr || intensities == nullptr || masses->size() != intensities->size()) return;
  x = *masses;
  y = *intensities;
  if (CCalibrator * own; spectrumData.Get_Calibrator(own)) calibrator = own;
  CSpectrumDataParameter::DataVector vectors;
  spectrumData.Get_DataVector(vectors);
  if (std::ranges::all_of(vectors,
                          [&](const auto& values) { return values->size() == x.size(); })) {
    for (const auto& values : vectors) data.emplace_back(*values);
  }
  if (AreFiniteAndAscending(x)) return;

  const std::vector<unsigned int> order = OrderOfMasses(x);
  m_copies.reserve(2 + data.size());
  const auto reorder = [&](std::span<const double>& values) {
    std::vector<double>& copy = m_copies.emplace_back(order.size());
    std::ranges::transform(order, copy.begin(), [&](unsigned int k) { return values[k]; });
    values = copy;
  };
  reorder(x);
  reorder(y);
  std::ranges::for_each(data, reorder);
}

void CSpectraSeqFilterImp::Filter(std::vector<double>* x, std::vector<double>* y, int& error) {
  CSpectrumDataParameter nothing;
  FilterSpectrum(x, y, nothing, error);
}

void CSpectraSeqFilterImp::FilterSpectrum(std::vector<double>* x, std::vector<double>* y,
                                          CParameter& spectrumData, int& error) {
  auto* own = AsExactly<CSpectrumDataParameter>(spectrumData);
  error = own != nullptr ? CQTXError::QTX_OK : kCodeOfWrongClass;
  if (own == nullptr) return;
  CheckedSpectrum spectrum(x, y, *own);
  if (!spectrum.x.empty()) Add(spectrum, *own, error);
}

}  // namespace ZELM::QTX
