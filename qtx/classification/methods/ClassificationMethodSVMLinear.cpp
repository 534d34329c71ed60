/*
 * Trains linear planes, gathers their normals as directions and builds a clustering on top of
 * them. ApplyMethod checks the input, lets FindDirections work on its own copy of the vectors,
 * clusters the original ones and only then hands the result to the caller's model. In each step
 * ApplyLinearSVM fills a fresh Planes with one of two solvers, and the model under construction
 * takes over normals and separations. GivesPlane divides the error codes: those without a usable
 * plane end the training at once, the others are remembered and returned with the finished model.
 */
#include "qtx/classification/methods/ClassificationMethodSVMLinear.h"

#include <iostream>
#include <numeric>

#include "qtx/classification/internal/FeatureVectors.h"
#include "qtx/classification/methods/internal/BestColumns.h"
#include "qtx/classification/methods/internal/Machines.h"
#include "qtx/classification/methods/internal/solvers/AutomaticCost.h"
#include "qtx/classification/methods/internal/solvers/SMOSolver.h"
#include "qtx/classification/methods/internal/solvers/SVMLinearSolver.h"

// A plane parts two classes along a single direction, its normal, and what else tells them apart
// hardly shows in it. So the planes are trained again and again on what they leave:
//
//   - FIRST_N_DIRECTIONS takes the component along the normals out of the vectors. When the rest no
//     longer tells the classes apart, normals become short, and the separation 2/|w| stops
//     shrinking: that ends the search.
//   - SIGNIFICANCE_SCORES drops the feature that has counted least so far, until one is left.
//
// A feature counts in a plane by its part of the unit normal times the separation.

namespace ZELM::QTX {

using namespace internal;

namespace {

using ERRORCODES = CQTXError::ERRORCODES;
using Parameter = CClassificationMethodParameterSVMLinear;
using Rows = std::vector<std::vector<double>>;

// Part of the progress given to finding directions; the clustering gets the rest. ApplyMethod and
// FindDirections must use the same value, or the reported progress would jump.
constexpr double kShareOfDirections = 0.95;
constexpr unsigned int kMostColumnsTried = 25;

// Plane p scores weights[p]·x - biases[p].
struct Planes {
  // Each plane starts with empty rows. SolveSequentially appends to its normal, so a Planes object
  // can take only one training.
  explicit Planes(std::size_t count)
      : weights(count), normals(count), biases(count), separations(count) {}

  // Needs at least one plane, as it divides by their number.
  double MeanSeparation() const {
    return std::accumulate(separations.begin(), separations.end(), 0.0) / separations.size();
  }

