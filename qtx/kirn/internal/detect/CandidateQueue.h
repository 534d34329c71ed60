#pragma once

#include <optional>

#include "qtx/kirn/KirnRecord.h"
#include "qtx/kirn/internal/KirnInputData.h"
#include "qtx/kirn/internal/KirnSettings.h"

namespace ZELM::QTX::internal {

// Hands out the measured peaks, strongest first, and keeps the books of what has been explained in
// the residual intensities and the working peaks of the data.
class CandidateQueue {
 public:
  // Takes the regions out of the residual intensities that exceed the maximum intensity.
  CandidateQueue(CKirnInputData& data, const KirnSettings& settings);

  // The strongest peak that stands out of the noise, if there is one left. No peak is handed out
  // more than four times in a row.
  std::optional<int> FindMostIntensivePeak();

  // One of these follows: subtracts the pattern that was accepted for the candidate, or clears the
  // surroundings of the first peak of a series that came to nothing.
  void CorrectPeakIntensities(const tagKirnFinderResult& record);
  void ClearPeakRange(int firstPeak);

 private:
  void ClearSaturatedRegions();
  bool IsExhausted(int peak);
  bool StandsOut(int point, double threshold) const;

  CKirnInputData& m_data;
  const KirnSettings& m_settings;
  int m_lastMostIntensivePeak = 0;
  int m_repetitions = 0;
};

}  // namespace ZELM::QTX::internal
