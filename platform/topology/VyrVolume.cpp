#include "VyrVolume.h"

VyrVolume::VyrVolume(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}
