// Tells two kinds of samples apart by their spectra: measures how well that works, trains a model,
// names the peaks that it relies on, stores it, and lets the stored model classify fresh spectra.
//
// The spectra are simulated. Patients have more of the peptide at m/z 2210 and less of that at
// 2640.
#include <cstdio>
#include <cstdlib>
#include <random>

#include "qtx/calibration/LinearCalibrationConstants.h"
#include "qtx/classification/ClassificationCrossValidation.h"
#include "qtx/classification/methods/ClassificationMethodParameterQuickClassifier.h"
#include "qtx/numerics/SpectrumFunction.h"
#include "qtx/spectraseq/VectorSSA.h"

using namespace ZELM::QTX;

namespace {

struct Peptide {
  double mass;
  // The index is the kind given to Measure, which also picks the name from kClassNames, so the two
  // orders have to agree.
  double height[2];  // in controls and in patients
};
constexpr Peptide kPeptides[] = {{2080, {900, 900}},  {2210, {400, 700}}, {2330, {1500, 1500}},
                                 {2480, {600, 600}},  {2640, {800, 500}}, {2790, {300, 300}},
                                 {2910, {1100, 1100}}};
constexpr const char* kClassNames[] = {"controls", "patients"};

// No two spectra are alike: heights scatter, the calibration drifts, and there is noise.
CVectorSSA Measure(int kind, int count, std::mt19937& random) {
  constexpr int kPoints = 2000;
  constexpr double kSigma = 1.5;
  // Index 0 lies at mass 2000 and index 1999 at 2999.5, so the peptides from 2080 to 2910 fall
  // inside, and a sigma of 1.5 spans three data points.
  const CCalibrator calibrator(CLinearCalibrationConstants(2000.0, 0.5));
  std::vector<double> masses;
  calibrator.IndexToMass(0, kPoints - 1, masses);
  std::normal_distribution<double> normal;

  CVectorSSA spectra(ISpectraSeqAccess::PROFILE_SPECTRUM);
  for (int i = 0; i < count; ++i) {
    std::vector<double> intensities(kPoints);
    for (double& intensity : intensities) intensity = 60.0 + 5.0 * normal(random);
    // Drawn once per spectrum, so its peaks shift together, typically by about a data point, while
    // the masses and the calibrator handed over below stay as they are.
    const double drift = 0.5 * normal(random);
    for (const Peptide& peptide : kPeptides) {
      const double height = peptide.height[kind] * (1.0 + 0.1 * normal(random));
      CSpectrumFunction::Gaussian(masses.begin(), intensities.begin(), kPoints,
                                  peptide.mass + drift, kSigma, height, true, 1);
    }
    spectra.Add_Spectrum(i, masses, intensities, calibrator);
  }
  return spectra;
}

// Unlike the Check in Common.h, this one ends the process instead of throwing, so callers can go
// on as if the call had worked.
void Check(CQTXError::ERRORCODES error) {
  if (error == CQTXError::QTX_OK) return;
  std::fprintf(stderr, "failed with code %d\n", error);
  std::exit(1);
}

void CrossValidate(const std::vector<const ISpectraSeqAccess*>& classes,
                   const CClassificationPrepParameter& preparation,
                   const CClassificationMethodParameter& method) {
  CCrossvalidationParameter folds;
  folds.Set_K_Fold_CrossValidation(5);
  CClassificationCrossValidation validation;
  validation.Set_DataClasses(classes);
  validation.Set_PreparationParameter(preparation);
  validation.Set_MethodParameter(method);
  validation.Set_CrossValidationParameter(folds);

  std::vector<double> correct, wrong, unclassified;
  CClassificationCrossValidation::Decisions ofSpectra, ofSamples;
  Check(validation.CrossValidate(correct, wrong, unclassified, ofSpectra, ofSamples, nullptr,
                                 nullptr, nullptr));
  // The results come in the order of the classes, as fractions of 1. The loop relies on there
  // being two of them, controls first.
  for (int kind = 0; kind < 2; ++kind) {
    std::printf("Cross-validated %s: %.0f%% right, %.0f%% wrong, %.0f%% unclassified\n",
                kClassNames[kind], 100 * correct[kind], 100 * wrong[kind],
                100 * unclassified[kind]);
  }
}

// Gives the model as a text, as it would go into a file.
std::string Train(const std::vector<const ISpectraSeqAccess*>& classes,
                  const CClassificationPrepParameter& preparation,
                  const CClassificationMethodParameter& method) {
  CClassification classification;
  // The order of adding numbers the classes: main later reads counts[0] as controls and counts[1]
  // as patients. The steps build on each other, from the data through its preparation to the
  // method, so they cannot change places.
  for (const auto* spectra : classes) Check(classification.Add_TrainingDataClass(spectra, nullptr));
  Check(classification.Set_PreparationParameter(preparation));
  Check(classification.PrepareData(nullptr, nullptr, nullptr));
  Check(classification.Set_MethodParameter(method));
  Check(classification.ApplyMethod(nullptr, nullptr, nullptr));

  const CClassificationModel& model = classification.Get_Model();
  // Holds for models prepared with CClassificationPrepParameterArea, as main passes it. With
  // another kind of preparation the cast to a reference throws std::bad_cast, which main does not
  // catch.
  const auto& windows =
      dynamic_cast<const CClassificationModelPrepArea&>(*model.Get_PreparationModel());
  std::printf("Of %zu peaks the model uses those at m/z", windows.Get_Masses().size());
  // A feature is a column of the prepared data, and the same index finds its mass.
  for (const unsigned int feature : model.Get_MethodModel()->Get_BestColumns()) {
    std::printf(" %.0f", windows.Get_Masses()[feature]);
  }
  std::printf("\n");
  std::string text;
  Check(model.GetAsXML(text));
  return text;
}

}  // namespace

int main() {
  // Seeded by default, so each run draws the same numbers. The one generator is passed on by
  // reference, so the fresh spectra below are not those of the training.
  std::mt19937 random;
  const CVectorSSA controls = Measure(0, 20, random), patients = Measure(1, 20, random);

  CClassificationPrepParameterArea preparation;
  preparation.Set_ThreshSN(20.0);
  preparation.Set_NormalizationMethod(preparation.AUTO_SCALING);
  CClassificationMethodParameterQuickClassifier method;
  // Two, as many as there are peptides whose heights differ between the classes.
  method.SetNumberOfUsedTraits(2);

  CrossValidate({&controls, &patients}, preparation, method);
  const std::string stored = Train({&controls, &patients}, preparation, method);

  CQTXError::ERRORCODES error;
  const CClassificationModel model(stored, error);
  Check(error);
  for (int kind = 0; kind < 2; ++kind) {
    const CVectorSSA fresh = Measure(kind, 10, random);
    CClassificationModel::Rows vectors;
    CClassificationModel::Results results;
    std::vector<unsigned int> counts;
    unsigned int unclassified;
    // Turns the fresh spectra into feature vectors by the preparation stored in the model;
    // Classify takes these vectors, not spectra.
    Check(model.PrepareData(&fresh, true, vectors, nullptr, nullptr, nullptr, nullptr));
    Check(model.Classify(vectors, results, counts, unclassified, nullptr, nullptr));
    // A spectrum left unclassified is in neither count, so the two may add up to less than ten.
    std::printf("Ten new %s: %u taken for controls, %u for patients\n", kClassNames[kind],
                counts[0], counts[1]);
  }
}
