#include "VyrEdge.h"

VyrEdge::VyrEdge(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

VyrEdge::~VyrEdge() = default;
