#pragma once

#include <boost/shared_ptr.hpp>
#include <iosfwd>
#include <memory>
#include <vector>

#include "qtx/classification/ClassificationDataContainer.h"
#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/methods/ClassificationMethod.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX::internal {

// A copy of the object as a Concrete; null when it is none, whatever number it carries.
template <class Concrete, class Base>
std::unique_ptr<Base> CopyAs(const Base& object) {
  const auto* concrete = dynamic_cast<const Concrete*>(&object);
  return concrete != nullptr ? std::make_unique<Concrete>(*concrete) : nullptr;
}

// What a training is given, besides its settings.
struct Training {
  boost::shared_ptr<CClassificationDataContainer> data;
  std::ostream* stream;
  IProgressEvent* progress;
  IRequest* request;
  CClassificationModel& model;  // receives the trained model
  CRandom& random;
};

// All that the facade and the model know of one method. `train` and `classify` are given objects
// that came from the copying and reading functions of the same row.
struct MethodKind {
  using ERRORCODES = CQTXError::ERRORCODES;
  using Parameter = CClassificationMethodParameter;
  using Model = CClassificationModelMethod;

  int id;
  const char* tag;  // of the trained model in a document
  std::unique_ptr<Parameter> (*copyParameter)(const Parameter& parameter);
  std::unique_ptr<Model> (*copyModel)(const Model& model);
  std::unique_ptr<Model> (*readModel)(CMarkupSTL& document, ERRORCODES& error);
  ERRORCODES (*train)(const Parameter& parameter, const Training& training);
  ERRORCODES(*classify)
  (const CClassificationModel::Rows& vectors, const Model& model,
   CClassificationModel::Results& results, std::vector<unsigned int>& classCounts,
   unsigned int& unclassified, IProgressEvent* progress, IRequest* request);
};

// The methods, in the order of their numbers.
const std::vector<MethodKind>& MethodKinds();
// Null when no method has that number.
const MethodKind* FindMethodKind(int id);

}  // namespace ZELM::QTX::internal
