#include "qtx/calibration/internal/CalibrationKinds.h"

#include "qtx/calibration/internal/LinearCalibImp.h"
#include "qtx/calibration/internal/tof/TOFCalibImp.h"
#include "qtx/foundation/internal/Strategy.h"

namespace ZELM::QTX::internal {
namespace {

constexpr StrategyRow<CCalibratorImp> kKinds[] = {
    MakeRow<CCalibratorImp, CTOFCalibImp>(CCalibrationConstants::TOF),
    MakeRow<CCalibratorImp, CLinearCalibImp>(CCalibrationConstants::LINEAR),
};

}  // namespace

std::unique_ptr<CCalibratorImp> MakeCalibratorImp(int strategyID) {
  return MakeStrategy<CCalibratorImp>(kKinds, strategyID);
}

}  // namespace ZELM::QTX::internal
