#pragma once

#include <optional>
#include <string>
#include <vector>

#include "qtx/calibration/CalibPeak.h"
#include "qtx/calibration/Calibrator.h"
#include "qtx/recalibration/Calibrant.h"
#include "qtx/recalibration/internal/LogText.h"

namespace ZELM::QTX {

class CPeakFinderResult;

// Corrects the masses of a peak list by reference masses, or by what is known of peptide masses in
// general, and refits the calibrator that they were measured with:
//
//   CReCalibrationControl control;
//   control.Set_ReferenceMasses(CReCalibrationControl::INTERNAL_LIST, {842.5094, 2211.1040});
//   control.Set_InitialMassErrorPPM(200.0);     // how far off the masses may be
//   control.Set_MinNumberOfCalibPoints(2, 10);  // both references have to be found
//   if (control.Recalibrate(CReCalibrationControl::REFERENCES, masses, calibrator) ==
//       CReCalibrationControl::kRecalibrated) {
//     Report(masses, calibrator);  // both are corrected now
//   } else {
//     Complain(control.Get_FailingCriterion(), control.ReCalibLog());  // both are as they were
//   }
//
// A recalibration assigns measured masses to calibrants within a window, fits the calibrator to
// these pairs, computes all masses anew, and repeats this with a smaller window, so that peaks that
// only happened to lie near a calibrant drop out.
//
// Masses should ascend; windows are in ppm. Make a control for each task: it keeps its settings and
// lists from call to call, and some modes change them.
class CReCalibrationControl {
 public:
  // What the masses are corrected by.
  enum ENUM_RECAL_MODE : int {
    // By the reference masses. The first form always checks how far the masses move.
    REFERENCES_CHECKED = 2,
    REFERENCES = 4,
    // By the projections of the masses (CProtSelfCalibration), or a projection list that was set.
    // 60 peptides leave some 20 ppm, also where the masses were better before. The robust forms
    // leave outliers out; the last pins the third constant, in later calls too.
    PROJECTIONS = 5,
    PROJECTIONS_ROBUST = 0,
    PROJECTIONS_ROBUST_CHECKED = 3,
    PROJECTIONS_ROBUST_PINNED = 7,
    // The masses become their projections, and no calibrator is needed. A peptide lies some 40 ppm
    // from its projection, and at times 100, so this does not improve masses that are better.
    NEAREST_PROJECTIONS_ONLY = 1,
    FOLLOWING_PROJECTIONS_ONLY = 9,
    // Tries seven ways and keeps the plausible one with the best Scoring(). Sets the mass ranges,
    // the start mass and the way in which the window shrinks, for later calls too.
    BEST_METHOD = 8,
    NO_RECALIBRATION = 6,
  };
  // The result state, which Recalibrate() returns.
  static constexpr int kFailed = 0;
  static constexpr int kRecalibrated = 1;
  static constexpr int kRecalibratedIteratively = 2;  // of BEST_METHOD, by the reference masses

  // Why there was no recalibration.
  enum ENUM_ERROR_RESULT : int {
    NO_FAILURE = 0,
    MASS_MOVED_TOO_FAR = 1,
    NO_ITERATION = 2,  // also an unknown mode, or masses that the new calibrator does not give
    TOO_FEW_CALIBRANTS = 3,
    NO_USABLE_CALIBRATOR = 4,
    NO_VALID_METHOD = 5,
    FIT_FAILED = 6,
  };
  // The lists of calibrants that a control holds.
  enum ENUM_REFMASS_ID : int {
    INTERNAL_LIST = 0,    // masses known to be in the spectrum
    PROJECTION_LIST = 1,  // made from the masses, unless it is set
    ACTIVE_LIST = 2,      // for queries: the one of these two that the last recalibration used
    CONTROL_LIST = 3,     // only assigned afterwards, to judge the result
  };
  // How masses are projected; CProtSelfCalibration explains it.
  enum ENUM_PROJECTION_MODE : int {
    // The three for peptides project the masses before the first of 4000 or more.
    PROJECT_ON_NOMINAL_GRID = 1,
    PROJECT_ON_STATISTICS = 2,
    PROJECT_ON_PEG = 3,
    PROJECT_ON_PPG = 4,
    PROJECT_BY_WALK = 5,
  };
  // Whether a fit is refused that moves a mass by more than the initial mass error.
  enum ENUM_ERROR_MODE : int { CHECK_MASS_SHIFT = 0, ACCEPT_ANY_MASS_SHIFT = 1 };
  // The kinds of substitute calibrators, and the constant that can be kept from fits.
  enum ENUM_CALIBRATOR_ID : int { LINEAR_CALIBRATOR = 0, TOF_CALIBRATOR = 1 };
  enum ENUM_CALIB_DATA : int { THIRD_CONSTANT = 0 };
  enum ENUM_CALIB_FLAG : int { KEEP_THIRD_CONSTANT = 0 };
  // Instruments differ in the mass range over which they are calibrated.
  enum ID_DEVICE : int { STANDARD_DEVICE = 0, WIDE_RANGE_DEVICE = 3 };

