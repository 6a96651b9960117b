#pragma once
// For hosts: shortest lines on shells.
#include "QuillonModel.h"
#include "VyrSketchGeodesic.h"
#include "VyrTopGeodesicPtPt.h"
