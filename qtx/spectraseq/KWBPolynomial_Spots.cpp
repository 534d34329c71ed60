// The members of CKWBPolynomial that turn the spectra of spots into their PPG signals.

#include <algorithm>
#include <optional>

#include "qtx/foundation/internal/Files.h"
#include "qtx/foundation/internal/NumberText.h"
#include "qtx/foundation/internal/TaggedText.h"
#include "qtx/kirn/KirnParameter.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/recalibration/KWBPolynomial.h"
#include "qtx/recalibration/internal/kwb/PPGSignals.h"
#include "qtx/spectraseq/PPGSSA.h"
#include "qtx/spectraseq/SpectraSeqAccess.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Vector = std::vector<double>;

// Of the command-line tool that hosts build around the generator.
constexpr const char* kUsage =
    "GenerateKWBPolynomial: Generate the KWB polynomial\n"
    "Usage:\n"
    "  GenerateKWBPolynomial directory  extension UsePeakListFile(opt.)   KWBFileName(opt.) "
    "dMinMass(opt.) dMaxMass(opt.) writeLevel(opt.) fileExt(opt.) order (opt.) spotsName deviceID "
    "deflMass\n"
    "Description:\n"
    "  - all data below the directory are scanned according to spots.txt + extension\n"
    "  - if (UsePeakListFile==1) read peaklist from peak.dat, otherwise use KIRN\n"
    "  - if (KWBFileName) is given, the polynomial is used as an initial guess (otherwise 0)\n"
    "  - if dMinMass is given, only masses greater than dMinMass are used (700 suggested) \n"
    "  - if dMaxMass is given, only masses less than dMaxMass are used (3760 suggested)\n"
    "  - if writeLevel>0 is given several output file are produced\n"
    "  - if fileExt is given, it is addad to the names of the auxiliary file\n"
    "  - if order is given, order is set (otherwise 15)\n"
    "  - if spotName is given, only spots from file (A 1 1 etc.) are considered\n"
    "  - if deviceID (1 QZ, 2 KJ, 3 WX, 4 ZEV) is given it is used\n"
    "  - if deflMass is given, 1.4*deflMass is used as globalMinMass if larger than before\n"
    "  - a recalibration is applied using PPG masses\n"
    "  - a polynom fit is done for the differences\n"
    "Output:\n"
    "  - (minMass, maxMass, coefficients) on cout: to be copied into new polynom-file\n"
    "  - funcDiff.dat  (x, oldPolynom, newPolynom)\n";

// The order of the fields is also the order of the columns in peak.dat. WritePeaks unpacks them by
// position and PeakFinder fills them by position, so moving a field changes both without an error
// from the compiler.
struct Peak {
  double mass;
  double intensity;
  double goodness;
  double width;
};

// By ascending mass; none when the finder fails.
std::vector<Peak> PeakFinder(Vector& masses, Vector& intensities, const CCalibrator& calibrator) {
  CKirnParameter settings;
  settings.Set_Calibrator(calibrator);
  settings.Set_KindOfSpectrum(CKirnParameter::SPECTRUM_TOF);
  settings.Set_FlatnessBaseline(0.2);
  settings.Set_AdditionalVectorsIntoResults(false);
  settings.Set_MaxNumberOfPeaks(20000);
  settings.Set_MaxNumberOfPeaksCriteria(CKirnParameter::SORT_GOODNESS_DESC);
  settings.Set_ThreshSN(5.0);
  settings.Set_GoodnessThreshold(100.0);
  settings.Set_RemoveFragments(false);
  // The first block, C 3 H 6 O, is the repeating unit of PPG, the substance whose signals are
  // picked out of these peaks afterwards.
  settings.Set_BuildingBlockStrings({"C 3 H 6 O", "Na 1 H 2 O 1"});
  settings.Set_ChargeLimit(1);

  int error = CQTXError::QTX_OK;
  CFinderBase finder(CFinderBase::KIRN_FINDER);
  CKirnResult patterns;
  // Each step runs only if the one before it succeeded. The caller gets no code, and sees a
  // failure as a spectrum without peaks.
  finder.SetParameter(settings, error);
  if (error == CQTXError::QTX_OK) finder.Detect(&masses, &intensities, error);
  if (error == CQTXError::QTX_OK) finder.GetResult(patterns, error);
  if (error != CQTXError::QTX_OK) return {};

  // GenerateFromSSA takes the last mass of a spot as its heaviest, which rests on this order.
  patterns.Sort(CKirnParameter::SORT_MASS_ASC);
  std::vector<Peak> peaks;
  for (const tagKirnFinderResult& pattern : patterns.GetResultRef()) {
    peaks.push_back({pattern.m_dMass, pattern.m_dIntensity, pattern.m_dGoodness, pattern.m_dWidth});
  }
  return peaks;
}

// Up to the first record that is not complete; nothing when there is no such file.
std::optional<std::vector<Peak>> ReadPeaks(const std::string& name) {
  std::ifstream file = OpenForReading(name.c_str());
  if (!file.is_open()) return std::nullopt;
  std::vector<Peak> peaks;
  // A peak is added in the step of the loop, after the check for failure, so a partial record
  // never gets in: two full records and three more numbers give two peaks.
  for (Peak peak = {};; peaks.push_back(peak)) {
    ReadText(file, peak.mass, peak.intensity, peak.goodness, peak.width);
    if (file.fail()) return peaks;
  }
}

