/*
 * Checks the reader on small files written to a scratch folder. The first tests compare what comes
 * back with what was written, for several number types, scales and sources of calibrators. The
 * later ones damage a good file, by overwriting its scan tables, cutting it short or altering
 * single bytes, and check that the reader answers with a code.
 */
#include "qtx/spectraseq/YXNetCDFSSA.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <limits>

#include "qtx/testing/AndiFile.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ReaderFacts.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::AnyOf;
constexpr auto kLines = ISpectraSeqAccess::LINE_SPECTRUM;
constexpr auto kProfiles = ISpectraSeqAccess::PROFILE_SPECTRUM;

class AndiFile : public testing::Test {
 protected:
  // Each call overwrites error, so it has to be checked before the next one. The reader can be
  // neither copied nor moved, which is why it is built directly in the return statement. Its name
  // has a backslash while the tests write "run.cdf", so NativePath is exercised too.
  CYXNetCDFSSA Open(ISpectraSeqAccess::E_TypeOfSpectrum type = kLines,
                    const char* calibrators = nullptr, int maxScans = -1) {
    return CYXNetCDFSSA(error, ".\\run.cdf", type, calibrators, maxScans);
  }
  void WriteWithCalibrators() {
    HostRun run = SmallRun();
    run.spectra[0].calibrator = Linear(100, 100);
    WriteAndiFile("run.cdf", run, {.hasCalibrators = true});
  }

  ScratchFolder folder;
  CQTXError::ERRORCODES error;
  RunSpectrum spectrum;
};

TEST_F(AndiFile, GivesTheRunThatWasWritten) {
  // Nothing has been written yet, so this opens a file that does not exist.
  ExpectEmptyRun(Open());
  EXPECT_EQ(error, 303);
  for (const AndiOptions& options : {AndiOptions{},
                                     {NcFile::Offset64Bits, ncDouble, true},
                                     {NcFile::Classic, ncShort, true},
                                     {NcFile::Classic, ncFloat, false}}) {
    WriteAndiFile("run.cdf", SmallRun(), options);
    ExpectSmallRun(Open(kLines, nullptr, 20));
    EXPECT_EQ(error, 1);
  }
  // With maxScans 2 only the indexes 0 and 1 are offered, and index 2 is refused although the file
  // holds that scan.
  EXPECT_EQ(spectrum.Load(Open(kLines, nullptr, 2), 2), 3015);
  ExpectEmptyRun(Open(kLines, nullptr, 0));
}

TEST_F(AndiFile, UnpacksWholeNumbersByTheirScale) {
  // The parameter is auto so that the attribute can be written as a number or as text.
  const auto load = [&](auto unitOfMass) {
    WriteAndiFile("run.cdf", HostRun(kLines, {{0, {2001, 4002}, {1, 3}}}),
                  {.typeOfMasses = ncShort});
    {
      // The inner block closes the file, so the attributes are written before the reader opens it.
      NcFile file("run.cdf", NcFile::Write);
      file.get_var("mass_values")->add_att("scale_factor", unitOfMass);
      file.get_var("intensity_values")->add_att("scale_factor", 8.0f);
      file.get_var("intensity_values")->add_att("add_offset", 100);
    }
    return spectrum.Load(Open(), 0);
  };
  EXPECT_EQ(load(0.05), 1);
  // 2001 and 4002 times 0.05. The intensities 1 and 3 become 1 * 8 + 100 = 108 and 3 * 8 + 100 =
  // 124.
  EXPECT_THAT(spectrum.x, testing::Pointwise(testing::DoubleEq(), {100.05, 200.1}));
  EXPECT_THAT(spectrum.y, testing::ElementsAre(108, 124));
  EXPECT_EQ(load(0.0), 1);
  EXPECT_EQ(spectrum.x.at(0), 2001);
  // An attribute of characters is passed over, so the masses stay as stored, just as with the
  // scale 0 before.
  EXPECT_EQ(load("?"), 1);
  EXPECT_EQ(spectrum.x.at(0), 2001);
  EXPECT_EQ(load(NAN), 3011);
}

