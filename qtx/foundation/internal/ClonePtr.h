#pragma once

#include <memory>
#include <type_traits>
#include <utility>

namespace ZELM::QTX::internal {

// Owns an object that may be of a derived class, and copies it when it is copied itself, so that a
// class with such members needs no copy operations of its own. Everything that replaces the object
// copies before it releases: an object may be handed its own member back.
//
// The copy is made by the object's Clone() or Copy(), else by its copy constructor. A polymorphic
// class needs one of the two unless it is final or declares kCopiedAsValue.
template <class T>
class ClonePtr {
 public:
  ClonePtr() = default;
  ClonePtr(std::nullptr_t) {}
  ClonePtr(std::unique_ptr<T> object) : m_object(std::move(object)) {}
  explicit ClonePtr(const T& object) : m_object(Clone(object)) {}

  ClonePtr(const ClonePtr& other) : m_object(other ? Clone(*other) : nullptr) {}
  ClonePtr(ClonePtr&&) noexcept = default;
  ClonePtr& operator=(ClonePtr other) noexcept {
    m_object.swap(other.m_object);
    return *this;
  }

  // The object belongs to a value: a constant owner gives out a mutable object, as a pointer does.
  T* get() const { return m_object.get(); }
  T& operator*() const { return *m_object; }
  T* operator->() const { return m_object.get(); }
  explicit operator bool() const { return m_object != nullptr; }

  void reset() { m_object.reset(); }

  static std::unique_ptr<T> Clone(const T& object) {
    if constexpr (requires { object.Clone(); }) {
      return std::unique_ptr<T>(static_cast<T*>(object.Clone()));
    } else if constexpr (requires { object.Copy(); }) {
      return std::unique_ptr<T>(static_cast<T*>(object.Copy()));
    } else {
      static_assert(
          !std::is_polymorphic_v<T> || std::is_final_v<T> || requires { T::kCopiedAsValue; },
          "Without Clone() or Copy() an object of a derived class would be sliced.");
      return std::make_unique<T>(object);
    }
  }

 private:
  std::unique_ptr<T> m_object;
};

}  // namespace ZELM::QTX::internal
