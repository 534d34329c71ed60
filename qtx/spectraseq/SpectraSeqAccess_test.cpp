/*
 * Checks which requests reach the reader and which are answered from memory, using a small run in
 * memory that can be told to fail or throw and that counts its loads. The numbers compared are
 * error codes, with 1 for success. Tests change the run between requests, which works because the
 * handle only points to it.
 */
#include "qtx/spectraseq/SpectraSeqAccess.h"

#include <gtest/gtest.h>

#include "qtx/testing/ReaderFacts.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Values = std::vector<double>;

TEST(SpectraSeqAccess, CachesOnlyWhatWasLoaded) {
  for (const unsigned int loadFlags : {0, 1}) {
    HostRun run = SmallRun();
    CSpectraSeqAccess access(&run, nullptr);
    Values x, y;
    EXPECT_EQ(access.Get_Spectrum(0, y), 3013);
    ASSERT_EQ(access.Initialize(loadFlags), 1);
    run.failing = {1};
    run.throwing = {2};
    for (int attempt = 0; attempt < 2; ++attempt) EXPECT_EQ(access.Get_Spectrum(1, y), 3011);
    for (int attempt = 0; attempt < 2; ++attempt) EXPECT_ANY_THROW(access.Get_Spectrum(2, y));
    run.loads = 0;
    // One load has to serve all three requests: spectrum 0 is read once, and index 3, past the
    // last of the three spectra, must not push it out of memory.
    EXPECT_EQ(access.Get_xValues(0, x), 1);
    EXPECT_EQ(access.Get_Spectrum(3, y), 3015);
    EXPECT_EQ(access.Get_Spectrum(0, y), 1);
    EXPECT_EQ(run.loads, 1);
    EXPECT_EQ(x, (Values{100, 200}));
    EXPECT_EQ(y, (Values{1, 2}));
    EXPECT_EQ(access.Set_Spectrum(0, {8, 9}), 1);
    access.Get_Spectrum(0, y);
    EXPECT_EQ(y, (Values{8, 9}));
  }
}

TEST(SpectraSeqAccess, IsInitializedOnce) {
  HostRun run = SmallRun();
  run.failing = {0};
  // Without flags a later spectrum is enough to start with; with flag 1, as below, the failure of
  // spectrum 0 counts.
  EXPECT_EQ(CSpectraSeqAccess(&run, nullptr).Initialize(0), 1);
  CSpectraSeqAccess failed(&run, nullptr), thrown(&run, nullptr);
  EXPECT_EQ(failed.Initialize(1), 3011);
  run.failing = {};
  EXPECT_EQ(failed.Initialize(1), 3011);
  run.throwing = {0};
  EXPECT_ANY_THROW(thrown.Initialize(0));
  EXPECT_EQ(thrown.Get_ErrorCode(), 3016);
  EXPECT_EQ(CSpectraSeqAccess().Initialize(0), 3011);
  run.spectra.clear();
  run.loads = 0;
  EXPECT_EQ(CSpectraSeqAccess(&run, nullptr).Initialize(1), 3012);
  EXPECT_EQ(run.loads, 0);
}

TEST(SpectraSeqAccess, WalksTracesOnACommonAxis) {
  HostRun run = SmallRun();
  // Copied before either is initialized, so that each can be given its own flags.
  CSpectraSeqAccess access(&run, nullptr), unflagged = access;
  access.Initialize(1);
  unflagged.Initialize(0);
  Values trace;
  EXPECT_EQ(unflagged.Get_Trace(1, trace), 3017);
  EXPECT_EQ(access.Get_Trace(2, trace), 3018);
  EXPECT_EQ(access.Get_Trace(1, trace), 1);
  EXPECT_EQ(trace, (Values{2, 4, 6}));
  run.spectra[1].y.pop_back();
  EXPECT_EQ(access.Get_Trace(1, trace), 3019);
  EXPECT_EQ(trace, (Values{2, 0, 6}));
}

}  // namespace
}  // namespace ZELM::QTX
