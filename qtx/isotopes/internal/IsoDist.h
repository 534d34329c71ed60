#pragma once

#include <vector>

#include "qtx/chemistry/Composition.h"
#include "qtx/foundation/QTXError.h"
#include "qtx/isotopes/internal/LineList.h"
#include "qtx/numerics/fft/internal/RealTransform.h"

namespace ZELM::QTX {

// The isotope pattern of a composition at a charge: lines in ascending m/z, the strongest with the
// intensity 1. Only electrons are added or taken for the charge, and the charge 0 gives neutral
// masses. Counts may be fractional.
//
// The composition belongs to the caller, who may change it between calculations. A calculation that
// fails keeps the lines of the one before. It answers UNKNOWN for an entry without an element, and
// FFT_ARRAYSIZE for counts that are not finite or a pattern over more than a million Da.
class CIsoDist {
 public:
  CIsoDist(const AC* composition, int charge) : m_composition(composition), m_charge(charge) {}
  virtual ~CIsoDist() = default;

  // A line for each nominal mass that is stronger than the threshold, at the mean mass of its
  // isotopologues. Entries with a negative count take their monoisotopic mass off and leave
  // the intensities alone.
  CQTXError::ERRORCODES Calculate(double threshold);

  // The same intensities at evenly spaced masses, which have the mean and the variance of the true
  // pattern. The threshold is at least 0.001. Negative counts take atoms away.
  CQTXError::ERRORCODES CalculateNominal(double threshold);

  // A line for each isotopologue that reaches the threshold. The weaker ones are added to the lines
  // of their nominal mass, unless the part of one element is already too weak; a nominal mass
  // without lines gets one for all of its isotopologues. Lines closer than 1 / resolution Da, and
  // at most 0.25 Da, are merged. Counts lose their decimals. Where that is too much work the result
  // is that of Calculate: for more than 1000 atoms or 11 isotopes of an element, and beyond a
  // million lines of an element or ten million of the molecule. Reports its steps on standard
  // output.
  int CalculateFineStructure(double threshold, double resolution);

  const internal::LineList& Lines() const { return m_lines; }
  void GetMasses(std::vector<double>& masses) const { masses = m_lines.masses; }
  void GetIntensities(std::vector<double>& intensities) const { intensities = m_lines.intensities; }
  unsigned int GetIndexOfLargestPeak() const {
    return static_cast<unsigned int>(m_lines.IndexOfLargest());
  }

 private:
  enum class Mode { kNominal, kExact };

  CQTXError::ERRORCODES CalculateOnGrid(Mode mode, double threshold);

  const AC* m_composition;
  int m_charge;
  internal::RealTransform m_transform;
  internal::LineList m_lines;
};

}  // namespace ZELM::QTX
