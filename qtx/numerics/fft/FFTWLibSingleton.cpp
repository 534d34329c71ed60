/*
 * Hands out FFTW plans together with the arrays they work on, from one cache per precision.
 * Lengths up to 32768 share one pair of arrays and keep their plans in a map, so a second request
 * finds the plan of the first. A longer length gets a plan and arrays that pass to the caller, who
 * gives them back through Release_Plan. The caches take no lock themselves: the caller holds the
 * mutex from the request until it is done with the shared arrays.
 */
#include "qtx/numerics/fft/FFTWLibSingleton.h"

#include <fftw3.h>

#include <limits>
#include <map>
#include <memory>
#include <utility>

namespace ZELM::QTX {
namespace {

// The limit belongs to the shared side: 32768 is kept, 32769 goes to the caller.
constexpr unsigned int kMaxSharedLength = 32768;

// The functions of FFTW in each precision.
template <class Real>
struct Fftw;

template <>
struct Fftw<double> {
  static constexpr auto kAllocate = fftw_malloc;
  static constexpr auto kFree = fftw_free;
  static constexpr auto kPlanForward = fftw_plan_dft_r2c_1d;
  static constexpr auto kPlanBackward = fftw_plan_dft_c2r_1d;
  static constexpr auto kDestroyPlan = fftw_destroy_plan;
  using Plan = fftw_plan;
};

template <>
struct Fftw<float> {
  static constexpr auto kAllocate = fftwf_malloc;
  static constexpr auto kFree = fftwf_free;
  static constexpr auto kPlanForward = fftwf_plan_dft_r2c_1d;
  static constexpr auto kPlanBackward = fftwf_plan_dft_c2r_1d;
  static constexpr auto kDestroyPlan = fftwf_destroy_plan;
  using Plan = fftwf_plan;
};

// The plans and arrays of one precision.
template <class Real>
class PlanCache {
 public:
  using Plan = typename Fftw<Real>::Plan;
  using Complex = Real[2];

  bool Get(unsigned int n, bool forward, Plan& plan, Real*& real, Complex*& complex, bool& isOwn) {
    plan = nullptr;
    real = nullptr;
    complex = nullptr;
    isOwn = n > kMaxSharedLength;
    // FFTW takes lengths as int, so a value above the int range is refused before MakePlan casts
    // it. The pointers are already null at this point.
    if (n == 0 || n > std::numeric_limits<int>::max()) return false;
    if (isOwn) {
      Arrays own(n);
      plan = MakePlan(n, forward, own);
      // The arrays are still held by `own`, so leaving here frees them.
      if (plan == nullptr) return false;
      real = own.real.release();
      complex = own.complex.release();
    } else {
      // Allocated at the first short request, and tried again if memory was lacking. Once both
      // arrays exist they are never replaced, because the kept plans hold their addresses.
      if (!m_arrays.real || !m_arrays.complex) m_arrays = Arrays(kMaxSharedLength);
      auto& kept = m_plans[{n, forward}];
      // A failed attempt leaves an empty entry, which the next request for the same length and
      // direction tries to fill.
      if (!kept) kept.reset(MakePlan(n, forward, m_arrays));
      plan = kept.get();
      real = m_arrays.real.get();
      complex = m_arrays.complex.get();
    }
    return plan != nullptr;
  }

  // Meant for what Get() marked as isOwn. Shared plans and arrays still belong to the cache, which
  // would free them a second time.
  static void Release(Plan& plan, Real*& real, Complex*& complex) {
    if (plan != nullptr) Fftw<Real>::kDestroyPlan(std::exchange(plan, nullptr));
    Fftw<Real>::kFree(std::exchange(real, nullptr));
    Fftw<Real>::kFree(std::exchange(complex, nullptr));
  }

 private:
  struct Free {
    void operator()(void* memory) const { Fftw<Real>::kFree(memory); }
  };
  struct DestroyPlan {
    void operator()(Plan plan) const { Fftw<Real>::kDestroyPlan(plan); }
  };

  struct Arrays {
    Arrays() = default;
    // A spectrum needs n / 2 + 1 complex values, which n covers from n = 1 on. Either pointer can
    // be null afterwards, so MakePlan checks both.
    explicit Arrays(std::size_t n)
        : real(static_cast<Real*>(Fftw<Real>::kAllocate(n * sizeof(Real)))),
          complex(static_cast<Complex*>(Fftw<Real>::kAllocate(n * sizeof(Complex)))) {}

    std::unique_ptr<Real[], Free> real;
    std::unique_ptr<Complex[], Free> complex;
  };

  static Plan MakePlan(unsigned int n, bool forward, const Arrays& arrays) {
    if (!arrays.real || !arrays.complex) return nullptr;
    const int length = static_cast<int>(n);
    // With FFTW_ESTIMATE planning leaves the arrays untouched, so values in the shared ones
    // survive a request for another plan.
    return forward ? Fftw<Real>::kPlanForward(length, arrays.real.get(), arrays.complex.get(),
                                              FFTW_ESTIMATE)
                   : Fftw<Real>::kPlanBackward(length, arrays.complex.get(), arrays.real.get(),
                                               FFTW_ESTIMATE | FFTW_DESTROY_INPUT);
  }

  Arrays m_arrays;
  std::map<std::pair<unsigned int, bool>, std::unique_ptr<std::remove_pointer_t<Plan>, DestroyPlan>>
      m_plans;
};

PlanCache<double> plans64;
PlanCache<float> plans32;

}  // namespace

CFFTWLibSingleton& CFFTWLibSingleton::Get_Handle() {
  static CFFTWLibSingleton handle;
  return handle;
}

boost::mutex& CFFTWLibSingleton::Get_MutexForAllResources() {
  // Never destroyed, since plans are released until the very end of the process.
  static boost::mutex& mutex = *new boost::mutex;
  return mutex;
}

bool CFFTWLibSingleton::Get_Plan(unsigned int n, bool forward, fftw_plan_s*& plan,
                                 double*& realArray, double (*&complexArray)[2], bool& largeFFT) {
  return plans64.Get(n, forward, plan, realArray, complexArray, largeFFT);
}

bool CFFTWLibSingleton::Get_Plan(unsigned int n, bool forward, fftwf_plan_s*& plan,
                                 float*& realArray, float (*&complexArray)[2], bool& largeFFT) {
  return plans32.Get(n, forward, plan, realArray, complexArray, largeFFT);
}

void CFFTWLibSingleton::Release_Plan(fftw_plan_s*& plan, double*& realArray,
                                     double (*&complexArray)[2]) {
  PlanCache<double>::Release(plan, realArray, complexArray);
}

void CFFTWLibSingleton::Release_Plan(fftwf_plan_s*& plan, float*& realArray,
                                     float (*&complexArray)[2]) {
  PlanCache<float>::Release(plan, realArray, complexArray);
}

}  // namespace ZELM::QTX
