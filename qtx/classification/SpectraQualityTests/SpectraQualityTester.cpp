/*
 * Runs a list of quality tests over the same spectra and collects one list of results per test.
 * ApplyTestsOnSpectra checks the whole list first; Apply then picks the settings class by its type
 * value, and ApplyAs casts to it and starts the test. The first error ends the run.
 */
#include "qtx/classification/SpectraQualityTests/SpectraQualityTester.h"

#include <algorithm>
#include <new>

#include "qtx/classification/SpectraQualityTests/internal/SpectraQualityTest.h"

namespace ZELM::QTX {
namespace {

using Parameters = CSpectraQualityTestParameters;
using Results = CSpectraQualityTester::Results;

template <class Own>
CQTXError::ERRORCODES ApplyAs(const Parameters& parameters, const ISpectraSeqAccess& spectra,
                              Results& results) {
  // A derived class can set any type value, so the cast verifies that the object really has the
  // class its type stands for.
  const auto* own = dynamic_cast<const Own*>(&parameters);
  if (own == nullptr) return CQTXError::CSPECTRAQUALITY_INVALID_PARAMETER;
  try {
    return internal::ApplyTestOnSpectra(*own, spectra, results);
  } catch (const std::bad_alloc&) {
    return CQTXError::QTX_ALLOC;
  }
}

CQTXError::ERRORCODES Apply(const Parameters& parameters, const ISpectraSeqAccess& spectra,
                            Results& results) {
  switch (parameters.GetParameterType()) {
    case Parameters::TIC_TEST:
      return ApplyAs<CSpectraQualityTestTICParameters>(parameters, spectra, results);
    case Parameters::ADDUCT_TEST:
      return ApplyAs<CSpectraQualityTestAdductParameters>(parameters, spectra, results);
    case Parameters::SIMILARITY_TEST:
      return ApplyAs<CSpectraQualityTestSimilarityParameters>(parameters, spectra, results);
    default:
      return CQTXError::CSPECTRAQUALITY_INVALID_PARAMETER;
  }
}

}  // namespace

CQTXError::ERRORCODES CSpectraQualityTester::ApplyTestsOnSpectra(
    std::vector<const Parameters*> parameters, const ISpectraSeqAccess* spectra,
    std::vector<Results>& results) const {
  const auto isMissing = [](const Parameters* test) {
    return test == nullptr || test->GetParameterType() == Parameters::NOT_SET;
  };
  // Checked before any test runs, so invalid input leaves the results as they were. An empty list
  // is valid and gives QTX_OK without results.
  if (spectra == nullptr || std::ranges::any_of(parameters, isMissing)) {
    return CQTXError::CSPECTRAQUALITY_INVALID_PARAMETER;
  }
  results.assign(parameters.size(), {});
  CQTXError::ERRORCODES error = CQTXError::QTX_OK;
  // results[i] belongs to parameters[i]. After an error the earlier results are kept, and the
  // lists of the tests not run stay empty.
  for (std::size_t i = 0; i < parameters.size() && error == CQTXError::QTX_OK; ++i) {
    error = Apply(*parameters[i], *spectra, results[i]);
  }
  return error;
}

}  // namespace ZELM::QTX
