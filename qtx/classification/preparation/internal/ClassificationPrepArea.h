#pragma once

#include <vector>

#include "qtx/classification/preparation/ClassificationPrepResult.h"
#include "qtx/classification/preparation/internal/ClassificationPrep.h"

namespace ZELM::QTX {

class ISpectraSeqWrite;

// Turns spectra into areas over windows of mass, in two stages. First every spectrum gets the
// calibrator that it is read with, its own or a recalibrated one, and the spectra are averaged.
// Then peaks give the windows, and the windows the features.
//
// Spectra are read one at a time, and again in each stage. Writer c, where there is one, receives
// the spectra of class c on those calibrators, divided by their total ion current.
class CClassificationPrepArea : public CClassificationPrep {
 public:
  using Parameter = CClassificationPrepParameterArea;
  using Result = CClassificationPrepResultArea;
  using Calibrators = std::vector<CCalibrator>;      // one for each spectrum of a sequence
  using CalibratorTable = std::vector<Calibrators>;  // one list for each class
  using Writers = std::vector<ISpectraSeqWrite*>;

  // Both stages.
  static ERRORCODES PrepareData(const Parameter& parameter, const Sequences& classes,
                                internal::FeatureData& data, CClassificationModel& model,
                                Result& result, const Writers* writers, IProgressEvent* progress,
                                IRequest* request);

  // The calibrators alone, with the start of the model and the average of every class. For a
  // recalibration the table must come with a list for every class.
  static ERRORCODES RecalibrateAllSpectra(const Parameter& parameter, const Sequences& classes,
                                          CalibratorTable& calibrators, CClassificationModel& model,
                                          Result& result, IProgressEvent* progress,
                                          IRequest* request);

  // The rest, for calibrators and a model that are there.
  static ERRORCODES PrepareDataWithoutRecalibration(
      const Parameter& parameter, const Sequences& classes, const CalibratorTable& calibrators,
      CClassificationModel& model, Result& result, internal::FeatureData& data,
      const Writers* writers, IProgressEvent* progress, IRequest* request);

  // See CClassificationModel::PrepareData().
  static ERRORCODES PrepareDataForClassification(const Calibrators* calibrators, bool recalibrate,
                                                 const ISpectraSeqAccess& spectra,
                                                 const CClassificationModelPrepArea& model,
                                                 internal::FeatureRows& rows,
                                                 CClassificationPrepResult* result,
                                                 IProgressEvent* progress, IRequest* request);

 private:
  // ClassificationPrepArea_Averages.cpp. The axis is by default that of the very first spectrum.
  static ERRORCODES CalculateAverageSpectrum(const Sequences& classes,
                                             const CalibratorTable& calibrators,
                                             const CCalibrator* axis, const Writers* writers,
                                             Result& result, IProgressEvent* progress,
                                             IRequest* request);
  static ERRORCODES CalculateAverageSpectrumForSingleClass(unsigned int c,
                                                           const ISpectraSeqAccess& spectra,
                                                           const Calibrators& calibrators,
                                                           Result& result);

  // ClassificationPrepArea_Recalibration.cpp
  static ERRORCODES GetOriginalCalibrator(const ISpectraSeqAccess& spectra,
                                          Calibrators& calibrators);
  static ERRORCODES GetOriginalCalibrator(const Sequences& classes, CalibratorTable& calibrators);
  // Also gives the axis of the average, and starts the preparation of the model, which the features
  // complete.
  static ERRORCODES FindCalibrators(const Parameter& parameter, const Sequences& classes,
                                    CalibratorTable& calibrators, CCalibrator& axis,
                                    CClassificationModel& model, IProgressEvent* progress,
                                    IRequest* request);
  static ERRORCODES RecalibrateSpectra(const ISpectraSeqAccess& spectra,
                                       const CClassificationModelPrepArea& model,
                                       Calibrators& calibrators, IProgressEvent* progress,
                                       IRequest* request);

  // ClassificationPrepArea_Features.cpp
  static ERRORCODES DeterminePeaksAndCharacteristics(const Parameter& parameter,
                                                     const Sequences& classes,
                                                     const CalibratorTable& calibrators,
                                                     CClassificationModel& model, Result& result,
                                                     internal::FeatureData& data,
                                                     IProgressEvent* progress, IRequest* request);
  // Before the normalization.
  static ERRORCODES CalculateFeatures(const CClassificationModelPrepArea& model,
                                      const ISpectraSeqAccess& spectra,
                                      const Calibrators& calibrators, internal::FeatureRows& rows);
  static ERRORCODES ApplyCommonPeakApproach(const Parameter& parameter, const Sequences& classes,
                                            const CalibratorTable& calibrators,
                                            CClassificationModelPrepArea& model, Result& result,
                                            internal::FeatureData& data, IProgressEvent* progress,
                                            IRequest* request);
  static ERRORCODES ApplySinglePeakApproach(const Parameter& parameter, const Sequences& classes,
                                            const CalibratorTable& calibrators,
                                            CClassificationModelPrepArea& model,
                                            internal::FeatureData& data);
};

}  // namespace ZELM::QTX
