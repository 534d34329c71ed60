#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/filters/BaseLineParameter.h"
#include "qtx/filters/internal/baselines/HullNodes.h"
#include "qtx/numerics/filters1d/internal/Convolution.h"
#include "qtx/numerics/functions/Function.h"

namespace ZELM::QTX::internal {

// A range of points, the last one included.
struct HullWindow {
  int first, last;
};

struct HullNodeList {
  std::vector<double> x, y;

  void Clear() {
    x.clear();
    y.clear();
  }
  void Add(double mass, double intensity) {
    x.push_back(mass);
    y.push_back(intensity);
  }
};

// The smoothed copy of a spectrum beneath which a hull is stretched.
class HullSpectrum {
 public:
  // Intensities that are not finite count as the one before. The masses are not copied.
  void Load(std::span<const double> masses, std::span<const double> intensities);

  // Averages 2 * width + 1 points; false when the window is too short for that.
  bool Smooth(HullWindow window, int width);

  // Moves the ends of a window that lie in a run of zeros.
  HullWindow TrimZeros(HullWindow window) const;

  // Searches nodes in the window and in a margin on either side. The margins have the level of the
  // first point of the window and of the point `end`, and go on in steps of the first distance of
  // the masses. The rest of the spectrum is lost.
  const std::vector<int>& FindNodes(HullWindow window, int end, const HullNodeRules& rules);

  // Point, mass and intensity of a node. The points of the margins lie outside the window.
  int Point(int place) const { return m_window.first + place - kMargin; }
  double Mass(int place) const;
  double Intensity(int place) const { return m_intensities[m_window.first + place]; }

  // The nodes from the first mass of the window to the given one, and the ends of the window at the
  // level of the nodes beside them. The last node does not count.
  void Select(std::span<const int> places, double lastMass, HullNodeList& nodes) const;

  // Memory for as many values as the spectrum has, which is lost.
  std::vector<double> Release() && { return std::move(m_intensities); }

 private:
  static constexpr int kMargin = 100;

  int TrimZeros(int place, int limit, int step) const;

  std::span<const double> m_masses;
  std::vector<double> m_intensities;  // between two margins
  HullWindow m_window{};
  int m_end = 0;
  int m_smoothingWidth = 0;
  std::optional<Convolution> m_mean;
  HullMemory m_memory;
};

// The baseline of the later generations of the convex hull filter: an Akima curve through the
// nodes, nowhere below zero. One object serves one signal after the other in the same memory.
class HullBaseLine {
 public:
  enum class Generation { kSecond, kThird };
  struct Rules {
    Generation generation;
    double leastDistance;  // in mass; closer nodes are joined
    double flatness = ConvexHullNodesParameter::kDefaultFlatness;
    // Between two nodes lies at most an eighth of the signal, or this many points if that is more.
    int leastStretch = 0;
    // Known peaks, one after the other. Between the ends of each there is no node.
    std::span<const HullWindow> peaks{};
  };

  // Takes the baseline off the intensities y in the range and the point behind it. False for a
  // signal that is too short, which stays as it is.
  bool Subtract(std::span<const double> masses, std::span<double> y, HullWindow range,
                const Rules& rules);

  // After a success: the nodes in the order in which they were found, before any was dropped or
  // joined, and the baseline of the spectrum with these masses.
  const HullNodeList& AllNodes() const { return m_allNodes; }
  CFunction AsFunction(std::span<const double> masses) const;

 private:
  static constexpr double kFloor = 0.0;

  void SortPlaces(const std::vector<int>& found, Generation generation);

  HullSpectrum m_spectrum;
  HullNodeList m_allNodes, m_nodes;
  std::vector<int> m_places;
  std::vector<double> m_slopes;
  HullMemory m_memory;
};

}  // namespace ZELM::QTX::internal
