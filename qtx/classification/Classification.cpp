/*
 * Collects training spectra and prepared vectors class by class, and turns the spectra into
 * vectors and a model as the preparation parameter demands. The three preparing methods share
 * RunPreparation, which checks the data and the parameter before any work starts; the type of the
 * parameter then decides between the area and the simple way. Training classes are kept as plain
 * pointers, so the spectra must outlive their use here. The subclasses form one list that serves
 * training and prepared data alike.
 */
#include "qtx/classification/Classification.h"

#include "qtx/classification/internal/MethodKinds.h"
#include "qtx/classification/internal/SpectraLoop.h"
#include "qtx/classification/preparation/internal/ClassificationPrepArea.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX {

using namespace internal;
using ERRORCODES = CQTXError::ERRORCODES;

ERRORCODES CClassification::Add_TrainingDataClass(
    const ISpectraSeqAccess* const spectra, const std::vector<unsigned int>* const subClasses) {
  if (spectra == nullptr) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  m_trainingClasses.push_back(spectra);
  // A row is added even without subclasses, which keeps the index of a class the same in both
  // lists.
  AddSubClasses(subClasses);
  return CQTXError::QTX_OK;
}

ERRORCODES CClassification::Change_TrainingDataClass(
    unsigned int c, const ISpectraSeqAccess* const spectra,
    const std::vector<unsigned int>* const subClasses) {
  // Both sizes are checked because Delete_PreparedData empties the subclasses while the training
  // classes stay.
  if (spectra == nullptr || c >= m_trainingClasses.size() || c >= m_subClasses.size()) {
    return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  }
  m_trainingClasses[c] = spectra;
  // A null pointer keeps the subclasses the class had; an empty vector removes them.
  if (subClasses != nullptr) m_subClasses[c] = *subClasses;
  return CQTXError::QTX_OK;
}

void CClassification::Clear_TrainingData() {
  m_trainingClasses.clear();
  m_subClasses.clear();
}

ERRORCODES CClassification::Add_PreparedData(const Rows& vectors,
                                             const std::vector<unsigned int>* const subClasses) {
  m_preparedData.push_back(vectors);
  AddSubClasses(subClasses);
  return CQTXError::QTX_OK;
}

ERRORCODES CClassification::Delete_PreparedData() {
  m_preparedData.clear();
  m_subClasses.clear();
  m_areAreas = false;
  return CQTXError::QTX_OK;
}

void CClassification::AddSubClasses(const std::vector<unsigned int>* subClasses) {
  m_subClasses.push_back(subClasses != nullptr ? *subClasses : std::vector<unsigned int>());
}

ERRORCODES CClassification::Set_PreparationParameter(
    const CClassificationPrepParameter& parameter) {
  auto copy = CopyAs<CClassificationPrepParameterArea>(parameter);
  // Only these two types are ever stored, and PrepareSimply relies on that: what is not an area
  // parameter must be a simple one.
  if (!copy) copy = CopyAs<CClassificationPrepParameterSimple>(parameter);
  // An unsupported type also drops the parameter set before, so a later preparation reports it as
  // missing.
  m_preparationParameter = std::move(copy);
  return m_preparationParameter ? CQTXError::QTX_OK
                                : CQTXError::CCLASSIFICATION_UNSUPPORTED_PREP_PARAMETER;
}

ERRORCODES CClassification::Set_Model(const CClassificationModel& model) {
  m_model = model;
  return CQTXError::QTX_OK;
}

ERRORCODES CClassification::Set_PreparationModel(const CClassificationModelPrep& preparation) {
  // The preparation is tried on a model of its own first, so that one it does not take leaves
  // m_model as it was.
  CClassificationModel trial;
  trial.Set_ModelPrep(&preparation);
  if (trial.Get_PreparationModel() == nullptr) {
    return CQTXError::CCLASSIFICATION_UNSUPPORTED_PREP_PARAMETER;
  }
  m_model.Set_ModelPrep(&preparation);
  return CQTXError::QTX_OK;
}

