/*
 * Checks texts by code, and that the serialize exception can be caught as its base class.
 */
#include "qtx/foundation/QTXBaseException.h"

#include <gtest/gtest.h>

#include <string>

namespace ZELM::QTX {
namespace {

TEST(QTXBaseException, ExplainsItsCode) {
  // The enum has int as its fixed underlying type, so any int may be cast to it.
  const auto text = [](int code) {
    return std::string(CQTXBaseException(CQTXBaseException::EXCEPTIONCODE(code)).what());
  };
  // 1099 and 1116 lie just outside the codes from 1100 to 1115.
  EXPECT_EQ(text(1099), "Default QTX Exception");
  EXPECT_EQ(text(1103), "CalibConstant read: string incomplete");
  EXPECT_EQ(text(1115), "Calibrator extension has unknown magic number");
  EXPECT_EQ(text(1116), "Default QTX Exception");

  EXPECT_THROW(throw CQTXSerializeException(CQTXBaseException::READ_FAILED), CQTXBaseException);
}

}  // namespace
}  // namespace ZELM::QTX
