/*
 * Decides whether a rib that leaves the base cell of a contact can go on with a candidate cell.
 * VyrTopRibIsNextRolling packs the contact into a RollingJunction and chooses a test by the
 * dimensions of both cells. Two faces are compared by VyrTopRibIsNextRollingSmooth, which the step
 * from an edge onto a face can use too. The orientation comes back through a reference that the
 * tests fill on the way. Between cells of one kind, the propagation type of the support decides
 * whether a sharp passage is accepted.
 */
#include "VyrTopRibIsNextRolling.h"

#include "JunctionSharpness.h"
#include "RibCodes.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrParting.h"
#include "VyrTopData.h"
#include "VyrTopRib.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopSharpness.h"
#include "VyrVertex.h"

namespace {

constexpr int kOnlySmooth = 2;  // propagation type of a support

// The cell, its link and the place at which the rib leaves a support.
struct RollingJunction {
  VyrTopRib& rib;
  VyrTopRibMacroTool& macroTool;
  int support;
  VyrCell *base, *link;
  VyrVertex* vertex;

  bool MeetsParting(VyrCell* candidate) const {
    const VyrParting* const parting = macroTool.GetPartingElement();
    return parting &&
           (parting->IsPartingFace(VyrAs<VyrFace>(base)) || parting->IsPartingFace(VyrAs<VyrFace>(candidate)));
  }
  bool OnlySmooth() const { return macroTool.GetSuppPropagType(support) == kOnlySmooth; }
};

// From a face onto an edge at its border.
bool RollsOntoEdge(const RollingJunction& at, VyrEdge* candidate) {
  if (candidate == at.link) return true;
  VyrSoftwareConfiguration* const configuration = at.macroTool.GetSoftwareConfiguration();
  VyrVertex* const linkVertex = VyrAs<VyrVertex>(at.link);
  // From this level on, a link that is itself a vertex is the place where tangency is measured;
  // otherwise the end vertex of the contact serves.
  const bool takesLink = linkVertex && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_KeepEdgePropagationBis);
  return TopologicalBasic::CheckTangencyContinuity(configuration, at.base, candidate,
                                                   at.macroTool.GetSupportBody(at.support),
                                                   takesLink ? linkVertex : at.vertex) == kSmooth;
}

// From an edge onto one of the faces beside it, or onto one that goes on from there.
bool RollsOntoFace(const RollingJunction& at, const VyrTopRibSupport& support, VyrCell* candidate, int& orientation) {
  // Stays empty when the link is not an edge, and then only a bumper that is the candidate itself
  // can give true.
  VyrListPtrVyrFace linked;
  if (VyrEdge* const edge = VyrAs<VyrEdge>(at.link)) {
    TopologicalBasic::GetBnddFaces(edge, at.macroTool.GetSupportBody(at.support), linked);
  }
  const bool goesOn =
      VyrIsAtLevel(at.macroTool.GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_KeepEdgePropagation);
  for (int i = 1; i <= support.GetNumberOfBumpers(); ++i) {
    // The orientation is passed along with each bumper, so its value has meaning only together
    // with a return of true.
    VyrCell* const bumper = support.GetBumper(i, &orientation);
    if (bumper == candidate) return true;
    if (!goesOn || !linked.Locate(VyrAs<VyrFace>(bumper))) continue;
    // Smoothness is asked first, even where a sharp passage would do, since this call can replace
    // the orientation of the bumper.
    if (VyrTopRibIsNextRollingSmooth(&at.rib, bumper, candidate, at.link, at.vertex, orientation)) return true;
    // Where sharp passages are accepted, the first linked bumper settles it and later ones are not
    // looked at.
    if (!at.OnlySmooth()) return true;
  }
  return false;
}

bool IsSmoothAt(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrVertex* vertex, VyrFace* face1,
                VyrFace* face2, int& orientation) {
  VyrCrvParam place;
  try {
    if (!vertex->GetParamOnEdge(edge, place) && !TopologicalBasic::GetGeometryOn(vertex, edge, place)) return false;
  } catch (const VyrError& error) {
    if (!VyrTopRibObject::FilteredFlush(error)) throw;
    return false;
  }
  VyrTopData data(configuration);
  VyrTopSharpness sharpness;
  edge->EvalSharpness(&data, place, face1, face2, &sharpness);
  // Set for a sharp edge too, as a caller that accepts one still needs the orientation.
  orientation = sharpness.orientation;
  return sharpness.sharpness == kSmooth;
}

// A parting that runs along an edge of the shell cuts the faces beside it there.
bool CutsBeside(const VyrTopRib& rib, VyrEdge* edge, const VyrFace* face, short& side) {
  const VyrParting* const parting = rib.GetMacroTool()->GetPartingElement();
  VyrCell* carrier = nullptr;
  if (!parting || !parting->IsCuttingEdge(edge, &carrier) || !VyrAs<VyrEdge>(carrier) || !carrier->IsBounding(face)) {
    return false;
  }
  // The same fixed side for either face: when both get it here, the sides are equal and the
  // orientation becomes -1.
  side = 2;
  return true;
}

}  // namespace

