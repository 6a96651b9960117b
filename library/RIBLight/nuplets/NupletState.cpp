/*
 * Keeps what a nuplet knows about each support and each end, and exchanges its tracks and end
 * vertices. Contacts depend on the cells they were found with, so SwapTrack and SwapEndVertex
 * clear them through ClearContact, while AddTrack and AddEndVertex are the plain setters beneath.
 * Side -1 uses the first slot of an end array and side 1 the second. Further nuplets hang on
 * either end as owned chains.
 */
#include <utility>

#include "NupletContacts.h"
#include "RibDebugDisplay.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrRef.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibTool.h"
#include "VyrVertex.h"

// State of a nuplet on its supports, and the exchange of its cells.

namespace {

// Null also when the vertex has a plain point instead of a macro point, so callers need another
// source for the place.
VyrPoint* GetPointOn(const VyrVertex& vertex, const VyrEdgeCurve* curve) {
  const auto* const macroPoint = VyrAs<VyrMacroPoint>(vertex.GetPoint());
  return macroPoint ? macroPoint->GetPointOn(curve) : nullptr;
}
}  // namespace

// 2 sets both ends; a value other than -1, 1 and 2 changes nothing.
void VyrTopRibNuplet::SetVertexIsOnExactInterpol(bool on, int which) {
  if (which == -1 || which == 2) vertexOnExactInterpol_[0] = on;
  if (which == 1 || which == 2) vertexOnExactInterpol_[1] = on;
}

bool VyrTopRibNuplet::SetSplitEnd(int end) {
  // The end can be chosen only once: a second call fails and keeps the first choice, even if it
  // asks for the same end.
  if ((end != -1 && end != 1) || splitEnd_ != 0) return false;
  splitEnd_ = end;
  return true;
}

bool VyrTopRibNuplet::GetOutsideOfUsefulLimitsTwistParams(VyrCrvParam& first, VyrCrvParam& second) const {
  if (!twistParams_) return false;
  first = (*twistParams_)[0];
  second = (*twistParams_)[1];
  return true;
}

void VyrTopRibNuplet::SetOutsideOfUsefulLimitsTwistParams(const VyrCrvParam& first, const VyrCrvParam& second) {
  twistParams_ = {first, second};
}

short VyrTopRibNuplet::GetCommonTrackOrientation() {
  return GetGeoNuplet()->GetCommonTrackOrientation();
}

VyrBody* VyrTopRibNuplet::GetSupportBody(int i) const {
  VyrTopRibMacroTool* const macroTool = GetMacroTool();
  return macroTool ? macroTool->GetSupportBody(i) : nullptr;
}

VyrDomain* VyrTopRibNuplet::GetSupportDomain(int i) const {
  return GetTool()->GetSupportDomain(i);
}

// ---- Of one support

void VyrTopRibNuplet::GetComplFaceForConversion(int i, VyrFace*& face, int& orientation) const {
  face = nullptr;
  orientation = ComplFace().orientation;
  CheckSupportIndex(i);
  // There is room for two supports only, so a third one gets the defaults set above.
  if (i > 2) return;
  face = complFacesForConversion_[i - 1].face;
  orientation = complFacesForConversion_[i - 1].orientation;
}

void VyrTopRibNuplet::SetComplFaceForConversion(int i, VyrFace* face, int orientation) {
  if (GetDimension() != 2) throw QuillonInternalError(QuillonFault::BadSupport);
  CheckSupportIndex(i);
  complFacesForConversion_[i - 1] = {face, orientation};
}

int VyrTopRibNuplet::GetTypeVsParting(int i) const {
  return GetSupp(i)->GetPartingType();
}

void VyrTopRibNuplet::SetTypeVsParting(int type, int i) {
  GetSupp(i)->SetPartingType(type);
}

VyrTopRibNuplet::StateOfNuplet VyrTopRibNuplet::GetRelimState(int direction, int i) const {
  if (direction != -1 && direction != 1) throw QuillonInternalError(QuillonFault::BadDirection);
  CheckSupportIndex(i);
  // Two states per support, side -1 first: support 2 in direction 1 has index 2 * 1 + 1 = 3. An
  // empty array means that no state was ever set.
  return relimStates_.empty() ? kStateUnknown : relimStates_[2 * (i - 1) + (direction == -1 ? 0 : 1)];
}

