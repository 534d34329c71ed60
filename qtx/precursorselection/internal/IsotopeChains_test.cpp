#include "qtx/precursorselection/internal/IsotopeChains.h"

#include <gmock/gmock.h>

#include "qtx/testing/IonLines.h"

namespace ZELM::QTX::internal {
namespace {

using testing::ElementsAre;
using Settings = CPrecSelConfigParam<double>;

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

TEST(IsotopeChains, ScoresFollowFromPlacesAndIntensities) {
  // At m/z 1000 the second line is expected at (2.8 + 0.15) / 4 of the first.
  IonLines ions{{{1000.0, 1000.0}, {1000.5, 737.5}}};
  EXPECT_NEAR(ChainsOf<double>(ions, 0).score, 1.0 / 0.9 / 0.668 / 0.668, 1e-9);
  ions.lines[1].first += 0.02;  // both lines are then 0.01 off their places
  EXPECT_NEAR(ChainsOf<double>(ions, 0, Settings::HIGH_RESOLUTION).score, 1.0 / 0.9 / 4.0, 1e-9);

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
  const IonLines ions{
      {{799.5, 700}, {799.8, 300}, {800.0, 1000}, {800.2, 90}, {800.5, 730}, {801.0, 380}}};
  const IsotopeChains<double> chains = ChainsOf<double>(ions, 2);
  EXPECT_EQ(chains.charge, 2u);
  EXPECT_THAT(ListOf(chains.up), ElementsAre(2, 4, 5));
  EXPECT_THAT(ListOf(chains.down), ElementsAre(2, 0));
}

// The rules of the upward search once more, without stack and without pruning, for low resolution.
struct PlainSearch {
  void Extend(std::vector<unsigned int> chain, double factor, double low, double mid, double high) {
    const auto [mass, height] = lines[chain.back()];
    for (unsigned int j = chain.back() + 1; j < lines.size() && lines[j].first - mass < 1.5; ++j) {
      const double next = lines[j].second;
      if (next < low || next > high) continue;
      const double score = factor / (0.5 + 0.4 * std::max(next / mid, mid / next));
      chain.push_back(j);
      for (int z = 1; z < 5; ++z) Rate(chain, z, score);
      const double r = next / height, mean = (r + mid / height) / 2;
      if (mid < next) {
        Extend(chain, score, 0.4 * mid * mean, 0.8 * mean * next, 1.5 * next * r);
      } else {
        Extend(chain, score, 0.4 * next * r, 0.8 * mean * next, 1.5 * mid * mean);
      }
      chain.pop_back();
    }
  }
  void Rate(const std::vector<unsigned int>& chain, double z, double score) {
    double start = 0.0;
    for (std::size_t i = 0; i < chain.size(); ++i) start += lines[chain[i]].first - i / z;
    for (std::size_t i = 0; i < chain.size(); ++i) {
      score /= 0.668 + 16.7 * std::pow(lines[chain[i]].first - i / z - start / chain.size(), 2);
    }
    scores[{chain, z}] = score;
  }

  const std::vector<std::pair<double, double>>& lines;
  std::map<std::pair<std::vector<unsigned int>, unsigned int>, double> scores{};
};

TEST(IsotopeChains, AgreeWithASearchThroughAllChains) {
  std::mt19937 random;
  std::uniform_real_distribution<double> place(0.05, 3.0), height(100.0, 1000.0);
  int optimal = 0, found = 0;
  for (int round = 0; round < 300; ++round) {
    IonLines ions{{{600.0, 1000.0}}};
    for (int i = 0; i < 6; ++i) ions.Add(600.0 + place(random), height(random));
    PlainSearch plain{ions.lines};
    plain.Extend({0}, 1.0, 45.0, 722.5, 1500.0);
    const IsotopeChains<double> chains = ChainsOf<double>(ions, 0);
    if (chains.charge == 0) continue;
    ++found;
    EXPECT_NEAR((plain.scores[{ListOf(chains.up), chains.charge}]), chains.score, 1e-9);
    optimal += std::ranges::max(plain.scores | std::views::values) < chains.score + 1e-9;
  }
  EXPECT_GT(found, 280);
  EXPECT_GT(optimal, 0.85 * found);  // the pruning gives up some chains that would have recovered
}

}  // namespace
}  // namespace ZELM::QTX::internal