// Gives false without a rib, a macro tool, a candidate or the cells of the contact. The nuplet may
// be null: an edge then does not lead onto a face, and between faces the parting does not change
// the orientation.
bool VyrTopRibIsNextRolling(VyrTopRib* rib, int direction, VyrTopRibNuplet* nuplet, int support, VyrSupContact* contact,
                            VyrCell* candidate, bool goodSide, int& orientation) {
  (void)direction;
  (void)goodSide;
  orientation = 0;
  VyrTopRibMacroTool* const macroTool = rib ? rib->GetMacroTool() : nullptr;
  if (!macroTool || !contact || !contact->GetLinkCell() || !contact->GetBaseCell() || !candidate) return false;
  const RollingJunction at{
      *rib, *macroTool, support, contact->GetBaseCell(), contact->GetLinkCell(), contact->GetEndVertex()};
  const int from = at.base->GetDimension(), to = candidate->GetDimension();
  if (from == 2 && to == 1) return RollsOntoEdge(at, static_cast<VyrEdge*>(candidate));
  if (from == 1 && to == 2) return nuplet && RollsOntoFace(at, *nuplet->GetSupp(support), candidate, orientation);
  // Mixed pairs with a vertex end here, so the throw below is left for two cells of equal
  // dimension that are neither edges nor faces.
  if (from != to) return false;

  bool isRolling = false;
  if (from == 1) {
    VyrVertex* const vertex = VyrAs<VyrVertex>(at.link);
    isRolling = vertex ? VyrTopRibEvalSharpness(macroTool->GetSoftwareConfiguration(), static_cast<VyrEdge*>(at.base),
                                                vertex, static_cast<VyrEdge*>(candidate),
                                                macroTool->GetSupportBody(support), orientation) == kSmooth
                       : candidate == at.base;
  } else if (from == 2) {
    // The order matters: the smooth test fills the orientation and must run before a sharp passage
    // is accepted.
    isRolling =
        VyrTopRibIsNextRollingSmooth(rib, at.base, candidate, at.link, at.vertex, orientation) || !at.OnlySmooth();
    // The parting has an orientation of its own.
    if (isRolling && nuplet && at.MeetsParting(candidate)) {
      orientation = macroTool->CalculateGoodOrientation(support, nuplet, at.base, candidate, at.link, false);
    }
  } else {
    throw QuillonInternalError(QuillonFault::WrongKind);
  }
  // Needed for edges, whose sharpness was judged above without regard to the propagation type.
  return isRolling || !at.OnlySmooth();
}

bool VyrTopRibIsNextRollingSmooth(VyrTopRib* rib, VyrCell* cell1, VyrCell* cell2, VyrCell* link, VyrVertex* vertex,
                                  int& orientation) {
  VyrFace *const face1 = VyrAs<VyrFace>(cell1), *const face2 = VyrAs<VyrFace>(cell2);
  if (!rib || !face1 || !face2 || !link) return false;
  VyrSoftwareConfiguration* const configuration = rib->GetSoftwareConfiguration();
  if (VyrVertex* const linkVertex = VyrAs<VyrVertex>(link)) {
    return TopologicalBasic::CheckNormalContinuity(configuration, face1, face2, linkVertex, &orientation) == kSmooth;
  }
  VyrEdge* const edge = VyrAs<VyrEdge>(link);
  if (!edge) throw QuillonInternalError(QuillonFault::WrongKind);

  // A cutting edge stands for a border that is still to come: both sides belong together.
  short side1 = 0, side2 = 0;
  // Both faces are asked, whatever the first answer is, as each call also fills the side of its
  // own face.
  const bool cuts1 = rib->GetMacroTool()->IsACuttingEdge(face1, edge, side1) || CutsBeside(*rib, edge, face1, side1);
  const bool cuts2 = rib->GetMacroTool()->IsACuttingEdge(face2, edge, side2) || CutsBeside(*rib, edge, face2, side2);
  if (cuts1 || cuts2) {
    if (!cuts1) side1 = edge->GetSideInFace(face1);
    if (!cuts2) side2 = edge->GetSideInFace(face2);
    // A face that is not cut has taken its side from the edge, so the two can be compared: sides 1
    // and 2 give 1, sides 2 and 2 give -1. No sharpness is evaluated in this case.
    orientation = side1 != side2 ? 1 : -1;
    return true;
  }
  if (!edge->IsBounding(face1) &&
      VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_SymetricGapMaxConnectCandidates)) {
    return false;
  }
  // With a vertex the sharpness at that place decides; without one it is taken for the edge as a
  // whole.
  if (vertex) return IsSmoothAt(configuration, edge, vertex, face1, face2, orientation);
  VyrTopSharpness sharpness;
  TopologicalBasic::GetGlobalSharpness(configuration, edge, face1, face2, sharpness);
  orientation = sharpness.orientation;
  return sharpness.sharpness == kSmooth;
}
