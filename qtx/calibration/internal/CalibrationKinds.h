#pragma once

#include <memory>

#include "qtx/calibration/internal/CalibratorImp.h"

namespace ZELM::QTX::internal {

// The calibration types, which CCalibrator knows by their numbers in
// CCalibrationConstants::E_CALIB_CLASSES. A type is two classes:
//
// - Its constants, such as CLinearCalibrationConstants: the values that describe an instrument, how
//   they are written as text, and whether they make sense. ConstantsKind (CalibrationConstants.h)
//   does the rest.
// - Its strategy, such as CLinearCalibImp: the formulas that convert with the constants, the fit to
//   reference masses, and the record in a blob. CalibrationType (CalibrationType.h) does the rest;
//   for time-of-flight instruments, FlightTimeType (FlightTimeType.h) also has the conversions.
//
// To add a type, write the two and give the strategy a row in the table of CalibrationKinds.cpp.
// CCalibrator then takes its constants and reads and writes its text and its blobs, whose codes
// stand in CalibratorImp_Blob.cpp. Constants and blobs of a type without a row are refused.

// A new strategy without constants; null when no type has the number.
std::unique_ptr<CCalibratorImp> MakeCalibratorImp(int strategyID);

}  // namespace ZELM::QTX::internal
