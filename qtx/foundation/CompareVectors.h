#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <vector>

namespace ZELM::QTX {

// Whether two values agree within a tolerance. Two NaN agree, a NaN agrees with no number.

// |a - b| < tolerance, so that a tolerance of 0 accepts no numbers.
template <class T, class = void>
class CAbsoluteAccuracyPredicate {
 public:
  explicit CAbsoluteAccuracyPredicate(T tolerance) : m_tolerance(tolerance) {}
  bool operator()(T a, T b) const { return (a != a && b != b) || std::abs(a - b) < m_tolerance; }

 private:
  T m_tolerance;
};

// |a - b| <= tolerance |a|.
template <class T, class = void>
class CRelativeAccuracyPredicate {
 public:
  explicit CRelativeAccuracyPredicate(T tolerance) : m_tolerance(tolerance) {}
  bool operator()(T a, T b) const {
    return (a != a && b != b) || std::abs(a - b) <= m_tolerance * std::abs(a);
  }

 private:
  T m_tolerance;
};

// |a - b| <= tolerance |a + b|, which is twice the tolerance relative to the mean.
template <class T, class = void>
class CMeanRelativeAccuracyPredicate {
 public:
  explicit CMeanRelativeAccuracyPredicate(T tolerance) : m_tolerance(tolerance) {}
  bool operator()(T a, T b) const {
    return (a != a && b != b) || std::abs(a - b) <= m_tolerance * std::abs(a + b);
  }

 private:
  T m_tolerance;
};

// Compares vectors element by element. Vectors of different lengths never agree.
template <class T>
class CCompareVectors {
 public:
  using Vector = std::vector<T>;

  explicit CCompareVectors(T tolerance) : m_tolerance(tolerance) {}

  // Equal values, whatever the tolerance; a NaN differs from everything.
  bool CheckIntVectorIdentity(const Vector& a, const Vector& b) const { return a == b; }

  bool CheckAbsVectorIdentity(const Vector& a,
                              const Vector& b) const requires std::floating_point<T> {
    return std::ranges::equal(a, b, CAbsoluteAccuracyPredicate<T>(m_tolerance));
  }
  bool CheckMeanRelativeVectorIdentity(const Vector& a,
                                       const Vector& b) const requires std::floating_point<T> {
    return std::ranges::equal(a, b, CMeanRelativeAccuracyPredicate<T>(m_tolerance));
  }

  bool CheckAbsVecVecIdentity(const std::vector<Vector>& a,
                              const std::vector<Vector>& b) const requires std::floating_point<T> {
    return std::ranges::equal(a, b, [this](const Vector& rowOfA, const Vector& rowOfB) {
      return CheckAbsVectorIdentity(rowOfA, rowOfB);
    });
  }
  bool CheckMeanRelativeVecVecIdentity(const std::vector<Vector>& a, const std::vector<Vector>& b)
      const requires std::floating_point<T> {
    return std::ranges::equal(a, b, [this](const Vector& rowOfA, const Vector& rowOfB) {
      return CheckMeanRelativeVectorIdentity(rowOfA, rowOfB);
    });
  }

 private:
  T m_tolerance;
};

}  // namespace ZELM::QTX
