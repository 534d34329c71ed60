/*
 * Builds artificial spectra from a list of known peaks, and writes them and their parts to text
 * files. The constructor loads a numbered case and lays out a regular axis. From there the pure
 * curve is calculated first, because the height of the baseline depends on it, and the noisy curve
 * starts from the sum of both. The curves share the index of the axis, and one work vector holds
 * the result of the last combination.
 */
#include "qtx/chromatography/internal/SimuSpectrum.h"

#include <algorithm>
#include <functional>
#include <iostream>

#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/numerics/functions/Spline.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

// The nodes of a curve, from 0 to 1 in both directions.
struct Shape {
  // Both lists need the same length, as each position belongs to one height.
  Values along, up;
};

// Also the number of the last shape, and so the upper limit in ShapeOf.
constexpr int kRise = 6;

// Types count from 1, so type 3 takes shapes[2]. Any other number gives three nodes of height 0,
// and thus a flat curve.
Shape ShapeOf(int type) {
  const Values three = {0, 0.5, 1}, five = {0, 0.3, 0.5, 0.8, 1};
  const Shape shapes[] = {
      {three, {0, 1, 0}},
      {three, {1, 0, 1}},
      {five, {0.3, 1, 0.4, 0.3, 0.2}},
      {five, {0.2, 0.3, 0.4, 1, 0.2}},
      {five, {0.3, 1, 0.4, 0.8, 0.2}},
      {{0, 0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1},
       {0, 0.08, 0.12, 0.2, 0.32, 0.5, 0.62, 0.65, 0.71, 0.88, 1}},
  };
  return type >= 1 && type <= kRise ? shapes[type - 1] : Shape{three, {0, 0, 0}};
}

// The natural spline through a shape that spans the axis.
Values Curve(Shape shape, const Values& x, double height) {
  if (x.empty()) return {};
  // On an axis from 1 to 200 the node at 0.5 moves to 100.5.
  for (double& u : shape.along) u = x.front() + (x.back() - x.front()) * u;
  for (double& v : shape.up) v *= height;
  Values curvatures, y(x.size());
  CSpline().xy_spline(shape.along, shape.up, CSpline::kNaturalEnd, CSpline::kNaturalEnd,
                      curvatures);
  CSpline().xy_splint(shape.along, shape.up, curvatures, x, y);
  return y;
}

// Computes a operation b in that order, which matters for a difference. The copy of b also
// receives the result.
template <class Operation>
Values Combined(const Values& a, Operation operation, Values b) {
  std::ranges::transform(a, b, b.begin(), operation);
  return b;
}

// Gives 0 for an empty list or one with negative values only.
double Highest(const Values& values) {
  return values.empty() ? 0.0 : std::max(0.0, std::ranges::max(values));
}

void AddPeak(const CSimuSpectrum::Peak& peak, CSimuSpectrum::ConstIterator x,
             CSimuSpectrum::Iterator y, int count) {
  // The tailed function takes the area, the plain Gaussian the height that follows from area and
  // sigma.
  if (peak.tau > 0.0) {
    CSpectrumFunction::EMGaussian(x, y, count, peak.centre, peak.sigma, peak.tau, peak.area, true,
                                  0);
  } else {
    CSpectrumFunction::Gaussian(x, y, count, peak.centre, peak.sigma, peak.Height(), true, 0);
  }
}

std::string Suffix(int number) { return "_" + std::to_string(number); }
// A string cannot be built from a null pointer, so null counts as empty text and leaves the
// underscore alone.
std::string Suffix(const char* text) { return "_" + std::string(text != nullptr ? text : ""); }

}  // namespace

CSimuSpectrum::CSimuSpectrum(int spectrumID, CQTXError::ERRORCODES& error)
    : m_spectrumID(spectrumID) {
  if (!BuildTestCase()) error = CQTXError::CSIMUSPECTRUM_ID_WRONG;
  // BuildTestCase has given m_x its length but no positions yet. The other curves take that length
  // here, and RegularAxis reads it before the assignment below. With an unknown number all of them
  // stay empty.
  m_pure = m_baseLine = m_noisy = m_work = Values(m_x.size());
  m_x = RegularAxis();
}

Values CSimuSpectrum::RegularAxis() const {
  Values x(m_x.size());
  // Multiplying by the index keeps rounding errors from adding up. Only length, start and step are
  // used, so the regular positions can be had again after the axis was warped.
  for (std::size_t i = 0; i < x.size(); ++i) x[i] = m_xStart + i * m_xStep;
  return x;
}

// The areas stay, so the peaks become plain Gaussians. A pure spectrum that was calculated before
// does not change.
void CSimuSpectrum::ResetPeaks() {
  for (Peak& peak : m_peaks) peak.tau = 0.0;
}

