#pragma once

#include <boost/shared_ptr.hpp>
#include <string>
#include <utility>
#include <vector>

#include "qtx/chemistry/Atoms.h"

namespace ZELM::QTX {

// What a molecule is made of. Counts may be fractional, as in an average building block, and also
// zero or negative. Operations keep the order of the entries.

// An atom composition: records of one periodic table with their counts. Two entries are the same
// element when they point to the same record.
using AC = std::vector<std::pair<boost::shared_ptr<const CAtoms>, double>>;

// An element composition: symbols with their counts.
using EC = std::vector<std::pair<std::string, double>>;

// A building-block list: the composition of each block, and how often it occurs.
using BBL = std::vector<std::pair<AC, double>>;

// A building block of generated formulas.
struct BuildingBlockData {
  std::string label;
  std::string alias;  // the name that formula texts show
  AC composition;
};

}  // namespace ZELM::QTX
