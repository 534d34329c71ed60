#include "qtx/isotopepatterns/HalogenDetection.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <limits>
#include <numeric>

#include "qtx/peakfinding/SumPeakFinderResult.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Bromine and chlorine have a heavy isotope two mass units above the light one, and none between.
// With n atoms the heights at M, M+2 ... M+2n follow the binomial distribution of their abundances.
// Carbon-13 adds to M+2 and M+3 as well: by how much, M+1 tells. Less that, the heights at even
// steps are compared with those of every combination of atoms.

constexpr int kMostAtoms = 5;
constexpr std::size_t kModelSize = 14;  // up to three carbon-13 atoms above the heaviest halogens

// A combination of halogen atoms, with the heights of its peaks at M, M+2 ... M+10.
struct Halogens {
  constexpr Halogens(int bromine, int chlorine) : bromine(bromine), chlorine(chlorine) {
    for (int atom = 0; atom < Atoms(); ++atom) {
      const double light = atom < bromine ? 0.5069 : 0.7578;
      const double heavy = atom < bromine ? 0.4931 : 0.2422;
      for (int k = kMostAtoms; k > 0; --k) heights[k] = heights[k] * light + heights[k - 1] * heavy;
      heights[0] *= light;
    }
  }

  constexpr int Atoms() const { return bromine + chlorine; }
  std::string Formula() const {
    const auto term = [](const std::string& symbol, int count) {
      return count == 0 ? "" : count == 1 ? symbol : symbol + std::to_string(count);
    };
    return term("Br", bromine) + term("Cl", chlorine);
  }

  // From the heights at even steps, which have this sum.
  double Deviation(const std::vector<double>& intensities, double sum) const {
    double deviation = 0.0;
    for (int k = 0; k <= kMostAtoms; ++k)
      deviation += std::abs(heights[k] * sum - intensities[2 * k]);
    return deviation;
  }

  int bromine;
  int chlorine;
  std::array<double, kMostAtoms + 1> heights{1.0};
};

constexpr Halogens kPatterns[] = {{0, 0}, {1, 0}, {0, 1}, {2, 0}, {0, 2}, {1, 1}, {3, 0},
                                  {2, 1}, {1, 2}, {0, 3}, {4, 0}, {3, 1}, {2, 2}, {1, 3},
                                  {0, 4}, {5, 0}, {4, 1}, {3, 2}, {2, 3}, {1, 4}, {0, 5}};
// Six atoms are not told apart, but where they fit clearly better they are not taken for five.
constexpr Halogens kSixAtoms[] = {{6, 0}, {5, 1}, {4, 2}, {3, 3}, {2, 4}, {1, 5}, {0, 6}};

// What zero to three carbon-13 atoms add above a peak of height 1, as the peak at M+1 tells it for
// a molecule of carbon alone.
std::array<double, 4> CarbonPeaks(double mz, double monoisotopic, double next) {
  if (monoisotopic == 0.0) return {1.0};
  const double one = next / monoisotopic;
  const double atoms = std::trunc(mz / 12.0 + 0.5);
  if (!(atoms >= 2.0)) return {1.0, one};
  const double odds = one / atoms;
  const double two = atoms * (atoms - 1.0) / 2.0 * odds * odds;
  return {1.0, one, two, two * odds * (atoms - 2.0) / 3.0};
}

struct Fit {
  const Halogens* pattern = &kPatterns[0];
  double deviation = std::numeric_limits<double>::infinity();
};

// The best and the second pattern for the heights at even steps, which have this sum.
std::pair<Fit, Fit> FitPatterns(const std::vector<double>& intensities, double sum) {
  Fit best, second;
  for (const Halogens& pattern : kPatterns) {
    Fit fit{&pattern, pattern.Deviation(intensities, sum)};
    if (fit.deviation < best.deviation) std::swap(fit, best);
    if (fit.deviation < second.deviation) second = fit;
  }
  return {best, second};
}