void VyrTopRibNuplet::SetRelimState(int direction, int i, StateOfNuplet state) {
  if (direction != -1 && direction != 1) throw QuillonInternalError(QuillonFault::BadDirection);
  CheckSupportIndex(i);
  // Makes the array on first use with all states unknown; at later calls the size already fits and
  // nothing is lost.
  relimStates_.resize(ends_.size(), kStateUnknown);
  relimStates_[2 * (i - 1) + (direction == -1 ? 0 : 1)] = state;
}

void VyrTopRibNuplet::ClearContact(int side, int i) {
  End& end = GetEnd(side, i);
  end.contactType = VyrSupContact::kEmpty;
  end.linkCell = nullptr;
  // The candidate found for this support goes with the contact, or it could bring the old result
  // back. The end vertex stays.
  if (VyrTopRibNupletCand* const candidates = nupletCands_[side == -1 ? 0 : 1].get()) candidates->ClearSupCand(i);
}

VyrTopRibSupCand* VyrTopRibNuplet::GetSupCand(int direction, int i) {
  VyrTopRibNupletCand* const candidates = GetNupletCand(direction);
  VyrTopRibSupCand* const found = candidates ? candidates->ReadSupCandidate(i - 1) : nullptr;
  // A missing candidate is reported here, while HasSupCand returns null quietly and suits a mere
  // question.
  if (!found) VyrKronull();
  return found;
}

VyrTopRibSupCand* VyrTopRibNuplet::HasSupCand(int direction, int i) const {
  const VyrTopRibNupletCand* const candidates = nupletCands_[direction == -1 ? 0 : 1].get();
  return candidates ? candidates->ReadSupCandidate(i - 1) : nullptr;
}

// ---- Rolling supports

int VyrTopRibNuplet::GetNbOutRollingSupports() const {
  VyrTopRibTool* const tool = GetTool();
  int count = 0;
  for (int k = 1; k <= tool->GetNbRollingSupp(); ++k) {
    if (!IsNupletIn(*this, tool->GetPosRolling(k))) ++count;
  }
  return count;
}

bool VyrTopRibNuplet::AreAllRollingSupportsOut() const {
  // Also true for a tool without rolling supports, as 0 equals 0.
  return GetNbOutRollingSupports() == GetTool()->GetNbRollingSupp();
}

bool VyrTopRibNuplet::IsNupletInOnAllOtherRollingSupports(int i) const {
  VyrTopRibTool* const tool = GetTool();
  for (int k = 1; k <= tool->GetNbRollingSupp(); ++k) {
    const int support = tool->GetPosRolling(k);
    // The index is that of a support, not its rank among the rolling ones. Without any other
    // rolling support the answer is true.
    if (support != i && !IsNupletIn(*this, support)) return false;
  }
  return true;
}

// ---- Extra nuplets

void VyrTopRibNuplet::SetExtraNuplet(int direction, VyrTopRibNuplet* nuplet) {
  const int end = direction == -1 ? 0 : 1;
  VyrTopRibNuplet* last = this;
  while (last->extraNuplets_[end]) last = last->extraNuplets_[end].get();
  // Appends behind the last one and takes ownership: a chain A, B becomes A, B, C. Null leaves the
  // chain as it is.
  last->extraNuplets_[end].reset(nuplet);
  if (nuplet) nuplet->DisplayAsExtra();
}

VyrTopRibNuplet* VyrTopRibNuplet::NextExtraNuplet(int direction) const {
  return extraNuplets_[direction == -1 ? 0 : 1].get();
}

VyrTopRibNuplet* VyrTopRibNuplet::ExtractExtraNuplet(int direction) {
  // The caller becomes the owner. The rest of the chain hangs on the extracted nuplet and leaves
  // with it.
  return extraNuplets_[direction == -1 ? 0 : 1].release();
}

void VyrTopRibNuplet::RemoveExtraNuplets() {
  // Each nuplet owns the next, so this destroys both chains entirely.
  for (auto& chain : extraNuplets_) chain.reset();
}

