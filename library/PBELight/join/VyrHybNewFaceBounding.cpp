/*
 * Ties one face to one edge along a piece of curve, given by a curve and two parameters, and
 * remembers the edge it came from. Create hands the border to the cell store and registers it with
 * its edge and its face; MoveToFace, MoveToEdge and Detach keep these links in step afterwards. An
 * origin edge lists an edge as its image as long as some border there comes from it, so Create,
 * MoveToEdge and Detach ask IsOnlyOfOrigin before touching that list. Points and the inclusion
 * operator are made on demand and kept.
 */
#include "VyrHybNewFaceBounding.h"

#include "JoinCells.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrExtHybAssemble.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewVertex.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsMissing.h"
#include "VyrMassProperties1D.h"

VyrHybNewFaceBounding* VyrHybNewFaceBounding::Create(VyrHybNewEdge* edge, VyrHybNewFace* face, VyrHybNewEdge* origin,
                                                     const Place& place, VyrCurve* curve, const VyrCrvParam& start,
                                                     const VyrCrvParam& end, int position) {
  std::unique_ptr<VyrHybNewFaceBounding> made(new VyrHybNewFaceBounding);
  VyrHybNewFaceBounding* border = made.get();
  border->edge_ = edge;
  border->face_ = face;
  border->origin_ = origin;
  border->place_ = place;
  border->curve_ = curve;
  border->start_ = start, border->end_ = end;
  // The cells take ownership here; the edge and the face get the plain pointer.
  edge->GetCells().AddHFaceBounding(std::move(made));
  edge->AddFaceBorder(border);
  face->AddBorder(border, position);
  if (border->IsOnlyOfOrigin()) origin->AddImage(edge);
  return border;
}

VyrHybNewFaceBounding::~VyrHybNewFaceBounding() = default;

// Start and end are swapped when the loop runs against the edge, so first and last follow the
// loop.
VyrHybNewVertex* VyrHybNewFaceBounding::GetFirstVertex() const {
  return GetOrientationInLoop() == 1 ? edge_->GetStartVertex() : edge_->GetEndVertex();
}

VyrHybNewVertex* VyrHybNewFaceBounding::GetLastVertex() const {
  return GetOrientationInLoop() == 1 ? edge_->GetEndVertex() : edge_->GetStartVertex();
}

VyrCurve* VyrHybNewFaceBounding::GetCurveAndLimits(short* sense, VyrCrvParam* start, VyrCrvParam* end,
                                                   VyrCrvLimits* limits) const {
  if (sense) *sense = end_ < start_ ? -1 : 1;
  if (start) *start = start_;
  if (end) *end = end_;
  if (limits) *limits = VyrCrvLimits(start_, end_);
  return curve_;
}

VyrMathPoint VyrHybNewFaceBounding::GetPoint(int end) const {
  // Evaluated once for each end; the moves to another face or edge leave curve and parameters
  // alone, so the cached points stay right.
  std::optional<VyrMathPoint>& point = end == 1 ? startPoint_ : endPoint_;
  if (!point) point = curve_->EvalPoint(end == 1 ? start_ : end_);
  return *point;
}

VyrInclusionPtCrv* VyrHybNewFaceBounding::GetInclusion(VyrExtHybAssemble* join) {
  if (VyrIsMissing({join, curve_})) return nullptr;
  if (!inclusion_) {
    inclusion_.reset(VyrCreateInclusion(join->GetFactory(), join->GetSoftwareConfiguration(), VyrMathPoint(), curve_,
                                        join->GetTolerance(), VyrSkillAdvanced));
  }
  return inclusion_.get();
}

void VyrHybNewFaceBounding::ForgetInclusion() {
  inclusion_.reset();
}

std::array<VyrMathPoint, 3> VyrHybNewFaceBounding::GetInnerPlaces() const {
  const auto getPlace = [this](double ratio) {
    VyrCrvParam place;
    place.SetParam(ratio, start_, end_);
    return curve_->EvalPoint(place);
  };
  return {getPlace(0.25), getPlace(0.5), getPlace(0.75)};
}

