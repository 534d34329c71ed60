/*
 * Checks training against planes known in closed form or from R, then the choice of columns, the
 * search for directions, the error codes and the behaviour of stored models. Most training tests
 * start from WithNeighbours and change single settings; TrainedModel runs the method and Decided
 * classifies with the result. Tests of the decision rule use WithPlanes instead, which needs no
 * training. Many expected numbers come from kTwoPoints, whose two vectors differ by (1, -5, 2, 4).
 */
#include "qtx/classification/methods/ClassificationMethodSVMLinear.h"

#include <gmock/gmock.h>

#include "qtx/classification/methods/internal/BestColumns.h"
#include "qtx/foundation/xml/MarkupSTL.h"
#include "qtx/testing/LabelledVectors.h"
#include "qtx/testing/TrainedModels.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using namespace testing;
using Parameter = CClassificationMethodParameterSVMLinear;
using Model = CClassificationModelMethodSVMLinear;
using Data = CClassificationDataContainer::Data;

constexpr int kNone = Decided::kUnclassified;

// A constant of 2 equals the cost of the R model that the planes are compared with below.
Parameter WithNeighbours(Model::Basis basis = Parameter::BEST_COLUMNS, unsigned int count = 1) {
  CClusteringParameterKNN neighbours;
  neighbours.Set_NumberOfNeighbors(count);
  Parameter parameter;
  parameter.Set_ClusteringParameter(&neighbours, basis);
  parameter.Set_UseDataPointWeighting(false);
  parameter.Set_ConstantK(2.0);
  return parameter;
}

// Builds a model that has planes but no directions or clustering, so the decision rests on
// weights·x - bias alone.
Model WithPlanes(const Model::Rows& weights, const std::vector<double>& biases) {
  CClassificationModelMethodSVM planes;
  planes.SetDataForLinearMode(weights, biases);
  Model model;
  model.Set_SVMClassifier(planes);
  return model;
}

// Two points a and b have the plane w = 2 (a - b) / |a - b|², which passes through their middle.
// The quadratic program misses it by a little, as it also keeps the bias small.
const Data kTwoPoints = {{{2.0, 1.0, 4.0, 3.0}}, {{1.0, 6.0, 2.0, -1.0}}};

TEST(MethodSVMLinear, BothSolversFindThePlanesOfAClosedFormAndOfR) {
  for (const auto solver :
       {Parameter::QUADRATIC_PROGRAM, Parameter::SEQUENTIAL_MINIMAL_OPTIMIZATION}) {
    Parameter parameter = WithNeighbours(Parameter::SVM_CLASSIFIER);
    parameter.Set_TypeOfSolver(solver);
    const TrainedModel pair(parameter, kTwoPoints);
    const CClassificationModelMethodSVM& exact = pair.As<Model>().Get_SVMClassifier();
    // The difference (1, -5, 2, 4) has the squared length 46, and 2/46 of it is the expected
    // vector. The middle (1.5, 3.5, 3, 1) gives the bias (1.5 - 17.5 + 6 + 4)/23 = -6/23. The
    // separation 2/|w| is then the distance of the points, the root of 46.
    EXPECT_THAT(exact.GetWeightVectors()[0],
                Pointwise(DoubleNear(1e-3), {1 / 23.0, -5 / 23.0, 2 / 23.0, 4 / 23.0}));
    EXPECT_NEAR(exact.GetBiasTerms()[0], -6 / 23.0, 1e-2);
    EXPECT_NEAR(pair.As<Model>().Get_SeparationValues()[0][0], std::sqrt(46.0), 1e-2);

    // svm(kernel = "linear", cost = 2, scale = FALSE) of R's e1071.
    const TrainedModel waves(parameter, OverlappingWaves());
    const CClassificationModelMethodSVM& soft = waves.As<Model>().Get_SVMClassifier();
    EXPECT_THAT(soft.GetWeightVectors()[0],
                Pointwise(DoubleNear(5e-3), {1.29940, 1.29359, 0.75660}));
    EXPECT_NEAR(soft.GetBiasTerms()[0], 0.51713, 5e-3);
  }
}