// Peak files are read back by later runs, so digits lost here would shift the masses that these
// work with.
std::string Exact(double value) { return FormatDouble(value, 18); }

void WritePeaks(const std::string& name, const std::vector<Peak>& peaks) {
  std::ofstream file = OpenForWriting(name.c_str());
  for (const auto& [mass, intensity, goodness, width] : peaks) {
    file << Exact(mass) << ' ' << Exact(intensity) << ' ' << Exact(goodness) << ' ' << Exact(width)
         << '\n';
  }
}

void WriteSpectrum(const std::string& name, const Vector& x, const Vector& y) {
  std::ofstream file = OpenForWriting(name.c_str());
  // Stops at the end of the shorter vector; five masses with four intensities give four lines.
  for (std::size_t i = 0; i < std::min(x.size(), y.size()); ++i)
    file << Exact(x[i]) << ' ' << Exact(y[i]) << '\n';
}

}  // namespace

// A spot that cannot be read, or has no PPG signal, stays without a calibrator. Spectra beyond the
// grid have no folder for their files.
CKWBPolynomial::Spots CKWBPolynomial::GeneratePeakLists(const CSpectraSeqAccess& spectra) {
  unsigned int count = 0;
  spectra.Get_NumOfSpectra(count);
  // One entry for each spectrum, including those that cannot be read, so that the position of a
  // spot is also its index.
  Spots spots(count);
  Vector x, y;
  for (unsigned int i = 0; i < count; ++i) {
    CalibrantSpot& spot = spots[i];
    spot.index = i;
    // Must be new for each spot: a reader that knows no calibration may leave it untouched, and
    // the spot would then inherit the one before. The vectors can be shared because a load
    // replaces their contents.
    CCalibrator calibrator;
    ISpectraSeqAccess::E_TypeOfSpectrum type;
    if (spectra.Get_Spectrum(i, x, y, calibrator, type) != CQTXError::QTX_OK) continue;

    // Both writes below test this local level instead of the setting, so a spot beyond the grid is
    // treated as level 0.
    const int writeLevel = m_grid.Has(i) ? m_settings.writeLevel : 0;
    const std::string peakFile = m_grid.Folder(i) + "/peak.dat";
    if (writeLevel >= KWBSettings::kWritesEverything)
      WriteSpectrum(m_grid.Folder(i) + "/data.dat", x, y);
    // No file and an empty file are different: without a file the finder runs, while an empty one
    // counts as a list with no peaks. A list that was read is not written again.
    auto peaks = m_usesPeakFiles && m_grid.Has(i) ? ReadPeaks(peakFile) : std::nullopt;
    if (!peaks) {
      peaks = PeakFinder(x, y, calibrator);
      if (writeLevel >= KWBSettings::kWritesPeaks) WritePeaks(peakFile, *peaks);
    }
    for (const Peak& peak : *peaks) {
      spot.masses.push_back(peak.mass);
      spot.intensities.push_back(peak.intensity);
    }
    // Shortens both vectors in place, so they have to be filled in step. Goodness and width are no
    // longer needed from here on.
    ReduceToPPGSignals(m_settings, spot.masses, spot.intensities);
    m_log.Line(m_grid.Name(i), "  size=", spot.masses.size());
    // The calibrator marks a spot as usable, so it is set after the reduction, when it is known
    // whether signals are left.
    if (!spot.masses.empty()) spot.calibrator = calibrator;
  }
  return spots;
}

CQTXError::ERRORCODES CKWBPolynomial::GenerateFromSSA(ID_DEVICE device,
                                                      const CSpectraSeqAccess& spots,
                                                      double deflectionMass, std::string& message) {
  constexpr double kClearanceOfDeflection = 1.4;
  // Has to come before the peak lists, whose reduction reads these settings. With a minimum of
  // 700, a deflection mass of 600 raises it to 840, while 400 gives 560 and leaves it at 700. The
  // raised limit stays in the settings for later calls.
  m_settings.minMass = std::max(m_settings.minMass, kClearanceOfDeflection * deflectionMass);
  m_log.Write(kUsage);
  // The references stay empty at first, because how far they must reach is known only from the
  // heaviest signal in the spots.
  Input input = {device, GeneratePeakLists(spots), {}};
  double heaviest = 0.0;
  for (const CalibrantSpot& spot : input.spots) {
    // The test for empty lists is needed because back() on an empty vector is undefined. When no
    // spot has signals, heaviest stays 0.
    if (!spot.masses.empty()) heaviest = std::max(heaviest, spot.masses.back());
  }
  input.references = PPGReferenceMasses(m_settings, heaviest);
  return GenerateFromMassLists(input, message);
}

CQTXError::ERRORCODES CKWBPolynomial::Generate(ID_DEVICE device, const std::string& directory,
                                               const std::string& extension,
                                               const std::string& chipPrefix,
                                               const std::string& processingNumber,
                                               double deflectionMass, std::string& message) {
  Set_PathInfo(directory, extension);
  m_grid.chipPrefix = chipPrefix;
  CPPGSSA folders(directory, extension, chipPrefix, processingNumber);
  // Copied after the path and the prefix are set, so that the reader and the peak files written
  // later go by the same grid.
  folders.m_grid = m_grid;
  // Gets the address of the folders, which are declared first and therefore destroyed last.
  CSpectraSeqAccess spots(&folders, nullptr);
  spots.Initialize(0);
  return GenerateFromSSA(device, spots, deflectionMass, message);
}

}  // namespace ZELM::QTX
