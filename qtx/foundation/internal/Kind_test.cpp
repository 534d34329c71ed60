/*
 * Builds a small family of parameter classes and checks how ParameterKind copies, assigns and
 * resets them. Assignment through the family first copies the source and then invalidates the
 * target; equal class identifiers lead to a full takeover, others to the shared start mass alone.
 * One class also has a mixin and owns a further parameter, which covers the resetting of both and
 * assignment from an owned object.
 */
#include "qtx/foundation/internal/Kind.h"

#include <gtest/gtest.h>

#include "qtx/foundation/internal/ClonePtr.h"
#include "qtx/foundation/internal/Setting.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// A family in small: all its parameters have a start mass; smoothing has a width, a threshold has a
// level and a mixed-in noise.
class CFamilyParameter : public CParameter {
 public:
  using Family = CFamilyParameter;

  void Set_StartMass(double mass) { m_startMass.Set(mass); }
  bool Get_StartMass(double& mass) const { return m_startMass.Get(mass); }

  CFamilyParameter* Copy() const { return DoCopy(); }
  // Takes over the shared part only; ParameterKind overrides it with the assignment by kind.
  virtual CFamilyParameter& operator=(const CFamilyParameter& other) {
    SetVariables(other);
    return *this;
  }

 protected:
  CFamilyParameter() = default;
  CFamilyParameter(const CFamilyParameter&) = default;
  virtual CFamilyParameter* DoCopy() const = 0;
  virtual void InvalidateParameter() = 0;
  void SetVariables(const CFamilyParameter& other) { m_startMass = other.m_startMass; }

 private:
  Setting<double> m_startMass;
};

class CWidthParameter
    : public ParameterKind<CWidthParameter, CFamilyParameter, CParameter::GAUSS_PARAMETER> {
 public:
  using ParameterKind::operator=;
  bool Set_Width(int width) { return m_own.width.SetIf(width > 0, width); }
  bool Get_Width(int& width) const { return m_own.width.Get(width); }

 private:
  struct {
    Setting<int> width{3};
  } m_own;
};

// A mixin outside the family, with the two members that ParameterKind asks for. Its
// InvalidateParameter() has the same signature as the family's, so the one in ParameterKind
// overrides both, and a call through either base resets the whole object.
class CNoiseSettings {
 public:
  virtual ~CNoiseSettings() = default;
  virtual void InvalidateParameter() { noise = 0.0; }
  void SetVariables(const CNoiseSettings& other) { noise = other.noise; }
  double noise = 0.0;
};

class CLevelParameter : public ParameterKind<CLevelParameter, CFamilyParameter,
                                             CParameter::SQUARE_PARAMETER, CNoiseSettings> {
 public:
  using ParameterKind::InvalidateParameter;
  using ParameterKind::ResetFamilyPart;
  using ParameterKind::operator=;
  ClonePtr<CFamilyParameter> inner;
  bool Set_Level(double level) { return m_own.level.SetClamped(level, 0.0, 1.0); }
  bool Get_Level(double& level) const { return m_own.level.Get(level); }

 private:
  struct {
    Setting<double> level;
  } m_own;
};

TEST(ParameterKind, TakesOverEverythingFromItsOwnKindAndTheSharedPartFromAnyOther) {
  CWidthParameter source;
  source.Set_StartMass(500.0);
  source.Set_Width(7);

  CWidthParameter same;
  CLevelParameter other;
  other.Set_Level(0.5);
  other.noise = 2.0;
  // The cast selects the virtual assignment from the family; without it the plain copy assignment
  // of CWidthParameter would be tested. The next line needs no cast, because the two classes
  // differ.
  same = static_cast<const CFamilyParameter&>(source);
  other = source;

  double mass = 0.0, level = 0.0;
  int width = 0;
  EXPECT_TRUE(same.Get_Width(width) && width == 7);
  EXPECT_TRUE(other.Get_StartMass(mass) && mass == 500.0);
  // The level set before is gone: the target became a new object before it took over the start
  // mass.
  EXPECT_FALSE(other.Get_Level(level));
  EXPECT_EQ(other.noise, 0.0);
}

TEST(ParameterKind, MayBeAssignedAParameterThatItOwns) {
  CWidthParameter inner;
  inner.Set_StartMass(500.0);
  CLevelParameter outer;
  outer.inner = ClonePtr<CFamilyParameter>(inner);
  // The source lives inside the target, and invalidating the target destroys it. The assignment
  // survives because it reads from a copy made beforehand.
  outer = *outer.inner;
  double mass = 0.0;
  EXPECT_TRUE(outer.Get_StartMass(mass) && mass == 500.0);
  // A new CLevelParameter owns nothing, and the shared part brings no inner parameter along.
  EXPECT_FALSE(outer.inner);
}

TEST(ParameterKind, ResetsThePartOfTheFamilyAlone) {
  CLevelParameter parameter;
  parameter.Set_StartMass(500.0);
  parameter.Set_Level(0.5);
  // Only the start mass is taken from a new object, so the level of 0.5 must remain set.
  parameter.ResetFamilyPart();
  double value = 0.0;
  EXPECT_FALSE(parameter.Get_StartMass(value));
  EXPECT_TRUE(parameter.Get_Level(value));
}

TEST(ParameterKind, IsCopiedAndRecognisedThroughItsFamily) {
  CWidthParameter source;
  source.Set_Width(7);
  // The owner knows only the family, yet the virtual DoCopy() behind Copy() creates a whole
  // CWidthParameter, width included.
  const ClonePtr<CFamilyParameter> owner(source);
  const ClonePtr<CFamilyParameter> copy = owner;

  EXPECT_NE(copy.get(), owner.get());
  // The identifiers differ, so the answer is null even though both classes share the family.
  EXPECT_EQ(AsExactly<CLevelParameter>(*copy), nullptr);
  int width = 0;
  ASSERT_NE(AsExactly<CWidthParameter>(*copy), nullptr);
  EXPECT_TRUE(AsExactly<CWidthParameter>(*copy)->Get_Width(width) && width == 7);
}

}  // namespace
}  // namespace ZELM::QTX
