#pragma once

#include <array>
#include <cstdint>
#include <memory>

namespace ZELM::QTX {

class CRandomImp;

// Pseudo-random numbers that a seed makes reproducible, on every platform and independent of the C
// library's generator. A generator without a seed starts like one with seed 0.
//
// A copy takes over the kind of generator alone and starts its sequence anew, and so does the
// target of an assignment. One thread at a time uses an object.
class CRandom {
 public:
  // Any other value selects the linear congruential generator.
  enum ENUM_STRATEGY : int {
    LINEAR_CONGRUENTIAL = 0,  // 31 bits; the fastest
    SUBTRACTIVE = 1,          // numbers below 1e9 with a far longer period
  };

  CRandom() : CRandom(LINEAR_CONGRUENTIAL) {}
  explicit CRandom(ENUM_STRATEGY strategy);
  explicit CRandom(std::uint64_t seed) : CRandom(LINEAR_CONGRUENTIAL, seed) {}
  CRandom(ENUM_STRATEGY strategy, std::uint64_t seed);
  CRandom(const CRandom& other) : CRandom(other.m_strategy) {}
  CRandom& operator=(const CRandom& other);
  virtual ~CRandom();

  ENUM_STRATEGY GetStrategyID() const { return m_strategy; }

  void Seed(std::uint64_t seed);

  // Uniform in [0, 1).
  double Rand();

  // The generator's own integers, and the bounds that scale them.
  std::uint64_t RandInt();
  std::uint64_t RandMax() const;
  std::uint64_t RandMin() const;

  // Uniform in [min, max]; max must not be below min.
  std::uint64_t GetRandom(std::uint64_t min, std::uint64_t max);
  unsigned int GetRandom(unsigned int min, unsigned int max);
  // Uniform in [min, max).
  double GetRandom(double min, double max);

 private:
  ENUM_STRATEGY m_strategy;
  std::unique_ptr<CRandomImp> m_generator;
};

// A generator behind CRandom. Copies of the concrete generators continue the sequence.
class CRandomImp {
 public:
  virtual ~CRandomImp() = default;
  virtual void Seed(std::uint64_t seed) = 0;
  virtual double Rand() = 0;
  virtual std::uint64_t RandInt() = 0;
  virtual std::uint64_t RandMax() const = 0;
  virtual std::uint64_t RandMin() const = 0;

  std::uint64_t GetRandom(std::uint64_t min, std::uint64_t max);
  unsigned int GetRandom(unsigned int min, unsigned int max);
  double GetRandom(double min, double max);
};

// Linear congruential, modulus 2^31.
class CRandom0Imp : public CRandomImp {
 public:
  void Seed(std::uint64_t seed) override { m_state = static_cast<std::uint32_t>(seed); }
  double Rand() override;
  std::uint64_t RandInt() override;
  std::uint64_t RandMax() const override { return 0x7fffffff; }
  std::uint64_t RandMin() const override { return 0; }

 private:
  std::uint32_t m_state = 0;
};

// Subtractive over a table of 55 numbers, modulus 1e9. Seeds 0 and 1 give the same sequence.
class CRandom3Imp : public CRandomImp {
 public:
  CRandom3Imp() { Seed(0); }
  void Seed(std::uint64_t seed) override;
  double Rand() override;
  std::uint64_t RandInt() override;
  std::uint64_t RandMax() const override;  // the modulus, one above the largest number
  std::uint64_t RandMin() const override { return 0; }

 private:
  std::array<std::int64_t, 56> m_table{};  // the state is in 1..55
  int m_next = 0;
  int m_subtrahend = 0;
};

}  // namespace ZELM::QTX