  CReCalibrationControl() = default;
  CReCalibrationControl(const CReCalibrationControl&) = delete;
  CReCalibrationControl& operator=(const CReCalibrationControl&) = delete;

  // The calibrants of a list. Masses of 1e-6 and less in size are dropped; calibrants that were
  // there keep their probabilities. False for ACTIVE_LIST.
  bool Set_ReferenceMasses(ENUM_REFMASS_ID list, const std::vector<double>& masses);
  void Set_Calibrants(ENUM_REFMASS_ID list, const std::vector<CCalibrant>& calibrants);

  // The calibrator of the masses. After one that cannot convert, the control refuses all work.
  void Set_Calibrator(const CCalibrator& calibrator);
  // A substitute for masses whose calibrator is not known, such as those of a list from a file.
  void Set_VirtualCalibrator(ENUM_CALIBRATOR_ID kind);

  // The window starts at the initial error (320 ppm) and shrinks by the damping factor (0.5), in up
  // to 5 iterations, down to 30 ppm for reference masses and 50 ppm for projections. A fit needs 1
  // reference mass or 10 projections. A calibrant that is missing takes the nearest peak within the
  // window for itself. It is left out when its error is far from those of the others, which takes
  // two right ones at least, and more right than wrong ones. So in crowded spectra set windows that
  // fit the instrument: some 50 ppm, down to 2, for ICR.
  void Set_InitialMassErrorPPM(double window) { m_initialWindow = window; }
  double Get_InitialMassErrorPPM() const { return m_initialWindow; }
  void Set_DampingFactor(double factor) { m_dampingFactor = factor; }
  void Set_NumberOfIterations(unsigned int iterations, double finalWindowOfReferences,
                              double finalWindowOfProjections);
  void Set_MinNumberOfCalibPoints(unsigned int references, unsigned int projections);
  // CHECK_MASS_SHIFT unless set.
  void Set_ErrorMode(ENUM_ERROR_MODE mode) { m_errorMode = mode; }
  ENUM_ERROR_MODE Get_ErrorMode() const { return m_errorMode; }

  // Calibrants that span no more than the first range (500) only scale the masses. Beyond the
  // second (1000), with one well between the ends, they are fitted in the calibration mode
  // (CALIB_QUADRATIC_ELSE_SCALE); otherwise they give a straight line, and higher terms stay as
  // they are. The law of an ICR spectrum is always fitted as a whole, which takes three calibrants
  // or, with a quadratic term, four. One or two lock masses, which nothing can check, go through
  // CCalibrator::Calibrate() with CALIB_COMMON_SHIFT or CALIB_COMMON_SCALE. Only a law that follows
  // the ion current stays: its frequencies are shifted and scaled, or one of the two by less than
  // four calibrants in the first range.
  void Set_DeltaM(double rangeOfScaling, double rangeOfLine);
  void Set_CalibMode(CCalibrator::ENUM_CALIB_MODE mode) { m_calibMode = mode; }
  // With the flag, the third main constant of the calibrator is set to this value and not fitted.
  // That alone counts as a recalibration when calibrants are missing. ICR calibrators have no such
  // term, and ignore it.
  void Define_CalibData(ENUM_CALIB_DATA id, double value);
  void Define_CalibFlag(ENUM_CALIB_FLAG id, bool value);

  // PROJECT_ON_STATISTICS unless set.
  void Set_ProteinProjectionMode(ENUM_PROJECTION_MODE mode) { m_projectionMode = mode; }
  void Set_StartMass(double mass) { m_startMass = mass; }  // of PROJECT_BY_WALK
  // The errors that remain after a good calibration (30 ppm), which scores are measured by.
  void Set_InstrumentAcc(double accuracy) { m_accuracy = accuracy; }
  // STANDARD_DEVICE unless set.
  void Set_DeviceID(ID_DEVICE device) { m_device = device; }

