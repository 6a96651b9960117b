#pragma once
// For hosts: bodies cut by others or by one another, what two bodies have in common, and the borders of one.
#include "HybridFactories.h"
#include "QuillonModel.h"
#include "SplitFactories.h"
#include "TrimFactories.h"
#include "VyrHybBoundary.h"
#include "VyrHybDisconnect.h"
#include "VyrHybIntersect.h"
#include "VyrHybSplit.h"
#include "VyrHybTrim.h"
#include "VyrSplitBySurfaceOperator.h"
#include "VyrTopMultiDisconnect.h"
#include "VyrTopTearEdges.h"
