/*
 * Builds a table with one entry for each classification method, so that code holding only a
 * method's id can copy, read, train and classify through base types. MakeKind() fills an entry
 * from the concrete parameter, method and model types, and its functions cast the base references
 * back to them. AsArgumentOf() and TrainOn() even out the differences between the methods'
 * signatures at compile time. FindMethodKind() looks an entry up by its id.
 */
#include "qtx/classification/internal/MethodKinds.h"

#include <algorithm>

#include "qtx/classification/methods/ClassificationMethodGA.h"
#include "qtx/classification/methods/ClassificationMethodQuickClassifier.h"
#include "qtx/classification/methods/ClassificationMethodSBFS.h"
#include "qtx/classification/methods/ClassificationMethodSVMKernelized.h"
#include "qtx/classification/methods/ClassificationMethodSVMLinear.h"

namespace ZELM::QTX::internal {
namespace {

using ERRORCODES = CQTXError::ERRORCODES;

// The genetic algorithm takes its settings and its model by their addresses.
template <class Method, class T>
decltype(auto) AsArgumentOf(const T& object) {
  // The return type decltype(auto) keeps the other branch a reference, so nothing is copied. The
  // pointer is good only as long as the caller's object lives.
  if constexpr (std::is_same_v<Method, CClassificationMethodGA>) {
    return &object;
  } else {
    return object;
  }
}

// Some methods draw random numbers.
template <class Method, class Parameter, class Data>
ERRORCODES TrainOn(const Parameter& parameter, const Data& data, const Training& t) {
  Method method;
  // The call without a generator is tried first, and the generator is passed only when that call
  // does not compile. A method that gave its generator a default argument would therefore take
  // this branch and never see t.random.
  if constexpr (requires {
                  method.ApplyMethod(parameter, data, t.stream, t.progress, t.request, t.model);
                }) {
    return method.ApplyMethod(parameter, data, t.stream, t.progress, t.request, t.model);
  } else {
    return method.ApplyMethod(parameter, data, t.stream, t.progress, t.request, t.model, t.random);
  }
}

// Whether a method takes the data by reference, or shares them with the models that it builds.
enum class DataAccess { kByReference, kShared };

// The types in one instantiation must belong together. The casts below are static and unchecked,
// so a parameter or model of another method passed to this entry is undefined behaviour. Callers
// have to choose the entry that matches the object.
template <class Parameter, class Method, class Model, DataAccess Access>
MethodKind MakeKind(CClassificationMethod::E_KORVANT_METHOD id, const char* tag) {
  return {
      .id = id,
      .tag = tag,
      .copyParameter = CopyAs<Parameter, MethodKind::Parameter>,
      .copyModel = CopyAs<Model, MethodKind::Model>,
      .readModel = [](CMarkupSTL& document,
                      ERRORCODES& error) -> std::unique_ptr<MethodKind::Model> {
        // The constructor reports through error, and the pointer is not null even then, so a
        // caller has to look at the error as well.
        return std::make_unique<Model>(document, error);
      },
      .train =
          [](const MethodKind::Parameter& parameter, const Training& training) {
            // For the genetic algorithm this binds to a temporary pointer, which the const
            // reference keeps alive until the end of the function.
            const auto& own = AsArgumentOf<Method>(static_cast<const Parameter&>(parameter));
            // A shared method receives the shared handle itself, so its models can hold on to the
            // data. The others get the object behind it, so the handle must not be empty.
            if constexpr (Access == DataAccess::kShared) {
              return TrainOn<Method>(own, training.data, training);
            } else {
              return TrainOn<Method>(own, *training.data, training);
            }
          },
      .classify =
          [](const CClassificationModel::Rows& vectors, const MethodKind::Model& model,
             CClassificationModel::Results& results, std::vector<unsigned int>& classCounts,
             unsigned int& unclassified, IProgressEvent* progress, IRequest* request) {
            // Each call works on a fresh method object, so no state passes from one classification
            // to the next through it.
            return Method().Classify(vectors,
                                     AsArgumentOf<Method>(static_cast<const Model&>(model)),
                                     results, classCounts, unclassified, progress, request);
          },
  };
}

}  // namespace

const std::vector<MethodKind>& MethodKinds() {
  // The table is built once, on the first call, and never changes afterwards, so pointers into it
  // stay valid while the program runs. A new method needs its entry here, with the data access
  // that its ApplyMethod() expects.
  static const std::vector<MethodKind> kinds = {
      MakeKind<CClassificationMethodParameterGA, CClassificationMethodGA,
               CClassificationModelMethodGA, DataAccess::kShared>(
          CClassificationMethod::METHOD_GA, CClassificationModelMethod::s_XML_GA),
      MakeKind<CClassificationMethodParameterSVMLinear, CClassificationMethodSVMLinear,
               CClassificationModelMethodSVMLinear, DataAccess::kShared>(
          CClassificationMethod::METHOD_SVM_LINEAR, CClassificationModelMethod::s_XML_SVMLinear),
      MakeKind<CClassificationMethodParameterSVMKernelized, CClassificationMethodSVMKernelized,
               CClassificationModelMethodSVMKernelized, DataAccess::kByReference>(
          CClassificationMethod::METHOD_SVM_KERNELIZED,
          CClassificationModelMethod::s_XML_SVMKernelized),
      MakeKind<CClassificationMethodParameterSBFS, CClassificationMethodSBFS,
               CClassificationModelMethodSBFS, DataAccess::kByReference>(
          CClassificationMethod::METHOD_SBFS, CClassificationModelMethod::s_XML_SBFS),
      MakeKind<CClassificationMethodParameterQuickClassifier, CClassificationMethodQuickClassifier,
               CClassificationModelMethodQuickClassifier, DataAccess::kByReference>(
          CClassificationMethod::METHOD_QUICKCLASSIFIER,
          CClassificationModelMethod::s_XML_QUICKCLASSIFIER),
  };
  return kinds;
}

const MethodKind* FindMethodKind(int id) {
  // The search compares each entry's id with the number, so an unknown number is allowed and gives
  // null. The ids have to differ, since the first match wins.
  const auto kind = std::ranges::find(MethodKinds(), id, &MethodKind::id);
  return kind != MethodKinds().end() ? &*kind : nullptr;
}

}  // namespace ZELM::QTX::internal
