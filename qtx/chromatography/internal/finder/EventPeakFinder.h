#pragma once

#include <span>
#include <vector>

#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/chromatography/internal/finder/ChromPeakFinderImp.h"
#include "qtx/chromatography/internal/finder/EventDetector.h"
#include "qtx/chromatography/internal/finder/PeakBorders.h"
#include "qtx/chromatography/internal/finder/PeakBuilder.h"

namespace ZELM::QTX {

namespace internal {

// The finder behind the working strategies. Points are filtered (Chromatogram), give a noise
// (RunningNoise) and then events (EventDetector) as they arrive. At the end a copy of the events is
// closed, moved onto a baseline (PeakBorders) and turned into peaks (PeakBuilder).
class EventPeakFinder : public CChromPeakFinderImp {
 public:
  void SetParameter(const CParameter& parameter, Code& error) override;
  void Initialize(Code& error) override;
  void DetectEvents(const float* x, const float* y, unsigned int count, Code& error) override;
  void DetectEvents(const Values* x, const Values* y, Code& error) override;
  bool Has_NewEvent(bool& isStart, bool& isEnd, bool& isApex, double& time) override;
  void Detect(const float* x, const float* y, unsigned int count, Code& error) override;
  void Detect(const Values* x, const Values* y, Code& error) override;
  void GetResult(CResult& result, Code& error) override;

 protected:
  explicit EventPeakFinder(const FinderRules& rules) : m_settings(rules) {}

 private:
  template <class T>
  Code TakePoints(std::span<const T> x, std::span<const T> y);
  void ProcessPoints(std::int64_t firstNew);
  PointRange SearchedPoints() const;
  Code BuildPeaks(std::size_t keepingNoise, double leastAtEnd = 0.0);
  const Events& CurrentEvents() const { return m_isBuilt ? m_result.m_events : m_detector.Found(); }

  FinderSettings m_settings;
  Chromatogram m_trace;
  RunningNoise m_noise;
  EventDetector m_detector;
  std::size_t m_eventsBefore = 0;  // the last call

  CChromPeakFinderResult m_result;
  bool m_isBuilt = false;  // whether the result holds the events of all points

  FinalNoise m_finalEstimator;
  std::vector<double> m_finalNoise;
  Events m_closedEvents;
  PeakBorders::Buffers m_borderBuffers;
  PeakBuilder::Buffers m_builderBuffers;
};

}  // namespace internal

class CChromPeakFinderV1Imp final : public internal::EventPeakFinder {
 public:
  CChromPeakFinderV1Imp() : EventPeakFinder(internal::kRulesV1) {}
  CChromPeakFinderImp* Clone() const override { return new CChromPeakFinderV1Imp(*this); }
};

class CChromPeakFinderV2Imp final : public internal::EventPeakFinder {
 public:
  CChromPeakFinderV2Imp() : EventPeakFinder(internal::kRulesV2) {}
  CChromPeakFinderImp* Clone() const override { return new CChromPeakFinderV2Imp(*this); }
};

class CChromPeakFinderV3Imp final : public internal::EventPeakFinder {
 public:
  CChromPeakFinderV3Imp() : EventPeakFinder(internal::kRulesV3) {}
  CChromPeakFinderImp* Clone() const override { return new CChromPeakFinderV3Imp(*this); }
};

}  // namespace ZELM::QTX
