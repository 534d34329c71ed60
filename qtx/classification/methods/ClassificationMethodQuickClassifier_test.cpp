/*
 * Checks the training, ranking, decisions and documents of the quick classifier on data small
 * enough to verify by hand, plus one comparison with R. The tests either train on labelled vectors
 * through TrainedModel, or build a model straight from traits with ModelOf, which bypasses
 * training and fixes the weights exactly. Decided then classifies vectors with the result, and
 * WrittenAndRead sends a model through its XML form. Expected error codes appear partly as plain
 * numbers.
 */
#include "qtx/classification/methods/ClassificationMethodQuickClassifier.h"

#include <gmock/gmock.h>

#include "qtx/foundation/xml/MarkupSTL.h"
#include "qtx/testing/LabelledVectors.h"
#include "qtx/testing/TrainedModels.h"

namespace ZELM::QTX {
namespace {

using namespace internal;
using namespace testing;
using Parameter = CClassificationMethodParameterQuickClassifier;
using Model = CClassificationModelMethodQuickClassifier;
using Trait = CClassificationTrait;

constexpr int kNone = Decided::kUnclassified;

// Takes the getter to test as a member pointer, so one helper serves p-values and ratings alike.
// Pointwise also fails on unequal lengths, which checks the number of traits too.
void ExpectTraits(const TrainedModel& trained, double (Trait::*value)() const,
                  const std::vector<double>& expected) {
  std::vector<double> values;
  for (const Trait& trait : trained.As<Model>().GetTraitsData()) values.push_back((trait.*value)());
  EXPECT_THAT(values, Pointwise(DoubleNear(1e-10), expected));
}

// The error of the constructor is dropped: tests of unusable models see the refusal later, when
// they classify or read.
Model ModelOf(const std::vector<Trait>& traits, Model::ESortMode mode,
              const std::vector<unsigned int>& columns = {}) {
  CQTXError::ERRORCODES error;
  return Model(traits, mode, columns, {}, error);
}

// The error comes from reading the document back, so a model that cannot be used shows up here and
// not while it is written.
CClassificationModel WrittenAndRead(const Model& model, CQTXError::ERRORCODES& error) {
  CClassificationModel whole;
  whole.Set_ModelMethod(&model);
  std::string xml;
  whole.GetAsXML(xml);
  return CClassificationModel(xml, error);
}

// Column 0 has the same values in every class and column 2 is constant throughout, so only column
// 1 may be chosen. There class 0 is 0 five times while the others scatter around 5 and 10; Welch's
// test weights a class by the inverse of its variance, which a constant class does not have.
TEST(QuickClassifier, AFeatureThatIsConstantInOneClassIsRatedByItsRanks) {
  CClassificationDataContainer::Data data(3);
  for (const double noise : {0.3, -0.2, 0.1, -0.4, 0.2}) {
    for (int c = 0; c < 3; ++c) data[c].push_back({noise, c * (5.0 + noise), 1.0});
  }
  const TrainedModel trained(Parameter(), data);
  EXPECT_THAT(trained.As<Model>().Get_BestColumns(), ElementsAre(1));
  EXPECT_LT(trained.As<Model>().GetTraitsData()[1].GetPValueTTA(), 0.01);
  EXPECT_EQ(trained.As<Model>().GetTraitsData()[2].GetPValueTTA(), 1.0);
}

// t.test, wilcox.test, oneway.test and kruskal.test, each followed by p.adjust(p, "BH").
TEST(QuickClassifier, TraitsAgreeWithR) {
  auto data = OverlappingWaves();
  const TrainedModel two(Parameter(), data);
  const Trait first = two.As<Model>().GetTraitsData()[0];
  EXPECT_THAT(first.GetAverage(), Pointwise(DoubleNear(1e-10), {0.32062967208, -0.28588593213}));
  EXPECT_THAT(first.GetStdDev(), Pointwise(DoubleNear(1e-10), {0.73756249115, 0.69671115552}));
  EXPECT_NEAR(first.GetDeltaAverageArithmetic(), 0.60651560421, 1e-10);
  // Three equal values come from the BH adjustment: the largest of three p-values is multiplied by
  // 3/3, and no smaller one may end above it. Below, 0.01547 is likewise 3/2 of the middle
  // p-value, about 0.01031, and holds for the smallest as well.
  ExpectTraits(two, &Trait::GetPValueTTA, std::vector(3, 0.01101711103));
  ExpectTraits(two, &Trait::GetPValueWKW, {0.01674239380, 0.01547105630, 0.01547105630});
  ExpectTraits(two, &Trait::GetCategorize, {0.2, 0.2, 0.15});

  // The tail is copied into a third class before the second is cut to ten vectors; the other order
  // would lose it. Three classes lead to the tests for several groups.
  data.push_back({data[1].begin() + 10, data[1].end()});
  data[1].resize(10);
  const TrainedModel three(Parameter(), data);
  ExpectTraits(three, &Trait::GetPValueTTA, std::vector(3, 0.05275341200));
  ExpectTraits(three, &Trait::GetPValueWKW, std::vector(3, 0.05294314986));
}

// The classes lie 1, 3, 0 and 2 apart; in the last column their averages are -1 and 1.
const CClassificationDataContainer::Data kSteps = {{{0, 0, 5, -4}, {0, 0, 5, 2}},
                                                   {{1, 3, 5, 1}, {1, 3, 5, 1}}};

TEST(QuickClassifier, RanksColumnsAndCompletesTheFixedOnes) {
  Parameter parameter;
  parameter.SetSortMode(Model::SORT_DELTA_AVERAGE_ARITHMETIC);
  const auto trainedWith = [&](unsigned int count, const std::vector<unsigned int>& fixed) {
    parameter.SetNumberOfUsedTraits(count);
    parameter.Set_FixedIndices(fixed);
    return TrainedModel(parameter, kSteps);
  };
  // The ratings fit twice the share of rightly placed vectors less one: in column 3 the value 2 of
  // class 0 lies nearer to 1 than to -1, so 3 of 4 give 0.5, and column 2 places none.
  ExpectTraits(trainedWith(1, {}), &Trait::GetCategorize, {1.0, 1.0, -1.0, 0.5});
  EXPECT_THAT(trainedWith(2, {}).Columns(), ElementsAre(1, 3));
  // The fixed column counts towards the three, leaving two places for columns 1 and 3. The weights
  // follow ascending column numbers, not rank.
  EXPECT_THAT(trainedWith(3, {2}).As<Model>().Get_BestColumnsWeights(), ElementsAre(3, 0, 2));
  // Repeated fixed indices collapse, and all of them stay even when they exceed the wanted number.
  EXPECT_THAT(trainedWith(1, {2, 0, 2}).Columns(), ElementsAre(0, 2));
  EXPECT_THAT(trainedWith(9, {}).Columns(), ElementsAre(0, 1, 2, 3));
  EXPECT_EQ(trainedWith(1, {4, 0, 1}).error, 3624);
  // Five entries exceed the four features although they name a single column, so repetitions count
  // here.
  EXPECT_EQ(trainedWith(1, {0, 0, 0, 0, 0}).error, 3625);

  // A count of 0 starts the search. It settles on columns 1 and 2, since column 1 already
  // separates the classes, and prints two lines for each of four trials. The parameter object
  // keeps these last settings for the printout below.
  const TrainedModel searched = trainedWith(0, {2});  // alone, the fixed column decides nothing
  EXPECT_THAT(searched.Columns(), ElementsAre(1, 2));
  EXPECT_THAT(searched.output, StartsWith("Class 0: true = 0  unclassified = 2\n"));
  EXPECT_EQ(std::ranges::count(searched.output, '\n'), 4 * 2);
  std::ostringstream text;
  parameter.PrintParameters(&text);
  EXPECT_EQ(text.str(),
            "Sortmode:              2\nNumber of used traits: 0\nFixed indices \n[2]\n");
}

TEST(QuickClassifier, ClassifiesNothingWithoutWeightsAndNoOutliers) {
  Parameter parameter;
  // The geometric mode is valid but finds no weight in kSteps, where each column has a zero, a
  // negative value or equal classes. Training then succeeds without columns, and both vectors stay
  // unclassified.
  for (const auto& [mode, code] : {std::pair{Model::SORT_NOT_SET, CQTXError::UNKNOWN},
                                   {Model::SORT_DELTA_AVERAGE_GEOMETRIC, CQTXError::QTX_OK}}) {
    parameter.SetSortMode(mode);
    const TrainedModel trained(parameter, kSteps);
    EXPECT_EQ(trained.error, code);
    EXPECT_THAT(trained.Columns(), IsEmpty());
    EXPECT_EQ(Decided(trained.model, kSteps[0]).unclassified, 2u);
  }
  parameter.SetSortMode(Model::SORT_CATEGORIZE);
  parameter.SetUseOutlierMode(true);
  CQTXError::ERRORCODES error;
  // The outlier mode has to survive the document. The two vectors differ only in column 2, where
  // training saw nothing but 5, so 50 makes the second an outlier.
  const CClassificationModel stored(TrainedModel(parameter, kSteps).Document(), error);
  EXPECT_THAT(Decided(stored, {{1, 3, 5, 1}, {1, 3, 50, 1}}).classes, ElementsAre(1, kNone));
}

// Column 0 gives 3/4 and 1/4 of its weight 4, column 1 gives 1/3 and 2/3 of its weight 3.
TEST(QuickClassifier, DecidesAsComputedByHand) {
  const std::vector<Trait> traits = {{0, 4.0, 0.0, {0, 4}, {1, 1}, 0.0, 1.0, 1.0},
                                     {1, 3.0, 0.0, {0, 3}, {1, 1}, 0.0, 1.0, 1.0},
                                     {2, 9.0, 0.0, {5, 5}, {1, 1}, 0.0, 1.0, 1.0}};
  const Model model = ModelOf(traits, Model::SORT_DELTA_AVERAGE_ARITHMETIC);
  // The second vector collects 3 + 1 = 4 for class 0 and 1 + 2 = 3 for class 1; column 2 adds
  // nothing, as its averages are equal. The third gets 2 + 1.49 against 2 + 1.51, too close to
  // decide, and its weights become zero. The first has four values for three traits.
  const Decided decided(model, {{1, 2, 5, 0}, {1, 2, 5}, {2, 1.51, 5}});
  EXPECT_THAT(decided.classes, ElementsAre(kNone, 0, kNone));
  EXPECT_THAT(decided.results[1]->Get_ClassificationWeightsPerClass(),
              Pointwise(DoubleNear(1e-15), {4.0 / 7.0, 3.0 / 7.0}));
  EXPECT_THAT(decided.results[2]->Get_ClassificationWeightsPerClass(), ElementsAre(0, 0));
  EXPECT_EQ(decided.unclassified, 2u);
  EXPECT_EQ(Decided(model, {{1, 2, 5, 0}}).error, 3620);
  // With best columns given, the vector of four values is accepted, and column 1 alone decides for
  // class 1.
  EXPECT_THAT(Decided(ModelOf(traits, model.GetSortMode(), {1}), {{1, 2, 5, 0}}).classes,
              ElementsAre(1));
}

TEST(QuickClassifier, ADocumentKeepsTheBestColumnsAndHugeValues) {
  CQTXError::ERRORCODES error;
  const Model model = ModelOf({{0, 1e308, 0.0, {0, 4}, {1, 1}, 0.0, 1e-60, 1.0},
                               {1, 0.0, 0.0, {0, 4}, {1, 1}, 0.0, 1e-15, 1.0},
                               {2, 0.0, 0.0, {0, 4}, {1, 1}, 0.0, 1e-15, 1.0}},
                              Model::SORT_PVALUE_TTA);
  const CClassificationModel stored = WrittenAndRead(model, error);
  // Column 0 speaks for class 0 and the other two for class 1. Class 0 wins only if the p-value of
  // 1e-60 keeps its greater weight; with equal weights it would lose by one to two.
  EXPECT_THAT(Decided(stored, {{0.0, 4.0, 4.0}}).classes, ElementsAre(0));
  const Trait read = static_cast<const Model*>(stored.Get_MethodModel())->GetTraitsData()[0];
  EXPECT_EQ(read.GetDeltaAverageArithmetic(), 1e308);

  CMarkupSTL document;
  document.AddElem("ROOT");
  Trait().GetAsXML(document);
  EXPECT_THAT(document.GetDoc(), HasSubstr("<INDEX>-1</INDEX>"));
}

TEST(QuickClassifier, RefusesDocumentsWhoseTraitsDoNotFit) {
  const Trait ofTwo(0, 1.0, 0.0, {0, 4}, {1, 1}, 0.0, 0.5, 0.5);
  const Trait ofOne(1, 1.0, 0.0, {0}, {1}, 0.0, 0.5, 0.5);
  const Model::ESortMode mode = Model::SORT_PVALUE_TTA;
  // In turn: no traits, a trait without values, traits for different numbers of classes, and a
  // best column beyond the single trait. Reading and direct classification must both refuse each.
  for (const Model& model : {Model(), ModelOf({Trait()}, mode), ModelOf({ofTwo, ofOne}, mode),
                             ModelOf({ofTwo}, mode, {0, 1})}) {
    CQTXError::ERRORCODES error;
    WrittenAndRead(model, error);
    EXPECT_EQ(error, CQTXError::CCLASSIFICATION_XML_ELEMENT_MISSING);
    EXPECT_EQ(Decided(model, {{1.0, 1.0}}).error, 3620);
  }
}

}  // namespace
}  // namespace ZELM::QTX
