// Follows simulated measurements through several subsystems, to the answer that was put in.

#include <gmock/gmock.h>

#include <numeric>
#include <sstream>

#include "tests/Jobs.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::DoubleNear;

// The start value 0.0 makes the sum a double; an integer 0 would cut off the fraction at each
// addition.
double TotalOf(const std::vector<double>& intensities) {
  return std::accumulate(intensities.begin(), intensities.end(), 0.0);
}

// The times serve only to count the spectra. The result is the reference for the summed profile,
// in the units of the run.
double TotalOfRun(const ISpectraSeqAccess& run) {
  double total = 0.0;
  std::vector<double> times, intensities;
  run.Load_tValues(times);
  for (unsigned int i = 0; i < times.size(); ++i) {
    run.Load_Spectrum(i, intensities);
    total += TotalOf(intensities);
  }
  return total;
}

// The tolerance scales with the mass: 3 ppm of 464.2504 is 0.0014.
auto WithinPPM(double mass, double ppm) { return DoubleNear(mass, 1e-6 * ppm * mass); }

TEST(Roads, AnAcquisitionBecomesARecalibratedPeakList) {
  const ScratchFolder folder;
  const std::string acquisition = WriteDigest(folder);
  for (const auto id : {CFinderBase::KIRN_FINDER, CFinderBase::KIRN2_FINDER}) {
    SCOPED_TRACE(id);
    // Read anew for each finder, because Recalibrate changes the calibrator of the spectrum.
    Profile spectrum = ReadAcquisition(acquisition);
    CKirnResult patterns = FindPatterns(id, spectrum);
    ASSERT_EQ(patterns.Size(), std::size(kDigest)) << AsXML(patterns);
    // The error must still be there: 80 ppm moves 464.2504 to 464.2875, far outside the 3 ppm
    // allowed around either value.
    EXPECT_THAT(patterns.Get_XValue(0), WithinPPM(kDigest[0].mz * (1 + 1e-6 * kDigestErrorPPM), 3));

    Recalibrate(patterns, spectrum.calibrator, kDigestCalibrants);
    // The document is made after the correction, so the masses read back from it must be the
    // corrected ones.
    std::istringstream document(AsXML(patterns));
    CPeakFinderResult stored;
    ASSERT_EQ(stored.GetPeaksFromXML(document), CQTXError::QTX_OK);
    ASSERT_EQ(stored.Size(), std::size(kDigest));
    for (unsigned int i = 0; i < stored.Size(); ++i) {
      // Patterns and kDigest both ascend by mass, so one index pairs them. Only entries 0 and 4
      // were references; the other four show that the correction holds between and beyond them.
      const tagKirnFinderResult& pattern = patterns.GetResultRef()[i];
      const auto isTrueMass = WithinPPM(kDigest[i].mz, 3.0);
      EXPECT_EQ(pattern.Charge, kDigest[i].charge);
      EXPECT_THAT(stored.Get_XValue(i), isTrueMass);
      if (id == CFinderBase::KIRN2_FINDER) continue;  // whose records lack the next two
      EXPECT_THAT(pattern.MassMIso, isTrueMass);
      // Checks the corrected calibrator itself, by converting the fractional index of the peak
      // again.
      EXPECT_THAT(spectrum.calibrator.DIndexToMass(pattern.m_dDoubleIndex), isTrueMass);
    }
  }
}

TEST(Roads, APeakGetsItsSumFormula) {
  // Protonated sulfamethoxazole, diazepam and tamoxifen.
  for (const std::string formula : {"C10 H12 N3 O3 S1", "C16 Cl1 H14 N2 O1", "C26 H30 N1 O1"}) {
    // Formulas are compared as text, so the strings above must match the spelling of RankFormulas,
    // with its order of elements and a count even for one atom.
    const CPeakFinderResult peaks = FindPeaks(CFinderBase::SUM_PEAK_FINDER, ProfileOfIon(formula));
    // Peaks ascend by mass, so the first is the monoisotopic one as long as the noise before the
    // pattern yields no peak.
    const std::vector<std::string> formulas = RankFormulas(peaks, peaks.Get_XValue(0));
    ASSERT_GT(formulas.size(), 1u) << "the mass alone should leave a choice";
    EXPECT_EQ(formulas.front(), formula);
  }
}

TEST(Roads, LockMassesGiveTheCompoundsOfADriftingRunTheirMasses) {
  const ScratchFolder folder;
  const auto run = OpenRun(WriteDriftingRun(folder));
  const CCompoundDetectionResult drifting = FindCompounds(run);
  // The locked view refers to the run, which therefore has to stay alive until the compounds are
  // found.
  const CCompoundDetectionResult locked = FindCompounds(LockToMasses(*run, kLockMasses));

  // Returns 0 if no compound elutes near the expected time, which then fails the comparison of
  // masses. The elutions are more than 20 apart, so a window of 1.0 cannot reach two of them.
  const auto massOf = [](const CCompoundDetectionResult& result, const Elution& elution) {
    double mass = 0.0;
    for (const CCompound& compound : result.Get_Compounds()) {
      if (std::abs(compound.Get_Time() - elution.time) > 1.0) continue;
      std::vector<int> charges;
      for (const auto& state : compound.Get_CompoundChargeStates()) {
        charges.push_back(state.Get_Charge());
      }
      EXPECT_THAT(charges, testing::UnorderedElementsAreArray(elution.charges));
      compound.Get_MassM(mass);
    }
    return mass;
  };
  EXPECT_EQ(locked.Get_Compounds().size(), kElutions.size());
  for (const Elution& elution : kElutions) {
    // The drift depends on the time: 24.5 ppm at 18, 30 at 40 and 35.25 at 61, all within 30 ± 10
    // ppm.
    EXPECT_THAT(massOf(drifting, elution), WithinPPM(elution.mass * (1.0 + 30e-6), 10.0));
    EXPECT_THAT(massOf(locked, elution), WithinPPM(elution.mass, 1.0));
  }
}

