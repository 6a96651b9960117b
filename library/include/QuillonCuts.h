#pragma once
// For hosts: one body cut by another, what two bodies have in common, and the borders of one.
#include "HybridFactories.h"
#include "QuillonModel.h"
#include "SplitFactories.h"
#include "VyrHybBoundary.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrSplitBySurfaceOperator.h"
