#pragma once
// For hosts: many sheets or wires joined into one body, where their edges run together, and borders made to fit before.
#include "QuillonModel.h"
#include "VyrCreateTopAssemble.h"
#include "VyrHybAssemble.h"
#include "VyrKroProgressBar.h"
#include "VyrTopBoundaryHomogenize.h"
#include "VyrTopCoincidentEdgesFinder.h"
#include "VyrTopologicalOperator.h"
