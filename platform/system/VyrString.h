#pragma once
#include <string>

#include "VyrRawColl.h"

// Texts are UTF-8.
using VyrString = std::string;
using VyrUnicodeString = std::string;
using VyrRawCollString = VyrRawColl<VyrString>;
using VyrListValVyrString = VyrRawColl<VyrString>;
using VyrListValVyrUnicodeString = VyrRawColl<VyrString>;
