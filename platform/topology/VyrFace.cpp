#include "VyrFace.h"

VyrFace::VyrFace(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}