  // Recalibrates in place and returns the result state. A calibrator that is passed is set first,
  // and receives the refitted one. Fragment spectra are not for this class: it refuses most of
  // them, and takes some 25 reference masses for VAUL, where CCalibrator::Recalibrate() takes one.
  int Recalibrate(ENUM_RECAL_MODE mode, std::vector<double>& masses);
  int Recalibrate(ENUM_RECAL_MODE mode, std::vector<double>& masses, CCalibrator& calibrator);
  int Recalibrate(ENUM_RECAL_MODE mode, std::vector<CCalibPeak>& peaks);
  int Recalibrate(ENUM_RECAL_MODE mode, std::vector<CCalibPeak>& peaks, CCalibrator& calibrator);
  // The same for the peaks that have a mass and an intensity, in any order. The calibrants become
  // the internal list; the second form hands them back with their assignment. These two do not see
  // the isotope patterns of a CKirnResult. For those call SaveCalibConstants() of the calibrator,
  // recalibrate it with the masses of Get_XValues(), and pass the list to its RecalibrateResult().
  int Recalibrate(ENUM_RECAL_MODE mode, std::vector<CCalibrant>& calibrants,
                  CPeakFinderResult& peaks);
  int Recalibrate(ENUM_RECAL_MODE mode, std::vector<CCalibrant>& calibrants,
                  CPeakFinderResult& peaks, CCalibrator& calibrator);

  // The outcome of the last recalibration.
  ENUM_ERROR_RESULT Get_FailingCriterion() const { return m_failure; }
  std::string ReCalibLog() const { return m_log.Text(); }
  void Get_Calibrator(CCalibrator& calibrator) const { calibrator = m_calibrator; }
  void Get_RecalMasses(std::vector<double>& masses) const { masses = m_recalibrated; }
  bool Get_Calibrants(ENUM_REFMASS_ID list, std::vector<CCalibrant>& calibrants) const;

  // For each calibrant that points to a mass: that mass before and after, the reference mass, the
  // position of the calibrant in its list, and reference minus recalibrated mass, in mass units.
  // The second form first assigns the calibrants anew within a window.
  void Get_AssignedMasses(ENUM_REFMASS_ID list, std::vector<double>& measured,
                          std::vector<double>& recalibrated, std::vector<double>& reference,
                          std::vector<unsigned int>& positions, std::vector<double>& deviations,
                          double& meanAbsDeviation) const;
  void Get_AssignedMasses(ENUM_REFMASS_ID list, double window, std::vector<double>& measured,
                          std::vector<double>& recalibrated, std::vector<double>& reference,
                          std::vector<unsigned int>& positions, std::vector<double>& deviations,
                          double& meanAbsDeviation) const;

  // The number of calibrants that were used and their standard deviations in ppm, of that fraction
  // of them that fits best. The second form takes all of them, and repeats some numbers: `zero` is
  // always 0, `ten` always 10, and the two called "again" are the ones before. Both return the
  // result state.
  int Get_StdDevActive(unsigned int& count, double& deviationBefore, double& deviationAfter,
                       double fraction) const;
  int Get_ActiveMethod(ENUM_RECAL_MODE& mode, CCalibrator::ENUM_CALIB_MODE& calibMode,
                       unsigned int& count, unsigned int& zero, unsigned int& countAgain,
                       double& deviationAfter, double& ten, double& deviationAfterAgain,
                       double& deviationBefore) const;

  // From 0 to 100: how many of the internal calibrants are found within the window and how many
  // masses are those of peptides, and how closely; half of the score for each.
  double Scoring(double window, const std::vector<double>& masses) const;

 private:
  using Calibrants = std::vector<CCalibrant>;

  enum class Search {
    kNearest,  // the nearest mass; its index is that in ascending order
    kConfirm,  // the mass that the calibrant points to already
    kFirst,    // the first mass within the window; the third calibrant needs both others or none
  };
  struct Pairs {
    std::vector<double> measured;
    std::vector<double> reference;
  };
  struct Iteration {
    Search search;
    double window;
    unsigned int minPoints;
    ENUM_ERROR_MODE errorMode;
    unsigned int maxIterations;
    double minWindow;
    CCalibrator::ENUM_CALIB_MODE calibMode;
  };
  // What a calibration starts from and changes.
  struct Calibration {
    CCalibrator calibrator;
    Calibrants calibrants;
    std::vector<double> masses;
  };
  struct Method {
    Calibration calibration;
    bool isValid = true;
    double score = 0.0;
  };

