#pragma once
// For hosts: what two bodies have in common, and the borders of one.
#include "HybridFactories.h"
#include "QuillonModel.h"
#include "VyrHybBoundary.h"
#include "VyrHybIntersect.h"
