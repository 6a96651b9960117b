#pragma once
// For hosts: vertices, wires, skins and spheres from geometry, and shells without some of their faces.
#include "PrimitiveFactories.h"
#include "QuillonModel.h"
#include "VyrEdgeOperator.h"
#include "VyrRemoveFacesInShell.h"
#include "VyrSolidSphere.h"
#include "VyrTopSkin.h"
#include "VyrTopVertex.h"
#include "VyrTopWireExtr.h"
