#pragma once

#include <array>
#include <string>

// The isoelectric point of a peptide or protein: the pH at which it has no net charge. The sequence
// is written in one-letter codes. Any other character, also a small letter, is a residue without a
// charged side chain. An empty sequence gives 0.
class CpI {
 public:
  // The first two hold pKa values of free amino acids, the third those within a peptide.
  enum E_PKATABLE : int { PKA_AMINO_ACIDS_1 = 0, PKA_AMINO_ACIDS_2 = 1, PKA_PEPTIDES = 2 };
  // Only free cysteines, which are not in a disulfide bridge, are acids.
  enum E_CYSSTATE : int { CYS_BOUND = 0, CYS_FREE = 1 };

  static constexpr double kDefaultAccuracy = 0.001;

  CpI() = default;
  explicit CpI(const std::string& sequence) { SetSequence(sequence); }
  CpI(const CpI&) = default;
  CpI& operator=(const CpI&) = default;
  virtual ~CpI() = default;

  void SetSequence(const std::string& sequence);

  // The settings of Calculate_pI. The accuracy, 0.001 by default, is one of the charge, not of the
  // pH: a peptide without charged side chains has nearly no charge over a wide range, and needs
  // 1e-5 or less. The table is PKA_AMINO_ACIDS_1 by default, and cysteines are CYS_BOUND.
  void SetAccuracy(double accuracy) { m_accuracy = accuracy; }
  double GetAccuracy() const { return m_accuracy; }
  void SetMode(E_PKATABLE table) { m_table = table; }
  E_PKATABLE GetMode() const { return m_table; }
  void SetCysState(E_CYSSTATE state) { m_cysteine = state; }
  E_CYSSTATE GetCysState() const { return m_cysteine; }

  // With the chosen table. A single amino acid has its tabulated value.
  double Calculate_pI() const;

  // With a fixed set of pKa values, in which cysteine is always an acid; to 0.001 in pH, from 0
  // to 14.
  double Calculate_pI2() const;

 private:
  std::string m_sequence;
  std::array<int, 21> m_composition{};
  double m_accuracy = kDefaultAccuracy;
  E_PKATABLE m_table = PKA_AMINO_ACIDS_1;
  E_CYSSTATE m_cysteine = CYS_BOUND;
};