double SumOfEvenSteps(const std::vector<double>& intensities, int count) {
  double sum = 0.0;
  for (int k = 0; k < count; ++k) sum += intensities[2 * k];
  return sum;
}

struct Line {
  double mz;
  double intensity;
  double snRatio;  // infinite in a list without ratios
  bool isUsed = false;
};

// By ascending m/z, without those that are no numbers.
CQTXError::ERRORCODES ReadLines(const CBasePeakFinderResult& peaks, std::vector<Line>& lines) {
  std::vector<double> mz, intensities, ratios;
  if (const auto* columns = AsExactly<CSumPeakFinderResult>(peaks)) {
    mz = columns->m_dMass;
    intensities = columns->m_dIntensity;
    ratios = columns->m_dSNRatio;
  } else {
    CQTXError::ERRORCODES status = peaks.Get_XValues(mz);
    if (status == CQTXError::QTX_OK) status = peaks.Get_Intensities(intensities);
    if (status == CQTXError::QTX_OK) status = peaks.Get_SNRatios(ratios);
    if (status != CQTXError::QTX_OK) return status;
  }
  if (ratios.empty()) ratios.assign(mz.size(), std::numeric_limits<double>::infinity());
  if (intensities.size() < mz.size() || ratios.size() < mz.size()) {
    return CQTXError::HALOGENDETECTION_INVALIDINDICES;
  }
  for (std::size_t i = 0; i < mz.size(); ++i) {
    if (std::isfinite(mz[i] + intensities[i])) lines.push_back({mz[i], intensities[i], ratios[i]});
  }
  std::ranges::stable_sort(lines, {}, &Line::mz);
  return CQTXError::QTX_OK;
}

// A Fourier transform leaves side lobes beside strong peaks, which would pass for isotopes.
void DropSideLobes(std::vector<Line>& lines) {
  constexpr double kReach = 0.03, kHighest = 0.1;  // in m/z, and as a share of the peak
  const auto isFarBelow = [](double mz, double other) { return mz + kReach < other; };
  std::vector<Line> peaks;
  std::ranges::copy_if(lines, std::back_inserter(peaks), [&](const Line& line) {
    const auto near = std::ranges::equal_range(lines, line.mz, isFarBelow, &Line::mz);
    return line.intensity >= kHighest * std::ranges::max(near, {}, &Line::intensity).intensity;
  });
  lines = std::move(peaks);
}

// The distances of one and of two mass units from a peak, within the tolerance there.
class Steps {
 public:
  static constexpr double kLongest = 1.003;

  Steps(const CPatternDetectionParameter& parameter, double mz) {
    double ppm = HUGE_VAL, daltons = HUGE_VAL;
    const bool hasPPM = parameter.Get_MZTolerancePPM(ppm);
    const bool hasDaltons = parameter.Get_MZToleranceDa(daltons);
    m_tolerance = hasPPM || hasDaltons ? std::fmin(daltons, ppm * std::abs(mz) / 1e6) + 0.01 : 0.06;
  }

  bool Are(int steps, double distance) const {
    return Reach(steps, distance) && distance < steps * kLongest + m_tolerance;
  }
  bool Reach(int steps, double distance) const {
    return steps * kShortest - m_tolerance < distance;
  }
  bool ExceedTwo(double distance) const { return distance > 2.0 * kLongest + m_tolerance; }

 private:
  static constexpr double kShortest = 0.997;
  double m_tolerance;
};

