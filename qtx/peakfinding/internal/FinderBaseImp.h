#pragma once

#include <vector>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/Result.h"

namespace ZELM::QTX {

// Base of the strategies of CFinderBase, where the operations are explained. A strategy keeps a
// copy of its parameter and the peaks of its last detection.
class CFinderBaseImp {
 public:
  virtual ~CFinderBaseImp() = default;
  virtual CFinderBaseImp* Clone() const = 0;  // with settings and peaks; owned by the caller

  virtual void SetParameter(const CParameter& parameter, int& error) = 0;
  virtual void PreparePointDetect(std::vector<double>* x, std::vector<double>* y, int& error) = 0;
  virtual void Detect(std::vector<double>* x, std::vector<double>* y, int& error) = 0;
  virtual bool PointDetect(double mass, CResult& result, int& error) = 0;
  virtual void GetResult(CResult& result, int& error) = 0;
  virtual void EnhanceResult(const std::vector<double>* /*x*/, const std::vector<double>* /*y*/,
                             int& /*error*/) {}

 protected:
  CFinderBaseImp() = default;
  CFinderBaseImp(const CFinderBaseImp&) = default;
  CFinderBaseImp& operator=(const CFinderBaseImp&) = default;

  // Refines the peaks that GetResult() delivers by a fit of Gaussians to the intensities y over the
  // ascending masses x, close peaks together. The values are in ascending order of the detected
  // masses, those of peaks with one mass against their order in the list. A peak without width or
  // limits keeps what it has, with the width -1 when that is unknown. One whose fit is not
  // plausible gets the height 0.
  //
  // Missing or unequal data give QTX_ARRAYSIZE and leave the values alone; otherwise the error is
  // that of GetResult().
  void LocEnhanceResult(const std::vector<double>* x, const std::vector<double>* y,
                        std::vector<double>& mass, std::vector<double>& fwhm,
                        std::vector<double>& height, int& error);
};

}  // namespace ZELM::QTX
