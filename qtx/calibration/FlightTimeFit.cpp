#include "qtx/calibration/FlightTimeFit.h"

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>
#include <iterator>

namespace ZELM::QTX {
namespace {

constexpr unsigned kLine = FlightTimeFit::CONSTANT | FlightTimeFit::ROOT;
constexpr unsigned kParabola = kLine | FlightTimeFit::SQUARE;

struct Plan {
  CCalibrator::ENUM_CALIB_MODE mode;
  unsigned onePair;
  unsigned twoPairs;
  unsigned morePairs;
};

constexpr Plan kPlans[] = {
    {CCalibrator::CALIB_DEFAULT, FlightTimeFit::ROOT, kLine, kParabola},
    {CCalibrator::CALIB_OFFSET, FlightTimeFit::CONSTANT, FlightTimeFit::CONSTANT,
     FlightTimeFit::CONSTANT},
    {CCalibrator::CALIB_SCALE, FlightTimeFit::ROOT, FlightTimeFit::ROOT, FlightTimeFit::ROOT},
    {CCalibrator::CALIB_LINEAR, FlightTimeFit::ROOT, kLine, kLine},
    {CCalibrator::CALIB_ROBUST, FlightTimeFit::ROOT, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_ELSE_OFFSET, FlightTimeFit::CONSTANT, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_ELSE_SCALE, FlightTimeFit::ROOT, kLine, kParabola},
    {CCalibrator::CALIB_QUADRATIC_KEEP_OFFSET, FlightTimeFit::ROOT,
     FlightTimeFit::ROOT | FlightTimeFit::SQUARE, kParabola},
    {CCalibrator::CALIB_STRICTLY_LINEAR, FlightTimeFit::ROOT, kLine, kLine},
};

// Fewer reference masses do not tell outliers from the rest.
constexpr std::size_t kFewestPairsOfRobustFit = 10;

}  // namespace

FlightTimeFit FlightTimeFit::OfMode(CCalibrator::ENUM_CALIB_MODE mode, std::size_t pairs) {
  const auto* plan = std::ranges::find(kPlans, mode, &Plan::mode);
  if (plan == std::end(kPlans) || pairs == 0) return {};
  return {pairs == 1   ? plan->onePair
          : pairs == 2 ? plan->twoPairs
                       : plan->morePairs,
          mode == CCalibrator::CALIB_ROBUST && pairs >= kFewestPairsOfRobustFit};
}

bool FlightTimeFit::Run(const std::vector<double>& massRoots,
                        const std::vector<double>& flightTimes,
                        std::vector<double>& coefficients) const {
  constexpr double kSmallestSlope = 1e-8;
  const bool hasMass = std::ranges::any_of(massRoots, [](double root) { return root > 0.0; });
  if (fitted == NONE || !hasMass) return false;

  std::vector<int> powers;
  for (int power = 0; power < static_cast<int>(coefficients.size()); ++power) {
    if ((fitted >> power) & 1) powers.push_back(power);
  }
  if (powers.size() > massRoots.size()) return false;

  Eigen::MatrixXd terms(massRoots.size(), powers.size());
  Eigen::VectorXd times(massRoots.size());
  for (Eigen::Index row = 0; row < terms.rows(); ++row) {
    times[row] = flightTimes[row];
    for (int power = 0, column = 0; power < static_cast<int>(coefficients.size()); ++power) {
      const double term = std::pow(massRoots[row], power);
      if ((fitted >> power) & 1) {
        terms(row, column++) = term;
      } else {
        times[row] -= coefficients[power] * term;
      }
    }
  }
  const Eigen::ColPivHouseholderQR<Eigen::MatrixXd> solver(terms);
  if (solver.rank() < terms.cols()) return false;
  const Eigen::VectorXd solution = solver.solve(times);
  for (Eigen::Index i = 0; i < solution.size(); ++i) coefficients[powers[i]] = solution[i];

  return std::ranges::all_of(coefficients, [](double c) { return std::isfinite(c); }) &&
         std::abs(coefficients[1]) > kSmallestSlope;
}

}  // namespace ZELM::QTX
