#pragma once

#include <complex>
#include <memory>

struct fftw_plan_s;

namespace ZELM::QTX::internal {

// Fourier transforms between n real values and the n / 2 + 1 complex values of their half spectrum,
// unnormalised in both directions: there and back multiplies by n. They run on the caller's memory
// and without a lock. An object serves one thread at a time; plans are shared by all.
//
// The arrays are distinct and aligned as operator new aligns. Both transforms throw MissingPlan
// when no plan can be made for want of memory.
class RealTransform {
 public:
  struct MissingPlan {};

  void Forward(int n, const double* signal, std::complex<double>* spectrum);
  // Destroys the contents of the spectrum.
  void Backward(int n, std::complex<double>* spectrum, double* signal);

  static bool IsAligned(const void* array);

 private:
  // The plan of the last length, since most callers repeat a length.
  struct LastPlan {
    fftw_plan_s* For(int n, bool forward);
    int length = 0;
    std::shared_ptr<fftw_plan_s> plan;
  };

  LastPlan m_forward;
  LastPlan m_backward;
};

}  // namespace ZELM::QTX::internal
