/*
 * Reads columns of numbers, and spectra with their calibrators, from text, binary, export and
 * JCAMP-DX files. Plain columns pass block by block through ReadColumns; the export and JCAMP-DX
 * files are loaded whole and parsed by a cursor that only moves forward, so fields must be taken
 * in the order of the file. Readers with a calibrator hand it over after the data are read, so a
 * failure while reading leaves the caller's calibrator alone, though the vectors may have changed.
 */
#include <algorithm>
#include <cstring>
#include <iostream>
#include <numeric>
#include <span>

#include "qtx/calibration/HalvornCalibrationConstants.h"
#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/datainput/DataInput.h"
#include "qtx/datainput/internal/ReaderOutput.h"
#include "qtx/datainput/internal/TextReader.h"
#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/PlainNumbers.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Column = std::vector<double>;

// Deals the numbers of a block out to the columns in turn. False when the numbers have ended.
bool DealNumbers(std::string_view block, std::span<Column* const> columns, std::size_t& next) {
  // The caller keeps next between blocks, so a record may be split over two of them. With two
  // columns, a block holding 1 2 3 leaves next at 1, and the following number goes to the second
  // column.
  TextReader text(block);
  while (const auto number = text.Number()) {
    if (text.AtEnd()) return false;  // the file ends with it, perhaps cut short
    columns[next]->push_back(*number);
    if (++next == columns.size()) next = 0;
  }
  // A block that is used up lets the caller go on with the next one; anything left is no number,
  // such as a heading, and ends the reading.
  return text.AtEnd();
}

int ReadColumns(TextBlocks& file, std::span<Column* const> columns) {
  constexpr double kSpareRoom = 1.1;
  for (Column* column : columns) column->clear();
  std::size_t next = 0;
  std::string_view block = file.Next();
  if (!columns.empty() && DealNumbers(block, columns, next)) {
    // The rest of the file will be much like its first block.
    const double blocks = file.FileSize() / (block.size() + 1.0);
    // The 1 added to the block size avoids a division by zero for an empty file. With 1,000,000
    // bytes in the file, 99,999 in the first block and 1000 values in a column, there are 10
    // blocks, and room for about 11,000 values is reserved. A column that needs more still grows.
    for (Column* column : columns) column->reserve(kSpareRoom * blocks * column->size());
    do block = file.Next();
    while (!block.empty() && DealNumbers(block, columns, next));
  }
  return file.IsGood() ? CQTXError::QTX_OK : CQTXError::TESTIO_FILEOPEN;
}

// Only complete records stay.
int ReadRecords(const char* fileName, std::initializer_list<Column*> columns) {
  TextBlocks file(fileName);
  if (!file.IsGood()) return CQTXError::TESTIO_FILEOPEN;
  const int error = ReadColumns(file, columns);
  // The last column is filled last in each record, so its size is the number of complete ones.
  // With three values in x and two in y, x is cut to two.
  for (Column* column : columns) column->resize((*std::rbegin(columns))->size());
  return error;
}

// A file that cannot be read counts as empty text, so callers have a single failure to test.
std::optional<CCalibrator> ReadCalibrator(const char* fileName) {
  const std::string file = ReadTextFile(fileName).value_or("");
  return ParseCalibrator(TextReader(file).Field(",").value_or(""));
}

// The fields of a "YX Ascii Export". After the first one that is missing it is no longer good.
class ExportFields {
 public:
  explicit ExportFields(std::string_view text) : m_text(text) {}

  bool IsGood() const { return m_isGood; }

  // Once a field is missing, m_isGood stays false. Callers can therefore read several fields and
  // ask IsGood once before using them. It tells that the fields were there, not that they held
  // numbers.
  std::string_view Next(std::string_view ends) {
    const auto field = m_text.Field(ends);
    m_isGood = m_isGood && field;
    return field.value_or("");
  }
  std::string_view Echo() {
    const std::string_view field = Next(",");
    if (m_isGood) std::cout << "read >" << field << "<\n";
    return field;
  }
  double Number(std::string_view ends, const char* label) {
    return Printed(label, NumberIn(Next(ends)));
  }
  int Count(std::string_view ends, const char* label) {
    m_text.SkipBlanks();
    return Printed(label, SaturatingCast<int>(NumberIn(Next(ends))));
  }

