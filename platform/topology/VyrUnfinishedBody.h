#pragma once
#include "VyrForward.h"

// A new body that leaves the factory again unless it is kept, with the cells and the geometry that the run has made for
// it. So an operator that throws half-way leaves nothing behind, without a handler of its own:
//
//   VyrUnfinishedBody body(GetFactory());
//   Build(body.Get());  // may throw
//   SetResult(body.Keep());
class VyrUnfinishedBody {
public:
  explicit VyrUnfinishedBody(VyrGeoFactory* factory);
  ~VyrUnfinishedBody();
  VyrUnfinishedBody(const VyrUnfinishedBody&) = delete;
  VyrUnfinishedBody& operator=(const VyrUnfinishedBody&) = delete;

  VyrBody* Get() const { return body_; }
  VyrBody* Keep();

private:
  VyrBody* body_;
};
