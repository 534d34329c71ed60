#pragma once

#include <vector>

namespace ZELM::QTX {

// Tells how well measured peaks match a theoretical isotope pattern that may be shifted as a whole.
//
// An assignment names for each theoretical peak the index of a measured one, or -1, in ascending
// order. Its mass score grows with every peak that fits the common shift within about sigma (in
// m/z), and falls with every peak that is passed over. Its intensity score is 1 when the whole
// pattern is there in proportion.
class CKirnPatternScorer {
 public:
  static constexpr int kUnmatched = -1;

  // Finds the assignment with the highest product of both scores, among those whose measured peaks
  // are from first to last and nearer than the tolerance to their theoretical ones. Of equals it
  // takes the lowest indices. In crowded patterns of high charge it may end at one that is nearly
  // as good. A single match stands for that of the two highest peaks. When nothing scores above 0
  // the scores are 0, and indices and shift stay as they were.
  void ScoreBestAssignment(const std::vector<double>& massesTheory,
                           const std::vector<double>& intensitiesTheory,
                           const std::vector<double>& measuredMasses,
                           const std::vector<double>& measuredIntensities, int first, int last,
                           double sigma, double tolerance, std::vector<int>& bestIndices,
                           double& score, double& scoreMass, double& scoreIntensity,
                           double& mzShift) const;

  static void ScoreAssignment(const std::vector<double>& massesTheory,
                              const std::vector<double>& intensitiesTheory,
                              const std::vector<double>& measuredMasses,
                              const std::vector<double>& measuredIntensities,
                              const std::vector<int>& assignment, double sigma, double& scoreMass,
                              double& scoreIntensity, double& shift);
};

}  // namespace ZELM::QTX
