#include "qtx/numerics/fft/internal/RealTransform.h"

#include <fftw3.h>

#include <algorithm>
#include <array>
#include <mutex>
#include <utility>

#include "qtx/numerics/fft/FFTWLibSingleton.h"

namespace ZELM::QTX::internal {
namespace {

// A plan for more values than those that are kept for good.
struct LongPlan {
  LongPlan() = default;
  LongPlan(const LongPlan&) = delete;
  ~LongPlan() {
    if (plan == nullptr) return;
    const std::lock_guard lock(CFFTWLibSingleton::Get_MutexForAllResources());
    fftw_destroy_plan(plan);
  }

  int length = 0;
  bool forward = true;
  fftw_plan plan = nullptr;
};

// The long plans that were used last, the latest first; the mutex of all plans guards them. Making
// such a plan takes up to ten times as long as a transform, and it needs as much memory as the
// signal.
std::array<std::shared_ptr<LongPlan>, 4> recentPlans;

std::shared_ptr<fftw_plan_s> FindPlan(int length, bool forward) {
  // Outlives the lock, which the destructor of an outdated plan takes.
  std::shared_ptr<LongPlan> spare;
  const std::lock_guard lock(CFFTWLibSingleton::Get_MutexForAllResources());

  const auto recent = std::ranges::find_if(recentPlans, [&](const auto& known) {
    return known && known->length == length && known->forward == forward;
  });
  if (recent != recentPlans.end()) {
    std::rotate(recentPlans.begin(), recent, recent + 1);
    return {recentPlans.front(), recentPlans.front()->plan};
  }

  spare = std::make_shared<LongPlan>();
  double* realArray = nullptr;
  fftw_complex* complexArray = nullptr;
  bool isLong = false;
  if (!CFFTWLibSingleton::Get_Plan(static_cast<unsigned int>(length), forward, spare->plan,
                                   realArray, complexArray, isLong)) {
    throw RealTransform::MissingPlan();
  }
  if (!isLong) return {std::shared_ptr<void>(), std::exchange(spare->plan, nullptr)};

  fftw_free(realArray);
  fftw_free(complexArray);
  spare->length = length;
  spare->forward = forward;
  std::rotate(recentPlans.begin(), recentPlans.end() - 1, recentPlans.end());
  recentPlans.front().swap(spare);
  return {recentPlans.front(), recentPlans.front()->plan};
}

}  // namespace

fftw_plan_s* RealTransform::LastPlan::For(int n, bool forward) {
  if (length != n) {
    plan = FindPlan(n, forward);
    length = n;
  }
  return plan.get();
}

void RealTransform::Forward(int n, const double* signal, std::complex<double>* spectrum) {
  // Forward transforms leave their input as it is.
  fftw_execute_dft_r2c(m_forward.For(n, true), const_cast<double*>(signal),
                       reinterpret_cast<fftw_complex*>(spectrum));
}

void RealTransform::Backward(int n, std::complex<double>* spectrum, double* signal) {
  fftw_execute_dft_c2r(m_backward.For(n, false), reinterpret_cast<fftw_complex*>(spectrum), signal);
}

bool RealTransform::IsAligned(const void* array) {
  return fftw_alignment_of(static_cast<double*>(const_cast<void*>(array))) == 0;
}

}  // namespace ZELM::QTX::internal
