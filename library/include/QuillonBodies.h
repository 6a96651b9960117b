#pragma once
// For hosts: triangles of bodies, bodies moved or copied, checks of their soundness, and points in solids.
#include "QuillonModel.h"
#include "VyrCheckerBody.h"
#include "VyrKroTessBody.h"
#include "VyrPositionPtVolOperator.h"
#include "VyrTransfoManager.h"
