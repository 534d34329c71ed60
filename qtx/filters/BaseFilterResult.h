#pragma once

#include "qtx/foundation/QTXError.h"
#include "qtx/foundation/internal/Kind.h"

namespace ZELM::QTX {

// Base of what a filter finds besides the filtered signal.
class CBaseFilterResult : public CResult {
 public:
  // Takes over everything from an object of the same class; any other leaves this one empty.
  virtual CBaseFilterResult& operator=(const CBaseFilterResult&) { return *this; }
  virtual void InvalidateResult() {}
  // Copies this result into the caller's object, which has to be of the same class.
  virtual void GetResult(CResult& target, int& error) const = 0;

 protected:
  CBaseFilterResult() = default;
  CBaseFilterResult(const CBaseFilterResult&) = default;
};

namespace internal {

// Makes Self the filter result with the given identifier. Self adds its values and repeats
// `using FilterResultKind::operator=;`. The code is the answer to a target of another class.
template <class Self, CResult::E_RESULT_CLASSES ClassID,
          CQTXError::ERRORCODES CodeOfWrongClass = CQTXError::UNKNOWN>
class FilterResultKind : public CBaseFilterResult {
 public:
  using IdentifiedClass = Self;
  static constexpr CResult::E_RESULT_CLASSES kClassID = ClassID;

  CResult::E_RESULT_CLASSES GetClassID() const override { return ClassID; }
  CBaseFilterResult& operator=(const CBaseFilterResult& other) override {
    if (&other == this) return *this;
    const Self* same = AsExactly<Self>(other);
    AsSelf() = same != nullptr ? *same : Self();
    return *this;
  }
  void InvalidateResult() override { AsSelf() = Self(); }
  void GetResult(CResult& target, int& error) const override {
    Self* same = AsExactly<Self>(target);
    error = same != nullptr ? CQTXError::QTX_OK : CodeOfWrongClass;
    if (same != nullptr) *same = static_cast<const Self&>(*this);
  }

 protected:
  FilterResultKind() = default;
  FilterResultKind(const FilterResultKind&) = default;
  FilterResultKind& operator=(const FilterResultKind&) = default;

 private:
  Self& AsSelf() { return static_cast<Self&>(*this); }
};

}  // namespace internal

}  // namespace ZELM::QTX
