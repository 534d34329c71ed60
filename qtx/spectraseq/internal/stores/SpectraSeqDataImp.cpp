/*
 * Answers requests for the spectrum at any time of a run by blending the two spectra measured
 * around it. A request finds the neighbours in the ascending times, loads their intensities into
 * nodes and hands them to Resample of the derived store, which adds them to y. Prepare has to set
 * up the common axis before a node is loaded, since the node is sized by it. Changing the
 * interpolation mode or the mass accuracy drops the indices of the nodes.
 */
#include "qtx/spectraseq/internal/stores/SpectraSeqDataImp.h"

#include <cmath>
#include <locale>
#include <sstream>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

CSpectraSeqDataImp::CSpectraSeqDataImp(const CSpectraSeqAccess* access, InterpolationMode mode)
    : m_access(access), m_mode(mode) {
  KeepFirstError(m_error, access->Get_Calibrator(0, m_calibrator));
  KeepFirstError(m_error, access->Get_tValues(m_times));
}

// Copy creates an object of the derived class, which then reads through the given access. The
// caller takes over the bare pointer.
CSpectraSeqDataImp* CSpectraSeqDataImp::Clone(const CSpectraSeqAccess* access) const {
  CSpectraSeqDataImp* copy = Copy();
  copy->m_access = access;
  return copy;
}

// A negative accuracy is stored as 0. The current mode is passed on unchanged.
CQTXError::ERRORCODES CSpectraSeqDataImp::Set_MassAccuracy(double massAccuracy) {
  Set_iParameter(m_mode, massAccuracy < 0.0 ? 0.0 : massAccuracy);
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CSpectraSeqDataImp::Set_iParameter(InterpolationMode mode,
                                                         double massAccuracy) {
  m_mode = mode;
  m_massAccuracy = massAccuracy;
  for (Node& node : m_nodes) node.index.Drop();
  return Error();
}

CQTXError::ERRORCODES CSpectraSeqDataImp::Get_iParameter(InterpolationMode& mode,
                                                         double& massAccuracy) const {
  mode = m_mode;
  massAccuracy = m_massAccuracy;
  return Error();
}

// An error in setting up the axis goes before one that the store already holds.
CQTXError::ERRORCODES CSpectraSeqDataImp::Prepare() {
  const ERRORCODES error = InitCommonAxis();
  return error != CQTXError::QTX_OK ? error : Error();
}

const std::vector<double>& CSpectraSeqDataImp::Get_tValues(ERRORCODES& error) const {
  error = Error();
  return m_times;
}

CQTXError::ERRORCODES CSpectraSeqDataImp::Get_NumOfSpectra(unsigned int& count) {
  count = m_times.size();
  return Prepare();
}

CQTXError::ERRORCODES CSpectraSeqDataImp::LoadNode(unsigned int i) {
  if (const auto error = Prepare(); error != CQTXError::QTX_OK) return error;
  Node& node = NodeOf(i);
  return node.index.Fetch(i, [&] {
    ERRORCODES error;
    node.values = Get_yValues(i, error);
    // Resample needs one value for each mass of the axis: a shorter spectrum is filled up with
    // zeros, a longer one is cut.
    node.values.resize(m_x.size());
    return error;
  });
}

// Before the first and after the last time the nearest spectrum is used with its full weight. In
// between the weights are linear: for spectra at 1.0 and 2.0 the time 1.25 gives share 0.75, so
// the earlier one gets 0.75 and the later one 0.25 of the weight. Without spectra y stays as it
// is.
CQTXError::ERRORCODES CSpectraSeqDataImp::Add_yValues(double time, const std::vector<double>& x,
                                                      std::vector<double>& y,
                                                      const Addition& addition) {
  constexpr double kSameTime = 1e-8;
  constexpr double kNoShare = 1e-6;
  if (m_times.empty()) return CQTXError::QTX_OK;
  const unsigned int after = std::ranges::lower_bound(m_times, time) - m_times.begin();
  if (after == m_times.size()) return Add_yValuesOfSpectrum(after - 1, x, y, addition);
  if (after == 0 || m_times[after] == time) return Add_yValuesOfSpectrum(after, x, y, addition);

  const unsigned int before = after - 1;
  const double interval = m_times[after] - m_times[before];
  // Spectra at almost the same time would mean dividing by nearly zero, so the earlier one then
  // gets the whole share.
  const double share = interval > kSameTime ? (m_times[after] - time) / interval : 1.0;
  if (std::abs(1.0 - share) < kNoShare) return Add_yValuesOfSpectrum(before, x, y, addition);

  // Both are at hand before y changes.
  if (const auto error = LoadNode(before); error != CQTXError::QTX_OK) return error;
  if (const auto error = LoadNode(after); error != CQTXError::QTX_OK) return error;
  // The mode and the weight of y belong to the first step alone. If the second did not simply add,
  // it would weigh y twice or overwrite the first share.
  Add_yValuesOfSpectrum(before, x, y, {addition.mode, share * addition.weight, addition.weightOfY});
  return Add_yValuesOfSpectrum(after, x, y,
                               {CSpectraSeqData::ADD, (1.0 - share) * addition.weight, 1.0});
}

CQTXError::ERRORCODES CSpectraSeqDataImp::Add_yValuesOfSpectrum(unsigned int i,
                                                                const std::vector<double>& x,
                                                                std::vector<double>& y,
                                                                const Addition& addition) {
  if (const auto error = LoadNode(i); error != CQTXError::QTX_OK) return error;
  if (m_x.empty()) {
    // Zeros still go through the addition, because its mode and its weight of y affect y even when
    // nothing is added.
    addition.Apply(x.size(), y, [](std::size_t) { return 0.0; });
  } else {
    Resample(NodeOf(i).values, x, y, addition);
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CSpectraSeqDataImp::Dump(CSpectraSeqData::E_TypeOfDump type,
                                               const std::string& prefix) {
  if (type != CSpectraSeqData::DUMP_SPECTRA) return CQTXError::QTX_OK;
  if (const auto error = Prepare(); error != CQTXError::QTX_OK) return error;
  ERRORCODES firstError = CQTXError::QTX_OK;
  for (unsigned int i = 0; i < m_times.size(); ++i) {
    // A spectrum that fails does not stop the dump; the first error is returned at the end.
    KeepFirstError(firstError, LoadNode(i));
    std::ostringstream name;
    // Keeps the decimal point in the file name whatever the global locale is, so the time 1.5
    // gives 1.5.dat after the prefix.
    name.imbue(std::locale::classic());
    name << prefix << m_times[i] << ".dat";
    dump_xydata(name.str().c_str(), m_x, NodeOf(i).values);
  }
  return firstError;
}

}  // namespace ZELM::QTX
