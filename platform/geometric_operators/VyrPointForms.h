/*
 * Generates overloads that unwrap a VyrPoint and forward the other arguments unchanged to the
 * maker of the same name. The pointer is tested before GetMathPoint() runs; a null one leads to
 * VyrKronull() and, should that return, to a null result.
 */
#pragma once
#include <utility>

#include "VyrForward.h"
#include "VyrKronull.h"
#include "VyrPoint.h"

// The makers that take a VyrMathPoint also take a VyrPoint in its place: this gives them that form.
#define VYR_POINT_FORM(Make)                                                                                  \
  template <class... Rest>                                                                                    \
  auto Make(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPoint* point, Rest&&... rest) \
      ->decltype(Make(factory, configuration, point->GetMathPoint(), std::forward<Rest>(rest)...)) {          \
    if (point) return Make(factory, configuration, point->GetMathPoint(), std::forward<Rest>(rest)...);       \
    VyrKronull();                                                                                             \
    return nullptr;                                                                                           \
  }                                                                                                           \
  static_assert(true)

// The decltype takes over the return type of the chosen maker, and drops this overload where no
// maker accepts the forwarded arguments.
VYR_POINT_FORM(VyrCreateInclusion);
VYR_POINT_FORM(VyrCreateDistanceMin);
VYR_POINT_FORM(VyrCreateDistanceMinLim);