TEST(MethodSVMLinear, APenaltyProtectsItsOwnClass) {
  const Data data = GaussianClouds(2, 40, 2, 1.0);
  const auto recognised = [&](double ofFirst, double ofRest, int c) {
    Parameter parameter = WithNeighbours(Parameter::SVM_CLASSIFIER);
    parameter.Set_TypeOfSolver(Parameter::SEQUENTIAL_MINIMAL_OPTIMIZATION);
    // The first penalty belongs to the class of the plane, the second to the rest, which is class
    // 1 here. Raising one of them makes errors on that side dearer, so more of its vectors must be
    // recognised than with equal penalties.
    parameter.Set_Penalization({{ofFirst, ofRest}});
    return Decided(TrainedModel(parameter, data).model, data[c]).counts.at(c);
  };
  EXPECT_GT(recognised(5.0, 1.0, 0), recognised(1.0, 1.0, 0));
  EXPECT_GT(recognised(1.0, 5.0, 1), recognised(1.0, 1.0, 1));
}

// Strong peaks scatter far more than the weak ones that tell the classes apart.
TEST(MethodSVMLinear, TheSequentialSolverPartsRawAreas) {
  Data data = GaussianClouds(3, 40, 20, 4.0);
  // Eight vectors stand against all those of the other two classes, so the plane of this class is
  // trained on very unequal sides.
  data[2].resize(8);
  for (auto& vectors : data) {
    for (auto& vector : vectors) {
      // The last five features become fifty times stronger than the others, and the exponential
      // makes all values positive.
      for (std::size_t k = 0; k < vector.size(); ++k)
        vector[k] = (k < 15 ? 100.0 : 5000.0) * std::exp(0.25 * vector[k]);
    }
  }
  Parameter parameter;
  // A null clustering parameter is accepted only with this basis.
  parameter.Set_ClusteringParameter(nullptr, Parameter::SVM_CLASSIFIER);
  parameter.Set_TypeOfSolver(Parameter::SEQUENTIAL_MINIMAL_OPTIMIZATION);
  CClassificationMethodParameterSVMKernelized kernelized;
  kernelized.Set_ConstantK(0.0);
  // Pointers to the common base let one loop train both machines on the same data.
  const CClassificationMethodParameter* machines[] = {&parameter, &kernelized};
  for (const CClassificationMethodParameter* machine : machines) {
    const TrainedModel trained(*machine, data);
    for (int c = 0; c < 3; ++c)
      EXPECT_EQ(Decided(trained.model, data[c]).counts.at(c), data[c].size());
  }
}

TEST(MethodSVMLinear, ScoresColumnsAndCompletesTheFixedOnes) {
  Parameter parameter = WithNeighbours();
  parameter.Set_NumberOfBestColumns(2);
  const TrainedModel forward(parameter, kTwoPoints);
  // A score is the separation times the part of the unit normal. With one plane the root of 46
  // cancels out, and the scores are the differences 1, 5, 2 and 4, so columns 1 and 3 lead with 5
  // and 4.
  EXPECT_THAT(forward.Columns(), ElementsAre(1, 3));
  EXPECT_THAT(forward.As<Model>().Get_BestColumnsWeights(), Pointwise(DoubleNear(0.05), {5, 4}));
  EXPECT_THAT(forward.report,
              HasSubstr(" Peak Indices: 1 3 \nSet 0: true = 1  false = 0  unclassified = 0\n"));

  // The repeated index counts once, which leaves one of two places for the best column, 1.
  parameter.Set_FixedIndices({0, 0});
  EXPECT_THAT(TrainedModel(parameter, kTwoPoints).Columns(), ElementsAre(0, 1));
  parameter.Set_TypeOfSVM(Parameter::SIGNIFICANCE_SCORES);
  parameter.Set_NumberOfBestColumns(4);
  const TrainedModel backward(parameter, kTwoPoints);
  EXPECT_THAT(backward.As<Model>().Get_BestColumnsWeights(),
              Pointwise(DoubleNear(0.05), {1, 5, 2, 4}));
  // Column 0 goes first and column 2 second, as they count least. The squared distance falls from
  // 46 by 1 to 45 and by 4 to 41, and three steps leave one feature of four.
  EXPECT_THAT(backward.As<Model>().Get_SeparationValues()[0],
              Pointwise(DoubleNear(0.05), {std::sqrt(46.0), std::sqrt(45.0), std::sqrt(41.0)}));
}

