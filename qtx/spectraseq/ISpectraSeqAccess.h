#pragma once

#include <vector>

#include "qtx/calibration/Calibrator.h"
#include "qtx/foundation/QTXError.h"

// The interfaces through which a run of spectra reaches the library: an LC-MS run, a series of
// target spots, an MS/MS run. Spectra are counted from 0 in the order of their times. Every load
// replaces what its outputs held, and these mean something only when it returns QTX_OK.

namespace ZELM::QTX {

class CPeakFinderResult;

// Reads a run. A host supplies the times and the full load of a spectrum; the rest is built on
// these two and may be overridden where the host can do it faster.
//
//   class MyRun : public ISpectraSeqAccess {
//    public:
//     using ISpectraSeqAccess::Load_Spectrum;  // keeps the other forms visible
//     ERRORCODES Load_tValues(std::vector<double>& times) const override;
//     ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
//                              CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
//   };
class ISpectraSeqAccess {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  enum E_TypeOfSpectrum : int {
    UNKNOWN_SPECTRUM = 0,
    PROFILE_SPECTRUM = 1,        // each with masses and a calibrator of its own
    LINE_SPECTRUM = 2,           // a peak list
    CONST_PROFILE_SPECTRUM = 3,  // all on one mass axis
  };

  virtual ~ISpectraSeqAccess() = 0;

  // The acquisition or retention time of every spectrum.
  virtual ERRORCODES Load_tValues(std::vector<double>& times) const = 0;
  virtual ERRORCODES Get_NrSpectra(unsigned int& count) const;

  // The masses x and as many intensities y. A reader that knows no calibration may leave the
  // calibrator as it is, so pass a new one. The masses of a profile spectrum have to ascend for
  // peak finders and filters; CSpectraSeqData and the spectrum operator put others in order.
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                                   std::vector<double>& y) const;
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& y) const;
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                                   CCalibrator& calibrator, E_TypeOfSpectrum& type) const = 0;

  // Whether all spectra have the same masses (to 0.01 ppm), calibrator and type. This loads the
  // whole run. All are false for an empty run and after a failure.
  virtual ERRORCODES Load_Flags(bool& constMassVector, bool& constCalibrator,
                                bool& constTypeOfSpectrum) const;

 protected:
  ISpectraSeqAccess() = default;
  ISpectraSeqAccess(const ISpectraSeqAccess&) = default;
  ISpectraSeqAccess& operator=(const ISpectraSeqAccess&) = default;
};

// A line spectrum, with one element for each line in every vector.
struct LineSpectrumStruct {
  unsigned int index = 0;  // of the spectrum to load
  double value = 0.0;      // for the caller; loads leave it alone
  std::vector<double> x;
  std::vector<double> intensities;
  std::vector<double> areas;
  std::vector<double> widths;
  std::vector<double> snRatios;
};

// Reads a run of line spectra, which tell more about each line. The sixth vector, `extra`, is the
// host's own; the readers of the library deliver it empty.
class ILineSpectraSeqAccess : public ISpectraSeqAccess {
 public:
  ~ILineSpectraSeqAccess() override = 0;

  using ISpectraSeqAccess::Load_Spectrum;
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                                   std::vector<double>& intensities, std::vector<double>& areas,
                                   std::vector<double>& widths, std::vector<double>& snRatios,
                                   std::vector<double>& extra) const;
  virtual ERRORCODES Load_Spectrum(LineSpectrumStruct& lines) const;
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                                   std::vector<double>& intensities, std::vector<double>& areas,
                                   std::vector<double>& widths,
                                   std::vector<double>& snRatios) const;
  virtual ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                                   std::vector<double>& intensities, std::vector<double>& areas,
                                   std::vector<double>& widths, std::vector<double>& snRatios,
                                   std::vector<double>& extra, CCalibrator& calibrator,
                                   E_TypeOfSpectrum& type) const = 0;
  virtual ERRORCODES Load_SpectrumData(unsigned int i, std::vector<double>& areas,
                                       std::vector<double>& widths, std::vector<double>& snRatios,
                                       std::vector<double>& extra) const;

 protected:
  ILineSpectraSeqAccess() = default;
  ILineSpectraSeqAccess(const ILineSpectraSeqAccess&) = default;
  ILineSpectraSeqAccess& operator=(const ILineSpectraSeqAccess&) = default;
};

// Reads a run as the peak lists that a peak finder delivers.
class IPeakListSeqAccess {
 public:
  virtual ~IPeakListSeqAccess() = default;

  virtual CQTXError::ERRORCODES Load_Spectrum(unsigned int i, CPeakFinderResult& peaks) const;
  virtual CQTXError::ERRORCODES Load_Spectrum(unsigned int i, CPeakFinderResult& peaks,
                                              CCalibrator& calibrator,
                                              ISpectraSeqAccess::E_TypeOfSpectrum& type) const = 0;
};

// Tells which spectra of a run are fragment spectra, and of what.
class IMSMSInfoSeqAccess {
 public:
  virtual ~IMSMSInfoSeqAccess() = default;

  // The index is -1 and the m/z is 0 where they are not known.
  virtual CQTXError::ERRORCODES Load_MSMSIndex(unsigned int i, int& index) const = 0;
  virtual CQTXError::ERRORCODES Load_MZPrecursor(unsigned int i, double& mz) const = 0;
};

// A run with fragment spectra: its spectra, and what they are fragments of.
class IMSnSpectraSeqAccess : public ISpectraSeqAccess, public IMSMSInfoSeqAccess {
 public:
  ~IMSnSpectraSeqAccess() override = 0;

 protected:
  IMSnSpectraSeqAccess() = default;
  IMSnSpectraSeqAccess(const IMSnSpectraSeqAccess&) = default;
  IMSnSpectraSeqAccess& operator=(const IMSnSpectraSeqAccess&) = default;
};

// Reads a run as chromatograms: trace k holds the intensity at the k-th mass in every spectrum.
class IChromSeqAccess {
 public:
  virtual ~IChromSeqAccess() = default;

  virtual CQTXError::ERRORCODES Load_xValues(std::vector<double>& x) const = 0;
  virtual CQTXError::ERRORCODES Load_Trace(unsigned int k, std::vector<double>& times,
                                           std::vector<double>& trace) const = 0;
};

// Receives the spectra of a processed run.
class ISpectraSeqWrite {
 public:
  virtual ~ISpectraSeqWrite() = default;

  virtual CQTXError::ERRORCODES Save_Spectrum(unsigned int i, const std::vector<double>& x,
                                              const std::vector<double>& y,
                                              const CCalibrator& calibrator) = 0;
  // Replaces the intensities alone.
  virtual CQTXError::ERRORCODES Save_Spectrum(unsigned int i, const std::vector<double>& y) = 0;
};

}  // namespace ZELM::QTX
