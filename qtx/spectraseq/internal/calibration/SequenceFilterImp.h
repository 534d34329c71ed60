/*
 * Gives the filters of a whole run one interface and, in SequenceStrategy, keeps settings and
 * result, so that a derived class supplies only Filter, which reads m_parameter and leaves its
 * outcome in m_result for GetResult.
 */
#pragma once

#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/spectraseq/SequenceFilter.h"

namespace ZELM::QTX {

// Base of the strategies of CSequenceFilter.
class CSequenceFilterImp {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  virtual ~CSequenceFilterImp() = default;

  virtual ERRORCODES SetParameter(const CParameter& parameter) = 0;
  virtual ERRORCODES GetResult(CResult& result) const = 0;
  virtual ERRORCODES Filter(const ISpectraSeqAccess* reader, ISpectraSeqWrite* writer,
                            const internal::LongOperation& operation) = 0;
};

namespace internal {

// A strategy with its settings and its result.
template <class Parameter, class Result>
class SequenceStrategy : public CSequenceFilterImp {
 public:
  ERRORCODES SetParameter(const CParameter& parameter) override {
    const Parameter* own = AsExactly<Parameter>(parameter);
    // A parameter object that AsExactly does not accept changes nothing: the settings of an
    // earlier call stay in force.
    if (own == nullptr) return CQTXError::SEQUENCE_WRONG_PARAMETERCLASS;
    m_parameter = *own;
    return CQTXError::QTX_OK;
  }
  ERRORCODES GetResult(CResult& result) const override {
    int error;
    m_result.GetResult(result, error);
    // Whatever error the stored result reports, the caller sees this one code.
    return error == CQTXError::QTX_OK ? CQTXError::QTX_OK : CQTXError::SEQUENCEFILTER_RESULT;
  }

 protected:
  Parameter m_parameter;
  Result m_result;
};

}  // namespace internal

}  // namespace ZELM::QTX
