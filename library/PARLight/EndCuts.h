#pragma once
#include "VyrForward.h"

struct ParallelTask;
struct VyrG1Parallel;
struct VyrParallelRun;

// What keeps parallels from passing round the ends of an open wire to its other side.

// Arcs about both ends, between the parallels on both sides. Index 0 is the start; a positive entry in `skip` leaves
// that end out. All bodies are the caller's, null where there is none.
void BuildArcsAroundEnds(const ParallelTask& task, VyrBody* wires, VyrLaw** mappings, const int* skip, VyrBody** arcs,
                         VyrBody** vertexBodies);
// Cuts off what runs beyond the ends of the working wire and is nearer to them than the distance. True when there was
// something.
bool CornerOffsetAtExtremities(VyrParallelRun& run, VyrG1Parallel& parallel);
