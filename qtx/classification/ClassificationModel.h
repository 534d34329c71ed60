#pragma once

#include <boost/shared_ptr.hpp>
#include <memory>
#include <string>
#include <vector>

#include "qtx/classification/ClassificationResult.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"
#include "qtx/classification/preparation/ClassificationModelPrep.h"
#include "qtx/foundation/IProgressEvent.h"
#include "qtx/foundation/IRequest.h"

namespace ZELM::QTX {

class CCalibrator;
class CClassificationPrepResult;
class ISpectraSeqAccess;

// A trained classifier: how a spectrum becomes a feature vector, and how a feature vector gets its
// class. CClassification trains it; it is stored as XML, and then needs nothing else:
//
//   CQTXError::ERRORCODES error;
//   const CClassificationModel model(storedText, error);
//   CClassificationModel::Rows vectors;
//   model.PrepareData(&spectra, true, vectors, nullptr, nullptr, nullptr, nullptr);
//   CClassificationModel::Results results;
//   std::vector<unsigned int> countsPerClass;
//   unsigned int unclassified;
//   model.Classify(vectors, results, countsPerClass, unclassified, nullptr, nullptr);
//
// A model is a value: copies are independent.
class CClassificationModel {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Rows = std::vector<std::vector<double>>;
  using Results = std::vector<boost::shared_ptr<CClassificationResult>>;

  static constexpr const char* s_XML_Root = "CLASSIFICATION_MODEL";
  static constexpr const char* s_XML_NUM_OF_CLASSES = "NUMBER_OF_CLASSES";

  CClassificationModel() = default;
  // Reads what GetAsXML() wrote, as far as it can. The error is QTX_OK or the first failure:
  // CCLASSIFICATION_XML_CONVERSION_FAILED for a text that is no XML or a number of classes outside
  // 0 to 65535, CCLASSIFICATION_XML_ELEMENT_MISSING for a gap. A document without a number of
  // classes has two, and one without a preparation classifies ready feature vectors.
  CClassificationModel(const std::string& xml, ERRORCODES& error);
  CClassificationModel(const CClassificationModel& other);
  CClassificationModel(CClassificationModel&&) = default;
  CClassificationModel& operator=(CClassificationModel other) noexcept;

  // The numbers of a trained method have six decimals, or all their digits where these would wipe
  // them out.
  ERRORCODES GetAsXML(std::string& xml) const;

  // Turns every spectrum into a feature vector, exactly as in the training. The area preparation
  // reads the spectra with the calibrators given, one for each; without these it recalibrates them
  // on request, onto the reference masses of the training. A CClassificationPrepResultArea receives
  // the peaks of the spectra, under class 0. Result, calibrators, progress and request may be null.
  // CCLASSIFICATION_MODEL_NOT_INITIALIZED when the model has no preparation.
  ERRORCODES PrepareData(const ISpectraSeqAccess* const spectra, bool recalibrate, Rows& vectors,
                         CClassificationPrepResult* result,
                         const std::vector<CCalibrator>* const calibrators,
                         IProgressEvent* progress, IRequest* request) const;

  // Gives one result for each vector, and counts the vectors of each class and those left
  // unclassified. CCLASSIFICATION_MODEL_NOT_INITIALIZED when the model has not been trained.
  ERRORCODES Classify(const Rows& vectors, Results& results, std::vector<unsigned int>& classCounts,
                      unsigned int& unclassified, IProgressEvent* progress,
                      IRequest* request) const;

  void Set_NumberOfClasses(unsigned int count) { m_numberOfClasses = count; }
  unsigned int Get_NumberOfClasses() const { return m_numberOfClasses; }

  // The two parts; null when one is missing. They belong to the model.
  const CClassificationModelPrep* Get_PreparationModel() const { return m_preparation.get(); }
  const CClassificationModelMethod* Get_MethodModel() const { return m_method.get(); }
  // Keep a copy. Null leaves no such part, and so does an object of a class that the library cannot
  // store.
  void Set_ModelPrep(const CClassificationModelPrep* const preparation);
  void Set_ModelMethod(const CClassificationModelMethod* const method);

 private:
  friend class CClassificationPrep;

  CClassificationModelPrep* Get_PrepModel() { return m_preparation.get(); }
  void Read(CMarkupSTL& document, ERRORCODES& error);

  unsigned int m_numberOfClasses = 0;
  std::unique_ptr<CClassificationModelPrep> m_preparation;
  std::unique_ptr<CClassificationModelMethod> m_method;
};

}  // namespace ZELM::QTX
