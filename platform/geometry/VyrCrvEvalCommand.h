#pragma once

// What an evaluation of a curve computes. What the command does not ask for stays as it was.
enum class VyrCrvEvalCommand : int {
  EvalPoint,
  EvalFirstDerivative,
  EvalUpToFirstDerivative,
  EvalUpToSecondDerivative,
  EvalUpToThirdDerivative
};
