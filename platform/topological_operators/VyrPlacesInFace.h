#pragma once
#include <functional>

#include "VyrForward.h"
#include "VyrSurParam.h"

// Tries places spread over the inside of a face until one serves. Ask for its inner place first: that is known already.
bool VyrServesInFace(const VyrFace& face, const std::function<bool(const VyrSurParam&)>& serves);
