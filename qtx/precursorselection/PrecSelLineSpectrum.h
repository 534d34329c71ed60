#pragma once

#include <algorithm>
#include <new>

namespace ZELM::QTX {

// The lines of one spectrum, as precursor selection reads them. The host writes them into the two
// arrays, in ascending order of mass, and tells how many there are:
//
//   CPrecSelLineSpectrum<double> spectrum(10000);
//   std::ranges::copy(masses, spectrum.m_ptMass);
//   std::ranges::copy(intensities, spectrum.m_ptIntensity);
//   spectrum.SetUsedSize(masses.size());
//
// The spectrum owns its arrays. When memory is short nothing is thrown, and both sizes are 0.
template <class T>
class CPrecSelLineSpectrum {
 public:
  T* m_ptMass = nullptr;  // m/z
  T* m_ptIntensity = nullptr;

  CPrecSelLineSpectrum() = default;
  explicit CPrecSelLineSpectrum(unsigned int capacity) { Allocate(capacity); }
  ~CPrecSelLineSpectrum() { Release(); }

  // Copies all that is allocated.
  CPrecSelLineSpectrum(const CPrecSelLineSpectrum& other) {
    Allocate(other.m_allocatedSize);
    TakeOver(other, other.m_allocatedSize);
  }
  // Copies the used lines, into the arrays that are there if these are long enough.
  CPrecSelLineSpectrum& operator=(const CPrecSelLineSpectrum& other) {
    if (&other == this) return *this;
    if (other.m_allocatedSize > m_allocatedSize) Allocate(other.m_allocatedSize);
    TakeOver(other, std::min(other.m_usedSize, other.m_allocatedSize));
    return *this;
  }

  // The setters only note the numbers.
  unsigned int GetAllocatedSize() const { return m_allocatedSize; }
  void SetAllocatedSize(unsigned int capacity) { m_allocatedSize = capacity; }
  unsigned int GetUsedSize() const { return m_usedSize; }
  void SetUsedSize(unsigned int lines) { m_usedSize = lines; }
  void IncrementUsedSize(unsigned int lines) { m_usedSize += lines; }

 private:
  bool HasArrays() const { return m_ptMass != nullptr && m_ptIntensity != nullptr; }

  void Release() {
    delete[] m_ptMass;
    delete[] m_ptIntensity;
  }

  void Allocate(unsigned int capacity) {
    Release();
    m_ptMass = new (std::nothrow) T[capacity]();
    m_ptIntensity = new (std::nothrow) T[capacity]();
    m_allocatedSize = HasArrays() ? capacity : 0;
  }

  void TakeOver(const CPrecSelLineSpectrum& other, unsigned int lines) {
    m_allocatedSize = m_usedSize = 0;
    if (!HasArrays() || !other.HasArrays()) return;
    std::copy_n(other.m_ptMass, lines, m_ptMass);
    std::copy_n(other.m_ptIntensity, lines, m_ptIntensity);
    m_allocatedSize = other.m_allocatedSize;
    m_usedSize = other.m_usedSize;
  }

  unsigned int m_allocatedSize = 0;
  unsigned int m_usedSize = 0;
};

}  // namespace ZELM::QTX
