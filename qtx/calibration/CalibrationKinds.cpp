/*
 * Maps strategy numbers to new calibrator strategies through a constant table.
 */
#include "qtx/calibration/CalibrationKinds.h"

#include "qtx/calibration/LinearCalibImp.h"
#include "qtx/calibration/TOFCalibImp.h"
#include "qtx/foundation/Strategy.h"

namespace ZELM::QTX {
namespace {

// A type can be created only if it has a row here; other numbers give null.
constexpr StrategyRow<CCalibratorImp> kKinds[] = {
    MakeRow<CCalibratorImp, CTOFCalibImp>(CCalibrationConstants::TOF),
    MakeRow<CCalibratorImp, CLinearCalibImp>(CCalibrationConstants::LINEAR),
};

}  // namespace

std::unique_ptr<CCalibratorImp> MakeCalibratorImp(int strategyID) {
  return MakeStrategy<CCalibratorImp>(kKinds, strategyID);
}

}  // namespace ZELM::QTX
