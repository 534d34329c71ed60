#pragma once

#include <vector>

#include "qtx/foundation/QTXError.h"

namespace ZELM::QTX {

// Conversion between the places of a spectrum: data-point index, fractional index (DIndex), raw
// value (flight time or frequency) and mass. The vector forms size their output and return a
// status; the others return the value.
class ICalibTransformation {
 public:
  using ERRORCODES = CQTXError::ERRORCODES;

  virtual ~ICalibTransformation() = default;

  virtual ERRORCODES IndexToRaw(const std::vector<int>& index, std::vector<double>& raw) const = 0;
  virtual double IndexToRaw(int index) const = 0;
  virtual ERRORCODES DIndexToRaw(const std::vector<double>& index,
                                 std::vector<double>& raw) const = 0;
  virtual double DIndexToRaw(double index) const = 0;
  virtual ERRORCODES MassToRaw(const std::vector<double>& mass, std::vector<double>& raw) const = 0;
  virtual double MassToRaw(double mass) const = 0;

  virtual ERRORCODES RawToIndex(const std::vector<double>& raw, std::vector<int>& index) const = 0;
  virtual int RawToIndex(double raw) const = 0;
  virtual ERRORCODES RawToDIndex(const std::vector<double>& raw,
                                 std::vector<double>& index) const = 0;
  virtual double RawToDIndex(double raw) const = 0;
  virtual ERRORCODES RawToMass(const std::vector<double>& raw, std::vector<double>& mass) const = 0;
  virtual double RawToMass(double raw) const = 0;

  virtual ERRORCODES MassToIndex(const std::vector<double>& mass,
                                 std::vector<int>& index) const = 0;
  virtual int MassToIndex(double mass) const = 0;
  // The masses of all indices from the smaller to the larger of the two.
  virtual ERRORCODES IndexToMass(int first, int last, std::vector<double>& mass) const = 0;
  virtual ERRORCODES IndexToMass(const std::vector<int>& index,
                                 std::vector<double>& mass) const = 0;
  virtual double IndexToMass(int index) const = 0;
  virtual ERRORCODES MassToDIndex(const std::vector<double>& mass,
                                  std::vector<double>& index) const = 0;
  virtual double MassToDIndex(double mass) const = 0;
  virtual ERRORCODES DIndexToMass(const std::vector<double>& index,
                                  std::vector<double>& mass) const = 0;
  virtual double DIndexToMass(double index) const = 0;

  // Widths of peaks at a mass, in data points and in mass units.
  virtual ERRORCODES IndexWidthToMass(double mass, double indexWidth, double& massWidth) const = 0;
  virtual ERRORCODES MassWidthToIndex(double mass, double massWidth, double& indexWidth) const = 0;
};

}  // namespace ZELM::QTX
