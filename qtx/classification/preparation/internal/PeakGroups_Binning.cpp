/*
 * Puts the peaks of all spectra into mass bins and returns the lowest and the highest mass of each
 * bin. The peaks are gathered and sorted by height, then each joins the nearest bin or opens one.
 * The bins stay sorted by centre all the while, as the search for the nearest relies on it. Report
 * and tables are written from the finished bins and do not affect the groups.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "qtx/classification/preparation/internal/PeakGroups.h"
#include "qtx/datainput/ColumnDumps.h"
#include "qtx/datainput/internal/DumpFile.h"
#include "qtx/foundation/internal/Numbers.h"

// The highest peaks come first because their masses are the most precise: they place the bins, and
// the weak ones, which scatter more, only join them.

namespace ZELM::QTX::internal {
namespace {

struct Peak {
  double mass, intensity, snRatio;
};

struct Bin {
  explicit Bin(const Peak& peak)
      : centre(peak.mass),
        lowest(peak.mass),
        highest(peak.mass),
        meanIntensity(peak.intensity),
        meanSNRatio(peak.snRatio) {}

  // Peaks come in descending order of intensity; those without any leave the centre where it is.
  void Add(const Peak& peak) {
    // The sum of the intensities so far, taken before the mean and the count change below. A bin
    // at 1000 with intensity 300 moves to (300 * 1000 + 100 * 1002) / 400 = 1000.5 for a peak of
    // 100 at 1002.
    const double weight = count * meanIntensity;
    if (peak.intensity > 0.0) {
      centre = (weight * centre + peak.intensity * peak.mass) / (weight + peak.intensity);
    }
    meanSNRatio = (meanSNRatio * count + peak.snRatio) / (count + 1);
    meanIntensity = (weight + peak.intensity) / (count + 1);
    lowest = std::min(lowest, peak.mass);
    highest = std::max(highest, peak.mass);
    ++count;
  }

  // Relative to the middle of the bin: 999 to 1001 gives 2 * 2e6 / 2000 = 2000 ppm.
  double WidthPPM() const { return (highest - lowest) * 2e6 / (highest + lowest); }

  double centre, lowest, highest, meanIntensity, meanSNRatio;
  unsigned int count = 1;
};

std::vector<Peak> HighestFirst(const std::vector<CSumPeakFinderResult>& peakLists) {
  std::vector<Peak> peaks;
  for (const CSumPeakFinderResult& list : peakLists) {
    for (unsigned int i = 0, size = list.Size(); i < size; ++i) {
      peaks.push_back({list.Get_XValue(i), list.Get_Intensity(i), list.Get_SNRatio(i)});
    }
  }
  // Stable, so that peaks of equal height keep the order of the lists and the bins are
  // reproducible.
  std::ranges::stable_sort(peaks, DescendingNaNLast(), &Peak::intensity);
  return peaks;
}

// In ascending order of their centres.
std::vector<Bin> FillBins(const std::vector<Peak>& peaks, double widthPPM) {
  std::vector<Bin> bins;
  for (const Peak& peak : peaks) {
    const auto above = std::ranges::upper_bound(bins, peak.mass, {}, &Bin::centre);
    auto nearest = above;
    // Compares the bins on both sides of the mass; at equal distance the upper one is kept.
    if (above != bins.begin() &&
        (above == bins.end() || peak.mass - above[-1].centre < above->centre - peak.mass)) {
      --nearest;
    }
    // The factor 2e6 contains the half: at mass 1000 and a width of 4000 ppm the distance must be
    // below 2.
    if (nearest != bins.end() &&
        2e6 * std::abs(peak.mass - nearest->centre) < peak.mass * widthPPM) {
      // The centre moves towards this mass and not past it, and no other centre lies in between,
      // so the bins stay in order.
      nearest->Add(peak);
    } else {
      bins.emplace(above, peak);
    }
  }
  return bins;
}

void WriteReport(const std::vector<Bin>& bins, double widthPPM, double peaksPerSpectrum) {
  WriteDump("Results.txt", [&](std::ostream& file) {
    file.precision(6);
    file << "Width of Bins in ppm: " << widthPPM << '\n';
    file << "Average Number Of Peaks per Spectrum: " << peaksPerSpectrum << '\n';
    double widest = 0.0;
    for (std::size_t b = 0; b < bins.size(); ++b) {
      const Bin& bin = bins[b];
      file << "Bin " << b << " has " << bin.count << " elements, min = " << bin.lowest
           << " max = " << bin.highest << " ppm = " << bin.WidthPPM() << '\n';
      widest = std::max(widest, bin.WidthPPM());
    }
    file << "Max ppm = " << widest << '\n';
    file << "Single peaks approach: " << bins.size() << " (" << bins.size() << ") peaks\n";
  });
}

void WriteTables(const std::vector<Bin>& bins) {
  std::vector<double> snRatios, centres, counts;
  std::map<unsigned int, double> histogram;
  for (const Bin& bin : bins) {
    snRatios.push_back(bin.meanSNRatio);
    centres.push_back(bin.centre);
    counts.push_back(bin.count);
    ++histogram[bin.count];
  }
  dump_iydata("AveSNRatioPerBin.dat", snRatios);
  dump_xydata("Bins.dat", centres, counts);
  // Sorted only after Bins.dat is written, where each count has to stand beside its centre.
  std::ranges::sort(counts);
  dump_iydata("SortedNumbers.dat", counts);

  std::vector<double> sizes, frequencies;
  for (const auto& [size, frequency] : histogram) {
    sizes.push_back(size);
    frequencies.push_back(frequency);
  }
  dump_xydata("Histogram.dat", sizes, frequencies);
}

}  // namespace

PeakGroups BinSinglePeaks(const std::vector<CSumPeakFinderResult>& peakLists, double widthPPM) {
  const std::vector<Peak> peaks = HighestFirst(peakLists);
  const std::vector<Bin> bins = FillBins(peaks, widthPPM);

  std::vector<double> peakCounts;
  for (const CSumPeakFinderResult& list : peakLists) peakCounts.push_back(list.Size());
  dump_iydata("NumOfPeaksPerSpectrum.dat", peakCounts);
  // Without any lists the divisor is 1 and the average 0.
  WriteReport(bins, widthPPM, peaks.size() / std::max<double>(peakLists.size(), 1.0));
  WriteTables(bins);

  PeakGroups groups;
  for (const Bin& bin : bins) {
    groups.lowerMasses.push_back(bin.lowest);
    groups.upperMasses.push_back(bin.highest);
  }
  return groups;
}

}  // namespace ZELM::QTX::internal
