/*
 * Runs the selection on small made-up spectra, in float and in double, and compares the whole
 * parts of the chosen masses with expected lists. A test fills the shared ions and settings, and
 * Select builds the spectrum, makes the call and leaves the results in the fixture. The selection
 * keeps its exclusions from call to call, so the times and the order of calls matter within a
 * test. The settings point to the rule parameters, so a change to such a local object acts on the
 * next call.
 */
#include "qtx/precursorselection/PrecursorSelection.h"

#include <gmock/gmock.h>

#include <map>

#include "qtx/testing/IonLines.h"

namespace ZELM::QTX {
namespace {

using internal::IonLines;
using testing::ElementsAre;
using testing::IsEmpty;
constexpr double kProton = 1.007276;

template <class T>
class PrecursorSelection : public testing::Test {
 protected:
  using Selection = CPrecursorSelection<T>;

  PrecursorSelection() {
    settings.SetPrecursorIonCount(10);
    // The length has two meanings: for strict groups it is a width in mass, here 5 to either side,
    // and otherwise the most peaks used up along each isotope chain.
    settings.SetGroupLength(10);
  }

  // The fraction is cut off, not rounded: 1219.99 is expected as 1219.
  static std::vector<int> WholeMasses(const typename Selection::Precursors& list) {
    std::vector<int> masses;
    for (const auto& precursor : list) masses.push_back(static_cast<int>(precursor.m_tMass));
    return masses;
  }

  std::vector<int> Select(unsigned int time = 0) {
    EXPECT_EQ(Call(ions.Spectrum<T>(), time), CQTXError::QTX_OK);
    return WholeMasses(precursors);
  }
  CQTXError::ERRORCODES Call(const CPrecSelLineSpectrum<T>& spectrum, unsigned int time = 0) {
    return selection.GetPrecursors(spectrum, settings, time, heldBack, precursors, additional);
  }
  // An ion chosen in that many calls in a row is barred for the duration: with 2 and 30, choices
  // at 100 and 101 bar it until 131. Exclusions from earlier calls stay in force.
  void Exclude(unsigned int calls, unsigned int duration) {
    settings.SetUseDynamicExclusion(true);
    settings.SetStrictActExclTime(true);
    settings.SetActExclSpectraCount(calls);
    settings.SetActExclTime(duration);
  }