TEST(BestColumns, TiesLeaveFewerThanWereAskedFor) {
  const std::vector<unsigned int> best = ColumnsOfHighestScores({0.9, 0.5, 0.5, 0.1}, 2);
  // Columns 1 and 2 tie for the second place, and neither is taken.
  EXPECT_THAT(best, ElementsAre(0));
  EXPECT_THAT(CombineFixedAndRankedColumns(best, best, 2), ElementsAre(0));
}

TEST(MethodSVMLinear, SearchesTheFewestColumnsThatClassifyBest) {
  // Column 0 sets class 1 apart, column 2 class 2, and column 1 is the same everywhere. One column
  // therefore leaves two classes on one spot, and two are the fewest that classify all vectors
  // correctly.
  const Data data = {{{0, 0, 0}, {0, 0, 0}}, {{4, 0, 0}, {4, 0, 0}}, {{0, 0, 2}, {0, 0, 2}}};
  Parameter parameter = WithNeighbours();
  parameter.Set_NumberOfBestColumns(Parameter::kAutomaticNumberOfBestColumns);
  const TrainedModel trained(parameter, data);
  EXPECT_THAT(trained.Columns(), ElementsAre(0, 2));
  // Each of the 25 trials prints one line per class, and the result adds one more.
  EXPECT_EQ(std::ranges::count(trained.output, '\n'), 25 * 3 + 1);
  EXPECT_THAT(trained.output, EndsWith("Class 2: true = 2  unclassified = 0\n"
                                       "dBestPrediction: 1 iBestNrCols: 2\n"));

  parameter.Set_FixedIndices({1});  // with which no more columns than features can be tried
  const TrainedModel fixed(parameter, data);
  // The fixed column 1 helps nothing, so columns 0 and 2 are needed besides it.
  EXPECT_THAT(fixed.Columns(), ElementsAre(0, 1, 2));
  EXPECT_EQ(std::ranges::count(fixed.output, '\n'), 3 * 3 + 1);
}

TEST(MethodSVMLinear, FindsOrthogonalDirectionsUntilTheMarginGrows) {
  const Data data = GaussianClouds(2, 6, 5, 8.0);
  Parameter parameter = WithNeighbours(Parameter::TRANSFORMED_DATA);
  parameter.Set_NumberOfDirections(4);
  // Switches the early end off, so all four directions are found and the full course of the
  // separations is known.
  parameter.Set_ConditionForBreak(Parameter::FIXED_NUMBER_OF_COLUMNS);
  const Model all = TrainedModel(parameter, data).As<Model>();
  EXPECT_TRUE(all.CheckOrthogonality(1e-4));
  CQTXError::ERRORCODES error;
  EXPECT_THAT(*all.Get_CoordinatesPerClass(1, error), Each(SizeIs(4)));
  EXPECT_EQ(all.Get_CoordinatesPerClass(2, error), nullptr);
  EXPECT_EQ(error, 4300);

  std::vector<double> shrinking = all.Get_SeparationValues()[0];
  // Keeps the separations up to the first one that grows. With two classes there is one plane, so
  // its separation is also the mean that ends the search.
  shrinking.erase(std::ranges::is_sorted_until(shrinking, std::greater()), shrinking.end());
  // Without a growing separation among the four, the second training would not show an early end.
  ASSERT_LT(shrinking.size(), 4u);
  parameter.Set_ConditionForBreak(Parameter::INCREASING_SEPARATION);
  EXPECT_EQ(TrainedModel(parameter, data).As<Model>().Get_SeparationValues()[0], shrinking);
}

TEST(Directions, AreWalkedStepByStepAndMayHaveNoLength) {
  const Directions directions = {{{2.0, 0.0}, {0.0, 1.0}}, {{1.0, 1.0}, {0.0, 0.0}}};
  std::vector<double> vector = {4.0, 6.0}, coordinates;
  Projection(directions).CalcCoordinatesAndModifyData(vector, coordinates);
  // The walk takes the first direction of both planes, then the second. (4, 6) has 2 along (2, 0),
  // which leaves (0, 6); 3 along (1, 1), which leaves (-3, 3); 3 along (0, 1), which leaves (-3,
  // 0). A direction without length gives 0 and changes nothing.
  EXPECT_THAT(coordinates, ElementsAre(2.0, 3.0, 3.0, 0.0));
  EXPECT_THAT(vector, ElementsAre(-3.0, 0.0));

  unsigned int index;
  double product;
  const Directions opposed = {{{1, 0, 0}, {0, 1, 0}, {0, -0.5, 1}}};
  EXPECT_FALSE(AreOrthogonal(opposed, 0.01));
  // The last direction has the product -0.5 with the second. AreOrthogonal objects to it,
  // IsLastOrthogonal doesn't; it does object to 0.3 below and names the direction and the product.
  EXPECT_TRUE(IsLastOrthogonal(opposed, 0.01, index, product));
  EXPECT_FALSE(IsLastOrthogonal({{{1, 0, 0}, {0, 1, 0}, {0, 0.3, 1}}}, 0.01, index, product));
  EXPECT_EQ(index, 1u);
  EXPECT_EQ(product, 0.3);
}

