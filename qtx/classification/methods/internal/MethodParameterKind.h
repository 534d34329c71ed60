#pragma once

#include "qtx/classification/methods/ClassificationMethod.h"
#include "qtx/foundation/internal/ClonePtr.h"

namespace ZELM::QTX::internal {

// Makes Self the settings of the method with the given number. Self repeats the assignment with
// `using MethodParameterKind::operator=;`.
template <class Self, CClassificationMethodParameter::E_KORVANT_METHOD_PARAMETER ClassID>
class MethodParameterKind : public CClassificationMethodParameter {
 public:
  E_KORVANT_METHOD_PARAMETER GetClassID() const override { return ClassID; }

  // From settings of the same method it takes everything but the outlier mode; from those of
  // another method, the outlier mode alone.
  virtual CClassificationMethodParameter& operator=(const CClassificationMethodParameter& other) {
    if (const Self* same = dynamic_cast<const Self*>(&other)) {
      static_cast<Self&>(*this) = *same;
    } else {
      SetVariables(other);
    }
    return *this;
  }

 protected:
  MethodParameterKind() = default;
  MethodParameterKind(const MethodParameterKind&) = default;
  MethodParameterKind& operator=(const MethodParameterKind&) { return *this; }
};

// A copy of an object that may be missing.
template <class T>
ClonePtr<T> CopyOrNone(const T* object) {
  return object != nullptr ? ClonePtr<T>(*object) : ClonePtr<T>();
}

template <class T>
bool AreEqualOrBothMissing(const ClonePtr<T>& a, const ClonePtr<T>& b) {
  return a && b ? *a == *b : !a && !b;
}

}  // namespace ZELM::QTX::internal
