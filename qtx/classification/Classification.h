#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "qtx/classification/ClassificationDataExportParameter.h"
#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethod.h"
#include "qtx/classification/preparation/ClassificationPrepResult.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

class ISpectraSeqWrite;

// Trains a classifier on labelled spectra:
//
//   #include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
//
//   CClassification classification;
//   classification.Add_TrainingDataClass(&controls, nullptr);  // class 0
//   classification.Add_TrainingDataClass(&patients, nullptr);  // class 1
//   classification.Set_PreparationParameter(CClassificationPrepParameterArea());
//   classification.PrepareData(nullptr, nullptr, nullptr);
//   classification.Set_MethodParameter(CClassificationMethodParameterQuickClassifier());
//   classification.ApplyMethod(nullptr, nullptr, nullptr);
//   std::string text;
//   classification.Get_Model().GetAsXML(text);
//
// The model then classifies new spectra by itself; CClassificationCrossValidation tells how far to
// trust it. Every step may be repeated. Streams, progress, request and writers may be null. A
// request to stop gives QTX_USER_ABORT, missing settings CCLASSIFICATION_PARAMETER_OBJECT_MISSING,
// missing or unfit data CCLASSIFICATION_SPECTRA_DATA.
//
// The object is not copied, and serves one thread at a time.
class CClassification {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Rows = std::vector<std::vector<double>>;  // the feature vectors of one class
  using CalibratorTable = std::vector<std::vector<CCalibrator>>;  // by class and spectrum

  CClassification() = default;
  CClassification(const CClassification&) = delete;
  CClassification& operator=(const CClassification&) = delete;

  // The spectra of each class, which stay with the host, and optionally a sub-class for each of
  // them. Changing a class without naming sub-classes keeps those that it has.
  ERRORCODES Add_TrainingDataClass(const ISpectraSeqAccess* const spectra,
                                   const std::vector<unsigned int>* const subClasses);
  ERRORCODES Change_TrainingDataClass(unsigned int c, const ISpectraSeqAccess* const spectra,
                                      const std::vector<unsigned int>* const subClasses);
  void Clear_TrainingData();  // with the sub-classes
  void Set_SubClassDescription(const std::map<unsigned int, std::string>& names) {
    m_subClassDescription = names;
  }

  // Keeps a copy of the settings of the area or the simple preparation. Others give
  // CCLASSIFICATION_UNSUPPORTED_PREP_PARAMETER and leave none.
  ERRORCODES Set_PreparationParameter(const CClassificationPrepParameter& parameter);
  const CClassificationPrepParameter* Get_PreparationParameter() const {
    return m_preparationParameter.get();
  }

  // Replaces the feature vectors and the preparation in the model. In the area preparation, writer
  // c receives the spectra of class c as they enter it: recalibrated, and divided by their total
  // ion current in millions.
  ERRORCODES PrepareData(IProgressEvent* progress, IRequest* request,
                         const std::vector<ISpectraSeqWrite*>* writers);

  // The same in two steps, between which the host may look at or change calibrators and model. The
  // table must come with one list for each class. The second step completes the model given and
  // makes it the facade's. The simple preparation has nothing to do in the first.
  ERRORCODES Recalibrate(CalibratorTable& calibrators, CClassificationModel& model,
                         IProgressEvent* progress, IRequest* request);
  ERRORCODES PrepareDataWithoutRecalibration(CalibratorTable& calibrators,
                                             CClassificationModel& model, IProgressEvent* progress,
                                             IRequest* request,
                                             const std::vector<ISpectraSeqWrite*>* writers);

  // The averages and peaks of the last area preparation, a CClassificationPrepResultArea; else
  // null.
  const CClassificationPrepResult* Get_PreparationResult() const { return m_result.get(); }

  // The feature vectors of all classes, and of one: null when there is no such class.
  const std::vector<Rows>& Get_PreparedData() const { return m_preparedData; }
  unsigned int Get_NumberOfPreparedData() const {
    return static_cast<unsigned int>(m_preparedData.size());
  }
  const Rows* Get_PreparedData(unsigned int c, ERRORCODES) const {
    return c < m_preparedData.size() ? &m_preparedData[c] : nullptr;
  }

  // A class whose feature vectors the host has made itself, in place of a preparation. Most methods
  // compare features as they are: bring those of different units to one range before.
  ERRORCODES Add_PreparedData(const Rows& vectors,
                              const std::vector<unsigned int>* const subClasses);
  // With the sub-classes. The result of the preparation stays, but an export leaves it out.
  ERRORCODES Delete_PreparedData();

  // Writes the feature vectors as a table, and closes the file. UNKNOWN when writing fails, or the
  // classes differ in number from their lists of sub-classes. CCLASSIFICATION_EXPORT_DATA_MISSING
  // for a class without vectors, and for intensities or ratios without peak characteristics. A
  // refused export leaves the file open.
  ERRORCODES ExportData(const CClassificationDataExportParameter& parameter,
                        std::ofstream& file) const;

  // Keeps a copy of the settings, whose class chooses the method. Settings of no method give
  // CCLASSIFICATION_UNSUPPORTED_METHOD_PARAMETER and leave none.
  ERRORCODES Set_MethodParameter(const CClassificationMethodParameter& parameter);
  // Methods that draw random numbers train the same model from the same seed.
  void Reset_Random_Seed(std::uint64_t seed) { m_random.Seed(seed); }

  // Trains on the feature vectors, which must have one length, and reports to the stream.
  // Exceptions are noted there and reach the caller.
  ERRORCODES ApplyMethod(std::ostream* const stream, IProgressEvent* progress, IRequest* request);

  const CClassificationModel& Get_Model() const { return m_model; }
  ERRORCODES Set_Model(const CClassificationModel& model);
  // CCLASSIFICATION_UNSUPPORTED_PREP_PARAMETER for other than the area and the simple model.
  ERRORCODES Set_PreparationModel(const CClassificationModelPrep& preparation);

 private:
  // Runs prepare(), unless the host asks to stop or data or settings are missing.
  template <class Prepare>
  ERRORCODES RunPreparation(IProgressEvent* progress, IRequest* request, Prepare prepare);
  ERRORCODES CheckDataContainer() const;
  const CClassificationPrepParameterArea* AreaParameter() const;
  ERRORCODES PrepareSimply(CClassificationModel& model, IProgressEvent* progress,
                           IRequest* request);
  void ForgetLastPreparation();
  void AddSubClasses(const std::vector<unsigned int>* subClasses);

  std::vector<const ISpectraSeqAccess*> m_trainingClasses;
  std::vector<std::vector<unsigned int>> m_subClasses;
  std::map<unsigned int, std::string> m_subClassDescription;
  std::vector<Rows> m_preparedData;
  bool m_areAreas = false;  // the prepared data, over the windows of the model
  std::unique_ptr<CClassificationMethodParameter> m_methodParameter;
  std::unique_ptr<CClassificationPrepParameter> m_preparationParameter;
  CClassificationModel m_model;
  std::unique_ptr<CClassificationPrepResultArea> m_result;
  CRandom m_random{CRandom::SUBTRACTIVE};
};

}  // namespace ZELM::QTX