TEST(MethodSVMLinear, TellsWhyItFails) {
  const auto codeWith = [](auto change, const Data& data = kTwoPoints) {
    Parameter parameter = WithNeighbours();
    change(parameter);
    const TrainedModel trained(parameter, data);
    // The second value tells whether the model received a trained part despite the code.
    return std::pair<int, bool>(trained.error, trained.model.Get_MethodModel() != nullptr);
  };
  const auto asItIs = [](Parameter&) {};
  EXPECT_THAT(codeWith(asItIs, {kTwoPoints[0]}), Pair(3600, false));
  // Only the first of three planes fails.
  EXPECT_THAT(codeWith(asItIs, {{{0.0}}, {{1.0}}, {{-1.0}}}), Pair(3502, false));
  EXPECT_THAT(codeWith([](Parameter& p) { p.Set_FixedIndices({4, 0, 1}); }), Pair(3624, false));
  // Five indices for four features pass the range check, as each is 0, and fail only in the
  // clustering, so the planes are stored.
  EXPECT_THAT(codeWith([](Parameter& p) {
                p.Set_FixedIndices({0, 0, 0, 0, 0});
              }),
              Pair(3625, true));
  EXPECT_THAT(codeWith([](Parameter& p) { p.Set_ClusteringParameter(nullptr, p.BEST_COLUMNS); }),
              Pair(3620, false));
  // With a single feature there is no step to take, hence no column with a score, and the
  // clustering fails.
  EXPECT_THAT(
      codeWith([](Parameter& p) { p.Set_TypeOfSVM(p.SIGNIFICANCE_SCORES); }, {{{0.0}}, {{1.0}}}),
      Pair(3620, true));
  const auto penalised = [](Parameter& p) {
    p.Set_TypeOfSolver(p.SEQUENTIAL_MINIMAL_OPTIMIZATION);
    p.Set_Penalization({{1.0, 1.0}, {1.0, 1.0}, {1.0}});
  };
  const auto unending = [](Parameter& p) {
    p.Set_TypeOfSolver(p.SEQUENTIAL_MINIMAL_OPTIMIZATION);
    // The classes interleave on a line, so no threshold parts them, and the huge bound keeps the
    // solver from converging. The planes reached are stored all the same.
    p.Set_ConstantK(1e7);
  };
  EXPECT_THAT(codeWith(unending, {{{0.0}, {2.0}, {2.5}}, {{1.0}, {3.0}}}), Pair(3408, true));
  // Two classes need only the first row of penalties; the three classes below also need the third,
  // which is too short.
  EXPECT_THAT(codeWith(penalised), Pair(1, true));
  EXPECT_THAT(codeWith(penalised, GaussianClouds(3, 2, 3, 9.0)), Pair(3642, false));
}

TEST(MethodSVMLinear, StoresNothingWhenItIsStopped) {
  // Allows one more consent in each round, so the training is stopped at each of its questions in
  // turn, until it gets through. Any code other than a stop ends the test.
  for (long consents = 0;; ++consents) {
    TrainingHost host(consents);
    const TrainedModel trained(WithNeighbours(), kTwoPoints, &host, &host);
    EXPECT_TRUE(std::ranges::is_sorted(host.progress));
    if (trained.error == CQTXError::QTX_OK) break;
    ASSERT_EQ(trained.error, CQTXError::QTX_USER_ABORT);
    EXPECT_EQ(trained.model.Get_MethodModel(), nullptr);
  }
}

