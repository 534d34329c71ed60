/*
 * Checks the values that charge states and compounds derive from their isotopes, and that XML
 * brings them back. Small builders make isotopes with round numbers, so that expected values can
 * be worked out by hand. Write and Read form the round trip, and Answers turns what a compound
 * tells into one string, so two compounds can be compared in a single step. The last test also
 * damages documents at random and asks only that reading and querying them comes to an end.
 */
#include "qtx/compounds/CompoundDetectionResult.h"

#include <gmock/gmock.h>

#include <bit>
#include <random>
#include <sstream>

#include "qtx/chromatography/internal/ChromPeakValues.h"
#include "qtx/compounds/internal/CompoundEditor.h"

namespace ZELM::QTX {

using namespace internal;
using enum CCompoundDetectionParameter::ENUM_CHROMPEAK_MERGE;

namespace {

using Peak = tagChromPeakFinderResult;

CCompoundIsotope Isotope(double mass, double time, double height) {
  Peak peak;
  peak.Set_RetTime(time);
  peak.Set_Intensity(height);
  peak.Set_Area(10.0 * height);
  CCompoundIsotope isotope(mass, 0.001, 1);
  isotope.Set_ChromPeakFinderResult(peak);
  return isotope;
}

// The heavier and stronger isotope goes in first, so neither the order of adding nor the height
// gives away the monoisotopic one: that is 500.0, with height 1, while 500.5 has height 3.
CCompoundChargeState Pair(unsigned int charge, int polarity) {
  CCompoundChargeState state(Isotope(500.5, 12.0, 3.0));
  CompoundEditor::AddIsotope(state, Isotope(500.0, 10.0, 1.0));
  CompoundEditor::SetPattern(state, charge, polarity, 0.5);
  return state;
}

// The editor moves charge states between compounds, so the isotope first gets a compound of its
// own.
void Add(CCompound& compound, const CCompoundIsotope& isotope, unsigned int charge) {
  CCompound single{CCompoundChargeState(isotope)};
  CompoundEditor::MoveChargeState(single, charge, 1, compound);
}

CCompoundDetectionResult Read(const std::string& document) {
  // The constructor reads nothing unless the code is QTX_OK on entry.
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  return {document, error};
}

std::string Write(const CCompound& compound) {
  CCompoundDetectionResult result;
  result.Add_Compound(compound);
  std::string document;
  result.GetAsXML(document);
  return document;
}

std::string Answers(const CCompound& compound) {
  std::ostringstream text;
  // Seventeen significant digits tell two different doubles apart, so equal strings mean equal
  // values.
  text.precision(17);
  double mass = 0.0;
  // Operands of << are evaluated from left to right, so mass is filled before it is printed.
  text << compound.Get_MassM(mass) << mass << compound.Get_Time() << compound.Get_Area()
       << compound.Get_Mass();
  for (const auto mode : {MERGE_MOST_INTENSE, MERGE_AVERAGE, MERGE_WEIGHTED_AVERAGE}) {
    compound.Get_ChromPeakFinderResult(mode).GetAsOstream(text);
  }
  for (const CCompoundChargeState& state : compound.Get_CompoundChargeStates()) {
    text << state.Get_Charge() << state.Get_HighestPeakMass() << state.Get_HighestPeakIntensity()
         << state.Get_MonoIsotopicIntensity() << state.Get_Time();
  }
  return text.str();
}

TEST(CompoundChargeState, DerivesItsValuesFromItsIsotopes) {
  const CCompoundChargeState state = Pair(2, 1);
  double mass = 0.0;
  EXPECT_TRUE(state.Get_MassM(mass));
  // This is 2 * (500.0 - 1.007276), from the lighter isotope; for negative ions the proton is
  // added instead.
  EXPECT_DOUBLE_EQ(mass, 997.985447095622);
  Pair(2, -1).Get_MassM(mass);
  EXPECT_DOUBLE_EQ(mass, 1002.014552904378);
  EXPECT_FALSE(Pair(0, 1).Get_MassM(mass));

  EXPECT_EQ(state.Get_HighestPeakMass(), 500.5);
  // The area is 10 * (3 + 1). The time is weighted by height: (3 * 12 + 1 * 10) / 4 = 11.5.
  EXPECT_EQ(state.Get_Area(), 40.0);
  EXPECT_EQ(state.Get_Time(), 11.5);
  EXPECT_EQ(state.Get_ChromPeakFinderResult(MERGE_MOST_INTENSE).Get_RetTime(), 12.0);
  // The average mode adds the heights up, 3 + 1; the weighted one weights each height by itself,
  // (3 * 3 + 1 * 1) / 4.
  EXPECT_EQ(state.Get_ChromPeakFinderResult(MERGE_AVERAGE).Get_Intensity(), 4.0);
  EXPECT_EQ(state.Get_ChromPeakFinderResult(MERGE_WEIGHTED_AVERAGE).Get_Intensity(), 2.5);

  const CCompoundChargeState empty;
  EXPECT_FALSE(empty.Has_ChromPeakFinderResult());
  EXPECT_EQ(empty.Get_HighestPeakMass() + empty.Get_HighestPeakIntensity() + empty.Get_Time(), 0.0);
}

TEST(Compound, KeepsTheMostIntenseStateOfEachCharge) {
  CCompound compound(Pair(2, 1));
  Add(compound, Isotope(999.0, 20.0, 1.0), 1);
  // The newcomer of charge 2 is 3 high, no more than the highest peak of the pair, so the pair
  // stays and the count is 2 + 1.
  Add(compound, Isotope(500.0, 30.0, 3.0), 2);
  EXPECT_EQ(compound.Get_NumberOfIsotopes(), 3u);
  EXPECT_EQ(compound.Get_Mass(), 999.0);
  EXPECT_EQ(compound.Get_Time(), (20.0 + 3 * 11.5) / 4);
  double mass;
  compound.Get_MassM(mass);
  // Masses are weighted by the height of the monoisotopic peak, here 1 for both states, whereas
  // the time above uses the highest peaks, 1 and 3.
  EXPECT_NEAR(mass, (997.992724 + 997.985447) / 2, 1e-6);

  // A height of 9 beats the pair, which goes with both its isotopes. The weights of the masses are
  // then 1 and 9.
  Add(compound, Isotope(500.0, 30.0, 9.0), 2);
  EXPECT_EQ(compound.Get_NumberOfIsotopes(), 2u);
  compound.Get_MassM(mass);
  EXPECT_NEAR(mass, 0.1 * 997.992724 + 0.9 * 997.985447, 1e-6);
}

TEST(CompoundXML, RecordsComeBackBitForBit) {
  std::mt19937_64 random;
  Peak peak;
  ForEachField(chrom_peak::kValues, [&](const auto& value) { value.Set(peak, 1); });
  // These are values that text easily spoils: an index above the signed range, the smallest
  // double, an infinity and a character that XML must escape.
  peak.Set_Index(0xF0000000);
  peak.Set_Area(std::numeric_limits<double>::denorm_min());
  peak.Set_Width(-INFINITY);
  peak.Set_BaselineType('<', 1);
  for (int trial = 0; trial < 50; ++trial) {
    // The shift clears the sign and the highest exponent bit, so each pattern is a finite number
    // below 2 and never a NaN, which would not equal itself.
    peak.Set_RetTime(std::bit_cast<double>(random() >> 2));
    CCompoundIsotope isotope;
    isotope.Set_ChromPeakFinderResult(peak);
    const auto result = Read(Write(CCompound(CCompoundChargeState(isotope))));
    const Peak& read = result.Get_Compounds().front().Get_ChromPeakFinderResult(MERGE_MOST_INTENSE);
    ForEachField(chrom_peak::kValues, [&](const auto& value) {
      EXPECT_TRUE(value.IsSet(read) && value.Get(read) == value.Get(peak)) << value.name;
    });
    EXPECT_EQ(read.Get_BaselineTypeRight(), '<');
  }
}

TEST(CompoundXML, ReadsChildrenInTheOrderOfTheWriterOnly) {
  const std::string document =
      "<COMPOUND_DETECTION_RESULT><COMPOUND><CHARGESTATE><ISOTOPES><ISOTOPE><AVE_MASS>7</AVE_MASS>"
      "<CPFResult><RET_TIME>1</RET_TIME><INDEX> "
      "-2</INDEX><INTENSITY>1.#INF</INTENSITY><AREA>abc</AREA>"
      "<BASELINE_TYPE>B</BASELINE_TYPE></CPFResult></ISOTOPE><ISOTOPE/></ISOTOPES><CHARGE>2</"
      "CHARGE>"
      "<IDX_MONOISOTOPIC_PEAK>5</IDX_MONOISOTOPIC_PEAK><HIGHEST_PEAK>99999</HIGHEST_PEAK>"
      "</CHARGESTATE></COMPOUND></COMPOUND_DETECTION_RESULT>";
  // The compound is copied, because the result it belongs to ends with this statement.
  const CCompound compound = Read(document).Get_Compounds().front();
  const CCompoundChargeState& state = compound.Get_CompoundChargeStates().at(0);
  // CHARGE stands before the index in this document, so the cursor has passed it by the time it is
  // asked for. The index 5 lies beyond the two isotopes and gives a mass of 0.
  EXPECT_EQ(state.Get_Charge(), 0u);
  EXPECT_EQ(state.Get_MonoIsotopicMass(), 0.0);
  EXPECT_EQ(state.Get_HighestPeakMass(), 7.0);
  EXPECT_FALSE(state.Get_CompoundIsotopes().at(1).Has_ChromPeakFinderResult());
  EXPECT_THAT(Write(compound), testing::HasSubstr("<HIGHEST_PEAK>99999<"));

  const Peak& peak = state.Get_CompoundIsotopes()[0].Get_ChromPeakFinderResult();
  EXPECT_EQ(peak.Get_Index(), 0xFFFFFFFE);
  // RET_TIME comes before INDEX here and is passed over in the same way.
  EXPECT_FALSE(peak.Has_RetTime());
  EXPECT_EQ(peak.Get_Intensity(), INFINITY);
  // Text that is no number still marks the value as set.
  EXPECT_TRUE(peak.Has_Area());
  EXPECT_EQ(peak.Get_BaselineTypeRight(), 0);

  CQTXError::ERRORCODES error = CQTXError::QTX_ALLOC;
  EXPECT_TRUE(CCompoundDetectionResult(document, error).Get_Compounds().empty());
  EXPECT_EQ(error, CQTXError::QTX_ALLOC);
}

TEST(CompoundXML, NegativeIonsKeepTheirNeutralMass) {
  double mass = 0.0;
  Read(Write(CCompound(Pair(2, -1)))).Get_Compounds().front().Get_MassM(mass);
  EXPECT_NEAR(mass, 1002.01455, 1e-5);
  EXPECT_THAT(Write(CCompound(Pair(2, 1))), testing::Not(testing::HasSubstr("POLARITY")));
}

TEST(CompoundXML, AnswersAsBeforeAndSurvivesAnyDamage) {
  CCompound compound(Pair(2, 1));
  Add(compound, Isotope(999.0, 20.0, 1.0), 1);
  const std::string document = Write(compound);
  const CCompound read = Read(document).Get_Compounds().front();
  EXPECT_EQ(Write(read), document);
  EXPECT_EQ(Answers(read), Answers(compound));

  std::mt19937 random;
  for (int trial = 0; trial < 1000; ++trial) {
    std::string damaged = document;
    // Even trials hit any character, odd ones the place just after a '>'. The search never starts
    // in the last nine characters, so it finds the end of the closing root tag at the latest.
    const std::size_t place = trial % 2 == 0
                                  ? random() % document.size()
                                  : document.find('>', random() % (document.size() - 9)) + 1;
    damaged.replace(place, random() % 3,
                    std::array{"", "-", "9999999999", "nan", "<", "<ISOTOPE/>"}[random() % 6]);
    const CCompoundDetectionResult result = Read(damaged);
    for (const CCompound& other : result.Get_Compounds()) Answers(other);
  }
}

}  // namespace
}  // namespace ZELM::QTX
