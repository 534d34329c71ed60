// Runs of spectra: baselines, stores, spectrum operators and lock masses, each after its yardstick.

#include "benchmarks/yardsticks.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/filters/FilterBase.h"
#include "qtx/numerics/filters1d/RunningMedian.h"
#include "qtx/spectraseq/SequenceFilter.h"
#include "qtx/spectraseq/SpectraSeqProc.h"
#include "qtx/spectraseq/internal/calibration/LockMassDrift.h"
#include "qtx/testing/Axis.h"
#include "qtx/testing/DriftingRun.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Values = std::vector<double>;

constexpr int kPoints = 100'000, kSpectra = 2'000;
const CTOFCalibrationConstants kTOF(20000, 0.5, 10, 1e6, 0);

// Too long to be held: each spectrum is another stretch of the same random numbers.
struct LongRun : ISpectraSeqAccess {
  LongRun(E_TypeOfSpectrum type, int spectra) : type(type), spectra(spectra) {}

  ERRORCODES Load_tValues(Values& times) const override {
    times = Axis(0, 1, spectra);
    return CQTXError::QTX_OK;
  }
  using ISpectraSeqAccess::Load_Spectrum;
  ERRORCODES Load_Spectrum(unsigned int i, Values& y) const override {
    // Spectrum i is the stretch of kPoints values from position i on. The noise has kSpectra
    // values more than one spectrum needs, so a run may have at most kSpectra spectra without
    // reading past the end. About 102,000 stored numbers thus stand for 200 million points.
    y.assign(noise.begin() + i, noise.begin() + i + kPoints);
    return CQTXError::QTX_OK;
  }
  // Gives the common masses and the type chosen at construction, and leaves the intensities to the
  // shorter overload. The calibrator stays as the caller passed it.
  ERRORCODES Load_Spectrum(unsigned int i, Values& x, Values& y, CCalibrator&,
                           E_TypeOfSpectrum& typeOfSpectrum) const override {
    x = masses;
    typeOfSpectrum = type;
    return Load_Spectrum(i, y);
  }

  E_TypeOfSpectrum type;
  int spectra;
  Values masses = Axis(100, 0.02, kPoints), noise = RandomValues(kPoints + kSpectra);
};

void OneDivisionPerPoint(benchmark::State& state) {
  const Values noise = RandomValues(kPoints + kSpectra), divisors = RandomValues(kPoints);
  Values out(kPoints);
  for (auto _ : state) {
    for (int i = 0; i < kSpectra; ++i) {
      // Walks through the noise with the same moving start as LongRun, so the memory is read in
      // the same pattern: 200 million divisions in a pass.
      for (int k = 0; k < kPoints; ++k) out[k] = noise[i + k] / divisors[k];
      benchmark::DoNotOptimize(out.data());
    }
  }
}

// By type and number of the spectra; profiles with masses of their own are resampled too.
void HierarchicalBaseLine(benchmark::State& state) {
  // The first argument is the type as a number, the second the count of spectra.
  const LongRun reader(ISpectraSeqAccess::E_TypeOfSpectrum(state.range(0)), state.range(1));
  CSpectraSeqData run(&reader, 1);
  // As wide as the distance between the masses of LongRun.
  run.Set_MassAccuracy(0.02);
  CHierarchBaseLineParameter settings;
  settings.Set_CalcMode(CHierarchBaseLineParameter::INTENSITIES_AND_ROUGHNESS);
  CQTXError::ERRORCODES error;
  const CSpectraSeqProc processor(CSpectraSeqProc::HIERARCH_BASELINE, settings, error);
  for (auto _ : state) processor.ProcessData(run, error);
}

void LineStore(benchmark::State& state) {
  constexpr int kLines = 2'000;
  std::mt19937 random;
  std::uniform_real_distribution<double> mass(100, 2000);
  HostRun reader(ISpectraSeqAccess::LINE_SPECTRUM);
  // The argument counts lines, not spectra: a million makes 500 spectra of 2,000 lines.
  for (int i = 0; i < state.range(0) / kLines; ++i) {
    Values x(kLines);
    std::ranges::generate(x, [&] { return mass(random); });
    // The masses are drawn in random order but handed over ascending; they serve as intensities
    // too.
    std::ranges::sort(x);
    reader.spectra.push_back({double(i), x, x});
  }
  for (auto _ : state) {
    // A new run for each pass, so that nothing gathered before can be reused. The accuracy is set
    // before the size is asked for. At 0.005, the range of 100 to 2000 has 380,000 such widths, so
    // a million lines put between two and three into each on average.
    CSpectraSeqData run(&reader, 0);
    run.Set_MassAccuracy(0.005);
    unsigned int clusters;
    run.Get_SizeOfSpectrum(clusters);
  }
}

void MultiplyAdd(benchmark::State& state) {
  const Values y = RandomValues(kPoints);
  Values sum(kPoints);
  for (auto _ : state) {
    // The sum goes on growing from pass to pass, as it does in a filter that adds up spectra.
    for (int k = 0; k < kPoints; ++k) sum[k] += 1.5 * y[k];
    benchmark::DoNotOptimize(sum.data());
  }
}

