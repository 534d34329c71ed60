/*
 * Ties the numbers of the calibration types to the strategy classes that implement them. The table
 * pairs a number with a class, and MakeCalibratorImp looks a number up there and hands back an
 * object that the caller owns. The headers of the strategies are included here and not in
 * CalibrationKinds.h, so code that asks for a strategy need not depend on the concrete classes.
 */
#include "qtx/calibration/internal/CalibrationKinds.h"

#include "qtx/calibration/internal/HalvornCalibImp.h"
#include "qtx/calibration/internal/LinearCalibImp.h"
#include "qtx/calibration/internal/fragments/PSDCalibImp.h"
#include "qtx/calibration/internal/fragments/VAULCalibImp.h"
#include "qtx/calibration/internal/fragments/Vaul2CalibImp.h"
#include "qtx/calibration/internal/icr/ICRCalibImp.h"
#include "qtx/calibration/internal/icr/ICRSpaceChargeCorrectionCalibImp.h"
#include "qtx/calibration/internal/tof/TOF2CalibImp.h"
#include "qtx/calibration/internal/tof/TOFCalibImp.h"
#include "qtx/calibration/internal/tof/TemperatureCompensatedImp.h"
#include "qtx/foundation/internal/Strategy.h"

namespace ZELM::QTX::internal {
namespace {

// Two numbers may share a class: TOF_TEMPERATURE_COMPENSATED_V1 and TOF_TEMPERATURE_COMPENSATED
// both yield CTOFTemperatureCompensatedCalibImp. Being constexpr, the table is ready before
// run-time initializers run and does not depend on their order across source files.
constexpr StrategyRow<CCalibratorImp> kKinds[] = {
    MakeRow<CCalibratorImp, CTOFCalibImp>(CCalibrationConstants::TOF),
    MakeRow<CCalibratorImp, CLinearCalibImp>(CCalibrationConstants::LINEAR),
    MakeRow<CCalibratorImp, CHalvornCalibImp>(CCalibrationConstants::ION_TRAP),
    MakeRow<CCalibratorImp, CICRCalibImp>(CCalibrationConstants::ICR),
    MakeRow<CCalibratorImp, CPSDCalibImp>(CCalibrationConstants::PSD),
    MakeRow<CCalibratorImp, CVAULCalibImp>(CCalibrationConstants::VAUL),
    MakeRow<CCalibratorImp, CVaul2CalibImp>(CCalibrationConstants::VAUL2),
    MakeRow<CCalibratorImp, CTOFTemperatureCompensatedCalibImp>(
        CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED_V1),
    MakeRow<CCalibratorImp, CTOFTemperatureCompensatedCalibImp>(
        CCalibrationConstants::TOF_TEMPERATURE_COMPENSATED),
    MakeRow<CCalibratorImp, CICRSpaceChargeCorrectionCalibImp>(
        CCalibrationConstants::ICR_SPACE_CHARGE_CORRECTION),
    MakeRow<CCalibratorImp, CTOF2CalibImp>(CCalibrationConstants::TOF2),
    MakeRow<CCalibratorImp, CTOF2TemperatureCompensatedCalibImp>(
        CCalibrationConstants::TOF2_TEMPERATURE_COMPENSATED),
};

}  // namespace

std::unique_ptr<CCalibratorImp> MakeCalibratorImp(int strategyID) {
  return MakeStrategy<CCalibratorImp>(kKinds, strategyID);
}

}  // namespace ZELM::QTX::internal
