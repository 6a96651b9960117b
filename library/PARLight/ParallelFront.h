#pragma once

struct VyrParallelRun;

// Parallels along shells with walls and bosses beside the wire: what lies behind a wall belongs to no single tangent
// piece. What the ribs of the pieces leave open is taken from the front of all strings of the distance's length. At a
// distance in space the line is followed face by face.

// With round corners, at a constant distance: leaves the parallel as a whole in `run.relimited`, and nothing where
// there is none. False, and nothing changes, when that has holes, too. Before the way over pieces it is asked only over
// folds, which lead strings astray, and past holes, over which pieces would cut one another. In older models it only
// takes the place of what is wrong.
bool TraceFront(VyrParallelRun& run, bool onlyOverFolds);
// Adds what the shell still holds of the ways to sharp tips beyond its border.
void TraceOpenCorners(VyrParallelRun& run);
// Along the shell no way leads over windows and notches: what lies behind them goes.
void DropHidden(VyrParallelRun& run);

// Corners are to be sharp, but the wire turns back on itself at one of them.
bool LacksTip(const VyrParallelRun& run);
// Where its pieces were carried on over round edges, or run behind a centre of curvature, what is left may be nearer to
// the wire than the distance.
bool ComesNearAlongShell(VyrParallelRun& run);
