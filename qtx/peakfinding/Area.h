#pragma once

#include <vector>

namespace ZELM::QTX {

// Integrates the signal y of a peak from the data point `start` to the data point `end`, over the
// positions x of the points or over their indices, above a straight baseline.
//
//   double area;
//   int error;
//   CArea().IntegrateOverMass(area, &masses, &intensities, start, end, CArea::LEVELS_AT_LIMITS,
//                             error);
//
// The error is 1 (QTX_OK) on success, CINTEGRATION_ARRAYSIZE for missing or unequal data,
// CINTEGRATION_INDICES_OUT_OF_RANGE for limits outside them, CINTEGRATION_POINTS_NOT_STRICTLY_
// MONOTONE for positions without order, and AREA_NOIMPLEMENTATION for what a strategy does not
// offer; the area then means nothing. Any number of threads may share an object.
class CArea {
 public:
  // Any other number means CUBICS.
  enum ENUM_STRATEGY : int {
    CUBICS = 0,       // through neighbouring points
    TRAPEZOIDS = 1,   // over indices only
    NO_AREAS = 2,     // tells peak finders not to compute areas; means CUBICS here
    SPLINE = 3,       // over all positions, whatever the limits; without baseline
    POINT_CELLS = 4,  // as SPLINE, every point counting for half the way to its neighbours
  };

  // The heights of the baseline at both limits. Any other number means NO_LEVELS.
  enum ENUM_LEVELBASELINE : int {
    NO_LEVELS = 0,
    LEVELS_AT_LIMITS = 1,       // the signal at the limits
    LEVELS_OUTSIDE_LIMITS = 2,  // the mean of those points outside each limit that agree
  };

  CArea() = default;
  explicit CArea(ENUM_STRATEGY strategy) : m_strategy(strategy) {}
  CArea(const CArea&) = default;
  CArea& operator=(const CArea&) = default;
  virtual ~CArea() = default;

  ENUM_STRATEGY GetStrategyID() const { return m_strategy; }
  int GetErrorCode() const { return 1; }  // failures are told by the operations alone

  void IntegrateOverMass(double& area, const std::vector<double>* x, const std::vector<double>* y,
                         int start, int end, ENUM_LEVELBASELINE rule, int& error) const;
  void IntegrateOverIndex(double& area, const std::vector<double>* y, int start, int end,
                          ENUM_LEVELBASELINE rule, int& error) const;

  // The same above a line through two levels, at positions given as indices. From the range of the
  // peak the height of the line half way between both positions is subtracted.
  void IntegrateOverMass(double& area, const std::vector<double>* x, const std::vector<double>* y,
                         int start, int end, double levelPosStart, double levelPosEnd,
                         double levelStart, double levelEnd, int& error) const;
  void IntegrateOverIndex(double& area, const std::vector<double>* y, int start, int end,
                          double levelPosStart, double levelPosEnd, double levelStart,
                          double levelEnd, int& error) const;

 private:
  ENUM_STRATEGY m_strategy = CUBICS;
};

}  // namespace ZELM::QTX
