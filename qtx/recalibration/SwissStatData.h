#pragma once

#include <vector>

namespace ZELM::QTX {

// Where the masses of peptides lie. They cluster around one centre for each nominal mass k, at
// C0 + C1 * k, and a table moves the centres of a range of nominal masses by some ppm of k.
class SwissStatData {
 public:
  virtual ~SwissStatData() = default;
  // A new object of the same class and contents, owned by the caller.
  virtual SwissStatData* Clone() const = 0;

  // The table has an entry for every nominal mass from 0 on, of which those from lowest to highest
  // count, as far as the table reaches.
  void Set_Data(double c0, double c1, int lowest, int highest, const std::vector<int>& table);

  // The mass in units of the spacing of the centres; its nearest whole number is the nominal mass.
  double FractionalNominalMass(double mass) const { return (mass - m_c0) / m_c1; }
  double Centre(double nominalMass) const;
  double NearestCentre(double mass) const;

 protected:
  SwissStatData() = default;
  SwissStatData(const SwissStatData&) = default;
  SwissStatData& operator=(const SwissStatData&) = default;

  static constexpr double kSpacing = 1.00048;

 private:
  double m_c0 = 0.0;
  double m_c1 = kSpacing;
  int m_lowest = 100;
  int m_highest = 102;
  std::vector<int> m_table = std::vector<int>(103);
};

// The centres of singly protonated tryptic peptides, which end in arginine (R) or lysine (K), up
// to the nominal mass 5000.
class SwissStatRKData : public SwissStatData {
 public:
  SwissStatRKData();
  SwissStatData* Clone() const override { return new SwissStatRKData(*this); }
};

}  // namespace ZELM::QTX