bool VyrHybNewFaceBounding::Passes(const VyrMathPoint& place, VyrExtHybAssemble* join) {
  VyrInclusionPtCrv* const search = GetInclusion(join);
  // The operator is shared between calls and was built with a dummy point, so tolerance, limits
  // and point have to be set before Run.
  search->SetTolerance(join->GetTolerance());
  search->SetLimits(VyrCrvLimits(start_, end_));
  search->SetPoint(place);
  search->Run();
  search->BeginningPoint();
  return search->NextPoint();
}

double VyrHybNewFaceBounding::GetRoughLength() const {
  VyrMassProperties1D length(edge_ ? edge_->GetJoin()->GetSoftwareConfiguration() : nullptr, curve_);
  // The lower parameter goes first: a border from 5 to 2 is measured from 2 to 5.
  return start_ < end_ ? length.GetRoughLengthFromParams(start_, end_) : length.GetRoughLengthFromParams(end_, start_);
}

VyrEdge* VyrHybNewFaceBounding::GetOriginInputEdge(VyrEdgeCurve** curve) const {
  auto* edge = origin_ ? static_cast<VyrEdge*>(origin_->GetOriginCell()) : nullptr;
  if (VyrIsMissing({edge})) return nullptr;
  if (curve) *curve = edge->GetCurve();
  return edge;
}

bool VyrHybNewFaceBounding::HasOriginOf(const VyrHybNewFaceBounding& other) const {
  return origin_ == other.origin_ || origin_->GetOriginCell() == other.origin_->GetOriginCell();
}

// Looks among the borders of the same face at that vertex. A single candidate is the answer; a
// second one makes the choice ambiguous and leaves it to the face.
VyrHybNewFaceBounding* VyrHybNewFaceBounding::FindNeighbourBorder(int end, bool differentOrigin) const {
  if (detached_) return nullptr;
  const VyrHybNewVertex* const vertex = end == 1 ? edge_->GetStartVertex() : edge_->GetEndVertex();
  VyrHybNewFaceBounding* found = nullptr;
  for (const VyrHybNewEdge* edge : vertex->GetEdges()) {
    for (VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
      if (border == this || border->face_ != face_ || (differentOrigin && HasOriginOf(*border))) continue;
      if (found) return face_->GetNeighbourBorder(this, end);  // the loop passes here more than once
      found = border;
    }
  }
  return found;
}

void VyrHybNewFaceBounding::MoveToFace(VyrHybNewFace* face) {
  face_->RemoveBorder(this);
  face_ = face;
  face->AddBorder(this);
}

bool VyrHybNewFaceBounding::IsOnlyOfOrigin() const {
  for (const VyrHybNewFaceBounding* other : edge_->GetFaceBorders()) {
    if (other != this && other->origin_ == origin_) return false;
  }
  return true;
}

void VyrHybNewFaceBounding::MoveToEdge(VyrHybNewEdge* edge) {
  // Asked while edge_ is still the old edge, because IsOnlyOfOrigin looks at the borders there;
  // the same question after the move is about the new edge.
  if (IsOnlyOfOrigin()) origin_->RemoveImage(edge_);
  edge_->RemoveFaceBorder(this);
  edge_ = edge;
  edge->AddFaceBorder(this);
  if (IsOnlyOfOrigin()) origin_->AddImage(edge);
}

void VyrHybNewFaceBounding::Detach(bool keepEdge) {
  if (detached_) return;
  // Set before the rest, so that a call coming back here from the removal of the edge or face ends
  // at once.
  detached_ = true;
  if (IsOnlyOfOrigin()) origin_->RemoveImage(edge_);
  VyrHybNewEdge* const edge = edge_;
  VyrHybNewFace* const face = face_;
  if (edge->RemoveFaceBorder(this) && !keepEdge) edge->Remove(1);
  face->RemoveBorder(this);
  if (!face->GetNbBorders()) face->Remove(1);
  // Cleared last: IsOnlyOfOrigin above still reads edge_.
  edge_ = nullptr;
  face_ = nullptr;
  inclusion_.reset();
}
