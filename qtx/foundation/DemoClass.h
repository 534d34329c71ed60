#pragma once

#include <cstdint>

namespace ZELM::QTX {

// A small class that shows how the classes of the library are called: a value with a getter and a
// setter for each member.
class CDemoClass {
 public:
  CDemoClass() = default;
  CDemoClass(double dExampleMember, int iExampleMember)
      : m_dExampleMember(dExampleMember), m_iExampleMember(iExampleMember) {}
  virtual ~CDemoClass() = default;

  double Get_DExampleMember() const { return m_dExampleMember; }
  void Set_DExampleMember(double value) { m_dExampleMember = value; }
  int Get_IExampleMember() const { return m_iExampleMember; }
  void Set_IExampleMember(int value) { m_iExampleMember = value; }

  // a b (c - d), where the difference wraps around at 32 bits.
  double Foo(double a, double b, int c, int d) const {
    return a * b * static_cast<std::int32_t>(std::uint32_t(c) - std::uint32_t(d));
  }

 private:
  double m_dExampleMember = 0.0;
  int m_iExampleMember = 0;
};

}  // namespace ZELM::QTX
