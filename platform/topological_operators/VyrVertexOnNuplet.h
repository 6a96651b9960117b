#pragma once

// Place of a vertex along a rib: the number of the contact set and the parameter there.
struct VyrVertexOnNuplet {
  int nuplet;
  double param;
};
