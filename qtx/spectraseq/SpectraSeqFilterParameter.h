#pragma once

#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

#include "qtx/filters/BaseFilterParameter.h"

// Settings of the filters that take a run one spectrum at a time, and of the lock-mass calibration.
// A setter that returns false has refused the value and kept the one before; widths and thresholds
// must be above 0.

namespace ZELM::QTX {

// The base of these settings.
class CSpectraSeqFilterParameter
    : public internal::ParameterKind<CSpectraSeqFilterParameter, CBaseFilterParameter,
                                     CParameter::SPECTRA_SEQ_FILTER_PARAMETER> {
 public:
  using ParameterKind::operator=;
};

// The spectrum operator, CFilterBase::SPECTRA_SEQ_OP, combines the spectra of a run into one:
//
//   #include "qtx/filters/FilterBase.h"
//   #include "qtx/spectraseq/SpectraSeqFilterResult.h"
//
//   CSpectraSeqOpParameter settings;
//   settings.Set_SpectrumMode(CSpectraSeqOpParameter::INTERPOLATED_ON_GRID);
//   settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
//   settings.Set_Calibrator(calibrator);  // or a mass width far below that of the peaks
//   int error;
//   CFilterBase sum(CFilterBase::SPECTRA_SEQ_OP, settings, error);
//   for (Spectrum& spectrum : run) sum.Filter(&spectrum.masses, &spectrum.intensities, error);
//   CSpectraSeqFilterResult result;
//   sum.GetResult(result, error);  // may be asked for at any time
//
// Set both modes. A CSpectrumDataParameter can give a spectrum its calibrator, a scaling, and
// further values for each point that are combined along with the intensities. Spectra that are
// empty or whose masses and intensities differ in number are ignored, and so are points whose mass
// is not finite; the order of the points does not matter. When a stray mass or a tiny width would
// give a grid of ten million points, and a hundred times as many as the spectra have, the spectrum
// is refused with FILTER_EXCEPTION.
//
// The first spectrum fixes all settings but the algorithm mode and the choice among related
// spectrum modes. Take a new filter for a new run.
class CSpectraSeqOpParameter
    : public internal::ParameterKind<CSpectraSeqOpParameter, CSpectraSeqFilterParameter,
                                     CParameter::SPECTRA_SEQ_OP_PARAMETER> {
 public:
  enum E_ALGORITHM_MODE : int {
    NO_ALGORITHM = 0,              // the modes 0 to 5 then add nothing, the others average
    AVERAGE = 1,                   // the sum, divided by the scalings of all spectra
    SUM = 2,                       // of the scaled intensities
    AVERAGE_OF_CONTRIBUTIONS = 3,  // the sum, divided by the scalings of what fell on that point
  };
  enum E_SPECTRUM_MODE : int {
    // On a grid that grows to cover all spectra, and the start and end mass. Its points are those
    // of the calibrator, or without one lie a mass width apart.
    GRID_ONLY = 0,
    NEAREST_ON_GRID = 1,
    // For profile spectra. Gaps of two points and more count as zeros that an export left out.
    // Where it left only scattered ions, their spectrum needs its calibrator, or they come out too
    // wide.
    INTERPOLATED_ON_GRID = 2,
    CENTROIDS_ON_GRID = 4,  // each point lies at the centroid of the lines that fell on it
    // A line joins the nearest one so far if that is within the width. When the new mean would
    // leave an earlier member further behind than that, the plain mean stays where it is, and the
    // mean that is weighted by intensity turns the line away.
    LINE_LIST = 3,
    WEIGHTED_LINE_LIST = 5,
    // Lines fall into fixed bins of one width. Those beyond the m/z axis, if one is set, fall into
    // its first or last bin, and those outside the start and end mass are ignored. In these and the
    // next two modes, results that lie within the width of each other are joined in the end.
    BINNED_LINES = 6,
    WEIGHTED_BINNED_LINES = 7,
    // For the sum of many spectra, where a line list splits ions whose masses scatter. A line with
    // any intensity joins the nearest one so far if that is within the width.
    MERGED_LINES = 8,
    WEIGHTED_MERGED_LINES = 9,
  };
  static constexpr double kDefaultMassWidth = 0.1;
  using ParameterKind::operator=;

  bool Set_AlgorithmMode(E_ALGORITHM_MODE algorithm) { return m_own.algorithm.Set(algorithm); }
  bool Get_AlgorithmMode(E_ALGORITHM_MODE& algorithm) const {
    return m_own.algorithm.Get(algorithm);
  }
  bool Set_SpectrumMode(E_SPECTRUM_MODE mode) { return m_own.mode.Set(mode); }
  bool Get_SpectrumMode(E_SPECTRUM_MODE& mode) const { return m_own.mode.Get(mode); }

  // The width in units of mass, in ppm or in 1/m; of those that are set, the last counts. A grid
  // always takes the first. By default it is 0.1 mass units. For the centroids of a quadrupole take
  // 0.5, which gathers their scatter and keeps nominal masses apart.
  bool Set_MassWidth(double width) { return m_own.width.SetIf(width > 0.0, width); }
  bool Get_MassWidth(double& width) const { return m_own.width.Get(width); }
  bool Set_MassWidthPPM(double ppm) { return m_own.ppm.SetIf(ppm > 0.0, ppm); }
  bool Get_MassWidthPPM(double& ppm) const { return m_own.ppm.Get(ppm); }
  bool Set_InverseMassWidth(double inverseWidth) {
    return m_own.inverseWidth.SetIf(inverseWidth > 0.0, inverseWidth);
  }
  bool Get_InverseMassWidth(double& inverseWidth) const {
    return m_own.inverseWidth.Get(inverseWidth);
  }

  // For the binned modes: what is taken off a mass to find its bin, by default the mean distance of
  // the first spectrum's lines from whole masses; and the centres of the first and the last bin.
  bool Set_MeanMassOffset(double offset) { return m_own.offset.Set(offset); }
  bool Get_MeanMassOffset(double& offset) const { return m_own.offset.Get(offset); }
  bool Set_MZAxis(double low, double high) { return m_own.axis.SetIf(high > low, {low, high}); }
  bool Get_MZAxis(double& low, double& high) const {
    if (m_own.axis.Has()) std::tie(low, high) = m_own.axis.Value();
    return m_own.axis.Has();
  }

 private:
  struct {
    internal::Setting<E_ALGORITHM_MODE> algorithm;
    internal::Setting<E_SPECTRUM_MODE> mode;
    internal::Setting<double> width;
    internal::Setting<double> ppm;
    internal::Setting<double> inverseWidth;
    internal::Setting<double> offset;
    internal::Setting<std::pair<double, double>> axis;
  } m_own;
};

// CFilterBase::SPECTRA_SEQ_OP_CALIB recalibrates profile spectra one by one against calibrants, and
// adds them up. Hand each spectrum over with a CSpectrumDataParameter that holds its calibrator;
// when it could be recalibrated, the new calibrator is there afterwards. The result is the sum,
// which is recalibrated as well, with the calibrants that were used last.
class CSpectraSeqOpCalibParameter
    : public internal::ParameterKind<CSpectraSeqOpCalibParameter, CSpectraSeqFilterParameter,
                                     CParameter::SPECTRA_SEQ_OP_CALIB_PARAMETER> {
 public:
  using E_ALGORITHM_MODE = CSpectraSeqOpParameter::E_ALGORITHM_MODE;
  enum E_CALIBLIST_MODE : int {
    NO_CALIBLIST_MODE = 0,  // unsets the mode, and the calibrants are collected
    GIVEN_CALIBRANTS = 1,
    // The dominant peaks that are in more than a third of the spectra so far.
    COLLECTED_CALIBRANTS = 2,
  };
  static constexpr double kDefaultPeakWidth = 0.2;
  static constexpr double kDefaultThreshSN = 2.0;
  static constexpr double kDefaultMassWidth = 0.2;
  using ParameterKind::operator=;

  // Kept for the caller; the filter does not read it.
  bool Set_NumOfStoredSpectra(unsigned int storedSpectra) {
    return m_own.storedSpectra.Set(storedSpectra);
  }
  bool Get_NumOfStoredSpectra(unsigned int& storedSpectra) const {
    return m_own.storedSpectra.Get(storedSpectra);
  }

  // Where the calibrants come from, COLLECTED_CALIBRANTS by default, and their masses.
  bool Set_CalibListMode(E_CALIBLIST_MODE mode) {
    m_own.listMode.Unset();
    return m_own.listMode.SetIf(mode != NO_CALIBLIST_MODE, mode);
  }
  bool Get_CalibListMode(E_CALIBLIST_MODE& mode) const { return m_own.listMode.Get(mode); }
  bool Set_CalibList(const std::vector<double>& calibrants) {
    return m_own.calibrants.Set(calibrants);
  }
  bool Get_CalibList(std::vector<double>& calibrants) const {
    return m_own.calibrants.Get(calibrants);
  }

  // The peaks that are searched: their width in units of mass, or in its place the resolving power,
  // and their least signal-to-noise ratio; 0.2 and 2 by default.
  bool Set_PeakWidth(double peakWidth) { return m_own.peakWidth.SetIf(peakWidth > 0.0, peakWidth); }
  bool Get_PeakWidth(double& peakWidth) const { return m_own.peakWidth.Get(peakWidth); }
  bool Set_Resolution(double resolution) {
    return m_own.resolution.SetIf(resolution > 0.0, resolution);
  }
  bool Get_Resolution(double& resolution) const { return m_own.resolution.Get(resolution); }
  bool Set_ThreshSN(double threshSN) { return m_own.threshSN.SetIf(threshSN > 0.0, threshSN); }
  bool Get_ThreshSN(double& threshSN) const { return m_own.threshSN.Get(threshSN); }

  // How far a peak may lie from its calibrant, in units of mass (0.2 by default), in ppm or in 1/m.
  // The window shrinks from there to a sixth, or in more steps to the least width. A width in units
  // of mass holds at the mean calibrant and is proportional to the mass elsewhere. Calibrants are
  // collected only from spectra that agree with each other within the width.
  bool Set_MassWidth(double width) { return m_own.width.SetIf(width > 0.0, width); }
  bool Get_MassWidth(double& width) const { return m_own.width.Get(width); }
  bool Set_MassWidthPPM(double ppm) { return m_own.ppm.SetIf(ppm > 0.0, ppm); }
  bool Get_MassWidthPPM(double& ppm) const { return m_own.ppm.Get(ppm); }
  bool Set_InverseMassWidth(double inverseWidth) {
    return m_own.inverseWidth.SetIf(inverseWidth > 0.0, inverseWidth);
  }
  bool Get_InverseMassWidth(double& inverseWidth) const {
    return m_own.inverseWidth.Get(inverseWidth);
  }
  // Once set, only spectra in which four calibrants are found are corrected.
  bool Set_MinMassWidthPPM(double leastPPM) {
    return m_own.leastPPM.SetIf(leastPPM > 0.0, leastPPM);
  }
  bool Get_MinMassWidthPPM(double& leastPPM) const { return m_own.leastPPM.Get(leastPPM); }

  // SUM by default. Either kind of average divides the sum by the scalings of all spectra.
  bool Set_AlgorithmMode(E_ALGORITHM_MODE algorithm) { return m_own.algorithm.Set(algorithm); }
  bool Get_AlgorithmMode(E_ALGORITHM_MODE& algorithm) const {
    return m_own.algorithm.Get(algorithm);
  }

 private:
  struct {
    internal::Setting<unsigned int> storedSpectra;
    internal::Setting<E_CALIBLIST_MODE> listMode;
    internal::Setting<std::vector<double>> calibrants;
    internal::Setting<double> peakWidth;
    internal::Setting<double> resolution;
    internal::Setting<double> threshSN;
    internal::Setting<double> width;
    internal::Setting<double> ppm;
    internal::Setting<double> inverseWidth;
    internal::Setting<double> leastPPM;
    internal::Setting<E_ALGORITHM_MODE> algorithm;
  } m_own;
};

// An ion that is in the spectra throughout a run. It counts only when all three values are set.
class CLockMass {
 public:
  CLockMass() = default;
  // Unlike the setter this keeps the sign of the tolerance; nothing lies within a negative one.
  CLockMass(double mz, double tolerance, bool isSpecified) {
    m_own.mz.Set(mz);
    m_own.tolerance.Set(tolerance);
    m_own.isSpecified.Set(isSpecified);
  }
  CLockMass(const CLockMass&) = default;
  CLockMass& operator=(const CLockMass&) = default;
  virtual ~CLockMass() = default;

