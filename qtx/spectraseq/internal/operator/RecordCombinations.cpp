/*
 * Gathers lines in records of a mass, a weight and sums. BinnedCombination keeps one record for
 * each occupied mass bin and joins neighbours when a result is asked for, while MergedCombination
 * passes the lines of each spectrum to a RecordMerger. Both create records with RecordOf and turn
 * them into columns with ColumnsOf, and these two must agree on how data values are weighted. In a
 * bin the mass is a weighted sum until Result divides it, in a copy, so that adding can continue.
 */
#include "qtx/spectraseq/internal/operator/RecordCombinations.h"

#include <limits>
#include <stdexcept>

#include "qtx/spectraseq/internal/Resampling.h"
#include "qtx/spectraseq/internal/operator/MassGrid.h"

namespace ZELM::QTX {

CAverageData& CAverageData::operator+=(const CAverageData& other) {
  // Missing data values count as zeros, so a newly made record can take in any other.
  if (m_vData.size() < other.m_vData.size()) m_vData.resize(other.m_vData.size());
  for (std::size_t d = 0; d < other.m_vData.size(); ++d) m_vData[d] += other.m_vData[d];
  m_dCount += other.m_dCount;
  m_dSumIntensity += other.m_dSumIntensity;
  m_dSumScaling += other.m_dSumScaling;
  return *this;
}

namespace internal {
namespace {

// Point k of a spectrum. A plain sum leaves its data values unweighted.
RecordMerger::Line RecordOf(const CheckedSpectrum& spectrum, std::size_t k, bool isWeighted,
                            AlgorithmMode algorithm) {
  const double intensity = spectrum.scaling * spectrum.y[k];
  // The weight is the absolute intensity, so that negative lines cannot cancel positive ones in a
  // mean mass. The sum of intensities keeps the sign.
  RecordMerger::Line line{spectrum.x[k],
                          isWeighted ? std::abs(intensity) : 1.0,
                          {{}, 1.0, intensity, spectrum.scaling}};
  // Otherwise the values are weighted here and divided by the total weight in ColumnsOf. Values of
  // 2 and 6 with weights 30 and 10 add up to 120, and 120 / 40 gives 3.
  const double weightOfData = algorithm == OperatorSettings::SUM ? 1.0 : line.weight;
  for (const std::span<const double> values : spectrum.data)
    line.sums.m_vData.push_back(values[k] * weightOfData);
  return line;
}

PointColumns ColumnsOf(const std::vector<RecordMerger::Line>& lines, std::size_t dataVectors,
                       AlgorithmMode algorithm, double allScalings) {
  const bool isSum = algorithm == OperatorSettings::SUM;
  PointColumns columns(dataVectors);
  for (const auto& [mass, weight, sums] : lines) {
    // Only an average of contributions uses the record's own scalings. For a plain sum this value
    // is not used.
    const double scalings =
        algorithm == OperatorSettings::AVERAGE_OF_CONTRIBUTIONS ? sums.m_dSumScaling : allScalings;
    columns.masses.push_back(mass);
    columns.intensities.push_back(isSum ? sums.m_dSumIntensity
                                        : Averaged(sums.m_dSumIntensity, scalings));
    columns.scalings.push_back(sums.m_dSumScaling);
    columns.weights.push_back(weight);
    columns.counts.push_back(sums.m_dCount);
    for (std::size_t d = 0; d < dataVectors; ++d) {
      const double sum = d < sums.m_vData.size() ? sums.m_vData[d] : 0.0;
      columns.data[d].push_back(isSum ? sum : sum / weight);
    }
  }
  return columns;
}

}  // namespace

BinnedCombination::BinnedCombination(const OperatorSettings& settings, const CheckedSpectrum& first)
    : m_width(WidthOf(settings)),
      m_logStep(std::log1p(m_width.Value())),
      m_lowMass(first.x.front()),
      m_dataVectors(first.data.size()) {
  double highMass = first.x.back();
  m_hasAxis = settings.Get_MZAxis(m_lowMass, highMass);
  // Keeps the origin of a scale that is not absolute at 1 or more, as BinOf does with the masses.
  // It has to be settled before the first call of BinOf.
  if (m_width.GetScale() != MassTolerance::Scale::kAbsolute) m_lowMass = std::max(m_lowMass, 1.0);
  if (m_hasAxis) Cover(0.0, BinOf(highMass));

  MassWindow bounds{m_lowMass, highMass};
  // Without limits in the settings all masses are accepted. The bounds for the calibrator are kept
  // apart because they start from masses of the axis or the first spectrum, not from infinity.
  m_accepted = {-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
  if (settings.Get_StartMass(m_accepted.low)) bounds.low = m_accepted.low;
  if (settings.Get_EndMass(m_accepted.high)) bounds.high = m_accepted.high;
  if (CCalibrator * given; settings.Get_Calibrator(given))
    m_calibrator = WithAxisOver(*given, bounds);
  if (!settings.Get_MeanMassOffset(m_meanMassOffset))
    m_meanMassOffset = EstimateMeanMassOffset(first.x, first.y);
}

double BinnedCombination::BinOf(double mass) const {
  if (m_width.GetScale() != MassTolerance::Scale::kAbsolute) mass = std::max(mass, 1.0);
  // Relative bins have equal ratios, not equal widths. Bin 0 is centred on the lowest mass: with
  // 100 and a relative width of 0.01, 100.4 lies at 0.40 and falls into bin 0, 100.6 at 0.60 and
  // into bin 1. Masses below the lowest can give negative bins.
  const double distance = m_width.GetScale() == MassTolerance::Scale::kRelative
                              ? std::log(mass / m_lowMass) / m_logStep
                              : m_width.Offset(mass, m_lowMass) / m_width.Value();
  return std::floor(distance + 0.5);
}

void BinnedCombination::Cover(double firstBin, double lastBin) {
  const double size = m_recordOfBin.size();
  if (size > 0.0) {
    // The new range is joined with the old one, so no bin is ever dropped.
    firstBin = std::min(firstBin, m_firstBin);
    lastBin = std::max(lastBin, m_firstBin + size - 1.0);
  }
  // A last bin below the first still leaves one bin.
  const double newSize = std::max(lastBin - firstBin, 0.0) + 1.0;
  if (newSize == size) return;
  if (!(newSize < MostAxisPoints(m_linesOfRun)))
    throw std::length_error("The mass axis would have too many bins.");
  const std::size_t inFront = size > 0.0 ? m_firstBin - firstBin : 0.0;
  // Bins hold only the numbers of their records, so growing in front moves these numbers and no
  // record.
  m_recordOfBin.insert(m_recordOfBin.begin(), inFront, kEmpty);
  m_recordOfBin.resize(newSize, kEmpty);
  m_firstBin = firstBin;
}

void BinnedCombination::Add(const CheckedSpectrum& spectrum, SpectrumMode mode,
                            AlgorithmMode algorithm) {
  const std::span<const double> x = spectrum.x;
  // The masses must be ascending. Both limits are inclusive.
  const std::size_t first = std::ranges::lower_bound(x, m_accepted.low) - x.begin();
  const std::size_t end = std::ranges::upper_bound(x, m_accepted.high) - x.begin();
  if (first >= end) return;
  // Counted before Cover, which limits the number of bins by the lines of the run.
  m_linesOfRun += end - first;
  // The ends suffice, since bins ascend with mass. A given axis does not grow.
  if (!m_hasAxis) Cover(BinOf(x[first] - m_meanMassOffset), BinOf(x[end - 1] - m_meanMassOffset));
  const double lastIndex = m_recordOfBin.size() - 1.0;
  for (std::size_t k = first; k < end; ++k) {
    const double index = BinOf(x[k] - m_meanMassOffset) - m_firstBin;
    // On a given axis, lines beyond its ends go into the first or the last bin.
    std::int32_t& number = m_recordOfBin[std::clamp(index, 0.0, lastIndex)];
    if (number == kEmpty) {
      // Records are stored in the order in which their bins are first hit. Only the bins know the
      // order of masses.
      m_records.emplace_back();
      number = m_records.size() - 1;
    }
    const auto line =
        RecordOf(spectrum, k, mode == OperatorSettings::WEIGHTED_BINNED_LINES, algorithm);
    RecordMerger::Line& record = m_records[number];
    if (std::isfinite(line.weight)) {  // else it would take the whole bin with it
      record.mass += line.weight * line.mass;
      record.weight += line.weight;
    }
    record.sums += line.sums;
  }
}

CSpectraSeqFilterResult BinnedCombination::Result(AlgorithmMode algorithm,
                                                  double allScalings) const {
  std::vector<RecordMerger::Line> records = m_records;
  // Lines at 100.0 and 100.4 with weights 30 and 10 have gathered 4004, which gives 100.1.
  for (RecordMerger::Line& record : records) record.mass /= record.weight;
  // Lines on either side of a bin border are in different records however close they are, so the
  // records are passed on in order of bins to be joined.
  const auto lines =
      RecordMerger(m_width).JoinNeighbours(m_recordOfBin.size(), [&](std::size_t bin) {
        const std::int32_t number = m_recordOfBin[bin];
        // Leaves out bins whose lines had no weight, as their mass has just been divided by zero.
        return number != kEmpty && records[number].weight > 0.0 ? &records[number] : nullptr;
      });
  return ColumnsOf(lines, m_dataVectors, algorithm, allScalings).Deliver(m_calibrator);
}

void MergedCombination::Add(const CheckedSpectrum& spectrum, SpectrumMode mode,
                            AlgorithmMode algorithm) {
  std::vector<RecordMerger::Line> lines;
  lines.reserve(spectrum.x.size());
  for (std::size_t k = 0; k < spectrum.x.size(); ++k) {
    // Lines without intensity are left out before merging, so they neither count nor pull a plain
    // mean mass.
    if (spectrum.scaling * spectrum.y[k] == 0.0) continue;
    lines.push_back(
        RecordOf(spectrum, k, mode == OperatorSettings::WEIGHTED_MERGED_LINES, algorithm));
  }
  m_merger.AddSpectrum(std::move(lines));
}

CSpectraSeqFilterResult MergedCombination::Result(AlgorithmMode algorithm,
                                                  double allScalings) const {
  // The result gets a default calibrator, whatever those of the spectra were.
  return ColumnsOf(m_merger.Lines(), m_dataVectors, algorithm, allScalings).Deliver(CCalibrator());
}

}  // namespace internal

}  // namespace ZELM::QTX
