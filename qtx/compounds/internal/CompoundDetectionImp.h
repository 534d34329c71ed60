#pragma once

#include <vector>

#include "qtx/compounds/CompoundDetection.h"

namespace ZELM::QTX {

// Base of the strategies of CCompoundDetection, whose header explains the operations.
class CCompoundDetectionImp {
 public:
  using Run = boost::shared_ptr<ISpectraSeqAccess>;
  using Background = boost::shared_ptr<CSpectraSeqData>;

  virtual ~CCompoundDetectionImp() = default;

  virtual void SetParameter(const CCompoundDetectionParameter& parameter) = 0;
  virtual void Detect(CQTXError::ERRORCODES& error, const Run& profiles, const Run& lines,
                      const Background& profileBackground, const Background& lineBackground,
                      IProgressEvent* progress, IRequest* request) = 0;
  virtual const CCompoundDetectionResult& GetResult() const = 0;
  virtual void GetResult(CCompoundDetectionResult& result) const = 0;

  virtual CCompoundDetectionImp* Clone() const = 0;
};

// A strategy that mass traces can ask for their regular form.
class CCompoundDetectionInternalImp : public CCompoundDetectionImp {
 public:
  // Appends an intensity for every spectrum of the trace to y, and its time to x. A trace of three
  // spectra or more gets so many extra points on either side, as far as the run goes. Gives 0.
  virtual int ExtendTrace(const std::vector<double>& intensities,
                          const std::vector<unsigned int>& spectrumIndices, std::vector<double>& y,
                          const std::vector<double>& times, std::vector<double>& x,
                          unsigned int extension) const = 0;
};

// Accepts every call and does nothing.
class CCompoundDetectionV3Imp final : public CCompoundDetectionImp {
 public:
  void SetParameter(const CCompoundDetectionParameter&) override {}
  void Detect(CQTXError::ERRORCODES&, const Run&, const Run&, const Background&, const Background&,
              IProgressEvent*, IRequest*) override {}
  const CCompoundDetectionResult& GetResult() const override { return m_noCompounds; }
  void GetResult(CCompoundDetectionResult&) const override {}

  CCompoundDetectionImp* Clone() const override { return new CCompoundDetectionV3Imp; }

 private:
  CCompoundDetectionResult m_noCompounds;
};

}  // namespace ZELM::QTX
