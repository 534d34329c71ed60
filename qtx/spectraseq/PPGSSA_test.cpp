/*
 * Writes small acquisition folders to a scratch place and checks them at two levels: as a sequence
 * of spectra, and as the input from which a polynomial is generated. The fixture holds the folder
 * and the generator, and its two writers produce raw data and peak files from the same constants.
 * The last test needs no files: it builds one synthetic profile in memory and hands it to the
 * generator as a sequence.
 */
#include "qtx/spectraseq/PPGSSA.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "qtx/calibration/TOF2CalibrationConstants.h"
#include "qtx/recalibration/KWBPolynomial.h"
#include "qtx/spectraseq/SpectraSeqAccess.h"
#include "qtx/spectraseq/VectorSSA.h"
#include "qtx/testing/CalibrantSpots.h"
#include "qtx/testing/IsotopePatterns.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

class PPGSpots : public testing::Test {
 protected:
  PPGSpots() { generator.Set_WriteFiles(false); }

  void WriteSpot(const std::string& name, const std::vector<int>& points) {
    const std::string bytes(reinterpret_cast<const char*>(points.data()),
                            points.size() * sizeof(int));
    // TD has to agree with the length of fid: three points give TD 3 and 3 * sizeof(int) bytes.
    // The other values have to describe kSpotConstants, against which the masses are checked.
    folder.Write(name + "/acqus",
                 "##$TD= " + std::to_string(points.size()) +
                     "\n##$DW= 0.5\n##$DELAY= 38000\n##$ML1= 402400\n##$ML2= 150\n##$ML3= 0.003\n");
    folder.Write(name + "/fid", bytes);
    folder.Write(name + "/pdata/1/procs", "##$NC_proc= 0\n");
  }
  // With a last record that is not complete.
  void WritePeaks(const std::string& name, int spot) {
    std::ostringstream text;
    // 17 digits bring a double back unchanged from text, so rounding adds nothing to the error of
    // the polynomial.
    text.precision(17);
    for (const double mass : SpotMasses()) {
      // The flight time carries the deviation of the spot, but the shared constants turn it into a
      // mass, so the file holds masses that are wrong by that deviation.
      text << CCalibrator(kSpotConstants).RawToMass(SpotFlightTime(mass, spot)) << " 100 200 0.2\n";
    }
    folder.Write(name + "/peak.dat", text.str() + "1143.3 1e6");
  }

  ScratchFolder folder;
  CKWBPolynomial generator;
  std::string message;
};

TEST_F(PPGSpots, AreASequenceOfTheirFolders) {
  WriteSpot("target/1_B3/1SRef", {7, 8, 9});
  CPPGSSA spots("target", "/1SRef", "1_", "1");
  Vector x, y;
  spots.Load_tValues(x);
  EXPECT_EQ(x.size(), 384u);

  // Z is no row, so A1 and B3 remain as indices 0 and 1. Index 0 fails for want of a folder, index
  // 2 because it is past the end.
  spots.Set_SpotData({'A', 'Z', 'B'}, {1, 2, 3});
  CCalibrator calibrator;
  ISpectraSeqAccess::E_TypeOfSpectrum type;
  EXPECT_EQ(spots.Load_Spectrum(0, x, y, calibrator, type), 3011);
  EXPECT_EQ(spots.Load_Spectrum(2, x, y, calibrator, type), 3011);
  ASSERT_EQ(spots.Load_Spectrum(1, x, y, calibrator, type), CQTXError::QTX_OK);
  EXPECT_EQ(y, (Vector{7, 8, 9}));
  EXPECT_NEAR(x[2], CCalibrator(kSpotConstants).IndexToMass(2), 1e-9);
  EXPECT_NEAR(x[2], calibrator.IndexToMass(2), 1e-9);
}

// A spot that is missing, or has no PPG, would end the generation for this device if it were kept.
TEST_F(PPGSpots, GiveThePolynomialByTheirPeakFiles) {
  for (const int column : {1, 2, 4}) {
    WriteSpot("0_A" + std::to_string(column), {1, 2, 3});
    WritePeaks("0_A" + std::to_string(column), column);
  }
  // Replaces the peak file of A2 by a single peak. With A3 missing as well, A1 and A4 are left to
  // carry the polynomial.
  folder.Write("0_A2/peak.dat", "1000.0 100 200 0.2\n");
  generator.Set_SpotData({'A', 'A', 'A', 'A'}, {1, 2, 3, 4});
  generator.Set_UsePeakFile(true);
  generator.Set_Order(10);
  ASSERT_EQ(
      generator.Generate(CKWBPolynomial::BRIMMEL_FEW_SIGNALS, "", "", "0_", "1", 400.0, message),
      CQTXError::QTX_OK);
  EXPECT_LT(LargestErrorUnder(generator.Get_KWBData()), 1.0);
}

TEST_F(PPGSpots, GiveThePolynomialByTheirProfiles) {
  const CCalibrator calibrator(CTOF2CalibrationConstants(kSpotConstants, 0.0, 0.0));
  Vector x, y;
  calibrator.IndexToMass(0, calibrator.MassToIndex(1350.0), x);
  std::mt19937 random;
  std::normal_distribution<double> noise(100.0, 2.0);
  for (std::size_t i = 0; i < x.size(); ++i) y.push_back(noise(random));
  // 12 units give C36H74O13Na, near 737.5, and 22 give C66H134O23Na, near 1318, which still lies
  // below the end of the masses at 1350.
  for (int units = 12; units <= 22; ++units) {
    LineList pattern =
        PatternOf("C" + std::to_string(3 * units) + "H" + std::to_string(6 * units + 2) + "O" +
                      std::to_string(units + 1) + "Na",
                  1);
    // The shift must come before the profile is drawn: the peaks then lie where spot 1 would show
    // them, not at their true masses.
    for (double& mass : pattern.masses) mass = calibrator.RawToMass(SpotFlightTime(mass, 1));
    AddProfile(pattern, 5000.0, 10000.0, x, y);
  }
  CVectorSSA profiles(ISpectraSeqAccess::PROFILE_SPECTRUM);
  profiles.Add_Spectrum(0.0, x, y, calibrator);
  CSpectraSeqAccess spots(&profiles, nullptr);
  spots.Initialize(0);

  ASSERT_EQ(generator.GenerateFromSSA(CKWBPolynomial::BRIMMEL_FEW_SIGNALS, spots, 0.0, message),
            CQTXError::QTX_OK);
  EXPECT_LT(generator.Get_MeanSpotError(), 1.0);
  double low = 0.0, high = 0.0;
  unsigned int order = 0;
  generator.Get_KWBPolynomial(low, high, order, y);
  // The margin exceeds the distance of about 1.003 between isotope peaks, so a limit may lie one
  // such peak off.
  EXPECT_NEAR(low, kPolypropyleneGlycol.Member(12), 1.1);
  EXPECT_NEAR(high, kPolypropyleneGlycol.Member(22), 1.1);
}

}  // namespace
}  // namespace ZELM::QTX
