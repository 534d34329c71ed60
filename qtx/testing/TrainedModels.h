/*
 * Trains a classification model or runs one on vectors, and keeps what comes back in plain
 * members. TrainedModel does its work in the constructor: it looks up the training function by the
 * class identifier of the settings and stores the model, the error code, the report and the
 * printed text. Decided calls Classify on a whole model or its trained part and turns the results
 * into one integer per vector.
 */
#pragma once

#include <boost/make_shared.hpp>
#include <iostream>
#include <sstream>
#include <vector>

#include "qtx/classification/internal/MethodKinds.h"

namespace ZELM::QTX::internal {

// A model as the method of these settings trains it, and what the training wrote.
struct TrainedModel {
  TrainedModel(const CClassificationMethodParameter& parameter,
               const CClassificationDataContainer::Data& classes,
               IProgressEvent* progress = nullptr, IRequest* request = nullptr) {
    std::ostringstream ofReport, ofOutput;
    CRandom random;
    model.Set_NumberOfClasses(classes.size());
    // Text printed during training is caught in ofOutput, which dies with this constructor; the
    // old buffer is kept so that std::cout can be given it back.
    std::streambuf* const standardOutput = std::cout.rdbuf(ofOutput.rdbuf());
    error = FindMethodKind(parameter.GetClassID())
                ->train(parameter, {boost::make_shared<CClassificationDataContainer>(classes),
                                    &ofReport, progress, request, model, random});
    std::cout.rdbuf(standardOutput);
    report = ofReport.str();
    output = ofOutput.str();
  }

  template <class Model>
  const Model& As() const {
    // Throws std::bad_cast if the trained part is not a Model.
    return dynamic_cast<const Model&>(*model.Get_MethodModel());
  }
  const std::vector<unsigned int>& Columns() const {
    return model.Get_MethodModel()->Get_BestColumns();
  }
  std::string Document() const {
    std::string xml;
    model.GetAsXML(xml);
    return xml;
  }

  CClassificationModel model;
  CQTXError::ERRORCODES error;
  std::string report, output;
};

// What a whole model, or its trained part, decides about vectors.
struct Decided {
  static constexpr int kUnclassified = -1;

  template <class Model>
  Decided(const Model& model, const CClassificationModel::Rows& vectors,
          IProgressEvent* progress = nullptr, IRequest* request = nullptr) {
    error = model.Classify(vectors, results, counts, unclassified, progress, request);
    for (const auto& result : results) {
      // Keeps one entry per result, so index i means the same vector in both lists.
      classes.push_back(result->Get_IsClassified() ? result->Get_Class() : kUnclassified);
    }
  }

  CClassificationModel::Results results;
  std::vector<int> classes;
  std::vector<unsigned int> counts;
  unsigned int unclassified = 99;  // left over from an earlier call
  CQTXError::ERRORCODES error;
};

}  // namespace ZELM::QTX::internal