 private:
  template <class T>
  T Printed(const char* label, T value) const {
    const PlainNumbers plain(std::cout);
    if (m_isGood) std::cout << label << value << '\n';
    return value;
  }

  TextReader m_text;
  bool m_isGood = true;
};

// What follows the time of a line spectrum.
bool ReadLineSpectrum(ExportFields& fields, Column& masses, Column& intensities) {
  constexpr int kOtherFields = 5;
  for (int i = 0; i < kOtherFields; ++i) fields.Echo();
  fields.Number("-", "startmass =");
  fields.Number(",", "endmass =");
  const int count = fields.Count(",\n", "numberOfLines =");
  for (int i = 0; i < count && fields.IsGood(); ++i) {
    const bool isLast = i + 1 == count;
    // The last pair runs to the end of the line, which puts the cursor at the time of the next
    // spectrum. With a count of 3 the fields end with a comma, a comma and a line end.
    const std::string_view field = fields.Next(isLast ? "\n" : ",");
    if (isLast && fields.IsGood()) std::cout << "last values " << field << '\n';
    TextReader pair(field);
    // Declarators are initialised from left to right, so the mass is taken first.
    const auto mass = pair.Number(), intensity = pair.Number();
    if (!mass || !intensity) return false;
    masses.push_back(*mass);
    intensities.push_back(*intensity);
  }
  // A negative count skips the loop and would otherwise pass as a spectrum without lines.
  return count >= 0 && fields.IsGood();
}

struct JCampHeader {
  double megahertz = 0.0, firstX = 0.0, deltaX = 0.0, points = 0.0;

  // Takes the header off the text.
  explicit JCampHeader(std::string_view& text) {
    const std::pair<const char*, double*> keys[] = {{"##.OBSERVE FREQUENCY=", &megahertz},
                                                    {"##FIRSTX=", &firstX},
                                                    {"##DELTAX=", &deltaX},
                                                    {"##NPOINTS=", &points}};
    // Stops behind the ##XYDATA= line, so the text left to the caller starts with the first data
    // line. Numbers whose key does not occur stay 0, and a repeated key keeps its last value.
    while (!text.empty()) {
      const std::string_view line = TakeLine(text);
      if (ValueOfKey(line, "##XYDATA=")) break;
      for (const auto& [key, number] : keys) {
        if (const auto value = ValueOfKey(line, key)) *number = NumberIn(*value);
      }
    }
  }

  // With firstX 4000, deltaX -2 and 400 MHz, point 0 lies at 4000 / 400 = 10 ppm and point 100 at
  // 3800 / 400 = 9.5.
  double ShiftOf(int point) const { return (point * deltaX + firstX) / megahertz; }
};

}  // namespace

int read_ascii(const char* fileName, unsigned int columnCount, std::vector<Column>& columns) {
  TextBlocks file(fileName);
  if (!file.IsGood()) return CQTXError::TESTIO_FILEOPEN;
  columns.resize(columnCount);
  std::vector<Column*> outputs;
  // The pointers are taken after the resize, which may move the columns.
  for (Column& column : columns) outputs.push_back(&column);
  return ReadColumns(file, outputs);
}

int read_xascii(const char* fileName, Column& x) { return ReadRecords(fileName, {&x}); }
int read_xyascii(const char* fileName, Column& x, Column& y) {
  return ReadRecords(fileName, {&x, &y});
}
int read_xyzascii(const char* fileName, Column& x, Column& y, Column& z) {
  return ReadRecords(fileName, {&x, &y, &z});
}