void CSimuSpectrum::AddPeaks(ConstIterator x, Iterator y, int count) const {
  for (const Peak& peak : m_peaks) AddPeak(peak, x, y, count);
}

void CSimuSpectrum::CalculateBaseLine(int type) {
  // With a highest pure value of 1000, the top node of a hill lies at 100. Before the pure
  // spectrum is calculated the height is 0, and so is the baseline.
  m_baseLine = Curve(ShapeOf(type), m_x, Highest(m_pure) / 10.0);
}

void CSimuSpectrum::CalculateNoisySpectrum(double sigmaAbs, double sigmaRel, double countFactor) {
  // Starting again from the sum keeps the noise of an earlier call out of this one.
  m_noisy = Combined(m_pure, std::plus(), m_baseLine);
  m_functions.NoiseToData(m_noisy, sigmaAbs, sigmaRel, countFactor);
}

double CSimuSpectrum::GetMaximumWithBaseLine() const {
  return Highest(Combined(m_pure, std::plus(), m_baseLine));
}

void CSimuSpectrum::WarpXValues() {
  constexpr double kJitter = 2.0;
  if (m_x.empty()) return;
  const Values regular = RegularAxis();
  // The rise maps each regular position to a new one between about 0 and the last position. Values
  // already calculated keep their index and so move with the axis.
  m_x = Curve(ShapeOf(kRise), regular, regular.back());
  m_functions.NoiseToData(m_x, kJitter, 0.0, 0.0);
  // The jitter can swap neighbours, and the axis has to ascend.
  std::ranges::sort(m_x);
}

std::string CSimuSpectrum::Announce(const char* label, const char* prefix,
                                    const std::string& suffix) const {
  // Case 1 with prefix "sp_pb" and suffix "_1" gives "sp_pb1_1.dat".
  const std::string name = prefix + std::to_string(m_spectrumID) + suffix + ".dat";
  std::cout << label << name << '\n';
  return name;
}

void CSimuSpectrum::Write(const char* label, const char* prefix, const std::string& suffix,
                          const Values& values) const {
  if (m_x.empty()) return;
  WriteDump(Announce(label, prefix, suffix).c_str(),
            [&](std::ostream& file) { WriteColumns(&file, values); });
}

void CSimuSpectrum::WriteIndividualPeaks() {
  if (m_x.empty()) return;
  WriteDump(Announce("File with Set of invid. Peaks  = ", "sp_ip", "").c_str(),
            [&](std::ostream& file) {
              for (const Peak& peak : m_peaks) {
                // AddPeak adds to what is there, so without this each block would also contain the
                // peaks before it.
                std::ranges::fill(m_work, 0.0);
                AddPeak(peak, m_x.begin(), m_work.begin(), m_x.size());
                WriteColumns(&file, m_work);
              }
            });
}

void CSimuSpectrum::WritePureSpectrum() const {
  Write("File of pure Spectrum          = ", "sp_ps", "", m_pure);
}

void CSimuSpectrum::WritePureBaseLine(int type) const {
  Write("File of pure BaseLine          = ", "sp_pb", Suffix(type), m_baseLine);
}

void CSimuSpectrum::WritePureNoise(const char* kind) {
  m_work = Combined(m_noisy, std::minus(), m_pure);
  Write("File of pure Noise             = ", "sp_pn", Suffix(kind), m_work);
}

void CSimuSpectrum::WriteSpectrumWithBaseLine(int type) {
  m_work = Combined(m_pure, std::plus(), m_baseLine);
  Write("Spectrum File with BaseLine    = ", "sp_sb", Suffix(type), m_work);
}

void CSimuSpectrum::WriteSpectrumWithNoise(const char* kind) const {
  Write("Spectrum File with Noise       = ", "sp_sn", Suffix(kind), m_noisy);
}

void CSimuSpectrum::WriteSpectrumWithBaseLineAndNoise(const char* kind) {
  m_work = Combined(m_baseLine, std::plus(), m_noisy);
  Write("Spectrum BaseLine Noise File   = ", "sp_bn", Suffix(kind), m_work);
}

void CSimuSpectrum::WriteWorkVector(const char* fileName) const {
  if (!m_x.empty()) WriteDump(fileName, [&](std::ostream& file) { WriteColumns(&file, m_work); });
}

void CSimuSpectrum::WriteColumns(std::ostream* out, const Values& values) const {
  if (out == nullptr || m_x.empty()) return;
  out->precision(kAllDigits);
  // Stops at the shorter list. The empty line after the loop separates blocks, as for the
  // individual peaks.
  for (std::size_t i = 0; i < std::min(m_x.size(), values.size()); ++i)
    *out << m_x[i] << "  " << values[i] << '\n';
  *out << '\n';
}

}  // namespace ZELM::QTX
