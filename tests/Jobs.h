#pragma once

#include <boost/shared_ptr.hpp>
#include <source_location>
#include <string>
#include <vector>

#include "qtx/compounds/CompoundDetectionResult.h"
#include "qtx/kirn/KirnResult.h"
#include "qtx/peakfinding/FinderBase.h"
#include "qtx/precursorselection/PrecursorSelection.h"
#include "qtx/spectraseq/ISpectraSeqAccess.h"
#include "tests/Measurements.h"

// What hosts do with the library, through its public headers alone. Every job makes the objects
// that it needs, and throws a std::runtime_error when a step fails.
namespace ZELM::QTX::internal {

void Check(int status, std::source_location where = std::source_location::current());

Profile ReadAcquisition(const std::string& folder);

// Both give their peaks by ascending mass. The deisotoping finder takes the theoretical patterns
// that the whole process shares.
CPeakFinderResult FindPeaks(CFinderBase::STRATEGY_ID id, Profile spectrum);
CKirnResult FindPatterns(CFinderBase::STRATEGY_ID id, Profile spectrum);

// Corrects the patterns and their calibrator by the m/z of some of them.
void Recalibrate(CKirnResult& patterns, CCalibrator& calibrator,
                 const std::vector<double>& references);

std::string AsXML(const CKirnResult& patterns);

// The formulas of singly charged ions within 10 ppm of an m/z; first the one whose isotope pattern
// fits the peaks best.
std::vector<std::string> RankFormulas(CPeakFinderResult peaks, double mz);

// Opens a run of line spectra without fragment spectra.
boost::shared_ptr<ISpectraSeqAccess> OpenRun(const RunFiles& files);
// A view of the run, which has to outlive it.
boost::shared_ptr<ISpectraSeqAccess> LockToMasses(const ISpectraSeqAccess& run,
                                                  const std::vector<double>& lockMasses);
CCompoundDetectionResult FindCompounds(const boost::shared_ptr<ISpectraSeqAccess>& run);
CCompoundDetectionResult FindCompoundsOfProfiles(const boost::shared_ptr<ISpectraSeqAccess>& run,
                                                 double resolution);
// The sum of a run of profile spectra that have one calibrator.
Profile SumOfProfiles(const ISpectraSeqAccess& run, double resolution);
// The sum of all intensities of a run, on the common axis of a store with this step.
double TotalInStore(const ISpectraSeqAccess& run, double step);
// The ions that an ion trap fragments first, by ascending mass.
CPrecursorSelection<double>::Precursors ChoosePrecursors(const CPeakFinderResult& lines,
                                                         unsigned int count);

// The index of the spot whose peaks are the least like those of the others.
std::size_t FindOddSpot(const HostRun& spots);

// One model for each method of classification, as XML.
std::vector<std::string> TrainEveryMethod(const std::vector<HostRun>& classes);
// The class of each spectrum, or kUnclassified.
constexpr int kUnclassified = -1;
std::vector<int> Decide(const std::string& storedModel, const ISpectraSeqAccess& spectra);

}  // namespace ZELM::QTX::internal
