/*
 * Checks a reader from outside, through ISpectraSeqAccess alone. A test wraps SmallRun in its
 * reader and passes that to ExpectSmallRun, which builds the same run again for the expected
 * values; ExpectEmptyRun takes a reader without spectra.
 */
#pragma once

#include <gtest/gtest.h>

#include "qtx/spectraseq/internal/RunLoop.h"
#include "qtx/testing/Runs.h"

// What holds for every reader and view of a run.

namespace ZELM::QTX::internal {

inline HostRun SmallRun(
    ISpectraSeqAccess::E_TypeOfSpectrum type = ISpectraSeqAccess::LINE_SPECTRUM) {
  return HostRun(type, {{1, {100, 200}, {1, 2}}, {2, {100, 200}, {3, 4}}, {3, {100, 200}, {5, 6}}});
}

inline void ExpectSmallRun(const ISpectraSeqAccess& reader, int codePastTheEnd = 3015) {
  // Five old values are more than any result here has, so a reader that appends, or overwrites
  // without shrinking the vector, is noticed.
  const std::vector<double> stale(5, -1.0);
  std::vector<double> times = stale;
  EXPECT_EQ(reader.Load_tValues(times), 1);
  EXPECT_EQ(times, (std::vector<double>{1, 2, 3}));
  const HostRun run = SmallRun();
  // The indices go backwards and mix bad ones with good ones, so a failed load must not spoil the
  // next. ~0u is the largest index and wraps to 0 if a reader adds 1 to it.
  for (const unsigned int i : {2u, 3u, 0u, ~0u, 1u}) {
    RunSpectrum full{stale, stale, CCalibrator()};
    std::vector<double> x = stale, y = stale, alone = stale;
    const int code = i < 3 ? 1 : codePastTheEnd;
    EXPECT_EQ(full.Load(reader, i), code);
    EXPECT_EQ(reader.Load_Spectrum(i, x, y), code);
    EXPECT_EQ(reader.Load_Spectrum(i, alone), code);
    // After a failed load only the code counts; what the vectors hold is left open.
    if (i >= 3) continue;
    for (const auto& masses : {full.x, x}) EXPECT_EQ(masses, run.spectra[i].x);
    for (const auto& intensities : {full.y, y, alone}) EXPECT_EQ(intensities, run.spectra[i].y);
  }
  bool masses = false, calibrator = false, type = false;
  EXPECT_EQ(reader.Load_Flags(masses, calibrator, type), 1);
  EXPECT_TRUE(masses && calibrator && type);
}

inline void ExpectEmptyRun(const ISpectraSeqAccess& reader) {
  unsigned int count = 7;
  EXPECT_EQ(reader.Get_NrSpectra(count), 1);
  EXPECT_EQ(count, 0u);
  std::vector<double> y;
  EXPECT_EQ(reader.Load_Spectrum(0, y), 3015);
  // The flags start as the opposite of what is expected, so a reader that leaves them alone fails.
  bool masses = true, calibrator = true, type = true;
  EXPECT_EQ(reader.Load_Flags(masses, calibrator, type), 1);
  EXPECT_FALSE(masses || calibrator || type);
}

}  // namespace ZELM::QTX::internal
