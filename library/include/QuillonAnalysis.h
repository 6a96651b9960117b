#pragma once
// For hosts: distances, where wires and vertices lie, and how smoothly wires run.
#include "QuillonModel.h"
#include "VyrDistanceBodyBody.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrInternalDynCreateMassProperties1DOnEdge.h"
#include "VyrLocationVertexOnShell.h"
#include "VyrLocationVertexOnWire.h"
#include "VyrLocationWireOnShell.h"
#include "VyrTopCheckType.h"
#include "VyrWireAnalysis.h"
