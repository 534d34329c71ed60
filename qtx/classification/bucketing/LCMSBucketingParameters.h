#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/classification/preparation/ClassificationPrepParameter.h"

namespace ZELM::QTX {

class ISpectraSeqAccess;

// A rectangle of masses and retention times, edges included, whose peaks a bucketing leaves out.
// Cells are ordered by their minimal time alone.
class tExclusionCell {
 public:
  tExclusionCell() = default;
  tExclusionCell(double minMass, double maxMass, double minTime, double maxTime)
      : m_minMass(minMass), m_maxMass(maxMass), m_minTime(minTime), m_maxTime(maxTime) {}

  void SetMinMass(const double& mass) { m_minMass = mass; }
  const double& GetMinMass() const { return m_minMass; }
  void GetMinMass(double& mass) const { mass = m_minMass; }
  void SetMaxMass(const double& mass) { m_maxMass = mass; }
  const double& GetMaxMass() const { return m_maxMass; }
  void GetMaxMass(double& mass) const { mass = m_maxMass; }
  void SetMinTime(const double& time) { m_minTime = time; }
  const double& GetMinTime() const { return m_minTime; }
  void GetMinTime(double& time) const { time = m_minTime; }
  void SetMaxTime(const double& time) { m_maxTime = time; }
  const double& GetMaxTime() const { return m_maxTime; }
  void GetMaxTime(double& time) const { time = m_maxTime; }

  friend bool operator==(const tExclusionCell&, const tExclusionCell&) = default;
  friend bool operator<(const tExclusionCell& a, const tExclusionCell& b) {
    return a.m_minTime < b.m_minTime;
  }
  friend bool operator<(const tExclusionCell& cell, double time) { return cell.m_minTime < time; }
  friend bool operator<(double time, const tExclusionCell& cell) { return time < cell.m_minTime; }

 private:
  double m_minMass = -1.0;
  double m_maxMass = -1.0;
  double m_minTime = -1.0;
  double m_maxTime = -1.0;
};

// The run and the grid of an LCMSBucketing. Times are in the unit of the run. The normalization of
// the base class plays no part.
class LCMSBucketingParameters : public CClassificationPrepParameter {
 public:
  // Where the columns lie.
  enum E_LCMS_BUCKETING_MASS_SCALE_TYPE : int {
    SIMPLE_SCALE = 0,  // the columns start at the minimal mass
    PIVOT_SCALE = 1,   // their centres are multiples of their width
  };

  // The mean distance of the nominal masses of peptides.
  static constexpr double kDefaultMassIntervalWidth = 1.00048;
  static constexpr double kWholeBucket = -1.0;

  E_KORVANT_PREP_PARAMETER GetClassID() const override { return PARAMETER_LCMS; }
  void PrintParameters(std::ostream* const stream) const override;

  // The run stays with the host. Its masses ascend within each spectrum.
  void SetInputSSA(const ISpectraSeqAccess* run) { m_run = run; }
  void GetInputSSA(const ISpectraSeqAccess*& run) const { run = m_run; }

  // The bounds: by default the times from 0 to 10 and the masses from 0 to 100. An ion exactly on
  // a bound can be left out, so nominal masses want bounds half a unit outside.
  void SetMinimalTime(double time) { m_grid.minimalTime = time; }
  double GetMinimalTime() const { return m_grid.minimalTime; }
  void GetMinimalTime(double& time) const { time = m_grid.minimalTime; }
  void SetMaximalTime(double time) { m_grid.maximalTime = time; }
  double GetMaximalTime() const { return m_grid.maximalTime; }
  void GetMaximalTime(double& time) const { time = m_grid.maximalTime; }
  void SetMinimalMass(double mass) { m_grid.minimalMass = mass; }
  double GetMinimalMass() const { return m_grid.minimalMass; }
  void GetMinimalMass(double& mass) const { mass = m_grid.minimalMass; }
  void SetMaximalMass(double mass) { m_grid.maximalMass = mass; }
  double GetMaximalMass() const { return m_grid.maximalMass; }
  void GetMaximalMass(double& mass) const { mass = m_grid.maximalMass; }

