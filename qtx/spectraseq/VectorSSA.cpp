/*
 * Keeps each run as a vector of spectra whose position is the index that the loads take. The
 * reading of times and points is shared by CVectorSSA and CVectorLineSSA through two templates.
 * CVectorPeakListSSA holds every spectrum twice, as a sorted peak list of its own and as plain
 * points in a CVectorSSA, and index i must mean the same spectrum in both.
 */
#include "qtx/spectraseq/VectorSSA.h"

namespace ZELM::QTX {
namespace {

// A template because each class has its own private Spectrum struct. It needs nothing of it but a
// member called time.
template <class Spectrum>
CQTXError::ERRORCODES LoadTimes(const std::vector<Spectrum>& spectra, std::vector<double>& times) {
  times.clear();
  for (const Spectrum& spectrum : spectra) times.push_back(spectrum.time);
  return CQTXError::QTX_OK;
}

// Needs the members x and y of the struct. On a bad index the outputs stay as they were.
template <class Spectrum>
CQTXError::ERRORCODES LoadPoints(const std::vector<Spectrum>& spectra, unsigned int i,
                                 std::vector<double>& x, std::vector<double>& y) {
  if (i >= spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  x = spectra[i].x;
  y = spectra[i].y;
  return CQTXError::QTX_OK;
}

}  // namespace

CQTXError::ERRORCODES CVectorSSA::Add_Spectrum(const double& time, const std::vector<double>& x,
                                               const std::vector<double>& y) {
  return Add_Spectrum(time, x, y, CCalibrator());
}

CQTXError::ERRORCODES CVectorSSA::Add_Spectrum(const double& time, const std::vector<double>& x,
                                               const std::vector<double>& y,
                                               const CCalibrator& calibrator) {
  // Checked before anything is stored, so a refused spectrum takes up no index and those after it
  // move up.
  if (x.size() != y.size()) return CQTXError::SPECTRASEQACCESS_ARRAYSIZE;
  m_spectra.push_back({time, x, y, calibrator});
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVectorSSA::Load_tValues(std::vector<double>& times) const {
  return LoadTimes(m_spectra, times);
}

CQTXError::ERRORCODES CVectorSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                std::vector<double>& y) const {
  return LoadPoints(m_spectra, i, x, y);
}

CQTXError::ERRORCODES CVectorSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                std::vector<double>& y, CCalibrator& calibrator,
                                                E_TypeOfSpectrum& type) const {
  // LoadPoints checks the index as well, but the calibrator is read before it is called.
  if (i >= m_spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  calibrator = m_spectra[i].calibrator;
  type = m_type;
  return LoadPoints(m_spectra, i, x, y);
}

CQTXError::ERRORCODES CVectorLineSSA::Add_Spectrum(
    const double& time, const std::vector<double>& masses, const std::vector<double>& intensities,
    const std::vector<double>& areas, const std::vector<double>& snRatios,
    const std::vector<double>& widths, const CCalibrator& calibrator) {
  // Only these two lengths are compared. Areas, ratios and widths are stored at the length they
  // have, and come back at that length.
  if (masses.size() != intensities.size()) return CQTXError::SPECTRASEQACCESS_ARRAYSIZE;
  // The values follow the order of the members of Spectrum, with widths before snRatios, and not
  // that of the parameters. All are vectors of double, so the compiler would accept a swap without
  // a word.
  m_spectra.push_back({time, masses, intensities, areas, widths, snRatios, calibrator});
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVectorLineSSA::Load_tValues(std::vector<double>& times) const {
  return LoadTimes(m_spectra, times);
}

CQTXError::ERRORCODES CVectorLineSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                    std::vector<double>& y, CCalibrator& calibrator,
                                                    E_TypeOfSpectrum& type) const {
  if (i >= m_spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  calibrator = m_spectra[i].calibrator;
  type = LINE_SPECTRUM;
  return LoadPoints(m_spectra, i, x, y);
}

CQTXError::ERRORCODES CVectorLineSSA::Load_Spectrum(
    unsigned int i, std::vector<double>& x, std::vector<double>& intensities,
    std::vector<double>& areas, std::vector<double>& widths, std::vector<double>& snRatios,
    std::vector<double>& extra, CCalibrator& calibrator, E_TypeOfSpectrum& type) const {
  if (i >= m_spectra.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  areas = m_spectra[i].areas;
  widths = m_spectra[i].widths;
  snRatios = m_spectra[i].snRatios;
  extra.clear();
  // Naming the class bypasses virtual dispatch, so an override in a derived class does not change
  // what is loaded here. This call also sets the type to LINE_SPECTRUM.
  return CVectorLineSSA::Load_Spectrum(i, x, intensities, calibrator, type);
}

CQTXError::ERRORCODES CVectorLineSSA::Clear() {
  m_spectra.clear();
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVectorPeakListSSA::Add_Spectrum(const double& time,
                                                       const CPeakFinderResult& peaks,
                                                       const CCalibrator& calibrator) {
  // Copied from the caller's list, before the stored copy is sorted. Peaks given at masses 300 and
  // 100 therefore stay 300, 100 in m_lines and become 100, 300 in m_peakLists.
  std::vector<double> x(peaks.Size()), y(peaks.Size());
  for (unsigned int k = 0; k < x.size(); ++k) {
    x[k] = peaks.Get_XValue(k);
    y[k] = peaks.Get_Intensity(k);
  }
  m_peakLists.push_back(peaks);
  // When sorting or storing the points throws, the list just added is taken out again. Otherwise
  // m_peakLists would be one longer than m_lines, and later indexes would pair a list with the
  // calibrator of another spectrum. The returned code needs no such care: x and y are equally
  // long, so m_lines does not refuse them.
  try {
    m_peakLists.back().Sort(CPeakOrder::SORT_MASS_ASC);
    return m_lines.Add_Spectrum(time, x, y, calibrator);
  } catch (...) {
    m_peakLists.pop_back();
    throw;
  }
}

CQTXError::ERRORCODES CVectorPeakListSSA::Add_Spectrum(const double& time,
                                                       const CPeakFinderResult& peaks) {
  return Add_Spectrum(time, peaks, CCalibrator());
}

CQTXError::ERRORCODES CVectorPeakListSSA::Load_Spectrum(unsigned int i,
                                                        CPeakFinderResult& peaks) const {
  if (i >= m_peakLists.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  peaks = m_peakLists[i];
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CVectorPeakListSSA::Load_Spectrum(unsigned int i, CPeakFinderResult& peaks,
                                                        CCalibrator& calibrator,
                                                        E_TypeOfSpectrum& type) const {
  // The points are loaded only to get the calibrator and type that m_lines keeps with them. They
  // are then dropped, and the sorted list with the same index is returned instead.
  std::vector<double> x, y;
  const ERRORCODES error = m_lines.Load_Spectrum(i, x, y, calibrator, type);
  return error == CQTXError::QTX_OK ? CVectorPeakListSSA::Load_Spectrum(i, peaks) : error;
}

}  // namespace ZELM::QTX
