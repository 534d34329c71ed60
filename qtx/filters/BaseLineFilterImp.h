#pragma once

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/BaseLineResult.h"
#include "qtx/filters/FilterBaseImp.h"

namespace ZELM::QTX {

// Family of the strategies that take the baseline off a signal.
using CBaseLineFilterImp =
    FilterFamily<CBaseLineResult, CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS>;

}  // namespace ZELM::QTX
