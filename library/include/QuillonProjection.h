#pragma once
// For hosts: vertices and wires projected on wires and shells, or laid down there.
#include "HybridFactories.h"
#include "QuillonModel.h"
#include "VyrExtHybProject.h"
#include "VyrHybProject.h"
#include "VyrLayDownOperator.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrSimplifyToolSetters.h"
#include "VyrTopProjection.h"
