/*
 * Puts two generators behind CRandom, which picks one from a table by strategy and forwards its
 * calls to it. The ranges of GetRandom are built on Rand() alone, so they work alike for both
 * generators, and each call uses up one number of the sequence.
 */
#include "qtx/numerics/statistics/Random.h"

#include <utility>

#include "qtx/foundation/internal/Numbers.h"
#include "qtx/foundation/internal/Strategy.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr StrategyRow<CRandomImp> kGenerators[] = {
    MakeRow<CRandomImp, CRandom0Imp>(CRandom::LINEAR_CONGRUENTIAL),
    MakeRow<CRandomImp, CRandom3Imp>(CRandom::SUBTRACTIVE),
};

std::unique_ptr<CRandomImp> MakeGenerator(int strategy) {
  auto generator = MakeStrategy<CRandomImp>(kGenerators, strategy);
  return generator ? std::move(generator) : std::make_unique<CRandom0Imp>();
}

// The number of values in [min, max] can exceed the range of Int, hence the double.
template <class Int>
Int UniformInteger(double uniform, Int min, Int max) {
  // Keeps a uniform value of 1 from giving max + 1. Below that, min 1 and max 6 make 6 values, and
  // 0.5 gives 1 + 3 = 4.
  if (uniform >= 1.0) return max;
  const double count = static_cast<double>(max - min) + 1.0;
  return min + SaturatingCast<Int>(uniform * count);
}

constexpr std::int64_t kSubtractiveModulus = 1000000000;

// For a and b in 0..modulus - 1 the result stays in that range: 3 less 5 gives 999999998.
std::int64_t SubtractModulo(std::int64_t a, std::int64_t b) {
  return a < b ? a - b + kSubtractiveModulus : a - b;
}

}  // namespace

// m_strategy keeps the value that was asked for, even when MakeGenerator falls back to the linear
// congruential generator.
CRandom::CRandom(ENUM_STRATEGY strategy)
    : m_strategy(strategy), m_generator(MakeGenerator(strategy)) {}

CRandom::CRandom(ENUM_STRATEGY strategy, std::uint64_t seed) : CRandom(strategy) { Seed(seed); }

CRandom& CRandom::operator=(const CRandom& other) {
  // The new generator is made first, so an exception leaves the object unchanged. Assigning an
  // object to itself restarts its sequence.
  m_generator = MakeGenerator(other.m_strategy);
  m_strategy = other.m_strategy;
  return *this;
}

// Defined here because the unique_ptr needs the complete CRandomImp to delete it.
CRandom::~CRandom() = default;

void CRandom::Seed(std::uint64_t seed) { m_generator->Seed(seed); }
double CRandom::Rand() { return m_generator->Rand(); }
std::uint64_t CRandom::RandInt() { return m_generator->RandInt(); }
std::uint64_t CRandom::RandMax() const { return m_generator->RandMax(); }
std::uint64_t CRandom::RandMin() const { return m_generator->RandMin(); }

std::uint64_t CRandom::GetRandom(std::uint64_t min, std::uint64_t max) {
  return m_generator->GetRandom(min, max);
}
unsigned int CRandom::GetRandom(unsigned int min, unsigned int max) {
  return m_generator->GetRandom(min, max);
}
double CRandom::GetRandom(double min, double max) { return m_generator->GetRandom(min, max); }

std::uint64_t CRandomImp::GetRandom(std::uint64_t min, std::uint64_t max) {
  return UniformInteger(Rand(), min, max);
}
unsigned int CRandomImp::GetRandom(unsigned int min, unsigned int max) {
  return UniformInteger(Rand(), min, max);
}
double CRandomImp::GetRandom(double min, double max) { return min + Rand() * (max - min); }

// The generator that the C standard gives as an example.
std::uint64_t CRandom0Imp::RandInt() {
  // The product may wrap at 2^32, which the mask to 31 bits makes harmless. From state 0 the first
  // number is 12345.
  m_state = (m_state * 1103515245u + 12345u) & 0x7fffffffu;
  return m_state;
}

double CRandom0Imp::Rand() { return static_cast<double>(RandInt()) * 0x1p-31; }

// D. E. Knuth's subtractive generator: each number is the one 55 places before it less the one 24
// places before. The table holds the last 55; seeding scatters and mixes them.
void CRandom3Imp::Seed(std::uint64_t seed) {
  constexpr std::uint64_t kSeedOffset = 161803398;
  // The distance modulo 2^64, read as a signed number.
  std::uint64_t distance = kSeedOffset - (seed == 0 ? 1 : seed);
  // Takes the absolute value in unsigned arithmetic, where negation cannot overflow.
  if (distance >> 63 != 0) distance = 0 - distance;

  std::int64_t previous = static_cast<std::int64_t>(distance % kSubtractiveModulus);
  std::int64_t current = 1;
  m_table[55] = previous;
  for (int i = 1; i < 55; ++i) {
    // 21 and 55 have no common factor, so i = 1..54 reaches each place from 1 to 54 once: 21, 42,
    // 8 and so on. Place 55 is already filled.
    const int scattered = 21 * i % 55;
    m_table[scattered] = current;
    current = SubtractModulo(previous, current);
    previous = m_table[scattered];
  }
  for (int round = 0; round < 4; ++round) {
    for (int i = 1; i <= 55; ++i) {
      // The partner stands 31 places further on, around the end: 32 for i = 1, and 1 for i = 25.
      // As the table changes in place, later entries already use mixed ones, so the order of the
      // loop is part of the sequence.
      m_table[i] = SubtractModulo(m_table[i], m_table[1 + (i + 30) % 55]);
    }
  }
  m_next = 0;
  // RandInt advances both indices first and so begins with places 1 and 32. Being 31 places ahead
  // in a ring of 55 is the same as being 24 behind.
  m_subtrahend = 31;
}

std::uint64_t CRandom3Imp::RandInt() {
  m_next = m_next % 55 + 1;
  m_subtrahend = m_subtrahend % 55 + 1;
  // The place still holds the number from 55 calls ago, which the new one replaces.
  m_table[m_next] = SubtractModulo(m_table[m_next], m_table[m_subtrahend]);
  return static_cast<std::uint64_t>(m_table[m_next]);
}

double CRandom3Imp::Rand() {
  // The numbers stay below the modulus, so the quotient stays below 1.
  return static_cast<double>(RandInt()) / static_cast<double>(kSubtractiveModulus);
}

std::uint64_t CRandom3Imp::RandMax() const { return kSubtractiveModulus; }

}  // namespace ZELM::QTX
