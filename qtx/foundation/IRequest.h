#pragma once

namespace ZELM::QTX {

// Through this a host stops a long operation. The operation polls it between units of work, on the
// thread that called it.
class IRequest {
 public:
  virtual ~IRequest() = default;

  // True while the operation may go on.
  virtual bool ContinueCalculation() = 0;
};

}  // namespace ZELM::QTX
