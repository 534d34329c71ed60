/*
 * Produces the splits of a cross-validation on demand, by one of two ways. Leave one out and
 * k-fold lay all samples out in m_order and cut it into consecutive folds, while leave n out draws
 * a new test part for each split. In both cases the training part is whatever the test part lacks.
 * m_splitsLeft counts down to the end of the sequence, and a new parameter or new class sizes set
 * it to zero, so GetFirstPartition() must come next.
 */
#include "qtx/classification/internal/Crossvalidation.h"

#include <algorithm>
#include <cstdint>
#include <numeric>

namespace ZELM::QTX {
namespace {

// The indices below `size` that an ascending list lacks.
std::vector<unsigned int> Complement(const std::vector<unsigned int>& list, unsigned int size) {
  // One pass with a single iterator is enough because the list ascends. In an unsorted list {2, 0}
  // the iterator would wait at 2, and 0 would wrongly count as missing.
  std::vector<unsigned int> others;
  auto next = list.begin();
  for (unsigned int i = 0; i < size; ++i) {
    if (next != list.end() && *next == i) {
      ++next;
    } else {
      others.push_back(i);
    }
  }
  return others;
}

unsigned int PercentOf(unsigned int total, double percent) {
  // Adding 0.5 before the cut rounds halves up: 25 percent of 30 is 7.5 and gives 8.
  return static_cast<unsigned int>(percent * total / 100.0 + 0.5);
}

}  // namespace

void CCrossvalidation::SetParameter(const CCrossvalidationParameter& parameter) {
  m_parameter = parameter;
  m_splitsLeft = 0;
}

void CCrossvalidation::SetClassSizes(std::vector<unsigned int> sizes) {
  m_Sizes = std::move(sizes);
  m_total = std::accumulate(m_Sizes.begin(), m_Sizes.end(), 0u);
  m_splitsLeft = 0;
}

unsigned int CCrossvalidation::GetNumberOfIterations() const {
  return m_parameter.Is_Leave_1_Out() ? m_total : m_parameter.Get_NumberOfIterations();
}

bool CCrossvalidation::GetFirstPartition(IndexLists& training, IndexLists& test) {
  if (!CanSplit()) return false;
  if (m_parameter.Is_Leave_1_Out()) m_order = AllSamples();
  // This may lower the number of folds, so it has to run before the splits are counted.
  if (m_parameter.Is_K_Fold()) AssignFolds();
  m_splitsLeft = GetNumberOfIterations();
  return GetNextPartition(training, test);
}

bool CCrossvalidation::GetNextPartition(IndexLists& training, IndexLists& test) {
  if (m_splitsLeft == 0) return false;
  // Numbers the splits from 0 upwards: with 5 iterations, 5 left gives split 0 and 4 left gives
  // split 1.
  const unsigned int split = GetNumberOfIterations() - m_splitsLeft--;
  test = m_parameter.Is_Leave_N_Out() ? DrawTestPart() : TestPartOfFold(split);
  training.clear();
  for (std::size_t c = 0; c < m_Sizes.size(); ++c) {
    // Folds and draws come in random order, but Complement() needs ascending indices.
    std::ranges::sort(test[c]);
    training.push_back(Complement(test[c], m_Sizes[c]));
  }
  return true;
}

bool CCrossvalidation::CanSplit() const {
  // The test for no classes comes first, since the minimum of an empty range is undefined.
  if (m_Sizes.empty() || std::ranges::min(m_Sizes) < 2) return false;
  if (m_parameter.Is_Leave_1_Out()) return true;
  const unsigned int fewestIterations = m_parameter.Is_K_Fold() ? 2 : 1;
  return m_random != nullptr && m_parameter.Get_NumberOfIterations() >= fewestIterations;
}

std::vector<CCrossvalidation::Sample> CCrossvalidation::AllSamples() const {
  std::vector<Sample> samples;
  for (unsigned int c = 0; c < m_Sizes.size(); ++c) {
    for (unsigned int i = 0; i < m_Sizes[c]; ++i) samples.push_back({c, i});
  }
  return samples;
}

// Inserting each sample at a random position makes all orders equally likely.
void CCrossvalidation::AssignFolds() {
  m_order.clear();
  for (const Sample& sample : AllSamples()) {
    const auto length = static_cast<unsigned int>(m_order.size());
    // The position may equal length, which appends the sample. The first sample has only one place
    // to go and needs no random number.
    const unsigned int position = length == 0 ? 0 : m_random->GetRandom(0u, length);
    m_order.insert(m_order.begin() + position, sample);
  }
  // More folds than samples would leave some folds empty. Ten folds for four samples become four,
  // and GetNumberOfIterations() then reports four.
  m_parameter.Set_K_Fold_CrossValidation(std::min(m_parameter.Get_NumberOfIterations(), m_total));
}

// The first folds take the samples that are left over by the division.
CCrossvalidation::IndexLists CCrossvalidation::TestPartOfFold(unsigned int fold) const {
  const unsigned int folds = GetNumberOfIterations();
  const auto startOf = [&](unsigned int f) {
    // Ten samples in 3 folds start at 0, 4 and 7, and the start of fold 3 is 10, the end. With as
    // many folds as samples, fold f holds just sample f.
    return f * (m_total / folds) + std::min(f, m_total % folds);
  };
  IndexLists test(m_Sizes.size());
  for (unsigned int k = startOf(fold); k < startOf(fold + 1); ++k) {
    test[m_order[k].classIndex].push_back(m_order[k].index);
  }
  return test;
}

unsigned int CCrossvalidation::CountLeaveOuts() const {
  constexpr double kUsualPercent = 10.0;
  unsigned int count = 0;
  if (!m_parameter.Get_FixedNumberOfLeaveOuts(count)) {
    count = PercentOf(m_total, m_parameter.Get_RelativeNumberOfLeaveOuts());
  }
  // At least one sample must be drawn and at least two must remain; otherwise the usual percentage
  // applies. Of 30 samples, 28 is accepted and 29 is not. The sum is taken in 64 bits so that the
  // largest unsigned count does not wrap to 0.
  if (count > 0 && std::uint64_t{count} + 1 < m_total) return count;
  return std::max(PercentOf(m_total, kUsualPercent), 1u);
}

// The last sample of a class stays in the training, and a draw that hits it is lost.
CCrossvalidation::IndexLists CCrossvalidation::DrawTestPart() {
  IndexLists left;
  for (const unsigned int size : m_Sizes) left.push_back(Complement({}, size));
  IndexLists test(m_Sizes.size());
  const unsigned int draws = CountLeaveOuts();
  for (unsigned int draw = 0; draw < draws; ++draw) {
    // Each earlier draw removed at most one sample, so the position stays within those left. It
    // counts through all classes: with 2 and 10 left, position 5 is entry 3 of the second class.
    std::size_t position = m_random->GetRandom(0u, m_total - draw - 1);
    std::size_t c = 0;
    while (position >= left[c].size()) position -= left[c++].size();
    // A lost draw is not repeated, so the test part can be smaller than CountLeaveOuts() says.
    if (left[c].size() < 2) continue;
    test[c].push_back(left[c][position]);
    left[c].erase(left[c].begin() + position);
  }
  return test;
}

}  // namespace ZELM::QTX
