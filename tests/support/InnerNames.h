#pragma once

// First of all includes where a test links to classes that the library keeps to itself (VyrOwnName.h).
#include "VyrOwnName.h"
#undef VYR_OWN_NAME
#define VYR_OWN_NAME
