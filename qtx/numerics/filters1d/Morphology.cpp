/*
 * Computes sliding minima and maxima in place, at a cost per point that does not grow with the
 * window. The data are cut into blocks as long as their windows; running extrema from both ends of
 * each block go to two work arrays, and two lookups then give the extremum of a window.
 * CMorphologyCoreAlgorithms splits its work memory into these arrays, the operators check the
 * arguments, and SlidingExtremum does the work. All blocks must be added before the first point is
 * replaced, because the running extrema are taken from the original data. Refused input leaves the
 * data unchanged.
 */
#include "qtx/numerics/filters1d/Morphology.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

namespace ZELM::QTX {
namespace {

using Index = std::ptrdiff_t;

// The extremum is a type, so erosion or dilation is chosen once, outside the loops.
struct Smallest {
  double operator()(double a, double b) const { return std::min(a, b); }
};
struct Largest {
  double operator()(double a, double b) const { return std::max(a, b); }
};

// Extrema of windows that span two neighbouring blocks of the data at most: the extremum of the
// part in the first block, up to that block's end, and of the part in the second, from its start.
template <class Extremum>
class SlidingExtremum {
 public:
  // Keeps views only: the arrays belong to the caller, and both work arrays need as many values as
  // x.
  SlidingExtremum(std::span<double> x, double* fromStart, double* toEnd)
      : m_x(x), m_fromStart(fromStart), m_toEnd(toEnd) {}

  // The blocks are added in their order, without gaps.
  void AddBlock(Index begin, Index end) {
    // From both sides at once: each step has to wait for the one before it on its side.
    double fromStart = m_x[begin], toEnd = m_x[end - 1];
    // For the block 3 1 2 and Smallest, fromStart becomes 3 1 1 and toEnd becomes 1 1 2. The block
    // must not be empty, since its first and last values are read beforehand.
    for (Index up = begin, down = end - 1; up < end; ++up, --down) {
      m_fromStart[up] = fromStart = m_extremum(fromStart, m_x[up]);
      m_toEnd[down] = toEnd = m_extremum(toEnd, m_x[down]);
    }
    // After the final call this is the start of the last block, which Apply needs for windows
    // clipped at the end.
    m_lastBlock = begin;
  }

  // Replaces the points from begin to end by the extrema of their windows.
  void Apply(Index begin, Index end, Index halfWidth) {
    const Index size = std::ssize(m_x);
    const Index firstWhole = std::clamp(halfWidth, begin, end);
    const Index behindWhole = std::clamp(size - halfWidth, firstWhole, end);
    // These windows are clipped at point 0 and end within the first block, so the running extremum
    // from its start covers them whole.
    for (Index i = begin; i < firstWhole; ++i) m_x[i] = m_fromStart[i + halfWidth];
    // Only the work arrays are read, so x can be overwritten. With x = 5 1 4 2 6, width 3 and
    // Smallest, the blocks are 5 1 4 and 2 6; point 2 takes the smaller of fromStart[3] = 2 and
    // toEnd[1] = 1. If a window coincides with a block, both lookups give the same extremum.
    for (Index i = firstWhole; i < behindWhole; ++i) {
      m_x[i] = m_extremum(m_fromStart[i + halfWidth], m_toEnd[i - halfWidth]);
    }
    // These windows are clipped at the last point. One that starts before the last block contains
    // that block entirely, hence fromStart[size - 1]; otherwise toEnd already runs to the end of
    // the data.
    for (Index i = behindWhole; i < end; ++i) {
      const double first = m_toEnd[i - halfWidth];
      m_x[i] = i - halfWidth < m_lastBlock ? m_extremum(m_fromStart[size - 1], first) : first;
    }
  }