  void Set_MZ(double mz) { m_own.mz.Set(mz); }
  bool Get_MZ(double& mz) const { return m_own.mz.Get(mz); }
  // How far to either side its peak is searched, in units of m/z.
  void Set_MZTolerance(double tolerance) { m_own.tolerance.Set(std::abs(tolerance)); }
  bool Get_MZTolerance(double& tolerance) const { return m_own.tolerance.Get(tolerance); }
  // Whether the m/z is the true one. Otherwise it only says where to search, and the run is locked
  // to the mean of what is found there.
  void Set_SpecifiedLockMass(bool isSpecified) { m_own.isSpecified.Set(isSpecified); }
  bool Get_SpecifiedLockMass(bool& isSpecified) const { return m_own.isSpecified.Get(isSpecified); }

  bool operator==(const CLockMass& other) const {
    const auto same = [](const auto& a, const auto& b) {
      return a.Has() == b.Has() && a.Value() == b.Value();
    };
    return same(m_own.mz, other.m_own.mz) && same(m_own.tolerance, other.m_own.tolerance) &&
           same(m_own.isSpecified, other.m_own.isSpecified);
  }

 private:
  struct {
    internal::Setting<double> mz;
    internal::Setting<double> tolerance;
    internal::Setting<bool> isSpecified;
  } m_own;
};

// Settings of CSequenceFilter::LOCK_MASS_CALIBRATION.
class CSpectraSeqLockMassParameter
    : public internal::ParameterKind<CSpectraSeqLockMassParameter, CSpectraSeqFilterParameter,
                                     CParameter::SPECTRA_SEQ_LOCK_MASS_PARAMETER> {
 public:
  // Which constant of a time-of-flight calibrator takes up the drift. Other numbers correct
  // nothing.
  enum E_LOCKMASS_MODE : int {
    SHIFT_FLIGHT_TIME = 0,
    SCALE_FLIGHT_TIME = 1,
    SHIFT_MASS = 2,  // for the calibrators of the second generation, TOF2
  };
  static constexpr E_LOCKMASS_MODE kDefaultLockMassMode = SCALE_FLIGHT_TIME;
  using ParameterKind::operator=;

  // When any that is specified is found, the others are only watched.
  void Set_LockMasses(const std::vector<CLockMass>& lockMasses) {
    m_own.lockMasses.Set(lockMasses);
  }
  bool Get_LockMasses(std::vector<CLockMass>& lockMasses) const {
    return m_own.lockMasses.Get(lockMasses);
  }
  // SCALE_FLIGHT_TIME by default.
  void Set_LockMassMode(const E_LOCKMASS_MODE& mode) { m_own.mode.Set(mode); }
  bool Get_LockMassMode(E_LOCKMASS_MODE& mode) const { return m_own.mode.Get(mode); }
  // Weighs each lock peak by the root of its intensity; off by default.
  void Set_UseIntensityWeighting(bool isWeighted) { m_own.isWeighted.Set(isWeighted); }
  bool Get_UseIntensityWeighting(bool& isWeighted) const {
    return m_own.isWeighted.Get(isWeighted);
  }
  // Weaker peaks are not found; 0 by default.
  void Set_IntensityThreshold(double threshold) { m_own.threshold.Set(threshold); }
  bool Get_IntensityThreshold(double& threshold) const { return m_own.threshold.Get(threshold); }
  // The drift is smoothed over at least this time, in the units of the run; 0 by default.
  void Set_MinimalAveragingTime(double time) { m_own.time.Set(time); }
  bool Get_MinimalAveragingTime(double& time) const { return m_own.time.Get(time); }

 private:
  struct {
    internal::Setting<std::vector<CLockMass>> lockMasses;
    internal::Setting<E_LOCKMASS_MODE> mode;
    internal::Setting<bool> isWeighted;
    internal::Setting<double> threshold;
    internal::Setting<double> time;
  } m_own;
};

}  // namespace ZELM::QTX
