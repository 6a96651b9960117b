#pragma once
// For hosts: geodesics on shells, and the distance along a shell for parallels.
#include "QuillonModel.h"
#include "VyrSketchGeodesic.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopGeodesicPtPt.h"
