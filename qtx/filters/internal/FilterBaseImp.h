#pragma once

#include <vector>

#include "qtx/filters/BaseFilterParameter.h"
#include "qtx/filters/BaseFilterResult.h"
#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Base of the strategies of CFilterBase. A strategy belongs to one facade or caller and is never
// copied. Most derive from FilterStrategy, which holds settings and results, and have nothing but
// their Filter():
//
//   class CMedianBaseLineImp : public FilterStrategy<CMedianBaseLineParameter, CBaseLineFilterImp>
//   {
//    public:
//     void Filter(std::vector<double>* x, std::vector<double>* y, int& error) override;
//   };
class CFilterBaseImp {
 public:
  CFilterBaseImp(const CFilterBaseImp&) = delete;
  CFilterBaseImp& operator=(const CFilterBaseImp&) = delete;
  virtual ~CFilterBaseImp() = default;

  // As a rule `in` holds the positions and `out` the intensities, which the strategy replaces.
  virtual void Filter(std::vector<double>* in, std::vector<double>* out, int& error) = 0;
  // The same with data of the spectrum, such as its calibrator.
  void Filter(std::vector<double>* in, std::vector<double>* out, CParameter& spectrumData,
              int& error) {
    FilterSpectrum(in, out, spectrumData, error);
  }
  virtual void SetParameter(const CParameter& parameter, int& error) = 0;
  virtual void GetResult(CResult& result, int& error) const = 0;
  // Prepares the strategy for the settings that it has just accepted.
  virtual void Initialize(int& /*error*/) {}

 protected:
  CFilterBaseImp() = default;

  // Takes over the calibrator of the spectrum, if it has one, before it filters.
  virtual void FilterSpectrum(std::vector<double>* in, std::vector<double>* out,
                              CParameter& spectrumData, int& error);
  // The settings that receive the calibrator of a spectrum; null when there are none.
  virtual CBaseFilterParameter* Settings() { return nullptr; }
};

namespace internal {

// What the strategies of one family share: the class of their result, and the code that refuses a
// parameter of another strategy.
template <class Result, CQTXError::ERRORCODES CodeOfWrongClass>
class FilterFamily : public CFilterBaseImp {
 public:
  static constexpr CQTXError::ERRORCODES kCodeOfWrongClass = CodeOfWrongClass;

  void GetResult(CResult& result, int& error) const override { m_result.GetResult(result, error); }
  Result& OwnResult() { return m_result; }

 protected:
  Result m_result;
};

// A strategy of a family, with settings of a class of its own.
template <class Parameter, class Family>
class FilterStrategy : public Family {
 public:
  // Keeps a copy of the settings. Objects of any other class are refused, derived ones as well.
  void SetParameter(const CParameter& parameter, int& error) override {
    const Parameter* own = AsExactly<Parameter>(parameter);
    error = own != nullptr ? CQTXError::QTX_OK : Family::kCodeOfWrongClass;
    if (own == nullptr) return;
    m_parameter = *own;
    this->Initialize(error);
  }

 protected:
  CBaseFilterParameter* Settings() override { return &m_parameter; }

  Parameter m_parameter;
};

}  // namespace internal

}  // namespace ZELM::QTX
