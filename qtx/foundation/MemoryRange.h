#pragma once

#include <concepts>

namespace ZELM::QTX {

// A view of an array that belongs to the caller. It never frees the array and checks no index.
template <std::floating_point T>
class CMemoryRange {
 public:
  CMemoryRange(T* data, unsigned int count) : m_data(data), m_count(count) {}
  virtual ~CMemoryRange() = default;

  unsigned int size() const { return m_count; }
  T* Get_DataPointer() const { return m_data; }

  T& operator[](unsigned int i) const { return m_data[i]; }
  T& at(unsigned int i) const { return m_data[i]; }

 private:
  T* m_data;
  unsigned int m_count;
};

}  // namespace ZELM::QTX
