/*
 * Turns general topological objects into their heal classes after checking what they are. The
 * public functions differ only in the type and variant they ask of one shared template, and the
 * overloads on vertex, edge and face let callers leave the choice to the argument's static type.
 * An object that does not fit is reported through VyrKronull and comes back as null.
 */
#include "VyrTopHealCasts.h"

#include "VyrKronull.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealLoopCorner.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealVertex.h"
#include "VyrTopMHealEdge.h"
#include "VyrTopMHealVertex.h"
#include "VyrTopWHealEdge.h"
#include "VyrTopWHealVertex.h"

namespace {
// `variant` 0 takes every heal class of the type.
template <class Heal>
Heal* Cast(VyrTopOpObject* object, VyrTopOpType type, unsigned int variant) {
  // A null object fails before anything is asked of it. With a variant the object must be of
  // exactly that subtype; without one it only has to be something other than plain.
  const bool fits = object && object->IsOfType(type) &&
                    (variant ? object->IsOfSubType(variant) : !object->IsOfSubType(VyrTopOpPlain));
  if (!fits) VyrKronull();
  // static_cast checks nothing at run time, so the test above is all that keeps a wrong object
  // from being used as a Heal.
  return fits ? static_cast<Heal*>(object) : nullptr;
}
}  // namespace

VyrTopHealVertex* VyrCastToHealObject(VyrTopOpVertex* object) {
  return VyrCastToHealVertex(object);
}
VyrTopHealEdge* VyrCastToHealObject(VyrTopOpEdge* object) {
  return VyrCastToHealEdge(object);
}
VyrTopHealFace* VyrCastToHealObject(VyrTopOpFace* object) {
  return VyrCastToHealFace(object);
}
// The result may be of the standard, non-manifold or wire variant; VyrCastToStdHealObject accepts
// the standard one only.
VyrTopHealVertex* VyrCastToHealVertex(VyrTopOpObject* object) {
  return Cast<VyrTopHealVertex>(object, VyrTopOpVertexType, 0);
}
VyrTopHealEdge* VyrCastToHealEdge(VyrTopOpObject* object) {
  return Cast<VyrTopHealEdge>(object, VyrTopOpEdgeType, 0);
}

VyrTopHealVertex* VyrCastToStdHealObject(VyrTopOpVertex* object) {
  return Cast<VyrTopHealVertex>(object, VyrTopOpVertexType, VyrTopOpStandard);
}
VyrTopHealEdge* VyrCastToStdHealObject(VyrTopOpEdge* object) {
  return Cast<VyrTopHealEdge>(object, VyrTopOpEdgeType, VyrTopOpStandard);
}
// Faces are always asked for as standard, so this gives the same result as VyrCastToHealObject.
VyrTopHealFace* VyrCastToStdHealObject(VyrTopOpFace* object) {
  return VyrCastToHealFace(object);
}
VyrTopHealFace* VyrCastToHealFace(VyrTopOpObject* object) {
  return Cast<VyrTopHealFace>(object, VyrTopOpFaceType, VyrTopOpStandard);
}
VyrTopHealLoopCorner* VyrCastToHealLoopCorner(VyrTopOpObject* object) {
  return Cast<VyrTopHealLoopCorner>(object, VyrTopOpLoopCornerType, VyrTopOpStandard);
}
VyrTopHealSmoothSector* VyrCastToHealSmoothSector(VyrTopOpObject* object) {
  return Cast<VyrTopHealSmoothSector>(object, VyrTopOpSmoothSectorType, VyrTopOpStandard);
}

VyrTopMHealVertex* VyrCastToMHealObject(VyrTopOpVertex* object) {
  return VyrCastToMHealVertex(object);
}
VyrTopMHealEdge* VyrCastToMHealObject(VyrTopOpEdge* object) {
  return VyrCastToMHealEdge(object);
}
VyrTopMHealVertex* VyrCastToMHealVertex(VyrTopOpObject* object) {
  return Cast<VyrTopMHealVertex>(object, VyrTopOpVertexType, VyrTopOpNonManifold);
}
VyrTopMHealEdge* VyrCastToMHealEdge(VyrTopOpObject* object) {
  return Cast<VyrTopMHealEdge>(object, VyrTopOpEdgeType, VyrTopOpNonManifold);
}

VyrTopWHealVertex* VyrCastToWHealObject(VyrTopOpVertex* object) {
  return VyrCastToWHealVertex(object);
}
VyrTopWHealEdge* VyrCastToWHealObject(VyrTopOpEdge* object) {
  return VyrCastToWHealEdge(object);
}
VyrTopWHealVertex* VyrCastToWHealVertex(VyrTopOpObject* object) {
  return Cast<VyrTopWHealVertex>(object, VyrTopOpVertexType, VyrTopOpWireMode);
}
VyrTopWHealEdge* VyrCastToWHealEdge(VyrTopOpObject* object) {
  return Cast<VyrTopWHealEdge>(object, VyrTopOpEdgeType, VyrTopOpWireMode);
}

// A null object and an object without a container both yield null. The kind of container is not
// checked, so the object must belong to a heal container.
VyrTopHealContainer* VyrGetHealContainer(const VyrTopOpObject* object) {
  VyrTopOpContainer* const container = object ? object->GetContainer() : nullptr;
  if (!container) VyrKronull();
  return static_cast<VyrTopHealContainer*>(container);
}
