/*
 * Tests the readers against small files written into a scratch folder. The fixture provides the
 * folder, the output vectors, the calibrator and a buffer that catches what the code prints. The
 * tests compare values and return codes, and they also check what a failed call leaves behind.
 * Where masses come with a calibrator, ExpectMassesOfCalibrator checks that the two agree. The
 * last test damages valid files at each position and limits the memory the readers may take.
 */
#include "qtx/datainput/DataInput.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <iostream>
#include <sstream>

#include "qtx/calibration/PSDCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/calibration/VAULCalibrationConstants.h"
#include "qtx/datainput/ColumnDumps.h"
#include "qtx/datainput/IoTOF.h"
#include "qtx/datainput/PlotDumps.h"
#include "qtx/testing/Calibrators.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using testing::AnyOf;
using Values = std::vector<double>;
using Texts = std::vector<std::string>;

// Gives the values as they lie in memory, which is the layout of the binary point files.
template <class T>
std::string BytesOf(const std::vector<T>& values) {
  return {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T)};
}

// Serves two ends: calibrators are compared through their text, and the same text is written into
// files for the readers to parse.
std::string TextOf(const CCalibrator& calibrator) {
  return (std::ostringstream() << calibrator).str();
}

// The fraction of the delay is there to show that it is cut off: the expected results count with
// 20000.
const std::string kFlightTime =
    "##$TD= 4\r\n##$DW= 0.5\r\n##$DELAY= 20000.9\r\n##$ML1= 1e6\r\n##$ML2= 200\r\n##$ML3= "
    "-0.01\r\n";
const std::string kCyclotron = "##$TD= 4\n##$ML1= 1e8\n##$FR_low= 1e5\n##$SW_h= 3e5\n";
// Three intensities, 5, 6 and 7, over the range 100 to 104 make a step of 2. They stand on two
// lines, and the last has no comma behind it.
const std::string kProfileExport = "a,b,c,d,e,f,100-104,3/2,\r\n5,6,\r\n7";
// The number ahead of the last field tells how many peaks follow. The middle line has none and
// must still give an empty entry, so that the spectra stay in step with the first column.
const std::string kLinesExport =
    "1.5,a,b,c,d,e,50-900,2,100 1,200 2\r\n2.5,a,b,c,d,e,50-900,0,\r\n3.5,a,b,c,d,e,50-900,1,300 "
    "3\r\n\r\n";
// "2-3" holds two numbers, as a sign also separates. Six points are announced and four are given;
// the rest become 0.
const std::string kJCamp =
    "##.OBSERVE FREQUENCY= 400\n##FIRSTX= 4000\n##DELTAX= -400\n##NPOINTS= 6\n##XYDATA= "
    "(X++(Y..Y))\n4000 1 2-3 4\n##END=\n";

class DataInput : public testing::Test {
 protected:
  // Deletes the calibrator that the readers handed over, and gives the streams their own buffers
  // back while the member that replaced them still exists.
  ~DataInput() override {
    delete calibrator;
    std::cout.rdbuf(m_out);
    std::cerr.rdbuf(m_error);
  }

  // Two raw points against a TD of 4 are deliberate: half the number is accepted for raw data. The
  // processed points are scaled by 2 to the power of NC_proc, here by 4.
  void WriteFolder(const std::string& acquisition,
                   const std::string& processing = "##$NC_proc= 2\r\n") {
    folder.Write("s/acqus", acquisition);
    folder.Write("s/fid", BytesOf<int>({7, 8}));
    folder.Write("s/pdata/1/procs", processing);
    folder.Write("s/pdata/1/1r", BytesOf<int>({3, -3, 0, 1}));
  }
  // The name is the same for each text, so a call replaces the file of the one before. Some tests
  // pass "file" directly to read the last text again.
  const char* File(std::string_view text) {
    folder.Write("file", text);
    return "file";
  }
  // Compares through the calibrator the caller received, so it also shows that the hand-over took
  // place.
  void ExpectMassesOfCalibrator() {
    ASSERT_EQ(x.size(), y.size());
    for (int i = 0; i < std::ssize(x); ++i) EXPECT_NEAR(calibrator->IndexToMass(i), x[i], 1e-9);
  }

