// The steps from spectra to features, each beside its yardstick.

#include <numeric>

#include "benchmarks/yardsticks.h"
#include "qtx/calibration/TOFCalibrationConstants.h"
#include "qtx/classification/ClassificationCrossValidation.h"
#include "qtx/classification/bucketing/LCMSBucketing.h"
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/classification/preparation/internal/PeakGroups.h"
#include "qtx/classification/preparation/internal/SpectrumPeaks.h"
#include "qtx/classification/preparation/internal/WindowAreas.h"
#include "qtx/testing/SampleSpectra.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using Area = CClassificationPrepParameterArea;

constexpr int kMillion = 1'000'000;

// Yardstick for the window areas: one addition for each of as many points. Without DoNotOptimize
// the compiler could drop the unused sum.
void PlainSum(benchmark::State& state) {
  const std::vector<double> values = RandomValues(kMillion);
  for (auto _ : state) benchmark::DoNotOptimize(std::accumulate(values.begin(), values.end(), 0.0));
}

void AreasOf500Windows(benchmark::State& state) {
  LoadedSpectrum spectrum;
  spectrum.calibrator = CCalibrator(CTOFCalibrationConstants(42000.0, 0.1, 0.0, 4e5, 0.0));
  // Both ends of the index range count, hence kMillion - 1 for as many masses as there are
  // intensities.
  spectrum.calibrator.IndexToMass(0, kMillion - 1, spectrum.x);
  spectrum.y = RandomValues(kMillion);
  // Differs from the calibrator of the spectrum in the third constant alone, so the two axes do
  // not coincide and the areas cannot be taken as if they did.
  const CCalibrator recalibrated(CTOFCalibrationConstants(42000.0, 0.1, 1.0, 4e5, 0.0));
  CClassificationModelPrepArea model;
  // Lower and upper limits of 500 windows, each 2 wide and 10 from the next: 800 to 802, 810 to
  // 812, up to 5790 to 5792.
  model.Set_Masses(Axis(800.0, 10.0, 500), Axis(802.0, 10.0, 500));
  std::vector<double> areas;
  for (auto _ : state) {
    if (CalculateAreas(model, spectrum, recalibrated, areas) != CQTXError::QTX_OK) {
      // Marks the benchmark as failed, so that the time of a refused call is not taken for a
      // result.
      state.SkipWithError("no areas");
    }
  }
}

// A hundred peaks in each of a thousand spectra.
std::vector<CSumPeakFinderResult> FindPeaks(const HostRun& run) {
  Area parameter;
  parameter.Set_PeakWidthApproach(Area::USER_PEAK_WIDTH, 3.5);
  parameter.Set_ThreshSN(20.0);
  std::vector<CSumPeakFinderResult> lists;
  for (const HostRun::Spectrum& spectrum : run.spectra) {
    // Made anew for each spectrum, so no peaks of the one before can remain in the list.
    SpectrumPeaks peaks;
    ApplySumPeakFinder(AreaFinderSettings(parameter), spectrum.calibrator, spectrum.y, peaks);
    lists.push_back(peaks.list);
  }
  return lists;
}

