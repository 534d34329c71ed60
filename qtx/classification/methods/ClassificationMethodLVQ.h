#pragma once

#include <iosfwd>
#include <vector>

#include "qtx/classification/ClassificationDataContainer.h"
#include "qtx/classification/methods/ClassificationLVQCodebook.h"
#include "qtx/classification/methods/ClassificationMethod.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"

namespace ZELM::QTX {

// Bases for a host that brings its own rule of learning vector quantisation (LVQ). The library has
// none: the three classes are abstract, and CClassification does not know them.

// The settings of a training.
class CClassificationMethodParameterLVQ : public CClassificationMethodParameter {
 public:
  static constexpr double kDefaultAlphaCorrectLabel = 0.01;
  static constexpr double kDefaultAlphaInCorrectLabel = 0.05;
  static constexpr double kDefaultDelta = 0.005;
  static constexpr unsigned int kDefaultPredictionTimeInterval = 1;

  // The first learning rates for a prototype of the right and of a wrong class, 0.01 and 0.05 by
  // default, and the step by which they fall, 0.005 by default.
  void SetAnnealingInitWeightVectorLearningAlphaCorrectLabel(const double& rate) {
    m_alphaCorrect = rate;
  }
  double GetAnnealingInitWeightVectorLearningAlphaCorrectLabel() const { return m_alphaCorrect; }
  void SetAnnealingInitWeightVectorLearningAlphaInCorrectLabel(const double& rate) {
    m_alphaIncorrect = rate;
  }
  double GetAnnealingInitWeightVectorLearningAlphaInCorrectLabel() const {
    return m_alphaIncorrect;
  }
  void SetAnnealingDeltaWeightVectorLearning(const double& step) { m_delta = step; }
  double GetAnnealingDeltaWeightVectorLearning() const { return m_delta; }

  // Whether, and at which interval, the prediction is tested during a training; by default after
  // every cycle.
  void SetPredicitionTimeInterval(unsigned int interval) { m_interval = interval; }
  unsigned int GetPredictionTimeInterval() const { return m_interval; }
  void SetUsePredictionTimeInterval(bool use) { m_useInterval = use; }
  bool GetUsePredictionTimeInterval() const { return m_useInterval; }

  // 0 by default.
  void SetNumberOfTrainingCycles(const unsigned int& cycles) { m_cycles = cycles; }
  unsigned int GetNumberOfTrainingCycles() const { return m_cycles; }

 private:
  double m_alphaIncorrect = kDefaultAlphaInCorrectLabel;
  double m_alphaCorrect = kDefaultAlphaCorrectLabel;
  double m_delta = kDefaultDelta;
  unsigned int m_interval = kDefaultPredictionTimeInterval;
  bool m_useInterval = true;
  unsigned int m_cycles = 0;
};

// The prototypes that a training leaves behind.
class CClassificationModelMethodLVQ : public CClassificationModelMethod {
 public:
  using Codebook = CClassificationLVQCodebook<double, int>;

  void GetAsXML(CMarkupSTL& document) const override = 0;

  Codebook GetLVQCodebook() const { return m_codebook; }
  void SetLVQCodebook(Codebook codebook) { m_codebook = codebook; }

 private:
  Codebook m_codebook;
};

// The training.
class CClassificationMethodLVQ : public CClassificationMethod {
 public:
  using Matrix = LVQMatrix<double>;

  // Makes every vector a row of `training`, class after class, and appends its class to the labels.
  // The first vector gives the number of columns; others are cut, or filled with zeros. `test` gets
  // as many columns and no rows.
  virtual void PrepareLVQData(const CClassificationDataContainer::Data& classes, Matrix& training,
                              Matrix& test, std::vector<unsigned int>& labels) const;
};

// A number from `lowest` up to, but without, lowest + width, in 32768 steps. It comes from rand().
double UniformRandom(double lowest, double width);

// Gives `count` weights of 1/count plus a random part below `scale`, and divides them by their sum.
void RandomWeightVector(LVQVector<double>& weights, unsigned int count, double scale);

// The class of every vector, class after class.
LVQVector<int> LabelsFromContainer(const CClassificationDataContainer& data);

// A line such as "1,2,3 0" for each row: its first values and its label. Nothing is written unless
// there is one label for each row.
void PrintLabelledMatrix(std::ostream& stream, const CClassificationMethodLVQ::Matrix& rows,
                         const LVQVector<int>& labels, unsigned int columns);

}  // namespace ZELM::QTX
