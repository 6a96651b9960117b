#pragma once
#include <optional>
#include <utility>

#include "VyrCrvParam.h"
#include "VyrForward.h"

// The two parameters at which an edge passes one place, in rising order.
std::optional<std::pair<VyrCrvParam, VyrCrvParam>> VyrFindSelfCrossing(const VyrEdge* edge);
