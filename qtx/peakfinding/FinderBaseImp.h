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
};

}  // namespace ZELM::QTX
