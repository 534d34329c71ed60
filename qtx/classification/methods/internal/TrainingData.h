#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/classification/ClassificationDataContainer.h"
#include "qtx/classification/clustering/internal/Verdicts.h"
#include "qtx/classification/internal/Report.h"
#include "qtx/classification/methods/ClassificationModelMethod.h"

namespace ZELM::QTX::internal {

// What all trainings do with their data.

using ClassVectors = CClassificationDataContainer::Data;

// The length of all vectors; none when they differ or there are no vectors.
std::optional<std::size_t> FeatureCountOf(const ClassVectors& classes);

// Whether there are two classes or more, all with vectors of one length above 0.
bool AreClassesComplete(const ClassVectors& classes);

// Class after class.
std::vector<std::vector<double>> AllVectorsOf(const ClassVectors& classes);

// The values of one feature, in a list for each class.
void GatherColumn(const ClassVectors& classes, std::size_t column,
                  std::vector<std::vector<double>>& samples);

inline bool AreAllBelow(std::span<const unsigned int> columns, std::size_t count) {
  return std::ranges::all_of(columns, [=](unsigned int column) { return column < count; });
}

void SetOutlierStatisticOf(CClassificationModelMethod& model, const ClassVectors& classes);

// The rule that opens a section of a report.
inline constexpr const char* kReportRule = "***********************";

// A line for each class with its counts, and between the two texts how often it was taken for each
// other class.
void PrintConfusion(const Report& report, const Verdicts& verdicts, const char* before,
                    const char* after);

// A list as "[1,2,3]", under its heading.
void PrintFixedIndices(const Report& report, std::span<const unsigned int> indices);

}  // namespace ZELM::QTX::internal
