#pragma once

#include <memory>
#include <string>
#include <vector>

#include "qtx/foundation/IRequest.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"

namespace ZELM::QTX {

class CSpectraSeqAccess;
class CSpectraSeqDataImp;
class CTraceArraySSA;

// A run of spectra on one common mass axis, which is what processing across the run needs. How the
// axis is found depends on the type of the first spectrum:
//
// - A run of CONST_PROFILE_SPECTRUM keeps the axis that all its spectra share.
// - PROFILE_SPECTRUM is laid on an even axis whose step is the mass accuracy, even if all spectra
//   have the same masses. Each point takes the strongest intensity within a step. Gaps of two
//   points and more count as zeros that an export has left out.
// - The lines of LINE_SPECTRUM are gathered into clusters. Their centres are the axis, or the
//   masses of their strong lines where these lie elsewhere. A line joins a cluster that is nearer
//   than the mass accuracy, and so do clusters that drift together.
//
// The axis is built by the first getter that needs it, so set the mass accuracy before. Profile
// spectra stay with their reader, which belongs to the caller and must outlive the store and its
// copies; of line spectra the intensities are held in memory.
//
// This subtracts a stored baseline from a spectrum of any time, on any axis:
//
//   baseLine.Add_yValues(time, masses, intensities, CSpectraSeqData::ADD, -1.0, 1.0);
//
// Without a run every operation answers with the error code of the store. What a reader throws
// reaches the caller and leaves SPECTRASEQDATA_LOADEXCEPTION as that code. Even a const store
// serves one thread at a time.
class CSpectraSeqData {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  // What Add_yValues() does with the intensities that are there.
  enum E_AddMode : int {
    ADD = 0,
    REPLACE = 1,
    // Where the store has built the axis, the other modes take the strongest of the nearest point
    // and its two neighbours within the mass accuracy. This one takes the nearest point alone.
    REPLACE_BY_NEAREST = 2,
  };
  // How spectra that share their axis are brought to another one. Beyond its ends they stay level.
  enum ENUM_INTERPOLATION_MODE : int {
    LINEAR_INTERPOLATION = 0,
    WINDOW_MAXIMUM = 1,  // the strongest point within the mass accuracy
  };
  enum E_TypeOfDump : int { DUMP_SPECTRA = 0 };  // there is one

  static constexpr double kDefaultMassAccuracy = 0.22;

  CSpectraSeqData();
  CSpectraSeqData(const ISpectraSeqAccess* reader, unsigned int loadFlags);
  CSpectraSeqData(const std::vector<double>& times, const std::vector<double>& x,
                  const std::vector<std::vector<double>>& traces,
                  const ENUM_INTERPOLATION_MODE& mode, const double& massAccuracy);
  CSpectraSeqData(const CSpectraSeqData& other);
  CSpectraSeqData& operator=(const CSpectraSeqData& other);
  virtual ~CSpectraSeqData();

  // Attaches a run of at least one spectrum; one that has grown has to be attached again. Unless
  // loadFlags is 0 the reader is asked what its spectra have in common; a run of
  // CONST_PROFILE_SPECTRUM needs that, and gives SPECTRASEQDATA_NOIMPL otherwise. While no run
  // could be read yet, the code stays SPECTRASEQDATA_NOTINIT.
  ERRORCODES Set_SpectraSeqAccess(const ISpectraSeqAccess* reader, unsigned int loadFlags);
  // A run that is held in memory: traces[k][i] is the intensity at x[k] and times[i].
  ERRORCODES Set_Data(const std::vector<double>& times, const std::vector<double>& x,
                      const std::vector<std::vector<double>>& traces,
                      const ENUM_INTERPOLATION_MODE& mode, const double& massAccuracy);
  ERRORCODES Get_Data(std::vector<double>& times, std::vector<double>& x,
                      std::vector<std::vector<double>>& traces, ENUM_INTERPOLATION_MODE& mode,
                      double& massAccuracy) const;
  // A faster way to the traces of the attached run, if its spectra share their axis.
  ERRORCODES Set_ChromSeqAccess(const IChromSeqAccess* chromReader);
  ERRORCODES Get_ErrorCode() const { return m_error; }

  // The request is asked while the axis is built; a stop gives SPECTRASEQPROC_ABORT, and the next
  // getter starts again. Both tell whether there is a request.
  bool Set_IRequest(IRequest* request) const;
  bool Get_IRequest(IRequest** request) const;

  // In units of mass, for the attached run; 0.22 by default, and a negative one becomes 0. Lines of
  // unit resolution want 0.5. An even axis is refused with QTX_ALLOC when the accuracy is 0, or so
  // fine that the axis would have some millions of points and a hundred times as many as the run.
  // One stray mass can have the same effect.
  ERRORCODES Set_MassAccuracy(double massAccuracy);
  ERRORCODES Set_iParameter(const ENUM_INTERPOLATION_MODE& mode, const double& massAccuracy);
  ERRORCODES Get_iParameter(ENUM_INTERPOLATION_MODE& mode, double& massAccuracy) const;

  // The forms that return a reference make no copy. Intensities change with the request for another
  // spectrum, the rest stays until another run is attached.
  ERRORCODES Get_NumOfSpectra(unsigned int& count) const;
  virtual const std::vector<double>& Get_tValues(ERRORCODES& error) const;
  virtual ERRORCODES Get_tValues(std::vector<double>& times) const;
  ERRORCODES Get_SizeOfSpectrum(unsigned int& size) const;
  const std::vector<double>& Get_xValues(ERRORCODES& error) const;
  ERRORCODES Get_xValues(std::vector<double>& x) const;
  // That of the first spectrum.
  const CCalibrator& Get_Calibrator(ERRORCODES& error) const;
  ERRORCODES Get_Calibrator(CCalibrator& calibrator) const;

  const std::vector<double>& Get_yValues(unsigned int i, ERRORCODES& error) const;
  ERRORCODES Get_yValues(unsigned int i, std::vector<double>& y) const;
  ERRORCODES Get_Spectrum(unsigned int i, std::vector<double>& y) const {
    return Get_yValues(i, y);
  }
  ERRORCODES Get_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y) const;
  // The intensity at the k-th point of the axis in every spectrum.
  ERRORCODES Get_Trace(unsigned int k, std::vector<double>& trace) const;

  // With S the run's spectrum at the time and on the masses x, y becomes weight * S + weightOfY * y
  // (ADD), or weight * S. S is interpolated between the two nearest times, and is the first or last
  // spectrum outside the run. A failure leaves y as it is.
  ERRORCODES Add_yValues(double time, const std::vector<double>& x, std::vector<double>& y,
                         E_AddMode mode, double weight, double weightOfY) const;

  // Writes each spectrum to a text file that is named by the prefix, its time and ".dat".
  ERRORCODES Dump(E_TypeOfDump type, const std::string& prefix) const;

 protected:
  bool CheckImp() const { return m_store != nullptr; }
  ERRORCODES InitImp(CSpectraSeqAccess* access);

 private:
  template <class Call>
  ERRORCODES Forward(Call call) const;

  mutable ERRORCODES m_error = CQTXError::SPECTRASEQDATA_NOTINIT;
  std::shared_ptr<const CTraceArraySSA> m_traces;  // never changes, so that copies can share it
  std::unique_ptr<CSpectraSeqAccess> m_access;
  std::unique_ptr<CSpectraSeqDataImp> m_store;
  std::vector<double> m_noValues;
  CCalibrator m_noCalibrator;
  mutable IRequest* m_request = nullptr;
};

}  // namespace ZELM::QTX
