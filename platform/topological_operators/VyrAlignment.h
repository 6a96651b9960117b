#pragma once
#include <optional>

#include "VyrForward.h"
#include "VyrMathVector.h"

// The short way on which a tool comes to lie exactly in the plane faces of a body beside which it stands by nearly the
// resolution. None where nothing is gained: between faces nearer than half the resolution, where no plane faces meet,
// or where the tool would only come nearly as far beside others.
std::optional<VyrMathVector> VyrFindAlignment(const VyrBody& tool, const VyrBody& body);