int get_AsciiHalvorn(const char* fileName, Column* masses, Column* intensities,
                     CCalibrator** calibrator) {
  if (AnyIsNull(masses, intensities, calibrator) ||
      read_xyascii(fileName, *masses, *intensities) != CQTXError::QTX_OK || masses->empty())
    return CQTXError::TESTIO_FILEOPEN;
  CHalvornCalibrationConstants constants;
  constants.m_dMassAtZero = masses->front();
  constants.m_dMassPerRaw = StepBetween(masses->front(), masses->back(), masses->size());
  // One raw unit is one point, so the mass per raw unit is the step between neighbouring points.
  constants.m_dPointsPerRaw = 1.0;
  return HandOver(CCalibrator(constants), calibrator);
}

int get_AsciiHalvornQuadr(const char* fileName, Column* masses, Column* intensities,
                          CCalibrator** calibrator) {
  constexpr int kQuadraticBaseMode = 2;
  if (const auto error = get_AsciiHalvorn(fileName, masses, intensities, calibrator);
      error != CQTXError::QTX_OK)
    return error;
  std::vector<int> indices(masses->size());
  std::iota(indices.begin(), indices.end(), 0);
  // The linear calibrator has been handed over by now and is fitted in place, so the caller owns
  // one also when an error code comes back.
  return (*calibrator)->Calibrate(indices, *masses, kQuadraticBaseMode)
             ? CQTXError::QTX_OK
             : (*calibrator)->GetCalibrationError();
}

int get_AsciiOTOF(const char* fileName, Column* masses, Column* intensities,
                  CCalibrator** calibrator) {
  if (AnyIsNull(masses, intensities, calibrator) ||
      read_xyascii(fileName, *masses, *intensities) != CQTXError::QTX_OK || masses->empty())
    return CQTXError::TESTIO_FILEOPEN;
  const CTOFCalibrationConstants orthogonal(7368.0, 0.5, 202.3626, 389499.2386, 0.0032);
  return HandOver(CCalibrator(orthogonal), calibrator);
}

int get_AsciiAny(const char* baseName, Column* masses, Column* intensities,
                 CCalibrator** calibrator) {
  if (AnyIsNull(baseName, masses, intensities, calibrator)) return CQTXError::TESTIO_FILEOPEN;
  const std::string base = baseName;
  if (const auto error = read_xyascii((base + ".dat").c_str(), *masses, *intensities);
      error != CQTXError::QTX_OK)
    return error;
  // By now the data are in the outputs, and they stay there when the calibrator cannot be read.
  const auto stored = ReadCalibrator((base + ".Calibrator").c_str());
  return stored ? HandOver(*stored, calibrator) : CQTXError::TESTIO_FILEOPEN;
}

int get_BinaryAny(const char* dataFileName, const char* calibratorFileName, Column* masses,
                  Column* intensities, CCalibrator** calibrator) {
  constexpr std::size_t kMostPoints = 1'000'000;
  if (AnyIsNull(dataFileName, masses, intensities, calibrator)) return CQTXError::TESTIO_FILEOPEN;
  const auto bytes = ReadFile(dataFileName);
  if (!bytes) {
    std::cerr << "Can't open binary file: " << dataFileName << '\n';
    return CQTXError::IOTOF_LOADSPEC;
  }
  // The division drops an incomplete value at the end: 20 bytes give 2 doubles.
  const std::size_t count = std::min(bytes->size() / sizeof(double), kMostPoints);
  const auto stored = ReadCalibrator(calibratorFileName);
  if (count == 0 || !stored) return CQTXError::TESTIO_FILEOPEN;
  intensities->resize(count);
  std::memcpy(intensities->data(), bytes->data(), count * sizeof(double));
  FillMasses(*stored, count, *masses);
  return HandOver(*stored, calibrator);
}

