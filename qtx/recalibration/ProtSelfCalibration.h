#pragma once

#include <optional>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/recalibration/SwissStatData.h"

namespace ZELM::QTX {

class CKirnResult;

// Recalibrates peptide masses without calibrant compounds. Their masses are not spread evenly, but
// lie near the points of a grid with a spacing of about 1.00048. Each measured mass is projected on
// the point that it most plausibly belongs to, and the projected masses serve as reference masses:
//
//   CProtSelfCalibration selfCalibration(CProtSelfCalibration::STATISTICS_WALK);
//   selfCalibration.Recalibrate(masses, calibrator);
//
// A single peptide lies some 40 ppm from its point, so it takes a few dozen to calibrate well. The
// masses should be those of singly charged ions, in ascending order. Values that are not finite are
// their own projection.
class CProtSelfCalibration {
 public:
  enum ENUM_SELF_CALIB_MODE : int {
    NOMINAL_GRID = 0,     // multiples of C1
    STATISTICS_GRID = 1,  // the centres of SwissStatRKData
    REFERENCE_LIST = 2,   // all reference masses within 0.2, so not one for each mass
    // The nearest member of a series of polypropylene or polyethylene glycol, or kNoPartner.
    PPG_SERIES = 3,
    PEG_SERIES = 4,
    // The centres again. A calibration follows a mass error that changes smoothly along the list.
    STATISTICS_WALK = 5,
  };
  static constexpr double kNoPartner = 0.0;

  // Whether a mass goes to its nearest point, or to the one that continues the error of the mass
  // before.
  static constexpr int kNearestPoint = 0;
  static constexpr int kFollowError = 1;

  explicit CProtSelfCalibration(ENUM_SELF_CALIB_MODE mode) { Set_Type(mode); }

  // One of the two constants above, by default kNearestPoint; other values are ignored.
  void Set_ProjectionType(int type) {
    if (type == kNearestPoint || type == kFollowError) m_projectionType = type;
  }
  // By how much the error may change from one mass to the next before a point one mass unit further
  // is taken. The default of -1 takes it from a change of 1 on. 0.5 follows errors of several
  // hundred ppm in lists of nothing but peptides; a foreign peak can then lead it astray.
  void Set_LocMassDiff(double difference) { m_locMassDiff = difference; }
  // The spacing of NOMINAL_GRID, 1.000482559 by default.
  void Set_C1(double spacing) { m_c1 = spacing; }
  // Other centres, as SwissStatData::Set_Data() takes them. Ignored by modes without statistics.
  void Set_SwissData(double c0, double c1, int lowest, int highest, const std::vector<int>& table);
  // The walk begins at the first mass from this one on, and takes its error to be this offset
  // (true minus measured mass) and not its distance from the nearest centre. Where matrix ions
  // begin the list, start above them, at some 1100; else one list in ten ends up 800 ppm off.
  void Set_StartMass(double mass) { m_startMass = mass; }
  void Set_InitialOffset(double offset) { m_initialOffset = offset; }
  // No projection depends on these two.
  void Set_C0(double offset) { m_c0 = offset; }
  void Set_ErrorLevel(double level) { m_errorLevel = level; }

  // The projection of every mass. STATISTICS_WALK gives the nearest centres here.
  void Recalibrate(const std::vector<double>& masses, std::vector<double>& projected) const;

  // Fits the calibrator, with which the masses were measured, to their projections; its constants
  // from before become the saved ones. A fit that fails leaves it as it was. The projection follows
  // the error, and the projection type is kNearestPoint afterwards.
  void Recalibrate(const std::vector<double>& masses, CCalibrator& calibrator);

  // The same for annotated peaks in any order, by the singly charged masses of those whose charge
  // is trusted. Either only these peaks move, each to its projection, or the calibrator is refitted
  // and all masses of all peaks follow it.
  enum ENUM_WORKING_MODE : int { REFIT_CALIBRATOR = 0, MOVE_TO_PROJECTIONS = 1 };
  void Recalibrate(const CKirnResult& input, CKirnResult& output, CCalibrator& calibrator,
                   double chargeCarrierMass, ENUM_WORKING_MODE mode) const;

 private:
  friend class CReCalibrationControl;

  void Set_Type(ENUM_SELF_CALIB_MODE mode);
  void Set_ReferenceMasses(const std::vector<double>& masses) {
    if (m_type == REFERENCE_LIST) m_referenceMasses = masses;
  }
  void Recalibrate_Ref(const std::vector<double>& masses, const std::vector<double>& references,
                       CCalibrator& calibrator);

  // The projection with the walk, which starts at one of the calibrants if there are any.
  std::vector<double> Project(const std::vector<double>& masses,
                              const std::vector<double>& calibrantMasses) const;
  std::vector<double> ProjectOnGrid(const std::vector<double>& masses) const;
  double CentreAfter(double mass, double offset) const;
  double ContinueError(double point, double mass, double offset, int mostSteps) const;

  struct WalkStart {
    std::size_t index;
    double offset;
  };
  WalkStart StartOfWalk(const std::vector<double>& masses,
                        const std::vector<double>& calibrantMasses) const;

  // False when the calibrator stays as it was.
  static bool Refit(const std::vector<double>& masses, const std::vector<double>& projected,
                    CCalibrator& calibrator);

  ENUM_SELF_CALIB_MODE m_type;
  double m_c0 = 0.02869201744740768;
  double m_c1 = 1.000482558983119;
  std::vector<double> m_referenceMasses;
  double m_locMassDiff = -1.0;
  double m_errorLevel = 1e10;
  internal::ClonePtr<SwissStatData> m_statistics;
  int m_projectionType = kNearestPoint;
  std::optional<double> m_startMass;
  std::optional<double> m_initialOffset;
};

}  // namespace ZELM::QTX
