/*
 * Counts heap allocations to show that a finder and its result reuse their memory. Replaced global
 * operators count each call of new, and the test compares the count before and after a complete
 * run. It does so for three strategies, each with four sets of parameters.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/chromatography/internal/TracePeakPicker.h"
#include "qtx/testing/ElutionProfile.h"

// The allocations of the whole program are counted.
static thread_local long allocations = 0;

[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  ++allocations;
  // A request for no bytes must still give a pointer that is not null, which malloc(0) does not
  // promise.
  return std::malloc(size > 0 ? size : 1);
}
[[gnu::noinline]] void* operator new(std::size_t size) {
  // Goes through the operator above, so that each request is counted once.
  if (void* memory = operator new(size, std::nothrow)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace ZELM::QTX::internal {
namespace {

TEST(ChromPeakFinder, AllocatesNothingWhenItIsUsedAgain) {
  const SimulatedTrace trace(300, {{60, 3, 5e3}, {72, 3, 2e3}, {220, 4, 9e3, 4}}, {100}, 3.0);
  CChromPeakFinderParameter byHull, inSegments, byRegression, forMassTraces;
  inSegments.Set_Segments({150});
  byRegression.Set_UseLinearRegression(true);
  FitToMassTraces(forMassTraces, 6.0);

  for (const int strategy : {1, 2, 3}) {
    for (const auto* parameter : {&byHull, &inSegments, &byRegression, &forMassTraces}) {
      CChromPeakFinder finder(static_cast<CChromPeakFinder::STRATEGY_ID>(strategy));
      CQTXError::ERRORCODES error;
      finder.SetParameter(*parameter, error);
      CChromPeakFinderResult result;
      const auto allocationsOfATrace = [&] {
        // The count is read inside the lambda, so what the expectations themselves allocate stays
        // out of the difference.
        const long before = allocations;
        finder.Initialize(error);
        finder.Detect(&trace.times, &trace.intensities, error);
        finder.GetResult(result, error);
        return allocations - before;
      };
      // Finder and result are new for each combination, so the first run has to allocate. This
      // also proves that the counter works.
      EXPECT_GT(allocationsOfATrace(), 0);
      EXPECT_EQ(allocationsOfATrace(), 0) << strategy;
      EXPECT_GE(result.GetCount(), 2u);
    }
  }
}

}  // namespace
}  // namespace ZELM::QTX::internal
