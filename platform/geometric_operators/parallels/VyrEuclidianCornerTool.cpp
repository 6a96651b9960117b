/*
 * Keeps a corner radius beside the side its base takes.
 */
#include "VyrEuclidianCornerTool.h"

VyrEuclidianCornerTool::VyrEuclidianCornerTool(VyrSoftwareConfiguration*, int side, double radius)
    : VyrIPGMConnectTool(side), radius_(radius) {}