 private:
  std::span<double> m_x;
  double* m_fromStart;
  double* m_toEnd;
  Index m_lastBlock = 0;
  Extremum m_extremum;
};

template <class Extremum>
void ApplyFixedWidth(std::span<double> x, double* g, double* h, Index width) {
  const Index size = std::ssize(x);
  SlidingExtremum<Extremum> extremum(x, g, h);
  // The last block may be shorter: 7 points and width 3 give blocks of 3, 3 and 1.
  for (Index begin = 0; begin < size; begin += width) {
    extremum.AddBlock(begin, std::min(begin + width, size));
  }
  extremum.Apply(0, size, width / 2);
}

template <class Extremum>
void ApplyVariableWidth(std::span<double> x, double* g, double* h, std::span<const int> widths) {
  const Index size = std::ssize(x);
  SlidingExtremum<Extremum> extremum(x, g, h);
  const auto forEachBlock = [&](auto&& call) {
    Index begin = 0;
    // There is no check on the index into widths: CheckWidths has made sure that they add up to
    // more than size, so the loop ends before they run out.
    for (std::size_t block = 0; begin < size; begin += widths[block++]) {
      call(begin, std::min(begin + widths[block], size), widths[block]);
    }
  };
  forEachBlock([&](Index begin, Index end, int) { extremum.AddBlock(begin, end); });
  // A separate pass, because a window may reach into the next block, whose running extrema must
  // exist by then.
  forEachBlock([&](Index begin, Index end, int width) { extremum.Apply(begin, end, width / 2); });
}

using Status = CMorphology<double>::E_ERRORCODES;

// Zero and negative widths fail as well, since the remainder of a negative odd number is -1.
bool IsWidth(std::int64_t width, std::int64_t size) { return width % 2 == 1 && width <= size; }

Status CheckWidths(std::span<const int> widths, int size) {
  if (!std::ranges::all_of(widths, [&](int width) { return IsWidth(width, size); })) {
    return CMorphology<double>::MORPHOLOGY_WIDTH;
  }
  // No window may reach beyond the block next to its own.
  const auto differTooMuch = [](std::int64_t a, std::int64_t b) {
    // Half of window b must fit into the neighbouring block a. Next to a = 3, b = 7 reaches 3
    // points across and fits, while b = 9 would reach 4. The 64-bit parameters keep 2 * a + 1 from
    // overflowing.
    return b > 2 * a + 1 || a > 2 * b + 1;
  };
  if (std::ranges::adjacent_find(widths, differTooMuch) != widths.end()) {
    return CMorphology<double>::MORPHOLOGY_NEIGHBOURS;
  }
  std::int64_t reach = 0;
  for (const int width : widths) reach += width;
  // The sum must exceed size: widths 3 and 3 are too short for 6 points. As no width may be larger
  // than size, a single width is refused, too.
  return reach > size ? CMorphology<double>::MORPHOLOGY_OK
                      : CMorphology<double>::MORPHOLOGY_TOO_SHORT;
}

}  // namespace

Status CMorphologyVanHerkOperator<double>::ErosionDilation1DFixedFlatSE(
    double* x, double* g, double* h, double*, unsigned int n, unsigned int p, bool dilation) const {
  // A window of one point changes nothing, so this succeeds even without work arrays.
  if (n == 0 || p == 1) return CMorphology<double>::MORPHOLOGY_OK;
  if (!IsWidth(p, n) || x == nullptr || g == nullptr || h == nullptr) {
    return CMorphology<double>::MORPHOLOGY_WIDTH;
  }
  if (dilation) {
    ApplyFixedWidth<Largest>({x, n}, g, h, p);
  } else {
    ApplyFixedWidth<Smallest>({x, n}, g, h, p);
  }
  return CMorphology<double>::MORPHOLOGY_OK;
}

Status CMorphologyVariableWidthVanHerkOperator<double>::ErosionDilation1DVariableWidthFlatSE(
    double* x, double* g, double* h, double*, double*, int* widths, int n, int nWidths,
    bool dilation) const {
  // Without points or widths there is nothing to do, and that counts as success, whatever the
  // pointers are.
  if (n <= 0 || nWidths <= 0) return CMorphology<double>::MORPHOLOGY_OK;
  if (x == nullptr || g == nullptr || h == nullptr || widths == nullptr) {
    return CMorphology<double>::MORPHOLOGY_WIDTH;
  }
  const std::span<const int> blocks(widths, static_cast<std::size_t>(nWidths));
  const Status status = CheckWidths(blocks, n);
  if (status != CMorphology<double>::MORPHOLOGY_OK) return status;
  const std::span<double> values(x, static_cast<std::size_t>(n));
  if (dilation) {
    ApplyVariableWidth<Largest>(values, g, h, blocks);
  } else {
    ApplyVariableWidth<Smallest>(values, g, h, blocks);
  }
  return status;
}

Status CMorphologyCoreAlgorithms<double>::FixedWidth(std::vector<double>& x, unsigned int p,
                                                     bool dilation) {
  // Room for both work arrays. An empty x passes through, as the operator returns before it looks
  // at the pointers.
  std::vector<double> work(2 * x.size());
  return FixedWidth(x.data(), work.data(), static_cast<unsigned int>(x.size()), p, dilation);
}

Status CMorphologyCoreAlgorithms<double>::FixedWidth(double* x, double* work, unsigned int n,
                                                     unsigned int p, bool dilation) {
  // g takes the first n values of work and h the next n. A missing work array stays null in both,
  // so that the operator can refuse it.
  double* h = work != nullptr ? work + n : nullptr;
  return CMorphologyVanHerkOperator<double>().ErosionDilation1DFixedFlatSE(x, work, h, nullptr, n,
                                                                           p, dilation);
}

Status CMorphologyCoreAlgorithms<double>::VariableWidth(std::vector<double>& x,
                                                        std::vector<int>& widths, bool dilation) {
  std::vector<double> work(2 * x.size());
  return VariableWidth(x.data(), widths.data(), work.data(), static_cast<unsigned int>(x.size()),
                       static_cast<unsigned int>(widths.size()), dilation);
}

Status CMorphologyCoreAlgorithms<double>::VariableWidth(double* x, int* widths, double* work,
                                                        unsigned int n, unsigned int nWidths,
                                                        bool dilation) {
  double* h = work != nullptr ? work + n : nullptr;
  return CMorphologyVariableWidthVanHerkOperator<double>().ErosionDilation1DVariableWidthFlatSE(
      x, work, h, nullptr, nullptr, widths, static_cast<int>(n), static_cast<int>(nWidths),
      dilation);
}

}  // namespace ZELM::QTX
