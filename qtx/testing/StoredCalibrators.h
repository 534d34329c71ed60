/*
 * Sends calibrators through their text and binary forms and compares what comes back. The small
 * helpers each do one conversion, and ExpectToBeStored combines them, first with intact data, then
 * with a shortened blob and with damaged ones.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/QTXBaseException.h"

namespace ZELM::QTX::internal {

template <class Constants>
Constants ConstantsOf(const CCalibrator& calibrator) {
  Constants constants;
  calibrator.GetCalibConstants(&constants);
  return constants;
}

template <class Object>
Object FromText(const std::string& text) {
  Object object;
  std::istringstream in(text);
  in >> object;
  return object;
}

inline std::vector<unsigned char> BlobOf(const CCalibrator& calibrator) {
  std::vector<unsigned char> blob;
  calibrator.Serialize(blob);
  return blob;
}

inline CCalibrator FromBlob(const std::vector<unsigned char>& blob) {
  // The unique_ptr owns the object that Deserialize returns and deletes it once the result has
  // been copied out.
  return *std::unique_ptr<CCalibrator>(CCalibrator::Deserialize(blob));
}

// The calibrator comes back from its text and from its blob, whose record has that size. No damage
// to the blob does more than throw.
inline void ExpectToBeStored(const CCalibrator& calibrator, std::size_t recordSize) {
  constexpr std::size_t kHeader = 4, kExtension = 24;
  std::string text;
  calibrator.Serialize(text);
  EXPECT_EQ(FromText<CCalibrator>(text), calibrator);
  const std::vector<unsigned char> blob = BlobOf(calibrator);
  EXPECT_EQ(blob.size(), kHeader + recordSize + kExtension);
  EXPECT_EQ(FromBlob(blob), calibrator);
  // The cut falls inside the record: for a record of 16 bytes, 12 of the 44 bytes remain.
  EXPECT_THROW(FromBlob({blob.begin(), blob.begin() + kHeader + recordSize / 2}),
               CQTXBaseException);

  // Each pass damages one byte of a fresh copy, the last of every group of four behind the header:
  // 7, 11, 15 and so on. In a number stored low byte first that is the top byte, so the value
  // becomes huge.
  for (std::size_t i = kHeader + 3; i < blob.size(); i += 4) {
    std::vector<unsigned char> damaged = blob;
    damaged[i] = 0x7F;
    try {
      const CCalibrator read = FromBlob(damaged);
      // Damage may go unnoticed while reading, so the calibrator is also used. Any exception of
      // another type leaves the function and fails the test.
      read.MassToIndex(read.IndexToMass(100));
    } catch (const CQTXBaseException&) {
    }
  }
}

}  // namespace ZELM::QTX::internal
