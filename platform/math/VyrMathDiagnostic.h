#pragma once

// Answer of the solvers, handed on unchanged and compared as a number.
enum VyrMathDiagnostic : int { VyrMathSuccess = 0, VyrMathSingularSystem = 5, VyrMathFailure = 9 };
