#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "qtx/peakfinding/internal/enhanced/EnhSumPeakModel.h"

namespace ZELM::QTX {

// The scan of the enhanced summation finder over one range. It keeps the sums of the windows around
// its place. Where they rise clearly, it fits the model to the flank or else takes the place where
// they turn, and subtracts the peak from the sums. An intensity that is not finite counts as 0.
class CEnhSumPeakFinderCore {
 public:
  struct Peak {
    double position;  // the fractional index within the range
    double height;
  };

  // A flank begins where two windows differ by more than the threshold. Intensities and model have
  // to outlive the scan.
  CEnhSumPeakFinderCore(std::span<const double> intensities, const CEnhSumPeakModelConstants& model,
                        double threshold);

  // How many points at the end of a range are left out.
  static int Margin(const tagEnhSumPeakFinderCoreParameter& core);

  std::vector<Peak> Scan();

 private:
  // A peak at index - fraction, with its core pair.
  struct Candidate {
    int index;
    double fraction, amplitude;
  };

  double& Sum(int start) { return m_sums[start & (kRingSize - 1)]; }
  double Pair(int index) {
    return Sum(index - m_core.SecondaryCoreOffset()) + Sum(index - m_core.CoreOffset());
  }
  double Slope() { return Sum(m_place) - Sum(m_place - m_core.m_nSWidth - 1); }

  void Step();
  std::optional<Candidate> ClimbFlank();
  std::optional<Candidate> FitFlank();
  bool AcceptPeak(const Candidate& peak);
  void SubtractPeakModel(const Candidate& peak);

  static constexpr int kRingSize = 256;

  std::span<const double> m_y;
  const CEnhSumPeakModelConstants& m_model;
  const tagEnhSumPeakFinderCoreParameter m_core;
  double m_threshold;
  int m_lead;  // of the newest sum over the place
  int m_lastPlace;
  int m_place;
  std::array<double, kRingSize> m_sums{};  // by the first point of their windows
  double m_runningSum = 0.0;               // the newest, untouched by subtractions
  std::optional<Candidate> m_lastPeak;
};

}  // namespace ZELM::QTX
