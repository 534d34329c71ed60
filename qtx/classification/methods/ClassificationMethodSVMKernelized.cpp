/*
 * Trains a kernel machine with one plane for each class set against the rest, using sequential
 * minimal optimisation. ApplyMethod checks the data, has the planes trained, stores them in the
 * model and, given a stream, reports how the training vectors are classified. For each plane the
 * solver may run with more than one cost. Errors are carried along rather than ending the work at
 * once, so the model receives its part even after a failed training.
 */
#include "qtx/classification/methods/ClassificationMethodSVMKernelized.h"

#include "qtx/classification/methods/internal/Machines.h"
#include "qtx/classification/methods/internal/solvers/AutomaticCost.h"
#include "qtx/classification/methods/internal/solvers/SMOSolver.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using ERRORCODES = CQTXError::ERRORCODES;
using Parameter = CClassificationMethodParameterSVMKernelized;
using Rows = std::vector<std::vector<double>>;

// Marks on the progress of the whole call, which runs from 0 to 1: training ends at the first, the
// report at the second.
constexpr double kShareOfTraining = 0.8;
constexpr double kShareWithReport = 0.95;

// Each is for a solver that ran out of steps with the one before. The default suits features of
// about 1: far smaller ones need more to be parted at all, and far larger ones less.
std::vector<double> CostsToTry(const Parameter& parameter, const Rows& vectors) {
  constexpr double kFarTooLow = 20.0;
  const double cost = parameter.Get_ConstantK();
  // A cost the caller chose is tried alone. Setting exactly the default value counts as no choice.
  if (cost > 0.0 && cost != Parameter::kDefaultConstantK) return {cost};
  const double automatic = AutomaticCost(vectors, *parameter.Get_KernelParameter());
  // Written as a negation so that NaN, like zero and negative costs, leads to the automatic cost,
  // which then has a lower bound.
  if (!(cost > 0.0)) return {std::max(automatic, kSmallestAutomaticBound)};
  // From 20 times the default upwards, the default is not worth a run. If it were 1, an automatic
  // cost of 25 would give {25}, and one of 5 would give {1, 5}.
  if (automatic >= kFarTooLow * cost) return {automatic};
  return {cost, automatic};
}

// A plane that fails stays without support vectors, and the first such failure is the outcome.
ERRORCODES TrainAgainstRest(const Parameter& parameter, const ClassVectors& classes,
                            const LongOperation& operation, CClassificationModelMethodSVM& planes) {
  // The same kernel object goes to the solver for every plane and then into the planes, so
  // classification uses the kernel of the training.
  CClassificationKernelParameter kernel = *parameter.Get_KernelParameter();
  CSMOSolver solver(parameter.Get_ConstantK(), parameter.Get_ConstantSigma());
  const Rows vectors = AllVectorsOf(classes);
  const std::vector<double> costs = CostsToTry(parameter, vectors);
  const std::size_t count = PlaneCount(classes);
  std::vector<Rows> supportVectors(count);
  Rows alphas(count);
  std::vector<double> biases(count);
  ERRORCODES outcome = CQTXError::QTX_OK, error = CQTXError::QTX_OK;
  // Only a stop by the user ends the loop; after other errors the remaining planes are still
  // trained.
  for (std::size_t p = 0; p < count && error != CQTXError::QTX_USER_ABORT; ++p) {
    const std::vector<double> labels = CreateRestDataLabeling(classes, p);
    for (const double cost : costs) {
      solver.SetC(cost);
      solver.Train(vectors, labels, kernel, biases[p], supportVectors[p], alphas[p], error, nullptr,
                   operation.Request());
      // Another cost is tried only when the solver ran out of steps. Each run writes to the same
      // slots, so the last one stands.
      if (error != CQTXError::CSMOSOLVER_CONVERGENCE_FAILED) break;
    }
    if (GivesPlane(error) && alphas[p].empty()) error = CQTXError::CSMOSOLVER_NO_SUPPORTVECTORS;
    // Running out of steps still gives a plane, so a later, graver error may replace it as the
    // outcome. Once an error without a plane is recorded, nothing replaces it.
    if (GivesPlane(outcome) && error != CQTXError::QTX_OK) outcome = error;
    operation.Report(static_cast<double>(p) / count);
  }
  // Also reached after a failure or a stop, with empty entries for the planes that were not
  // trained.
  planes.SetDataForKernelMode(supportVectors, alphas, biases, kernel);
  return outcome;
}

ERRORCODES ApplyKernelSVM(const Parameter& parameter, const ClassVectors& classes,
                          const LongOperation& operation, CClassificationModelMethodSVM& planes) {
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  if (parameter.Get_KernelParameter() == nullptr) {
    return CQTXError::CCLASSIFICATION_PARAMETER_OBJECT_MISSING;
  }
  switch (parameter.Get_TypeOfSVMOptimization()) {
    case Parameter::ONE_AGAINST_REST:
      return operation.Finish(TrainAgainstRest(parameter, classes, operation, planes));
    case Parameter::MULTI_CLASS:
      // The planes get their kernel but no support vectors, and the call reports an error.
      planes.SetKernelParameters(*parameter.Get_KernelParameter());
      return operation.Finish(CQTXError::CCLASSIFICATION_PARAMETER_WRONG_OBJECT);
  }
  return CQTXError::CCLASSIFICATION_PARAMETER_WRONG_OBJECT;
}

}  // namespace

ERRORCODES CClassificationMethodSVMKernelized::ApplyMethod(
    const Parameter& parameter, const CClassificationDataContainer& data, std::ostream* stream,
    IProgressEvent* progress, IRequest* request, CClassificationModel& model) const {
  const LongOperation operation(progress, request);
  if (!operation.Start()) return CQTXError::QTX_USER_ABORT;
  // Up to this point a return leaves the caller's model as it was.
  if (!AreClassesComplete(data.GetData())) return CQTXError::CCLASSIFICATION_SPECTRA_DATA;

  CClassificationModelMethodSVM planes;
  // Maps the progress of the training onto the first 0.8 of the whole: with four planes, the
  // report of 0.5 after the third arrives as 0.4.
  CProgressEvent ofTraining = operation.Part(0.0, kShareOfTraining);
  ERRORCODES error = ApplyKernelSVM(parameter, data.GetData(), {&ofTraining, request}, planes);
  operation.Report(kShareOfTraining);
  CClassificationModelMethodSVMKernelized trained;
  trained.Set_SVMClassifier(planes);
  // Done before the error is considered, so an earlier trained part is replaced even when the
  // training failed.
  model.Set_ModelMethod(&trained);

  if (const Report report{stream}) {
    PrintFitness(report, trained);
    const ERRORCODES ofReport = PrintVerdicts(report, trained, data);
    // An error of the training takes precedence; one from the report counts only after a
    // successful training.
    if (error == CQTXError::QTX_OK) error = ofReport;
    operation.Report(kShareWithReport);
  }
  return operation.Finish(error);
}

}  // namespace ZELM::QTX
