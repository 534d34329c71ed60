#include "qtx/calibration/Calibrator.h"
#include "qtx/calibration/internal/CalibratorGuard.h"
#include "qtx/calibration/internal/CalibratorImp.h"
#include "qtx/calibration/internal/ScaledArea.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// While it lives, the saved constants are the current ones.
class SavedConstantsInUse {
 public:
  explicit SavedConstantsInUse(CCalibratorImp& strategy) : m_strategy(strategy) {
    m_strategy.SwitchCalibConstants();
  }
  ~SavedConstantsInUse() { m_strategy.SwitchCalibConstants(); }
  SavedConstantsInUse(const SavedConstantsInUse&) = delete;
  SavedConstantsInUse& operator=(const SavedConstantsInUse&) = delete;

 private:
  CCalibratorImp& m_strategy;
};

}  // namespace

// Returns how the call went; switching back would hide it.
template <class Call>
CQTXError::ERRORCODES CCalibrator::WithSavedConstants(Call call) {
  const SavedConstantsInUse savedConstants(*m_strategy);
  call();
  return GetCalibrationError();
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMass(double& mass) {
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        double raw = 0.0;
        if (WithSavedConstants([&] { raw = MassToRaw(mass); }) == CQTXError::QTX_OK) {
          mass = RawToMass(raw);
        }
        return GetCalibrationError();
      },
      [&] {
        mass = 0.0;
        return m_error;
      });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMasses(std::vector<double>& masses) {
  return GuardedVector(masses, masses, [&] {
    std::vector<double> raw;
    if (WithSavedConstants([&] { MassToRaw(masses, raw); }) == CQTXError::QTX_OK) {
      RawToMass(raw, masses);
    }
    return GetCalibrationError();
  });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMassWidth(double mass, double& width) {
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        double newMass = mass;
        double indexWidth = 0.0;
        if (RecalibrateMass(newMass) == CQTXError::QTX_OK &&
            WithSavedConstants([&] { MassWidthToIndex(mass, width, indexWidth); }) ==
                CQTXError::QTX_OK) {
          IndexWidthToMass(newMass, indexWidth, width);
        }
        return GetCalibrationError();
      },
      [&] {
        width = 0.0;
        return m_error;
      });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateMassWidths(const std::vector<double>& masses,
                                                         std::vector<double>& widths) {
  return GuardedVector(masses, widths, [&] {
    if (widths.size() < masses.size()) return CQTXError::CALIBRATOR_ARRAYSIZE;
    std::vector<double> newMasses = masses;
    if (RecalibrateMasses(newMasses) != CQTXError::QTX_OK) return m_error;

    std::vector<double> indexWidths(masses.size());
    const ERRORCODES error = WithSavedConstants([&] {
      for (std::size_t i = 0; i < masses.size(); ++i) {
        if (MassWidthToIndex(masses[i], widths[i], indexWidths[i]) != CQTXError::QTX_OK) return;
      }
    });
    if (error != CQTXError::QTX_OK) return error;
    for (std::size_t i = 0; i < masses.size(); ++i) {
      if (IndexWidthToMass(newMasses[i], indexWidths[i], widths[i]) != CQTXError::QTX_OK) break;
    }
    return GetCalibrationError();
  });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateArea(double startDIndex, double endDIndex,
                                                   double& area) {
  return Guarded(
      kNeedsSuccess | kRecordsException,
      [&] {
        const auto span = [&] { return DIndexToMass(endDIndex) - DIndexToMass(startDIndex); };
        double before = 0.0;
        if (WithSavedConstants([&] { before = span(); }) != CQTXError::QTX_OK) return m_error;
        const double after = span();
        if (GetCalibrationError() == CQTXError::QTX_OK) {
          area = ScaledArea(area, startDIndex, endDIndex, {before, after});
        }
        return m_error;
      },
      [&] {
        area = 0.0;
        return m_error;
      });
}

CQTXError::ERRORCODES CCalibrator::RecalibrateAreas(const std::vector<double>& startDIndex,
                                                    const std::vector<double>& endDIndex,
                                                    std::vector<double>& areas) {
  return GuardedVector(areas, areas, [&] {
    if (startDIndex.size() < areas.size() || endDIndex.size() < areas.size()) {
      return CQTXError::CALIBRATOR_ARRAYSIZE;
    }
    std::vector<double> oldStart, oldEnd, newStart, newEnd;
    if (WithSavedConstants([&] {
          DIndexToMass(startDIndex, oldStart);
          DIndexToMass(endDIndex, oldEnd);
        }) != CQTXError::QTX_OK) {
      return m_error;
    }
    DIndexToMass(startDIndex, newStart);
    DIndexToMass(endDIndex, newEnd);
    if (GetCalibrationError() != CQTXError::QTX_OK) return m_error;
    for (std::size_t i = 0; i < areas.size(); ++i) {
      areas[i] = ScaledArea(areas[i], startDIndex[i], endDIndex[i],
                            {oldEnd[i] - oldStart[i], newEnd[i] - newStart[i]});
    }
    return m_error;
  });
}

CQTXError::ERRORCODES CCalibrator::Recalibrate(const std::vector<double>& mass,
                                               const std::vector<double>& intensity, int mode) {
  return Guarded(kNeedsSuccess | kRecordsException,
                 [&] { return m_strategy->Recalibrate(*this, mass, intensity, mode); });
}

}  // namespace ZELM::QTX
