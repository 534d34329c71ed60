// Threads that have objects of their own do not disturb each other. The preset `threads` runs this
// under the thread sanitizer.

#include <gmock/gmock.h>

#include <array>
#include <future>
#include <latch>
#include <numeric>
#include <sstream>

#include "qtx/chemistry/Stoechiometry.h"
#include "qtx/chromatography/ChromPeakFinder.h"
#include "qtx/chromatography/ChromPeakFinderResult.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/filters/SpectrumDataParameter.h"
#include "qtx/noise/HistogramNoiseV2.h"
#include "qtx/numerics/fft/FFT.h"
#include "qtx/numerics/statistics/StatisticalTests.h"
#include "qtx/precursorselection/PrecursorSelection.h"
#include "qtx/recalibration/ReCalibrationControl.h"
#include "qtx/spectraseq/SpectraSeqProc.h"
#include "tests/Jobs.h"

namespace ZELM::QTX {
namespace {

using namespace internal;

// The results of a job, to the last bit.
class Record {
 public:
  // Hexadecimal output loses no digit of a double. With the default six digits, results that
  // differ in their last bits would look equal.
  Record() { m_text << std::hexfloat; }

  Record& operator<<(const auto& value) {
    // The space keeps values apart, or 1 and 23 would read the same as 12 and 3.
    m_text << value << ' ';
    return *this;
  }
  template <class T>
  Record& operator<<(const std::vector<T>& values) {
    // Each element goes back through operator<<, so vectors of strings work too. The length is not
    // written, and an empty vector leaves no trace.
    for (const T& value : values) *this << value;
    return *this;
  }
  std::string Text() const { return m_text.str(); }

