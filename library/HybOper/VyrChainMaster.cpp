/*
 * Sets up a chain master, its name cut to 19 characters.
 */
#include "VyrChainMaster.h"

VyrChainMaster::VyrChainMaster(short slotCount, const char* name)
    : slotCount_(slotCount), name_(std::string(name ? name : "Algo?-").substr(0, 19)) {}
