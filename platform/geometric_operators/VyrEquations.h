#pragma once

// Smooth equations in a few unknowns, at most six of each, and their refinement. Unknowns and values are lengths or
// near them.
class VyrEquations {
public:
  static constexpr int kMost = 6;
  VyrEquations(int unknownCount, int equationCount) : unknowns(unknownCount), equations(equationCount) {}
  virtual ~VyrEquations() = default;

  // Values, and their derivatives row by row (one row for each equation). False where there is no value.
  virtual bool Eval(const double* x, double* values, double* derivatives) const = 0;

  const int unknowns, equations;
};

struct VyrRefinement {
  bool converged = false;
  int turns = 0;
  double residual = 0;  // norm of the values at the end
  int rank = 0;         // of the derivatives there
};

// Newton from x down to rounding, in place. Steps are the shortest that solve the linear system as well as it can be
// solved, halved while the residual grows; unknowns stay inside the limits (null: none). Converged means that the
// values vanish, or that steps have become negligible at their least square: then the residual tells how far it is from
// a solution.
VyrRefinement VyrRefine(const VyrEquations& equations, double* x, const double* low = nullptr,
                        const double* high = nullptr);

// The shortest least-squares solution of matrix * step = right side (rows by columns, row by row). Directions with a
// singular value below `threshold` times the greatest one count as free; answers the rank. When `freeDirection` is
// given it receives a unit vector of the most free direction.
int VyrSolveLeast(int rows, int columns, const double* matrix, const double* right, double* step,
                  double threshold = 1e-10, double* freeDirection = nullptr);
