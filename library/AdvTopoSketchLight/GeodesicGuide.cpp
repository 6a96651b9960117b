/*
 * Unpacks the attributes of a connect tool into the fields of the guide, and looks up the face
 * that carries the edge and the edge's orientation in the wire.
 */
#include "GeodesicGuide.h"

#include "FaceSupports.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrParallelConnectTool.h"
#include "VyrShell.h"
#include "VyrWire.h"

GeodesicGuide::GeodesicGuide(const VyrParallelConnectTool& connectTool, const char* operation) {
  VyrListPtrVyrGeometry attributes;
  connectTool.GetAttributes(attributes);
  // The list counts from 1. Any other number of attributes leaves the fields null, and the check
  // below throws.
  if (attributes.Size() == 4) {
    body = VyrAs<VyrBody>(attributes[1]);
    shell = VyrAs<VyrShell>(attributes[2]);
    wire = VyrAs<VyrWire>(attributes[3]);
    edge = VyrAs<VyrEdge>(attributes[4]);
  }
  target = VyrAs<VyrFace>(connectTool.GetVariableAttribute());
  if (!body || !shell || !wire || !edge || !target)
    throw VyrWembraInputError(VyrWembraInputError::InvalidInput, operation);
  VyrPCurve* pcurve = nullptr;
  support = FindFaceSupportInShell(edge, shell, pcurve, nullptr, nullptr, nullptr);
  wire->GetPosition(edge, &orientation);
}
