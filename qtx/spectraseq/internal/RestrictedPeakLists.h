/*
 * Lets a selection of spectra be read together with their peak lists. Spectra come through the
 * base class, while peak lists are loaded here after the index is translated.
 */
#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/spectraseq/SequenceViews.h"

namespace ZELM::QTX::internal {

// Some spectra of a run that brings peak lists, with these.
class RestrictedPeakLists final : public CRestrictedSSA, public IPeakListSeqAccess {
 public:
  RestrictedPeakLists(const boost::shared_ptr<ISpectraSeqAccess>& run,
                      const IPeakListSeqAccess& peakLists, const std::vector<unsigned int>& indices)
      : CRestrictedSSA(run, indices), m_peakLists(peakLists), m_indices(indices) {}

  using CRestrictedSSA::Load_Spectrum;
  using IPeakListSeqAccess::Load_Spectrum;
  CQTXError::ERRORCODES Load_Spectrum(unsigned int i, CPeakFinderResult& peaks,
                                      CCalibrator& calibrator,
                                      ISpectraSeqAccess::E_TypeOfSpectrum& type) const override {
    // With indices {4, 9}, spectrum 1 is the run's 9. An index past the selection throws
    // std::out_of_range.
    return m_peakLists.Load_Spectrum(m_indices.at(i), peaks, calibrator, type);
  }

 private:
  // The reference keeps nothing alive, so its object must outlive this one.
  const IPeakListSeqAccess& m_peakLists;  // the run itself
  std::vector<unsigned int> m_indices;
};

}  // namespace ZELM::QTX::internal