  ScratchFolder folder;
  Values x, y;
  // Starts as null, is filled by the readers and belongs to the fixture. Tests pass it again and
  // again without deleting it in between.
  CCalibrator* calibrator = nullptr;
  std::stringbuf printed;

 private:
  // Must stay declared behind the buffer: members are initialized in the order of their
  // declaration, and the stream needs a finished buffer.
  std::streambuf* m_out = std::cout.rdbuf(&printed);
  std::streambuf* m_error = std::cerr.rdbuf(&printed);
};

TEST_F(DataInput, ReadsTimeOfFlightFolders) {
  // No folder has been written yet.
  EXPECT_EQ(get_TOFbyIoTOF("s", "1", &x, &y, &calibrator, true, false), 303);
  WriteFolder(kFlightTime);
  ASSERT_EQ(get_TOFbyIoTOF(".\\s", "1", &x, &y, &calibrator, true, false), 1);
  EXPECT_EQ(y, (Values{12, -12, 0, 4}));
  // The flight time of point 3 is 20000 + 3 * 0.5 = 20001.5. ML2, the root term and the ML3 term
  // must add up to it.
  EXPECT_NEAR(200 + std::sqrt(1e6 * x[3]) - 0.01 * x[3], 20001.5, 1e-9);
  ExpectMassesOfCalibrator();
  EXPECT_EQ(get_TOFbyIoTOF("s", "1", &x, &y, &calibrator, true, true), 1);
  // Raw points aren't scaled, and the missing half is filled with zeros.
  EXPECT_EQ(y, (Values{7, 8, 0, 0}));

  const CCalibrator* before = calibrator;
  // SI replaces the TD of 4 here. It fails below one point and wherever it asks for more than the
  // four points in the file.
  for (const char* size : {"-1", "0", "5", "2000000000", "nan"}) {
    WriteFolder(kFlightTime, std::string("##$SI= ") + size);
    EXPECT_EQ(get_TOFbyIoTOF("s", "1", &x, &y, &calibrator, true, false), 303);
  }
  // Failed calls must leave the calibrator of the last success in place.
  EXPECT_EQ(calibrator, before);
  EXPECT_THAT(printed.str(), testing::HasSubstr("Can't read expected number of data-points : 4\n"));

  // The second TILT stands behind a control-Z and must not replace the first.
  WriteFolder(kFlightTime, "##$TILT= yes\r\n\x1a##$TILT= no");
  UNSUPPORTED::CIoTOF spectrum("", "", "s", "1");
  EXPECT_EQ(spectrum.LoadSpec(false, true), 1);
  EXPECT_EQ(spectrum.m_nTilt, 1);
  UNSUPPORTED::CoTransRecTOF record;
  spectrum.FillTransRec(record);
  // Goes back from the mass of point 3 to its index, through the class that computed the mass.
  EXPECT_NEAR(UNSUPPORTED::CCoTransTOF(record).mass2index(x[3]), 3, 1e-9);
  // A missing processing folder and a missing raw folder have codes of their own.
  EXPECT_EQ(spectrum.SetSpecPath("", "", "s", "2"), 200);
  EXPECT_EQ(spectrum.SetSpecPath("", "", "t", "1"), 201);
}

