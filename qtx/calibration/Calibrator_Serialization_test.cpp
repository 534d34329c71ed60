/*
 * Pins down the text and blob formats of calibrators: their exact layout, the older versions that
 * must stay readable, and the exception code for each kind of fault. Most tests write a calibrator
 * or spell out a stored form, read it, and compare values, error state and code. The helpers at
 * the top build constants, convert to and from text, and turn exceptions into numbers. Two tests
 * damage a valid text or blob step by step and accept only known codes or a calibrator that can
 * still be called.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <sstream>

#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/calibration/internal/CalibrationKinds.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/foundation/QTXBaseException.h"
#include "qtx/foundation/internal/LittleEndian.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using Blob = std::vector<unsigned char>;

// The fixed values are sums of powers of two, so they pass through decimal text without rounding
// and can be compared exactly. Delay and mode vary, to tell current from saved constants.
CTOFCalibrationConstants TOFConstants(double delay, int mode) {
  CTOFCalibrationConstants constants;
  constants.m_dDelay = delay;
  constants.m_dSampleInterval = 0.5;
  constants.m_dTimeOffset = 250.25;
  constants.m_dMassFactor = 123456.75;
  constants.m_dQuadraticTerm = -0.0625;
  constants.m_nCalibMode = mode;
  return constants;
}

CLinearCalibrationConstants LinearConstants(double massAtZero, double massPerRaw, int mode) {
  CLinearCalibrationConstants constants(massAtZero, massPerRaw);
  constants.m_nCalibMode = mode;
  return constants;
}

std::string TextOf(const CCalibrator& calibrator) {
  std::ostringstream out;
  out << calibrator;
  return out.str();
}

void ReadFrom(const std::string& text, CCalibrator& calibrator) {
  std::istringstream in(text);
  in >> calibrator;
}

// Gives 0 when nothing was thrown. An exception of a type outside CQTXBaseException is not caught
// and fails the test.
int CodeOf(const std::function<void()>& call) {
  try {
    call();
  } catch (const CQTXBaseException& exception) {
    return exception.Get_ExceptionCode();
  }
  return 0;
}

// The class has to match the strategy of the calibrator, since the calibrator fills an object that
// is made here.
template <class Constants>
Constants Saved(const CCalibrator& calibrator) {
  Constants constants;
  calibrator.GetSavedCalibConstants(&constants);
  return constants;
}

template <class Constants>
Constants Current(const CCalibrator& calibrator) {
  Constants constants;
  calibrator.GetCalibConstants(&constants);
  return constants;
}

// Begins with a space of its own, so two spaces follow the field before it in the expected text.
constexpr char kEmptyKWBText[] =
    " V1.0CKWBData  Order 0 vCoeff V1.0VectorDouble 0  c2 0 c0 0 minMass 0 maxMass 0 bUse 0 "
    "endCKWBData ";
// Four vectors, as they stand in the constants of the first version. The values in them are read
// past and do not show up in the result.
constexpr char kVectors[] =
    "V1.0VectorDouble 2 8 9  V1.0VectorDouble 0  V1.0VectorDouble 1 7  V1.0VectorDouble 0  ";

TEST(CalibratorBlob, HasACodeForEveryType) {
  int types = 0;
  // Tries the numbers 0 to 99 and skips those without a strategy, so a new type in this range is
  // covered without a change here.
  for (int id = 0; id < 100; ++id) {
    const std::unique_ptr<CCalibratorImp> type = MakeCalibratorImp(id);
    if (!type) continue;
    Blob blob;
    // The constants are unset, so other exceptions may well occur. Only the code for a missing
    // blob type counts as a failure.
    EXPECT_NE(CodeOf([&] { type->Serialize(blob); }),
              CQTXBaseException::REFCALIBKEY_NOT_IMPLEMENTED)
        << id;
    ++types;
  }
  // Keeps the test from passing when the loop found no type at all.
  EXPECT_GT(types, 0);
}

TEST(CalibratorText, HoldsEverythingInItsDocumentedForm) {
  CCalibrator calibrator(LinearConstants(1.0, 0.1, 5));
  // Saves the first constants before the second are set, so the two sets differ and a mix-up in
  // the text would show.
  calibrator.SaveCalibConstants();
  calibrator.SetCalibConstants(LinearConstants(2.0, 0.5, 6));
  // An upper limit of -1 means no limit and is written as 2147483647, the largest int.
  calibrator.SetIndexLimits(3, -1);
  calibrator.SetIndexOffset(12345);
  const std::string text = TextOf(calibrator);
  // The fields after the tag are strategy 4, error 1 for QTX_OK, offset, limits flag and both
  // limits. The current constants stand before the saved ones. The number 0.1 has 18 significant
  // digits, enough to read back the same double.
  EXPECT_EQ(text, std::string("V3.0CCalibrator 4 1 12345 1 3 2147483647 ") + kEmptyKWBText +
                      "V3.0CLinearCalibrationConstants 2 0.5 6 "
                      "V3.0CLinearCalibrationConstants 1 0.100000000000000006 5  ");
  std::string serialized = "old";
  calibrator.Serialize(serialized);
  EXPECT_EQ(serialized, text);

  CCalibrator read;
  ReadFrom(text, read);
  EXPECT_TRUE(read == calibrator);
  EXPECT_EQ(TextOf(read), text);
  EXPECT_EQ(read.GetCalibrationError(), CQTXError::QTX_OK);
}

// Every version of the text of a calibrator, and of the constants in it.
TEST(CalibratorText, ReadsAllVersions) {
  const std::string limits = "7 1 3 10 ";
  // Three-digit exponents such as 1e-003 have to be read as well as the shorter form.
  const std::string correction =
      " V1.0CKWBData  Order 1 vCoeff V1.0VectorDouble 2 0.25 1e-003  c2 2 c0 1 minMass 100 maxMass "
      "2000 bUse 0 endCKWBData ";
  const std::string heads[] = {"V1.0CCalibrator 1 1 ", "V2.0CCalibrator 1 1 " + limits,
                               "V3.0CCalibrator 1 1 " + limits + correction,
                               "V4.0CCalibrator 1 1 " + limits + correction};
  const std::string vectors = kVectors;
  // The three forms describe the same constants: the extra vectors and numbers of the older two,
  // even 1.#QNAN, must be consumed and have no effect.
  const std::string constants[] = {
      "V1.0CTOFCalibrationConstants 100 0.5 250.25 123456.75 -0.0625 2 " + vectors + "1 3 ",
      "V2.0CTOFCalibrationConstants 100 0.5 250.25 123456.75 -6.25e-002 2 V1.0VectorDouble 1 5  "
      "1.5 1.#QNAN 0 3 ",
      "V3.0CTOFCalibrationConstants 100 0.5 250.25 123456.75 -0.0625 2 "};
  // Combines four heads with three forms of constants, since a calibrator and the constants in it
  // carry separate versions.
  for (const std::string& head : heads) {
    for (const std::string& text : constants) {
      CCalibrator calibrator;
      // The saved constants differ in delay and mode, 90 and 1 against 100 and 2. Only the fourth
      // version needs an end mark.
      ReadFrom(head + text + "V3.0CTOFCalibrationConstants 90 0.5 250.25 123456.75 -0.0625 1 " +
                   (head[1] == '4' ? "V4.0CCalibEnd" : ""),
               calibrator);
      SCOPED_TRACE(head + text);
      EXPECT_EQ(Current<CTOFCalibrationConstants>(calibrator), TOFConstants(100.0, 2));
      EXPECT_EQ(Saved<CTOFCalibrationConstants>(calibrator), TOFConstants(90.0, 1));
      EXPECT_EQ(calibrator.GetCalibrationError(), CQTXError::QTX_OK);

      int low = 0, high = 0;
      // The character head[1] is the version digit. Limits and offset exist from version 2 on, the
      // KWB data from version 3 on; below that the defaults must remain.
      EXPECT_EQ(calibrator.GetIndexLimits(low, high), head[1] > '1');
      EXPECT_EQ(high, head[1] > '1' ? 10 : 0);
      EXPECT_EQ(calibrator.GetIndexOffset(), head[1] > '1' ? 7 : 0);
      const std::unique_ptr<CKWBData> data(calibrator.GetKWBData());
      EXPECT_TRUE(*data == (head[1] > '2' ? CKWBData({0.25, 1e-3}, 2.0, 1.0, 100.0, 2000.0, false)
                                          : CKWBData()));
    }
  }
}

TEST(CalibratorText, ReadsLinearConstantsOfAllVersions) {
  const std::string vectors = kVectors;
  for (const std::string& text :
       {"V1.0CLinearCalibrationConstants 1.5 0.25 " + vectors + "5 1 3 ",
        std::string("V2.0CLinearCalibrationConstants 1.5 0.25 5 V1.0VectorDouble 0  1 2 0 3 "),
        std::string("V3.0CLinearCalibrationConstants 1.5 0.25 5 ")}) {
    // The word behind the constants shows that exactly their own fields were read. One field too
    // few would leave a number here, and one too many would swallow the word.
    std::istringstream in(text + "next");
    CLinearCalibrationConstants constants;
    in >> constants;
    EXPECT_EQ(constants, LinearConstants(1.5, 0.25, 5)) << text;
    std::string next;
    in >> next;
    EXPECT_EQ(next, "next") << text;
  }
}

// Files of the first version were written by programs that left the end out.
TEST(CalibratorText, AcceptsEarlyEndOfFirstVersionOnly) {
  for (const std::string type : {"CTOFCalibrationConstants", "CLinearCalibrationConstants"}) {
    // The second letter of the class name tells the two types apart. Copy hands over a new object,
    // which the pointer owns.
    const std::unique_ptr<CCalibrationConstants> constants(
        type[1] == 'T' ? TOFConstants(0.0, 0).Copy() : LinearConstants(0.0, 0.0, 0).Copy());
    for (const std::string version : {"V1.0", "V2.0", "V3.0"}) {
      // Only the first number is there. Version 1 accepts that, while versions 2 and 3 answer with
      // 1103.
      std::istringstream in(version + type + " 12.5 ");
      EXPECT_EQ(CodeOf([&] { in >> *constants; }), version == "V1.0" ? 0 : 1103);
    }
  }
}

// Code 1102 stands for the calibrator's own fields, 1101 and 1104 come up while the KWB data is
// read, and 1103 for the constants. Only the first kind sets CALIBRATOR_EXCEPTION; after the
// others the error that was read from the text remains.
TEST(CalibratorText, FailsWithTheCodeOfWhatIsMissing) {
  const std::string head = "V3.0CCalibrator 1 1 0 0 0 0 ";
  const std::string constants = "V3.0CTOFCalibrationConstants 100 0.5 0 1e5 0 0 ";
  struct {
    std::string text;
    int code;
    int error;
  } cases[] = {
      {"V3.0CTOFCalibrationConstants", 0, CQTXError::QTX_OK},
      {"V3.0CCalibrator", 1102, CQTXError::CALIBRATOR_EXCEPTION},
      {"V3.0CCalibrator 1 x", 1102, CQTXError::CALIBRATOR_EXCEPTION},
      {"V3.0CCalibrator 1 1 0 0 ", 1102, CQTXError::CALIBRATOR_EXCEPTION},
      {"V3.0CCalibrator 99 1 0 0 ", 1102, CQTXError::CALIBRATOR_NOTINIT},
      {"V3.0CCalibrator 1 110 0 0 0 0 ", 1101, CQTXError::UNKNOWN},
      {"V3.0CCalibrator 1 105 0 0 0 0 ", 1101, CQTXError::CALIBRATOR_NOIMPLEMENTATION},
      {head + " V1.0CKWBData  Order 1 vCoeff V1.0VectorDouble -1 ", 1104, CQTXError::QTX_OK},
      {head + kEmptyKWBText, 1103, CQTXError::QTX_OK},
      {head + kEmptyKWBText + constants, 1103, CQTXError::QTX_OK},
      {"V4" + head.substr(2) + kEmptyKWBText + constants + constants + "end", 1102,
       CQTXError::CALIBRATOR_EXCEPTION},
  };
  for (const auto& c : cases) {
    // Starts with usable linear constants, so the first case also shows that a foreign tag leaves
    // the calibrator as it was.
    CCalibrator calibrator(LinearConstants(0.0, 1.0, 0));
    EXPECT_EQ(CodeOf([&] { ReadFrom(c.text, calibrator); }), c.code) << c.text;
    EXPECT_EQ(calibrator.GetCalibrationError(), c.error) << c.text;
  }
}

TEST(CalibratorText, TakesOverWhatStandsBeforeAFault) {
  CCalibrator calibrator(LinearConstants(0.0, 1.0, 0));
  calibrator.SetIndexLimits(3, 10);
  // The upper limit is unreadable. Offset 7 and lower limit 5 are already taken over, while the
  // upper limit keeps its earlier 10.
  EXPECT_EQ(CodeOf([&] { ReadFrom("V3.0CCalibrator 4 1 7 1 5 x", calibrator); }), 1102);
  int low = 0, high = 0;
  EXPECT_TRUE(calibrator.GetIndexLimits(low, high));
  EXPECT_EQ(calibrator.GetIndexOffset(), 7);
  EXPECT_EQ(low, 5);
  EXPECT_EQ(high, 10);
}

TEST(CalibratorText, OfAnEmptyCalibratorReadsAsDefaults) {
  CCalibrator read(LinearConstants(0.0, 1.0, 0));
  // The strategy is known but has no constants, so defaults are written. Read back they count as
  // constants, but as invalid ones, hence CALIBRATOR_DATAINVALID and no longer CALIBRATOR_NOTINIT.
  ReadFrom(TextOf(CCalibrator(CCalibrationConstants::TOF)), read);
  EXPECT_EQ(Current<CTOFCalibrationConstants>(read), CTOFCalibrationConstants());
  EXPECT_EQ(read.GetCalibrationError(), CQTXError::CALIBRATOR_DATAINVALID);

  std::string text = "old";
  // Unlike the stream operator, Serialize refuses an empty calibrator, and it leaves the old text
  // alone.
  EXPECT_EQ(CodeOf([&] { CCalibrator().Serialize(text); }), 1113);
  EXPECT_EQ(text, "old");
  ReadFrom(TextOf(CCalibrator()), read);
  EXPECT_TRUE(read == CCalibrator());
}

// Damaged texts end in one of the documented exceptions or give some calibrator.
TEST(CalibratorText, SurvivesDamage) {
  const std::string text =
      std::string("V4.0CCalibrator 1 1 0 1 3 10 ") +
      " V1.0CKWBData  Order 1 vCoeff V1.0VectorDouble 2 1 2  c2 2 c0 1 minMass "
      "1 maxMass 9 bUse 1 endCKWBData " +
      "V2.0CTOFCalibrationConstants 100 0.5 0 1e5 0 2 V1.0VectorDouble 1 5  1 "
      "2 0 3 V1.0CTOFCalibrationConstants 100 0.5 0 1e5 0 2 " +
      kVectors + "1 3 V4.0CCalibEnd";
  CCalibrator calibrator;
  // The undamaged text must be readable, or the damaged ones would prove little. An exception here
  // fails the test.
  ReadFrom(text, calibrator);

  std::vector<std::string> words;
  std::istringstream in(text);
  for (std::string word; in >> word;) words.push_back(word);
  for (std::size_t damaged = 0; damaged < words.size(); ++damaged) {
    // Covers a missing word, a negative count, a number too large for an int, a value that is not
    // a number, a misplaced tag and plain text.
    for (const char* word : {"", "-1", "99999999999999", "nan", "V1.0VectorDouble", "x"}) {
      std::string changed;
      for (std::size_t i = 0; i < words.size(); ++i)
        changed += (i == damaged ? word : words[i]) + " ";
      // The cut moves along with the damaged word, from an empty text at word 0 to nearly the
      // whole text at the last one.
      const std::string cut = changed.substr(0, changed.size() * damaged / words.size());
      for (const std::string& candidate : {changed, cut}) {
        CCalibrator target;
        const int code = CodeOf([&] { ReadFrom(candidate, target); });
        EXPECT_TRUE(code == 0 || (code >= 1101 && code <= 1104)) << candidate;
        // Whatever was read must still take a call without an exception or a crash.
        target.MassToIndex(500.0);
      }
    }
  }
}

TEST(CalibratorBlob, HasItsDocumentedForm) {
  // The old bytes must disappear, because Serialize replaces the content.
  Blob blob{1, 2, 3};
  CCalibrator(LinearConstants(1.0, 2.0, 5)).Serialize(blob);
  // Type 0x1002 with its low byte first, then flags of 0. Two doubles follow, so 0xBFAC stands at
  // byte 4 + 2 * 8 = 20, and the mode at byte 24.
  Blob expected{0x02, 0x10, 0, 0};
  AppendLittleEndian(expected, 1.0, 2.0, std::uint16_t{0xBFAC}, std::uint16_t{0}, std::int32_t{5},
                     Blob(16));
  EXPECT_EQ(blob, expected);

  CCalibrator(TOFConstants(100.0, 2)).Serialize(blob, 1, 2, 3, 4);
  // Four bytes of type and flags, then five doubles and four single bytes, which make 44, then the
  // same 24 bytes at the end as in the linear blob.
  EXPECT_EQ(blob.size(), 4u + 44 + 24);
  EXPECT_THAT(Blob(blob.begin(), blob.begin() + 4), ElementsAre(4, 0, 0, 0));
  // Passed as 1, 2, 3, 4 but stored as 1, 2, 4, 3: the MSMS level stands before the scan mode.
  EXPECT_THAT(Blob(blob.begin() + 44, blob.begin() + 48), ElementsAre(1, 2, 4, 3));

  // Linear constants have no form with these four values and give 1112.
  EXPECT_EQ(CodeOf([&] { CCalibrator(LinearConstants(1.0, 2.0, 5)).Serialize(blob, 1, 2, 3, 4); }),
            1112);
  CCalibrator(CCalibrationConstants::TOF).Serialize(blob);
  EXPECT_THAT(blob, ElementsAreArray(Blob(4, 0xFF)));
}

std::unique_ptr<CCalibrator> Read(const Blob& blob) {
  return std::unique_ptr<CCalibrator>(CCalibrator::Deserialize(blob));
}

TEST(CalibratorBlob, ReadsBackEveryType) {
  const CCalibrator linear(LinearConstants(1.0, 2.0, 5));
  const CCalibrator tof(TOFConstants(100.0, 2));
  Blob blob;
  linear.Serialize(blob);
  EXPECT_TRUE(*Read(blob) == linear);
  tof.Serialize(blob);
  EXPECT_TRUE(*Read(blob) == tof);
  EXPECT_FALSE(*Read(blob) == linear);
  // The flags start at 1, so that the 0 written by the call can be noticed.
  unsigned short type = 0, flags = 1;
  tof.SerializeToTeskQuickInfo(type, flags, blob);
  EXPECT_EQ(type, 1);
  EXPECT_EQ(flags, 0);
  // The variable blob now holds only the data behind type and flags, so both have to be passed
  // separately.
  const std::unique_ptr<CCalibrator> fromBlock(CCalibrator::Deserialize(type, flags, blob));
  EXPECT_TRUE(*fromBlock == tof);

  tof.Serialize(blob, 1, 2, 3, 4);
  EXPECT_TRUE(*Read(blob) == tof);
  const auto reference = CCalibratorImp::CreateFromBlob(blob);
  EXPECT_TRUE(reference->IsValid());
  // Each value comes back under its own name in spite of the swapped order in the blob.
  EXPECT_EQ(reference->GetScanMode(), 3);
  EXPECT_EQ(reference->GetMSMSLevel(), 4);

  CCalibrator corrected = tof;
  corrected.SetKWBData(CKWBData({0.0, 1.0, 1e-9}, 2.0, 1.0, 100.0, 2000.0, true));
  corrected.Serialize(blob);
  // Type and flags, five doubles, the fixed 40 bytes of the KWB record, its three coefficients,
  // and the closing 24 bytes: 132 in all.
  EXPECT_EQ(blob.size(), 4u + 40 + 40 + 24 + 24);
  EXPECT_TRUE(*Read(blob) == corrected);

  // The second blob is not the one written for no calibration, but its type 0xFFFF means the same
  // to the reader.
  for (const Blob& none : {Blob(4, 0xFF), Blob{0xFF, 0xFF, 0, 0}}) {
    EXPECT_EQ(Read(none)->GetStrategyID(), CCalibrationConstants::NO_CALIBRATION);
    EXPECT_EQ(Read(none)->GetCalibrationError(), CQTXError::CALIBRATOR_NOTINIT);
  }
}

TEST(CalibratorBlob, EndsWhereOlderAndNewerWritersEndIt) {
  const CCalibrator calibrator(LinearConstants(1.0, 2.0, 5));
  Blob blob;
  calibrator.Serialize(blob);
  Blob longer = blob;
  // Surplus bytes at the end are ignored.
  longer.resize(blob.size() + 5, 0xAB);
  EXPECT_TRUE(*Read(longer) == calibrator);
  // Ends right behind the two doubles, before 0xBFAC. The mode is then missing and reads as -1.
  blob.resize(20);
  EXPECT_EQ(Current<CLinearCalibrationConstants>(*Read(blob)), LinearConstants(1.0, 2.0, -1));
}

TEST(CalibratorBlob, FailsWithTheCodeOfWhatIsWrong) {
  Blob blob;
  CCalibrator(LinearConstants(1.0, 2.0, 5)).Serialize(blob);
  struct {
    std::size_t position;
    unsigned char value;
    int code;
  } cases[] = {{0, 5, 1109}, {2, 2, 1109}, {2, 1, 1106}, {20, 0, 1111}};
  for (const auto& c : cases) {
    Blob changed = blob;
    changed[c.position] = c.value;
    EXPECT_EQ(CodeOf([&] { Read(changed); }), c.code) << c.position;
  }
  // The joined bytes equal the blob for no calibration, but this overload does not look for it and
  // treats them as an unknown type.
  EXPECT_EQ(CodeOf([&] { delete CCalibrator::Deserialize(0xFFFF, 0xFFFF, {}); }), 1109);
}

TEST(CalibratorBlob, SurvivesDamage) {
  Blob blob{1, 0, 1, 0};
  AppendLittleEndian(blob, 100.0, 0.5, 0.0, 1e5, 0.0);
  // The record is appended here, whereas Serialize of a calibrator replaces what the blob held.
  // Flag 1 in the third byte above announces it.
  CKWBData({1.0, 2.0}, 2.0, 1.0, 100.0, 2000.0, true).Serialize(blob);
  AppendLittleEndian(blob, std::uint16_t{0xBFAC}, Blob(22));
  Read(blob);
  const auto check = [](const Blob& damaged) {
    // The calibrator lives until the end of the statement, so the conversion runs on a valid
    // object.
    const int code = CodeOf([&] { Read(damaged)->MassToIndex(500.0); });
    EXPECT_TRUE(code == 0 || code == 1106 || code == 1109 || code == 1111) << code;
  };
  for (std::size_t i = 0; i < blob.size(); ++i) {
    check(Blob(blob.begin(), blob.begin() + i));
    // Flips the lowest bit, the highest bit and then all bits of a byte, for small changes as well
    // as changes of sign or size.
    for (const int bits : {0x01, 0x80, 0xFF}) {
      Blob damaged = blob;
      damaged[i] ^= bits;
      check(damaged);
    }
  }
}

TEST(KWBDataRecord, HasItsDocumentedForm) {
  const CKWBData data({3.0, 4.0, 5.0}, 2.0, 1.0, 100.0, 2000.0, true);
  Blob blob;
  data.Serialize(blob);
  Blob expected;
  // The constructor takes 2.0 before 1.0, but the record stores 1.0 first. The 40 equals the size
  // of the part before the coefficients: four doubles, two flags, a 16-bit count and this 32-bit
  // number.
  AppendLittleEndian(expected, 1.0, 2.0, 100.0, 2000.0, true, false, std::uint16_t{3},
                     std::uint32_t{40}, 3.0, 4.0, 5.0);
  EXPECT_EQ(blob, expected);
  CKWBData read;
  // Returns the position behind the record, where a reader of the whole blob goes on.
  EXPECT_EQ(read.Deserialize(blob.begin(), blob.begin(), blob.end()), blob.end());
  EXPECT_TRUE(read == data);
  // The count is stored in 16 bits, which end at 65535, so one coefficient more must be refused
  // and not wrap to 0.
  const CKWBData tooLong(std::vector<double>(65536), 0.0, 0.0, 0.0, 1.0, true);
  EXPECT_EQ(CodeOf([&] { tooLong.Serialize(blob); }), 1105);

  std::stringstream text;
  text << data;
  text >> read;
  EXPECT_TRUE(read == data);
  std::istringstream other("V3.0CKWBData endCKWBData");
  EXPECT_EQ(CodeOf([&] { other >> read; }), 1101);
  // The flag was true before. After the failed read the old correction must not stay in use.
  EXPECT_FALSE(read.GetKWBUse());
}

TEST(CalibratorComparison, IgnoresSavedConstantsOnly) {
  const CCalibrator calibrator(TOFConstants(100.0, 2));
  CCalibrator other = calibrator;
  other.SaveCalibConstants();
  EXPECT_TRUE(other == calibrator);
  other.SetIndexOffset(1);
  EXPECT_TRUE(other != calibrator);
  // Starts again from an equal copy, so each check below depends on a single difference.
  other = calibrator;
  other.SetIndexLimits(0, 100);
  EXPECT_TRUE(other != calibrator);
  other = calibrator;
  // A correction that is not in use still makes a difference.
  other.SetKWBData(CKWBData({1.0}, 0.0, 0.0, 0.0, 1.0, false));
  EXPECT_TRUE(other != calibrator);
  // Without constants the strategy number does not count.
  EXPECT_TRUE(CCalibrator(CCalibrationConstants::TOF) == CCalibrator());
  EXPECT_TRUE(CCalibrator(CCalibrationConstants::TOF) != calibrator);
}

}  // namespace
}  // namespace ZELM::QTX
