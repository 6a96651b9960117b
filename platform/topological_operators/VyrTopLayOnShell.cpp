/*
 * Forwards factory and data to the base operator; neither body is kept.
 */
#include "VyrTopLayOnShell.h"

#include "VyrErrors.h"

VyrTopLayOnShell::VyrTopLayOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, VyrBody*)
    : VyrTopOperator(factory, data) {}
