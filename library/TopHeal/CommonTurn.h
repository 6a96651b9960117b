#pragma once
#include <optional>

#include "VyrMathTransformation.h"
#include "VyrTopHealForward.h"

// The turn that has taken all replaced surfaces to their new ones, as when a shaft goes round with its keyway: about
// the axis of a round one that lies where it was, while the neighbours slide on their surfaces. None where no plane or
// axis has turned.
std::optional<VyrMathTransformation> FindCommonTurn(const VyrTopHealContainer& container);

// How the new surface looks where the move leads the former one: to the same side, 1, or to the other one, -1. 0 where
// it lies elsewhere.
short CompareSides(const VyrSurface& former, const VyrMathTransformation& move, const VyrSurface& present);