// Goes down in steps of two mass units, to peaks that are higher than the last one between.
std::size_t FindMonoisotopic(const std::vector<Line>& lines, std::size_t strongest,
                             const CPatternDetectionParameter& parameter) {
  constexpr double kLeastShare = 0.05;
  std::size_t candidate = strongest;
  double between = 0.0;
  for (std::size_t j = strongest + 1; j-- > 0;) {
    const Steps steps(parameter, lines[candidate].mz);
    const double distance = lines[candidate].mz - lines[j].mz;
    if (steps.ExceedTwo(distance)) break;
    if (steps.Are(1, distance)) between = lines[j].intensity;
    if (steps.Reach(2, distance) && !lines[j].isUsed &&
        lines[j].intensity > std::max(kLeastShare * lines[strongest].intensity, between)) {
      candidate = j;
    }
  }
  return candidate;
}

// The lines at steps of one mass unit from a line on; null where a single one is missing. Of
// several at a step it is the one nearest to the heavy halogens, or to a carbon-13 above them.
std::vector<Line*> CollectPattern(std::vector<Line>& lines, std::size_t monoisotopic,
                                  const CPatternDetectionParameter& parameter) {
  constexpr double kHeavyHalogen = 1.9975, kCarbon13 = 1.00335;  // above the light isotope
  std::vector<Line*> pattern = {&lines[monoisotopic]};
  for (std::size_t k = monoisotopic + 1; k < lines.size(); ++k) {
    const Steps steps(parameter, pattern.back()->mz);
    const double distance = lines[k].mz - pattern.back()->mz;
    if (steps.ExceedTwo(distance)) break;
    if (lines[k].isUsed || !(steps.Are(1, distance) || steps.Are(2, distance))) continue;
    const std::size_t position = pattern.size() + (steps.Are(1, distance) ? 0 : 1);
    const double expected =
        pattern[0]->mz + position / 2 * kHeavyHalogen + position % 2 * kCarbon13;
    const auto errorOf = [&](const Line& line) { return std::abs(line.mz - expected); };
    if (k + 1 < lines.size() && errorOf(lines[k + 1]) < errorOf(lines[k])) continue;
    pattern.resize(position);
    pattern.push_back(&lines[k]);
  }
  return pattern;
}

// Cuts the pattern to the positions that its model explains, and notes it if it shows a halogen.
void Classify(const CHalogenDetection& detection, std::vector<Line*>& pattern,
              std::vector<CHalogenHits>& hits) {
  std::vector<double> masses, intensities;
  for (const Line* line : pattern) {
    masses.push_back(line ? line->mz : pattern[0]->mz + Steps::kLongest * masses.size());
    intensities.push_back(line ? line->intensity : 0.0);
  }
  unsigned int positions;
  std::string assignment;
  bool bromine, chlorine;
  detection.TestPatterns(masses[0], intensities, positions, assignment, bromine, chlorine);
  pattern.resize(positions);
  masses.resize(positions);
  if (!bromine && !chlorine) return;
  CHalogenHits& hit = hits.emplace_back();
  hit.Set_Masses(masses);
  hit.Set_Intensities(intensities);
  hit.Set_Assignment(assignment);
  hit.Set_MightHaveBr(bromine);
  hit.Set_MightHaveCl(chlorine);
}

}  // namespace

void CHalogenDetection::GetFormulas(std::vector<std::string>& formulas) const {
  formulas.clear();
  for (const Halogens& pattern : kPatterns) formulas.push_back(pattern.Formula());
}

