#pragma once

struct VyrParallelRun;

// Each raw parallel and what fills the corners at its ends become one wire, which is cleaned where the run asks for it.
// Twisted edges at its ends go first, unless they turn out to lie where they may.
void AssembleParallels(VyrParallelRun& run);
