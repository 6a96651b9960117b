#pragma once
#include <utility>

#include "VyrForward.h"
#include "VyrKronull.h"
#include "VyrPoint.h"

// The makers that take a VyrMathPoint also take a VyrPoint in its place.
#define VYR_POINT_FORM(Create)                                                                                  \
  template <class... Rest>                                                                                      \
  auto Create(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPoint* point, Rest&&... rest) \
      ->decltype(Create(factory, configuration, point->GetMathPoint(), std::forward<Rest>(rest)...)) {          \
    if (point) return Create(factory, configuration, point->GetMathPoint(), std::forward<Rest>(rest)...);       \
    VyrKronull();                                                                                               \
    return nullptr;                                                                                             \
  }
