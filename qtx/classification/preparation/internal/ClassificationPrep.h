#pragma once

#include <vector>

#include "qtx/classification/ClassificationModel.h"
#include "qtx/classification/preparation/internal/Normalization.h"

namespace ZELM::QTX {

// Base of the preparations, which turn spectra into feature vectors. They keep nothing between
// calls. Progress and request may be null; the first failure ends an operation with its code, and
// what was done until then stays.
class CClassificationPrep {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;
  using Sequences = std::vector<const ISpectraSeqAccess*>;  // one for each class, none of them null

  virtual ~CClassificationPrep() = default;

 protected:
  // A preparation completes its part of the model in place.
  static CClassificationModelPrep* PrepModelOf(CClassificationModel& model) {
    return model.Get_PrepModel();
  }
};

// Takes the intensities of a spectrum as its features.
class CClassificationPrepSimple : public CClassificationPrep {
 public:
  // Replaces the data and the preparation of the model.
  static ERRORCODES PrepareData(const CClassificationPrepParameterSimple& parameter,
                                const Sequences& classes, internal::FeatureData& data,
                                CClassificationModel& model, IProgressEvent* progress,
                                IRequest* request);

  static ERRORCODES PrepareDataForClassification(const ISpectraSeqAccess& spectra,
                                                 const CClassificationModelPrep& model,
                                                 internal::FeatureRows& rows,
                                                 IProgressEvent* progress, IRequest* request);
};

}  // namespace ZELM::QTX
