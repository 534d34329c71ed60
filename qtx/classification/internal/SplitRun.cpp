/*
 * Scores a classifier on held-out data, for example in cross-validation. MakeSplit() turns lists
 * of samples into spectra, views and calibrators for both sides of a split; after a model has been
 * trained elsewhere, EvaluateTestParts() classifies the test side class by class and adds to the
 * decision tables and totals. ReportRates() turns the totals of the splits evaluated so far into
 * shares, so it belongs at the end. The tables live in the caller's vectors and are reached
 * through spans, and their last column, numbered m_unclassified, moves right when a model knows
 * more classes.
 */
#include "qtx/classification/internal/SplitRun.h"

#include <algorithm>
#include <ranges>
#include <string>

#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/spectraseq/SequenceViews.h"

namespace ZELM::QTX::internal {
namespace {

using ERRORCODES = CQTXError::ERRORCODES;

constexpr const char* kSeparator =
    " ****************************************************************\n";

// Adds one table for each class, with a row for each spectrum or sample and a column for each
// class plus one for unclassified: {3, 2} gives a 3x3 and a 2x3 table of zeros. The span points
// into the vector's storage, so the vector must not grow while the span is in use. That is why it
// is taken after the last append.
std::span<IndexLists> AppendTables(const Indices& rowsPerClass, SplitRun::Decisions& tables) {
  for (const unsigned int rows : rowsPerClass) {
    tables.emplace_back(rows, Indices(rowsPerClass.size() + 1));
  }
  return std::span(tables).last(rowsPerClass.size());
}

}  // namespace

// Spectra are numbered within their class, so each is checked against the count of its own class.
// Without measurements there is nothing to check and the answer is true.
bool LabelledSpectra::HasValidMeasurements() const {
  for (std::size_t c = 0; c < measurements.size(); ++c) {
    for (const unsigned int spectrum : measurements[c] | std::views::join) {
      if (spectrum >= spectraPerClass[c]) return false;
    }
  }
  return true;
}

Indices LabelledSpectra::SamplesPerClass() const {
  if (measurements.empty()) return spectraPerClass;
  Indices counts;
  for (const IndexLists& samples : measurements) counts.push_back(samples.size());
  return counts;
}

// Fills the lists class by class in step, so that index c means the same class in samples,
// spectra, views and calibrators. After an error the part is left half filled.
ERRORCODES LabelledSpectra::Select(const IndexLists& samples, SplitPart& part) const {
  part = {};
  part.samples = samples;
  for (std::size_t c = 0; c < classes.size(); ++c) {
    Indices& spectra = part.spectra.emplace_back();
    for (const unsigned int sample : samples[c]) {
      if (measurements.empty()) {
        spectra.push_back(sample);
      } else {
        // A sample brings its spectra along in one run, in the order of the measurement.
        // VoteOnSamples() relies on this order to hand the results back to their samples.
        std::ranges::copy(measurements[c][sample], std::back_inserter(spectra));
      }
    }

    ERRORCODES error;
    auto view = std::make_unique<CPartitionSSA>(classes[c], error);
    if (error == CQTXError::QTX_OK) error = view->Set_Indices(spectra);
    if (error != CQTXError::QTX_OK) return error;
    part.views.push_back(std::move(view));

    std::vector<CCalibrator>& chosen = part.calibrators.emplace_back();
    // The empty list added above stays in place for a class without a full set of calibrators,
    // which keeps the later classes at their index.
    if (calibrators.empty() || calibrators[c].size() != spectraPerClass[c]) continue;
    for (const unsigned int spectrum : spectra) chosen.push_back(calibrators[c].at(spectrum));
  }
  return CQTXError::QTX_OK;
}

SplitRun::SplitRun(const LabelledSpectra& data, Decisions& ofSpectra, Decisions& ofSamples,
                   std::ostream* log)
    : m_data(data),
      m_unclassified(data.classes.size()),
      m_outcomes(data.classes.size()),
      m_log(log) {
  // Samples get tables of their own only when they differ from spectra; otherwise m_ofSamples
  // stays an empty span.
  m_ofSpectra = AppendTables(data.spectraPerClass, ofSpectra);
  if (!data.measurements.empty()) m_ofSamples = AppendTables(data.SamplesPerClass(), ofSamples);
}

ERRORCODES SplitRun::MakeSplit(const IndexLists& training, const IndexLists& test,
                               Split& split) const {
  ERRORCODES error = m_data.Select(training, split.training);
  if (error == CQTXError::QTX_OK) error = m_data.Select(test, split.test);
  if (error == CQTXError::QTX_OK && m_log) {
    m_log << kSeparator;
    PrintPart("Training", split.training);
    PrintPart("Test", split.test);
    m_log << kSeparator;
  }
  return error;
}

void SplitRun::PrintPart(const char* name, const SplitPart& part) const {
  for (std::size_t c = 0; c < part.samples.size(); ++c) {
    m_log << name << c << ": ";
    for (const unsigned int sample : part.samples[c]) {
      m_log << sample << " ";
      if (!m_data.measurements.empty()) {
        m_log << "(" << TextOf(m_data.measurements[c][sample]) << ") ";
      }
    }
    m_log << std::endl;
  }
}

ERRORCODES SplitRun::EvaluateTestParts(const CClassificationModel& model, const Split& split,
                                       bool recalibrate, const LongOperation& operation) {
  MakeRoomForClasses(model.Get_NumberOfClasses());
  double done = 0.8;
  // Each class gets two equal steps of the last fifth: with two classes a step is 0.05, so class 0
  // prepares from 0.80 to 0.85 and decides up to 0.90. A skipped class does not move the progress
  // on.
  const double step = (1.0 - done) / (2.0 * m_outcomes.size());
  for (unsigned int c = 0; c < m_outcomes.size(); ++c) {
    if (split.training.spectra[c].empty() || split.test.spectra[c].empty()) continue;
    CProgressEvent preparing = operation.Part(done, done + step);
    CProgressEvent deciding = operation.Part(done + step, done + 2.0 * step);
    done += 2.0 * step;

    CClassificationModel::Rows rows;
    ERRORCODES error =
        model.PrepareData(split.test.views[c].get(), recalibrate, rows, nullptr,
                          &split.test.calibrators[c], &preparing, operation.Request());
    if (error != CQTXError::QTX_OK) return error;
    Results results;
    Indices counts;
    unsigned int unclassified = 0;
    error = model.Classify(rows, results, counts, unclassified, &deciding, operation.Request());
    if (error != CQTXError::QTX_OK) return error;
    // Count() pairs result i with test spectrum i, which needs exactly one result for each
    // spectrum.
    if (results.size() != split.test.spectra[c].size()) return CQTXError::CCLASSIFICATION_INTERNAL;
    MakeRoomForClasses(counts.size());  // a stored model may know more classes than it says
    Count(c, split.test, results);
  }
  return CQTXError::QTX_OK;
}

// Widens this run's tables and never narrows them. New columns go in before the last one, so
// earlier unclassified counts stay last: with two classes known, the row {5, 1, 2} becomes {5, 1,
// 0, 0, 2} for a count of 4. m_unclassified must change together with the rows, since it is the
// number of that last column.
void SplitRun::MakeRoomForClasses(unsigned int count) {
  if (count <= m_unclassified) return;
  for (const auto tables : {m_ofSpectra, m_ofSamples}) {
    for (Indices& row : tables | std::views::join) {
      row.insert(row.end() - 1, count - m_unclassified, 0);
    }
  }
  m_unclassified = count;
}

// Enters the test results of true class c. The table of spectra is filled in any case, but the
// totals count samples when there are measurements, because the votes then replace the decisions
// on single spectra.
void SplitRun::Count(unsigned int c, const SplitPart& test, const Results& results) {
  Indices decisions, wrongSpectra, wrongSamples;
  for (std::size_t i = 0; i < results.size(); ++i) {
    const unsigned int decision = decisions.emplace_back(DecisionOf(*results[i]));
    // at() throws for a class beyond the columns. This also covers VoteOnSamples(), which uses the
    // same decisions unchecked afterwards.
    ++m_ofSpectra[c][test.spectra[c][i]].at(decision);
    if (decision != c && decision != m_unclassified) wrongSpectra.push_back(test.spectra[c][i]);
  }
  if (!m_data.measurements.empty()) decisions = VoteOnSamples(c, test.samples[c], results);

  const auto correct = std::ranges::count(decisions, c);
  const auto unclassified = std::ranges::count(decisions, m_unclassified);
  const auto wrong = std::ssize(decisions) - correct - unclassified;
  m_outcomes[c].correct += correct;
  m_outcomes[c].wrong += wrong;
  m_outcomes[c].unclassified += unclassified;

  m_log << "Correct_Class_" << c << ": " << correct << " Wrong_Class_" << c << ": " << wrong
        << " Unclassified_Class_" << c << ": " << unclassified << std::endl;
  m_log << "WrongSpectra Class_" << c << " " << TextOf(wrongSpectra) << std::endl;
  if (m_data.measurements.empty()) return;
  for (std::size_t s = 0; s < decisions.size(); ++s) {
    // Unclassified samples are listed here too, whereas wrongSpectra leaves unclassified spectra
    // out.
    if (decisions[s] != c) wrongSamples.push_back(test.samples[c][s]);
  }
  m_log << "WrongSamples Class_" << c << " " << TextOf(wrongSamples) << std::endl;
}

// The results are those of the samples' spectra, one sample after the other.
Indices SplitRun::VoteOnSamples(unsigned int c, const Indices& samples, const Results& results) {
  Indices decisions;
  auto result = results.begin();
  for (const unsigned int sample : samples) {
    const std::size_t voters = m_data.measurements[c][sample].size();
    // One counter for each class and a last one for unclassified spectra, which vote like a class
    // of their own.
    Indices votes(m_unclassified + 1);
    for (std::size_t i = 0; i < voters; ++i) ++votes[DecisionOf(**result++)];
    const auto most = std::ranges::max_element(votes);
    // A shared maximum decides nothing: {2, 1, 0} gives class 0, but {2, 2, 0} gives unclassified.
    // A sample without spectra has only zeros, which is a tie as well.
    const bool isTie = std::ranges::count(votes, *most) > 1;
    const unsigned int decision = isTie ? m_unclassified : most - votes.begin();
    decisions.push_back(decision);
    ++m_ofSamples[c][sample][decision];

    m_log << " Sample " << sample << ": correct= " << votes[c]
          << " Wrong= " << voters - votes[c] - votes.back() << " Unclassified= " << votes.back()
          << " PredictedClass= " << (decision == m_unclassified ? -1 : static_cast<int>(decision))
          << std::endl;
  }
  return decisions;
}

void SplitRun::ReportRates(std::vector<double>& correct, std::vector<double>& wrong,
                           std::vector<double>& unclassified) const {
  m_log << kSeparator;
  for (std::size_t c = 0; c < m_outcomes.size(); ++c) {
    m_log << " classific_crossv: Class " << c << ": correct= " << m_outcomes[c].correct
          << "  Wrong= " << m_outcomes[c].wrong << "  Unclassified= " << m_outcomes[c].unclassified
          << std::endl;
  }
  m_log << kSeparator;

  for (auto* rates : {&correct, &wrong, &unclassified}) rates->resize(m_outcomes.size());
  for (std::size_t c = 0; c < m_outcomes.size(); ++c) {
    const Outcomes& outcomes = m_outcomes[c];
    // The sum is held as a double so that the divisions below are not integer ones: 8 correct, 1
    // wrong and 1 unclassified give 0.8, 0.1 and 0.1. A class that was never tested divides zero
    // by zero and gets NaN.
    const double tested = outcomes.correct + outcomes.wrong + outcomes.unclassified;
    correct[c] = outcomes.correct / tested;
    wrong[c] = outcomes.wrong / tested;
    unclassified[c] = outcomes.unclassified / tested;
    m_log << " Class " << c << ": correct= " << 100.0 * correct[c]
          << " %  Wrong= " << 100.0 * wrong[c] << " %  Unclassified= " << 100.0 * unclassified[c]
          << " %" << std::endl;
  }
}

// The chosen columns are used as window numbers of the area preparation. Split 3 writes all
// windows to AllPeaks_3.dat and, when a genetic algorithm chose columns, those windows to
// Peaks_3.dat.
void WriteModelReport(const CClassificationModel& model, unsigned int splitNumber,
                      const Report& log) {
  Indices chosen;
  const CClassificationModelMethod* method = model.Get_MethodModel();
  if (method != nullptr && method->GetClassID() == CClassificationModelMethod::MODEL_GA) {
    chosen = method->Get_BestColumns();
    std::ranges::sort(chosen);
    log << "Model: " << TextOf(chosen) << std::endl;
  }
  const auto* area =
      dynamic_cast<const CClassificationModelPrepArea*>(model.Get_PreparationModel());
  if (area == nullptr) return;

  const std::vector<double>& starts = area->Get_StartMasses();
  const std::vector<double>& ends = area->Get_EndMasses();
  // Only windows with both a start and an end are written, and the same limit guards the chosen
  // columns further down.
  const std::size_t count = std::min(starts.size(), ends.size());
  const std::string ending = "Peaks_" + std::to_string(splitNumber) + ".dat";
  WriteDump(("All" + ending).c_str(), [&](std::ostream& file) {
    file.precision(6);
    for (std::size_t i = 0; i < count; ++i) {
      file << i << "  " << starts[i] << "  " << ends[i] << "  " << (starts[i] + ends[i]) * 0.5
           << '\n';
    }
  });
  if (chosen.empty()) return;
  WriteDump(ending.c_str(), [&](std::ostream& file) {
    file.precision(6);
    for (const unsigned int i : chosen) {
      if (i >= count) continue;
      file << "Index " << i << "Peak from " << starts[i] << " to " << ends[i] << " at approx. "
           << (starts[i] + ends[i]) * 0.5 << '\n';
    }
  });
}

}  // namespace ZELM::QTX::internal
