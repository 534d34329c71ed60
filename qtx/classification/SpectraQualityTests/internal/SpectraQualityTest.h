/*
 * Declares one overload for each kind of settings, and the code they share for unfit spectra. The
 * static type of the settings selects the test, so a caller that holds only the base class must
 * first cast to the right class.
 */
#pragma once

#include "qtx/classification/SpectraQualityTests/SpectraQualityTester.h"

namespace ZELM::QTX::internal {

constexpr auto kUnfitForTest = CQTXError::CSPECTRAQUALITY_INVALID_PARAMETER;

// The three tests, each in a source of its own. They fill a list that comes empty.
CQTXError::ERRORCODES ApplyTestOnSpectra(const CSpectraQualityTestTICParameters& parameters,
                                         const ISpectraSeqAccess& spectra,
                                         CSpectraQualityTester::Results& results);
CQTXError::ERRORCODES ApplyTestOnSpectra(const CSpectraQualityTestAdductParameters& parameters,
                                         const ISpectraSeqAccess& spectra,
                                         CSpectraQualityTester::Results& results);
CQTXError::ERRORCODES ApplyTestOnSpectra(const CSpectraQualityTestSimilarityParameters& parameters,
                                         const ISpectraSeqAccess& spectra,
                                         CSpectraQualityTester::Results& results);

}  // namespace ZELM::QTX::internal
