#pragma once

#include <initializer_list>
#include <span>
#include <string_view>

namespace ZELM::QTX::internal {

// An element as NIST's "Atomic Weights and Isotopic Compositions (version 2.3.1)" gives it. The
// valency is the library's own choice, and so are the labelled elements Ct, Nt and Ot.
struct BuiltInElement {
  struct Abundance {
    int massNumber;
    double fraction;
  };

  std::string_view symbol;
  unsigned int atomicNumber;
  int valency;
  std::initializer_list<Abundance> abundances;  // of the isotopes that occur; not yet normalised
  std::initializer_list<double> masses;         // of all isotopes, ascending
};

// Each element comes before its labelled forms.
std::span<const BuiltInElement> BuiltInElements();

}  // namespace ZELM::QTX::internal
