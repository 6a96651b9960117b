#include "VyrVertex.h"

VyrVertex::VyrVertex(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}
