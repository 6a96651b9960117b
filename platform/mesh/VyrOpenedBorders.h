#pragma once
#include "VyrFaceLoops.h"
#include "VyrTessSettings.h"

// In the parameter plane a border has no inside when it goes round a closed surface, or leaves both poles in the face.
// Such a face is cut open along ways between its borders and poles, until one line goes round it. Both sides of a way
// have the same points in space, in the mesh they are one. False when no such way is clear of the borders.
bool VyrOpenBorders(const VyrFace& face, const VyrTessSettings& settings, std::vector<VyrFaceLoops::Line>& lines);