int get_YXAsciiPSD(const char* fileName, Column* masses, Column* intensities,
                   CCalibrator** calibrator) {
  constexpr int kLeadingFields = 6;
  const auto file = ReadTextFile(fileName);
  if (!file || AnyIsNull(masses, intensities, calibrator)) return CQTXError::TESTIO_FILEOPEN;
  ExportFields fields(*file);
  for (int i = 0; i < kLeadingFields; ++i) fields.Echo();
  const double first = fields.Number("-", "start ="), last = fields.Number(",", "end =");
  const int count = fields.Count("/", "datasize =");
  const double statedStep = NumberIn(fields.Next(","));
  if (!fields.IsGood() || count < 1) return CQTXError::TESTIO_FILEOPEN;
  // The step follows from the range and the count; the one stated in the file is only printed
  // beside it. From 500 to 2000 with 1501 points it is 1.
  const double step = StepBetween(first, last, count);
  const PlainNumbers plain(std::cout);
  std::cout << "dm1, dm2 =" << step << ' ' << statedStep << '\n';

  masses->clear();
  intensities->clear();
  for (int i = 0; i < count; ++i) {
    const double intensity = NumberIn(fields.Next(","));
    if (!fields.IsGood()) return CQTXError::TESTIO_FILEOPEN;
    // Computed from the index, so rounding errors do not add up from point to point.
    masses->push_back(first + i * step);
    intensities->push_back(intensity);
  }
  return HandOver(CCalibrator(CLinearCalibrationConstants(first, step)), calibrator);
}

int get_YXAsciiLinesChromatogram(const char* fileName, Column* times, std::vector<Column>* masses,
                                 std::vector<Column>* intensities) {
  const auto file = ReadTextFile(fileName);
  if (!file || AnyIsNull(times, masses, intensities)) return CQTXError::TESTIO_FILEOPEN;
  times->clear();
  masses->clear();
  intensities->clear();
  for (ExportFields fields(*file);;) {
    const double time = NumberIn(fields.Echo());
    // A missing time is the regular end of the run, whereas a spectrum that breaks off after its
    // time is a failure.
    if (!fields.IsGood()) return CQTXError::QTX_OK;
    // Filled apart and moved in when complete, which keeps the three outputs at the same length.
    Column x, y;
    if (!ReadLineSpectrum(fields, x, y)) return CQTXError::TESTIO_FILEOPEN;
    times->push_back(time);
    masses->push_back(std::move(x));
    intensities->push_back(std::move(y));
  }
}

int get_NMRJCampDX(const char* fileName, Column* shifts, Column* intensities,
                   CCalibrator** calibrator) {
  constexpr int kValuesOnALine = 4;
  const auto file = ReadTextFile(fileName);
  if (!file || AnyIsNull(shifts, intensities, calibrator)) return CQTXError::TESTIO_FILEOPEN;
  std::string_view text = *file;
  const JCampHeader header(text);
  const int count = SaturatingCast<int>(header.points);
  // The shifts are divided by the frequency, so 0, infinity and nan are refused.
  if (count < 1 || !std::isnormal(header.megahertz)) return CQTXError::TESTIO_FILEOPEN;

  intensities->clear();
  // Only full lines are read: a count of 10 takes 2 lines with 8 values, and the resize below adds
  // two zeros.
  for (int lines = count / kValuesOnALine; lines > 0; --lines) {
    TextReader line(TakeLine(text));
    line.Number();  // the position
    for (int i = 0; i < kValuesOnALine; ++i) {
      const auto value = line.Number();
      if (!value) return CQTXError::TESTIO_FILEOPEN;
      intensities->push_back(*value);
    }
  }
  intensities->resize(count);
  shifts->resize(count);
  // With the numbers given at ShiftOf and 101 points, index 0 gets 9.5 and index 100 gets 10. The
  // calibrator below agrees: it starts at 9.5 and rises by 2 / 400 = 0.005 for each index.
  for (int i = 0; i < count; ++i) (*shifts)[i] = header.ShiftOf(count - 1 - i);
  const CCalibrator even(
      CLinearCalibrationConstants(shifts->front(), -header.deltaX / header.megahertz));
  HandOver(even, calibrator);
  // The calibrator is handed over before its error is asked for, so the caller owns it even with
  // an error code.
  return even.GetCalibrationError();
}

}  // namespace ZELM::QTX