TEST_F(AndiFile, TakesCalibratorsFromItselfOrFromAText) {
  WriteAndiFile("run.cdf", SmallRun());
  ExpectSmallRun(Open(kProfiles));
  WriteWithCalibrators();
  EXPECT_EQ(spectrum.Load(Open(kProfiles), 0), 1);
  EXPECT_EQ(spectrum.calibrator.IndexToMass(1), 200);
  EXPECT_EQ(spectrum.Load(Open(kProfiles), 1), 100);

  const std::string text = (std::ostringstream() << Linear(7, 1)).str();
  // The first line is whole, the second is cut in half and the third scan has none. The last load
  // still succeeds, because a scan without a line is no error.
  folder.Write("lines.dat", text + "\r\n" + text.substr(0, text.size() / 2) + "\r\n");
  const CYXNetCDFSSA reader = Open(kProfiles, "lines.dat");
  EXPECT_EQ(spectrum.Load(reader, 0), 1);
  EXPECT_EQ(spectrum.calibrator.IndexToMass(1), 8);
  EXPECT_EQ(spectrum.Load(reader, 1), 3011);
  EXPECT_EQ(spectrum.Load(reader, 2), 1);
}

// Programs that crop a run may leave its former counts of points in the file.
TEST_F(AndiFile, EndsAScanWhereTheNextOneStarts) {
  constexpr int kMost = std::numeric_limits<int>::max(), kRefused = -1;
  // The run has 6 points, and read holds the number expected for each scan. In the fourth case the
  // -1 of the empty scan is passed over, so the first scan gets min(9, 4) = 4 points and the last
  // min(9, 6 - 4) = 2. In the fifth, the same -1 comes with a count of 9, so that scan is refused.
  const struct {
    std::vector<int> firstPoints, pointCounts, read;
  } cases[] = {
      {{0, 2, 4}, {3, 9, kMost}, {2, 2, 2}},
      {{0, 3, 3}, {4, 5, 6}, {3, 0, 3}},
      {{0, 2, 4}, {1, 0, 1}, {1, 0, 1}},
      {{0, -1, 4}, {9, 0, 9}, {4, 0, 2}},
      {{0, -1, 4}, {9, 9, 9}, {4, kRefused, 2}},
      {{4, 0, 2}, {2, 2, 2}, {2, 2, 2}},
      {{kMost, -kMost - 1, 6}, {kMost, kMost, -kMost - 1}, {kRefused, kRefused, kRefused}},
  };
  for (const auto& [firstPoints, pointCounts, read] : cases) {
    WriteAndiFile("run.cdf", SmallRun());
    {
      NcFile file("run.cdf", NcFile::Write);
      file.get_var("scan_index")->put(firstPoints.data(), 3);
      file.get_var("point_count")->put(pointCounts.data(), 3);
    }
    // The length of a scan must not depend on how many scans are offered, so the same numbers are
    // expected for each limit.
    for (const int maxScans : {1, 2, 3}) {
      const CYXNetCDFSSA reader = Open(kLines, nullptr, maxScans);
      for (int i = 0; i < maxScans; ++i) {
        const int code = spectrum.Load(reader, i);
        EXPECT_EQ(code == 1 ? int(spectrum.x.size()) : kRefused, read[i]);
      }
    }
  }
}

TEST_F(AndiFile, NeverInventsWhatWasCutOff) {
  WriteAndiFile("run.cdf", SmallRun());
  const std::string bytes = folder.Read("run.cdf");
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    folder.Write("run.cdf", bytes.substr(0, size));
    const CYXNetCDFSSA reader = Open();
    EXPECT_THAT(error, AnyOf(1, 303, 3014));
    EXPECT_THAT(spectrum.Load(reader, 2), AnyOf(3011, 3015));
    // The middle scan loads exactly when no more than the last 16 bytes are missing. The last scan
    // loads at none of these lengths, since even the longest lacks one byte.
    EXPECT_EQ(spectrum.Load(reader, 1) == 1, size + 16 >= bytes.size());
  }
}

TEST_F(AndiFile, AnswersEveryAlteredByteWithACode) {
  WriteWithCalibrators();
  const std::string bytes = folder.Read("run.cdf");
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    std::string altered = bytes;
    // The last byte of each group of four goes up by one, a small change to a big-endian number.
    // The other bytes become 0x7f in one group and 0xff in the next, which makes numbers very
    // large or negative.
    altered[i] = i % 4 == 3 ? bytes[i] + 1 : i % 8 < 4 ? 0x7f : 0xff;  // numbers take four bytes
    folder.Write("run.cdf", altered);
    const CYXNetCDFSSA reader = Open(kProfiles);
    ASSERT_THAT(error, AnyOf(1, 303, 3014));
    // The codes are not compared, since some bytes only change a value and leave the scan
    // readable.
    for (const unsigned int scan : {0, 2}) spectrum.Load(reader, scan);
    // A damaged count must not make the reader set aside more values than the file has bytes.
    ASSERT_LT(spectrum.x.capacity(), bytes.size());
  }
}

}  // namespace
}  // namespace ZELM::QTX