 private:
  std::ostringstream m_text;
};

// Runs job(input, record) in eight threads, each with a copy of the input, and then alone. The
// threads come first, so that they meet in whatever the library sets up on first use.
template <class Input, class Job>
void ExpectResultsOfASerialRun(const Input& input, Job job) {
  constexpr int kThreads = 8;
  // Takes the input by value, so a job may change it freely and the next run still starts from the
  // same data. The job itself is shared by all threads, so it must not capture anything that a run
  // changes.
  const auto run = [job](Input own) {
    Record record;
    job(own, record);
    return record.Text();
  };
  // Holds each thread until the eighth has arrived, so that the jobs overlap instead of running
  // one after another as the threads start up.
  std::latch start(kThreads);
  std::vector<std::future<std::string>> threads;
  for (int t = 0; t < kThreads; ++t) {
    // The launch policy matters: a deferred task would run inside wait() on this thread and hang
    // at the latch, as the others would not have started. The input is copied here, before the
    // latch, so the copying does not spread out the start.
    threads.push_back(std::async(std::launch::async, [&start, &run, own = input]() mutable {
      start.arrive_and_wait();
      return run(std::move(own));
    }));
  }
  // All threads must have finished before the serial run, or it would not be alone. An exception
  // in a job is kept in its future until get().
  for (const auto& thread : threads) thread.wait();
  const std::string serial = run(input);
  // A job that recorded nothing would agree with itself in every thread.
  EXPECT_FALSE(serial.empty());
  // Compared with == inside EXPECT_TRUE, so that a failure does not print two long texts.
  for (auto& thread : threads) EXPECT_TRUE(thread.get() == serial);
}

class Threads : public testing::Test {
 protected:
  const std::string kIon = "C16H14ClN2O";
  const ScratchFolder folder;  // also for the diagnostic files that some methods write
};

TEST_F(Threads, TransformAndTestSamples) {
  ExpectResultsOfASerialRun(ProfileOfIon(kIon).intensities, [](auto& signal, Record& record) {
    CQTXError::ERRORCODES status;
    CTTestResult result;
    record << CStatisticalTests::t_test(status, result, signal, CStatisticalTests::TWO_SIDED, 0.95,
                                        100.0);
    Check(status);
    // Short plans are kept for good. Of the long ones there are more than the process keeps.
    for (const int length : {1000, 4096, 32805, 33000, 33750, 34560, 36000}) {
      // The first round leaves at most 1000 values of the profile, and the later, longer ones are
      // padded with 1.0.
      signal.resize(length, 1.0);
      std::vector<double> real, imaginary;
      int error;
      CFFT<double, double>().RealForward(length, &signal, &real, &imaginary, error);
      Check(error);
      // Two samples stand for the whole transform. Index length / 3, such as 333 of 1000, stays
      // below length / 2 and so exists even if just half of the spectrum is returned.
      record << real[1] << imaginary[length / 3];
    }
  });
}

TEST_F(Threads, FilterAndEstimateNoise) {
  ExpectResultsOfASerialRun(ProfileOfIon(kIon), [](Profile& spectrum, Record& record) {
    CSpectrumDataParameter data;
    data.Set_Calibrator(spectrum.calibrator);
    // Relies on the modes being numbered without gaps. A mode added after TOP_HAT2_BASELINE is not
    // run until the bound is moved.
    for (int mode = 1; mode <= CFilterBase::TOP_HAT2_BASELINE; ++mode) {
      // Fresh copies for each mode, so that a filter starts from the raw profile and not from what
      // the one before it left.
      std::vector<double> x = spectrum.masses, y = spectrum.intensities;
      int status = CQTXError::QTX_OK;
      CFilterBase(CFilterBase::E_FilterMode(mode)).Filter(&x, &y, data, status);
      Check(status);
      // Condenses the filtered spectrum into its sum of squares. The sum runs strictly from left
      // to right, so its rounding is the same in each run.
      record << std::inner_product(y.begin(), y.end(), y.begin(), 0.0);
    }
    double noise;
    CFunction noiseOfMass;
    Check(CHistogramNoiseV2().CalculateNoise(spectrum.masses, spectrum.intensities,
                                             spectrum.masses.front(), spectrum.masses.back(), {},
                                             noise, noiseOfMass));
    record << noise;
  });
}

TEST_F(Threads, FindPeaks) {
  ExpectResultsOfASerialRun(ProfileOfIon(kIon), [](Profile& spectrum, Record& record) {
    using enum CFinderBase::STRATEGY_ID;
    for (const auto id : {STANDARD_FINDER, SUM_PEAK_FINDER, ENH_SUM_PEAK_FINDER, MURVEK_FINDER,
                          CORR_ENH_PEAK_FINDER, SUM_PEAK_FINDER_ION_NOISE}) {
      for (const tagPeakFinderResult& peak : FindPeaks(id, spectrum).GetResult()) {
        record << peak.m_dMass << peak.m_dIntensity << peak.m_dSNRatio;
      }
    }
  });
}

TEST_F(Threads, FindFormulasAndTheirPatterns) {
  // Done once before the threads start, so only the work on formulas runs in parallel.
  const CPeakFinderResult measured = FindPeaks(CFinderBase::SUM_PEAK_FINDER, ProfileOfIon(kIon));
  ExpectResultsOfASerialRun(measured, [](CPeakFinderResult& peaks, Record& record) {
    const std::vector<std::string> formulas = RankFormulas(peaks, peaks.Get_XValue(0));
    std::vector<double> masses, intensities;
    // If no formula is found, at() throws and the test fails, instead of reading from an empty
    // list.
    CStoechiometry(formulas.at(0), 1, 0.001, 1.0, true).GetPattern(masses, intensities, 1.0, true);
    record << formulas << masses << intensities;
  });
}

TEST_F(Threads, AnnotateAndRecalibrateAnAcquisition) {
  // Each thread gets a copy of the path, not of the data, so all of them read the same file.
  ExpectResultsOfASerialRun(WriteDigest(folder), [](const std::string& path, Record& record) {
    for (const auto id : {CFinderBase::KIRN_FINDER, CFinderBase::KIRN2_FINDER}) {
      // Read again for each finder, because Recalibrate works on the calibrator of this spectrum
      // and the second finder should not start from the result of the first.
      Profile spectrum = ReadAcquisition(path);
      CKirnResult patterns = FindPatterns(id, spectrum);
      Recalibrate(patterns, spectrum.calibrator, kDigestCalibrants);
      record << AsXML(patterns) << spectrum.calibrator;
    }
  });
}

TEST_F(Threads, ProjectPeptideMasses) {
  const std::vector<double> measured = {927.51, 1163.66, 1305.75, 1479.84, 1639.98};
  ExpectResultsOfASerialRun(measured, [](std::vector<double>& masses, Record& record) {
    CReCalibrationControl control;
    // The masses are written after the call, so whatever it does to them is part of the record.
    record << control.Recalibrate(control.NEAREST_PROJECTIONS_ONLY, masses) << masses;
  });
}

TEST_F(Threads, FindTheCompoundsAndTheBackgroundOfARun) {
  ExpectResultsOfASerialRun(WriteDriftingRun(folder), [](const RunFiles& files, Record& record) {
    // Each job opens the files for itself. The threads share what is on disk but no run object.
    const auto run = OpenRun(files);
    const auto locked = LockToMasses(*run, kLockMasses);
    std::string compounds;
    FindCompounds(locked).GetAsXML(compounds);

    // Gets a bare pointer, so `locked` must outlive it. Being declared earlier, `locked` is
    // destroyed later.
    CSpectraSeqData data(locked.get(), 0);
    Check(data.Set_MassAccuracy(0.01));
    CQTXError::ERRORCODES status;
    const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE,
                                    CHierarchBaseLineParameter(), status);
    processor.ProcessData(data, status);
    Check(status);
    // The background starts at zero for each mass, so adding to it yields the plain values. The
    // copy of kLockMasses keeps the threads from handing the shared list to the library.
    std::vector<double> masses = kLockMasses, background(masses.size());
    Check(processor.GetResult(status).Add_yValues(40.0, masses, background, CSpectraSeqData::ADD,
                                                  1.0, 1.0));
    record << compounds << background;
  });
}

TEST_F(Threads, FindChromatographicPeaks) {
  // The mass profile serves as a chromatogram here, with its masses in the place of retention
  // times.
  ExpectResultsOfASerialRun(ProfileOfIon(kIon), [](Profile& trace, Record& record) {
    using enum CChromPeakFinder::STRATEGY_ID;
    for (const auto id : {CHROM_FINDER_V1, CHROM_FINDER_V2, CHROM_FINDER_V3}) {
      CChromPeakFinder finder(id);
      CChromPeakFinderResult peaks;
      CQTXError::ERRORCODES status;
      finder.SetParameter(CChromPeakFinderParameter(), status);
      finder.Detect(&trace.masses, &trace.intensities, status);
      Check(status);
      finder.GetResult(peaks, status);
      for (const auto& peak : peaks.GetResultRef()) record << peak.Get_RetTime() << peak.Get_Area();
    }
  });
}

TEST_F(Threads, SelectPrecursors) {
  // A built-in array would decay to a pointer when passed by value, and the threads would share
  // it. std::array is really copied.
  ExpectResultsOfASerialRun(std::to_array(kDigest), [](const auto& ions, Record& record) {
    using Selection = CPrecursorSelection<double>;
    constexpr unsigned int kMostLines = 100;
    CPrecSelLineSpectrum<double> spectrum(kMostLines);
    for (const PeptideIon& ion : ions) {
      // The used size is the place to write to, so it may grow only after both values are stored.
      // The list must not hold more than kMostLines ions.
      spectrum.m_ptMass[spectrum.GetUsedSize()] = ion.mz;
      spectrum.m_ptIntensity[spectrum.GetUsedSize()] = ion.height;
      spectrum.IncrementUsedSize(1);
    }
    CPrecSelConfigParam<double> settings;
    settings.SetPrecursorIonCount(2);
    settings.SetUseDynamicExclusion(true);
    settings.SetActExclSpectraCount(1);
    settings.SetActExclTime(12);
    // One object serves all three times, so that what dynamic exclusion keeps from one call can
    // affect the next. Times 0 to 2 stay below the exclusion time of 12.
    Selection selection(1, 20000, 10.0, 50, kMostLines, Selection::OSTREL_V1, 50);
    for (unsigned int time = 0; time < 3; ++time) {
      Selection::Precursors heldBack, precursors;
      CPrecSelAdditionalResults<double> additional;
      Check(selection.GetPrecursors(spectrum, settings, time, heldBack, precursors, additional));
      for (const auto& precursor : precursors) record << precursor.m_tLowestMass;
    }
  });
}

TEST_F(Threads, TrainAndClassify) {
  ExpectResultsOfASerialRun(MeasureThreeClasses(), [](LabelledSpectra& spectra, Record& record) {
    // Training runs inside the job too, so the record covers the text of each model as well as its
    // decision.
    for (const std::string& model : TrainEveryMethod(spectra.training)) {
      record << model << Decide(model, spectra.unknown[1]);
    }
  });
}

}  // namespace
}  // namespace ZELM::QTX

// Boost's regular expressions pass blocks of memory from thread to thread through atomic pointers.
// The sanitizer cannot see these in the packaged library, and would take each reuse for a race.
extern "C" const char* __tsan_default_suppressions() { return "race:boost::re_detail_\n"; }
