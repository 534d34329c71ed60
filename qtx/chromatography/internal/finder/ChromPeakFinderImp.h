/*
 * Defines the operations that a peak finding strategy offers, and one strategy that ignores them
 * all. A caller sets the parameters, hands over points as float arrays or vectors, and then asks
 * for the newest event or for the result. Failures are reported through the error argument, not by
 * a return value.
 */
#pragma once

#include <vector>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/Result.h"

namespace ZELM::QTX {

// Base of the strategies of CChromPeakFinder, whose header explains the operations.
class CChromPeakFinderImp {
 public:
  using Code = CQTXError::ERRORCODES;
  using Values = std::vector<double>;

  // Virtual, so that deleting a strategy through a pointer to this base runs the destructor of the
  // derived class.
  virtual ~CChromPeakFinderImp() = default;

  virtual void SetParameter(const CParameter& parameter, Code& error) = 0;
  virtual void Initialize(Code& error) = 0;
  virtual void DetectEvents(const float* x, const float* y, unsigned int count, Code& error) = 0;
  virtual void DetectEvents(const Values* x, const Values* y, Code& error) = 0;
  virtual bool Has_NewEvent(bool& isStart, bool& isEnd, bool& isApex, double& time) = 0;
  virtual void Detect(const float* x, const float* y, unsigned int count, Code& error) = 0;
  virtual void Detect(const Values* x, const Values* y, Code& error) = 0;
  virtual void GetResult(CResult& result, Code& error) = 0;

  // The copy comes back as a raw pointer.
  virtual CChromPeakFinderImp* Clone() const = 0;
};

// Accepts every call and does nothing.
class CChromPeakFinderV4Imp final : public CChromPeakFinderImp {
 public:
  // The error argument keeps whatever value the caller gave it, here and in the other empty
  // overrides.
  void SetParameter(const CParameter&, Code&) override {}
  void Initialize(Code&) override {}
  void DetectEvents(const float*, const float*, unsigned int, Code&) override {}
  void DetectEvents(const Values*, const Values*, Code&) override {}
  // The four outputs stay unset, so they mean nothing after false.
  bool Has_NewEvent(bool&, bool&, bool&, double&) override { return false; }
  void Detect(const float*, const float*, unsigned int, Code&) override {}
  void Detect(const Values*, const Values*, Code&) override {}
  void GetResult(CResult&, Code&) override {}

  // Allocated with new, so the caller has to delete it. There is no state to copy.
  CChromPeakFinderImp* Clone() const override { return new CChromPeakFinderV4Imp; }
};

}  // namespace ZELM::QTX
