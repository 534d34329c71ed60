/*
 * Holds the peak lists and axes behind the numbered cases. Some peaks are generated from short
 * lists of centres, areas, sigmas and taus. Others come from tables of centre, area and height,
 * from which the sigma is derived. BuildTestCase finds the entry for the number of the object and
 * copies it into the members, leaving the positions of the axis to the constructor.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "qtx/chromatography/internal/SimuSpectrum.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;
using Peaks = std::vector<CSimuSpectrum::Peak>;

// About 2.5066, the area of a Gaussian with height 1 and sigma 1. In general the area is this
// number times sigma times height. Measured solves that for sigma and Peak::Height for the height,
// so both must use the same constant.
const double kAreaOfUnitGaussian = std::sqrt(2.0 * std::numbers::pi);

// The order of the fields is that of the columns in the tables below. The area has to be in units
// of height times those of the centre, or the derived sigma does not fit the axis.
struct MeasuredPeak {
  double centre, area, height;
};

// The first row gives a sigma of 3337011 / (2.5066 * 386657), about 3.44. The rows ascend in time,
// and a test compares them with found peaks index by index, so a new row belongs in its place.
constexpr MeasuredPeak kIonCurrent[] = {
    {434.34, 3337011, 386657},     {523.5, 15433264, 1067753},    {689.1, 20091508, 1210580},
    {744.6, 52342340, 2565208},    {890.04, 32669738, 1958924},   {1002.84, 33326131, 2557812},
    {1096.86, 35960948, 2879618},  {1163.94, 52648925, 4495336},  {1344.18, 73020222, 7763715},
    {1391.04, 67640781, 6436565},  {1552.8, 69704722, 4706106},   {1672.14, 100228953, 5531631},
    {1801.44, 141896494, 6448279}, {2018.46, 122109285, 4474405}, {2200.92, 147044773, 4886539},
    {2343.66, 118184080, 4970145}};
// The first row gives a sigma of 134 / (2.5066 * 10), about 5.35. With heights this small, a
// change of 1 in the height moves the sigma by up to a tenth.
constexpr MeasuredPeak kAbsorbance[] = {
    {436.26, 134, 10},    {745.98, 1349, 60},  {890.76, 2042, 118},  {1003.74, 4663, 314},
    {1097.58, 759, 60},   {1165.5, 540, 43},   {1345.74, 1648, 166}, {1391.82, 2399, 227},
    {1555.02, 1930, 131}, {1673.46, 1284, 73}, {1800.66, 1718, 78},  {2016.24, 479, 18},
    {2201.76, 720, 22},   {2344.5, 1702, 65}};
// A test counts on 43 rows. The axis of case 18 ends at 0.2111 + 721 * 3.32027, about 2394.1. The
// last centre, 2387.58, is less than two sigmas away from that, so a part of this peak falls off
// the axis.
constexpr MeasuredPeak kSurveyScans[] = {
    {416.22, 140407, 34541},      {613.2, 492569, 26778},       {660.06, 250874, 28974},
    {697.4, 23863238, 2745639},   {743.24, 3379194, 436111},    {793.91, 13497350, 2020084},
    {826.74, 201416, 25177},      {883.31, 256005, 33092},      {926.33, 999352, 108204},
    {973.21, 248724, 38405},      {1010.64, 33451773, 4434450}, {1048.69, 1928479, 297278},
    {1092.51, 2546238, 322822},   {1136.45, 771971, 109401},    {1184.14, 962256, 148853},
    {1234.49, 4995689, 599947},   {1266.82, 52639847, 5862003}, {1309.41, 1595412, 186283},
    {1363.47, 33518006, 4372111}, {1409.28, 7952094, 1087822},  {1448.77, 29475839, 3297593},
    {1491.07, 4625403, 711209},   {1530.21, 63848416, 6772206}, {1572.72, 4904777, 576414},
    {1625.22, 1790502, 232024},   {1666.05, 15243982, 1914396}, {1707.77, 2746145, 423218},
    {1745.38, 12090210, 1293131}, {1798.73, 1769995, 256111},   {1840.87, 48348452, 5549913},
    {1885.26, 20838807, 2936479}, {1928.54, 38667289, 4754145}, {1971.31, 1075699, 133727},
    {2023.76, 295100, 33722},     {2065.1, 28985500, 3361998},  {2108.63, 3980986, 492448},
    {2145.67, 395432, 43888},     {2191.92, 736191, 93022},     {2234.16, 1571587, 211285},
    {2278.83, 7015716, 851695},   {2321.16, 268553, 37884},     {2365.62, 2548921, 259271},
    {2387.58, 2248899, 234119}};
// A test counts on 90 rows. The axis of case 19 ends near 2396.1, little more than one sigma
// behind the last centre, so this peak is cut off as well.
constexpr MeasuredPeak kFragmentScans[] = {
    {789.54, 10061, 1984},      {829.86, 373144, 53201},    {885.72, 436437, 58002},
    {900.84, 357435, 39790},    {922.52, 952814, 107671},   {936.11, 1117246, 132700},
    {952.28, 17971, 2789},      {974.31, 55819, 8296},      {990.77, 85475, 12934},
    {1004.9, 210309, 30460},    {1023.05, 560196, 72152},   {1040.76, 153354, 23699},
    {1058.57, 128864, 18504},   {1074.0, 1381134, 174158},  {1092.06, 388909, 43939},
    {1108.12, 19178, 2804},     {1130.33, 46494, 5461},     {1147.41, 233272, 33033},
    {1166.84, 858825, 108031},  {1178.98, 407313, 53702},   {1198.79, 96230, 11604},
    {1212.57, 97103, 10437},    {1235.6, 97160, 10825},     {1249.04, 1808339, 209504},
    {1267.14, 54012, 8406},     {1287.72, 27283, 3080},     {1305.66, 257463, 37235},
    {1322.37, 1922656, 246211}, {1337.24, 112609, 15134},   {1352.5, 466188, 60553},
    {1369.78, 35313, 4205},     {1387.85, 197457, 26770},   {1409.21, 1123329, 174044},
    {1421.92, 111987, 11963},   {1443.32, 88805, 12616},    {1459.93, 1197503, 130212},
    {1475.0, 1358170, 160515},  {1493.34, 1847822, 260113}, {1512.38, 26489, 3834},
    {1531.03, 60655, 6990},     {1546.24, 992972, 132320},  {1561.8, 90761, 10082},
    {1580.99, 1922656, 224764}, {1595.1, 228558, 34048},    {1611.8, 32692, 3633},
    {1634.36, 1922656, 309303}, {1650.52, 755506, 100278},  {1667.58, 48849, 7351},
    {1682.83, 1351046, 166933}, {1704.77, 159007, 21988},   {1721.17, 800105, 124295},
    {1737.73, 26725, 3962},     {1756.58, 22147, 3111},     {1774.66, 124901, 18513},
    {1786.32, 68935, 7986},     {1803.24, 1381248, 183315}, {1826.63, 1325315, 181997},
    {1839.01, 161218, 24061},   {1859.14, 19970, 3105},     {1878.8, 84264, 10289},
    {1892.47, 73664, 11180},    {1913.05, 1922656, 241687}, {1924.84, 58294, 7063},
    {1948.24, 277274, 32757},   {1963.39, 69607, 8674},     {1978.3, 54309, 8174},
    {1995.48, 1922656, 257531}, {2015.42, 483705, 52450},   {2030.96, 80055, 10845},
    {2047.82, 1235774, 136091}, {2065.08, 99107, 12338},    {2084.37, 299618, 41991},
    {2097.85, 53426, 8074},     {2118.9, 23818, 3595},      {2136.85, 88327, 10064},
    {2153.22, 1004285, 146343}, {2170.65, 706965, 106610},  {2191.12, 50661, 5804},
    {2208.73, 888487, 120729},  {2220.0, 262452, 28658},    {2238.66, 1155391, 169287},
    {2260.3, 21993, 2993},      {2277.62, 1013686, 111132}, {2294.55, 718466, 84837},
    {2307.31, 134367, 19548},   {2328.4, 420676, 58772},    {2341.25, 1922656, 234523},
    {2361.98, 291198, 32522},   {2379.0, 36544, 7426},      {2392.86, 1411936, 202763}};

Peaks Measured(std::span<const MeasuredPeak> measured) {
  Peaks peaks;
  // Heights must not be 0, as they are divisors. The tau is not given and keeps its default of 0,
  // so these peaks have no tail.
  for (const auto& [centre, area, height] : measured)
    peaks.push_back({centre, area, area / (kAreaOfUnitGaussian * height)});
  return peaks;
}

// For nine peaks.
Values Steps(double first, double step) {
  // Steps(110, 10) gives 110, 120 and so on up to 190, and Steps(1.0, 0.2) gives 1.0 to 2.6.
  Values values(9);
  for (std::size_t k = 0; k < values.size(); ++k) values[k] = first + step * k;
  return values;
}

// A list that is shorter than that of the centres is repeated.
Peaks Synthetic(const Values& centres, const Values& areas, const Values& sigmas,
                const Values& taus = {0.0}) {
  Peaks peaks;
  for (std::size_t k = 0; k < centres.size(); ++k) {
    // The remainder starts a shorter list again: with taus {0.0, 3.0} the first peak has no tail,
    // the second has 3.0, the third none. A list with one value applies it to all peaks. An empty
    // list is not allowed, since the remainder would divide by 0. The values must follow the order
    // of the fields in Peak.
    peaks.push_back(
        {centres[k], areas[k % areas.size()], sigmas[k % sigmas.size()], taus[k % taus.size()]});
  }
  return peaks;
}

// The axis has its last point at xStart + (points - 1) * xStep, which is 200 for case 1.
struct TestCase {
  int id;
  const char* description;
  double xStart, xStep;
  unsigned int points;
  Peaks peaks;
};

// The numbers have gaps and serve as keys, not as positions in the list. Each must occur once,
// because the search takes the first match. In case 3 some sigmas, such as 0.1, are far below the
// step of 1, so those peaks show up in hardly more than one point.
std::vector<TestCase> TestCases() {
  return {
      {0, "No peaks (900)", 1.0, 1.0, 100, {}},
      {1, "XValues are equidistant, Areas and Sigmas are constant (100)", 1.0, 1.0, 200,
       Synthetic(Steps(110, 10), {500}, {0.8})},
      {2, "XValues equidistant, Area is constant, Sigma increases linearly (101)", 1.0, 1.0, 200,
       Synthetic(Steps(110, 10), {500}, Steps(1.0, 0.2))},
      {3, "XValues equidistant, Area is constant, Sigmas are accidentally (109)", 1.0, 1.0, 200,
       Synthetic(Steps(110, 10), {500}, {0.2, 5.0, 1.0, 0.3, 2.0, 2.0, 0.1, 2.0, 2.5})},
      {4, "XValues equidistant, Areas increases linearly, Sigma is constant (110)", 1.0, 1.0, 200,
       Synthetic(Steps(110, 10), Steps(50, 100), {0.7})},
      {5, "XValues equidistant, Areas are accidentally, Sigma is constant (190)", 1.0, 1.0, 120,
       Synthetic(Steps(30, 10), {50, 1000, 300, 100, 600, 400, 10, 500, 600}, {0.7})},
      {6, "XValue distances are getting closer, Areas and Sigmas are constant (500)", 1.0, 1.0, 100,
       Synthetic({2, 16, 28, 39, 49, 58, 66, 73, 78, 83}, {500}, {0.7})},
      {7, "XValue distances are accidentally, Areas and Sigmas are constant (700)", 1.0, 1.0, 100,
       Synthetic({3, 13, 17, 29, 41, 43, 50, 57, 65, 85}, {500}, {0.7})},
      {11, "XValues are equidistant, Areas and Sigmas are constant, Taus not 0 (100)", 1.0, 1.0,
       100, Synthetic(Steps(5, 10), {500}, {0.7}, {2.0})},
      {12, "XValues equidistant, Area is constant, Sigma increases linearly, Taus not 0  (101)",
       1.0, 1.0, 100, Synthetic(Steps(10, 10), {500}, Steps(1.0, 0.2), {2.0})},
      {15,
       "XValues equidistant, Area is constant, Sigma increases linearly, Taus of odds not 0  (101)",
       1.0, 1.0, 100, Synthetic(Steps(10, 10), {500}, Steps(1.0, 0.2), {0.0, 3.0})},
      {16, "APPI004 TIC.dat", 0.251, 0.6123504, 4600, Measured(kIonCurrent)},
      {17, "APPI004 UV 360.dat", 0.0, 0.2912, 9685, Measured(kAbsorbance)},
      {18, "BCP100 1000 All MS.dat bzw. BCP100 1000 All MS PeakList.txt", 0.2111, 3.32027, 722,
       Measured(kSurveyScans)},
      {19, "BCP100 1000 All MSn.dat bzw. BCP100 1000 All MS PeakList.txt", 20.1474, 3.599956, 661,
       Measured(kFragmentScans)},
  };
}

}  // namespace

// Undoes the division in Measured, so a tabulated peak gets its height back. An area of 500 with
// sigma 0.8 gives about 249.3.
double CSimuSpectrum::Peak::Height() const { return area / (kAreaOfUnitGaussian * sigma); }

bool CSimuSpectrum::BuildTestCase() {
  const std::vector<TestCase> cases = TestCases();
  const auto found = std::ranges::find(cases, m_spectrumID, &TestCase::id);
  // Leaves the members at their defaults. The empty axis is what later makes the writing methods
  // return early.
  if (found == cases.end()) return false;
  // The pointer outlives the local list because the descriptions are string literals.
  m_description = found->description;
  m_xStart = found->xStart;
  m_xStep = found->xStep;
  // Sets the length only. The constructor sizes the other curves by it and then fills in the
  // positions.
  m_x.resize(found->points);
  m_peaks = found->peaks;
  return true;
}

}  // namespace ZELM::QTX
