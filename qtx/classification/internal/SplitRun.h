#pragma once

#include <memory>
#include <span>
#include <vector>

#include "qtx/classification/ClassificationCrossValidation.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/foundation/internal/LongOperation.h"

namespace ZELM::QTX::internal {

using Indices = std::vector<unsigned int>;
using IndexLists = std::vector<Indices>;  // one list for each class

// One side of a split.
struct SplitPart {
  IndexLists samples;
  IndexLists spectra;                                           // of these samples, in their order
  std::vector<std::unique_ptr<const ISpectraSeqAccess>> views;  // of these spectra
  CClassification::CalibratorTable calibrators;  // of these spectra; empty lists when unknown
};

struct Split {
  SplitPart training, test;
};

// The labelled spectra of a run. Without measurements, every spectrum is a sample.
struct LabelledSpectra {
  // Whether the measurements name only spectra that exist.
  bool HasValidMeasurements() const;
  Indices SamplesPerClass() const;
  CQTXError::ERRORCODES Select(const IndexLists& samples, SplitPart& part) const;

  const std::vector<const ISpectraSeqAccess*>& classes;
  const Indices& spectraPerClass;
  const CClassificationCrossValidation::Measurements& measurements;  // none, or for every class
  const CClassification::CalibratorTable& calibrators;               // none, or for every spectrum
};

// Tests the splits that it is given, counts the decisions and reports them.
class SplitRun {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Decisions = CClassificationCrossValidation::Decisions;

  // Appends the tables that it counts in.
  SplitRun(const LabelledSpectra& data, Decisions& ofSpectra, Decisions& ofSamples,
           std::ostream* log);

  // Selects the samples and reports them.
  ERRORCODES MakeSplit(const IndexLists& training, const IndexLists& test, Split& split) const;

  // Takes the last fifth of the operation.
  ERRORCODES EvaluateTestParts(const CClassificationModel& model, const Split& split,
                               bool recalibrate, const LongOperation& operation);

  void ReportRates(std::vector<double>& correct, std::vector<double>& wrong,
                   std::vector<double>& unclassified) const;

 private:
  using Results = CClassificationModel::Results;

  struct Outcomes {
    unsigned int correct = 0, wrong = 0, unclassified = 0;
  };

  // A decision is a class, or m_unclassified: the last column of the tables.
  unsigned int DecisionOf(const CClassificationResult& result) const {
    return result.Get_IsClassified() ? result.Get_Class() : m_unclassified;
  }
  void MakeRoomForClasses(unsigned int count);
  void Count(unsigned int c, const SplitPart& test, const Results& results);
  Indices VoteOnSamples(unsigned int c, const Indices& samples, const Results& results);
  void PrintPart(const char* name, const SplitPart& part) const;

  const LabelledSpectra& m_data;
  std::span<IndexLists> m_ofSpectra, m_ofSamples;
  unsigned int m_unclassified;
  std::vector<Outcomes> m_outcomes;  // of every class
  Report m_log;
};

// Names the columns that a genetic algorithm has chosen, and writes the windows of an area
// preparation into files of the working directory.
void WriteModelReport(const CClassificationModel& model, unsigned int splitNumber,
                      const Report& log);

}  // namespace ZELM::QTX::internal