TEST_F(DataInput, ReadsTheOtherInstruments) {
  WriteFolder(kCyclotron);  // the last point repeats the one before
  ASSERT_EQ(get_FTMSbyIoTOF("s", "1", &x, &y, &calibrator, false, true), 1);
  // ML1 divided by the frequencies 4e5, 3e5 and 2e5 gives 250, 333.3 and 500.
  EXPECT_THAT(x, testing::Pointwise(testing::DoubleNear(1e-9), Values{250, 1e3 / 3, 500, 500}));
  ExpectMassesOfCalibrator();
  // The change is appended, and a later line with the same key wins. With DM 1 the limit of 1000
  // leaves three points; an FR_low of 9e9 or 0 gives no usable limit, so the four remain.
  for (const auto& [change, size] :
       {std::pair("", 3u), {"##$FR_low= 9e9", 4u}, {"##$FR_low= 0", 4u}}) {
    WriteFolder(kCyclotron + "##$DM= 1\n" + change);
    EXPECT_EQ(get_FTMSbyIoTOF("s", "1", &x, &y, &calibrator, false, true), 1);
    EXPECT_EQ(y.size(), size) << change;
  }

  WriteFolder("##$TD= 4\n##$ML1= 100\n##$ML2= 103");
  ASSERT_EQ(get_PSDbyIoTOF("s", "1", &x, &y, &calibrator), 1);
  EXPECT_EQ(x, (Values{100, 101, 102, 103}));

  const std::string text = TextOf(Linear(50, 2));
  WriteFolder("##$TD= 4\r\n##$QTXCal= <" + text + ">\r\n");
  ASSERT_EQ(get_ANYbyIoTOF("s", "1", &x, &y, &calibrator, false), 1);
  EXPECT_EQ(x, (Values{50, 52, 54, 56}));
  // Cuts the calibrator's text short. The spectrum still loads, but with masses of 0.
  WriteFolder("##$TD= 4\n##$QTXCal= <" + text.substr(0, 30));
  ASSERT_EQ(get_ANYbyIoTOF("s", "1", &x, &y, &calibrator, false), 1);
  EXPECT_EQ(x, Values(4, 0.0));
  EXPECT_EQ(calibrator->GetStrategyID(), 5);
}

TEST_F(DataInput, ReadsFragmentSpectra) {
  WriteFolder(kFlightTime + "##$Parent= 1296.7\n##$Urefl= 15\n##$RefFull= 20\n##$TVaul= 3.5\n");
  // The values that the folder's parameters must lead to, in the order of the constructor: delay,
  // DW, ML2, ML1, ML3.
  const CTOFCalibrationConstants flightTime(20000, 0.5, 200, 1e6, -0.01);
  CVAULCalibrationConstants vaul;
  vaul.Set_MeasData(flightTime, 1296.7, 3.5, 0, 4, false);
  EXPECT_EQ(get_VAULbyIoTOF("s", "1", &y, &calibrator, false), 1);
  EXPECT_EQ(TextOf(*calibrator), TextOf(CCalibrator(vaul)));

  const auto read = [&](int mode) {
    return get_RealPSDbyIoTOF("c", "s", "1", &x, &y, &calibrator, mode);
  };
  // A mode other than 1 and 2 is refused before the coefficients are looked for.
  EXPECT_EQ(read(3), 303);
  // In turn: an empty text, a full reflector value that is off by 0.001 where 0.0001 is allowed, a
  // segment value that is off as much, a negative count, and a count far beyond the numbers in the
  // file. The calibrator has its PSD type in each case, because it is handed over first.
  for (const char* text : {"", "UR 20.001\n2 1 1 0 0 15\n", "UR 20\n2 1 1 0 0 15.001\n",
                           "UR 20\n-1 0 0 15\n", "UR 20\n2000000000 1 0 0 15\n"}) {
    folder.Write("c/psd.coeff", text);
    EXPECT_EQ(read(1), 202) << text;
    EXPECT_EQ(calibrator->GetStrategyID(), CCalibrationConstants::PSD);
  }
  CPSDCalibrationConstants bySegment, byPolynomials;
  bySegment.Init(flightTime, {0.5, 1.25}, 20, 15, 1296.7, 0, 4);
  // The segment for 18 comes first and has another number of coefficients, so the reader must step
  // over it exactly to find the one for 15.
  folder.Write("c/psd.coeff", "UR 20\r\n3 1 2 3 0 0 18\r\n2 0.5 1.25 0 0 15");
  EXPECT_EQ(read(1), 1);
  EXPECT_EQ(TextOf(*calibrator), TextOf(CCalibrator(bySegment)));

  byPolynomials.Init(flightTime, {0.5, 1.25}, {0.1, 0.2}, 20, 15, 1296.7, 2465.2, 0, 4);
  folder.Write("c/spc.coeff", "1 0.5 1.25\n");
  // One of the two polynomial files is still missing.
  EXPECT_EQ(read(2), 202);
  // The numbers may stand on lines of their own.
  folder.Write("c/ocp.coeff", "1\n0.1\n0.2\n");
  EXPECT_EQ(read(2), 1);
  EXPECT_EQ(TextOf(*calibrator), TextOf(CCalibrator(byPolynomials)));
}

