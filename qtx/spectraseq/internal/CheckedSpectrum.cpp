#include "qtx/spectraseq/internal/CheckedSpectrum.h"

#include "qtx/spectraseq/internal/OrderedPoints.h"

namespace ZELM::QTX::internal {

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
  PutInOrder();
}

CheckedSpectrum::CheckedSpectrum(std::span<const double> masses,
                                 std::span<const double> intensities)
    : x(masses.first(std::min(masses.size(), intensities.size()))), y(intensities.first(x.size())) {
  PutInOrder();
}

template <class Change>
void CheckedSpectrum::ChangeAll(Change change) {
  const auto replace = [&](std::span<const double>& values) {
    values = m_copies.emplace_back(change(values, &values == &x));
  };
  replace(y);
  std::ranges::for_each(data, replace);
  replace(x);
}

void CheckedSpectrum::PutInOrder() {
  if (AreFiniteAndAscending(x)) return;
  const std::vector<unsigned int> order = OrderOfMasses(x);
  ChangeAll([&](std::span<const double> values, bool) {
    std::vector<double> ordered(order.size());
    std::ranges::transform(order, ordered.begin(), [&](unsigned int k) { return values[k]; });
    return ordered;
  });
}

void CheckedSpectrum::RestoreZeros(const PointSpacing& spacing, bool atEnds) {
  std::vector<LeftOutZero> zeros = spacing.FindLeftOutZeros(x);
  if (atEnds && !x.empty()) {
    zeros.insert(zeros.begin(), {0, x.front() - spacing.At(x.front())});
    zeros.push_back({x.size(), x.back() + spacing.At(x.back())});
  }
  if (zeros.empty()) return;
  ChangeAll([&](std::span<const double> values, bool areMasses) {
    std::vector<double> complete;
    complete.reserve(values.size() + zeros.size());
    std::size_t next = 0;
    for (const LeftOutZero& zero : zeros) {
      complete.insert(complete.end(), values.begin() + next, values.begin() + zero.next);
      complete.push_back(areMasses ? zero.mass : 0.0);
      next = zero.next;
    }
    complete.insert(complete.end(), values.begin() + next, values.end());
    return complete;
  });
}

}  // namespace ZELM::QTX::internal
