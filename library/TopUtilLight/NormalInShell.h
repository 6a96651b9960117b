#pragma once
#include "VyrMathVector.h"

class VyrFace;
class VyrSurParam;
class VyrTopology;

// Unit normal of a face as the face is oriented in a shell, or in the body that holds the shell; without one as it is
// by itself. Null where the surface has none.
VyrMathVector EvalNormalInShell(const VyrTopology* shell, const VyrFace* face, const VyrSurParam& at);
