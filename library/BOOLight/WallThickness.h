#pragma once

class CellFDM;

// A distance below which two faces surely do not come, known without a search because they are the two sides of a wall
// or pipe. 0 or less when nothing is known.
double GetWallThickness(CellFDM& face1, CellFDM& face2);