TEST(Roads, AnIonTrapRunGivesItsIonsInAnyUnitAndWithoutItsZeros) {
  constexpr unsigned int kCount = std::size(kTrapped);
  // The complete run in single ions is the reference for all four variants below.
  const double stored = TotalInStore(*MeasureInIonTrap(true, 1.0), kTrapStep);
  // The first element has to name its type, as the bare braces after it give nothing to deduce a
  // type from.
  for (const auto& [keepsZeros, unitsPerIon] :
       {std::pair(true, 1.0), {true, 100.0}, {false, 1.0}, {false, 100.0}}) {
    SCOPED_TRACE(testing::Message() << "zeros " << keepsZeros << ", units " << unitsPerIon);
    const auto run = MeasureInIonTrap(keepsZeros, unitsPerIon);
    const Profile sum = SumOfProfiles(*run, kTrapResolution);
    const double total = TotalOfRun(*run);
    EXPECT_THAT(TotalOf(sum.intensities), DoubleNear(total, 0.01 * total));
    // Dividing by the units brings the total back to ions, so that it can be compared with the
    // reference.
    EXPECT_THAT(TotalInStore(*run, kTrapStep) / unitsPerIon, DoubleNear(stored, 0.01 * stored));
    const auto precursors = ChoosePrecursors(FindPeaks(CFinderBase::SUM_PEAK_FINDER, sum), kCount);
    CKirnResult patterns = FindPatterns(CFinderBase::KIRN_FINDER, sum);
    // Noise may add weak patterns, so the strongest are kept first and only then put in the order
    // of kTrapped.
    patterns.PartialSortResize(CPeakOrder::SORT_INTENSITY_DESC, kCount);
    patterns.Sort(CPeakOrder::SORT_MASS_ASC);
    std::list<CCompound> compounds = FindCompoundsOfProfiles(run, kTrapResolution).Get_Compounds();
    // The loop below pairs by index and needs the order of kTrapped, which ascends by m/z and not
    // by neutral mass: 523.7745 with two charges is about 1045.5 neutral, 580.3 with one about
    // 579.3.
    compounds.sort([](const auto& a, const auto& b) { return a.Get_Mass() < b.Get_Mass(); });
    // These three must stop the test, since the loop indexes and pops without checking.
    ASSERT_EQ(precursors.size(), kCount);
    ASSERT_EQ(patterns.Size(), kCount);
    ASSERT_EQ(compounds.size(), kCount);

    const double intensity = kTrappedIons * unitsPerIon;
    // 3 % of 15000 ions is 450, while counting alone scatters by about 122, the square root of
    // 15000.
    const auto isIntensity = DoubleNear(intensity, 0.03 * intensity);
    for (unsigned int i = 0; i < kCount; ++i, compounds.pop_front()) {
      // 50 ppm is about 0.026 at m/z 523.7745, half the distance between two data points.
      const auto isMZ = WithinPPM(kTrapped[i].mz, 50.0);
      EXPECT_THAT(precursors[i].m_tLowestMass, isMZ);
      EXPECT_EQ(precursors[i].m_nCharge, kTrapped[i].charge);
      EXPECT_THAT(patterns.Get_XValue(i), isMZ);
      EXPECT_EQ(patterns.GetResultRef()[i].Charge, kTrapped[i].charge);
      EXPECT_THAT(patterns.Get_Intensity(i), isIntensity);
      // The reference is valid only until pop_front at the end of the step.
      const CCompoundChargeState& ion = compounds.front().Get_CompoundChargeStates().front();
      EXPECT_THAT(ion.Get_MonoIsotopicMass(), isMZ);
      EXPECT_EQ(ion.Get_Charge(), kTrapped[i].charge);
      EXPECT_THAT(ion.Get_Time(), DoubleNear(kTrapped[i].time, 0.5));
      // The area sums the strongest isotope over time, so it is held against the same number as
      // the height in the summed spectrum.
      EXPECT_THAT(ion.Get_MaxCompoundIsotopes().Get_ChromPeakFinderResult().Get_Area(),
                  isIntensity);
    }
  }
}

TEST(Roads, AStoredModelKnowsTheStrainsOfAnotherDay) {
  const ScratchFolder folder;  // for the diagnostic files of the training
  LabelledSpectra spectra = MeasureThreeClasses();
  std::vector<HostRun::Spectrum>& spots = spectra.training[0].spectra;
  // The failed spot becomes the third of seven. It has to be taken out again before the training,
  // which would otherwise count it as a member of the first class.
  spots.insert(spots.begin() + 2, spectra.failed);
  ASSERT_EQ(FindOddSpot(spectra.training[0]), 2u);
  spots.erase(spots.begin() + 2);
  for (const std::string& model : TrainEveryMethod(spectra.training)) {
    for (int c = 0; c < std::ssize(spectra.unknown); ++c) {
      // Classes are numbered by their order in the training, which unknown shares. Each has three
      // spots, and a single kUnclassified fails the match.
      EXPECT_THAT(Decide(model, spectra.unknown[c]), testing::ElementsAre(c, c, c)) << model;
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
