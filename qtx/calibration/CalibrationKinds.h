#pragma once

#include <memory>

#include "qtx/calibration/CalibratorImp.h"

namespace ZELM::QTX {

// A new strategy for a strategy number of CCalibrator; null for a number that has none.
std::unique_ptr<CCalibratorImp> MakeCalibratorImp(int strategyID);

}  // namespace ZELM::QTX
