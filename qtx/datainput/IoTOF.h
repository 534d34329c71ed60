#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace ZELM::QTX::UNSUPPORTED {

// The time-of-flight constants of an acquisition. Point i was recorded at the time m_nDelay + i *
// m_dDW, and an ion of mass m arrives at ML2 + sqrt(10^12 * m / ML1) + ML3 * m. The delay is a
// whole number: the fraction of a "##$DELAY=" is dropped here and in the calibrators of
// DataInput.h.
struct CoTransRecTOF {
  int m_nTD = 0;
  double m_dDW = 0.0;
  double m_dML1 = 0.0, m_dML2 = 0.0, m_dML3 = 0.0;
  double m_dTVaul = 0.0;
  double m_dParent = 0.0;
  double m_dRefFull = 0.0, m_dUrefl = 0.0;
  int m_nReserved = 0;
  int m_nDelay = 0;
  bool m_is_ok = false;
};

// Turns the index of a data point into a mass and back.
class CCoTrans {
 public:
  virtual ~CCoTrans() = default;

 protected:
  virtual double mass2index(double mass) const = 0;
  virtual double index2mass(double index) const = 0;
};

// What lies before the first point or has no mass gives 0, and a line on the standard error stream.
class CCoTransTOF : public CCoTrans {
 public:
  // The constants must be filled in, and outlive the transform.
  explicit CCoTransTOF(const CoTransRecTOF& constants) : p_dta(constants) {}

  double mass2index(double mass) const override;
  double index2mass(double index) const override;

 private:
  const CoTransRecTOF& p_dta;
};

// One spectrum of an instrument's acquisition folder:
//
//   folder/acqus              the parameters of the acquisition, in lines such as "##$TD= 65536"
//   folder/fid                the raw points, as little-endian integers of 32 bits
//   folder/pdata/1/procs      the parameters of the processing number 1
//   folder/pdata/1/1r, 1i     the real and imaginary part of its points, in units of 2^NC_proc
//
// Points are taken for little-endian whatever "##$BYTORDA=" and "##$BYTORDP=" say. Without a
// "##$NC_proc" the unit of processed points is 2^-1, which halves them.
//
// The readers of DataInput.h are the easier way to a spectrum and its calibrator.
class CIoTOF {
 public:
  // The first two names are not used. Ask Bad() whether the folders exist.
  CIoTOF(std::string unused1, std::string unused2, std::string rawPath,
         std::string processingNumber);

  // Returns QTX_OK, or IOTOF_RAWPATH or IOTOF_PROCPATH for the folder that is missing.
  int SetSpecPath(std::string unused1, std::string unused2, std::string rawPath,
                  std::string processingNumber);
  std::string GetSpecPath() const { return m_sRawPath; }
  bool Bad() const { return !m_bGood; }

  // Both return QTX_OK or IOTOF_LOADSPEC; `real` matters for processed points alone. A raw file may
  // have exactly half the points, and the rest is 0. A load that fails leaves no intensities.
  int LoadSpec(bool raw, bool real);
  // Writes the intensities, in units of 2^NC_proc, to "fid.new", "1r.new" or "1i.new". Raw points
  // are loaded without a unit: set m_nNCProc to 0 to get them back as they were saved.
  int SaveSpec(bool raw, bool real);

  void FillTransRec(CoTransRecTOF& constants) const;
  // A mass for each point that was loaded.
  void CalcMassVector(const CCoTransTOF& transform);

  std::vector<double> m_vIntensities;
  std::vector<double> m_vMasses;

  // The parameters, by the names of their keys.
  double m_dML1 = 0.0, m_dML2 = 0.0, m_dML3 = 0.0;
  double m_dDelay = -1.0, m_dDW = -1.0;  // the time of the first point, and that between two
  double m_dFRLow = 0.0, m_dSWh = 0.0;   // the lowest frequency and the sweep width
  double m_dParent = 0.0;                // the precursor of a fragment spectrum
  double m_dUrefl = 0.0, m_dRefFull = 0.0;
  double m_dTVaul = 0.0;
  int m_nTD = -1;  // the number of points; "SI" of the processing replaces it
  int m_nNC = 0;   // not applied
  int m_nNCProc = -1;
  int m_nTilt = -1;  // 1 for " yes", 0 for anything else
  int m_nDM = 0;
  int m_nCalmet = 0;
  int m_nByteOrderRaw = 0, m_nByteOrderProcessed = 0;  // not applied
  std::string m_sQTXCal;                               // the text of a calibrator

  bool m_bGood = false;
  std::string m_sRawPath, m_sProcPath, m_sAcqusPath, m_sProcsPath;
  std::vector<std::string> m_vConstructorArguments;

 private:
  static bool findValueString(std::string_view line, std::string_view key, std::string& value);
  void SetParameterPaths();
  bool ReadParameters(bool raw);
  bool ReadPoints(bool raw, bool real);
  std::string DataPath(bool raw, bool real) const;
};

}  // namespace ZELM::QTX::UNSUPPORTED
