#pragma once

#include <vector>

#include "qtx/kirn/internal/KirnSettings.h"
#include "qtx/kirn/internal/detect/RecordsByMass.h"

// A sample with isotope-coded (ICAT) labels shows each compound several times, at known distances.
// The lists of records here are in the order of their masses.

namespace ZELM::QTX::internal {

inline constexpr double kLabelTolerance = 0.2;  // in m/z

// Whether a record of higher signal-to-noise ratio lies at one of the distances, on either side.
// With multiplexing the distances between any two labels count as well.
bool PeakHasICATPartner(const tagKirnFinderResult& record, const RecordsByMass& others,
                        const LabelSettings& labels);

// For the unlabelled form and each label, the position of its record or -1.
using LabelFamily = std::vector<int>;

// The families in which, beside one member, at least the strong count of members (and one at least)
// reach the threshold. None is part of another.
std::vector<LabelFamily> MatchLabelPatterns(const KirnRecords& records, const LabelSettings& labels,
                                            double threshSN);

// Appends a moved copy of a record for each partner that it lacks inside the data. The refit then
// finds how high the partner really is.
void AddLabelledPartners(KirnRecords& records, const LabelSettings& labels, double threshSN,
                         const CCalibrator& calibrator, int points);

// Notes in each record that has heavier partners their intensities and areas.
void CalcIntensitiesAreasICATPatterns(KirnRecords& records, const std::vector<double>& distances);

// Sets HasLargerICATPartner: with multiplexing for all members of a family with enough strong ones.
void MarkLargerICATPartners(KirnRecords& records, const LabelSettings& labels, double threshSN);

}  // namespace ZELM::QTX::internal
