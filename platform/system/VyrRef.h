#pragma once
#include <utility>

// Holds exactly one reference on an object that has AddRef and Release. Null is allowed.
template <class T>
class VyrRef {
public:
  VyrRef(T* object = nullptr) : object_(object) {
    if (object_) object_->AddRef();
  }
  VyrRef(const VyrRef& other) : VyrRef(other.object_) {}
  VyrRef(VyrRef&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ~VyrRef() {
    if (object_) object_->Release();
  }
  // The new reference is taken before the old one is released: both may be the same object.
  VyrRef& operator=(VyrRef other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  // Takes over the reference of whoever made the object.
  static VyrRef Adopt(T* object) {
    VyrRef ref;
    ref.object_ = object;
    return ref;
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  bool operator==(const VyrRef& other) const { return object_ == other.object_; }

private:
  T* object_;
};
