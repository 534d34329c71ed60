#pragma once

#include <vector>

#include "qtx/numerics/fits/DoubleFunctor.h"
#include "qtx/numerics/statistics/Random.h"

namespace ZELM::QTX {

class CCalibrator;

// Peak shapes, and random data made of them.
//
// A shape has a centre and a standard deviation sigma in the units of x, and a height or an area.
// The exponentially modified Gaussian (EMG) is a Gaussian with a tail to the right, whose time
// constant is tau; a tau below 1e-6 sigma counts as no tail.
//
// Random numbers come from a generator of the object's own, which a copy continues. One thread at a
// time uses an object.
class CSpectrumFunction {
 public:
  using Iterator = std::vector<double>::iterator;
  using ConstIterator = std::vector<double>::const_iterator;
  using FloatIterator = std::vector<float>::iterator;
  using ConstFloatIterator = std::vector<float>::const_iterator;

  // Cut mode 1 ends a Gaussian 7 sigma from its centre; with any other it has no end.
  static double Gaussian(double x, double centre, double sigma, double height, int cutMode);
  static double NormGaussian(double x, double centre, double sigma, double area, int = 0);
  static double EMGaussian(double x, double centre, double sigma, double tau, double area, int = 0);

  // The share of a Gaussian's area left of x, and that between two positions.
  static double GaussianCDF(double x, double centre, double sigma);
  static double GaussianCDF(double from, double to, double centre, double sigma);

  // The same shapes at n positions, written to y or added to it. To add a shape with cut mode 1,
  // the positions must ascend: only those within 7 sigma are visited.
  static void Gaussian(ConstIterator x, Iterator y, int n, double centre, double sigma,
                       double height, bool add, int cutMode);
  static void Gaussian(ConstIterator x, FloatIterator y, int n, double centre, float sigma,
                       float height, bool add, int cutMode);
  static void Gaussian(ConstFloatIterator x, FloatIterator y, int n, float centre, float sigma,
                       float height, bool add, int cutMode);
  static void NormGaussian(ConstIterator x, Iterator y, int n, double centre, double sigma,
                           double area, bool add, int cutMode);
  static void EMGaussian(ConstIterator x, Iterator y, int n, double centre, double sigma,
                         double tau, double area, bool add, int cutMode);

  // Position and height of the maximum of an EMG, its positions at half that height and their
  // distance. When there is no maximum, the results stay untouched and the error code becomes
  // CFUNCTIONS_EMGMAXIMUM_NOINCLUSION.
  void EMGMaximum(double& xMax, double& yMax, double centre, double sigma, double tau, double area);
  void EMGCharacteristics(double& xMax, double& yMax, double& fwhm, double& left, double& right,
                          double centre, double sigma, double tau, double area);
  void EMGCharacteristics(double& xMax, double& yMax, double& fwhm, double centre, double sigma,
                          double tau, double area);
  int GetErrorCode() const { return m_errorCode; }

  // Positive left of the maximum of an EMG, negative right of it.
  static double EMG_hfunc1(double x, double centre, double sigma, double tau);

  void SeedRandom(unsigned int seed) { m_random.Seed(seed); }
  double UniformRandom() { return m_random.Rand(); }                   // in [0, 1)
  double UniformRandomPM1() { return 2.0 * (m_random.Rand() - 0.5); }  // in [-1, 1)
  double NormalRandom(double mean, double sigma);

  // Adds noise, each kind where its parameter is above 0: that of counted ions, whose number is y
  // times countFactor; then that of the constant sigmaAbs; then that of sigmaRel as a share of y.
  void NoiseToData(std::vector<double>& y, double sigmaAbs, double sigmaRel, double countFactor);

  // Simulated ions, added to the intensities over a mass axis that the calibrator describes. An ion
  // is one point; or a Gaussian of whole counts, whose intensity is the number of ions; or an EMG,
  // whose intensity is its area. The width is a sigma in raw units of the calibrator, tau one in
  // mass units. Ions that do not fit on the axis are left out.
  //
  // These need a whole calibrator: their source is qtx/calibration/SpectrumFunction_Ions.cpp.
  enum E_IONSHAPE : int { ION_POINT = 0, ION_COUNTS = 1, ION_EMG = 2 };  // in this order
  void AddIonToSpectrum(const CCalibrator& calibrator, const std::vector<double>& masses,
                        std::vector<double>& intensities, double mass, double intensity,
                        int shapeMode, double width, double tau);

  // `count` random ions. Their mean intensity is baseIntensity at the start of the axis and grows
  // by intensitySlope for each unit of mass; intensityFwhm is its spread. Their masses spread
  // evenly over the axis, or over Gaussian peaks that become about equally high.
  void RandomIonsToData(const CCalibrator& calibrator, const std::vector<double>& masses,
                        std::vector<double>& intensities, unsigned int count, double baseIntensity,
                        int shapeMode, double intensitySlope, double intensityFwhm,
                        double widthFwhm, double tau);
  void RandomIonsToData(const CCalibrator& calibrator, const std::vector<double>& masses,
                        std::vector<double>& intensities, unsigned int count,
                        std::vector<double>& centres, std::vector<double>& centreFwhms,
                        double baseIntensity, int shapeMode, double intensitySlope,
                        double intensityFwhm, double widthFwhm, double tau);
  // The same for ions of whole counts, in peaks given by sigma.
  void RandomPeaksToData(const CCalibrator& calibrator, const std::vector<double>& masses,
                         std::vector<double>& intensities, unsigned int count,
                         std::vector<double>& centres, std::vector<double>& centreSigmas,
                         double baseIntensity, double intensitySlope, double intensityFwhm,
                         double widthFwhm);
  // The same in a peak at every whole mass: chemical noise.
  void OneDaRandomNoiseToData(const CCalibrator& calibrator, const std::vector<double>& masses,
                              std::vector<double>& intensities, unsigned int count, double peakFwhm,
                              double baseIntensity, double intensitySlope, double intensityFwhm,
                              double widthFwhm);

  // A test spectrum of n points (100000 without n) from 500 in steps of 0.02. Type 1 is a peak at
  // 1250 with noise, type 2 is flat and zero, any other is noise alone.
  void GenTestData(std::vector<double>& x, std::vector<double>& y, int n, int type);
  void GenTestData(std::vector<double>& x, std::vector<double>& y, int type);

 private:
  int m_errorCode = CQTXError::QTX_OK;
  CRandom0Imp m_random;
};

// Half of hmax minus the EMG: its zeros are the positions at half height.
class CEMGFwhmFunctor : public CDoubleFunctor {
 public:
  CEMGFwhmFunctor(double centre, double sigma, double tau, double amplitude, double hmax)
      : m_centre(centre), m_sigma(sigma), m_tau(tau), m_amplitude(amplitude), m_hmax(hmax) {}

  double operator()(double x) const override;
  // Evaluates the first position alone.
  void operator()(const std::vector<double>& x, std::vector<double>& y) const override;

 private:
  double m_centre;
  double m_sigma;
  double m_tau;
  double m_amplitude;
  double m_hmax;
};

}  // namespace ZELM::QTX