TEST_F(DataInput, ReadsBackWhatWasSavedInAFolder) {
  for (const int exponent : {-40, -1, 0, 3, 40}) {
    WriteFolder(kFlightTime, "##$NC_proc= " + std::to_string(exponent));
    // 2147483647 is the largest value a point can hold. Scaling by a power of two is exact in a
    // double, so the values must come back without any difference.
    Values saved = {0, 5, -3, 2147483647};
    for (double& value : saved) value = std::ldexp(value, exponent);
    ASSERT_EQ(dump_murvek("s", "1", saved, false, true, exponent), 1);
    // Saving writes a file with .new behind its name, and reading takes the one without it.
    std::filesystem::rename("s/pdata/1/1r.new", "s/pdata/1/1r");
    get_TOFbyIoTOF("s", "1", &x, &y, &calibrator, true, false);
    EXPECT_EQ(y, saved);
  }
  EXPECT_EQ(dump_murvek("s", "1", {10.6, -10.6, 1e300}, true, true, 0), 1);
  // 10.6 becomes 11 and -10.6 becomes -10, since a half is added before the cut. 1e300 stops at
  // the largest point value.
  EXPECT_EQ(folder.Read("s/fid.new"), BytesOf<int>({11, -10, 2147483647}));
  EXPECT_EQ(dump_murvek("s", "1", {12}, true, true, 2), 1);
  // The exponent is taken out on saving: 12 divided by 4 is 3.
  EXPECT_EQ(folder.Read("s/fid.new"), BytesOf<int>({3}));
  EXPECT_EQ(dump_murvek("s", "2", {1}, true, true, 0), 303);
}

TEST_F(DataInput, ReadsColumnsAndTables) {
  // Each text comes with the second column it must give. A pair counts when both numbers are
  // complete: a number that runs into the end of the text or a control-Z is dropped along with its
  // partner, and so is a third number without a fourth. A word ends the reading.
  const std::pair<const char*, Values> cases[] = {
      {"1 2\r\n+3\t.4e1\n", {2, 4}}, {"1 2\n3 4", {2}},           {"1 2 3\n", {2}},
      {"1 2\n3 4\x1a\n5 6\n", {2}},  {"1 2\n3 info\n5 6\n", {2}}, {"", {}}};
  for (const auto& [text, second] : cases) {
    EXPECT_EQ(read_xyascii(File(text), x, y), 1);
    EXPECT_EQ(y, second);
    EXPECT_EQ(x.size(), y.size());
  }
  // A directory can't be read as a file.
  EXPECT_EQ(read_xascii(".", x), 303);

  const Values written = {2.0 / 3, -1.234567890123456e-200, 1e16};
  dump_xydata("file", written, {1, 2, 3});
  std::vector<Values> columns, rows;
  Texts header, lines;
  // Two readers take the same dump. They may miss the written value by a rounding error, but must
  // agree with each other exactly.
  EXPECT_EQ(read_ascii("file", 2, columns), 1);
  EXPECT_EQ(read_table("file", rows, header, false), 1);
  for (int i = 0; i < 3; ++i) EXPECT_DOUBLE_EQ(columns[0].at(i), written[i]);
  for (int i = 0; i < 3; ++i) EXPECT_EQ(rows.at(i)[0], columns[0][i]);

  rows.clear();
  // "Nano1" and "INFO" must not pass as NaN and infinity, the blank line is skipped, and "4x"
  // counts as 4.
  EXPECT_EQ(read_table(File("name\tmass\r\nNano1 1 2\r\n\r\nINFO 3\t4x"), rows, header, true), 1);
  EXPECT_EQ(header, (Texts{"name", "mass"}));
  EXPECT_EQ(read_csv_matrix(File("5,6\n7\n"), rows), 0);
  // The row of 5 and 6 was read before the short row failed, and it stays.
  EXPECT_EQ(rows, (std::vector<Values>{{1, 2}, {3, 4}, {5, 6}}));
  // A header without a data row is an error.
  EXPECT_EQ(read_table(File("a b\n"), rows, header, true), 0);
  // Tables with other delimiters or a decimal comma must fail rather than give wrong numbers.
  for (const char* foreign : {"1,2,3\n", "1 2\n1 2,5\n", "1;2\n", "3rd,1,2\n"}) {
    EXPECT_EQ(read_table(File(foreign), rows, header, false), 0) << foreign;
  }
  EXPECT_EQ(read_csv_matrix(File("1,5;2,5\n"), rows), 0);
  std::vector<Texts> words;
  EXPECT_EQ(read_table_as_string(File("a b\r\n\r\nc d\r\n"), words), 1);
  EXPECT_EQ(read_text("file", lines), 1);
  // The text ends with a line end, so an empty fourth line follows.
  EXPECT_EQ(lines, (Texts{"a b", "", "c d", ""}));

  Texts paths, names;
  std::vector<unsigned int> classes;
  EXPECT_EQ(read_filelist(File("a/b;;one;2\r\nc\r\n"), paths, names, classes, ";"), 1);
  // The double semicolon counts as one delimiter, so "one" is the name. The second line has a path
  // alone and adds no name or class.
  EXPECT_EQ(paths, (Texts{"a\\b", "c"}));
  EXPECT_EQ(classes, std::vector{2u});
  ReplaceSymbolsInString("e", "ee", names.at(0));
  EXPECT_EQ(names, Texts{"onee"});
}

