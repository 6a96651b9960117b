#pragma once
#include "VyrForward.h"

// Whether a body bounds the matter that a trim of two closed ones leaves, by the sides that stay of each: looks at both
// sides of all their faces. Where all that lies on both bodies was placed wrongly, a result is closed all the same.
bool VyrHasMatterOfTrim(const VyrBody* result, const VyrBody& first, short side1, const VyrBody& second, short side2);
