#pragma once
#include <functional>
#include <optional>

#include "VyrForward.h"
#include "VyrMathPoint.h"

// Finds a place inside two faces on one surface where that surface passes itself: where the profile of an extrusion or
// a revolution, or of one that lies beside it, crosses itself or comes round the axis. Places that `isShared` knows do
// not count. Other surfaces give none.
std::optional<VyrMathPoint> VyrFindSheetCrossing(const VyrFace& a, const VyrFace& b,
                                                 const std::function<bool(const VyrMathPoint&)>& isShared);
