#pragma once
#include "VyrForward.h"

// 1 when an edge that was made on a face must be cut once more against the face's border: its ends hang on cells that
// are joined there, or it leaves one of them along a border edge.
unsigned char CheckCutAgain(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face,
                            unsigned char faceMustSupportEdge);
