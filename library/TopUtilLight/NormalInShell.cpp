/*
 * Evaluates the face's own normal first and reverses it only when the shell reports side -1.
 */
#include "NormalInShell.h"

#include "VyrFace.h"
#include "VyrSurParam.h"

VyrMathVector EvalNormalInShell(const VyrTopology* shell, const VyrFace* face, const VyrSurParam& at) {
  VyrMathVector normal;
  short side = 1;
  if (!face->EvalNormal(at, normal)) return {};
  if (shell) shell->Owns(face, &side);
  return side == -1 ? -normal : normal;
}
