#pragma once

#include <memory>
#include <type_traits>

#include "qtx/foundation/Parameter.h"
#include "qtx/foundation/Result.h"

namespace ZELM::QTX::internal {

// The object as a T when its class identifier is that of T, else null: also for a class derived
// from T that has an identifier of its own. Use dynamic_cast to ask for a whole branch of a family.
template <class T, class Object>
auto AsExactly(Object& object) {
  static_assert(std::is_same_v<typename T::IdentifiedClass, T>,
                "This class has no identifier of its own, only that of its base.");
  using Target = std::conditional_t<std::is_const_v<Object>, const T, T>;
  return object.GetClassID() == T::kClassID ? dynamic_cast<Target*>(&object) : nullptr;
}

// Makes Self the result class with the given identifier.
template <class Self, class Base, CResult::E_RESULT_CLASSES ClassID>
class ResultKind : public Base {
 public:
  using IdentifiedClass = Self;
  static constexpr CResult::E_RESULT_CLASSES kClassID = ClassID;

  CResult::E_RESULT_CLASSES GetClassID() const override { return ClassID; }
};

// Makes Self the parameter class with the given identifier, copied by kind like every parameter
// class. Base is Self's base in its family, Mixins are further bases that have an
// InvalidateParameter() and a SetVariables() of their own. A class adds its settings and repeats
// the assignment by kind:
//
//   class CGaussParameter : public ParameterKind<CGaussParameter, CSmoothingParameter,
//                                                CParameter::GAUSS_PARAMETER> {
//    public:
//     using ParameterKind::operator=;
//     bool Set_Cycles(int cycles) { return m_own.cycles.SetIf(cycles >= 0, cycles); }
//     bool Get_Cycles(int& cycles) const { return m_own.cycles.Get(cycles); }
//     ...
//    private:
//     struct {
//       Setting<int> cycles;
//       ...
//     } m_own;
//   };
//
// The base class of a family names itself Family and declares, besides the part that all its
// classes share: Copy() by way of the virtual DoCopy(), the virtual InvalidateParameter(), the
// virtual assignment from a Family, and SetVariables(), which takes over the shared part alone.
template <class Self, class Base, CParameter::E_PARAMETER_CLASSES ClassID, class... Mixins>
class ParameterKind : public Base, public Mixins... {
 public:
  using Family = typename Base::Family;
  using IdentifiedClass = Self;
  static constexpr CParameter::E_PARAMETER_CLASSES kClassID = ClassID;

  CParameter::E_PARAMETER_CLASSES GetClassID() const override { return ClassID; }

  // A new object of the same class and contents, owned by the caller.
  Self* Copy() const { return static_cast<Self*>(DoCopy()); }

  // Takes over everything from an object of the same class, and from any other the part that the
  // family shares; the rest becomes unset.
  Family& operator=(const Family& other) override {
    if (&other == this) return *this;
    const std::unique_ptr<const Family> source(other.Copy());  // `other` may belong to this object
    InvalidateParameter();
    if (const Self* same = AsExactly<Self>(*source)) {
      AsSelf() = *same;
    } else {
      Family::SetVariables(*source);
    }
    return *this;
  }

 protected:
  ParameterKind() = default;
  ParameterKind(const ParameterKind&) = default;
  ParameterKind& operator=(const ParameterKind& other) {
    Base::operator=(other);
    (Mixins::SetVariables(other), ...);
    return *this;
  }

  Family* DoCopy() const override { return new Self(static_cast<const Self&>(*this)); }
  void InvalidateParameter() override { AsSelf() = Self(); }
  // Makes the part that the family shares that of a new object, and keeps the rest. Not for Self's
  // default constructor.
  void ResetFamilyPart() { Family::SetVariables(Self()); }

 private:
  Self& AsSelf() { return static_cast<Self&>(*this); }
};

}  // namespace ZELM::QTX::internal
