#pragma once

#include <optional>
#include <span>
#include <vector>

namespace ZELM::QTX::internal {

// How nodes are searched beneath a signal.
struct HullNodeRules {
  // The width of the arches that a flatness from 0 to 1 stands for. Wider arches are lower and let
  // fewer nodes in.
  static int ArchWidth(double flatness);

  int archWidth = ArchWidth(0.8);
  // With a limit, longer segments are divided in any case, and nodes keep away from their ends.
  std::optional<int> longestSegment{};
};

// What the two functions below work in. Callers with many signals keep it, and save its allocation.
struct HullMemory {
  struct Segment {
    int start, end;
  };
  struct Gap {
    double width;
    int left, right;
  };

  std::vector<int> hull, nodes, previous, next;
  std::vector<Segment> segments;
  std::vector<Gap> gaps;
};

// The places of the nodes through which a baseline runs beneath a signal of finite values. They are
// the points of its lower convex hull. Between two of them an arch rises over their chord: the
// point that lies deepest below it is a node as well and divides the segment, and so on. A run of
// zeros has nodes at its ends alone.
//
// Every node comes before those of the segments that it divides, the left one first. The list lies
// in the memory.
const std::vector<int>& FindHullNodes(std::span<const double> signal, const HullNodeRules& rules,
                                      HullMemory& memory);

// Joins the two nodes with the least distance in x to their mean, over and over, until none are
// closer than the given distance. Of equal distances the first counts, also of those that are equal
// but for rounding when that is ignored.
void JoinCloseNodes(std::vector<double>& x, std::vector<double>& y, double distance,
                    bool ignoresRounding, HullMemory& memory);

}  // namespace ZELM::QTX::internal
