/*
 * Checks the isoelectric point against a separate charge calculation. Charge sums the protonated
 * fractions for a sequence with explicit pKa maps; the random test feeds it the pH that CpI
 * returns and expects a charge near zero. Fixed values then cover short peptides, empty sequences,
 * the choice of table and single amino acids.
 */
#include "qtx/chemistry/pI.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

using PKas = std::map<char, double>;

// The net charge by Henderson and Hasselbalch.
double Charge(const std::string& sequence, double pH, double nTerminus, double cTerminus,
              const PKas& acids, const PKas& bases) {
  const auto protonated = [&](double pKa) { return 1.0 / (1.0 + std::pow(10.0, pH - pKa)); };
  // A base contributes its protonated fraction, and an acid that fraction minus 1. The N-terminus
  // counts as a base and the C-terminus as an acid.
  double charge = protonated(nTerminus) + protonated(cTerminus) - 1.0;
  for (const char code : sequence) {
    if (acids.contains(code)) charge += protonated(acids.at(code)) - 1.0;
    if (bases.contains(code)) charge += protonated(bases.at(code));
  }
  return charge;
}

TEST(IsoelectricPoint, RandomPeptidesHaveNoChargeThere) {
  const std::string codes = "DNTSEQPGAVCMILYFKHWR";
  // The default seed repeats the same sequences in each run.
  std::mt19937 random;
  for (int i = 0; i < 3000; ++i) {
    std::string sequence = "A";
    // Odd rounds draw three residues, even rounds 0 to 39. With A in front and D at the end, one
    // pair of terminal pKa values fits each sequence.
    for (int n = i % 2 ? 3 : random() % 40; n > 0; --n) sequence += codes[random() % codes.size()];
    sequence += 'D';
    CpI point(sequence);
    PKas acids = {{'D', 3.9}, {'E', 4.3}, {'Y', 10.1}};
    if (i % 3 == 0) {
      point.SetCysState(CpI::CYS_FREE);
      acids['C'] = 8.3;
    }
    ASSERT_NEAR(Charge(sequence, point.Calculate_pI(), 9.9, 2.1, acids,
                       {{'H', 6.0}, {'K', 10.5}, {'R', 12.5}}),
                0.0, 0.0011)
        << sequence;

    const auto fixedCharge = [&](double pH) {
      return Charge(sequence, pH, 7.59, 4.55, {{'D', 4.05}, {'E', 4.45}, {'C', 9.0}, {'Y', 10.0}},
                    {{'H', 5.98}, {'K', 10.0}, {'R', 12.0}});
    };
    // The charge falls as the pH rises, so a positive value just below and a negative one just
    // above pin the neutral pH to within 0.001.
    ASSERT_GT(fixedCharge(point.Calculate_pI2() - 0.001), 0.0) << sequence;
    ASSERT_LT(fixedCharge(point.Calculate_pI2() + 0.001), 0.0) << sequence;
  }
}

TEST(IsoelectricPoint, KnownValues) {
  EXPECT_NEAR(CpI("IIDGG").Calculate_pI(), 3.15, 0.005);
  // One base and one acid balance midway between their pKa values, here at 5.525.
  EXPECT_NEAR(CpI("GG").Calculate_pI2(), (7.5 + 3.55) / 2, 0.001);
  EXPECT_EQ(CpI("k").Calculate_pI(), 5.85);
  EXPECT_EQ(CpI().Calculate_pI(), 0.0);
  EXPECT_EQ(CpI().Calculate_pI2(), 0.0);
  CpI lysine("K");
  lysine.SetMode(CpI::PKA_AMINO_ACIDS_2);
  EXPECT_EQ(lysine.Calculate_pI(), 9.86);
}

// But for A, C, G, I and P, which the first two tables have one or two units higher.
TEST(IsoelectricPoint, FreeAminoAcidsAgreeWithPublishedValues) {
  const std::map<char, double> published = {{'R', 10.76}, {'N', 5.41}, {'D', 2.77}, {'E', 3.22},
                                            {'Q', 5.65},  {'H', 7.59}, {'L', 5.98}, {'K', 9.74},
                                            {'M', 5.74},  {'F', 5.48}, {'S', 5.68}, {'T', 5.60},
                                            {'W', 5.89},  {'Y', 5.66}, {'V', 5.96}};
  for (const auto& [code, pH] : published) {
    CpI point(std::string(1, code));
    for (const auto& [table, tolerance] :
         {std::pair(CpI::PKA_AMINO_ACIDS_1, 0.35), std::pair(CpI::PKA_AMINO_ACIDS_2, 0.35),
          std::pair(CpI::PKA_PEPTIDES, 0.8)}) {
      point.SetMode(table);
      EXPECT_NEAR(point.Calculate_pI(), pH, tolerance) << code;
    }
  }
}

}  // namespace
