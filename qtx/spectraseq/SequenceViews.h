#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/spectraseq/ISpectraSeqAccess.h"

// Views present other runs as a new one without copying a spectrum. They pass on the codes of their
// sources, and answer an index past their own spectra with SPECTRASEQACCESS_TINDEXOUTOFRANGE.
// Sources that are given as plain pointers must outlive the view; a null one is answered with
// SPECTRASEQACCESS_INITIALIZATIONFAILED. Which spectra are fragment spectra is told by CMSnSSA
// alone; put one around the other views where that matters.

namespace ZELM::QTX {

// Several runs, one after the other. Their times are neither shifted nor sorted.
class CConcatenationSSA : public ISpectraSeqAccess {
 public:
  CConcatenationSSA() = default;
  CConcatenationSSA(std::vector<const ISpectraSeqAccess*> sources, ERRORCODES& error);

  unsigned int Get_TotalNumOfSpectra() const { return m_ends.empty() ? 0 : m_ends.back(); }
  // The run that spectrum i comes from, and its index there.
  ERRORCODES Get_SourceIndex(unsigned int i, unsigned int& source, unsigned int& local) const;
  // A weight for each spectrum. Those of each of N runs add up to 1 / N.
  std::vector<double>& Get_WeightsRef() { return m_weights; }
  const std::vector<double>& Get_WeightsRef() const { return m_weights; }

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;

 private:
  std::vector<const ISpectraSeqAccess*> m_sources;  // none when one of them was null
  std::vector<double> m_weights;
  std::vector<unsigned int> m_ends;  // the index after the last spectrum of each source
};

// Hands the first splitCount spectra to one writer and the rest, counted from 0, to another.
class CConcatenationSSW : public ISpectraSeqWrite {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  CConcatenationSSW() = default;
  // The second count is only kept for the caller.
  CConcatenationSSW(ISpectraSeqWrite* first, ISpectraSeqWrite* second, unsigned int splitCount,
                    unsigned int secondCount, ERRORCODES& error);

  unsigned int Get_SecondCount() const { return m_secondCount; }

  ERRORCODES Save_Spectrum(unsigned int i, const std::vector<double>& x,
                           const std::vector<double>& y, const CCalibrator& calibrator) override;
  ERRORCODES Save_Spectrum(unsigned int i, const std::vector<double>& y) override;

 private:
  template <class... Values>
  ERRORCODES Forward(unsigned int i, const Values&... values);

  ISpectraSeqWrite* m_first = nullptr;
  ISpectraSeqWrite* m_second = nullptr;
  unsigned int m_splitCount = 0;
  unsigned int m_secondCount = 0;
};

// Some spectra of a run, in the order of a list of indices.
class CPartitionSSA : public ISpectraSeqAccess {
 public:
  CPartitionSSA() = default;
  CPartitionSSA(const ISpectraSeqAccess* source, ERRORCODES& error);
  CPartitionSSA(const ISpectraSeqAccess* source, const std::vector<unsigned int>& indices,
                ERRORCODES& error);

  // An index past the source is reported as SPECTRASEQACCESS_INITIALIZATIONFAILED. The list is
  // taken all the same, and Load_tValues then answers INTERNAL_OUT_OF_BOUND_EXCEPTION.
  ERRORCODES Set_Indices(const std::vector<unsigned int>& indices);

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;

 private:
  const ISpectraSeqAccess* m_source = nullptr;
  std::vector<unsigned int> m_indices;
};

// The same for a shared source; indices past it are dropped. Without a source every load answers
// SPECTRASEQACCESS_NOTINITIALIZED.
class CRestrictedSSA : public ISpectraSeqAccess {
 public:
  CRestrictedSSA(const boost::shared_ptr<ISpectraSeqAccess>& source,
                 const std::vector<unsigned int>& indices);
  CRestrictedSSA(const CRestrictedSSA&) = delete;
  CRestrictedSSA& operator=(const CRestrictedSSA&) = delete;

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                           std::vector<double>& y) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& y) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
  // The flags are those of the whole source.
  ERRORCODES Load_Flags(bool& constMassVector, bool& constCalibrator,
                        bool& constTypeOfSpectrum) const override;

 private:
  template <class... Outputs>
  ERRORCODES Forward(unsigned int i, Outputs&... outputs) const;

  boost::shared_ptr<ISpectraSeqAccess> m_source;
  std::vector<unsigned int> m_indices;
  std::vector<double> m_times;
};

// A run together with the MS/MS index and the precursor of every spectrum.
class CMSnSSA : public IMSnSpectraSeqAccess {
 public:
  // Give both lists, with a value for each spectrum, or neither. A view that could not be built
  // answers every load with that error.
  CMSnSSA(const boost::shared_ptr<const ISpectraSeqAccess>& source,
          const boost::shared_ptr<std::vector<int>>& msmsIndices,
          const boost::shared_ptr<std::vector<double>>& precursors, ERRORCODES& error);

  ERRORCODES Load_tValues(std::vector<double>& times) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x,
                           std::vector<double>& y) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& y) const override;
  ERRORCODES Load_Spectrum(unsigned int i, std::vector<double>& x, std::vector<double>& y,
                           CCalibrator& calibrator, E_TypeOfSpectrum& type) const override;
  ERRORCODES Load_Flags(bool& constMassVector, bool& constCalibrator,
                        bool& constTypeOfSpectrum) const override;

  ERRORCODES Load_MSMSIndex(unsigned int i, int& index) const override;
  ERRORCODES Load_MZPrecursor(unsigned int i, double& mz) const override;

 private:
  ERRORCODES Check() const;

  boost::shared_ptr<const ISpectraSeqAccess> m_source;
  boost::shared_ptr<std::vector<int>> m_msmsIndices;
  boost::shared_ptr<std::vector<double>> m_precursors;
  ERRORCODES m_error;
};

}  // namespace ZELM::QTX
