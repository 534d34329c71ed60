/*
 * Lays a run of spectra on one mass axis by choosing a store for the type of its first spectrum
 * and passing queries on to it. Attaching a reader wraps it in an access handle, and InitImp()
 * builds the store on that handle, so the two are replaced and copied together. The getters of the
 * axis let the store prepare it first, and copying intensities does the same. m_error holds the
 * outcome of the last attachment until a query throws; an ordinary failure of a query is returned
 * but not kept.
 */
#include "qtx/spectraseq/SpectraSeqData.h"

#include <algorithm>

#include "qtx/spectraseq/TraceArraySSA.h"
#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/spectraseq/internal/stores/AllConstProfileSSDImp.h"
#include "qtx/spectraseq/internal/stores/VariableLineSSDImp.h"
#include "qtx/spectraseq/internal/stores/VariableProfileSSDImp.h"

namespace ZELM::QTX {

using namespace internal;

// Defined here because the header only declares the types held by the smart pointers, and
// destroying them needs the full definitions.
CSpectraSeqData::CSpectraSeqData() = default;
CSpectraSeqData::~CSpectraSeqData() = default;

// A constructor returns no code, so the outcome has to be read from Get_ErrorCode().
CSpectraSeqData::CSpectraSeqData(const ISpectraSeqAccess* reader, unsigned int loadFlags) {
  Set_SpectraSeqAccess(reader, loadFlags);
}

CSpectraSeqData::CSpectraSeqData(const std::vector<double>& times, const std::vector<double>& x,
                                 const std::vector<std::vector<double>>& traces,
                                 const ENUM_INTERPOLATION_MODE& mode, const double& massAccuracy) {
  Set_Data(times, x, traces, mode, massAccuracy);
}

CSpectraSeqData::CSpectraSeqData(const CSpectraSeqData& other) { *this = other; }

// The new handle and the new store are made before anything is released, so an exception while
// copying leaves this object as it was. The store is cloned onto the new handle, whose address
// does not change when the pointer is moved into m_access. The old store goes before the old
// handle it was built on.
CSpectraSeqData& CSpectraSeqData::operator=(const CSpectraSeqData& other) {
  if (&other == this) return *this;
  std::unique_ptr<CSpectraSeqAccess> access(other.m_access ? other.m_access->CopySpectraSeqAccess()
                                                           : nullptr);
  // A run held in memory is shared through m_traces and needs no reader of the caller's. The copy
  // gives up the reader of chromatograms, which would be the one thing left that the caller could
  // destroy.
  if (access && other.m_traces) access->Set_IChromSeqAccess(nullptr);
  m_store.reset(other.m_store ? other.m_store->Clone(access.get()) : nullptr);
  m_access = std::move(access);
  m_traces = other.m_traces;
  m_error = other.m_error;
  m_request = other.m_request;
  return *this;
}

// Runs one operation of the store. Without a store the call is not made and m_error explains why.
// An exception is recorded in m_error and passed on, but the store stays, so later calls still
// reach it: spectrum 2 can be read after spectrum 1 has thrown, while Get_ErrorCode() goes on
// reporting the exception.
template <class Call>
CQTXError::ERRORCODES CSpectraSeqData::Forward(Call call) const {
  if (!CheckImp()) return m_error;
  try {
    return call();
  } catch (...) {
    m_error = CQTXError::SPECTRASEQDATA_LOADEXCEPTION;
    throw;
  }
}

CQTXError::ERRORCODES CSpectraSeqData::Set_SpectraSeqAccess(const ISpectraSeqAccess* reader,
                                                            unsigned int loadFlags) {
  // Has to be taken before m_error is overwritten on the next line.
  const bool wasNeverRead = m_error == CQTXError::SPECTRASEQDATA_NOTINIT;
  m_error = CQTXError::SPECTRASEQDATA_LOADEXCEPTION;  // stays if the reader throws
  m_store.reset();
  m_traces.reset();
  m_access = std::make_unique<CSpectraSeqAccess>(reader, nullptr);
  const bool isRead = m_access->Initialize(loadFlags) == CQTXError::QTX_OK;
  // If the first run cannot be read, the code stays NOTINIT. Once the code has been anything else,
  // InitImp() is called even on a handle that failed, because its first question then returns the
  // handle's own error, such as the one for a null reader.
  m_error = !isRead && wasNeverRead ? CQTXError::SPECTRASEQDATA_NOTINIT : InitImp(m_access.get());
  return m_error;
}

CQTXError::ERRORCODES CSpectraSeqData::InitImp(CSpectraSeqAccess* access) {
  bool hasOneAxis = false;
  auto type = ISpectraSeqAccess::UNKNOWN_SPECTRUM;
  if (const auto error = access->IsConstMassVector(hasOneAxis); error != CQTXError::QTX_OK)
    return error;
  m_store.reset();
  if (const auto error = access->Get_TypeOfSpectrum(0, type); error != CQTXError::QTX_OK)
    return error;
  // A common axis makes no difference to this type or to lines. Only CONST_PROFILE_SPECTRUM
  // depends on hasOneAxis, which is false if the reader was not asked for it.
  if (type == ISpectraSeqAccess::PROFILE_SPECTRUM) {
    m_store = std::make_unique<CVariableProfileSSDImp>(access);
  } else if (type == ISpectraSeqAccess::LINE_SPECTRUM) {
    m_store = std::make_unique<CVariableLineSSDImp>(access);
  } else if (type == ISpectraSeqAccess::CONST_PROFILE_SPECTRUM && hasOneAxis) {
    m_store = std::make_unique<CAllConstProfileSSDImp>(access);
  } else {
    return CQTXError::SPECTRASEQDATA_NOIMPL;
  }
  // A request may have been set before there was a store to receive it.
  m_store->Set_IRequest(m_request);
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CSpectraSeqData::Set_Data(const std::vector<double>& times,
                                                const std::vector<double>& x,
                                                const std::vector<std::vector<double>>& traces,
                                                const ENUM_INTERPOLATION_MODE& mode,
                                                const double& massAccuracy) {
  auto reader = std::make_shared<const CTraceArraySSA>(times, x, traces);
  Set_SpectraSeqAccess(reader.get(), 1);
  // Only now, because Set_SpectraSeqAccess() clears m_traces. The handle holds a plain pointer, so
  // this member is what keeps the reader alive.
  m_traces = std::move(reader);
  // If the attachment failed there is no store, and Forward() returns the code of that failure.
  return Set_iParameter(mode, massAccuracy);
}

CQTXError::ERRORCODES CSpectraSeqData::Get_Data(std::vector<double>& times, std::vector<double>& x,
                                                std::vector<std::vector<double>>& traces,
                                                ENUM_INTERPOLATION_MODE& mode,
                                                double& massAccuracy) const {
  ERRORCODES firstError = Get_xValues(x);
  KeepFirstError(firstError, Get_tValues(times));
  KeepFirstError(firstError, Get_iParameter(mode, massAccuracy));
  // One row for each mass and one column for each time, filled with zeros. Spectra that fail or
  // are too short leave their zeros in place, and the loop goes on to the next.
  traces.assign(x.size(), std::vector<double>(times.size()));
  if (x.empty()) return firstError;
  for (unsigned int i = 0; i < times.size(); ++i) {
    ERRORCODES error;
    const std::vector<double>& y = Get_yValues(i, error);
    KeepFirstError(firstError, error);
    for (std::size_t k = 0; k < std::min(x.size(), y.size()); ++k) traces[k][i] = y[k];
  }
  return firstError;
}

// Has no effect before a run is attached, and attaching another run drops it, since the new handle
// starts with a null reader of chromatograms.
CQTXError::ERRORCODES CSpectraSeqData::Set_ChromSeqAccess(const IChromSeqAccess* chromReader) {
  if (m_access) m_access->Set_IChromSeqAccess(chromReader);
  return m_error;
}

bool CSpectraSeqData::Set_IRequest(IRequest* request) const {
  m_request = request;
  if (m_store) m_store->Set_IRequest(request);
  return request != nullptr;
}

bool CSpectraSeqData::Get_IRequest(IRequest** request) const {
  if (m_request != nullptr && request != nullptr) *request = m_request;
  return m_request != nullptr;
}

CQTXError::ERRORCODES CSpectraSeqData::Set_MassAccuracy(double massAccuracy) {
  return Forward([&] { return m_store->Set_MassAccuracy(massAccuracy); });
}

CQTXError::ERRORCODES CSpectraSeqData::Set_iParameter(const ENUM_INTERPOLATION_MODE& mode,
                                                      const double& massAccuracy) {
  return Forward([&] { return m_store->Set_iParameter(mode, massAccuracy); });
}

CQTXError::ERRORCODES CSpectraSeqData::Get_iParameter(ENUM_INTERPOLATION_MODE& mode,
                                                      double& massAccuracy) const {
  return Forward([&] { return m_store->Get_iParameter(mode, massAccuracy); });
}

CQTXError::ERRORCODES CSpectraSeqData::Get_NumOfSpectra(unsigned int& count) const {
  return Forward([&] { return m_store->Get_NumOfSpectra(count); });
}

// Does not prepare the axis, so the times can be had before the mass accuracy is set.
const std::vector<double>& CSpectraSeqData::Get_tValues(ERRORCODES& error) const {
  error = m_error;
  return CheckImp() ? m_store->Get_tValues(error) : m_noValues;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_tValues(std::vector<double>& times) const {
  ERRORCODES error;
  // The qualified name bypasses overrides: a derived class that replaces one form of Get_tValues()
  // has to replace the other too.
  times = CSpectraSeqData::Get_tValues(error);
  return error;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_SizeOfSpectrum(unsigned int& size) const {
  ERRORCODES error;
  size = Get_xValues(error).size();
  return error;
}

const std::vector<double>& CSpectraSeqData::Get_xValues(ERRORCODES& error) const {
  // Seen by the caller only if Forward() throws, as the assignment below is then skipped.
  error = CQTXError::SPECTRASEQDATA_LOADEXCEPTION;
  error = Forward([&] { return m_store->Prepare(); });
  return CheckImp() ? m_store->Get_xValues() : m_noValues;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_xValues(std::vector<double>& x) const {
  ERRORCODES error;
  x = Get_xValues(error);
  return error;
}

const CCalibrator& CSpectraSeqData::Get_Calibrator(ERRORCODES& error) const {
  // Called for its effect: it prepares the store before the calibrator is taken from it.
  Get_xValues(error);
  return CheckImp() ? m_store->Get_Calibrator() : m_noCalibrator;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_Calibrator(CCalibrator& calibrator) const {
  ERRORCODES error;
  calibrator = Get_Calibrator(error);
  return error;
}

const std::vector<double>& CSpectraSeqData::Get_yValues(unsigned int i, ERRORCODES& error) const {
  // Forward() passes on a code only, so the reference leaves the lambda through this pointer.
  const std::vector<double>* y = &m_noValues;
  error = CQTXError::SPECTRASEQDATA_LOADEXCEPTION;
  error = Forward([&] {
    ERRORCODES status;
    y = &m_store->Get_yValues(i, status);
    return status;
  });
  return error == CQTXError::QTX_OK ? *y : m_noValues;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_yValues(unsigned int i, std::vector<double>& y) const {
  ERRORCODES error, errorOfLoad;
  Get_xValues(error);
  // With this one code the intensities are still delivered, and the code is returned beside them.
  // Any other failure of the axis leaves y untouched, whereas a spectrum that fails to load
  // empties it.
  if (error != CQTXError::QTX_OK && error != CQTXError::SPECTRASEQDATA_WRONGTYPEOFSSA) return error;
  y = Get_yValues(i, errorOfLoad);
  KeepFirstError(error, errorOfLoad);
  return error;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_Spectrum(unsigned int i, std::vector<double>& x,
                                                    std::vector<double>& y) const {
  // Comes first because it prepares the axis, which the store is then asked for directly.
  const ERRORCODES error = Get_yValues(i, y);
  if (CheckImp()) x = m_store->Get_xValues();
  return error;
}

CQTXError::ERRORCODES CSpectraSeqData::Get_Trace(unsigned int k, std::vector<double>& trace) const {
  return Forward([&] { return m_store->Get_Trace(k, trace); });
}

CQTXError::ERRORCODES CSpectraSeqData::Add_yValues(double time, const std::vector<double>& x,
                                                   std::vector<double>& y, E_AddMode mode,
                                                   double weight, double weightOfY) const {
  return Forward([&] { return m_store->Add_yValues(time, x, y, {mode, weight, weightOfY}); });
}

CQTXError::ERRORCODES CSpectraSeqData::Dump(E_TypeOfDump type, const std::string& prefix) const {
  return Forward([&] { return m_store->Dump(type, prefix); });
}

}  // namespace ZELM::QTX
