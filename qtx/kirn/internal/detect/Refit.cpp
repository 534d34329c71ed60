#include "qtx/kirn/internal/detect/Refit.h"

#include <algorithm>
#include <cmath>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/numerics/fits/PatternFunctor.h"

namespace ZELM::QTX::internal {
namespace {

using Record = tagKirnFinderResult;

// Values over consecutive data points.
struct Window {
  int begin;
  std::span<const double> values;

  int End() const { return begin + static_cast<int>(values.size()); }
};

Window ProfileOf(const Record& record) {
  return {RoundedIndex(record.StartIndexPattern), record.PatternProfile};
}

double Product(const Window& a, const Window& b) {
  double sum = 0.0;
  for (int i = std::max(a.begin, b.begin), end = std::min(a.End(), b.End()); i < end; ++i) {
    sum += a.values[i - a.begin] * b.values[i - b.begin];
  }
  return sum;
}

// Until now the masses of a tailed pattern are the centres of its Gaussians; from here on they are
// those of its maxima.
void DrawProfile(Record& record, const CCalibrator& calibrator) {
  calibrator.IndexToMass(RoundedIndex(record.StartIndexPattern),
                         RoundedIndex(record.EndIndexPattern), record.PatternMasses);
  if (record.TauEMG != 0.0) {
    CEMGPatternFunctor(record.MassesPattern, record.SigmaEMG, record.TauEMG,
                       record.IntensitiesPattern)(record.PatternMasses, record.PatternProfile);
  } else {
    CGaussPatternFunctor(record.MassesPattern, record.Sigma, record.IntensitiesPattern)(
        record.PatternMasses, record.PatternProfile);
  }
  if (!record.m_bMassMIsoEMG) return;
  for (double& mass : record.MassesPattern) mass += record.m_dMass - record.MassMIsoEMG;
}

// The least-squares factors of the profiles. A profile overlaps only its neighbours, so the normal
// equations are banded, and their Cholesky factor is kept row by row from the first overlap on.
class HeightFit {
 public:
  void Add(const Window& profile, const Window& measured) {
    // Keeps the equations solvable when profiles are equal; those then share their height.
    constexpr double kRidge = 1e-10;
    const std::size_t k = m_rows.size();
    const auto overlap = std::ranges::upper_bound(m_rows, profile.begin, {}, &Row::reach);
    Row row{profile, std::max(profile.End(), k > 0 ? m_rows.back().reach : 0),
            static_cast<std::size_t>(overlap - m_rows.begin())};

    row.solution = Product(profile, measured);
    for (std::size_t j = row.first; j < k; ++j) {
      const Row& other = m_rows[j];
      double sum = Product(profile, other.profile);
      for (std::size_t i = std::max(row.first, other.first); i < j; ++i)
        sum -= row.At(i) * other.At(i);
      row.factor.push_back(sum / other.diagonal);
      row.solution -= row.factor.back() * other.solution;
    }
    const double pivot = (1.0 + kRidge) * Product(profile, profile) - SumOfSquares(row.factor);
    row.diagonal = pivot > 0.0 ? std::sqrt(pivot) : 1.0;  // a profile of zeros gets the factor 0
    row.solution /= row.diagonal;
    m_rows.push_back(std::move(row));
  }

  std::vector<double> Solve() {
    std::vector<double> factors(m_rows.size());
    for (std::size_t k = m_rows.size(); k-- > 0;) {
      const Row& row = m_rows[k];
      factors[k] = row.solution / row.diagonal;
      for (std::size_t j = row.first; j < k; ++j) m_rows[j].solution -= row.At(j) * factors[k];
    }
    return factors;
  }

 private:
  struct Row {
    Window profile;
    int reach;  // the end of this profile or of any before it
    std::size_t first;
    std::vector<double> factor = {};
    double diagonal = 1.0;
    double solution = 0.0;

    double At(std::size_t column) const { return factor[column - first]; }
  };

  std::vector<Row> m_rows;
};

void Scale(Record& record, double factor) {
  for (double Record::*value : {&Record::IntensityMIso, &Record::IntensityMIsoEMG,
                                &Record::AreaPattern, &Record::AreaPatternEMG}) {
    record.*value *= factor;
  }
  record.m_dIntensity *= factor;
  record.m_dSNRatio *= factor;
  record.m_dArea = record.AreaPattern;
  for (double& value : record.IntensitiesPattern) value *= factor;
  for (double& value : record.PatternProfile) value *= factor;
}

}  // namespace

void EnhanceResults(KirnRecords& records, const CCalibrator& calibrator,
                    std::span<const double> measured) {
  constexpr double kImplausibleFactor = 10.0;
  HeightFit fit;
  for (Record& record : records) {
    DrawProfile(record, calibrator);
    fit.Add(ProfileOf(record), {0, measured});
  }
  const std::vector<double> factors = fit.Solve();
  for (std::size_t i = 0; i < records.size(); ++i) {
    Record& record = records[i];
    record.IndexIso = calibrator.MassToIndex(record.m_dMass);
    record.MassMIso = record.m_dMass;
    if (factors[i] < kImplausibleFactor) Scale(record, std::max(factors[i], 0.0));
  }
}

void RecalculateSimPeaks(const KirnRecords& records, int points, std::vector<double>& simulated) {
  simulated.assign(points, 0.0);
  for (const Record& record : records) {
    const Window profile = ProfileOf(record);
    for (int i = profile.begin; i < std::min(profile.End(), points); ++i)
      simulated[i] += profile.values[i - profile.begin];
  }
}

}  // namespace ZELM::QTX::internal
