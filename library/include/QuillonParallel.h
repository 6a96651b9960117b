#pragma once
// For hosts: wires offset on a shell.
#include "CreateExtrapolParallelTool.h"
#include "QuillonModel.h"
#include "VyrCreateTopDistanceTools.h"
#include "VyrCreateTopParallel.h"
#include "VyrDistanceTool.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrInterpolatedLaw.h"
#include "VyrTopParallel.h"
