#include "VyrCell.h"

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrLyingLinks.h"

VyrCell::VyrCell(VyrGeoFactory* factory, VyrBody* maker)
    : VyrTopology(factory, kCell), makerTag_(maker ? maker->GetTag() : 0) {}

VyrCell::~VyrCell() = default;