// ---- Exchange of cells

VyrVertex* VyrTopRibNuplet::GetVertexInNuplet(int side, int i, VyrVertex** endVertex) {
  VyrVertex* const vertex = GetEndVertex(side, i);
  if (endVertex) *endVertex = vertex;
  VyrBody* const body = vertex ? GetCreationBody() : nullptr;
  // A vertex that may be changed in the creation body is used as it is; only others get a
  // replacement.
  if (!body || vertex->CanBeChangedIn(body)) return vertex;

  VyrMacroPoint* const place = body->GetFactory()->CreateMacroPoint();
  VyrVertex* const replacement = body->CreateVertex(place);
  for (int j = 1; j <= GetDimension(); ++j) {
    // Supports that shared the old vertex at this end must share the new one too, or the end would
    // fall apart.
    if (GetEndVertex(side, j) != vertex) continue;
    if (place->GetNbPoints() == 0 && geoNuplet_) {
      const auto* const curve = VyrAs<VyrEdgeCurve>(geoNuplet_->GetTrack(j - 1));
      // One point on a track is enough, so the search stops with the first that is found.
      if (VyrPoint* const point = curve ? GetPointOn(*vertex, curve) : nullptr) place->AddPoint(point);
    }
    // Set without clearing the contact, because the replacement lies at the same place.
    AddEndVertex(side, replacement, j);
  }
  if (place->GetNbPoints() == 0) {
    // No track offered a point, so the position of the old vertex is taken; the new one must not
    // stay without a point.
    place->AddPoint(body->GetFactory()->CreateCartesianPoint(vertex->GetMathPoint()));
  }
  return replacement;
}

VyrCell* VyrTopRibNuplet::SwapTrack(int i, VyrCell* track, VyrCell* expectedOld, bool updateGeometry) {
  VyrCell* const old = GetTrack(i);
  // Null can mean a refused exchange as well as a support that had no track before.
  if (expectedOld && expectedOld != old) return nullptr;
  AddTrack(track, i, updateGeometry);
  // With a single track all supports hold the same cell, so none may keep the old one.
  for (int j = 1; IsSingleTrack() && j <= GetDimension(); ++j) AddTrack(track, j, updateGeometry);
  if (GetTopRibDebug(1)) {
    CleanDebug();
    ShowTrack(nullptr, nullptr, nullptr, nullptr);
  }
  ClearContact(-1, i);
  ClearContact(1, i);
  return old;
}

void VyrTopRibNuplet::SwapEndVertex(VyrVertex* vertex, int support, int side) {
  // Setting the same vertex again keeps the contact.
  if (GetEndVertex(side, support) == vertex) return;
  AddEndVertex(side, vertex, support);
  ClearContact(side, support);
}

void VyrTopRibNuplet::UpdateEndVertex(VyrVertex* oldVertex, VyrVertex* newVertex) {
  if (oldVertex == newVertex) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    for (const int side : {-1, 1}) {
      if (GetEndVertex(side, i) != oldVertex) continue;
      // A vertex that was made for another track has no place on this one yet.
      const VyrRef<VyrPointOnEdgeCurve> place(GetEndPointOnEdgeCurve(side, i));
      SwapEndVertex(newVertex, i, side);
      if (place && !GetEndPointOnEdgeCurve(side, i)) AddEndPointOnEdgeCurve(side, i, place.get());
    }
    for (const int side : {1, -1}) {
      // Ends exchanged above have lost their link already; this reaches the ends that have another
      // vertex but are linked to the old one.
      if (oldVertex && GetLinkCell(side, i) == oldVertex) GetEnd(side, i).linkCell = newVertex;
    }
  }
}

void VyrTopRibNuplet::NotifyCellChange(VyrCell* newCell, VyrCell* oldCell) {
  // A null old cell would match the ends that have no link at all.
  if (!oldCell || newCell == oldCell) return;
  for (End& end : ends_) {
    if (end.linkCell.get() != oldCell) continue;
    // The new cell is not taken over as link, as the contact was found with the old one and has to
    // be determined again.
    end.contactType = VyrSupContact::kEmpty;
    end.linkCell = nullptr;
  }
}