const HostRun& ManySpectra() {
  // Measured at the first call and then shared by the benchmarks that find and cluster peaks. Both
  // ask for it before their loops, so making the spectra is not timed.
  static const HostRun run =
      SampleSpectra{.points = 10'000, .drift = 0.3}.Measure(std::vector(100, 1000.0), 1000);
  return run;
}

void FindSinglePeaks(benchmark::State& state) {
  const HostRun& run = ManySpectra();
  for (auto _ : state) FindPeaks(run);
}

// The argument is the number of spectra.
void ClusterThem(benchmark::State& state) {
  // The peaks of all thousand spectra are found first, outside the timing, and the list is then
  // cut to the argument. An argument above 1000 would add empty lists instead of more data.
  std::vector<CSumPeakFinderResult> lists = FindPeaks(ManySpectra());
  lists.resize(state.range(0));
  for (auto _ : state) {
    state.counters["clusters"] = ClusterSinglePeaks(lists, 1500.0).lowerMasses.size();
  }
}

// Two classes of 30 spectra with 50 peaks each. The values for the peaks are 1000 throughout in
// the first class and rise from 900 to 1096 in the second, so the classes differ most at both ends
// and agree at the 26th peak. The samples have to be declared before both runs, because members
// are initialized in the order of their declaration.
struct TwoClasses {
  SampleSpectra samples{.points = 20'000, .drift = 0.3};
  HostRun first = samples.Measure(std::vector(50, 1000.0), 30);
  HostRun second = samples.Measure(Axis(900.0, 4.0, 50), 30);
  Area preparation;
  CClassificationMethodParameterQuickClassifier method;

  TwoClasses() { method.SetNumberOfUsedTraits(5); }
};

void PrepareTrainAndClassify(benchmark::State& state) {
  TwoClasses data;
  data.preparation.Set_CalcPeakCharacteristics(false);
  for (auto _ : state) {
    // A new object for each pass, so that preparation and training start from nothing. The order
    // matters: classes and parameters go in first, then the data are prepared, then the method is
    // applied to them, and only then is there a model to ask.
    CClassification classification;
    classification.Add_TrainingDataClass(&data.first, nullptr);
    classification.Add_TrainingDataClass(&data.second, nullptr);
    classification.Set_PreparationParameter(data.preparation);
    classification.Set_MethodParameter(data.method);
    classification.PrepareData(nullptr, nullptr, nullptr);
    if (classification.ApplyMethod(nullptr, nullptr, nullptr) != CQTXError::QTX_OK) {
      state.SkipWithError("no model");
    }
    // The model classifies the same prepared rows it was trained with, so this measures time and
    // says nothing about how well it separates new spectra.
    for (const CClassification::Rows& rows : classification.Get_PreparedData()) {
      CClassificationModel::Results results;
      std::vector<unsigned int> counts;
      unsigned int unclassified;
      classification.Get_Model().Classify(rows, results, counts, unclassified, nullptr, nullptr);
    }
  }
}

void TenFoldCrossValidation(benchmark::State& state) {
  const TwoClasses data;
  CCrossvalidationParameter folds;
  // Ten folds mean ten trainings, each without about a tenth of the 60 spectra. The setup stays
  // outside the loop, and each pass repeats the whole validation.
  folds.Set_K_Fold_CrossValidation(10);
  CClassificationCrossValidation validation;
  validation.Set_DataClasses({&data.first, &data.second});
  validation.Set_PreparationParameter(data.preparation);
  validation.Set_MethodParameter(data.method);
  validation.Set_CrossValidationParameter(folds);
  for (auto _ : state) {
    std::vector<double> correct, wrong, unclassified;
    CClassificationCrossValidation::Decisions ofSpectra, ofSamples;
    if (validation.CrossValidate(correct, wrong, unclassified, ofSpectra, ofSamples, nullptr,
                                 nullptr, nullptr) != CQTXError::QTX_OK) {
      state.SkipWithError("no rates");
    }
  }
}

// A thousand spectra of 5,000 lines, for a hundred rows of 1,000 columns.
HostRun LineRun() {
  HostRun run(ISpectraSeqAccess::LINE_SPECTRUM);
  for (int i = 0; i < 1000; ++i) {
    // Times run from 0 to 99.9 and masses from 0.6 to about 999.4, which keeps every line inside
    // the 100 rows and 1,000 columns of the grid.
    run.spectra.push_back({0.1 * i, Axis(0.6, 0.1998, 5000), RandomValues(5000)});
  }
  return run;
}

void BareLoopOverPeaks(benchmark::State& state) {
  const HostRun run = LineRun();
  std::vector<double> x, y;
  for (auto _ : state) {
    // The grid is allocated and cleared in each pass, and that is part of the measured time.
    std::vector<std::vector<double>> grid(100, std::vector<double>(1000));
    for (unsigned int i = 0; i < run.spectra.size(); ++i) {
      run.Load_Spectrum(i, x, y);
      // Ten spectra share a row, and the whole part of the mass is the column: spectrum 57 with
      // mass 12.6 goes to row 5, column 12. There is no range check, so this holds only for data
      // within the limits of LineRun.
      for (std::size_t k = 0; k < x.size(); ++k) grid[i / 10][static_cast<int>(x[k])] += y[k];
    }
    benchmark::DoNotOptimize(grid.data());
  }
}

void Bucketing(benchmark::State& state) {
  const HostRun run = LineRun();
  LCMSBucketingParameters parameters;
  parameters.SetInputSSA(&run);
  // The limits lie just above the last time and mass of LineRun, so the bucketing covers the same
  // ground as the bare loop.
  parameters.SetMaximalTime(100.0);
  parameters.SetMaximalMass(1000.0);
  // The argument is a switch, not a size: 0 without the kernel, 1 with it.
  parameters.SetKernelizingUsage(state.range(0) != 0);
  LCMSBucketing bucketing;
  for (auto _ : state) {
    bucketing.SetParameters(parameters);
    bucketing.DoBucketing(nullptr);
  }
}

BENCHMARK(PlainSum)->Unit(benchmark::kMillisecond);
BENCHMARK(AreasOf500Windows)->Unit(benchmark::kMillisecond);
BENCHMARK(FindSinglePeaks)->Unit(benchmark::kMillisecond);
BENCHMARK(ClusterThem)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK(PrepareTrainAndClassify)->Unit(benchmark::kMillisecond);
BENCHMARK(TenFoldCrossValidation)->Unit(benchmark::kMillisecond);
BENCHMARK(BareLoopOverPeaks)->Unit(benchmark::kMillisecond);
BENCHMARK(Bucketing)->ArgName("kernel")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace ZELM::QTX
