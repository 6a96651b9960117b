/*
 * Sets up the six equations of a point common to three surfaces, with a pair of parameters for
 * each surface in x: the first surface's point minus the second's, then minus the third's.
 */
#include "VyrThreeSurfaces.h"

#include <algorithm>

#include "VyrSurSurEquations.h"

bool VyrThreeSurfaces::Eval(const double* x, double* values, double* derivatives) const {
  VyrGeoJet jets[3];
  for (int i = 0; i < 3; ++i) VyrEvalTurned(*views_[i], x + 2 * i, 1, jets[i]);
  std::fill(derivatives, derivatives + 36, 0.0);
  for (int other = 1; other < 3; ++other) {
    const int row = 3 * (other - 1);
    double coordinates[3];
    (jets[0].point - jets[other].point).GetCoord(coordinates);
    std::copy(coordinates, coordinates + 3, values + row);
    for (int k = 0; k < 2; ++k) {
      jets[0].d[k].GetCoord(coordinates);
      for (int i = 0; i < 3; ++i) derivatives[6 * (row + i) + k] = coordinates[i];
      jets[other].d[k].GetCoord(coordinates);
      // Row by row, six unknowns each: other = 2, i = 1, k = 0 goes to 6 * 4 + 4 = 28.
      for (int i = 0; i < 3; ++i) derivatives[6 * (row + i) + 2 * other + k] = -coordinates[i];
    }
  }
  return true;
}