  // The weights keep the length the solver gave them, which the biases belong to; the normals are
  // the same vectors divided by that length.
  Rows weights, normals;
  std::vector<double> biases, separations;
};

// The solver writes weights, normal and separation straight into the places of plane p. Only the
// offset needs care: the solver adds it while Planes subtracts a bias, so an offset of 0.5 becomes
// a bias of -0.5.
ERRORCODES SolveQuadraticProgram(const Parameter& parameter, const Rows& vectors,
                                 const std::vector<double>& labels, IRequest* request,
                                 Planes& planes, std::size_t p) {
  ERRORCODES error = CQTXError::QTX_OK;
  double offset = 0.0;  // of w·x + offset
  CSVMLinearSolver(parameter.Get_ConstantK(), parameter.Get_ConstantSigma())
      .Train(vectors, labels, offset, planes.weights[p], planes.normals[p], planes.separations[p],
             error, parameter.Get_UseDataPointWeighting(), nullptr, request);
  planes.biases[p] = -offset;
  return error;
}

// Brings the positive vectors, which stand together, to the front.
void ReorderDataAndLabeling(Rows& vectors, std::vector<double>& labels) {
  // Both positions are taken before the labels move, so that vectors and labels turn by the same
  // amount and stay paired. Labels -1 -1 1 1 -1 give first = 2 and end = 4, and become 1 1 -1 -1
  // -1; what follows the positive block stays where it is. Without a positive label nothing moves.
  const auto first = std::ranges::find(labels, 1.0) - labels.begin();
  const auto end = first + std::ranges::count(labels, 1.0);
  std::rotate(vectors.begin(), vectors.begin() + first, vectors.begin() + end);
  std::rotate(labels.begin(), labels.begin() + first, labels.begin() + end);
}

// Takes vectors and labels by value because it reorders them, while the caller uses the same
// vectors again for the next plane.
ERRORCODES SolveSequentially(const Parameter& parameter, Rows vectors, std::vector<double> labels,
                             IRequest* request, Planes& planes, std::size_t p) {
  CSMOSolver solver(parameter.Get_ConstantK(), parameter.Get_ConstantSigma());
  const double bound = parameter.Get_ConstantK();
  // A constant of zero or less asks for a bound derived from the vectors, which is never taken
  // below the smallest automatic one.
  solver.SetC(bound > 0.0 ? bound : std::max(AutomaticCost(vectors), kSmallestAutomaticBound));
  if (parameter.Get_UsePenalization()) {
    Rows penalties;
    parameter.Get_Penalization(penalties);
    // Row p and its two entries exist because Check has refused parameters without them.
    solver.SetScaledC(penalties[p][0], penalties[p][1]);
  }
  ReorderDataAndLabeling(vectors, labels);
  CClassificationKernelParameter linear;
  Rows supportVectors;
  std::vector<double> alphas;
  ERRORCODES error = CQTXError::QTX_OK;
  solver.Train(vectors, labels, linear, planes.biases[p], supportVectors, alphas, error, nullptr,
               request);
  // A solver that ran out of convergence still leaves a plane, so its code is carried on to the
  // return at the end.
  if (!GivesPlane(error)) return error;
  if (supportVectors.empty()) return CQTXError::CSMOSOLVER_NO_SUPPORTVECTORS;

  std::vector<double>& weights = planes.weights[p];
  // The normal is the sum of the support vectors times their alphas. No label enters here, so the
  // alphas must already carry the sign of their class.
  weights.assign(vectors.front().size(), 0.0);
  for (std::size_t k = 0; k < alphas.size(); ++k)
    AddMultiple(weights, alphas[k], supportVectors[k]);
  double norm = FeatureNorm(weights);
  // Weights of zero would otherwise divide by zero; this way the normal stays zero and the
  // separation is 2. In the usual case weights (3, 4) have the norm 5, the separation 0.4 and the
  // normal (0.6, 0.8).
  if (norm == 0.0) norm = 1.0;
  planes.separations[p] = 2.0 / norm;
  for (const double weight : weights) planes.normals[p].push_back(weight / norm);
  return error;
}

// One plane for each class against the rest.
ERRORCODES ApplyLinearSVM(const Parameter& parameter, const ClassVectors& classes,
                          const LongOperation& operation, Planes& planes) {
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  const Rows vectors = AllVectorsOf(classes);
  const std::size_t count = PlaneCount(classes);
  // Keeps the code of a plane that was only reached approximately; a later plane that succeeds
  // doesn't wipe it out.
  ERRORCODES outcome = CQTXError::QTX_OK;
  for (std::size_t p = 0; p < count; ++p) {
    const std::vector<double> labels = CreateRestDataLabeling(classes, p);
    const ERRORCODES error =
        parameter.Get_TypeOfSolver() == Parameter::QUADRATIC_PROGRAM
            ? SolveQuadraticProgram(parameter, vectors, labels, operation.Request(), planes, p)
            : SolveSequentially(parameter, vectors, labels, operation.Request(), planes, p);
    // Leaves the remaining planes empty, so a caller must not use any of them after such a code.
    if (!GivesPlane(error)) return operation.Finish(error);
    if (error != CQTXError::QTX_OK) outcome = error;
    // Counts from zero: three planes report 0, 1/3 and 2/3, and the end is left to Finish.
    operation.Report(static_cast<double>(p) / count);
  }
  return operation.Finish(outcome);
}

void PrintFailure(const Report& report, ERRORCODES error) {
  if (error == CQTXError::CSVM_SAME_MEANS) {
    report << "calculation has been stopped since both groups have the same means" << std::endl;
  } else {
    report << "Error in SVM: " << static_cast<int>(error) << std::endl;
  }
}

// The basis is asked first, since a model that decides by its planes alone needs just one
// training. Dropping features takes one step fewer than there are features: four need three steps,
// and a single one needs none, so that no plane is trained at all. Requires at least one feature,
// as the subtraction is unsigned.
std::size_t StepCount(const Parameter& parameter, std::size_t features) {
  if (parameter.Get_BasisOfClustering() == Parameter::SVM_CLASSIFIER) return 1;
  if (parameter.Get_TypeOfSVM() == Parameter::SIGNIFICANCE_SCORES) return features - 1;
  if (parameter.Get_TypeOfSVM() != Parameter::FIRST_N_DIRECTIONS) return 1;
  return parameter.Get_NumberOfDirections();
}

bool LacksPenalties(const Parameter& parameter, std::size_t planes) {
  if (parameter.Get_TypeOfSolver() == Parameter::QUADRATIC_PROGRAM ||
      !parameter.Get_UsePenalization()) {
    return false;
  }
  Rows penalties;
  parameter.Get_Penalization(penalties);
  // Missing rows become empty and fail the test below, while surplus rows are cut off and do no
  // harm. With three planes the rows {1, 1}, {1, 1}, {1} are refused; with one plane they pass.
  penalties.resize(planes);
  return std::ranges::any_of(penalties, [](const auto& row) { return row.size() < 2; });
}

// The order matters: the classes must be known to be complete before the first vector is asked for
// its size and the planes are counted.
ERRORCODES Check(const Parameter& parameter, const CClustering::SharedData& data) {
  if (parameter.Get_ClusteringParameter() == nullptr &&
      parameter.Get_BasisOfClustering() != Parameter::SVM_CLASSIFIER) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  if (!data || !AreClassesComplete(data->GetData())) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;
  if (!AreAllBelow(parameter.Get_FixedIndices(), data->at(0).front().size())) {
    return CQTXError::CCLASSIFICATION_PARAMETER_FIXED_INDEX_TOO_LARGE;
  }
  return LacksPenalties(parameter, PlaneCount(data->GetData()))
             ? CQTXError::CCLASSIFICATION_INCORRECT_PARAMETER_SETTING
             : CQTXError::QTX_OK;
}

// Dereferences the stream, so it may only be called with a report that has one. The clustering is
// null when the planes decide alone.
ERRORCODES PrintModel(const Report& report, const CClassificationModelMethodSVMLinear& model,
                      const CClassificationDataContainer& data) {
  PrintFitness(report, model);
  report << " Peak Indices: " << TextOf(model.Get_BestColumns()) << std::endl;
  const ERRORCODES error = PrintVerdicts(report, model, data);
  if (error == CQTXError::QTX_OK && model.Get_Clustering() != nullptr) {
    model.Get_Clustering()->PrintCluster(*report.Stream(), data.GetSubClassDescription());
  }
  return error;
}

}  // namespace

ERRORCODES CClassificationMethodSVMLinear::ApplyMethod(const Parameter& parameter,
                                                       const CClustering::SharedData& data,
                                                       std::ostream* stream,
                                                       IProgressEvent* progress, IRequest* request,
                                                       CClassificationModel& model) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  ERRORCODES error = Check(parameter, data);
  if (error != CQTXError::QTX_OK) return error;
  // Everything is built in this local model, so a return before Set_ModelMethod leaves the
  // caller's model untouched.
  Model trained;
  const ERRORCODES ofDirections =
      FindDirections(parameter, data->GetData(), stream, operation, trained);
  if (!GivesPlane(ofDirections)) return ofDirections;
  operation.Report(kShareOfDirections);