  Selection selection{2, 2000, 1, 20, 1000, Selection::OSTREL_V1, 20};
  CPrecSelConfigParam<T> settings;
  IonLines ions;
  typename Selection::Precursors heldBack, precursors;
  CPrecSelAdditionalResults<T> additional;
};

using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(PrecursorSelection, Precisions);

TYPED_TEST(PrecursorSelection, TakesPreferredThenStrongLinesWithinThresholdsAndRanges) {
  this->ions = {{{100, 50}, {200, 800}, {300, 1000}, {400, 500}, {500, 600}, {600, 499}}};
  this->settings.SetAbsThreshold(50);
  EXPECT_THAT(this->Select(), ElementsAre(300, 200, 500, 400, 600));
  // Half of the largest intensity is 500. This limit may be met exactly, so 400 stays and 600 goes
  // with 499, whereas the absolute threshold has to be exceeded and drops the line at 100.
  this->settings.SetRelThreshold(50);
  EXPECT_THAT(this->Select(), ElementsAre(300, 200, 500, 400));
  EXPECT_FLOAT_EQ(this->additional.m_tIntensityThreshold, 500);
  this->settings.SetRelThreshold(0);

  // 600 lies in both ranges and counts for the first, so it leads although it is the weakest.
  // Lines of no range come last.
  this->selection.SetPreferredMassList({{600, 700}, {400, 650}});
  EXPECT_THAT(this->Select(), ElementsAre(600, 500, 400, 300, 200));
  // The reversed range is dropped, and 250 to 260 merges into 200 to 400. The limits themselves
  // are not excluded, so 200 and 400 stay and 300 goes.
  this->selection.SetExclusionMassList({{400, 450}, {200, 400}, {250, 260}, {900, 0}});
  this->settings.SetMZLimitFromPrecursor({300, 300, 0, 0, 2}, false);
  this->settings.SetMassSorting(true);
  EXPECT_THAT(this->Select(), ElementsAre(200, 400, 500));
}

TYPED_TEST(PrecursorSelection, AGroupGivesOnePrecursor) {
  this->ions.AddPeptide(500.25, 2, 1000);
  EXPECT_THAT(this->Select(), ElementsAre(500));
  EXPECT_EQ(this->precursors[0].m_nCharge, 2u);

  // The window reaches 1.5 to either side of 500, edge included. Its centre is (499 x 100 + 500 x
  // 300 + 501.5 x 200) / 600 = 500.333.
  this->ions = {{{499, 100}, {500, 300}, {501.5, 200}, {503, 50}}};
  this->settings.SetUseStrictGroupLength(true);
  this->settings.SetGroupLength(3);
  EXPECT_THAT(this->Select(), ElementsAre(500, 503));
  EXPECT_FLOAT_EQ(this->precursors[0].m_tMass, 500 + 1.0 / 3.0);
  EXPECT_EQ(this->precursors[0].m_tLowestMass, 499);
  EXPECT_EQ(this->precursors[1].m_tMass, 503);  // the stronger line does not join its group
  for (auto& [mass, intensity] : this->ions.lines) intensity *= 1e-9;
  EXPECT_THAT(this->Select(), ElementsAre(500, 503));
  EXPECT_FLOAT_EQ(this->precursors[0].m_tMass, 500 + 1.0 / 3.0);
}

TYPED_TEST(PrecursorSelection, PreferredChargesComeFirstAndTheOthersInTheirOrder) {
  std::mt19937 random;
  CPreferredChargeRangeConfigParam<TypeParam> range;
  range.SetLowestPreferredCharge(3);
  range.SetHighestPreferredCharge(3);
  this->settings.SetInstrument(this->settings.HIGH_RESOLUTION);
  // Four switches give 16 combinations, so 64 rounds meet each of them four times with other
  // random charges.
  for (int mode = 0; mode < 64; ++mode) {
    const bool preferDouble = mode & 1, useRange = mode & 2, noSingle = mode & 4, known = mode & 8;
    this->settings.SetPreferDoubleChargedIons(preferDouble);
    this->settings.SetPreferredChargeRangeConfigParam(useRange ? &range : nullptr);
    this->settings.SetExclSingleChargedIons(noSingle);
    this->settings.SetExclUnknownAndSingleChargedIons(known);
    this->ions = {};
    std::vector<int> first, later;
    // Intensities fall with the mass, so the expected order is that of the masses. The second peak
    // shows the charge; with 700 against at least 1530 it ranks behind the main lines and is used
    // up before its turn.
    for (int mass = 400; mass < 480; mass += 10) {
      const unsigned int charge = random() % 5;
      this->ions.Add(mass, 2000 - mass);
      if (charge > 0) this->ions.Add(mass + 1.0 / charge, 700);
      if ((noSingle && charge == 1) || (known && charge < 2)) continue;
      const bool isPreferred =
          (preferDouble && charge == 2) || (useRange ? charge == 3 : !preferDouble);
      (isPreferred ? first : later).push_back(mass);
    }
    first.insert(first.end(), later.begin(), later.end());
    EXPECT_EQ(this->Select(), first) << mode;
  }
}

TYPED_TEST(PrecursorSelection, FindsTheLossOfWater) {
  this->ions.AddPeptide(700.0, 2, 3000);
  this->ions.AddPeptide(791.0, 2, 1000);
  CPrecSelNeutralLossConfigParam<TypeParam> loss;
  loss.SetPrecursor({800, 800, 0, 0, 2});
  // From 800 down to 791 it is 9, within the first entry, whose larger limit stands first. 700 is
  // 100 away as the second entry asks, but that is for charge 1 and the ion has 2.
  loss.SetNeutralLossMassDistancesForCharge({{9.125, 8.875, 2}, {99, 101, 1}});
  loss.SetChargeConsideration(loss.CONSIDER_CHARGE);
  this->settings.SetNeutralLossConfigParam(&loss);
  EXPECT_THAT(this->Select(), ElementsAre(791));
  // Only the strongest ion counts now. That is 700, so 791 is found again only when the range
  // around 700 is left out of the count.
  loss.SetTopN(1);
  EXPECT_THAT(this->Select(), IsEmpty());
  loss.SetTopNExcludeRange({699, 701});
  EXPECT_THAT(this->Select(), ElementsAre(791));

  // Beside a labelled pair, it takes no partner along.
  this->ions.AddPeptide(704.0, 2, 2000);
  CPrecSelPeakRatioConfigParam<TypeParam> pairs;
  pairs.SetPeakRatioDefinition({{3.875, 4.125, 2, -1, -1, -1, -1}});
  pairs.SetPairSelection(pairs.HIGHER_MASS);
  loss.SetTopN(0);
  this->settings.SetPeakRatioConfigParam(&pairs);
  EXPECT_THAT(this->Select(), ElementsAre(704, 791));
  EXPECT_EQ(this->precursors[1].m_tRuleDistance, 0);
}

TYPED_TEST(PrecursorSelection, FindsLabelledPairsAlsoOfHugeIntensities) {
  this->ions.AddPeptide(500.0, 2, 9e10);
  this->ions.AddPeptide(600.0, 2, 2e10);
  this->ions.AddPeptide(604.0, 2, 5e10);
  this->ions.AddPeptide(700.0, 2, 3e10);  // not regulated
  this->ions.AddPeptide(704.0, 2, 3e10);
  CPrecSelPeakRatioConfigParam<TypeParam> pairs;
  // The pair 600 and 604 has a ratio of 2.5 and passes the limits of 2; 700 and 704 are equal and
  // fail.
  pairs.SetPeakRatioDefinition({{3.875, 4.125, 2, 2, -1, 2, -1}});
  // The correlation multiplies sums of squares. 5e10 to the fourth power is 6.25e42, beyond the
  // 3.4e38 of a float, so that product needs a double.
  pairs.SetCrossCorrelationLimit(0.9);
  pairs.SetInsistOnLargestPeak(true);
  this->settings.SetPeakRatioConfigParam(&pairs);
  EXPECT_THAT(this->Select(), ElementsAre(604, 600));
  EXPECT_EQ(this->precursors[1].m_tRuleDistance, 4);
  this->settings.SetPrecursorIonCount(1);
  EXPECT_THAT(this->Select(), ElementsAre(604));
  pairs.SetPairSelection(pairs.MORE_INTENSE);
  EXPECT_THAT(this->Select(), ElementsAre(604));
  pairs.SetPairSelection(pairs.LOWER_MASS);
  EXPECT_THAT(this->Select(), ElementsAre(600));
  pairs.SetPeakRatioDefinition({{3.875, 4.125, 0, 2, -1, 2, -1}});  // for all charges
  EXPECT_THAT(this->Select(), ElementsAre(600));
  pairs.SetCrossCorrelationLimit(0);
  this->ions.AddPeptide(800.0, 2, 1e10);
  this->ions.Add(804, 4e10);  // of unknown charge
  this->settings.SetPrecursorIonCount(2);
  EXPECT_THAT(this->Select(), ElementsAre(600, 800));
  // The new line is twice as strong as its neighbour 600, and 800 and 804 rank behind the two
  // strongest ions, 500 and 604. No pair is left.
  this->ions.Add(599.25, 4e10);
  pairs.SetTopN(2);
  EXPECT_THAT(this->Select(), IsEmpty());
}

TYPED_TEST(PrecursorSelection, LeavesAdductsAside) {
  constexpr double kSodium = 22.98977, kMolecule = 598.5;
  this->ions.AddPeptide(kMolecule + kProton, 1, 5e10);
  this->ions.AddPeptide(kMolecule + kSodium, 1, 1e10);
  this->ions.AddPeptide(2 * kMolecule + kSodium, 1, 8e10);
  CPrecSelAdductConfigParam<TypeParam> adducts;
  adducts.SetLigands({{38.96371, 1}, {kSodium, 1}});
  adducts.SetLigandsForDimeres({{kSodium, 1}});
  this->settings.SetAdductConfigParam(&adducts);
  this->settings.SetAbsThreshold(3e9);
  // 621 gives way to the stronger 599. The dimer at 1219 is stronger than 599 and stays, until
  // dominant adducts are considered too.
  EXPECT_THAT(this->Select(), ElementsAre(1219, 599));
  adducts.SetConsiderDominantAdducts(true);
  EXPECT_THAT(this->Select(), ElementsAre(599));
  // With 599 no longer a candidate, nothing marks the other two as adducts, and both come back.
  this->selection.SetExclusionMassList({{598, 603}});
  EXPECT_THAT(this->Select(), ElementsAre(1219, 621));
}

TYPED_TEST(PrecursorSelection, HoldsBackWhatItHasChosenTwice) {
  this->ions = {{{500.5, 100}}};
  this->Exclude(2, 30);
  EXPECT_EQ(this->selection.GetDynamicMassList(), nullptr);
  for (const unsigned int start : {100u, 3'000'000'000u}) {
    this->Select(start);
    // The second choice in a row starts the exclusion at start + 1, so it ends at start + 31. The
    // neighbouring bin 501 is barred with bin 500. For the later start the end exceeds the largest
    // int and is negative in the list.
    EXPECT_THAT(this->Select(start + 1), ElementsAre(500));
    EXPECT_EQ((*this->selection.GetDynamicMassList())[501], static_cast<int>(start + 31));
    EXPECT_EQ(this->selection.GetExclusionListElements()->at(0).m_nBin, 500u);
    EXPECT_THAT(this->Select(start + 30), IsEmpty());
    EXPECT_THAT(this->WholeMasses(this->heldBack), ElementsAre(500));
    EXPECT_THAT(this->Select(start + 31), ElementsAre(500));
    this->selection.ClearActiveExclusionMassList(0);
  }

  // In 32 bits 5 + 4294967295 would wrap around to 4, yet the ion must still be held at
  // 2000000000. Clearing list 1 leaves list 0 alone, and each list has its own exclusions.
  this->Exclude(1, 4294967295u);
  this->Select(5);
  this->selection.ClearActiveExclusionMassList(1);
  EXPECT_THAT(this->Select(2'000'000'000), IsEmpty());
  this->selection.SetActualActiveExclusionMassList(1);
  EXPECT_THAT(this->Select(2'000'000'000), ElementsAre(500));
}

TYPED_TEST(PrecursorSelection, ABlankScanLeavesTheExclusionAlone) {
  this->settings.SetAbsThreshold(10);
  this->Exclude(2, 30);
  for (const double blank : {0.0, 5.0}) {  // no line at all, or a weak one
    this->ions = {{{500.5, 100}}};
    this->Select(1);
    // A call without candidates does not break the row: the choices at 1 and 3 count as two in
    // succession and bar the ion at 4.
    this->ions = {{{300, blank}}};
    this->Select(2);
    this->ions = {{{500.5, 100}}};
    EXPECT_THAT(this->Select(3), ElementsAre(500));
    EXPECT_THAT(this->Select(4), IsEmpty());
    this->selection.ClearActiveExclusionMassList(0);
  }
}

TYPED_TEST(PrecursorSelection, ALabelledPairIsHeldBackLikeAnyIon) {
  this->ions.AddPeptide(601.0, 2, 2000);
  this->ions.AddPeptide(605.0, 2, 1000);
  CPrecSelPeakRatioConfigParam<TypeParam> pairs;
  pairs.SetPeakRatioDefinition({{3.875, 4.125, 2, -1, -1, -1, -1}});
  this->settings.SetPeakRatioConfigParam(&pairs);
  this->settings.SetAbsThreshold(900);
  this->Exclude(1, 100);
  EXPECT_THAT(this->Select(1), ElementsAre(601, 605));
  // The choice at 1 bars both until 101. Being held back in between must not lengthen that time.
  for (const unsigned int time : {2u, 3u, 100u}) {
    EXPECT_THAT(this->Select(time), IsEmpty());
    EXPECT_THAT(this->WholeMasses(this->heldBack), ElementsAre(601, 605));
  }
  EXPECT_THAT(this->Select(101), ElementsAre(601, 605));

  // One ion stands for both, also when the other has become the stronger one.
  pairs.SetPairSelection(pairs.MORE_INTENSE);
  // 601 is chosen for the pair at 201. At 202 the stronger one is 605, which was not chosen itself
  // but must not slip through.
  EXPECT_THAT(this->Select(201), ElementsAre(601));
  this->ions = {};
  this->ions.AddPeptide(601.0, 2, 1000);
  this->ions.AddPeptide(605.0, 2, 2000);
  EXPECT_THAT(this->Select(202), IsEmpty());
}

TYPED_TEST(PrecursorSelection, AFullListOfHeldBackIonsEndsTheCall) {
  // Two calls take and bar the twenty strongest ions, 400 to 495. In the third these use up the
  // worklist before the free ions from 500 on are reached.
  for (int mass = 400; mass < 600; mass += 5) this->ions.Add(mass, 2000 - mass);
  this->Exclude(1, 1000);
  EXPECT_EQ(this->Select(1).size(), 10u);
  EXPECT_EQ(this->Select(2).size(), 10u);
  EXPECT_THAT(this->Select(3), IsEmpty());
  EXPECT_EQ(this->heldBack.size(), 19u);  // one less than the worklist
}

TYPED_TEST(PrecursorSelection, AChargeChainExcludesAllChargesOfAMolecule) {
  CPrecSelChargeChainConfigParam<TypeParam> chain;
  chain.AllocateWorkingArrays(0.25, 4000);
  this->settings.SetChargeChainConfigParam(&chain);
  this->settings.SetInstrument(this->settings.HIGH_RESOLUTION);
  this->Exclude(1, 30);
  // Charge 2 at 751.007 and charge 3 at 501.007 both give MH 1501.007. With a count of 1 a
  // molecule gets one charge, so 501 is passed over within the same call, though stronger than
  // 851.
  this->ions.AddPeptide(1500.0 / 2 + kProton, 2, 3000);
  this->ions.AddPeptide(1500.0 / 3 + kProton, 3, 2000);
  this->ions.AddPeptide(1700.0 / 2 + kProton, 2, 1500);
  this->settings.SetAbsThreshold(1100);
  EXPECT_THAT(this->Select(1), ElementsAre(751, 851));
  EXPECT_THAT(this->Select(30), IsEmpty());
  EXPECT_THAT(this->Select(31), ElementsAre(751, 851));

  // A molecule with one charge does not come twice in a row, but again after the time.
  this->Exclude(2, 30);
  chain.ClearWorkingArrays();
  this->selection.ClearActiveExclusionMassList(0);
  this->ions = {};
  this->ions.AddPeptide(1700.0 / 2 + kProton, 2, 1500);
  // Each choice bars its charge for 30, so the ion is held at start + 29 and free at the next
  // start.
  for (const unsigned int start : {100u, 130u, 160u}) {
    EXPECT_THAT(this->Select(start), ElementsAre(851));
    EXPECT_THAT(this->Select(start + 1), IsEmpty());
    EXPECT_THAT(this->Select(start + 29), IsEmpty());
  }
  EXPECT_EQ(chain.GetUsedChargesMH()[6804].count(), 1u);  // MH 1701, four bins to the unit
  this->Exclude(2, 0);  // without a time it stays barred until the molecule has been excluded
  EXPECT_THAT(this->Select(190), ElementsAre(851));
  EXPECT_THAT(this->Select(500), IsEmpty());
}

TYPED_TEST(PrecursorSelection, ExcludesLikeAMapFromBinsToTimes) {
  std::mt19937 random;
  // The model: until tells when a bin is free again, and inARow how many successive calls have
  // touched it.
  std::map<int, unsigned int> until, inARow;
  for (unsigned int time = 1; time < 1500; ++time) {
    const unsigned int calls = 1 + random() % 3, duration = random() % 12,
                       wanted = 1 + random() % 4;
    const bool isStrict = random() % 2, fillsUp = random() % 4 == 0;
    this->Exclude(calls, duration);
    this->settings.SetPrecursorIonCount(wanted);
    this->settings.SetStrictActExclTime(isStrict);
    this->settings.SetFillUpPrecursorsFromDynExclusion(fillsUp);

    std::vector<int> taken, held;
    this->ions = {};
    for (int mass = 100; mass < 120; mass += 2) {
      // The ion at 100 is in every spectrum, so no scan is blank. A blank one would leave the
      // counters alone, which the model does not imitate.
      if (mass > 100 && random() % 3 == 0) continue;
      this->ions.Add(mass + 0.5, 1000 - mass);
      // The search ends when enough are taken, so barred ions further down are not reported as
      // held back.
      if (taken.size() == wanted) continue;
      const bool isFree = std::max({until[mass - 1], until[mass], until[mass + 1]}) <= time;
      (isFree ? taken : held).push_back(mass);
    }
    // Barred ions fill the free places, strongest first, either on request or when nothing else
    // was found and the time is not strict.
    if (fillsUp || (taken.empty() && !isStrict)) {
      std::copy_n(held.begin(), std::min(held.size(), wanted - taken.size()),
                  std::back_inserter(taken));
    }
    ASSERT_EQ(this->Select(time), taken) << time;
    ASSERT_EQ(this->WholeMasses(this->heldBack), held) << time;

    for (int bin = 99; bin < 121; ++bin) {
      // An ion touches its own bin and both neighbours. Bin 103 between the chosen 102 and 104
      // still counts once for the call.
      const bool isTouched =
          std::ranges::any_of(taken, [&](int m) { return std::abs(m - bin) < 2; });
      inARow[bin] = isTouched ? inARow[bin] + 1 : 0;
      if (inARow[bin] < calls) continue;
      until[bin] = time + duration;
      inARow[bin] = 0;
    }
  }
}

TYPED_TEST(PrecursorSelection, SurvivesTinySizesAndSenselessSpectra) {
  using Selection = CPrecursorSelection<TypeParam>;
  constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
  constexpr double kInfinity = std::numeric_limits<double>::infinity();
  const double kValues[] = {kNaN, kInfinity, -kInfinity, 0, -5, 500, 500.5, 501, 504, 1e30};
  CPrecSelChargeChainConfigParam<TypeParam> chain(1, 0.25);
  CPrecSelPeakRatioConfigParam<TypeParam> pairs;
  pairs.SetPeakRatioDefinition({{0, 5, 0, -1, -1, -1, -1}});
  pairs.SetChargeConsideration(pairs.IGNORE_CHARGE);
  this->settings.SetChargeChainConfigParam(&chain);
  this->settings.SetMassSorting(true);
  this->Exclude(1, 5);
  std::mt19937 random;
  // 729 is 3 to the sixth, so the base 3 digits of n run through all combinations of six sizes,
  // zeros included.
  for (unsigned int n = 0; n < 729; ++n) {
    const unsigned int lists = n % 3, worklist = n / 27 % 3, lines = n / 81 % 3 * 4;
    this->selection =
        Selection(lists, n / 3 % 3, n / 9 % 3, worklist, lines, Selection::OSTREL_V1, n / 243);
    this->selection.SetExclusionMassList({{TypeParam(kNaN), 3}, {1, 2}});
    this->settings.SetPeakRatioConfigParam(n % 2 ? &pairs : nullptr);
    this->settings.SetUseStrictGroupLength(n % 5 == 0);
    for (unsigned int time = 0; time < 3; ++time) {
      this->ions.lines.resize(1 + random() % 8);
      for (auto& line : this->ions.lines) line = {kValues[random() % 10], kValues[random() % 10]};
      // A selection without lists reports the failed allocation, even if the spectrum is too large
      // as well.
      const auto expected = lists == 0 ? CQTXError::QTX_ALLOC
                            : this->ions.lines.size() > lines
                                ? CQTXError::PRECURSORSELECTION_LINESPECTRUM_SIZE
                                : CQTXError::QTX_OK;
      ASSERT_EQ(this->Call(this->ions.template Spectrum<TypeParam>(), time), expected);
      ASSERT_EQ(this->selection.GetErrorCode(), expected);
      ASSERT_LE(std::max(this->precursors.size(), this->heldBack.size()), worklist);
    }
  }
  // Two used lines in room for one are refused, although the selection could take eight.
  CPrecSelLineSpectrum<TypeParam> overfull(1);
  overfull.SetUsedSize(2);
  EXPECT_EQ(this->Call(overfull), CQTXError::PRECURSORSELECTION_LINESPECTRUM_SIZE);
}

}  // namespace
}  // namespace ZELM::QTX
