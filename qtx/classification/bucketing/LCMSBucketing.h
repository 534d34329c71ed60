#pragma once

#include <vector>

#include "qtx/classification/bucketing/LCMSBucketingParameters.h"
#include "qtx/classification/bucketing/LCMSBucketingResult.h"
#include "qtx/classification/preparation/ClassificationModelPrep.h"
#include "qtx/foundation/IProgressEvent.h"

namespace ZELM::QTX {

// Sums the peaks of an LC-MS run into buckets over retention time and mass, so that runs that were
// sampled differently become tables of one shape:
//
//   LCMSBucketingParameters parameters;
//   parameters.SetInputSSA(&run);
//   parameters.SetMaximalTime(3600.0);  // in the unit of the run
//   parameters.SetSizeOfTimeInterval(60.0);
//   parameters.SetMaximalMass(2000.0);
//   LCMSBucketing bucketing;
//   LCMSBucketingResult result;
//   bucketing.SetParameters(parameters);
//   if (bucketing.DoBucketing(nullptr) == CQTXError::QTX_OK) bucketing.GetBucketingResult(result);
class LCMSBucketing : public CClassificationModelPrep {
 public:
  // What a grid is divided by. It stays as it is when that is 0, and for any other number.
  enum NORMALIZATION : int {
    BY_MAXIMUM = 1,
    BY_SUM = 2,
    BY_BUCKET_INDICES = 3,  // the bucket of timeIndex and massIndex
    BY_BUCKET_AT = 4,       // the bucket of time and mass, whose indices are filled in
  };

  struct tNormParameters {
    NORMALIZATION type = BY_MAXIMUM;
    unsigned int timeIndex = 0;
    unsigned int massIndex = 0;
    double time = 0.0;
    double mass = 0.0;
  };

  E_KORVANT_PREP_MODEL GetClassID() const override { return MODEL_LCMS; }

  // A run completes the parameters: the numbers and sizes of the intervals, the widths of the
  // kernel, and, with every run anew, cells that exclude what the columns cover beyond the bounds.
  // Such a cell takes the bound itself with it.
  void SetParameters(const LCMSBucketingParameters& parameters) { m_parameters = parameters; }
  void GetParameters(LCMSBucketingParameters& parameters) const { parameters = m_parameters; }

  // Lays out the grid and adds the positive intensities within the bounds. Shares of a kernel that
  // fall off the grid are lost. The progress may be null.
  //
  // CCLASSIFICATION_INCORRECT_PARAMETER_SETTING leaves no grid: the bounds are negative, not finite
  // or in the wrong order, there is no whole column or no row, or there would be more than 10^8
  // buckets. CCLASSIFICATION_PARAMETER_OBJECT_MISSING without a run. Spectra that cannot be read
  // are left out, and the first of them gives the code.
  ERRORCODES DoBucketing(IProgressEvent* progress);

  void GetBucketingResult(LCMSBucketingResult& result) const { result = m_result; }
  ERRORCODES GetNormalizedBucketingResult(LCMSBucketingResult& result,
                                          tNormParameters& normalization) const;

  // The bucket of a point in the last grid; CCLASSIFICATION_PEAK_EXCLUDED outside its bounds.
  ERRORCODES GetBucketIndices(const double& mass, const double& time, unsigned int& massIndex,
                              unsigned int& timeIndex) const;

 private:
  // The rows or the columns. Only those of the masses can start above their lower bound, by up to
  // half a step; the first one then takes what lies below it.
  struct Axis {
    bool Admits(double value) const { return count >= 1.0 && lowest <= value && value <= highest; }
    unsigned int IndexOf(double value) const;

    double lowest = 0.0, highest = 0.0;  // the bounds
    double start = 0.0, step = 0.0, count = 0.0;
  };

  bool Initialize();
  Axis LayOutTimes() const;
  Axis LayOutMasses() const;
  void StoreLayout();
  void Collect(double time, const std::vector<double>& masses,
               const std::vector<double>& intensities);

  LCMSBucketingResult m_result;
  LCMSBucketingParameters m_parameters;
  Axis m_rows, m_columns;  // of the result
};

}  // namespace ZELM::QTX
