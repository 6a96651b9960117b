#pragma once
#include <utility>

#include "VyrGeoFactory.h"

// An object that a function makes in a factory for a moment. It leaves the factory with this one, whatever happens in
// between, unless it is kept.
template <class T>
class VyrScratch {
public:
  VyrScratch(VyrGeoFactory* factory, T* object) : factory_(factory), object_(object) {}
  ~VyrScratch() {
    if (object_) factory_->Remove(object_);
  }
  VyrScratch(const VyrScratch&) = delete;
  VyrScratch& operator=(const VyrScratch&) = delete;

  T* Get() const { return object_; }
  T* Keep() { return std::exchange(object_, nullptr); }
  // Another object in the place of this one, which goes.
  void Replace(T* object) {
    if (T* const old = std::exchange(object_, object)) factory_->Remove(old);
  }

private:
  VyrGeoFactory* factory_;
  T* object_;
};
