#include "qtx/spectraseq/internal/CheckedSpectrum.h"

#include <limits>

#include "qtx/spectraseq/internal/OrderedPoints.h"

namespace ZELM::QTX::internal {
namespace {

// A zero at a mass that has no point, before point `next`.
struct LeftOut {
  std::size_t next;
  double mass;
};

// Most spectra are complete, and this tells it fast.
bool HasEvenSpacing(std::span<const double> x) {
  constexpr double kJump = 1.5;
  double jumps = 0.0;
  for (std::size_t k = 2; k < x.size(); ++k) {
    const double before = x[k - 1] - x[k - 2], after = x[k] - x[k - 1];
    jumps = std::max(before, after) > kJump * std::min(before, after) ? 1.0 : jumps;
  }
  return jumps == 0.0;
}

// Exports of profile spectra often leave out points that are zero. What is left are islands of
// points a spacing apart, with wide gaps between them.
//
// The spacing depends on the analyser and changes slowly along the axis, so it is taken from what
// is near. Wherever three points follow each other closely, they show it: it is at most the wider
// of their two intervals. Each interval is compared with what the points below and those above it
// have shown, which counts for less the more points lie between. Where both differ, as at a step
// of the axis, the wider spacing holds. An interval of more than three spacings is a gap.
std::vector<LeftOut> FindLeftOutZeros(std::span<const double> x) {
  constexpr double kGap = 3.0;
  constexpr double kFading = 1.01;  // for each point
  constexpr double kUnknown = std::numeric_limits<double>::infinity();
  if (x.size() < 3 || HasEvenSpacing(x)) return {};
  const std::size_t intervals = x.size() - 1;
  const auto shownAt = [&](std::size_t k) {
    const double wider = std::max(x[k] - x[k - 1], x[k + 1] - x[k]);
    return wider > 0.0 ? wider : kUnknown;
  };
  std::vector<double> above(intervals, kUnknown);
  for (std::size_t k = intervals - 1; k > 0; --k)
    above[k - 1] = std::min(shownAt(k), kFading * above[k]);

  std::vector<LeftOut> zeros;
  double below = kUnknown;
  for (std::size_t k = 0; k < intervals; ++k) {
    if (k > 0) below = std::min(shownAt(k), kFading * below);
    const double spacingBelow = below < kUnknown ? below : above[k];
    const double spacingAbove = above[k] < kUnknown ? above[k] : below;
    if (x[k + 1] - x[k] > kGap * std::max(spacingBelow, spacingAbove)) {
      zeros.push_back({k + 1, x[k] + spacingBelow});
      zeros.push_back({k + 1, x[k + 1] - spacingAbove});
    }
  }
  return zeros;
}

}  // namespace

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

void CheckedSpectrum::RestoreZeros() {
  const std::vector<LeftOut> zeros = FindLeftOutZeros(x);
  if (zeros.empty()) return;
  ChangeAll([&](std::span<const double> values, bool areMasses) {
    std::vector<double> complete;
    complete.reserve(values.size() + zeros.size());
    std::size_t next = 0;
    for (const LeftOut& zero : zeros) {
      complete.insert(complete.end(), values.begin() + next, values.begin() + zero.next);
      complete.push_back(areMasses ? zero.mass : 0.0);
      next = zero.next;
    }
    complete.insert(complete.end(), values.begin() + next, values.end());
    return complete;
  });
}

}  // namespace ZELM::QTX::internal