CQTXError::ERRORCODES CHalogenDetection::TestPatterns(double monoisotopicMZ,
                                                      std::vector<double>& intensities,
                                                      unsigned int& positions,
                                                      std::string& assignment, bool& mightHaveBr,
                                                      bool& mightHaveCl) const {
  constexpr double kClearLead = 1.5;  // of the best deviation over the second
  constexpr double kHighestM2 = 5.5;  // times the first peak; five bromine atoms give 4.9
  const std::size_t given = intensities.size();
  intensities.resize(kModelSize);
  const auto carbon = CarbonPeaks(monoisotopicMZ, intensities[0], intensities[1]);
  for (std::size_t base = 0; base + 3 < kModelSize; base += 2) {
    if (!(intensities[base] > 0.0)) continue;
    for (const std::size_t atoms : {2, 3}) {
      double& intensity = intensities[base + atoms];
      intensity = std::max(intensity - intensities[base] * carbon[atoms], 0.0);
    }
  }

  const double sum = SumOfEvenSteps(intensities, kMostAtoms + 1);
  const auto [best, second] = FitPatterns(intensities, sum);
  const bool fits = !(2.0 * best.deviation > SumOfEvenSteps(intensities, best.pattern->Atoms()));
  const Halogens& pattern = fits ? *best.pattern : kPatterns[0];
  const bool isAmbiguous = pattern.Atoms() > 0 && kClearLead * best.deviation > second.deviation;
  const auto fitsBetter = [&, deviation = best.deviation](const Halogens& six) {
    return kClearLead * six.Deviation(intensities, sum) < deviation;
  };
  const bool exceedsTable =
      intensities[2] / intensities[0] > kHighestM2 ||
      (pattern.Atoms() == kMostAtoms && std::ranges::any_of(kSixAtoms, fitsBetter));
  assignment = isAmbiguous || exceedsTable ? "X" : pattern.Formula();
  mightHaveBr = exceedsTable || pattern.bromine > 0 || (isAmbiguous && second.pattern->bromine > 0);
  mightHaveCl =
      exceedsTable || pattern.chlorine > 0 || (isAmbiguous && second.pattern->chlorine > 0);

  intensities.assign(kModelSize, 0.0);
  for (int k = 0; k <= pattern.Atoms(); ++k) {
    for (std::size_t atoms = 0; atoms < carbon.size(); ++atoms) {
      intensities[2 * k + atoms] += pattern.heights[k] * sum * carbon[atoms];
    }
  }
  positions = static_cast<unsigned int>(std::min<std::size_t>(2 * pattern.Atoms() + 2, given));
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CHalogenDetection::AnalyzeLineSpectrum(const CBasePeakFinderResult& peaks,
                                                             std::vector<CHalogenHits>& hits,
                                                             unsigned int) const {
  constexpr unsigned int kLeastPeaks = 3;
  hits.clear();
  const unsigned int maxHits = m_parameter.Get_MaxNumberOfMatchingPatterns();
  if (maxHits == 0) return CQTXError::QTX_OK;
  std::vector<Line> lines;
  const CQTXError::ERRORCODES status = ReadLines(peaks, lines);
  if (status != CQTXError::QTX_OK || lines.size() < kLeastPeaks) return status;
  const double weakest = std::ranges::min(lines, {}, &Line::intensity).intensity;
  DropSideLobes(lines);

  std::vector<std::size_t> order(lines.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  std::ranges::stable_sort(order, {}, [&](std::size_t i) { return lines[i].intensity; });
  const double threshold = std::max(m_parameter.Get_IntensityThreshold(),
                                    m_parameter.Get_RelativeIntensityThreshold() * weakest);
  const double snThreshold = m_parameter.Get_SNThreshold();
  const auto isStrong = [&](const Line* line) {
    return line && line->intensity > threshold && line->snRatio > snThreshold;
  };

  while (!order.empty() && hits.size() < maxHits) {
    const Line& strongest = lines[order.back()];
    if (strongest.isUsed) {
      order.pop_back();
      continue;
    }
    if (strongest.intensity < threshold || strongest.snRatio < snThreshold) break;
    std::vector<Line*> pattern =
        CollectPattern(lines, FindMonoisotopic(lines, order.back(), m_parameter), m_parameter);
    if (pattern.size() - std::ranges::count(pattern, nullptr) >= kLeastPeaks &&
        std::ranges::any_of(pattern, isStrong)) {
      Classify(*this, pattern, hits);
    }
    for (Line* line : pattern) {
      if (line) line->isUsed = true;
    }
  }
  return CQTXError::QTX_OK;
}

}  // namespace ZELM::QTX
