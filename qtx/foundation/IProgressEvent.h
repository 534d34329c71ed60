#pragma once

namespace ZELM::QTX {

// Through this a long operation tells its host how far it is, on the thread that called it.
class IProgressEvent {
 public:
  virtual ~IProgressEvent() = default;

  // The fraction done: 0 for nothing, 1 for all.
  virtual void Set_ProgressValue(double fraction) = 0;
};

}  // namespace ZELM::QTX
