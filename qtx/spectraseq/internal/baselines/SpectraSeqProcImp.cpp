/*
 * Runs a baseline strategy on a run and keeps its result. ProcessData reads the axis and the
 * times, has FindNodes of the derived class make the nodes, and passes them to Store. Meanwhile
 * the run may ask the strategy's request in place of its own.
 */
#include "qtx/spectraseq/internal/baselines/SpectraSeqProcImp.h"

#include <algorithm>

#include "qtx/spectraseq/internal/RunLoop.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

// Lets a run ask another request for a while.
class LentRequest {
 public:
  LentRequest(const CSpectraSeqData& run, IRequest* request) : m_run(run) {
    run.Get_IRequest(&m_before);
    if (request != nullptr) run.Set_IRequest(request);
  }
  LentRequest(const LentRequest&) = delete;
  // Puts the run's own request back on every way out of ProcessData, early returns included.
  ~LentRequest() { m_run.Set_IRequest(m_before); }

 private:
  const CSpectraSeqData& m_run;
  IRequest* m_before = nullptr;
};

}  // namespace

void CSpectraSeqProcImp::ProcessData(const CSpectraSeqData& run, ERRORCODES& error) {
  // The result can be processed again, but only from a copy, since the next step clears it.
  if (&run == &m_result) return ProcessData(CSpectraSeqData(run), error);
  m_result = CSpectraSeqData();
  const LentRequest lent(run, Request());
  const std::vector<double>& x = run.Get_xValues(error);
  if (error != CQTXError::QTX_OK && x.empty()) return;
  std::vector<double> times;
  KeepFirstError(error, run.Get_tValues(times));
  if (!times.empty()) Store(run, x, FindNodes(run, times, x.size(), error));
}

void CSpectraSeqProcImp::Store(const CSpectraSeqData& run, const std::vector<double>& x,
                               const std::vector<BaseLineNode>& nodes) {
  if (nodes.empty()) return;
  std::vector<double> times;
  // Turns spectra into one trace per axis point. Values a node lacks stay 0.
  std::vector<std::vector<double>> traces(x.size(), std::vector<double>(nodes.size()));
  for (const auto& [time, values] : nodes) {
    for (std::size_t k = 0; k < std::min(x.size(), values.size()); ++k)
      traces[k][times.size()] = values[k];
    times.push_back(time);
  }
  auto mode = CSpectraSeqData::LINEAR_INTERPOLATION;
  double massAccuracy = CSpectraSeqData::kDefaultMassAccuracy;
  run.Get_iParameter(mode, massAccuracy);
  m_result.Set_Data(times, x, traces, mode, massAccuracy);
}

}  // namespace ZELM::QTX