  const Calibrants* ListOf(ENUM_REFMASS_ID list) const;
  Calibrants* ListToSet(ENUM_REFMASS_ID list);
  void KeepGivenProjections(ENUM_REFMASS_ID list);
  Pairs FindCalibrants(Search search, double window, Calibrants& calibrants,
                       const std::vector<double>& measured) const;
  static std::vector<unsigned int> SigmaFilter(const std::vector<double>& values, double fraction);
  void ListAssigned(const Calibrants& calibrants, std::vector<double>& measured,
                    std::vector<double>& recalibrated, std::vector<double>& reference,
                    std::vector<unsigned int>& positions, std::vector<double>& deviations,
                    double& meanAbsDeviation) const;

  // ReCalibrationControl_Iteration.cpp
  bool Calibrate(const Iteration& iteration, Calibration& calibration);
  // One fit with the calibrants within the window. The calibration changes when it is accepted.
  ENUM_ERROR_RESULT Attempt(const Iteration& iteration, const Calibration& entry, double window,
                            unsigned int number, Calibration& calibration) const;
  std::vector<bool> AgreeingPairs(const Iteration& iteration, const std::vector<double>& raw,
                                  const Pairs& pairs) const;
  ENUM_ERROR_RESULT Refit(const Iteration& iteration, const Pairs& pairs,
                          const CCalibrator& current, Calibration& trial) const;
  CCalibrator::ENUM_CALIB_MODE ModeOfFit(const std::vector<double>& references,
                                         CCalibrator::ENUM_CALIB_MODE wideMode) const;
  bool PinThirdConstant(CCalibrator& calibrator) const;

  // ReCalibrationControl_Modes.cpp
  template <class Call>
  int WithCalibrator(CCalibrator& calibrator, Call recalibrate);
  bool Begin();
  void ProjectOnly(int projectionType);
  void Iterate(ENUM_RECAL_MODE mode);
  Calibrants GenerateProjectionMasses(int projectionType, double window,
                                      const std::vector<double>& masses,
                                      Calibrants internalCalibrants,
                                      std::optional<double> offset = {}) const;

  // ReCalibrationControl_Comparison.cpp
  void CompareMethods();
  void ChooseProjections();
  std::vector<Method> TryMethods();
  void TakeOver(int index, const Calibration& calibration);
  bool Check_CalValid(double maxShift, double window, const std::vector<double>& before,
                      const std::vector<double>& after);
  Calibrants SelectDominantCalibrants(const Calibrants& candidates) const;
  double ScoringEval(const Calibrants& internalCalibrants, const Calibrants& statistical,
                     double fraction) const;
  double DeviceRange() const;

  struct Limits {
    double finalWindow;
    unsigned int minPoints;
  };
  Limits m_ofReferences = {30.0, 1};
  Limits m_ofProjections = {50.0, 10};
  double m_initialWindow = 320.0;
  double m_dampingFactor = 0.5;
  bool m_shrinksBySubtraction = false;
  unsigned int m_iterations = 5;
  ENUM_ERROR_MODE m_errorMode = CHECK_MASS_SHIFT;
  double m_rangeOfScaling = 500.0;
  double m_rangeOfLine = 1000.0;
  CCalibrator::ENUM_CALIB_MODE m_calibMode = CCalibrator::CALIB_QUADRATIC_ELSE_SCALE;
  double m_thirdConstant = 0.0;
  bool m_pinsThirdConstant = false;  // before a fit, which may change it again
  bool m_keepsThirdConstant = false;
  ENUM_PROJECTION_MODE m_projectionMode = PROJECT_ON_STATISTICS;
  std::optional<double> m_startMass;
  double m_accuracy = 30.0;
  ID_DEVICE m_device = STANDARD_DEVICE;

  Calibrants m_internal;
  Calibrants m_dominant;
  Calibrants m_projections;
  Calibrants m_control;
  std::optional<Calibrants> m_givenProjections;
  CCalibrator m_inputCalibrator;
  bool m_isCalibratorUsable = true;

  CCalibrator m_calibrator;
  std::vector<double> m_measured;
  std::vector<double> m_recalibrated;
  ENUM_REFMASS_ID m_activeList = ACTIVE_LIST;  // none yet
  ENUM_RECAL_MODE m_activeMethod = NO_RECALIBRATION;
  int m_result = kFailed;
  ENUM_ERROR_RESULT m_failure = NO_FAILURE;
  mutable internal::LogText m_log{15};
};

}  // namespace ZELM::QTX