ERRORCODES CClassification::CheckDataContainer() const {
  const auto hasSpectra = [](const ISpectraSeqAccess* spectra) {
    ERRORCODES ignored;
    return GetNumberOfSpectra(*spectra, ignored) > 0;
  };
  // The test for emptiness is needed since all_of holds for an empty list. A single class without
  // spectra is enough to fail.
  const bool isFit =
      !m_trainingClasses.empty() && std::ranges::all_of(m_trainingClasses, hasSpectra);
  return isFit ? CQTXError::QTX_OK : CQTXError::CCLASSIFICATION_SPECTRA_DATA;
}

template <class Prepare>
ERRORCODES CClassification::RunPreparation(IProgressEvent* progress, IRequest* request,
                                           Prepare prepare) {
  // The order matters: an abort or a failed check returns before prepare runs, so the results of
  // the last preparation survive it. Finish is reached only on success, and an error from prepare
  // is passed on unchanged.
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (const ERRORCODES error = CheckDataContainer(); error != CQTXError::QTX_OK) return error;
  if (!m_preparationParameter) return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  const ERRORCODES error = prepare();
  return error == CQTXError::QTX_OK ? operation.Finish() : error;
}

// Null stands for a simple parameter as well as for none; inside RunPreparation only the first is
// possible.
const CClassificationPrepParameterArea* CClassification::AreaParameter() const {
  return dynamic_cast<const CClassificationPrepParameterArea*>(m_preparationParameter.get());
}

// The cast has no check of its own. Callers must be inside RunPreparation, which rules out a
// missing parameter, and must have seen AreaParameter give null.
ERRORCODES CClassification::PrepareSimply(CClassificationModel& model, IProgressEvent* progress,
                                          IRequest* request) {
  return CClassificationPrepSimple::PrepareData(
      static_cast<const CClassificationPrepParameterSimple&>(*m_preparationParameter),
      m_trainingClasses, m_preparedData, model, progress, request);
}

void CClassification::ForgetLastPreparation() {
  m_preparedData.clear();
  m_areAreas = AreaParameter() != nullptr;
  // Only the peaks go and the object stays, because PrepareDataWithoutRecalibration uses it again.
  if (m_result) m_result->Clear_Peaks();
}

ERRORCODES CClassification::PrepareData(IProgressEvent* progress, IRequest* request,
                                        const std::vector<ISpectraSeqWrite*>* writers) {
  return RunPreparation(progress, request, [&] {
    ForgetLastPreparation();
    // Here the model of this object is filled directly, whereas the two methods below work on the
    // one the caller hands in.
    if (AreaParameter() == nullptr) return PrepareSimply(m_model, progress, request);
    m_result = std::make_unique<CClassificationPrepResultArea>();
    return CClassificationPrepArea::PrepareData(*AreaParameter(), m_trainingClasses, m_preparedData,
                                                m_model, *m_result, writers, progress, request);
  });
}

ERRORCODES CClassification::Recalibrate(CalibratorTable& calibrators, CClassificationModel& model,
                                        IProgressEvent* progress, IRequest* request) {
  return RunPreparation(progress, request, [&] {
    // Recalibration exists for areas only. With a simple parameter this succeeds and leaves
    // calibrators and model untouched.
    if (AreaParameter() == nullptr) return CQTXError::QTX_OK;
    m_result = std::make_unique<CClassificationPrepResultArea>();
    return CClassificationPrepArea::RecalibrateAllSpectra(
        *AreaParameter(), m_trainingClasses, calibrators, model, *m_result, progress, request);
  });
}

ERRORCODES CClassification::PrepareDataWithoutRecalibration(
    CalibratorTable& calibrators, CClassificationModel& model, IProgressEvent* progress,
    IRequest* request, const std::vector<ISpectraSeqWrite*>* writers) {
  return RunPreparation(progress, request, [&] {
    ForgetLastPreparation();
    ERRORCODES error;
    if (AreaParameter() == nullptr) {
      error = PrepareSimply(model, progress, request);
    } else {
      // A result left by Recalibrate is carried on, without its peaks; a new one is made only
      // where none exists.
      if (!m_result) m_result = std::make_unique<CClassificationPrepResultArea>();
      error = CClassificationPrepArea::PrepareDataWithoutRecalibration(
          *AreaParameter(), m_trainingClasses, calibrators, model, *m_result, m_preparedData,
          writers, progress, request);
    }
    // The copy is made whatever the error says, so after any run that got this far m_model equals
    // the caller's model.
    m_model = model;
    return error;
  });
}

}  // namespace ZELM::QTX
