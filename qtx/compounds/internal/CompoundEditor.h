#pragma once

#include <list>
#include <utility>

#include "qtx/compounds/CompoundDetectionResult.h"

namespace ZELM::QTX::internal {

using Compounds = std::list<CCompound>;

// What the detection does to the tree of its results, and hosts cannot.
struct CompoundEditor {
  static void AddIsotope(CCompoundChargeState& state, const CCompoundIsotope& isotope) {
    state.Add_CompoundIsotope(isotope);
  }
  // Makes the state a new one that keeps its memory.
  static void Clear(CCompoundChargeState& state) {
    static const CCompoundChargeState kEmpty;
    state = kEmpty;
  }
  static void SetPattern(CCompoundChargeState& state, unsigned int charge, int polarity,
                         double distanceOfIsotopes) {
    state.Set_Charge(charge, polarity);
    state.Set_DistanceOfIsotopes(distanceOfIsotopes);
  }

  static void RemoveChargeStates(CCompound& compound) { compound.m_states.clear(); }
  // Gives the one charge state of the source a charge and moves it to the target.
  static void MoveChargeState(CCompound& source, unsigned int charge, int polarity,
                              CCompound& target) {
    source.m_states.front().Set_Charge(charge, polarity);
    target.Add_CompoundChargeState(std::move(source.m_states.front()));
    RemoveChargeStates(source);
  }

  static void RemoveEmpty(Compounds& compounds) {
    compounds.remove_if([](const CCompound& compound) { return compound.m_states.empty(); });
  }
  static void SortBySignificance(Compounds& compounds) { compounds.sort(CCompound::cmp_Intensity); }
  static void Append(CCompoundDetectionResult& result, Compounds& compounds) {
    result.m_compounds.splice(result.m_compounds.end(), compounds);
  }
};

}  // namespace ZELM::QTX::internal
