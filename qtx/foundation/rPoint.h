#pragma once

namespace ZELM::QTX {

// A data point of a regression.
struct rPoint {
  virtual ~rPoint() = default;

  double x = 0.0;
  double y = 0.0;
};

}  // namespace ZELM::QTX
