#include "VyrCellCrossings.h"

#include <cmath>
#include <vector>

#include "VyrBody.h"
#include "VyrBodyOwner.h"
#include "VyrCellsOf.h"
#include "VyrContactFinder.h"
#include "VyrCrossingDepth.h"
#include "VyrDomain.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrHostedRun.h"
#include "VyrSheetCrossing.h"
#include "VyrShellGaps.h"
#include "VyrSideBySide.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"

namespace {

// What leaves a place at a smaller angle counts as if it did at this one.
constexpr double kLeastSine = 0.1;

// Around a vertex everything is one place as far as its points lie apart. Faces that meet there at a slant reach
// through each other the farther: what lies beside one of them shifts the line in which it meets the other.
bool Covers(const VyrVertex& vertex, const VyrMathPoint& place, double tolerance, double sine) {
  const double slant = std::max(sine, kLeastSine), cotangent = std::sqrt(std::max(1 - slant * slant, 0.0)) / slant;
  const double reach = VyrGetCornerReach(vertex) * (1 + cotangent);
  return place.DistanceTo(vertex.GetMathPoint()) < reach + tolerance;
}

// The sine of the angle at which two faces meet beside a place; 1 for other cells.
double FindSine(const VyrCell* a, const VyrCell* b, const VyrMathPoint& place) {
  if (a->GetDimension() != 2 || b->GetDimension() != 2) return 1;
  VyrMathVector normals[2];
  for (const int k : {0, 1}) {
    const auto* const face = static_cast<const VyrFace*>(k == 0 ? a : b);
    VyrSurParam at;
    if (face->GetSurface()->GetParam(place, at) == 0 || !face->EvalNormal(at, normals[k])) return 1;
  }
  return (normals[0] ^ normals[1]).Norm();
}

// The same along an edge, as far as its curves lie apart.
bool RunsBy(const VyrEdge& edge, const VyrMathPoint& place, double tolerance, double sine) {
  return VyrGetDistanceFrom(edge, place) < edge.GetCurve()->GetGap() / std::max(sine, kLeastSine) + tolerance;
}

bool AreOnOneSurface(const VyrFace& a, const VyrFace& b) {
  return a.GetSurface()->IsSameSurface(b.GetSurface());
}

// Two faces that touch where they meet part slowly. The gap there may let them cross far away, but no deeper than it
// is.
bool StayTogether(const VyrFace& a, const VyrFace& b, const VyrMathPoint& from, const VyrMathPoint& to, double gap) {
  constexpr int kSteps = 8;
  for (int i = 1; i < kSteps; ++i) {
    const VyrMathPoint between = from + (to - from) * (static_cast<double>(i) / kSteps);
    VyrSurParam at, beside;
    if (a.GetSurface()->GetParam(between, at) == 0) return false;
    const VyrMathPoint place = a.GetSurface()->EvalPoint(at);
    if (b.GetSurface()->GetParam(place, beside) == 0) return false;
    if (b.GetSurface()->EvalPoint(beside).DistanceTo(place) > gap) return false;
  }
  return true;
}

// The places that two cells share anyhow.
class CommonPlaces {
public:
  CommonPlaces(const VyrCell* a, const VyrCell* b) : a_(a), b_(b), tolerance_(2 * a->GetTolerance().GetResolution()) {
    for (const int dimension : {0, 1}) {
      VyrListPtrVyrCell cells;
      a->GetAllCells(cells, dimension);
      for (VyrCell* const cell : cells) {
        if (cell->IsIn(b)) common_.push_back(cell);
      }
    }
    AddGapsAtCorners();
  }

  bool Hold(const VyrMathPoint& place) const {
    const double sine = FindSine(a_, b_, place);
    const auto isNear = [&](const VyrCell* cell) {
      return cell->GetDimension() == 0 ? Covers(static_cast<const VyrVertex&>(*cell), place, tolerance_, sine)
                                       : RunsBy(static_cast<const VyrEdge&>(*cell), place, tolerance_, sine);
    };
    const auto isWithinGap = [&](const VyrCell* cell) { return IsWithinGap(*cell, place); };
    return std::ranges::any_of(common_, isNear) || std::ranges::any_of(common_, isWithinGap);
  }

private:
  bool IsWithinGap(const VyrCell& cell, const VyrMathPoint& place) const {
    if (a_->GetDimension() != 2 || b_->GetDimension() != 2) return false;
    const auto &a = static_cast<const VyrFace&>(*a_), &b = static_cast<const VyrFace&>(*b_);
    if (AreOnOneSurface(a, b)) return false;
    double gap = 0;
    VyrMathPoint from;
    if (cell.GetDimension() == 0) {
      const auto& vertex = static_cast<const VyrVertex&>(cell);
      gap = VyrGetSpreadOf(vertex);
      from = vertex.GetMathPoint();
    } else {
      const auto& edge = static_cast<const VyrEdge&>(cell);
      gap = edge.GetCurve()->GetGap();
      from = VyrGetFootOn(edge, place);
    }
    return StayTogether(a, b, from, place, gap + tolerance_);
  }

