#pragma once

#include <vector>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/spectraseq/SpectraSeqData.h"

namespace ZELM::QTX {

namespace internal {

// The baseline at one time, with a value for each point of the axis; missing ones are 0.
struct BaseLineNode {
  double time;
  std::vector<double> values;
};

}  // namespace internal

// Base of the strategies of CSpectraSeqProc.
class CSpectraSeqProcImp {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  virtual ~CSpectraSeqProcImp() = default;
  virtual CSpectraSeqProcImp* Clone() const = 0;

  virtual void SetParameter(const CParameter& parameter, ERRORCODES& error) = 0;
  void ProcessData(const CSpectraSeqData& run, ERRORCODES& error);
  const CSpectraSeqData& GetResult() const { return m_result; }

 protected:
  // Keeps the first failure in the error. Without nodes the result is empty.
  virtual std::vector<internal::BaseLineNode> FindNodes(const CSpectraSeqData& run,
                                                        const std::vector<double>& times,
                                                        std::size_t points,
                                                        ERRORCODES& error) const = 0;
  // What is asked in place of the run's own request; may be null.
  virtual IRequest* Request() const { return nullptr; }

 private:
  void Store(const CSpectraSeqData& run, const std::vector<double>& x,
             const std::vector<internal::BaseLineNode>& nodes);

  CSpectraSeqData m_result;
};

namespace internal {

// Makes Self a strategy with settings of the class Parameter.
template <class Self, class Parameter>
class RunBaseLine : public CSpectraSeqProcImp {
 public:
  CSpectraSeqProcImp* Clone() const override { return new Self(static_cast<const Self&>(*this)); }

  void SetParameter(const CParameter& parameter, ERRORCODES& error) override {
    const Parameter* own = AsExactly<Parameter>(parameter);
    error = own != nullptr ? CQTXError::QTX_OK : CQTXError::BASELINEFILTER_WRONG_PARAMETERCLASS;
    if (own != nullptr) m_parameter = *own;
  }

 protected:
  Parameter m_parameter;
};

}  // namespace internal

}  // namespace ZELM::QTX
