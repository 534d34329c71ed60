#pragma once

#include <vector>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/ClassificationModelMethodSVM.h"
#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX::internal {

// What the linear and the kernel machine have in common.

// Plane k parts class k from the rest. Of two classes the second would only mirror the first.
inline std::size_t PlaneCount(const ClassVectors& classes) {
  return classes.size() == 2 ? 1 : classes.size();
}

// A label for every vector, class after class: +1 in the given class and -1 in all others.
inline std::vector<double> CreateRestDataLabeling(const ClassVectors& classes,
                                                  std::size_t positiveClass) {
  std::vector<double> labels;
  for (std::size_t c = 0; c < classes.size(); ++c) {
    labels.insert(labels.end(), classes[c].size(), c == positiveClass ? 1.0 : -1.0);
  }
  return labels;
}

// Whether a solver has left a plane. One that ran out of steps leaves what it has reached.
inline bool GivesPlane(CQTXError::ERRORCODES outcome) {
  return outcome == CQTXError::QTX_OK || outcome == CQTXError::CSMOSOLVER_CONVERGENCE_FAILED;
}

// QTX_OK when the planes are complete, of that form, and as long as all vectors.
inline CQTXError::ERRORCODES CheckPlanes(
    const CClassificationModelMethodSVM& planes,
    CClassificationModelMethodSVM::E_KORVANT_CLASSIFICATION_SVM_CLASSIFIER_TYPE form,
    const std::vector<std::vector<double>>& vectors) {
  const std::optional<std::size_t> features = planes.FeatureCount();
  if (planes.GetClassID() != form || !features) {
    return CQTXError::CCLASSIFICATION_UNSUPPORTED_METHOD_PARAMETER;
  }
  return AreAllOfLength(vectors, *features) ? CQTXError::QTX_OK
                                            : CQTXError::CCLASSIFICATION_SPECTRA_DATA;
}

// Lets a model classify vectors of known classes. For each true class it adds to the correct and
// the wrong ones, and sets the unclassified ones; lists that are too short grow.
template <class Model>
CQTXError::ERRORCODES ClassifyEachClass(const Model& model, const ClassVectors& classes,
                                        Verdicts::Counts& correct, Verdicts::Counts& wrong,
                                        Verdicts::Counts& unclassified,
                                        const LongOperation& operation) {
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  for (Verdicts::Counts* counts : {&correct, &wrong, &unclassified}) {
    counts->resize(std::max(counts->size(), classes.size()));
  }
  const double all = classes.size();
  for (std::size_t c = 0; c < classes.size(); ++c) {
    std::vector<Verdicts::Result> results;
    Verdicts::Counts counts(classes.size());
    CProgressEvent ofClass = operation.Part(c / all, (c + 1) / all);
    const CQTXError::ERRORCODES error =
        model.Classify(classes[c], results, counts, unclassified[c], &ofClass, operation.Request());
    for (const Verdicts::Result& result : results) {
      if (result->Get_IsClassified()) ++(result->Get_Class() == c ? correct : wrong)[c];
    }
    if (error != CQTXError::QTX_OK) return error;
    operation.Report((c + 1) / all);
  }
  return CQTXError::QTX_OK;
}

template <class Model>
void PrintFitness(const Report& report, const Model& model) {
  report << kReportRule << "\nFitness= " << model.Get_AtanFitness() << " (" << model.Get_Fitness()
         << ")" << std::endl;
}

// A line for each class on how the model classifies it, unless that fails.
template <class Model>
CQTXError::ERRORCODES PrintVerdicts(const Report& report, const Model& model,
                                    const CClassificationDataContainer& data) {
  Verdicts::Counts correct, wrong, unclassified;
  const CQTXError::ERRORCODES error =
      model.Classify(data, correct, wrong, unclassified, nullptr, nullptr);
  for (std::size_t c = 0; error == CQTXError::QTX_OK && c < data.size(); ++c) {
    report << "Set " << c << ": true = " << correct[c] << "  false = " << wrong[c]
           << "  unclassified = " << unclassified[c] << std::endl;
  }
  return error;
}

}  // namespace ZELM::QTX::internal
