#pragma once

#include <iosfwd>

#include "qtx/foundation/IProgressEvent.h"

namespace ZELM::QTX {

// The progress of a part of an operation, as a range of the whole operation's progress. The parent
// belongs to the caller; without one nothing is reported.
class CProgressEvent : public IProgressEvent {
 public:
  CProgressEvent(const double& start, const double& end, IProgressEvent* parent)
      : m_start(start), m_end(end), m_parent(parent) {}

  void Set_ProgressValue(double fraction) override;

 private:
  double m_start;
  double m_end;
  IProgressEvent* m_parent;
};

// The progress of an operation that runs in steps, handed to each of them in turn:
//
//   CRecursiveProgress steps(progress);
//   steps.NextStep(0.2, 1.0);
//   Smooth(spectrum, &steps);
//   steps.NextStep(0.8, 1.0);
//   FindPeaks(spectrum, &steps);
class CRecursiveProgress : public IProgressEvent {
 public:
  explicit CRecursiveProgress(IProgressEvent* parent) : m_parent(parent) {}

  // Ends the running step and begins one that takes the given share of the whole. The scale
  // multiplies the fractions that the step reports.
  void NextStep(double share, double scale);

  // The fraction of the running step, held between 0 and 1.
  void Set_ProgressValue(double fraction) override;

 private:
  IProgressEvent* m_parent;
  double m_share = 0.0;
  double m_scale = 1.0;
  double m_done = 0.0;
};

// Prints a line such as "25% done" whenever a further multiple of `step` percent is reached. The
// stream belongs to the caller and may be missing.
class CSimpleProgress : public IProgressEvent {
 public:
  CSimpleProgress(std::ostream* stream, double step) : m_stream(stream), m_step(step) {}

  void Set_ProgressValue(double fraction) override;

 private:
  std::ostream* m_stream;
  double m_step;
  int m_lastStep = 0;
};

}  // namespace ZELM::QTX
