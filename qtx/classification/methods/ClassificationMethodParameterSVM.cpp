/*
 * Compares, copies and prints the settings of the linear and the kernel machine. Both printers
 * start with the same heading and share the lines for K and sigma; each then adds its own choices
 * and passes the stream on to the clustering or kernel it holds. Both comparisons give the two
 * constants a small tolerance and take the enumerators exactly.
 */
#include "qtx/classification/methods/ClassificationMethodParameterSVM.h"

#include <ostream>
#include <tuple>

#include "qtx/classification/methods/internal/TrainingData.h"
#include "qtx/foundation/internal/NumberText.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using Linear = CClassificationMethodParameterSVMLinear;
using Kernelized = CClassificationMethodParameterSVMKernelized;

constexpr const char* kHeading = "\nMethod Parameters for SVM:\n";

// The text of an enumerator that counts from 0.
const char* TextOf(int value, std::initializer_list<const char*> texts, const char* ofOthers) {
  // The range check covers numbers cast to an enumerator: with two texts, 0 and 1 pick one, while
  // 7 or -1 gives ofOthers.
  return value >= 0 && value < std::ssize(texts) ? texts.begin()[value] : ofOthers;
}

void PrintConstants(std::ostream& stream, double k, double sigma) {
  // Two decimals hide small costs: a K of 0.004 reads 0.00, as the automatic one does.
  stream << "\tK: " << FormatFixed(k, 2) << "\n\tSigma: " << FormatFixed(sigma, 2) << "\n";
}

// Prints only the counts that matter to the chosen method. With directions, BEST_COLUMNS shows
// both counts, TRANSFORMED_DATA only the directions and SVM_CLASSIFIER neither. Significance
// scores show the columns whatever the basis.
void PrintBasis(std::ostream& stream, const Linear& parameter) {
  const Linear::E_KORVANT_BASIS_OF_CLUSTERING basis = parameter.Get_BasisOfClustering();
  const bool hasDirections = parameter.Get_TypeOfSVM() == Linear::FIRST_N_DIRECTIONS;
  if (hasDirections) {
    stream << "\t\tBasis: "
           << TextOf(basis, {"transformed data", "best columns", "SVM classifier"}, "undefinded")
           << "\n";
    if (basis == Linear::TRANSFORMED_DATA || basis == Linear::BEST_COLUMNS) {
      stream << "\t\tNumber of Directions: " << parameter.Get_NumberOfDirections() << "\n";
    }
  }
  if (!hasDirections || basis == Linear::BEST_COLUMNS) {
    stream << "\t\tNumber of Columns: " << parameter.Get_NumberOfBestColumns() << "\n";
  }
}

}  // namespace

void Linear::Set_Penalization(const Matrix& penalties) {
  // Only the first row is checked, so {{1, 2}, {}} is stored. A refused matrix leaves earlier
  // penalties and their switch as they were.
  if (penalties.empty() || penalties.front().size() != 2) return;
  m_penalties = penalties;
  m_usePenalties = true;
}

bool Linear::operator==(const Linear& other) const {
  // The tie holds references, so no matrix is copied. Penalties count even while switched off, and
  // so does the order of the fixed indices: {2, 5} differs from {5, 2}.
  const auto exact = [](const Linear& p) {
    return std::tie(p.m_penalties, p.m_useWeighting, p.m_numberOfDirections,
                    p.m_numberOfBestColumns, p.m_type, p.m_basis, p.m_break, p.m_solver,
                    p.m_usePenalties, p.m_fixedIndices);
  };
  // An object equals itself before its values are looked at, even with a NaN constant.
  return this == &other ||
         (AreSameSetting(m_constantK, other.m_constantK) &&
          AreSameSetting(m_constantSigma, other.m_constantSigma) && exact(*this) == exact(other) &&
          AreEqualOrBothMissing(m_clustering, other.m_clustering));
}

void Linear::PrintParameters(std::ostream* const stream) const {
  if (stream == nullptr) return;
  *stream << std::fixed << kHeading << "\tMethod: "
          << TextOf(m_type, {"first n directions", "significance scores"}, "undefined")
          << "\n\tBreak condition: "
          << TextOf(m_break, {"increasing separation value", "fixed number of columns"},
                    "undefined")
          << "\n";
  PrintConstants(*stream, m_constantK, m_constantSigma);
  if (m_usePenalties) *stream << "\t penalization in use\n";
  *stream << "\t Use data point weighting: " << (m_useWeighting ? "true" : "false")
          << "\n\tClassification: \n";
  PrintBasis(*stream, *this);
  *stream << "\t\t Optimizer for SVM problem:\n"
          << TextOf(m_solver,
                    {"\t\tQuadratic problem solver\n", "\t\tSequential minimization optimizer\n"},
                    "");
  if (m_clustering) m_clustering->PrintParameters(stream);
  PrintFixedIndices(Report(stream), m_fixedIndices);
}

// The type is missing from this list, so it takes its initial value instead of the source's. A new
// member must be added here by hand, or copies silently lose it.
Kernelized::CClassificationMethodParameterSVMKernelized(const Kernelized& other)
    : MethodParameterKind(other),
      m_constantK(other.m_constantK),
      m_constantSigma(other.m_constantSigma),
      m_kernel(other.m_kernel) {}

// The type is compared, so a copy of MULTI_CLASS settings does not equal its source.
bool Kernelized::operator==(const Kernelized& other) const {
  return this == &other ||
         (AreSameSetting(m_constantK, other.m_constantK) &&
          AreSameSetting(m_constantSigma, other.m_constantSigma) && m_type == other.m_type &&
          AreEqualOrBothMissing(m_kernel, other.m_kernel));
}

void Kernelized::PrintParameters(std::ostream* const stream) const {
  if (stream == nullptr) return;
  *stream << std::fixed << kHeading
          << TextOf(m_type,
                    {"\tOptimization: 1 vs rest (all) kernel mode\n",
                     "\tOptimization: multi class SVM\n"},
                    "\tMethod: undefined\n");
  PrintConstants(*stream, m_constantK, m_constantSigma);
  *stream << "\tClassification: \n";
  if (m_kernel) *stream << *m_kernel;
}

}  // namespace ZELM::QTX
