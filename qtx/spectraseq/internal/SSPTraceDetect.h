#pragma once

#include <vector>

#include "qtx/spectraseq/SpectraSeqData.h"

namespace ZELM::QTX {

// Finds the masses of a run at which compounds elute. Each point of the axis is rated by the mass
// chromatographic quality (MCQ) of the CODA method: how well its chromatogram, less the baseline,
// resembles its own running mean. A maximum of that quality is accepted when it dominates some
// spectrum and stands out of the noise. Of traces that peak within two spectra, only the strongest
// stays.
class CSSPTraceDetect {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  virtual ~CSSPTraceDetect() = default;

  // For each trace, in the order of the masses, gives the lowest and highest mass and the first and
  // last index of its window. The quality lies between -1 and 1. With buildTraces above 0 the
  // result becomes a run with one point for each trace: the sum over its window, at the mass of its
  // apex. The maxima of the quality are written to "mcq1.dat" in the working directory.
  void DetectTraces(const CSpectraSeqData& data, double mcqThreshold, int buildTraces,
                    std::vector<std::vector<double>>& massRanges,
                    std::vector<std::vector<unsigned int>>& indexRanges, ERRORCODES& errorCode);

  const CSpectraSeqData& GetResult(ERRORCODES& error) const {
    error = CQTXError::QTX_OK;
    return m_Result;
  }
  void GetResult(CSpectraSeqData& result, ERRORCODES& error) const { result = GetResult(error); }

 private:
  CSpectraSeqData m_Result;
};

}  // namespace ZELM::QTX
