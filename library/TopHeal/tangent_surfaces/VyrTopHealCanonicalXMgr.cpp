/*
 * Keeps a register of tangent intersections with the surfaces on their two sides, and finds
 * entries by comparing surface addresses. AddEdge fills three lists in step, so one index, counted
 * from 1, gives an intersection and both its surfaces. Close ends that phase; use counts, iso
 * lines and seam sides need it done and at least one intersection present. Recorded seam sides and
 * special vertices then steer which parameter ComputeParamOnRecordedSurface gives a point.
 */
#include "VyrTopHealCanonicalXMgr.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrSurface.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

namespace {
int Count(const VyrListPtrVyrSurface& list, const VyrSurface* surface) {
  return static_cast<int>(std::count(list.begin(), list.end(), surface));
}
}  // namespace

VyrTopHealCanonicalXMgr::VyrTopHealCanonicalXMgr() = default;
VyrTopHealCanonicalXMgr::~VyrTopHealCanonicalXMgr() = default;

// ---- Registration

void VyrTopHealCanonicalXMgr::AddEdge(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return;
  Require(!isClosed_ && !edges_.Locate(edge));
  VyrTopHealFace *const face1 = edge->GetFaceAt(1), *const face2 = edge->GetFaceAt(2);
  Require(face1 && face2 && face1->IsCanonical() && face2->IsCanonical());
  // The first edge sets the tolerance for the whole register; later ones do not change it.
  if (edges_.Size() == 0) resolution_ = edge->GetResolution();
  edges_.Append(edge);

  auto created = std::make_unique<VyrTopHealCanonicalX>(this, edge);
  // Taken before the move empties the owner. The lists hold plain pointers, good only as long as
  // the object given to the edge lives.
  VyrTopHealCanonicalX* const intersection = created.get();
  edge->SetCanonicalX(std::move(created));
  VyrSurface *const first = face1->GetSurface(), *const second = face2->GetSurface();
  // The new entry is not in the lists yet, so it cannot find itself. The first match wins: of
  // three edges with one curve and the same surfaces, the second and third both refer to the
  // first.
  for (int i = 1; i <= intersections_.Size(); ++i) {
    const bool isSamePair =
        (surfaces1_[i] == first && surfaces2_[i] == second) || (surfaces1_[i] == second && surfaces2_[i] == first);
    if (!isSamePair || intersections_[i]->GetEdge()->GetEdgeCurve() != edge->GetEdgeCurve()) continue;
    intersection->SetReference(intersections_[i]);
    break;
  }
  intersections_.Append(intersection);
  surfaces1_.Append(first);
  surfaces2_.Append(second);
}

void VyrTopHealCanonicalXMgr::Close() {
  isClosed_ = true;
  count_ = intersections_.Size();
  if (count_ == 0) VyrKronull();
}

// ---- Questions

unsigned int VyrTopHealCanonicalXMgr::CountSurfaceUses(VyrTopHealEdge* edge) {
  if (VyrIsMissing({edge})) return 0;
  Require(isClosed_ && count_ > 0 && !edge->IsNonManifold());
  int uses = 0;
  for (int i : {1, 2}) {
    const VyrSurface* const surface = edge->GetFaceAt(i)->GetSurface();
    // An intersection within one surface stands in both lists, and both faces ask for that
    // surface, so alone it yields 4; one between two different surfaces yields 2.
    uses += Count(surfaces1_, surface) + Count(surfaces2_, surface);
  }
  return static_cast<unsigned int>(uses);
}

// The order of the surfaces does not matter, and both may be the same: RunOnOneSurface asks that
// way and accepts only one or two entries back.
void VyrTopHealCanonicalXMgr::GetIntersectionsOnSurfacePair(const VyrSurface* first, const VyrSurface* second,
                                                            VyrListPtrVyrTopHealCanonicalX& intersections) {
  intersections.RemoveAll();
  for (int i = 1; i <= intersections_.Size(); ++i) {
    const bool isPair =
        (surfaces1_[i] == first && surfaces2_[i] == second) || (surfaces1_[i] == second && surfaces2_[i] == first);
    if (isPair && !intersections_[i]->IsShared()) intersections.Append(intersections_[i]);
  }
}

