#pragma once

#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/recalibration/internal/LogText.h"
#include "qtx/recalibration/internal/kwb/KWBSettings.h"
#include "qtx/recalibration/internal/kwb/SpotGrid.h"

namespace ZELM::QTX {

class CSpectraSeqAccess;

namespace internal {
struct SpotError;
}

// Finds the KWB correction of a time-of-flight instrument: the error that its masses have even
// after the best calibration, as a polynomial in the mass. It takes the spectra of many spots of a
// target that carry polypropylene glycol (PPG), or other calibrants of known masses:
//
//   #include "qtx/recalibration/ReCalibrationControl.h"
//   #include "qtx/spectraseq/PPGSSA.h"
//   #include "qtx/spectraseq/SpectraSeqAccess.h"
//
//   const CPPGSSA target("/data/target1", "", "", "1");  // with the folders A1, A2 and so on
//   CSpectraSeqAccess spots(&target, nullptr);
//   CKWBPolynomial generator;
//   generator.Set_GlobalMinMass(700.0);
//   std::string message;
//   if (generator.GenerateFromSSA(CKWBPolynomial::BRIMMEL_QZ, spots, deflectionMass, message) ==
//       CQTXError::QTX_OK) {
//     double c0, c2;
//     generator.Get_TOFCoefficients(c0, c2);
//     calibrator.SetKWBData(generator.Get_KWBData());
//
//     CReCalibrationControl control;  // calibrates every further spectrum with the same c2
//     control.Define_CalibData(control.THIRD_CONSTANT, c2);
//     control.Define_CalibFlag(control.KEEP_THIRD_CONSTANT, true);
//     control.Set_ReferenceMasses(control.INTERNAL_LIST, references);
//     control.Recalibrate(control.REFERENCES, masses, calibrator);
//   }
//
// Every spot is calibrated on its own, and the polynomial is fitted to what remains in all of them,
// in turn until it settles. It is meant to replace a correction that the spots were measured with.
//
// A polynomial follows only waves that are long beside its order. Where the error of an instrument
// has shorter ones, the mean error of the spots stays far above the scatter of their masses. Beyond
// its range there is no correction: leave two or three mass units between its ends and the masses
// that matter.
class CKWBPolynomial {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Vector = std::vector<double>;

  // The instrument decides the criteria. TARSYN has temperature-compensated calibrators, the others
  // of the Brimmel family plain TOF or TOF2 ones. The last two are calibrated by a few reference
  // masses, and one spot will do; a single spot that fails ends their generation.
  //
  // The fifth device, and the first four with ALL_SPOTS, know only the PPG series, whatever
  // reference masses they are given. A spot takes part with ten members of it.
  enum ID_DEVICE : int {
    BRIMMEL_QZ = 1,
    BRIMMEL_KJ = 2,
    BRIMMEL_WX = 3,
    BRIMMEL_ZEV = 4,
    BRIMMEL_ANY_SIGNALS = 5,
    TARSYN = 6,
    BRIMMEL_FEW_SIGNALS = 7,
  };
  // Which spots the polynomial is fitted to.
  enum ITERATION_MODE : int {
    ALL_SPOTS = 0,
    // A second generation takes only the spots that the first corrects best. Those with half as
    // many calibrants as the richest, or fewer, come last. The limit of the mean error becomes 20
    // ppm.
    BEST_SPOTS = 1,
    BEST_SPOTS_OWN_CRITERIA = 2,  // the devices 1 to 4 keep what Set_Criteria() was given
  };

  CKWBPolynomial();
  CKWBPolynomial(const CKWBPolynomial&) = delete;
  CKWBPolynomial& operator=(const CKWBPolynomial&) = delete;
  virtual ~CKWBPolynomial() = default;

  // The range of the masses that are used, 0 to 4000 unless set.
  void Set_GlobalMinMass(double mass) { m_settings.minMass = mass; }
  void Set_GlobalMaxMass(double mass) { m_settings.maxMass = mass; }
  // From 4 to 19, in place of that of the criteria.
  void Set_Order(unsigned int order);
  // How far off the masses of a spot may be; false for a value that is not positive.
  bool Set_InitialMassErrorPPM(double ppm);
  // The highest mean error of the spots that is accepted (20 ppm); has to be positive.
  void Set_RMSLimit(double ppm) {
    if (ppm > 0.0) m_settings.rmsLimit = ppm;
  }
  // ALL_SPOTS unless set. `spots` is the number of the best (8). With own criteria these have to
  // allow as few.
  void Set_IterationMode(ITERATION_MODE mode, unsigned int spots);
  // A generation sets these for its device, except as BEST_SPOTS_OWN_CRITERIA says. The window
  // around a reference mass is in mass units. A spot counts with minSignalsPerSpot calibrants, and
  // a reference mass extends the range of the polynomial when it is found in minSignalsInFit spots.
  // Without the search, the quadratic term is that of the first spot.
  void Set_Criteria(unsigned int order, double searchTolerancePPM, double massWindow,
                    unsigned int minSpots, unsigned int minSignalsPerSpot,
                    unsigned int minSignalsInFit, bool searchC2);
  unsigned int Get_MinSignalsPerSpot(ID_DEVICE device) const;
  // Uses of each spot only the calibrants around the start mass that follow each other without a
  // gap: of maxGapLow below lowMass, of maxGapMid up to highMass, and of maxGapHigh above. Off by
  // default.
  void Set_CheckMassDistance(bool isOn, double startMass, double lowMass, double highMass,
                             double maxGapLow, double maxGapMid, double maxGapHigh);