  // The rows: their height, 1 by default, or their number when the height is not above 0.
  void SetSizeOfTimeInterval(double size) { m_grid.timeIntervalSize = size; }
  double GetSizeOfTimeInterval() const { return m_grid.timeIntervalSize; }
  void GetSizeOfTimeInterval(double& size) const { size = m_grid.timeIntervalSize; }
  void SetNumberOfTimeIntervals(unsigned int count) { m_grid.timeIntervals = count; }
  unsigned int GetNumberOfTimeIntervals() const { return m_grid.timeIntervals; }
  void GetNumberOfTimeIntervals(unsigned int& count) const { count = m_grid.timeIntervals; }

  // The columns are as wide as the interval, by default 1.00048, times the scaling, by default 1. A
  // scaling is cut to a whole number, or raised to the reciprocal of one; 0 stands for 1. The scale
  // is PIVOT_SCALE by default. The bucketing finds the number of columns.
  void SetMassIntervalWidth(double width) { m_grid.massIntervalWidth = width; }
  double GetMassIntervalWidth() const { return m_grid.massIntervalWidth; }
  void GetMassIntervalWidth(double& width) const { width = m_grid.massIntervalWidth; }
  void SetMassScaling(double scaling);
  double GetMassScaling() const { return m_grid.massScaling; }
  void GetMassScaling(double& scaling) const { scaling = m_grid.massScaling; }
  void SetMassScale(E_LCMS_BUCKETING_MASS_SCALE_TYPE scale) { m_grid.massScale = scale; }
  E_LCMS_BUCKETING_MASS_SCALE_TYPE GetMassScale() const { return m_grid.massScale; }
  unsigned int GetNumberOfMassIntervals() const { return m_grid.massIntervals; }
  void GetNumberOfMassIntervals(unsigned int& count) const { count = m_grid.massIntervals; }

  // With the kernel, which is off by default, a peak is spread evenly over a rectangle around it,
  // so that a small drift moves only a small share into the next bucket. A width that is not above
  // 0, as by default, or exceeds that of a bucket, stands for that of a bucket.
  void SetKernelizingUsage(bool use) { m_grid.useKernel = use; }
  bool GetKernelizingUsage() const { return m_grid.useKernel; }
  void SetKernelMassWidth(double width) { m_grid.kernelMassWidth = width; }
  double GetKernelMassWidth() const { return m_grid.kernelMassWidth; }
  void GetKernelMassWidth(double& width) const { width = m_grid.kernelMassWidth; }
  void SetKernelTimeWidth(double width) { m_grid.kernelTimeWidth = width; }
  double GetKernelTimeWidth() const { return m_grid.kernelTimeWidth; }
  void GetKernelTimeWidth(double& width) const { width = m_grid.kernelTimeWidth; }

  // What is left out; nothing by default.
  void SetExclusionCells(const std::vector<tExclusionCell>& cells) { m_cells = cells; }
  std::vector<tExclusionCell> GetExclusionCells() const { return m_cells; }
  void GetExclusionCells(std::vector<tExclusionCell>& cells) const { cells = m_cells; }

  // Compares the grids, and as many cells as both have.
  bool operator==(const LCMSBucketingParameters& other) const;

 private:
  friend class LCMSBucketing;

  struct Grid {
    bool operator==(const Grid&) const = default;

    double maximalTime = 10.0;
    double minimalTime = 0.0;
    unsigned int timeIntervals = 10;
    double timeIntervalSize = 1.0;
    double minimalMass = 0.0;
    double maximalMass = 100.0;
    double massScaling = 1.0;
    unsigned int massIntervals = 100;
    double massIntervalWidth = kDefaultMassIntervalWidth;
    E_LCMS_BUCKETING_MASS_SCALE_TYPE massScale = PIVOT_SCALE;
    double kernelMassWidth = kWholeBucket;
    double kernelTimeWidth = kWholeBucket;
    bool useKernel = false;
  };

  const ISpectraSeqAccess* m_run = nullptr;
  Grid m_grid;
  std::vector<tExclusionCell> m_cells;
};

std::ostream& operator<<(std::ostream& stream, const LCMSBucketingParameters& parameters);
std::ofstream& operator<<(std::ofstream& file, const LCMSBucketingParameters& parameters);

}  // namespace ZELM::QTX
