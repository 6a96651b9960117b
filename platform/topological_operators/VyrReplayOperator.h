#pragma once
#include "VyrForward.h"

// Type of every loader of recorded operators; the entry point of one is "VyrLoad" + operator id.
using VyrLoadFunction = VyrKroOperator*(VyrKroStream&, short major, short minor);

// The operator that a record holds, from a stream rewound with its replay context. Null when there is no loader or the
// record cannot be used. The caller deletes it.
VyrKroOperator* VyrReplayOperator(VyrKroStream& stream);