  // A face between the two that is narrower at the common corner than the gap of its joined edge keeps them apart no
  // more than that edge would.
  void AddGapsAtCorners() {
    VyrListPtrVyrCell edges;
    for (const VyrCell* const cell : common_) {
      if (cell->GetDimension() == 0) cell->GetBoundedCells(nullptr, edges);
    }
    for (const VyrCell* const cell : edges) {
      if (cell->GetDimension() != 1 || !(cell->IsIn(a_) || cell->IsIn(b_))) continue;
      const VyrEdgeCurve* const curve = static_cast<const VyrEdge*>(cell)->GetCurve();
      if (curve && 2 * curve->GetGap() > tolerance_) common_.push_back(cell);
    }
  }

  const VyrCell *a_, *b_;
  double tolerance_;
  std::vector<const VyrCell*> common_;
};

VyrMathPoint GetMiddle(const VyrEdge& edge) {
  VyrCrvParam middle;
  middle.SetParam(0.5, edge.GetLimits());
  return edge.GetCurve()->EvalPoint(middle);
}

bool LiesOn(VyrVertex* vertex, const VyrListPtrVyrCell& cells) {
  VyrListPtrVyrCell supports;
  vertex->GetLyingOnCells(nullptr, supports);
  return std::any_of(supports.begin(), supports.end(), [&](const VyrCell* support) {
    return std::any_of(cells.begin(), cells.end(), [&](const VyrCell* cell) { return support->IsIn(cell); });
  });
}

bool Holds(const VyrFace& face, const VyrMathPoint& point, double tolerance = -1.0) {
  VyrSurParam at;
  face.GetSurface()->GetParam(point, at);
  return VyrLocateInFace(&face, at, tolerance).position == -1;
}

// One of two faces on one surface covers the middle of the other.
bool CoverMiddle(const VyrFace& a, const VyrFace& b, double tolerance = -1.0) {
  const auto holdsInnerPlace = [tolerance](const VyrFace& face, const VyrFace& other) {
    VyrSurParam inner;
    return other.GetInnerParam(inner) && Holds(face, other.GetSurface()->EvalPoint(inner), tolerance);
  };
  return holdsInnerPlace(a, b) || holdsInnerPlace(b, a);
}

// How far two faces may reach into each other through the gaps of their edges and of their common vertices.
double GetPlay(const VyrFace& a, const VyrFace& b) {
  double gap = std::max(VyrFaceBorder::Get(&a)->GetGap(), VyrFaceBorder::Get(&b)->GetGap());
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(&a)) {
    if (vertex->IsIn(&b)) gap = std::max(gap, VyrGetSpreadOf(*vertex));
  }
  return gap + a.GetTolerance().GetResolution();
}

// Faces on one surface share more than their borders when the border of one runs inside the other, or else when they
// are one region. The contacts are cut at the edges of both, so each piece lies inside all the way or not at all.
bool Overlap(const VyrFace& a, const VyrFace& b, const VyrBody& contacts) {
  VyrListPtrVyrCell pieces;
  contacts.GetAllCells(pieces, 1);
  if (!pieces.Size() || !AreOnOneSurface(a, b)) return false;
  const double play = GetPlay(a, b);
  const auto liesInside = [&](const VyrCell* piece) {
    const VyrMathPoint middle = GetMiddle(static_cast<const VyrEdge&>(*piece));
    return Holds(a, middle, play) || Holds(b, middle, play);
  };
  return std::any_of(pieces.begin(), pieces.end(), liesInside) || CoverMiddle(a, b, play);
}

// Faces that touch along an edge stay on one side of each other, or one of them ends there.
bool CrossAlong(VyrEdge* edge, const VyrFace& a, const VyrFace& b) {
  constexpr double kTangent = 1e-4;
  // At a corner the gaps of its edges may add up to so much.
  if (edge->GetLength() < 4 * edge->GetTolerance().GetResolution()) return false;
  VyrListPtrVyrCell supports;
  edge->GetLyingOnCells(nullptr, supports);
  const bool isInside = std::all_of(supports.begin(), supports.end(),
                                    [](const VyrCell* support) { return support->GetDimension() == 2; });
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  const VyrMathPoint point = edge->GetCurve()->EvalPoint(middle);
  VyrMathVector normals[2], along;
  for (const int k : {0, 1}) {
    VyrSurParam at;
    const VyrFace& face = k == 0 ? a : b;
    face.GetSurface()->GetParam(point, at);
    if (!face.EvalNormal(at, normals[k])) return true;
  }
  // On a touch they may part along the edge, as far as the resolution, but not across it.
  if (!edge->GetTangent(middle, along) || along.Normalize() == 0) return true;
  return isInside && std::abs((normals[0] ^ normals[1]) * along) > kTangent;
}

