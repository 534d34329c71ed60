/*
 * Turns a caller's spectrum into spans of equal length over finite, ascending masses. Both
 * constructors settle the lengths first and then call PutInOrder, which indexes every vector with
 * positions found in the masses. The spans refer to the caller's memory, which must outlive the
 * object, or to m_copies after sorting.
 */
#include "qtx/spectraseq/internal/CheckedSpectrum.h"

#include "qtx/spectraseq/internal/OrderedPoints.h"

namespace ZELM::QTX::internal {

CheckedSpectrum::CheckedSpectrum(const std::vector<double>* masses,
                                 const std::vector<double>* intensities,
                                 const CSpectrumDataParameter& spectrumData)
    : scaling(SettingOr(spectrumData, &CSpectrumDataParameter::Get_Scaling, 1.0)) {
  // Returning here leaves x and y empty, which marks the spectrum as one to ignore.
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
  PutInOrder();
}

CheckedSpectrum::CheckedSpectrum(std::span<const double> masses,
                                 std::span<const double> intensities)
    : x(masses.first(std::min(masses.size(), intensities.size()))), y(intensities.first(x.size())) {
  PutInOrder();
}

void CheckedSpectrum::PutInOrder() {
  if (AreFiniteAndAscending(x)) return;
  const std::vector<unsigned int> order = OrderOfMasses(x);
  // Masses {3, NaN, 1} give the order {2, 0}, so intensities {7, 8, 9} become {9, 7}. Growing
  // m_copies moves the inner vectors but not their buffers, so earlier spans stay valid.
  const auto putInOrder = [&](std::span<const double>& values) {
    std::vector<double>& ordered = m_copies.emplace_back(order.size());
    std::ranges::transform(order, ordered.begin(), [&](unsigned int k) { return values[k]; });
    values = ordered;
  };
  putInOrder(x);
  putInOrder(y);
  std::ranges::for_each(data, putInOrder);
}

}  // namespace ZELM::QTX::internal
