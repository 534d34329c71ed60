/*
 * Checks plans of FFTWLibSingleton by running them and by comparing the pointers it returns, once
 * in double and once in single precision. The fixture holds the library's mutex for the whole of a
 * test, and its Get() stores the last plan and arrays in members that the test bodies read.
 */
#include "qtx/numerics/fft/FFTWLibSingleton.h"

#include <fftw3.h>
#include <gtest/gtest.h>

#include <cmath>
#include <mutex>
#include <numbers>

namespace ZELM::QTX {
namespace {

template <class Real>
struct Plans;
template <>
struct Plans<double> {
  using Plan = fftw_plan;
  static constexpr auto kExecute = fftw_execute;
};
template <>
struct Plans<float> {
  using Plan = fftwf_plan;
  static constexpr auto kExecute = fftwf_execute;
};

template <class Real>
class FFTWLibSingleton : public testing::Test {
 protected:
  bool Get(unsigned int n, bool forward) {
    return CFFTWLibSingleton::Get_Plan(n, forward, plan, real, complex, isLarge);
  }

  // The mutex is not recursive, so a test body that locked it again would hang.
  const std::lock_guard<boost::mutex> lock{CFFTWLibSingleton::Get_MutexForAllResources()};
  typename Plans<Real>::Plan plan = nullptr;
  Real* real = nullptr;
  Real (*complex)[2] = nullptr;
  bool isLarge = false;
};

using Precisions = testing::Types<double, float>;
TYPED_TEST_SUITE(FFTWLibSingleton, Precisions);

TYPED_TEST(FFTWLibSingleton, PlansWorkOnTheirArrays) {
  // 32768 is the last length on shared arrays, 32769 the first with its own.
  for (const unsigned int n : {1u, 1000u, 32768u, 32769u}) {
    SCOPED_TRACE(n);
    ASSERT_TRUE(this->Get(n, true));
    EXPECT_EQ(this->isLarge, n > 32768);
    const unsigned int cycles = n / 4;
    for (unsigned int i = 0; i < n; ++i) {
      const double turns = static_cast<double>(i) * cycles / n;
      this->real[i] = static_cast<TypeParam>(std::cos(2.0 * std::numbers::pi * turns));
    }
    Plans<TypeParam>::kExecute(this->plan);
    // A cosine of n / 4 cycles puts half of n at that frequency: 500 at index 250 for n = 1000. A
    // single value is its own transform, hence 1.
    EXPECT_NEAR(this->complex[cycles][0], n == 1 ? 1.0 : n / 2.0, 1e-6 * n);
    if (this->isLarge) CFFTWLibSingleton::Release_Plan(this->plan, this->real, this->complex);
  }
}

TYPED_TEST(FFTWLibSingleton, KeepsPlansThatShareTheirArrays) {
  ASSERT_TRUE(this->Get(1000, true));
  const auto plan = this->plan;
  const auto* const real = this->real;
  ASSERT_TRUE(this->Get(1000, false));
  EXPECT_NE(this->plan, plan);
  EXPECT_EQ(this->real, real);

  ASSERT_TRUE(this->Get(32769, false));
  EXPECT_NE(this->real, real);
  CFFTWLibSingleton::Release_Plan(this->plan, this->real, this->complex);
  EXPECT_TRUE(!this->plan && !this->real && !this->complex);

  ASSERT_TRUE(this->Get(1000, true));
  // The cached plan outlives the release of the long one.
  EXPECT_EQ(this->plan, plan);
  EXPECT_FALSE(this->Get(0, true));
  EXPECT_FALSE(this->Get(0xffffffffu, true));
  EXPECT_TRUE(!this->plan && !this->real && !this->complex);
}

}  // namespace
}  // namespace ZELM::QTX