TEST(ModelSVMLinear, PlanesDecideOnlyWithAClearLead) {
  const Model one = WithPlanes({{1.0, 0.0}}, {0.5});
  // The scores are 0, 0.02 and -0.02: one plane decides by the sign, but not on the plane itself.
  const Decided sides(one, {{0.5, 3.0}, {0.52, 3.0}, {0.48, 3.0}});
  EXPECT_THAT(sides.classes, ElementsAre(kNone, 0, 1));
  EXPECT_EQ(sides.unclassified, 1u);
  const Model three = WithPlanes({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0, 0, 0});
  // A lead of 0.4 decides the first vector, and a tie leaves the second open. The fourth stays
  // open although -1 leads by 0.02, because no plane claims it with a positive score.
  EXPECT_THAT(
      Decided(three, {{0.9, 0.5, -0.2}, {0.5, 0.5, 0}, {-1, -1, 1}, {-1, -1.02, -2}, {0, 0, 0}})
          .classes,
      ElementsAre(0, kNone, 2, kNone, kNone));

  // The second vector lacks a feature, and not even the first one gets a result.
  const Decided misfit(one, {{1.0, 0.0}, {1.0}});
  EXPECT_EQ(misfit.error, 3600);
  EXPECT_THAT(misfit.results, IsEmpty());
  EXPECT_EQ(Decided(Model(), {{1.0}}).error, 3601);
}

TEST(ModelSVMLinear, CountsForEachTrueClass) {
  const CClassificationDataContainer data({{{1.0}, {-1.0}, {0.0}}, {{-1.0}, {-2.0}}});
  // The sevens must disappear, which shows that the counts are set anew and not added to.
  Model::Counts correct(2), wrong(2), unclassified = {7, 7};
  TrainingHost host;
  EXPECT_EQ(WithPlanes({{1.0}}, {0.0}).Classify(data, correct, wrong, unclassified, &host, &host),
            1);
  EXPECT_THAT(correct, ElementsAre(1, 2));
  EXPECT_THAT(wrong, ElementsAre(1, 0));
  EXPECT_THAT(unclassified, ElementsAre(1, 0));
  EXPECT_THAT(host.progress, ElementsAre(0, 0, 0.5, 0.5, 0.5, 1, 1));
}

TEST(ModelSVMLinear, LeavesOutliersUnclassifiedExceptInCoordinates) {
  for (const auto& [basis, expected] : {std::pair{Parameter::TRANSFORMED_DATA, 0},
                                        {Parameter::BEST_COLUMNS, kNone},
                                        {Parameter::SVM_CLASSIFIER, kNone}}) {
    Parameter parameter = WithNeighbours(basis);
    parameter.SetUseOutlierMode(true);
    CQTXError::ERRORCODES error;
    // The model goes through its document and back, so the outlier statistic must survive storing.
    const CClassificationModel stored(TrainedModel(parameter, kTwoPoints).Document(), error);
    // The second vector is the point of class 0 with -50 in column 1, far from both training
    // points. Only the clustering of coordinates still gives it a class.
    EXPECT_THAT(Decided(stored, {kTwoPoints[1][0], {2.0, -50.0, 4.0, 3.0}}).classes,
                ElementsAre(1, expected));
  }
}

TEST(ModelSVMLinear, ReadsIntoAUsedModelAsIntoANewOne) {
  const TrainedModel trained(WithNeighbours(), kTwoPoints);
  // This copy already holds a direction and coordinates. Reading must replace them: appending
  // would give two directions, and the coordinates of the training vectors must be gone.
  Model model = trained.As<Model>();
  CMarkupSTL document;
  document.SetDoc(trained.Document().c_str());
  ASSERT_TRUE(document.FindElem() && document.FindChildElem("METHOD_SVM_LINEAR") &&
              document.IntoElem());
  CQTXError::ERRORCODES error;
  model.SetFromXML(document, error);
  EXPECT_EQ(error, CQTXError::QTX_OK);
  EXPECT_EQ(model.Get_BestColumns(), trained.Columns());
  EXPECT_THAT(model.Get_Directions(), SizeIs(1));
  EXPECT_THAT(*model.Get_Coordinates(), IsEmpty());

  TrainingHost host;
  // An empty list of vectors is no error and still reports progress up to the end.
  EXPECT_EQ(Decided(model, {}, &host).unclassified, 0u);
  EXPECT_THAT(host.progress, ElementsAre(0.0, 0.1, 1.0));
}

}  // namespace
}  // namespace ZELM::QTX
