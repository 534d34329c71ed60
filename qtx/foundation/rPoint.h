#pragma once

namespace ZELM::QTX {

// A point of the data that a regression takes.
struct rPoint {
  virtual ~rPoint() = default;

  double x = 0.0;
  double y = 0.0;
};

}  // namespace ZELM::QTX
