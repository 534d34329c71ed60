#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

#include "qtx/classification/Classification.h"
#include "qtx/classification/CrossvalidationParameter.h"

namespace ZELM::QTX {

// Tells how well a preparation and a method recognise spectra that they have not seen. Again and
// again it prepares and trains on one part of the samples and classifies the others:
//
//   CCrossvalidationParameter tenFold;
//   tenFold.Set_K_Fold_CrossValidation(10);
//   CClassificationCrossValidation validation;
//   validation.Set_DataClasses(classes);
//   validation.Set_PreparationParameter(preparation);
//   validation.Set_MethodParameter(method);
//   validation.Set_CrossValidationParameter(tenFold);
//   std::vector<double> correct, wrong, unclassified;
//   CClassificationCrossValidation::Decisions spectra, samples;
//   validation.CrossValidate(correct, wrong, unclassified, spectra, samples, nullptr, nullptr,
//                            nullptr);
//
// The object refers to the spectra and the settings of the host, which must live as long as it uses
// them. It is not copied, and serves one thread at a time.
class CClassificationCrossValidation {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  // By class and sample, the indices of the spectra that were measured of that sample.
  using Measurements = std::vector<std::vector<std::vector<unsigned int>>>;
  // By class and spectrum (or sample), how often it was taken for each class and, last, how often
  // it stayed unclassified.
  using Decisions = std::vector<std::vector<std::vector<unsigned int>>>;

  CClassificationCrossValidation() = default;
  CClassificationCrossValidation(const CClassificationCrossValidation&) = delete;
  CClassificationCrossValidation& operator=(const CClassificationCrossValidation&) = delete;

  // One sequence for each class.
  void Set_DataClasses(const std::vector<const ISpectraSeqAccess*>& classes) {
    m_classes = classes;
  }
  void Set_PreparationParameter(const CClassificationPrepParameter& parameter) {
    m_preparationParameter = &parameter;
  }
  void Set_MethodParameter(const CClassificationMethodParameter& parameter) {
    m_methodParameter = &parameter;
  }
  void Set_CrossValidationParameter(const CCrossvalidationParameter& parameter) {
    m_splitParameter = &parameter;
  }

  // The spectra of one sample stay on the same side of every split, and their majority decides
  // about the sample; a tie leaves it unclassified. With an empty table every spectrum is a sample.
  void Set_MultipleMeasurements(const Measurements& measurements) { m_measurements = measurements; }

  // Without a new seed, a second run draws other splits.
  void Reset_Random_Seed(std::uint64_t seed) { m_random.Seed(seed); }

  // Gives for every class the shares of its tested samples that were decided correctly, wrongly and
  // not at all: NaN for a class that was never tested, as when no split can be drawn. The tables
  // are appended to; that of the samples only with multiple measurements. The spectra are
  // recalibrated once, all together. A split that leaves a class nothing to train on is passed
  // over.
  //
  // Log, progress and request may be null. With a log, the windows of an area preparation also go
  // to "AllPeaks_N.dat" in the working directory for split N, and those that a genetic algorithm
  // has chosen to "Peaks_N.dat". Measurements that do not fit the classes give
  // CCLASSIFICATION_INCORRECT_PARAMETER_SETTING; the other codes are those of CClassification.
  // After a failure the rates are left alone.
  ERRORCODES CrossValidate(std::vector<double>& correctRates, std::vector<double>& wrongRates,
                           std::vector<double>& unclassifiedRates, Decisions& ofSpectra,
                           Decisions& ofSamples, std::ostream* const log, IProgressEvent* progress,
                           IRequest* request);

  // The same figures for the model of a facade, tested once with all spectra; no settings are
  // needed. The tables have a column for every class of the data or of the model. The spectra are
  // recalibrated as the model says. A measurement that does not exist gives
  // SPECTRASEQACCESS_INITIALIZATIONFAILED.
  //
  // The data classes are added to the training classes of the facade, and replace its first ones.
  ERRORCODES ClassifyOnModel(CClassification& classification, std::vector<double>& correctRates,
                             std::vector<double>& wrongRates,
                             std::vector<double>& unclassifiedRates, Decisions& ofSpectra,
                             Decisions& ofSamples, std::ostream* const log,
                             IProgressEvent* progress, IRequest* request);

 private:
  ERRORCODES CheckDataContainer(std::vector<unsigned int>& spectraPerClass) const;
  ERRORCODES SetUp(CClassification& classification) const;

  std::vector<const ISpectraSeqAccess*> m_classes;
  const CClassificationMethodParameter* m_methodParameter = nullptr;
  const CClassificationPrepParameter* m_preparationParameter = nullptr;
  const CCrossvalidationParameter* m_splitParameter = nullptr;
  CRandom m_random{CRandom::SUBTRACTIVE, 0};
  Measurements m_measurements;
};

}  // namespace ZELM::QTX
