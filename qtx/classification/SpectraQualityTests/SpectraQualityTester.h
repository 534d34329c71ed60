#pragma once

#include <boost/shared_ptr.hpp>
#include <vector>

#include "qtx/classification/SpectraQualityTests/SpectraQualityTestResult.h"

namespace ZELM::QTX {

class ISpectraSeqAccess;

// Judges the spectra of a run before they are used: by their signal against the background, by
// adducts and contaminants, and by their similarity to each other.
class CSpectraQualityTester {
 public:
  using Results = std::vector<boost::shared_ptr<CSpectraQualityTestResult>>;

  // Runs one test for each object of settings, and gives one list of results for each: an entry for
  // every spectrum, or for every pair in the test against the background.
  //
  // The code tells whether the tests could run, not their verdicts. The first test that cannot ends
  // the call; its list may then hold null entries, and the later ones are empty.
  // CSPECTRAQUALITY_INVALID_PARAMETER stands for missing or foreign settings and for spectra unfit
  // for the test. The similarity test gives CSPECTRAQUALITY for fewer than three spectra, and
  // UNKNOWN when it cannot recalibrate three. Failures of the sequence come through as they are.
  CQTXError::ERRORCODES ApplyTestsOnSpectra(
      std::vector<const CSpectraQualityTestParameters*> parameters,
      const ISpectraSeqAccess* spectra, std::vector<Results>& results) const;
};

}  // namespace ZELM::QTX
