/*
 * Runs the three report writers on one small list and compares the files in the scratch folder
 * with the expected text. The fixture fills two peaks, and a test changes the settings before it
 * writes again. Whole lines are compared, so line breaks and rounding count as well.
 */
#include "qtx/kirn/KirnReports.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class KirnReports : public testing::Test {
 protected:
  // The first peak, at 1234.56789, has a pattern area and an untrusted charge of 1; the second, at
  // 617.2839, has an intensity and a trusted charge of 2.
  KirnReports() {
    for (const int charge : {1, 2}) {
      tagKirnFinderResult& peak = peaks.GetResultRef().emplace_back();
      peak.Set_Mass(1234.56789 / charge);
      peak.Set_MassMIso(peak.m_dMass);
      peak.Set_Charge(charge);
      peak.Set_TrustCharge(charge == 2);
      charge == 1 ? peak.Set_AreaPattern(7) : peak.Set_Intensity(9);
      peak.Set_IntensitiesICATPatterns({2.0 - charge, 0, 2.0 - charge});
      peak.Set_AreasICATPatterns({4, 1, 1});
    }
  }
  std::string Query(int form) {
    dump_KirnForMascot("query", "one\nBEGIN IONS", peaks, settings, 500.25, 0, 0, "me", "mail",
                       "Trypsin", form);
    return folder.Read("query");
  }

  internal::ScratchFolder folder;
  CKirnResult peaks;
  CKirnParameter settings;
};

TEST_F(KirnReports, KeepEveryValueUnderItsHeading) {
  settings.Set_ThreshSN(2.5);
  EXPECT_EQ(dump_KirnReportHTML("page", "<a & b>", peaks, settings), 1);
  const std::string page = folder.Read("page");
  EXPECT_THAT(page, HasSubstr("<title>KirnReport for &lt;a &amp; b&gt;</title>"));
  EXPECT_THAT(page, HasSubstr("<li> ThreshSN:2.5</li>"));
  // The first peak has no intensity, so there is no such column, and the second leaves its area
  // cell empty.
  EXPECT_THAT(page, HasSubstr("<th>i</th>\n<th>mMIso</th>\n<th>Area</th>\n<th>z</th>\n</tr>"));
  EXPECT_THAT(page, HasSubstr("<td>2</td>\n<td>617.2839</td>\n<td></td>\n<td>2</td>\n</tr>"));
  dump_KirnReportHTML("page", nullptr, CKirnResult(), settings);
  EXPECT_THAT(folder.Read("page"), HasSubstr("No results obtained for your parameter"));
}

TEST_F(KirnReports, ChooseTheFormOfTheQuery) {
  EXPECT_EQ(Query(0),
            "COM=one BEGIN IONS\nCLE=Trypsin\nPFA=1\n# "
            "MODS\nMASS=Monoisotopic\nUSERNAME=me\nUSEREMAIL=mail\nCHARGE=1+\n1234.5679\n");
  EXPECT_THAT(Query(8),
              EndsWith("mail\nBEGIN IONS\nTITLE=Peak 1\nPEPMASS=500.25\n1234.5679  0\nEND IONS\n"));
  settings.Set_KindOfSpectrum(CKirnParameter::SPECTRUM_FRAGMENTS);
  EXPECT_THAT(Query(0), EndsWith("PEPMASS=500.25\n1234.57 7\nEND IONS\n"));
  settings.Set_KindOfSpectrum(CKirnParameter::SPECTRUM_ION_TRAP);
  // A negative carrier mass turns the trusted charge 2 into -2; the untrusted charge is left out.
  settings.Set_ChargeCarrierMass(-1.007);
  EXPECT_THAT(Query(0), EndsWith("CHARGE=1+\n1234.57 0\n617.284 9 -2\nEND IONS\n"));
}

TEST_F(KirnReports, ListLabelRatiosByMass) {
  EXPECT_EQ(dump_KirnICAT("ratios", peaks), 1);
  // The ratio is the second plus the third value over the first: (1 + 1) / 4 = 0.5 for the areas,
  // and 0 / 0 = nan for the intensities of the lighter peak.
  EXPECT_THAT(folder.Read("ratios"),
              EndsWith("\n617.284 0 0 0 nan 4 1 1 0.5\n1234.57 1 0 1 1 4 1 1 0.5\n"));
}

}  // namespace
}  // namespace ZELM::QTX