// Faces may lie as far beside their places as the resolution and their gaps are: where they reach no deeper through
// each other, they touch.
bool CrossWithinGaps(const VyrFace& a, const VyrFace& b, const VyrBody& contacts) {
  return !AreOnOneSurface(a, b) && VyrCrossWithin(a, b, contacts, GetPlay(a, b));
}

}  // namespace

std::optional<VyrCheckDiagnosis::Contact> VyrFindContact(VyrCell* a, VyrCell* b, VyrBody* places) {
  VyrHostedRun::Ask();
  const VyrBodyOwner found(a->GetFactory()->CreateBody());
  VyrContactFinder finder(found.get(), nullptr);
  finder.SetOperand(0, a);
  finder.SetOperand(1, b);
  finder.SetIgnoreSharedVertices();
  if (!finder.FillBody()) return std::nullopt;
  VyrListPtrVyrCell common;
  a->GetCommonCells(b, common);
  std::optional<VyrCheckDiagnosis::Contact> contact;
  VyrTopCutting::DesactivateCutting(found.get());
  const bool overlap = a->GetDimension() == 2 && b->GetDimension() == 2 &&
                       Overlap(static_cast<VyrFace&>(*a), static_cast<VyrFace&>(*b), *found);
  const auto classify = [&](VyrCell* cell) {
    const bool isStretch = cell->GetDimension() == 1;
    if (a->GetDimension() == 1 && b->GetDimension() == 1) {
      return isStretch ? VyrCheckDiagnosis::kCommonStretch : VyrCheckDiagnosis::kCrossing;
    }
    if (a->GetDimension() != 2 || b->GetDimension() != 2) return VyrCheckDiagnosis::kCrossing;
    const auto &first = static_cast<VyrFace&>(*a), &second = static_cast<VyrFace&>(*b);
    const bool cross = isStretch && (CrossAlong(static_cast<VyrEdge*>(cell), first, second) ||
                                     (AreOnOneSurface(first, second) && CoverMiddle(first, second)));
    return cross ? VyrCheckDiagnosis::kCrossing : VyrCheckDiagnosis::kTouch;
  };
  const CommonPlaces shared(a, b);
  const auto isShared = [&](const VyrCell* piece) {
    return shared.Hold(piece->GetDimension() == 0 ? static_cast<const VyrVertex*>(piece)->GetMathPoint()
                                                  : GetMiddle(static_cast<const VyrEdge&>(*piece)));
  };
  for (int i = 1; VyrDomain* const domain = found->GetDomain(i); ++i) {
    VyrCell* const cell = domain->GetCell(1);
    VyrListPtrVyrCell pieces;
    domain->GetAllCells(pieces);
    const bool isRim = overlap && cell->GetDimension() == 1;
    if (!isRim && std::all_of(pieces.begin(), pieces.end(), isShared)) continue;
    if (cell->GetDimension() == 0 && LiesOn(static_cast<VyrVertex*>(cell), common)) continue;
    // A string that begins along a border may go on through both.
    for (int k = 1; VyrCell* const piece = domain->GetCell(k); ++k) {
      if (k > 1 && isShared(piece)) continue;
      const VyrCheckDiagnosis::Contact present = isRim ? VyrCheckDiagnosis::kCrossing : classify(piece);
      if (!contact || *contact == VyrCheckDiagnosis::kTouch || present == VyrCheckDiagnosis::kCommonStretch) {
        contact = present;
      }
    }
    if (places) places->AddDomain(domain);
  }
  return contact;
}

bool VyrDoFacesCross(VyrFace* a, VyrFace* b, VyrSideBySide* views) {
  VyrHostedRun::Ask();
  std::optional<CommonPlaces> shared;
  const auto isShared = [&](const VyrMathPoint& place) {
    if (!shared) shared.emplace(a, b);
    return shared->Hold(place);
  };
  VyrSideBySide own;
  if ((views ? views : &own)->Shows(*a, *b, isShared)) return false;
  const VyrBodyOwner places(a->GetFactory()->CreateBody());
  const auto contact = VyrFindContact(a, b, places.get());
  if (contact && *contact != VyrCheckDiagnosis::kTouch && !CrossWithinGaps(*a, *b, *places)) return true;
  return VyrFindSheetCrossing(*a, *b, isShared).has_value();
}
