#pragma once
#include "VyrForward.h"
#include "VyrMathBox.h"

// Where the normals of faces point, of any length and with either sign, as a box of vectors from the origin. Holds them
// all; a face of which nothing is known has every direction.
VyrMathBox VyrGetNormalBox(const VyrFace& face);
// False when nothing in one box is seen from anything in the other one along one of the normals.
bool VyrMayFace(const VyrMathBox& from, const VyrMathBox& normals, const VyrMathBox& to);