TEST_F(DataInput, LosesNoNumberBetweenTheBlocksOfALongFile) {
  std::string text;
  Values masses;
  for (int i = 10000; i < 22000; ++i) {
    text += std::to_string(i) + ".5 -2\r\n";
    masses.push_back(i + 0.5);
  }
  // The leading blanks move the text by one character at a time through a whole line, so a block
  // border falls on each position within a line once.
  for (int shift = 0; shift < 12; ++shift) {  // the length of a line
    ASSERT_EQ(read_xyascii(File(std::string(shift, ' ') + text), x, y), 1);
    ASSERT_EQ(x, masses);
    ASSERT_EQ(y, Values(masses.size(), -2));
  }
  // One number and one gap of 200000 characters, each longer than the numbers and gaps of usual
  // files. The 4 touches the end of the text and is dropped.
  read_xascii(File("1 " + std::string(200000, '0') + "2" + std::string(200000, ' ') + "3 4"), x);
  EXPECT_EQ(x, (Values{1, 2, 3}));
  read_xascii(File("1 end\n" + text), x);
  EXPECT_EQ(x, Values{1});
}

TEST_F(DataInput, ReadsExportedSpectra) {
  ASSERT_EQ(get_YXAsciiPSD(File(kProfileExport), &x, &y, &calibrator), 1);
  EXPECT_EQ((std::vector{x, y}), (std::vector<Values>{{100, 102, 104}, {5, 6, 7}}));
  ExpectMassesOfCalibrator();
  EXPECT_THAT(printed.str(),
              testing::EndsWith("read >f<\nstart =100\nend =104\ndatasize =3\ndm1, dm2 =2 2\n"));

  std::vector<Values> masses, intensities;
  EXPECT_EQ(get_YXAsciiLinesChromatogram(File(kLinesExport), &x, &masses, &intensities), 1);
  EXPECT_EQ(x, (Values{1.5, 2.5, 3.5}));
  EXPECT_EQ(masses, (std::vector<Values>{{100, 200}, {}, {300}}));

  ASSERT_EQ(get_NMRJCampDX(File(kJCamp), &x, &y, &calibrator), 1);
  EXPECT_EQ((std::vector{x, y}), (std::vector<Values>{{5, 6, 7, 8, 9, 10}, {1, 2, -3, 4, 0, 0}}));
  ExpectMassesOfCalibrator();
  // Without its first five characters the text no longer has the key of the observe frequency.
  EXPECT_EQ(get_NMRJCampDX(File(kJCamp.substr(5)), &x, &y, &calibrator), 303);
  std::string rising = kJCamp;
  rising.replace(rising.find("-400"), 1, "+");
  EXPECT_EQ(get_NMRJCampDX(File(rising), &x, &y, &calibrator), CQTXError::CALIBRATOR_DATAINVALID);
  // The masses start at the far end: (4000 + 5 * 400) / 400 = 15, against 5 for the falling axis.
  // They are filled although the calibrator is refused.
  EXPECT_EQ(x.front(), 15);

  ASSERT_EQ(get_AsciiHalvornQuadr(File("100 1\n101.1 2\n102.4 3\n103.9 4\n"), &x, &y, &calibrator),
            1);
  ExpectMassesOfCalibrator();
  EXPECT_EQ(get_AsciiOTOF("file", &x, &y, &calibrator), 1);
  EXPECT_EQ(calibrator->IndexToRaw(2), 7369);
  EXPECT_EQ(get_AsciiHalvorn(File(""), &x, &y, &calibrator), 303);

  folder.Write("any.dat", "1 2\n");
  // Text behind the calibrator must not disturb the parser.
  folder.Write("any.Calibrator", TextOf(Linear(50, 2)) + ",more");
  EXPECT_EQ(get_AsciiAny("any", &x, &y, &calibrator), 1);
  EXPECT_EQ(get_BinaryAny(File(BytesOf<double>({0.5, 1.5})), "any.Calibrator", &x, &y, &calibrator),
            1);
  EXPECT_EQ((std::vector{x, y}), (std::vector<Values>{{50, 52}, {0.5, 1.5}}));
  EXPECT_EQ(get_BinaryAny("none", "any.Calibrator", &x, &y, &calibrator), 202);
  for (const char* damaged : {"", "hello", "V3.0CCalibrator 4 1"}) {
    folder.Write("any.Calibrator", damaged);
    EXPECT_EQ(get_AsciiAny("any", &x, &y, &calibrator), 303);
    // A damaged calibrator file leaves the former one: 50 + 2 = 52 at index 1.
    EXPECT_EQ(calibrator->IndexToMass(1), 52);
  }
}

