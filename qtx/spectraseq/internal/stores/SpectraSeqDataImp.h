#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <string>
#include <vector>

#include "qtx/spectraseq/SpectraSeqAccess.h"
#include "qtx/spectraseq/SpectraSeqData.h"

namespace ZELM::QTX {

namespace internal {

// How a stored spectrum goes into a caller's intensities.
struct Addition {
  CSpectraSeqData::E_AddMode mode;
  double weight;
  double weightOfY;

  // Calls valueAt(k) for ascending k. Adding leaves the length of y as it is.
  template <class ValueAt>
  void Apply(std::size_t count, std::vector<double>& y, ValueAt valueAt) const {
    if (mode == CSpectraSeqData::ADD) {
      count = std::min(count, y.size());
      for (std::size_t k = 0; k < count; ++k) y[k] = y[k] * weightOfY + valueAt(k) * weight;
    } else {
      y.resize(count);
      for (std::size_t k = 0; k < count; ++k) y[k] = valueAt(k) * weight;
    }
  }
};

}  // namespace internal

// Base of the stores behind CSpectraSeqData: the times, the common axis and the interpolation in
// time. A store says how a spectrum gets onto its axis, and from there onto a caller's.
class CSpectraSeqDataImp {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using InterpolationMode = CSpectraSeqData::ENUM_INTERPOLATION_MODE;

  virtual ~CSpectraSeqDataImp() = default;
  CSpectraSeqDataImp& operator=(const CSpectraSeqDataImp&) = delete;
  // A new store of the same contents that reads through another handle; owned by the caller.
  CSpectraSeqDataImp* Clone(const CSpectraSeqAccess* access) const;

  ERRORCODES Set_MassAccuracy(double massAccuracy);
  ERRORCODES Set_iParameter(InterpolationMode mode, double massAccuracy);
  ERRORCODES Get_iParameter(InterpolationMode& mode, double& massAccuracy) const;
  void Set_IRequest(IRequest* request) { m_request = request; }

  // Builds the axis unless it stands. Returns the failure of that, or else the store's own error.
  ERRORCODES Prepare();
  const std::vector<double>& Get_xValues() const { return m_x; }
  const CCalibrator& Get_Calibrator() const { return m_calibrator; }
  const std::vector<double>& Get_tValues(ERRORCODES& error) const;
  ERRORCODES Get_NumOfSpectra(unsigned int& count);

  virtual const std::vector<double>& Get_yValues(unsigned int i, ERRORCODES& error) = 0;
  virtual ERRORCODES Get_Trace(unsigned int k, std::vector<double>& trace) = 0;

  ERRORCODES Add_yValues(double time, const std::vector<double>& x, std::vector<double>& y,
                         const internal::Addition& addition);
  ERRORCODES Add_yValuesOfSpectrum(unsigned int i, const std::vector<double>& x,
                                   std::vector<double>& y, const internal::Addition& addition);

  ERRORCODES Dump(CSpectraSeqData::E_TypeOfDump type, const std::string& prefix);

 protected:
  CSpectraSeqDataImp(const CSpectraSeqAccess* access, InterpolationMode mode);
  CSpectraSeqDataImp(const CSpectraSeqDataImp&) = default;

  virtual CSpectraSeqDataImp* Copy() const = 0;
  virtual ERRORCODES InitCommonAxis() { return CQTXError::QTX_OK; }
  // Brings a value for each point of the axis, which is not empty, to the masses x.
  virtual void Resample(std::span<const double> values, const std::vector<double>& x,
                        std::vector<double>& y, const internal::Addition& addition) const = 0;

  ERRORCODES Error() const { return m_isAborted ? CQTXError::SPECTRASEQPROC_ABORT : m_error; }

  const CSpectraSeqAccess* m_access;
  CCalibrator m_calibrator;
  std::vector<double> m_times;
  std::vector<double> m_x;
  ERRORCODES m_error = CQTXError::QTX_OK;  // of the construction
  bool m_isAborted = false;                // the last attempt to build the axis
  double m_massAccuracy = CSpectraSeqData::kDefaultMassAccuracy;
  InterpolationMode m_mode;
  IRequest* m_request = nullptr;

 private:
  // A spectrum with exactly one value for each point of the axis.
  struct Node {
    internal::CachedIndex index;
    std::vector<double> values;
  };
  // Even and odd spectra have a place each: all times between two neighbours cost one load of them.
  Node& NodeOf(unsigned int i) { return m_nodes[i % 2]; }
  ERRORCODES LoadNode(unsigned int i);

  std::array<Node, 2> m_nodes;
};

}  // namespace ZELM::QTX
