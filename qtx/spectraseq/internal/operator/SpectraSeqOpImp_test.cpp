/*
 * Feeds small made-up spectra through the public filter interface and compares the delivered
 * masses, intensities, counts, data vectors and calibrators with values worked out by hand or by a
 * plain reference sum. The Operator helper sets the modes, adds spectra in a chain and fetches the
 * result into its members, which the tests then read. Several tests fetch between two additions,
 * because a result must not disturb the sums that go on growing. Random numbers come from a
 * default-seeded generator, so each run sees the same data.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <boost/make_shared.hpp>
#include <numeric>
#include <random>

#include "qtx/calibration/ICRCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/spectraseq/SpectraSeqFilterParameter.h"
#include "qtx/spectraseq/SpectraSeqFilterResult.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/Gaussian.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Values = std::vector<double>;
using Op = CSpectraSeqOpParameter;

// Pointwise also demands equal lengths, so a surplus or missing point fails as well as a wrong
// value.
auto Near(const Values& values, double tolerance = 1e-9) {
  return testing::Pointwise(testing::DoubleNear(tolerance), values);
}
double Total(const Values& values) { return std::accumulate(values.begin(), values.end(), 0.0); }

// Drives one filter through a test. The error member holds the code of the latest call; 1 is the
// code of success, which Fetch insists on, while Add leaves the check to the test.
struct Operator {
  Operator(int mode, int algorithm, Op settings = {}) {
    settings.Set_SpectrumMode(Op::E_SPECTRUM_MODE(mode));
    settings.Set_AlgorithmMode(Op::E_ALGORITHM_MODE(algorithm));
    filter.SetParameter(settings, error);
  }
  // The vectors are taken by value because the filter gets pointers to them that are not const.
  Operator& Add(Values masses, Values intensities, CSpectrumDataParameter spectrumData = {}) {
    filter.Filter(&masses, &intensities, spectrumData, error);
    return *this;
  }
  Operator& Fetch() {
    CSpectraSeqFilterResult result;
    filter.GetResult(result, error);
    EXPECT_EQ(error, 1);
    result.Get_XValues(x);
    result.Get_YValues(y);
    result.Get_SizeValues(counts);
    result.Get_Calibrator(calibrator);
    result.Get_DataVector(data);
    return *this;
  }

  CFilterBase filter{CFilterBase::SPECTRA_SEQ_OP};
  int error = 0;
  Values x, y, counts;
  CCalibrator calibrator;
  CSpectrumDataParameter::DataVector data;
};

// Sets all three kinds of width, with 0 for those that are not given, so that no default of the
// settings remains in play.
Op WithWidth(double mass, double ppm = 0, double inverse = 0) {
  Op settings;
  settings.Set_MassWidth(mass);
  settings.Set_MassWidthPPM(ppm);
  settings.Set_InverseMassWidth(inverse);
  return settings;
}

// Two operators get the same lines, but one is asked for its result after each spectrum. The other
// also gets a spectrum with unequal lengths and an empty one, and both must still agree exactly.
TEST(SpectrumOperator, LosesNoIntensityAndDoesNotMindBeingAsked) {
  for (const int mode : {1, 3, 4, 5, 6, 7, 8, 9}) {
    std::mt19937 random;
    Operator asked(mode, Op::SUM), quiet(mode, Op::SUM);
    double total = 0;
    for (int i = 0; i < 12; ++i) {
      // The point with the mass NaN is left out of the expected total, so its intensity of 1 must
      // not appear in the result.
      Values x = {NAN}, y = {1};
      for (int k = 0; k < 1 + 9 * i; ++k) {
        // Spectrum i spreads over 100 - i to 100 + i, so the range widens at both ends: the first
        // has one line at 100, the last has 100 lines between 89 and 111.
        x.push_back(100 - i + 0.001 * (random() % (2000 * i + 1)));
        total += y.emplace_back(1 + random() % 100);
      }
      asked.Add(x, y).Fetch();
      quiet.Add(x, y).Add({1, 2}, {1}).Add({}, {});
    }
    // The intensities are whole numbers, whose sums are exact in a double, so no tolerance is
    // needed.
    EXPECT_EQ(Total(quiet.Fetch().y), total) << mode;
    EXPECT_TRUE(std::ranges::is_sorted(quiet.x) || mode == 4) << mode;
    EXPECT_EQ(asked.x, quiet.x);
    EXPECT_EQ(asked.y, quiet.y);
  }
}

TEST(SpectrumOperator, GivesThePlainMeansForEveryKindOfWidth) {
  const Values centres = {400, 500, 600};
  // In the last setting 1 ppm is 0.0004 at mass 400 and would part lines that scatter over 0.02.
  // The means come out only if the inverse width goes first, which is 2e-7 * 400 * 400 = 0.032
  // there.
  for (Op settings : {WithWidth(0.05), WithWidth(9, 100), WithWidth(9, 1, 2e-7)}) {
    settings.Set_MZAxis(300, 700);
    for (const int mode : {3, 5, 6, 7, 8, 9}) {
      for (const int algorithm : {1, 2, 3}) {
        std::mt19937 random;
        Operator op(mode, algorithm, settings);
        Values masses(3), weights(3), sums(3), scalings(3), extras(3);
        for (int i = 1; i <= 6; ++i) {
          Values x, y, extra;
          // Spectra 3 and 6 lack the line near 600, which gives the counts 6, 6 and 4. The lines
          // are listed from high to low mass, so the operator also has to cope with a descending
          // order.
          for (int k = i % 3 == 0 ? 1 : 2; k >= 0; --k) {
            x.push_back(centres[k] + 1e-4 * (random() % 200));
            y.push_back(1 + random() % 100);
            extra.push_back(random() % 100);
            // The mass is weighted by the intensity in mode 5, by intensity times scaling in modes
            // 7 and 9, and not at all in the others.
            const double weight = mode == 5 ? y.back() : mode == 7 || mode == 9 ? i * y.back() : 1;
            masses[k] += weight * x.back();
            weights[k] += weight;
            sums[k] += i * y.back();
            scalings[k] += i;
            extras[k] += extra.back() * (mode > 5 && algorithm != 2 ? weight : 1);
          }
          CSpectrumDataParameter spectrumData;
          spectrumData.Set_Scaling(i);
          spectrumData.Set_DataVector({boost::make_shared<Values>(extra)});
          op.Add(x, y, spectrumData);
        }
        for (int k = 0; k < 3; ++k) {
          // Algorithm 1 divides by all scalings, 1 + 2 + ... + 6 = 21, and algorithm 3 by those of
          // the spectra that have the line, which is 1 + 2 + 4 + 5 = 12 near 600.
          const double divisor = algorithm == 1 ? 21 : algorithm == 2 ? 1 : scalings[k];
          masses[k] /= weights[k];
          sums[k] /= divisor;
          // In modes above 5 the data vectors are averaged with the weights of the mass, unless
          // the algorithm is 2; otherwise they are divided like the intensities.
          extras[k] /= mode > 5 && algorithm != 2 ? weights[k] : divisor;
        }
        // The trace 73 stands for mode 7 with algorithm 3.
        SCOPED_TRACE(10 * mode + algorithm);
        EXPECT_THAT(op.Fetch().x, Near(masses));
        EXPECT_THAT(op.y, Near(sums));
        EXPECT_THAT(*op.data.at(0), Near(extras));
        EXPECT_EQ(op.counts, (Values{6, 6, 4}));
      }
    }
  }
}

// Ion currents in ampere, and spectra divided by totals of 1e12 counts.
TEST(SpectrumOperator, WeighsIntensitiesAndScalingsOfAnySize) {
  for (const int mode : {3, 4, 5, 6, 7, 8, 9}) {
    for (const int algorithm : {1, 3}) {
      CSpectrumDataParameter spectrumData;
      spectrumData.Set_Scaling(1e-12);
      Operator op(mode, algorithm, WithWidth(0.5));
      op.Add({400.0}, {1e-12}, spectrumData).Add({400.2}, {3e-12}, spectrumData).Fetch();
      SCOPED_TRACE(10 * mode + algorithm);
      // Mode 4 may deliver empty points beside the line, so the strongest point is looked up.
      const auto line = std::ranges::max_element(op.y) - op.y.begin();
      // The scaled sum is 1e-24 + 3e-24 = 4e-24, and divided by the scalings 2e-12 it gives 2e-12.
      // Weighted by intensity the mass is (400.0 + 3 * 400.2) / 4 = 400.15. A fixed threshold for
      // small weights would spoil both.
      EXPECT_NEAR(op.y[line], 2e-12, 1e-24);
      const bool isWeighted = mode == 4 || mode == 5 || mode == 7 || mode == 9;
      EXPECT_NEAR(op.x[line], isWeighted ? 400.15 : 400.1, 1e-9);
    }
  }
}

TEST(SpectrumOperator, DeliversTheCalibratorOfItsGrid) {
  Operator plain(1, Op::SUM);
  EXPECT_THAT(plain.Add({100.37, 100.41}, {1, 2}).Fetch().x, Near({100.3, 100.4, 100.5}));
  // Both earlier lines went to the nearest point, 100.4, with the sum 3. The new line puts three
  // points in front, and the calibrator has to count from the new first one.
  EXPECT_THAT(plain.Add({100.02}, {4}).Fetch().y, Near({4, 0, 0, 0, 3, 0}));
  EXPECT_NEAR(plain.calibrator.IndexToMass(5), 100.5, 1e-9);
  Op wider;
  wider.Set_StartMass(99.95);
  EXPECT_NEAR(Operator(0, 0, wider).Add({100.37}, {1}).Fetch().x[0], 99.9, 1e-9);

  for (const CCalibrator& calibrator :
       {Linear(50.5, 0.03), CCalibrator(CTOFCalibrationConstants(20000.1, 0.7, 200, 1e6, 0.01))}) {
    Op settings;
    settings.Set_Calibrator(calibrator);
    Operator op(1, Op::SUM, settings);
    // Each line lies below all before it, so the grid grows at the front every time and the newest
    // line must be in one of the first two points.
    for (double mass = 500; mass > 300; mass -= 7.3) {
      op.Add({mass}, {1}).Fetch();
      EXPECT_EQ(op.y[0] + op.y[1], 1);
      EXPECT_EQ(op.calibrator.GetIndexOffset(), 0);
      EXPECT_NEAR(op.calibrator.IndexToMass(0), op.x[0], 1e-9);
      EXPECT_NEAR(op.calibrator.IndexToMass(op.x.size() - 1), op.x.back(), 1e-9);
    }
    // The loop adds 28 lines of intensity 1, from 500 down to 302.9. The line at the negative mass
    // must count too: 28 + 100 = 128.
    EXPECT_EQ(Total(op.Add({-5}, {100}).Fetch().y), 128);
  }
}

TEST(SpectrumOperator, GrowsDownwardsOnACyclotronAxis) {
  CICRCalibrationConstants constants;
  constants.m_nCalibMode = 4;
  constants.m_dML1 = 1e8;
  constants.m_nTD = 10000;
  constants.m_dFRLow = 1e5;
  constants.m_dSWh = 9e5;
  Op settings;
  settings.Set_Calibrator(CCalibrator(constants));
  Operator op(1, Op::SUM, settings);
  // The second spectrum lies below the first, so points are needed at the low end, and index 0 of
  // the delivered calibrator must move there with them.
  op.Add({500}, {1}).Add({300}, {2}).Fetch();
  EXPECT_NEAR(op.x.front(), 300, 0.1);
  EXPECT_NEAR(op.calibrator.IndexToMass(0), op.x.front(), 1e-9);
  EXPECT_NEAR(op.calibrator.IndexToMass(op.x.size() - 1), op.x.back(), 1e-9);
}

TEST(SpectrumOperator, InterpolatesProfiles) {
  const Op unit = WithWidth(1);
  // The points are 10 to 13. At 11 the line from 10.2 to 12.2 gives 1 + 10 * 0.8 / 2 = 5, and at
  // 12 it gives 10. Point 10 takes the value of the close first point, while 13 is 0.6 beyond the
  // last one and stays 0.
  EXPECT_THAT(Operator(2, Op::SUM, unit).Add({10.2, 12.2, 12.4}, {1, 11, 7}).Fetch().y,
              Near({1, 5, 10, 0}));
  // A lone point has no neighbour to interpolate with and goes to the nearest grid point, 11.
  EXPECT_THAT(Operator(2, Op::SUM, unit).Add({10, 14}, {0, 0}).Add({11.3}, {5}).Fetch().y,
              Near({0, 5, 0, 0, 0}));
  // Steps that alternate between 0.3 and 0.7 must not be taken for gaps with omitted zeros: all
  // 301 points from 10 to 13 have to show the level.
  for (const Values& complete : {Values{10, 11, 12, 13},
                                 {10, 10.3, 11, 11.3, 12, 12.3, 13},
                                 {10, 10.3, 10.7, 11, 11.3, 11.7, 12, 12.3, 12.7, 13}}) {
    const Values level(complete.size(), 7);
    EXPECT_THAT(Operator(2, Op::SUM, WithWidth(0.01)).Add(complete, level).Fetch().y,
                Near(Values(301, 7)));
  }

  const CCalibrator calibrator(CTOFCalibrationConstants(20000, 0.7, 200, 1e6, 0));
  Values x, y = {3, 1, 4, 1, 5};
  calibrator.IndexToMass(0, 4, x);
  Op settings;
  settings.Set_Calibrator(calibrator);
  CSpectrumDataParameter onGrid;
  onGrid.Set_Calibrator(calibrator);
  Operator op(2, Op::SUM, settings);
  // Spectra that bring the calibrator of the grid itself leave the counts at 0. The same points
  // without a calibrator count 1 each, and the intensities end at exactly three times y.
  EXPECT_EQ(op.Add(x, y, onGrid).Add(x, y, onGrid).Fetch().counts, Values(5, 0.0));
  EXPECT_EQ(op.Add(x, y).Fetch().counts, Values(5, 1.0));
  EXPECT_EQ(op.y, (Values{9, 3, 12, 3, 15}));
}

// Exports often leave out points that are zero. The spacing of the axes grows like a power of the
// mass, as it does in ion traps, time-of-flight and cyclotron spectra.
TEST(SpectrumOperator, DoesNotMissTheZerosOfProfiles) {
  for (const double power : {0.0, 0.5, 2.0}) {
    std::mt19937 random;
    Operator complete(2, Op::SUM), exported(2, Op::SUM);
    Values x, y, islands, counts;
    for (double mass = 200; mass < 1500; mass += 0.02 * std::pow(mass / 200, power)) {
      const double width = 0.06 * std::pow(mass / 200, power);
      x.push_back(mass);
      // Rounding down makes the flanks exactly zero, and about one point in 100 gets a stray
      // count, which becomes a lone island once the zeros are left out.
      y.push_back(std::floor(Gaussian{100 * std::round(mass / 100), width, 50}.At(mass)) +
                  (random() % 100 == 0));
      if (y.back() == 0) continue;
      islands.push_back(mass);
      counts.push_back(y.back());
    }
    const double total = Total(complete.Add(x, y).Fetch().y);
    // Interpolating straight across the omitted zeros would fill the gaps between the islands and
    // raise the total far beyond the tenth allowed here.
    EXPECT_NEAR(Total(exported.Add(islands, counts).Fetch().y), total, 0.1 * total) << power;
  }
}

TEST(SpectrumOperator, KeepsScatteredIonsAsNarrowAsTheirCalibratorTells) {
  std::mt19937 random;
  Values ions;
  for (int i = 0; i < 100000; i += 1 + random() % 2000) ions.push_back(400 + 0.01 * i);
  CSpectrumDataParameter calibrated;
  calibrated.Set_Calibrator(Linear(400, 0.01));
  Operator op(2, Op::SUM, WithWidth(0.002));
  const double total = Total(op.Add(ions, Values(ions.size(), 1), calibrated).Fetch().y);
  // An ion should fall to zero within one step of its calibrator, 0.01, which is five grid steps.
  // Its points are then 0.2, 0.4, 0.6, 0.8, 1 and down again, with the sum 5.
  EXPECT_NEAR(total, 5 * ions.size(), 5);
}

TEST(SpectrumOperator, KeepsNominalMassesApartThatTheFirstSpectrumLacks) {
  for (const int mode : {6, 7}) {
    std::mt19937 random;
    Operator op(mode, Op::SUM, WithWidth(0.9));
    op.Add({73, 74}, {1, 1});
    for (int i = 0; i < 10; ++i) {
      Values x;
      // Lines of neighbouring nominal masses come as close as 1 - 0.099 = 0.901, just beyond the
      // width of 0.9, so the 259 masses from 41 to 299 must stay apart.
      for (int mass = 41; mass < 300; ++mass) x.push_back(mass + 1e-3 * (random() % 100));
      op.Add(x, Values(x.size(), 1.0));
    }
    EXPECT_EQ(op.Fetch().x.size(), 259u);
  }
}

TEST(SpectrumOperator, BinsCentroidsAroundTheMeanMassOffset) {
  Operator op(4, Op::SUM, WithWidth(1));
  op.Add({100.4, 101.4}, {1, 1}).Add({100.6}, {3}).Fetch();
  // Although 100.6 is nearer to 101, it shares a bin with 100.4, and the weighted mean is (100.4 +
  // 3 * 100.6) / 4 = 100.55. The last point has no line and shows its own mass.
  EXPECT_THAT(op.x, Near({100.55, 101.4, 102}));
}

TEST(SpectrumOperator, TheOffsetOfTheHostMovesTheBins) {
  // Lines within the width are joined in the end, first those of one bin.
  Op settings = WithWidth(1);
  const auto join = [&] {
    Operator op(6, Op::SUM, settings);
    for (const double mass : {100.0, 100.9, 101.8}) op.Add({mass}, {1});
    return op.Fetch().x;
  };
  // The middle line is 0.9 from both others, so the bins decide which one it joins. The mean of
  // that pair is then 1.35 from the third line, too far for the width of 1.
  EXPECT_THAT(join(), Near({100.45, 101.8}));
  settings.Set_MeanMassOffset(0.35);
  EXPECT_THAT(join(), Near({100, 101.35}));
}

TEST(SpectrumOperator, KeepsAListedLineNearAllItsMembers) {
  const auto walk = [](int mode) {
    Operator op(mode, Op::SUM);
    for (const double mass : {100.0, 100.09, 100.14, 100.175}) op.Add({mass}, {1});
    return op.Fetch().x;
  };
  // The first three lines have the mean 100 + 0.23 / 3. With 100.175 it would be 100.10125, more
  // than 0.1 from the first line, so mode 3 keeps the mass where it is and mode 5 lists the fourth
  // line separately.
  EXPECT_THAT(walk(3), Near({100.0 + 0.23 / 3}));
  EXPECT_THAT(walk(5), Near({100.0 + 0.23 / 3, 100.175}));
}

TEST(SpectrumOperator, RefusesHugeGridsAndForeignClasses) {
  const Op fine = WithWidth(1e-9);
  // The range of 800 would need 8e11 steps of this width. Modes 3 and 9 below keep only lines, so
  // they accept the same masses.
  for (const int mode : {1, 6})
    EXPECT_EQ(Operator(mode, 1, fine).Add({100, 900}, {1, 1}).error, 1900);
  CSpectrumDataParameter calibrated;
  calibrated.Set_Calibrator(Linear(0, 1));
  for (const int mode : {3, 9})
    EXPECT_EQ(Operator(mode, 1, fine).Add({100, 900}, {1, 1}, calibrated).error, 1);
  // These lines are far more than 10 ppm apart, yet they have to end in one line with the sum 1 +
  // 2 = 3.
  EXPECT_EQ(Operator(6, 2, WithWidth(9, 10)).Add({0.2, 0.3}, {1, 2}).Fetch().y, Values{3});

  EXPECT_EQ(Operator(2, Op::SUM).Add({500, 501, 9e6}, {1, 1, 1}).error, 1900);

  Operator op(1, Op::AVERAGE);
  for (const double mass : {1e300, -1e300, 1e12})
    EXPECT_EQ(op.Add({100, mass}, {1, 1}).error, 1900);
  // The refused spectrum also has a good line at 100. Neither its intensity nor its scaling may
  // stay behind, or the average would no longer be 4.
  EXPECT_EQ(op.Add({100}, {4}).Add({100, 1e300}, {1, 1}).error, 1900);
  EXPECT_EQ(op.Fetch().y, (Values{4, 0}));

  CSpectraSeqOpCalibParameter foreign;
  op.filter.SetParameter(foreign, op.error);
  EXPECT_EQ(op.error, 1920);
  op.filter.Filter(&op.x, &op.y, foreign, op.error);
  EXPECT_EQ(op.error, 1920);
}

}  // namespace
}  // namespace ZELM::QTX
