#pragma once

#include <boost/thread/mutex.hpp>

struct fftw_plan_s;
struct fftwf_plan_s;

namespace ZELM::QTX {

// The plans of the transform library FFTW that this process has made, for one-dimensional
// transforms between n real values and n / 2 + 1 complex ones, in double and in single precision. A
// plan is made when its length is first asked for; those of up to 32768 values are kept until the
// library is unloaded. Planning never measures, so that results do not depend on the run.
//
// FFTW makes and destroys one plan at a time in the whole process. A host that uses FFTW beside
// this library, or the functions below, holds the mutex meanwhile:
//
//   const std::lock_guard lock(CFFTWLibSingleton::Get_MutexForAllResources());
//   fftw_plan_s* plan;
//   double* realArray;
//   double(*complexArray)[2];
//   bool largeFFT;
//   if (CFFTWLibSingleton::Get_Plan(n, true, plan, realArray, complexArray, largeFFT)) {
//     std::ranges::copy(signal, realArray);
//     fftw_execute(plan);  // and the transform is in complexArray
//     if (largeFFT) CFFTWLibSingleton::Release_Plan(plan, realArray, complexArray);
//   }
class CFFTWLibSingleton {
 public:
  CFFTWLibSingleton(const CFFTWLibSingleton&) = delete;
  CFFTWLibSingleton& operator=(const CFFTWLibSingleton&) = delete;

  static CFFTWLibSingleton& Get_Handle();
  static boost::mutex& Get_MutexForAllResources();

  // Gives the plan for n real values, forward (real to complex) or backward (complex to real, which
  // destroys the complex values), and the arrays that it works on. The arrays are shared by all
  // plans of a precision, unless largeFFT tells that they and the plan belong to the caller. False
  // when there is no such plan: n is 0, or memory is short.
  static bool Get_Plan(unsigned int n, bool forward, fftw_plan_s*& plan, double*& realArray,
                       double (*&complexArray)[2], bool& largeFFT);
  static bool Get_Plan(unsigned int n, bool forward, fftwf_plan_s*& plan, float*& realArray,
                       float (*&complexArray)[2], bool& largeFFT);

  // Destroys a plan and arrays that belong to the caller, whichever of them are there.
  static void Release_Plan(fftw_plan_s*& plan, double*& realArray, double (*&complexArray)[2]);
  static void Release_Plan(fftwf_plan_s*& plan, float*& realArray, float (*&complexArray)[2]);

 private:
  CFFTWLibSingleton() = default;
};

}  // namespace ZELM::QTX