void VyrTopHealCanonicalXMgr::GetIsoLinesOnFace(const VyrTopHealCanonicalX* intersection, VyrTopOpFace* face,
                                                std::vector<VyrTopHealIsoLine>& lines) {
  lines.clear();
  if (VyrIsMissing({intersection, face})) return;
  Require(isClosed_ && count_ > 0 && face->IsOfKind2Or4());
  const VyrSurface* const surface = face->GetSurface();
  double lowU, lowV, highU, highV;
  surface->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  for (int i = 1; i <= count_; ++i) {
    VyrTopHealCanonicalX* const other = intersections_[i];
    const bool isOnSurface = surfaces1_[i] == surface || surfaces2_[i] == surface;
    // Intersections not computed yet are passed over, so the answer depends on when it is asked
    // for.
    if (other == intersection || !isOnSurface || !other->IsComputed()) continue;
    const double* const u = other->GetIsoUOfSurface(surface);
    if (!u) continue;
    const bool isOnSeam = std::min(std::abs(*u - lowU), std::abs(*u - highU)) <= resolution_;
    lines.push_back({*u, isOnSeam, other->GetEdge()});
  }
  if (lines.size() == 2 && lines[1].u < lines[0].u) std::swap(lines[0], lines[1]);
}

// ---- Seams and poles

void VyrTopHealCanonicalXMgr::RecordSeamSide(VyrSurface* surface, int isoCode, bool isLowSide) {
  if (VyrIsMissing({surface})) return;
  Require(isClosed_ && count_ > 0 && Count(surfaces1_, surface) + Count(surfaces2_, surface) > 0 &&
          !recordedSurfaces_.Locate(surface));
  // Surface, code and side belong together by position, from 1 in this list and from 0 in the
  // vectors, hence record - 1 on reading.
  recordedSurfaces_.Append(surface);
  isoCodes_.push_back(isoCode);
  lowSides_.push_back(isLowSide);
}

void VyrTopHealCanonicalXMgr::AddSeamVertex(VyrTopOpVertex* vertex, VyrTopOpFace* face) {
  if (VyrIsMissing({vertex, face})) return;
  Require(!face->IsOfKind4());
  seamVertices_.emplace_back(vertex, face);
}

void VyrTopHealCanonicalXMgr::AddPoleVertex(VyrTopOpVertex* vertex, VyrTopOpFace* face) {
  if (VyrIsMissing({vertex, face})) return;
  Require(face->IsSphere());
  poleVertices_.emplace_back(vertex, face);
}

bool VyrTopHealCanonicalXMgr::IsSeamVertex(const VyrTopOpVertex* vertex, const VyrTopOpFace* face) const {
  if (VyrIsMissing({vertex, face})) return false;
  return std::ranges::any_of(seamVertices_, [&](const auto& at) { return at.first == vertex && at.second == face; });
}

void VyrTopHealCanonicalXMgr::ComputeParamOnRecordedSurface(VyrTopOpFace* face, VyrTopHealEdge* edge,
                                                            const VyrMathPoint& point, VyrSurParam& param,
                                                            bool& isOnSeam, bool& isPole) {
  if (VyrIsMissing({face, edge})) return;
  const VyrSurface* const surface = face->GetSurface();
  const int record = recordedSurfaces_.Locate(surface);
  Require(isClosed_ && count_ > 0 && record > 0 && isoCodes_[record - 1] == 1);
  // A result of 2 is taken as the seam and 3 as a pole, where U is left as it is.
  const int found = surface->GetBasicSurface()->GetParam(point, param);
  Require(found >= 1 && found <= 3);
  surface->Rebind(param);
  isOnSeam = found == 2;
  isPole = found == 3;
  if (isPole) return;

  for (VyrTopOpVertex* const end : {edge->GetStartVertex(), edge->GetEndVertex()}) {
    auto* const vertex = static_cast<VyrTopHealVertex*>(end);
    VyrMathPoint target;
    if (!vertex->HasTargetPoint()) continue;
    vertex->GetTargetPoint(target);
    if (target.DistanceTo(point) >= resolution_) continue;
    // The first end whose target coincides with the point decides. Its record can turn a point
    // that the surface reported as ordinary into a pole or seam point.
    isPole = std::ranges::find(poleVertices_, std::pair(end, face)) != poleVertices_.end();
    isOnSeam = isOnSeam || IsSeamVertex(end, face);
    break;
  }
  if (isPole) isOnSeam = false;
  if (!isOnSeam) return;
  double lowU, lowV, highU, highV;
  surface->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  Require(std::min(std::abs(param.GetU() - lowU), std::abs(param.GetU() - highU)) <= resolution_);
  // On the seam one place has two values of U, and the recorded side picks one: with limits 0 and
  // 6, a U of 0 becomes 6 if the high side was recorded.
  param.SetU(lowSides_[record - 1] ? lowU : highU);
}

void VyrTopHealCanonicalXMgr::ReplaceSurface(VyrSurface* former, VyrSurface* surface) {
  if (VyrIsMissing({former, surface})) return;
  Require(isClosed_ && count_ > 0);
  for (VyrListPtrVyrSurface* const list : {&surfaces1_, &surfaces2_}) {
    for (int i = 1; i <= list->Size(); ++i) {
      // A surface may stand in several entries and on both sides of one, so the search goes on
      // after a hit.
      if ((*list)[i] == former) (*list)[i] = surface;
    }
  }
}
