#pragma once

#include <optional>
#include <span>
#include <vector>

#include "qtx/compounds/internal/CompoundDetectionImp.h"
#include "qtx/compounds/internal/CompoundEditor.h"
#include "qtx/compounds/internal/OpenTraces.h"
#include "qtx/compounds/internal/TimeWindow.h"
#include "qtx/foundation/internal/LongOperation.h"
#include "qtx/isotopepatterns/RepresentativeIsotopePattern.h"

namespace ZELM::QTX {

namespace internal {

// Where and when a peak elutes.
struct PeakPlace {
  double mass;
  SpectrumRange spectra;
};

// The traces that have a peak or lie beside one. No evaluation or pruning looks at them again.
struct KeptTraces {
  TraceMap traces;
  std::vector<PeakPlace> peaks;  // in ascending mass
};

// The working strategy. Each stage has a source of its own, and gives QTX_OK, QTX_USER_ABORT or the
// code of what has failed. `times` are the retention times of the run.
class CompoundDetector : public CCompoundDetectionInternalImp {
 public:
  using Times = std::vector<double>;

  void SetParameter(const CCompoundDetectionParameter& parameter) override {
    m_parameter = parameter;
  }
  void Detect(CQTXError::ERRORCODES& error, const Run& profiles, const Run& lines,
              const Background& profileBackground, const Background& lineBackground,
              IProgressEvent* progress, IRequest* request) override;
  const CCompoundDetectionResult& GetResult() const override { return m_result; }
  void GetResult(CCompoundDetectionResult& result) const override { result = m_result; }
  int ExtendTrace(const std::vector<double>& intensities,
                  const std::vector<unsigned int>& spectrumIndices, std::vector<double>& y,
                  const Times& times, std::vector<double>& x,
                  unsigned int extension) const override;

  // The stages, in their order.

  int ComputeBackground(const Run& run, Background& background, IProgressEvent* progress,
                        IRequest* request) const;
  int BuildLineSpectra(const Run& profiles, const Background& background, Run& lines,
                       const LongOperation& operation) const;

  // Follows the masses through the run. From time to time, and at the end, it has the traces that
  // were closed evaluated and pruned. The noise of the run comes out as well.
  int BuildMassTraces(const Run& lines, const Background& background, const Times& times,
                      TraceMap& traces, double& noise, const LongOperation& operation) const;
  // Evaluates the traces that are not yet, and replaces those of several peaks by their parts.
  int DetectChromPeaksInTraces(TraceMap& traces, double minimalNoise, const Times& times,
                               const LongOperation& operation) const;
  // Moves the traces that have a peak, or can be an isotope of one, to those that are kept. Of the
  // others only those stay that lie beside an open trace, which may yet turn out to have a peak.
  static int PruneClosedTraces(const Times& times, TraceMap& traces, KeptTraces& kept,
                               std::span<const OpenTraces::Entry> open,
                               const LongOperation& operation);
  // Rates all traces against one noise, the median of those that the finder saw, as far as it does
  // not exceed the most that the run can have.
  void RecalcSignalToNoise(TraceMap& traces, double mostNoise, double& noise) const;

  // Appends a compound for every chain of isotopes at every charge, and for every peak left over.
  int GroupIsotopes(double noise, const Times& times, TraceMap& traces, Compounds& compounds,
                    const LongOperation& operation);
  // Of compounds that explain the same traces by different charges, one stays, and of those that
  // begin with the same peak of a trace. The traces, numbered from 1 on in their order, tell the
  // latter from isomers with a valley between them; without traces there are no such isomers.
  void ResolveChargeConflicts(Compounds& compounds, const TraceMap& traces = {},
                              const Times& times = {}) const;
  int MergeChargeStates(Compounds& compounds, const LongOperation& operation) const;
  static int RemoveSingletons(Compounds& compounds, const LongOperation& operation);

 private:
  int PrepareLines(Run& lines, Background& lineBackground, const Run& profiles,
                   Background profileBackground, CRecursiveProgress& steps,
                   IRequest* request) const;
  int FindCompounds(const Run& lines, const Background& background, Compounds& compounds,
                    CRecursiveProgress& steps, IRequest* request);
  void SetupRepresentativePatterns();

  CCompoundDetectionParameter m_parameter;
  CCompoundDetectionResult m_result;
  std::optional<CRepresentativeIsotopePattern> m_peptidePatterns;  // made when first needed
};

}  // namespace internal

class CCompoundDetectionV1Imp final : public internal::CompoundDetector {
 public:
  CCompoundDetectionImp* Clone() const override { return new CCompoundDetectionV1Imp(*this); }
};

class CCompoundDetectionV2Imp final : public internal::CompoundDetector {
 public:
  CCompoundDetectionImp* Clone() const override { return new CCompoundDetectionV2Imp(*this); }
};

}  // namespace ZELM::QTX