  // The spots, by rows from 'A' to 'P' and columns; all 384 unless set. The folder of one is
  // directory/<chip prefix><row><column><extension>.
  void Set_SpotData(const std::vector<char>& rows, const std::vector<int>& columns) {
    m_grid.Select(rows, columns);
  }
  void Set_PathInfo(const std::string& directory, const std::string& extension);
  // Takes the peaks of a spot from the peak.dat in its folder, where there is one. This cannot be
  // switched off again.
  void Set_UsePeakFile(bool use) { m_usesPeakFiles |= use; }

  // A generation writes KWBPoly<text>.out and .log into the working directory, unless that is
  // switched off. The write levels from 6 to 10 add ever more files of intermediate results. They
  // also write into the folders of the spots, where they replace a peak.dat.
  void Set_WriteFiles(bool writes) { m_writesFiles = writes; }
  void Set_OFileExt(const std::string& text) { m_settings.fileExtension = text; }
  void Set_WriteLevel(int level) {
    if (level >= 0) m_settings.writeLevel = level;
  }

  // The generations give QTX_OK or a code KWBPOLYNOMIAL_..., and a short message. With too few
  // spots (NOSPFAILED) or too large an error (RMSFAILED) there is a polynomial nevertheless.
  //
  // From PPG spectra in acquisition folders, or in a sequence. The lowest mass is raised for good
  // to 1.4 times the mass below which the instrument deflects ions. The bodies are in spectraseq/.
  ERRORCODES Generate(ID_DEVICE device, const std::string& directory, const std::string& extension,
                      const std::string& chipPrefix, const std::string& processingNumber,
                      double deflectionMass, std::string& message);
  ERRORCODES GenerateFromSSA(ID_DEVICE device, const CSpectraSeqAccess& spots,
                             double deflectionMass, std::string& message);
  // From the flight times and intensities of the peaks of each spot. Spots whose calibrator is null
  // are left out, and the deflection mass is not used.
  ERRORCODES GenerateFromRawLists(ID_DEVICE device, const std::vector<Vector>& rawLists,
                                  const std::vector<Vector>& intensityLists,
                                  const std::vector<CCalibrator*>& calibrators,
                                  const Vector& referenceMasses, double deflectionMass,
                                  std::string& message);

  // The result. The polynomial gives measured minus true mass, and its coefficients start with the
  // constant; c0 and c2 are the time offset and the quadratic term that go with it.
  const CKWBData& Get_KWBData() const { return m_KWBData; }
  void Get_KWBPolynomial(double& lowMass, double& highMass, unsigned int& order,
                         Vector& coefficients) const;
  void Get_TOFCoefficients(double& c0, double& c2) const;
  // The errors of the spots in ppm; -1 before the first generation.
  double Get_MeanSpotError() const { return m_spotErrors.mean; }
  void Get_MeanSpotError(double& mean, double& min, double& max) const;
  // Of all generations so far.
  void Get_LogString(std::string& text) const { text = m_log.Text(); }

 private:
  using Spots = std::vector<internal::CalibrantSpot>;
  using SpotErrors = std::vector<internal::SpotError>;

  // What a generation works on.
  struct Input {
    ID_DEVICE device;
    Spots spots;
    Vector references;  // ascending
    bool doSizesMatch = true;
  };

  Spots GeneratePeakLists(const CSpectraSeqAccess& spectra);

  ERRORCODES GenerateFromMassLists(const Input& input, std::string& message);
  SpotErrors LocalErrors(const Input& input, const SpotErrors& errors);
  Spots BestSpots(const Input& input, const SpotErrors& localErrors);
  void ReportBestSpots(const SpotErrors& localErrors, const SpotErrors& errors);
  ERRORCODES Finish(ERRORCODES result, const std::string& message);
  void WriteFile(const char* suffix, const internal::LogText& text) const;

  // KWBPolynomial_Generation.cpp
  ERRORCODES GenerateFromMassListsInternal(const Input& input, std::string& message,
                                           SpotErrors& errors);
  ERRORCODES CheckInput(const Input& input);
  void ChooseCriteria(ID_DEVICE device);
  void ReportPolynomial(ID_DEVICE device);
  void WriteSpotFiles(const Spots& spots, const SpotErrors& errors) const;
  ERRORCODES Judge(const SpotErrors& errors, std::string& message);

  internal::KWBSettings m_settings;
  internal::SpotGrid m_grid;
  bool m_isOrderSet = false;
  ITERATION_MODE m_iterationMode = ALL_SPOTS;
  unsigned int m_bestSpots = 8;
  bool m_usesPeakFiles = false;
  bool m_writesFiles = true;

  CKWBData m_KWBData;
  internal::ErrorPolynomial m_polynomial;
  double m_c0 = 0.0;
  double m_c2 = 0.0;
  struct {
    double mean = -1.0;
    double min = -1.0;
    double max = -1.0;
  } m_spotErrors;
  static constexpr int kDigits = 18;
  internal::LogText m_log{kDigits};
  internal::LogText m_resultText{kDigits};
};

}  // namespace ZELM::QTX