  if (parameter.Get_BasisOfClustering() != Parameter::SVM_CLASSIFIER) {
    // The automatic setting has to be replaced by a real number before clustering, and the
    // caller's parameter is constant.
    Parameter settled = parameter;
    if (settled.Get_NumberOfBestColumns() == Parameter::kAutomaticNumberOfBestColumns) {
      error = CalculateNumberOfBestColumns(data, settled, trained);
      if (error != CQTXError::QTX_OK) return error;
    }
    // A failure here doesn't return: directions, planes and outlier statistic are still stored,
    // and the code is returned at the end.
    error = trained.DoClustering(settled, data, stream);
  }
  // The first failure counts: a clustering error hides a lack of convergence, and either hides an
  // error of the report.
  if (error == CQTXError::QTX_OK) error = ofDirections;
  if (parameter.GetUseOutlierMode()) SetOutlierStatisticOf(trained, data->GetData());
  model.Set_ModelMethod(&trained);

  if (const Report report{stream}) {
    const ERRORCODES ofReport = PrintModel(report, trained, *data);
    if (error == CQTXError::QTX_OK) error = ofReport;
  }
  return operation.Finish(error);
}

// Works on its own copy of the classes, since each step changes them for the next one. The model
// may be left half filled on an error, which is why ApplyMethod passes a local one.
ERRORCODES CClassificationMethodSVMLinear::FindDirections(const Parameter& parameter,
                                                          ClassVectors classes,
                                                          std::ostream* stream,
                                                          const LongOperation& operation,
                                                          Model& model) {
  const Report report(stream);
  const std::size_t steps = StepCount(parameter, classes[0][0].size());
  const bool endsEarly = parameter.Get_TypeOfSVM() == Parameter::FIRST_N_DIRECTIONS &&
                         parameter.Get_ConditionForBreak() == Parameter::INCREASING_SEPARATION;
  // Lets the first step pass, as any finite separation is smaller.
  double lastSeparation = std::numeric_limits<double>::max();
  ERRORCODES outcome = CQTXError::QTX_OK;
  for (std::size_t step = 0; step < steps; ++step) {
    // Each step gets an equal slice of the progress: with four steps the first runs from 0 to
    // 0.2375.
    const double end = kShareOfDirections * (step + 1) / steps;
    CProgressEvent ofStep = operation.Part(kShareOfDirections * step / steps, end);
    report << kReportRule << std::endl << "Direction " << step + 1 << ": ";
    Planes planes(PlaneCount(classes));
    const ERRORCODES error =
        ApplyLinearSVM(parameter, classes, {&ofStep, operation.Request()}, planes);
    if (!GivesPlane(error)) {
      PrintFailure(report, error);
      return error;
    }
    if (error != CQTXError::QTX_OK) outcome = error;
    model.m_planes.SetDataForLinearMode(planes.weights, planes.biases);
    // Stops before the directions of this step are added. Mean separations of 5, 4 and 4.5 leave
    // two directions. The negated comparison also stops on equal values and on a mean that is not
    // a number.
    if (endsEarly && !(planes.MeanSeparation() < lastSeparation)) break;
    lastSeparation = planes.MeanSeparation();

    // Both calls add the normals to the model and change the classes; without that change the next
    // step would find the same planes again.
    if (parameter.Get_TypeOfSVM() == Parameter::SIGNIFICANCE_SCORES) {
      model.AddDirectionSVMBackward(planes.normals, classes, planes.separations);
    } else {
      model.AddDirectionSVMForward(planes.normals, classes, planes.separations);
    }
    for (std::size_t p = 0; p < planes.separations.size(); ++p) {
      report << "Separation for hyperplane :" << p << " = " << planes.separations[p] << std::endl;
    }
    operation.Report(end);
    if (!operation.Continues()) return CQTXError::QTX_USER_ABORT;
  }
  return outcome;
}

// Tries numbers of columns on a copy of the model, so the given one keeps its state. The chosen
// number is returned through the parameter.
ERRORCODES CClassificationMethodSVMLinear::CalculateNumberOfBestColumns(
    const CClustering::SharedData& data, Parameter& parameter, const Model& model) {
  Model trial = model;
  const auto modelWith = [&](unsigned int count) {
    parameter.Set_NumberOfBestColumns(count);
    // All trials share one model, so the returned pointer shows a trial only until the next one
    // starts. Null tells the search that no clustering came about.
    return trial.DoClustering(parameter, data, nullptr) == CQTXError::QTX_OK ? &trial : nullptr;
  };
  const ColumnCount best = SearchColumnCount(data->GetData(), kMostColumnsTried, modelWith);
  Report(&std::cout) << "dBestPrediction: " << best.correctRate << " iBestNrCols: " << best.count
                     << std::endl;
  // The trials have left their last number in the parameter, so the best one must be written back.
  parameter.Set_NumberOfBestColumns(best.count);
  return best.error;
}

}  // namespace ZELM::QTX
