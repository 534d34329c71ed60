#pragma once

namespace ZELM::QTX {

// Grades values between 0 and 1, and combines such grades into one.
class CFuzzyLogic {
 public:
  // The grade of x on a ramp from 0 at a to 1 at b; 0.5 everywhere when a equals b.
  static double LinearMembership(double a, double b, double x);
  // 0 up to a, 1 from b to c, 0 from d on, and straight in between.
  static double TrapezoidMembership(double a, double b, double c, double d, double x);
  // 1 from c on, away from a. Towards a it falls as a Gaussian that is 0.5 at a.
  static double HalfGaussMembership(double a, double c, double x);
  // 1 from b to c, with Gaussian flanks that are 0.5 at a and at d.
  static double GaussTrapezoidMembership(double a, double b, double c, double d, double x);
  // The logistic curve that is 0.5 at a and 0.05 at b.
  static double SigmoidMembership(double a, double b, double x);

  // The lowest grade (And), the highest (Or) or the distance of two, with the weight w, and their
  // mean with the weight 1 - w: a good grade makes up in part for a bad one.
  static double CompensatoryAnd2(double a, double b, double w);
  static double CompensatoryAnd3(double a, double b, double c, double w);
  static double CompensatoryAnd4(double a, double b, double c, double d, double w);
  static double CompensatoryOr2(double a, double b, double w);
  static double CompensatoryOr3(double a, double b, double c, double w);
  static double CompensatoryOr4(double a, double b, double c, double d, double w);
  static double CompensatoryDifference2(double a, double b, double w);
  // The mean weighs a with wa and c with wc.
  static double WeightedCompensatoryOr2(double a, double wa, double c, double wc, double w);
};

}  // namespace ZELM::QTX
