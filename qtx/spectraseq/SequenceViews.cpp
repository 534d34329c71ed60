/*
 * Presents spectra of existing runs under a new numbering by translating each index before a
 * source or writer gets the call. Joined views turn it into a run and a position there, selecting
 * views look it up in a list, and the MSn view passes it on unchanged, adding two parallel lists.
 * Lengths come from a source's time list. Results go out through references, and the returned code
 * tells whether they are valid.
 */
#include "qtx/spectraseq/SequenceViews.h"

#include <algorithm>
#include <utility>

namespace ZELM::QTX {
namespace {

constexpr auto kNoSource = CQTXError::SPECTRASEQACCESS_INITIALIZATIONFAILED;

// The types of the outputs pick the matching Load_Spectrum overload of the source. With indices
// {4, 2}, i = 1 loads source spectrum 2 and i = 2 is refused. Whether a listed index exists is
// left to the source.
template <class... Outputs>
CQTXError::ERRORCODES LoadSelected(const ISpectraSeqAccess& source,
                                   const std::vector<unsigned int>& indices, unsigned int i,
                                   Outputs&... outputs) {
  if (i >= indices.size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  return source.Load_Spectrum(indices[i], outputs...);
}

// Without a list the value stays.
template <class T>
CQTXError::ERRORCODES LoadListed(const boost::shared_ptr<std::vector<T>>& list, unsigned int i,
                                 T& value) {
  // Success here comes without a check of i, so the caller must have set a default in value first.
  if (!list) return CQTXError::QTX_OK;
  if (i >= list->size()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  value = (*list)[i];
  return CQTXError::QTX_OK;
}

}  // namespace

CConcatenationSSA::CConcatenationSSA(std::vector<const ISpectraSeqAccess*> sources,
                                     ERRORCODES& error) {
  error = kNoSource;
  if (std::ranges::find(sources, nullptr) != sources.end()) return;
  m_sources = std::move(sources);
  for (const ISpectraSeqAccess* source : m_sources) {
    std::vector<double> times;
    error = source->Load_tValues(times);
    if (error != CQTXError::QTX_OK) return;
    m_ends.push_back(Get_TotalNumOfSpectra() + times.size());
    // Only the added entries get the new weight. Two runs of 3 and 2 spectra give ends 3 and 5,
    // three weights of 1/6 and two of 1/4. An empty run adds no entry, so its infinite quotient is
    // never stored.
    m_weights.resize(m_ends.back(), 1.0 / (static_cast<double>(times.size()) * m_sources.size()));
  }
}

CQTXError::ERRORCODES CConcatenationSSA::Get_SourceIndex(unsigned int i, unsigned int& source,
                                                         unsigned int& local) const {
  if (i >= Get_TotalNumOfSpectra()) return CQTXError::SPECTRASEQACCESS_TINDEXOUTOFRANGE;
  // The first end above i marks its run; the check before ensures there is one. With ends {3, 5},
  // i = 3 gives run 1, local index 0. An empty run repeats the end before it and is stepped over:
  // in {3, 3, 5}, i = 3 lands in run 2.
  source = std::ranges::upper_bound(m_ends, i) - m_ends.begin();
  local = source == 0 ? i : i - m_ends[source - 1];
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CConcatenationSSA::Load_tValues(std::vector<double>& times) const {
  if (m_sources.empty()) return kNoSource;
  times.clear();
  // Must follow the order of m_ends, or times and spectra would stop sharing an index.
  for (const ISpectraSeqAccess* source : m_sources) {
    std::vector<double> part;
    if (const auto error = source->Load_tValues(part); error != CQTXError::QTX_OK) return error;
    times.insert(times.end(), part.begin(), part.end());
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CConcatenationSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                       std::vector<double>& y,
                                                       CCalibrator& calibrator,
                                                       E_TypeOfSpectrum& type) const {
  if (m_sources.empty()) return kNoSource;
  unsigned int source = 0, local = 0;
  if (const auto error = Get_SourceIndex(i, source, local); error != CQTXError::QTX_OK)
    return error;
  return m_sources[source]->Load_Spectrum(local, x, y, calibrator, type);
}

CConcatenationSSW::CConcatenationSSW(ISpectraSeqWrite* first, ISpectraSeqWrite* second,
                                     unsigned int splitCount, unsigned int secondCount,
                                     ERRORCODES& error)
    : m_first(first), m_second(second), m_splitCount(splitCount), m_secondCount(secondCount) {
  error = first == nullptr || second == nullptr ? kNoSource : CQTXError::QTX_OK;
}

// With a split count of 4, index 3 reaches the first writer as 3 and index 4 the second as 0. Both
// pointers must be set, even though each call uses one.
template <class... Values>
CQTXError::ERRORCODES CConcatenationSSW::Forward(unsigned int i, const Values&... values) {
  if (m_first == nullptr || m_second == nullptr) return kNoSource;
  return i < m_splitCount ? m_first->Save_Spectrum(i, values...)
                          : m_second->Save_Spectrum(i - m_splitCount, values...);
}

CQTXError::ERRORCODES CConcatenationSSW::Save_Spectrum(unsigned int i, const std::vector<double>& x,
                                                       const std::vector<double>& y,
                                                       const CCalibrator& calibrator) {
  return Forward(i, x, y, calibrator);
}

CQTXError::ERRORCODES CConcatenationSSW::Save_Spectrum(unsigned int i,
                                                       const std::vector<double>& y) {
  return Forward(i, y);
}

CPartitionSSA::CPartitionSSA(const ISpectraSeqAccess* source, ERRORCODES& error)
    : m_source(source) {
  error = source == nullptr ? kNoSource : CQTXError::QTX_OK;
}

CPartitionSSA::CPartitionSSA(const ISpectraSeqAccess* source,
                             const std::vector<unsigned int>& indices, ERRORCODES& error)
    : m_source(source), m_indices(indices) {
  // The initializer has already stored the list, so it is kept even when a null or failing source
  // makes Set_Indices return early.
  error = Set_Indices(indices);
}

CQTXError::ERRORCODES CPartitionSSA::Set_Indices(const std::vector<unsigned int>& indices) {
  if (m_source == nullptr) return kNoSource;
  std::vector<double> times;
  if (const auto error = m_source->Load_tValues(times); error != CQTXError::QTX_OK) return error;
  m_indices = indices;
  // An empty list fits, and repeats are allowed: {3, 1, 3} on four spectra makes a view of three.
  const bool fit = std::ranges::all_of(indices, [&](unsigned int i) { return i < times.size(); });
  return fit ? CQTXError::QTX_OK : CQTXError::SPECTRASEQACCESS_INITIALIZATIONFAILED;
}

CQTXError::ERRORCODES CPartitionSSA::Load_tValues(std::vector<double>& times) const {
  if (m_source == nullptr) return kNoSource;
  std::vector<double> all;
  if (const auto error = m_source->Load_tValues(all); error != CQTXError::QTX_OK) return error;
  times.assign(m_indices.size(), 0.0);
  for (std::size_t i = 0; i < times.size(); ++i) {
    // Set_Indices can leave an unfit list, so each read is guarded. For {1, 9} on four spectra the
    // output ends as the time of spectrum 1 followed by 0.0.
    if (m_indices[i] >= all.size()) return CQTXError::INTERNAL_OUT_OF_BOUND_EXCEPTION;
    times[i] = all[m_indices[i]];
  }
  return CQTXError::QTX_OK;
}

CQTXError::ERRORCODES CPartitionSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                   std::vector<double>& y, CCalibrator& calibrator,
                                                   E_TypeOfSpectrum& type) const {
  if (m_source == nullptr) return kNoSource;
  return LoadSelected(*m_source, m_indices, i, x, y, calibrator, type);
}

CRestrictedSSA::CRestrictedSSA(const boost::shared_ptr<ISpectraSeqAccess>& source,
                               const std::vector<unsigned int>& indices)
    : m_source(source) {
  std::vector<double> times;
  // There is no error output: a null or failing source leaves a view without spectra.
  if (!source || source->Load_tValues(times) != CQTXError::QTX_OK) return;
  for (const unsigned int i : indices) {
    if (i >= times.size()) continue;
    // Both lists grow together, so a position means the same spectrum in each. From {3, 9, 1} on
    // four spectra, 9 is dropped and view index 1 is source spectrum 1.
    m_indices.push_back(i);
    m_times.push_back(times[i]);
  }
}

template <class... Outputs>
CQTXError::ERRORCODES CRestrictedSSA::Forward(unsigned int i, Outputs&... outputs) const {
  if (!m_source) return CQTXError::SPECTRASEQACCESS_NOTINITIALIZED;
  return LoadSelected(*m_source, m_indices, i, outputs...);
}

CQTXError::ERRORCODES CRestrictedSSA::Load_tValues(std::vector<double>& times) const {
  times = m_times;
  return m_source ? CQTXError::QTX_OK : CQTXError::SPECTRASEQACCESS_NOTINITIALIZED;
}

CQTXError::ERRORCODES CRestrictedSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                    std::vector<double>& y) const {
  return Forward(i, x, y);
}

CQTXError::ERRORCODES CRestrictedSSA::Load_Spectrum(unsigned int i, std::vector<double>& y) const {
  return Forward(i, y);
}

CQTXError::ERRORCODES CRestrictedSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                                    std::vector<double>& y, CCalibrator& calibrator,
                                                    E_TypeOfSpectrum& type) const {
  return Forward(i, x, y, calibrator, type);
}

CQTXError::ERRORCODES CRestrictedSSA::Load_Flags(bool& constMassVector, bool& constCalibrator,
                                                 bool& constTypeOfSpectrum) const {
  // Set before the early return, so that a caller without a source is told to expect changes
  // between spectra.
  constMassVector = constCalibrator = constTypeOfSpectrum = false;
  if (!m_source) return CQTXError::SPECTRASEQACCESS_NOTINITIALIZED;
  return m_source->Load_Flags(constMassVector, constCalibrator, constTypeOfSpectrum);
}

// m_error is declared last and members are initialized in declaration order, so Check sees the
// source and the lists already set. Moving it up in the class would break that.
CMSnSSA::CMSnSSA(const boost::shared_ptr<const ISpectraSeqAccess>& source,
                 const boost::shared_ptr<std::vector<int>>& msmsIndices,
                 const boost::shared_ptr<std::vector<double>>& precursors, ERRORCODES& error)
    : m_source(source), m_msmsIndices(msmsIndices), m_precursors(precursors), m_error(Check()) {
  error = m_error;
}

// The length of the time list is the one both lists must match: 5 times with lists of 5 and 4
// entries end in SPECTRASEQACCESS_ARRAYSIZE. A run with neither list passes once its times load.
CQTXError::ERRORCODES CMSnSSA::Check() const {
  if (!m_source) return kNoSource;
  std::vector<double> times;
  if (const auto error = m_source->Load_tValues(times); error != CQTXError::QTX_OK) return error;
  if (!m_msmsIndices && !m_precursors) return CQTXError::QTX_OK;
  if (!m_msmsIndices || !m_precursors) return CQTXError::SPECTRASEQACCESS_INITIALIZATIONFAILED;
  const bool fit = m_msmsIndices->size() == times.size() && m_precursors->size() == times.size();
  return fit ? CQTXError::QTX_OK : CQTXError::SPECTRASEQACCESS_ARRAYSIZE;
}

CQTXError::ERRORCODES CMSnSSA::Load_tValues(std::vector<double>& times) const {
  // QTX_OK in m_error implies a non-null source, because Check rejects a null one; the loads below
  // rely on it too.
  return m_error != CQTXError::QTX_OK ? m_error : m_source->Load_tValues(times);
}

CQTXError::ERRORCODES CMSnSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                             std::vector<double>& y) const {
  return m_error != CQTXError::QTX_OK ? m_error : m_source->Load_Spectrum(i, x, y);
}

CQTXError::ERRORCODES CMSnSSA::Load_Spectrum(unsigned int i, std::vector<double>& y) const {
  return m_error != CQTXError::QTX_OK ? m_error : m_source->Load_Spectrum(i, y);
}

CQTXError::ERRORCODES CMSnSSA::Load_Spectrum(unsigned int i, std::vector<double>& x,
                                             std::vector<double>& y, CCalibrator& calibrator,
                                             E_TypeOfSpectrum& type) const {
  return m_error != CQTXError::QTX_OK ? m_error
                                      : m_source->Load_Spectrum(i, x, y, calibrator, type);
}

CQTXError::ERRORCODES CMSnSSA::Load_Flags(bool& constMassVector, bool& constCalibrator,
                                          bool& constTypeOfSpectrum) const {
  constMassVector = constCalibrator = constTypeOfSpectrum = false;
  if (m_error != CQTXError::QTX_OK) return m_error;
  return m_source->Load_Flags(constMassVector, constCalibrator, constTypeOfSpectrum);
}

CQTXError::ERRORCODES CMSnSSA::Load_MSMSIndex(unsigned int i, int& index) const {
  // Remains the answer, with QTX_OK, when the view has no lists.
  index = -1;
  return m_error != CQTXError::QTX_OK ? m_error : LoadListed(m_msmsIndices, i, index);
}

CQTXError::ERRORCODES CMSnSSA::Load_MZPrecursor(unsigned int i, double& mz) const {
  mz = 0.0;
  // The list is shared and may have changed length since Check, so LoadListed compares i with its
  // present size.
  return m_error != CQTXError::QTX_OK ? m_error : LoadListed(m_precursors, i, mz);
}

}  // namespace ZELM::QTX
