#pragma once
#include "VyrForward.h"

// Switches, drops and tests the links by which cells lie on others and cut them. An active link cuts at the next
// disconnection, a quiet one only tells where a cell lies. Works on frozen bodies and changes nothing in the model.
class VyrTopCutting {
public:
  // Mode 0 makes the links of the cutting body to the other one active, mode 1 quiet again. Without a cut body: to any.
  // Corners that the cut may replace count as touched from then on.
  static void ActivateCutting(VyrBody* cutting, VyrBody* cut, int mode);
  static void DesactivateCutting(VyrBody* cutting);
  static void DesactivateCutting(VyrCell* cell);
  // Drops all links of a body, or of one cell, to the other body.
  static void DestroyCutting(VyrTopology* cutting, VyrBody* cut);
  static void DestroyCutting(VyrTopology* cutting, const VyrListPtrVyrBody& cut);

  // Points part no shell: they leave the cutting body. False when nothing is left of it.
  static bool DropPoints(VyrBody* cutting);

  static int IsCuttingOrLyingOn(VyrCell* cell, VyrCell* on);
  static int IsCuttingOrLyingOn(VyrDomain* domain, VyrDomain* on);
  static int IsCuttingOrLyingOn(VyrBody* body, VyrBody* on);
  // The p-curve of an edge that lies on or crosses a face without bounding it, else null.
  static VyrCurve* GetCuttingOrLyingGeometryOn(VyrEdge* edge, VyrFace* face);
};