// Each file is cut off, given extra digits and given a minus sign at every position. The extra
// digits turn sizes into huge numbers, which must not be believed before the data are there.
TEST_F(DataInput, AnswersDamagedFilesWithACodeAndLittleMemory) {
  std::vector<Values> masses, intensities;
  struct Case {
    std::string name, text;
    std::function<int()> read;
  };
  const std::string stored =
      "##$TD= 4\n##$QTXCal= <" + TextOf(CCalibrator(CTOFCalibrationConstants(2e4, 1, 0, 1e6, 0)));
  const Case cases[] = {
      {"s/acqus", kFlightTime,
       [&] { return get_TOFbyIoTOF("s", "1", &x, &y, &calibrator, true, true); }},
      {"s/acqus", kCyclotron + "##$DM= 1",
       [&] { return get_FTMSbyIoTOF("s", "1", &x, &y, &calibrator, false, true); }},
      {"s/acqus", stored, [&] { return get_ANYbyIoTOF("s", "1", &x, &y, &calibrator, false); }},
      {"s/pdata/1/procs", "##$SI= 4\n##$NC_proc= -2",
       [&] { return get_PSDbyIoTOF("s", "1", &x, &y, &calibrator); }},
      {"file", kProfileExport, [&] { return get_YXAsciiPSD("file", &x, &y, &calibrator); }},
      {"file", kLinesExport,
       [&] { return get_YXAsciiLinesChromatogram("file", &x, &masses, &intensities); }},
      {"file", kJCamp, [&] { return get_NMRJCampDX("file", &x, &y, &calibrator); }},
      {"file", "100 1\n101 2\n", [&] { return get_AsciiHalvorn("file", &x, &y, &calibrator); }},
  };
  for (const auto& [name, text, read] : cases) {
    // Restores the folder, which the case before may have left damaged.
    WriteFolder(kFlightTime);
    for (std::size_t i = 0; i < text.size(); ++i) {
      const std::string head = text.substr(0, i), tail = text.substr(i);
      for (const std::string& damaged : {head, head + "99999999" + tail, head + "-" + tail}) {
        folder.Write(name, damaged);
        // Success is allowed, since some damage still leaves a readable file. An unexpected code
        // fails the test.
        ASSERT_THAT(read(), AnyOf(1, 303, CQTXError::CALIBRATOR_DATAINVALID)) << damaged;
        // Capacity rather than size, so memory that was taken and then left unused counts too.
        ASSERT_LT(x.capacity() + y.capacity(), 100u) << damaged;
      }
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX
