/*
 * Checks the charge, the score and the line indices that DetermineCharge() finds in synthetic
 * spectra. Some tests use peptide patterns or a few hand-made lines whose results can be worked
 * out on paper. The last one runs random spectra through PlainSearch, a second and simpler
 * implementation of the same rules, and demands equal chains and scores. ChainsOf() is the common
 * way into the code under test.
 */
#include "qtx/precursorselection/internal/IsotopeChains.h"

#include <gmock/gmock.h>

#include "qtx/testing/IonLines.h"
#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX::internal {
namespace {

using testing::ElementsAre;
using Settings = CPrecSelConfigParam<double>;

// The instrument comes as an int because each value type T has an enumeration of its own, so one
// number serves both float and double. The result holds indices and no pointers, so it may outlive
// the local spectrum its spans look into.
template <class T>
IsotopeChains<T> ChainsOf(const IonLines& ions, unsigned int line, int instrument = 0) {
  const CPrecSelLineSpectrum<T> spectrum = ions.Spectrum<T>();
  CPrecSelConfigParam<T> settings;
  settings.SetInstrument(typename CPrecSelConfigParam<T>::E_INSTRUMENT(instrument));
  const std::size_t size = spectrum.GetUsedSize();
  return DetermineCharge<T>({{spectrum.m_ptMass, size}, {spectrum.m_ptIntensity, size}},
                            CPrecSelInternalParameters<T>(settings), line);
}

std::vector<unsigned int> ListOf(const Chain& chain) {
  return {chain.Lines().begin(), chain.Lines().end()};
}

TEST(IsotopeChains, PeptidesGetTheirChargeAtTheirLargestLine) {
  const std::pair<int, std::vector<unsigned int>> kCharges[] = {
      {Settings::LOW_RESOLUTION, {1, 2, 3, 4}},
      {Settings::HIGH_RESOLUTION, {1, 2, 3, 4, 5, 7, 11, 13}}};
  for (const auto& [instrument, charges] : kCharges) {
    for (const unsigned int charge : charges) {
      int right = 0;
      // Float and double must both be right for a peptide to count, and three misses in a hundred
      // are allowed.
      for (int i = 0; i < 100; ++i) {
        IonLines ions;
        ions.AddPeptide(400.0 + 12.0 * i, charge, 1e5);
        right += ChainsOf<double>(ions, ions.Largest(), instrument).charge == charge &&
                 ChainsOf<float>(ions, ions.Largest(), instrument).charge == charge;
      }
      EXPECT_GE(right, 97) << "charge " << charge << " on instrument " << instrument;
    }
  }
}

// The chain of every second line is followed first, and its score cuts off the full one.
TEST(IsotopeChains, LowResolutionHalvesTheChargeFourOfHeavyPeptidesOnly) {
  for (double mass = 1600.0; mass < 6400.0; mass += 200.0) {
    const LineList pattern = PeptidePattern(mass, 4);
    IonLines ions;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
      ions.Add(pattern.masses[i], 1e5 * pattern.intensities[i]);
    }
    const unsigned int charge = ChainsOf<double>(ions, ions.Largest()).charge;
    EXPECT_TRUE(charge == 4 || (charge == 2 && mass > 5300.0)) << mass << ": " << charge;
  }
}

TEST(IsotopeChains, ScoresFollowFromPlacesAndIntensities) {
  // At m/z 1000 the second line is expected at (2.8 + 0.15) / 4 of the first.
  IonLines ions{{{1000.0, 1000.0}, {1000.5, 737.5}}};
  // The spacing of 0.5 fits charge 2 exactly, so each of the two lines divides by the bare offset
  // 0.668. The intensity is just as expected, which gives 1 / (0.5 + 0.4) = 1 / 0.9.
  EXPECT_NEAR(ChainsOf<double>(ions, 0).score, 1.0 / 0.9 / 0.668 / 0.668, 1e-9);
  ions.lines[1].first += 0.02;  // both lines are then 0.01 off their places
  // High resolution divides by 1 + 10000 * 0.01 * 0.01 = 2 for each line, hence the 4.
  EXPECT_NEAR(ChainsOf<double>(ions, 0, Settings::HIGH_RESOLUTION).score, 1.0 / 0.9 / 4.0, 1e-9);

  // Each pair misses one limit narrowly: a spacing of 1.5 is not below 1.5, an intensity of 10 is
  // not above the least one a chain starts from, and 1501 exceeds 1.5 * 1000. The result then
  // keeps its initial values.
  for (const IonLines& alone :
       {IonLines{{{1000.0, 1000.0}, {1001.5, 700.0}}}, IonLines{{{1000.0, 10.0}, {1001.0, 7.0}}},
        IonLines{{{1000.0, 1000.0}, {1001.0, 1501.0}}}}) {
    const IsotopeChains<double> chains = ChainsOf<double>(alone, 0);
    EXPECT_EQ(chains.charge, 0u);
    EXPECT_EQ(chains.score, 0.1);
    EXPECT_THAT(ListOf(chains.up), ElementsAre(0));
  }
}

TEST(IsotopeChains, GoPastForeignLinesInBothDirections) {
  // The line at 800.2 is not skipped by its intensity: from 1000 the next line may have 60 to
  // 1500. It is tried as a chain and loses on its score, as 799.8 does on the way down.
  const IonLines ions{
      {{799.5, 700}, {799.8, 300}, {800.0, 1000}, {800.2, 90}, {800.5, 730}, {801.0, 380}}};
  const IsotopeChains<double> chains = ChainsOf<double>(ions, 2);
  EXPECT_EQ(chains.charge, 2u);
  EXPECT_THAT(ListOf(chains.up), ElementsAre(2, 4, 5));
  EXPECT_THAT(ListOf(chains.down), ElementsAre(2, 0));
}

// The rules of low resolution once more, as a plain recursion.
class PlainSearch {
 public:
  using Indices = std::vector<unsigned int>;

  PlainSearch(const IonLines& ions, unsigned int line) : up{line}, m_lines(ions.lines) {
    const auto [mass, height] = m_lines[line];
    // These are the root values for masses below 0.8 / 0.00015, about 5333, where the ratio has
    // not reached its limit. Spectra for this class have to stay below that.
    const Branch root = {
        {line}, 1.0, 0.000075 * mass * height, (0.7 + 0.0000375 * mass) * height, 1.5 * height};
    Extend(root, +1);
    // The downward search starts from the same root with factor 1, so the intensities of the upper
    // chain do not count again. It needs the charge and the upper chain to be final.
    if (score > 0.8) Extend(root, -1);
  }

  Indices up, down;
  unsigned int charge = 0;
  double score = 0.1;

 private:
  struct Branch {
    Indices chain;
    double factor, low, mid, high;
  };

  // The limits for weak peaks and for the stack are left out here, so spectra that reach them
  // could give other results than the real search.
  void Extend(const Branch& from, int direction) {
    const auto [mass, height] = m_lines[from.chain.back()];
    std::vector<Branch> branches;
    for (unsigned int j = from.chain.back() + direction;
         j < m_lines.size() && std::abs(m_lines[j].first - mass) < 1.5; j += direction) {
      const double next = m_lines[j].second, mid = from.mid;
      if (next < from.low || next > from.high) continue;
      const double r = next / height, mean = (r + mid / height) / 2;
      // For example, 1000 followed by the expected 730 gives r = mean = 0.73. The next line is
      // then expected at 0.8 * 0.73 * 730 = 426 and accepted from 213 to 799.
      Branch to = {from.chain, from.factor / (0.5 + 0.4 * std::max(next / mid, mid / next)),
                   0.4 * (mid < next ? mid * mean : next * r), 0.8 * mean * next,
                   1.5 * (mid < next ? next * r : mid * mean)};
      to.chain.push_back(j);
      // Rate() may raise the score, and the comparison below has to see the raised value.
      const double own = Rate(to, direction);
      if (own > 0.8 * score && to.chain.size() <= (direction > 0 ? 10 : 5)) branches.push_back(to);
    }
    // The real search takes the chain it stacked last first. The order matters, because a score
    // found early decides which later branches are cut off.
    for (const Branch& branch : branches | std::views::reverse) Extend(branch, direction);
  }

  double Rate(const Branch& branch, int direction) {
    Indices series = direction > 0 ? branch.chain : up;
    if (direction < 0)
      series.insert(series.begin(), branch.chain.rbegin(), branch.chain.rend() - 1);
    double best = 0.0;
    for (unsigned int z = 1; z < 5; ++z) {
      if (direction < 0 && z != charge) continue;
      const auto startBy = [&](std::size_t i) { return m_lines[series[i]].first - double(i) / z; };
      double start = 0.0, product = branch.factor;
      // The mean of all starts is the place of the first line that fits evenly spaced lines best.
      for (std::size_t i = 0; i < series.size(); ++i) start += startBy(i) / series.size();
      for (std::size_t i = 0; i < series.size(); ++i) {
        product /= 0.668 + 16.7 * std::pow(startBy(i) - start, 2);
      }
      best = std::max(best, product);
      // Only a strictly better product replaces the best, so a tie stays with the lower charge and
      // the earlier chain.
      if (product <= score) continue;
      score = product;
      charge = z;
      (direction > 0 ? up : down) = branch.chain;
    }
    return best;
  }

  const std::vector<std::pair<double, double>>& m_lines;
};

TEST(IsotopeChains, AgreeWithAPlainSearchAmongMissingAndForeignLines) {
  std::mt19937 random;
  std::uniform_real_distribution<double> share;
  int continuedDown = 0;
  for (int round = 0; round < 400; ++round) {
    const double mass = 400.0 + 3.0 * round;
    IonLines ions;
    ions.AddPeptide(mass, 1 + round % 4, 1e5);
    // The lost line may be the largest one, so the search then starts from another.
    if (round % 3 == 0) ions.lines.erase(ions.lines.begin() + random() % ions.lines.size());
    for (int i = round % 9; i > 0; --i) {
      const double place = mass - 2.0 + 6.0 * share(random);
      ions.Add(place, 1e3 + 1e5 * share(random));
    }
    const PlainSearch plain(ions, ions.Largest());
    const IsotopeChains<double> chains = ChainsOf<double>(ions, ions.Largest());
    EXPECT_EQ(chains.charge, plain.charge);
    EXPECT_EQ(ListOf(chains.up), plain.up);
    EXPECT_EQ(ListOf(chains.down), plain.down);
    EXPECT_NEAR(chains.score / plain.score, 1.0, 1e-9);
    continuedDown += !plain.down.empty();
  }
  // Makes sure that the downward chains were really compared, and were not empty in nearly all
  // rounds.
  EXPECT_GT(continuedDown, 20);
}

}  // namespace
}  // namespace ZELM::QTX::internal