void ProfileOnTheGrid(benchmark::State& state) {
  const CCalibrator calibrator(kTOF);
  Values x, y = RandomValues(kPoints);
  // The masses come from the calibrator that also defines the grid, so the points of the spectrum
  // lie on those of the grid.
  calibrator.IndexToMass(0, kPoints - 1, x);
  CSpectraSeqOpParameter settings;
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::INTERPOLATED_ON_GRID);
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_Calibrator(calibrator);
  CSpectrumDataParameter spectrumData;
  spectrumData.Set_Calibrator(calibrator);
  int error;
  CFilterBase sum(CFilterBase::SPECTRA_SEQ_OP, settings, error);
  // One filter takes the same spectrum again and again. The result is never fetched, so only the
  // adding is timed.
  for (auto _ : state) sum.Filter(&x, &y, spectrumData, error);
}

void LinesOneByOne(benchmark::State& state) {
  // The random numbers serve as masses here. They are not sorted, so new lines arrive in no order
  // of mass.
  const Values masses = RandomValues(state.range(0));
  CSpectraSeqOpParameter settings;
  settings.Set_SpectrumMode(CSpectraSeqOpParameter::WEIGHTED_MERGED_LINES);
  settings.Set_AlgorithmMode(CSpectraSeqOpParameter::SUM);
  settings.Set_MassWidth(0.001);
  Values x, y = {1.0};
  for (auto _ : state) {
    int error;
    // A new filter for each pass; otherwise the lines of earlier passes would still be there to
    // merge with.
    CFilterBase merger(CFilterBase::SPECTRA_SEQ_OP, settings, error);
    // The assignment puts a single mass into x and yields x itself, whose address is passed on.
    // Each call is thus a spectrum of one line with intensity 1.
    for (const double mass : masses) merger.Filter(&(x = {mass}), &y, error);
    CSpectraSeqFilterResult lines;
    merger.GetResult(lines, error);
  }
}

// Here and for the lock masses the argument is the number of survey spectra.
void ThreeMediansOfEveryWidth(benchmark::State& state) {
  const Values drift = RandomValues(state.range(0));
  Values smoothed;
  for (auto _ : state) {
    // Yardstick for the lock masses: three series smoothed with each of the averaging widths made
    // for this number of spectra.
    for (const unsigned int width : MakeAveragingWidths(state.range(0), 0)) {
      for (int series = 0; series < 3; ++series)
        CRunningMedian<double>().RunningMedian(drift, width, 0.5, smoothed, true, false);
    }
  }
}

void LockMasses(benchmark::State& state) {
  const CCalibrator calibrator(kTOF);
  // The argument counts the survey spectra, and the run is half as long again: 400 of them in 600
  // spectra. The product comes before the division, since 3 / 2 alone would be 1.
  const DriftingRun run(state.range(0) * 3 / 2, calibrator, [&](double mass, double drift) {
    // A drift of 1 moves the raw value by 10 parts in a million. The lambda refers to the
    // calibrator, which therefore has to outlive the run.
    return calibrator.MassToRaw(mass) * (1 + 1e-5 * drift);
  });
  CSpectraSeqLockMassParameter settings;
  // Two ions that the run itself contains, so there is something to find for each lock mass.
  settings.Set_LockMasses({{run.kIons[1], 0.05, true}, {run.kIons[3], 0.05, true}});
  CQTXError::ERRORCODES error;
  CSequenceFilter filter(CSequenceFilter::LOCK_MASS_CALIBRATION, settings, error);
  for (auto _ : state) filter.Filter(&run, nullptr, error, nullptr, nullptr);
}

BENCHMARK(OneDivisionPerPoint)->Unit(benchmark::kMillisecond);
// Four combinations: both types, each with 200 and 2,000 spectra. Only those with 2,000 have as
// many points as the division above; for 200, take a tenth of its time.
BENCHMARK(HierarchicalBaseLine)
    ->ArgsProduct({{ISpectraSeqAccess::CONST_PROFILE_SPECTRUM, ISpectraSeqAccess::PROFILE_SPECTRUM},
                   {kSpectra / 10, kSpectra}})
    ->Unit(benchmark::kMillisecond);
// Registered twice, each time with the size of the largest case of the benchmark that follows.
BENCHMARK(Sort)->Arg(10'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(LineStore)->Arg(1'000'000)->Arg(10'000'000)->Unit(benchmark::kMillisecond);
BENCHMARK(MultiplyAdd)->Unit(benchmark::kMicrosecond);
BENCHMARK(ProfileOnTheGrid)->Unit(benchmark::kMicrosecond);
BENCHMARK(Sort)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(LinesOneByOne)->Arg(1000)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(ThreeMediansOfEveryWidth)->Arg(4000)->Unit(benchmark::kMillisecond);
BENCHMARK(LockMasses)->Arg(400)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
