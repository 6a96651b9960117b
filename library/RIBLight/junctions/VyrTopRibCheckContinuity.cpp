/*
 * Measures how well two nuplet ends meet, support by support, and records in a junction what would
 * still have to be deformed. For each support a SupportJunction looks for one cell on which both
 * ends stand or which lies between them, then measures the gap there. AcceptSmallGaps afterwards
 * weighs the open places of one support against the gaps of the others; what it cannot accept
 * breaks the continuity, unless a coupling surface is found. The gaps also serve to compare two
 * ways of connecting a pair, which is how a connection with reversed sides can win.
 */
#include "VyrTopRibCheckContinuity.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "CellGaps.h"
#include "NupletContacts.h"
#include "NupletContinuity.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibTool.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {

constexpr int kDeformed = VyrTopRibSuppConnexion::kNeedsDeformation;

const VyrTolerance& GetTolerance(const VyrTopRibNuplet& nuplet) {
  const VyrBody* const body = nuplet.GetTool()->GetCreationBody();
  return body ? body->GetTolerance() : VyrGetDefaultTolerance();
}

// Same place in space, whatever the cells make of it.
bool HaveSameGeometry(const VyrCell* cell1, const VyrCell* cell2) {
  // Two faces are compared by their surfaces and two edges by their curves. A mixed pair, two
  // vertices or cells without geometry answer false.
  const auto *const face1 = VyrAs<const VyrFace>(cell1), *const face2 = VyrAs<const VyrFace>(cell2);
  if (face1 && face2 && face1->GetSurface() && face2->GetSurface()) {
    return face1->GetSurface() == face2->GetSurface() || face1->GetSurface()->IsSameSurface(face2->GetSurface());
  }
  const auto *const edge1 = VyrAs<const VyrEdge>(cell1), *const edge2 = VyrAs<const VyrEdge>(cell2);
  if (edge1 && edge2 && edge1->GetCurve() && edge2->GetCurve()) {
    return edge1->GetCurve() == edge2->GetCurve() || edge1->GetCurve()->IsSameCurve(edge2->GetCurve());
  }
  return false;
}

bool IsOn(const VyrCell* cell, const VyrCell* upper) {
  return cell == upper || (cell && cell->GetPlaceIn(upper) != 0);
}

bool LiesOnSupport(const VyrCell* cell, VyrCell* support) {
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(cell, supports);
  return supports.Locate(support) != 0;
}

// One support on which two nuplet ends meet, or do not. The common cell is where one support cell ends and the other
// one begins; there is none while both nuplets stand on one cell.
class SupportJunction {
public:
  SupportJunction(VyrTopRib* rib, VyrTopRibNuplet& nuplet1, int side1, VyrTopRibNuplet& nuplet2, int side2, int support)
      : rib_(rib),
        support_(support),
        configuration_(nuplet1.GetSoftwareConfiguration()),
        macroTool_(nuplet1.GetMacroTool()),
        tolerance_(GetTolerance(nuplet1)),
        ends_{End(nuplet1, side1, support), End(nuplet2, side2, support)} {}

  VyrVertex* GetEndVertex(int i) const { return ends_[i].contact.GetEndVertex(); }
  // Nothing needs to be measured.
  bool EndsWithSupport(int nbSupports);
  bool Measure();

  // What this support leaves open although it counts as closed, base gaps included.
  // AcceptSmallGaps uses it as the measure for the other supports.
  double supportGap = 0;
  // The last gap measured between the ends or towards the common cell, without base gaps; handed
  // out to callers that compare connections.
  double measuredGap = 0;
  // Stays null when the ends meet without further work. It exists once a track has to be led to
  // the common cell, or a gap stays open.
  std::unique_ptr<VyrTopRibSuppConnexion> connexion;

private:
  struct End {
    // The contact is a copy, while nuplet and support are references, so both nuplets must outlive
    // the junction.
    End(VyrTopRibNuplet& ofNuplet, int ofSide, int i)
        : nuplet(ofNuplet),
          side(ofSide),
          contact(GetContact(ofNuplet, ofSide, i)),
          support(*ofNuplet.GetSupp(i)),
          cell(support.GetSuppCell()),
          link(contact.GetLinkCell()) {}
    bool IsOutside() const { return support.GetSolType() & VyrTopRibSupport::kOutside; }

    VyrTopRibNuplet& nuplet;
    int side;
    VyrSupContact contact;
    VyrTopRibSupport& support;
    VyrCell* cell;
    VyrCell* link;
    bool isFilled = false;  // the link is that of the other side
  };

  bool IsAtLevel(int level) const { return VyrIsAtLevel(configuration_, level); }
  // How inexact both tracks are at their ends, taken together; gaps up to this size cannot be told
  // from errors.
  double GetErrorOnTracks() const {
    return ends_[0].nuplet.GetErrorOnTracks(ends_[0].side) + ends_[1].nuplet.GetErrorOnTracks(ends_[1].side);
  }
  bool AreTangent();
  bool StandOnOneCell();
  bool FindCommonCell();
  VyrCell* FindLinkedCell();
  bool MeetAtVertexElsewhere() const;
  VyrCell* FindMissingLink();
  VyrCell* GetNearestVertex(const VyrListPtrVyrCell& cells) const;
  bool MeasureDirectly(double& gap, double& baseGap, bool& isClosed);
  bool PassesVertex(int i) const;
  bool MeasureThroughCommonCell(double& gap, double& baseGap, bool& isClosed);

  VyrTopRib* rib_;
  int support_;
  VyrSoftwareConfiguration* configuration_;
  VyrTopRibMacroTool* macroTool_;
  const VyrTolerance& tolerance_;
  End ends_[2];
  bool onOneCell_ = false;
  VyrCell* commonCell_ = nullptr;
  VyrVertex* commonVertex_ = nullptr;
};

// Accepts two ends at which the support itself stops. At least one of them must lie outside, and
// both need a support cell.
bool SupportJunction::EndsWithSupport(int nbSupports) {
  const End &end1 = ends_[0], &end2 = ends_[1];
  if (!end1.cell || !end2.cell || (!end1.IsOutside() && !end2.IsOutside())) return false;
  const int type1 = end1.support.GetSupportType(), type2 = end2.support.GetSupportType();
  if (type1 == 2 && type2 == 2 && end1.cell->GetDimension() == 1 && end2.cell->GetDimension() == 1) return true;
  if (!IsAtLevel(VyrKroVersionLevel_Fillet_R17SP6) || type1 != 1 || type2 != 1 || nbSupports < 2) return false;
  if (end1.nuplet.IsSingleTrack() || end2.nuplet.IsSingleTrack()) return false;
  const bool isBeyond = !end1.link && !end2.link && end1.IsOutside() && end2.IsOutside();
  // Below this level tangent ends are enough. From it on, both ends must also lie outside and have
  // no link through which they could go on.
  return (isBeyond || !IsAtLevel(VyrKroVersionLevel_Fillet_R18SP1)) && AreTangent();
}

bool SupportJunction::AreTangent() {
  VyrMathPoint points[2];
  VyrMathVector directions[2];
  bool areKnown = true;
  for (int i = 0; i < 2; ++i) {
    if (!ends_[i].nuplet.EvalOnNuplet(ends_[i].side, support_, 3, points[i], directions[i], nullptr, nullptr)) {
      areKnown = false;
    }
  }
  if (points[0].SquareDistanceTo(points[1]) > tolerance_.GetSquareResolution()) return false;
  return !areKnown || directions[0].GetAngleTo(directions[1]) < tolerance_.GetAngularTolerance();
}

// Cells with one geometry count as one unless the rib could go on from one to the other.
bool SupportJunction::StandOnOneCell() {
  const End &end1 = ends_[0], &end2 = ends_[1];
  if (end1.cell == end2.cell) return true;
  // Two cells that differ in geometry stay two, whatever the ends look like.
  if (!HaveSameGeometry(end1.cell, end2.cell)) return false;
  if (!end1.link && !end2.link && end1.IsOutside() && end2.IsOutside()) return true;
  // Picks the end that is not merely outside without a link. If neither end is such an outside
  // one, the cells count as two.
  const End* const other = !end1.link && end1.IsOutside() ? &end2 : !end2.link && end2.IsOutside() ? &end1 : nullptr;
  if (!other) return false;
  // The rib is asked whether that other end could still go on. Without a rib, or without a
  // candidate, both cells count as one.
  if (!rib_) return true;
  VyrTopRibNupletCand* const candidates =
      rib_->GetSupportCandidates(other->side, VyrTopRibPropagationNormal, &other->nuplet, false);
  return !candidates || !candidates->HasCandidate();
}

bool SupportJunction::Measure() {
  onOneCell_ = StandOnOneCell();
  if (onOneCell_) {
    // On one cell there is no border to cross, so the ends are measured along their own tracks.
    for (End& end : ends_) end.link = end.contact.GetTrackCell();
  } else if (!FindCommonCell()) {
    return false;
  }

  double gap = 0, baseGap = 0;
  bool isClosed = false;
  // A junction exists at this point only if FindCommonCell saw a track that does not end on the
  // common cell.
  const bool isMeasured = connexion ? MeasureThroughCommonCell(gap, baseGap, isClosed)  //
                                    : MeasureDirectly(gap, baseGap, isClosed);
  if (!isMeasured) return false;

  supportGap += baseGap;
  if (isClosed) {
    // A closed support is charged at least the resolution: with 0.001, a gap of 0.0002 adds 0.001
    // and a gap of 0.003 adds 0.003.
    supportGap += std::max(tolerance_.GetResolution(), gap);
  } else {
    // The junction is there in this case, since MeasureDirectly makes one for an open gap. Word 2
    // stands for the crossing itself, words 0 and 1 for the two ends.
    connexion->SetStatus(2, connexion->GetStatus(2) | kDeformed);
  }
  if (connexion) {
    const bool isRecent = IsAtLevel(VyrKroVersionLevel_Ribbon_Edge_High_Incidence_Crossing);
    // The newer level treats both gaps as sides of a right angle: 3 and 4 give 5 there, and 7
    // before.
    connexion->SetGap(2, connexion->GetGap(2) + (isRecent ? std::hypot(gap, baseGap) : gap + baseGap));
    connexion->SetMaxGap(std::max(connexion->GetMaxGap(), gap));
  }
  return true;
}

bool SupportJunction::FindCommonCell() {
  // These are references into ends_, so a link filled in further down is seen here too.
  VyrCell *&link1 = ends_[0].link, *&link2 = ends_[1].link;
  // Both tracks already end on one link, and no track has to be led anywhere.
  if (link1 && link1 == link2) {
    commonCell_ = link1;
    return true;
  }
  if (link1 && link2) {
    commonCell_ = FindLinkedCell();
    // Leaves before the marks are set, so this pair is measured directly between its end vertices.
    if (commonCell_) return true;
  } else {
    VyrCell* const found = FindMissingLink();
    if (!found) return false;
    for (End& end : ends_) {
      // Marked as filled, because the track of this end does not really stop on that link.
      if (!end.link) end.link = found, end.isFilled = true;
    }
  }

  if (link1 == link2) {
    commonCell_ = link1;
    commonVertex_ = VyrAs<VyrVertex>(link1);
  } else if (link1->GetDimension() == 1 && link2->GetDimension() == 1) {
    VyrListPtrVyrCell common;
    TopologicalBasic::GetCommonBorderCells(link1, link2, 1, common);
    // Two edges need exactly one common border. With two of them it would be open which one is
    // meant.
    if (common.Size() == 1) commonCell_ = common[1], commonVertex_ = VyrAs<VyrVertex>(common[1]);
  } else {
    const int j = link1->GetDimension() == 0 ? 0 : 1;
    VyrCell*& lower = ends_[j].link;
    VyrCell* const upper = ends_[1 - j].link;
    if (IsOn(lower, upper)) {
      const bool isOnBoth = IsOn(lower, ends_[0].cell) && IsOn(lower, ends_[1].cell);
      // A vertex on the border edge of the other end is used only if it belongs to both support
      // cells. Otherwise the edge becomes the common cell, and the end at the vertex is treated as
      // ending on that edge.
      commonCell_ = isOnBoth ? lower : upper;
      lower = commonCell_;
    }
  }
  if (!commonCell_) return false;

  for (int i = 0; i < 2; ++i) {
    // An end whose own link is the common cell keeps its status. A filled link is equal to it as
    // well, but its track still has to be cut.
    if (ends_[i].link == commonCell_ && !ends_[i].isFilled) continue;
    if (!connexion) connexion = std::make_unique<VyrTopRibSuppConnexion>(commonCell_, commonVertex_);
    connexion->SetStatus(i, connexion->GetStatus(i) | VyrTopRibSuppConnexion::kCutByCommonCell);
  }
  return true;
}

// Of two link edges, the one on which the other lies when that one does not bound its own support.
VyrCell* SupportJunction::FindLinkedCell() {
  for (int i = 0; i < 2; ++i) {
    VyrCell *const link = ends_[i].link, *const other = ends_[1 - i].link;
    // Gives up as soon as one of the links is not an edge.
    if (link->GetDimension() != 1 || other->GetDimension() != 1) return nullptr;
    if (!link->IsBounding(ends_[i].cell) && LiesOnSupport(link, other)) return other;
  }
  return nullptr;
}

bool SupportJunction::MeetAtVertexElsewhere() const {
  const End &end1 = ends_[0], &end2 = ends_[1];
  for (int i = 1; i <= std::min(end1.nuplet.GetDimension(), end2.nuplet.GetDimension()); ++i) {
    const VyrCell* const link = GetContact(end1.nuplet, end1.side, i).GetLinkCell();
    // Both nuplets must end at the very same vertex on some other support.
    if (i != support_ && VyrAs<const VyrVertex>(link) && link == GetContact(end2.nuplet, end2.side, i).GetLinkCell()) {
      return true;
    }
  }
  return false;
}

VyrCell* SupportJunction::FindMissingLink() {
  // Null when both ends lack a link; then the support cells alone decide.
  VyrCell* const present = ends_[0].link ? ends_[0].link : ends_[1].link;
  VyrCell *const cell1 = ends_[0].cell, *const cell2 = ends_[1].cell;
  for (int i = 0; i < 2; ++i) {
    // A link whose support has an old cell is taken as it is when it lies on the other support
    // cell.
    if (ends_[i].link && ends_[i].support.GetOldSuppCell() && LiesOnSupport(ends_[i].link, ends_[1 - i].cell)) {
      return ends_[i].link;
    }
  }
  if (!cell1 || !cell2) return nullptr;
  if (cell1->GetDimension() != cell2->GetDimension()) {
    VyrCell *lower = cell1, *upper = cell2;
    if (cell2->GetDimension() < cell1->GetDimension()) std::swap(lower, upper);
    // What ran along an edge goes on inside a face that the edge bounds, where another support has a vertex.
    const bool leavesBorder = present == lower && lower->IsBounding(upper) && MeetAtVertexElsewhere();
    if (!ends_[0].nuplet.IsTransition() && !ends_[1].nuplet.IsTransition() && !leavesBorder) return nullptr;
    // The lower cell can itself be the border, as an edge between a nuplet on it and one on a
    // face. Apart from transitions this holds only where the border is really left.
    return lower;
  }

  VyrListPtrVyrCell cells;
  if (IsAtLevel(VyrKroVersionLevel_Fillet_R20SP2)) {
    const VyrListPtrVyrCell* const common = ends_[0].nuplet.GetTool()->GetCommonCells(cell1, cell2);
    if (VyrIsMissing({common})) return nullptr;
    cells = *common;
  } else {
    TopologicalBasic::GetCommonBorderCells(cell1, cell2, 2, cells);
    // A cell found twice would otherwise look like two choices and fail the test for a single one.
    cells.RemoveDuplicates();
  }
  if (cells.Size() == 1) return cells[1];
  // With several common cells the link that one end already has decides, if it is among them.
  if (present && cells.Locate(present)) return present;
  // A cutting edge borders one face and runs through the other.
  auto* const edge = VyrAs<VyrEdge>(present);
  auto* const cutFace = VyrAs<VyrFace>(ends_[0].link ? cell2 : cell1);
  short side = 0;
  if (!cells.Size() && edge && cutFace && macroTool_->IsACuttingEdge(cutFace, edge, side)) return edge;
  // Two edges that close up share both of their vertices, so the place of the tracks has to decide
  // between them.
  const bool isClosedPair = cells.Size() > 1 && cell1->GetDimension() == 1 &&
                            IsAtLevel(VyrKroVersionLevel_Ribbon_CheckContinuity_ClosedCleanCurve);
  return isClosedPair ? GetNearestVertex(cells) : nullptr;
}

// The one nearest to where the tracks end; null when two are equally near.
VyrCell* SupportJunction::GetNearestVertex(const VyrListPtrVyrCell& cells) const {
  const VyrVertex *const end1 = GetEndVertex(0), *const end2 = GetEndVertex(1);
  if (!end1 || !end2 || !end1->GetPoint() || !end2->GetPoint()) return nullptr;
  // Measured from the point halfway between both ends: for ends at 0 and 2 it is 1, so a vertex at
  // 0 is preferred to one at 10.
  const VyrMathPoint middle = end1->GetMathPoint() + (end2->GetMathPoint() - end1->GetMathPoint()) * 0.5;
  VyrCell* nearest = nullptr;
  double best = 0;
  for (VyrCell* cell : cells) {
    const auto* const vertex = VyrAs<VyrVertex>(cell);
    if (!vertex || !vertex->GetPoint()) continue;
    const double distance = vertex->GetMathPoint().SquareDistanceTo(middle);
    // Squares are compared here. If a later vertex is as near as the best one so far, the choice
    // is ambiguous and no cell is answered.
    if (nearest && std::abs(distance - best) <= tolerance_.GetSquareResolution()) return nullptr;
    if (!nearest || distance < best) nearest = cell, best = distance;
  }
  return nearest;
}

// Both tracks end on one cell.
bool SupportJunction::MeasureDirectly(double& gap, double& baseGap, bool& isClosed) {
  const End &end1 = ends_[0], &end2 = ends_[1];
  // The answer false means that nothing could be measured. An open gap still answers true, with
  // isClosed set to false.
  if (!GetEndVertex(0) || !GetEndVertex(1)) return false;
  unsigned char isCrossing = 0;
  double parametricGap = 0;
  isClosed = ComputeGap(configuration_, GetEndVertex(0), end1.link, end1.cell, GetEndVertex(1), end2.link, end2.cell,
                        gap, baseGap, nullptr, &isCrossing, &parametricGap);
  // On a closed surface the ends may lie on both sides of its seam.
  if (isClosed && isCrossing && parametricGap > 10 * tolerance_.GetResolution() &&
      IsAtLevel(VyrKroVersionLevel_Rib_CheckContinuity_ClosedSurfaceCrossing)) {
    // The ends count as apart when neither has a link, or when they stop at two different link
    // edges of the one cell.
    const VyrCell *const link1 = end1.contact.GetLinkCell(), *const link2 = end2.contact.GetLinkCell();
    const bool isApart = (!link1 && !link2) || (onOneCell_ && link1 && link2 && link1 != link2 &&
                                                link1->GetDimension() == 1 && link2->GetDimension() == 1);
    const int types = end1.nuplet.GetSolType(0, nullptr) | end2.nuplet.GetSolType(0, nullptr);
    // The gap in space looks closed across the seam, so the parametric one takes its place.
    // Solutions that lie outside are left as measured.
    if (isApart && !(types & VyrTopRibSupport::kOutside)) {
      gap = parametricGap;
      isClosed = false;
    }
  }
  // A gap no wider than the errors of both tracks counts as closed, and this includes a gap just
  // replaced by the parametric one.
  if (!isClosed) isClosed = gap <= GetErrorOnTracks();
  if (!isClosed) connexion = std::make_unique<VyrTopRibSuppConnexion>(commonCell_);
  measuredGap = gap;
  return true;
}

// Only in a gap is what ends a little beside a vertex led there. Elsewhere the other track may lie on another side of
// it, unless both end within the resolution of it.
bool SupportJunction::PassesVertex(int i) const {
  VyrBody* const body = ends_[i].nuplet.GetSupportBody(support_);
  auto* const vertex = VyrAs<VyrVertex>(commonCell_);
  // Holds for a vertex where the body has no more than the resolution as a gap. An edge as common
  // cell answers false.
  return vertex && body && VyrGetGapUnder(vertex, body) <= tolerance_.GetResolution();
}

// A track may end off the common cell; it has to be led there.
bool SupportJunction::MeasureThroughCommonCell(double& gap, double& baseGap, bool& isClosed) {
  // Measures in two parts: first from each track that was cut to its target, then the crossing
  // from one support cell to the other.
  const double resolution = tolerance_.GetResolution();
  // An end that is merely joined was not cut by the common cell, and its vertex can serve as the
  // target for the other one.
  const auto keepsEnd = [&](int i) { return connexion->GetStatus(i) == VyrTopRibSuppConnexion::kJoined; };
  for (int i = 0; i < 2; ++i) {
    if (!(connexion->GetStatus(i) & VyrTopRibSuppConnexion::kCutByCommonCell)) continue;
    const End& end = ends_[i];
    VyrVertex* const target = keepsEnd(1 - i) ? GetEndVertex(1 - i) : commonVertex_;
    // With both ends cut and no common vertex there is nothing to lead the tracks to.
    if (!target) return false;
    if (ComputeGap(configuration_, GetEndVertex(i), end.contact.GetTrackCell(), end.cell, target, commonCell_, end.cell,
                   gap, baseGap, nullptr, nullptr, nullptr) &&
        (gap <= 2 * resolution || !PassesVertex(i))) {
      supportGap += std::max(resolution, gap);
    } else {
      connexion->SetStatus(i, connexion->GetStatus(i) | kDeformed);
    }
    connexion->SetGap(i, connexion->GetGap(i) + gap);
    measuredGap = gap;
  }

  VyrVertex* const vertex = commonVertex_ ? commonVertex_
                            : keepsEnd(0) ? GetEndVertex(0)
                            : keepsEnd(1) ? GetEndVertex(1)
                                          : nullptr;
  // The gaps towards the common cell are booked by now, so Measure adds just those of the
  // crossing.
  gap = baseGap = 0;
  isClosed = vertex && ComputeGap(configuration_, vertex, commonCell_, ends_[0].cell, vertex, commonCell_,
                                  ends_[1].cell, gap, baseGap, nullptr, nullptr, nullptr);
  if (vertex) {
    const double across = baseGap + (commonCell_->GetDimension() > 0 ? std::max(resolution, gap) : 0);
    // If crossing costs more than both ends leave open, moving the ends gains nothing. A crossing
    // of 0.005 against end gaps of 0.002 and 0.001 takes the mark off both.
    if (across + GetErrorOnTracks() > connexion->GetGap(0) + connexion->GetGap(1)) {
      for (int i = 0; i < 2; ++i) connexion->SetStatus(i, connexion->GetStatus(i) & ~kDeformed);
    }
  }
  return true;
}

// In rolling mode i counts the rolling supports, and the tool knows which support each one is.
int GetSupportNumber(VyrTopRibMacroTool& macroTool, int i, bool rollingOnly) {
  return rollingOnly ? macroTool.GetPosRolling(i) : i;
}

// An unknown gap reads as 0, which the functions below treat as no gap.
double ReadGap(VyrTopRibNuplet& nuplet, int side) {
  double gap = 0;
  return nuplet.GetGapMax(side, gap) ? gap : 0;
}

// At a slant the way over a gap is long, or over an overlap back: straight on, or in a bend no deeper than the gap.
// What lies aside, or wholly behind, is not reached so.
double GetObliqueness(VyrTopRibNuplet& nuplet, int side, int support, VyrTopRibNuplet& next, int nextSide, double gap) {
  constexpr double kDeepest = 4;  // of a way that turns back in the gap, seen along its beginning
  const VyrSupContact contact = GetContact(nuplet, side, support);
  const VyrVertex *const end = contact.GetEndVertex(), *const start = next.GetEndVertex(nextSide, support);
  const auto* const track = VyrAs<VyrEdge>(next.GetTrack(support));
  const double length = track ? track->GetLength() : 0;  // a point has none
  VyrMathVector ahead;
  if (end && start && nuplet.EvalTangentOnNuplet(side, support, ahead)) {
    // Made a unit vector, so that the products below are lengths along the track and beside it.
    ahead.Normalize();
    const VyrMathVector way = start->GetMathPoint() - end->GetMathPoint();
    const double resolution = GetTolerance(nuplet).GetResolution();
    // The next end lies behind, and its track is too short to reach past this end again. For a way
    // of 2 and a gap of 1 this holds up to a length of 3.
    if (ahead * way < 0 && length <= way.Norm() + gap) return 1;
    // The cross product is the distance sideways. With a gap of 0.5 up to 2 is still taken as
    // slanted; beyond that the factor is 1 and the gap counts plainly.
    if ((ahead ^ way).Norm() > kDeepest * std::max(gap, resolution)) return 1;
  }
  return contact.EvalObliqueness();
}

// What a nuplet end may leave open on its support where such a gap lies between the borders; neighbours that are points
// on the support add theirs.
double GetAllowedGap(VyrTopRib* rib, VyrTopRibNuplet* nuplet, int side, int support, double known, double obliqueness) {
  // Borders may lie apart by the resolution where no gap is known.
  const double resolution = GetTolerance(*nuplet).GetResolution();
  // A known gap of 0.1 at an obliqueness of 2 allows 0.2. Without one, a resolution of 0.001 at an
  // obliqueness of 3 allows 0.002, and a straight end allows nothing.
  double allowed = known > 0 ? known * obliqueness : resolution * (obliqueness - 1);
  // Walks away from the junction as long as the track is a point, adding the gap behind it and the
  // one of the next nuplet. Without a rib there are no neighbours to walk to.
  while (rib && nuplet->IsVertexTrack(support)) {
    allowed += ReadGap(*nuplet, -side);
    const int index = rib->GetNupletIndex(nuplet);
    const int next = index - side;
    // Index 0 means that the nuplet is not in the rib; the walk also ends at the first and last
    // nuplet.
    if (!index || next < rib->GetStartOfRib() || next > rib->GetEndOfRib()) break;
    nuplet = rib->GetNuplet(next);
    allowed += ReadGap(*nuplet, side);
  }
  return allowed;
}

// Whether the way between two ends leads over a face that lies between their gaps and holds neither of them.
bool LeavesOutFace(VyrTopRibNuplet* const nuplets[2], const int sides[2], int support, const VyrMathPoint& from,
                   const VyrMathVector& way) {
  constexpr int kSteps = 10;
  double height = GetTolerance(*nuplets[0]).GetResolution();  // of what may lie under the way
  const auto isUnder = [&](const VyrFace* face) {
    // Nine places between the ends are tested, from one tenth to nine tenths of the way. The ends
    // themselves are left out.
    for (int i = 1; i < kSteps; ++i) {
      const VyrMathPoint place = from + way * (static_cast<double>(i) / kSteps);
      VyrSurParam at;
      if (face->GetSurface()->GetParam(place, at) && VyrLocateInFace(face, at).position == -1 &&
          face->GetSurface()->EvalPoint(at).DistanceTo(place) <= height) {
        return true;
      }
    }
    return false;
  };
  VyrListPtrVyrCell around;
  for (const int k : {0, 1}) {
    VyrCell* const link = GetContact(*nuplets[k], sides[k], support).GetLinkCell();
    if (link) link->GetBoundedCells(nuplets[k]->GetSupportBody(support), around);
    const auto* const edge = VyrAs<VyrEdge>(link);
    // A wide gap at a link edge lets its faces lie farther from the way, so the height grows to
    // the largest such gap.
    if (edge && edge->GetCurve()) height = std::max(height, edge->GetCurve()->GetGap());
  }
  return std::any_of(around.begin(), around.end(), [&](const VyrCell* cell) {
    // The faces on which the two nuplets stand may of course lie under the way.
    const auto isOwn = [&](int k) { return cell == nuplets[k]->GetSupp(support)->GetSuppCell(); };
    const auto* const face = VyrAs<VyrFace>(cell);
    return face && !isOwn(0) && !isOwn(1) && isUnder(face);
  });
}

// Beside a corner a rib may pass two gaps at once. Its tracks point to each other then, and end no farther apart than
// both gaps are wide for them. What turns back in a gap goes twice as far as it would straight on.
bool PassesBesideCorner(VyrTopRibNuplet* const nuplets[2], const int sides[2], int support, double allowed) {
  const VyrVertex* const ends[] = {nuplets[0]->GetEndVertex(sides[0], support),
                                   nuplets[1]->GetEndVertex(sides[1], support)};
  if (!ends[0] || !ends[1]) return false;
  const VyrMathVector way = ends[1]->GetMathPoint() - ends[0]->GetMathPoint();
  VyrMathVector out[2];
  // The way must run forward out of the first end and against the outward direction of the second
  // one, so that both tracks face each other. An allowance of 0.3 reaches over at most 0.6.
  return way.Norm() <= 2 * allowed && nuplets[0]->EvalTangentOnNuplet(sides[0], support, out[0]) &&
         nuplets[1]->EvalTangentOnNuplet(sides[1], support, out[1]) && way * out[0] > 0 && way * out[1] < 0 &&
         !LeavesOutFace(nuplets, sides, support, ends[0]->GetMathPoint(), way);
}

// At a slant two ends may lie far apart on both sides of a gap, but not outside it. What leaves a face and comes back
// to it has been on another one between, if not just in the gap.
bool CrossesGap(VyrTopRibNuplet* const nuplets[2], const int sides[2], int support) {
  VyrCell* const cells[] = {nuplets[0]->GetSupp(support)->GetSuppCell(), nuplets[1]->GetSupp(support)->GetSuppCell()};
  // Both ends on one face means that no border was crossed.
  if (VyrAs<VyrFace>(cells[0]) && cells[0] == cells[1]) return false;
  VyrListPtrVyrEdge gaps;
  for (const int k : {0, 1}) {
    VyrCell* const link = GetContact(*nuplets[k], sides[k], support).GetLinkCell();
    VyrListPtrVyrCell around{cells[k], link};
    // A vertex has no gap of its own here, so the edges that meet in it are searched.
    if (VyrAs<VyrVertex>(link)) link->GetBoundedCells(nuplets[k]->GetSupportBody(support), around);
    for (VyrCell* const cell : around) {
      auto* const edge = VyrAs<VyrEdge>(cell);
      if (edge && edge->GetCurve() && edge->GetCurve()->GetGap() > GetTolerance(*nuplets[k]).GetResolution())
        gaps.AppendIfAbsent(edge);
    }
  }
  const VyrVertex *const from = nuplets[0]->GetEndVertex(sides[0], support), *const to = nuplets[1]->GetEndVertex(
                                                                                 sides[1], support);
  // Without an edge that has a real gap, or without both end vertices, there is nothing to hold
  // against the pair and it passes.
  return !gaps.Size() || !from || !to || VyrIsAcrossGaps(gaps, from->GetMathPoint(), to->GetMathPoint(), true);
}

// Around a bend the outer track leaves more of a gap than the inner one.
double EvalStretch(VyrTopRibNuplet* const nuplets[2], const int sides[2], int inner, int outer) {
  // Both vertices are taken from the first nuplet, whose end gives the offset between the two
  // tracks.
  const VyrVertex* const from = nuplets[0]->GetEndVertex(sides[0], inner);
  const VyrVertex* const to = nuplets[0]->GetEndVertex(sides[0], outer);
  VyrMathVector out[2];
  for (const int k : {0, 1}) {
    if (!from || !to || !nuplets[k]->EvalTangentOnNuplet(sides[k], inner, out[k])) return 0;
    out[k].Normalize();
  }
  // The two outward directions must oppose each other. For (1, 0) and (-0.8, 0.6) their sum is
  // (0.2, 0.6), so an outer track offset by (0, 2) gets 1.2 more; straight on the sum is zero, and
  // so is the stretch.
  return out[0] * out[1] < 0 ? std::max((to->GetMathPoint() - from->GetMathPoint()) * (out[0] + out[1]), 0.0) : 0;
}

// Lets a support off its deformation where the other supports and the tracks leave as much of a gap.
void AcceptSmallGaps(VyrTopRib* rib, VyrTopRibNuplet* const nuplets[2], const int sides[2], bool rollingOnly,
                     const VyrRawColldouble& gaps, VyrTopRibNupletConnexion& connexion) {
  const VyrSoftwareConfiguration* const configuration = nuplets[0]->GetSoftwareConfiguration();
  // One gap, though only one of them may know it.
  const double known = std::max(ReadGap(*nuplets[0], sides[0]), ReadGap(*nuplets[1], sides[1]));
  // Below this level no rib is passed on, so point tracks do not add the gaps of their neighbours.
  VyrTopRib* const walked = VyrIsAtLevel(configuration, VyrKroVersionLevel_Parallel_Hermetisation) ? rib : nullptr;
  for (int i = 1; i <= gaps.Size(); ++i) {
    VyrTopRibSuppConnexion* const ofSupport = connexion.GetSupp(i - 1);
    if (!ofSupport || !ofSupport->HasDefGeo()) continue;
    double ofOthers = 0, ofEnds = 0, ofBothEnds = 0, errors = 0;
    VyrTopRibMacroTool& macroTool = *nuplets[0]->GetMacroTool();
    const int support = GetSupportNumber(macroTool, i, rollingOnly);
    for (int j = 1; j <= gaps.Size(); ++j) {
      if (j == i) continue;
      // A closed support is charged the resolution or more, so the limit for a real gap is twice
      // as high.
      const bool isGap = gaps[j] > 2 * GetTolerance(*nuplets[0]).GetResolution();  // what is closed counts as one
      const int other = GetSupportNumber(macroTool, j, rollingOnly);
      // The widest of the other supports sets the measure, stretched if this track runs on the
      // outside of a bend.
      ofOthers = std::max(ofOthers, gaps[j] + (isGap ? EvalStretch(nuplets, sides, other, support) : 0));
    }
    // Without a gap, what lies along an edge behind a vertex runs over a face there, however near the edge.
    const bool isBehindVertex = known <= 0 && VyrAs<VyrVertex>(ofSupport->GetCommonCell());
    const bool isCrossed = !isBehindVertex && CrossesGap(nuplets, sides, support);
    for (int k = 0; k < 2; ++k) {
      const double obliqueness =
          isCrossed ? GetObliqueness(*nuplets[k], sides[k], support, *nuplets[1 - k], sides[1 - k], known) : 1;
      const double ofEnd = GetAllowedGap(walked, nuplets[k], sides[k], support, known, obliqueness);
      // The ordinary allowance takes the larger end, since both look at the same gap. The sum is
      // kept for the corner, where two gaps may follow each other.
      ofEnds = std::max(ofEnds, ofEnd);
      ofBothEnds += ofEnd;
      errors += nuplets[k]->GetErrorOnTracks(sides[k]);
    }
    // With 0.02 from the others, 0.001 of errors, 0.03 at the ends and a resolution of 0.001 the
    // limit is 0.052: a gap of 0.05 is accepted and one of 0.06 is not.
    const double allowed = ofOthers + errors + ofEnds + GetTolerance(*nuplets[0]).GetResolution();
    const bool passesCorner = VyrAs<VyrVertex>(ofSupport->GetCommonCell()) && known > 0 &&
                              PassesBesideCorner(nuplets, sides, support, ofBothEnds);
    // The two ends and the crossing are judged one by one. A single mark that stays is enough for
    // the caller to refuse the pair.
    for (int word = 0; word < 3; ++word) {
      if (!(ofSupport->GetStatus(word) & kDeformed)) continue;
      if (allowed > ofSupport->GetGap(word) || passesCorner) {
        ofSupport->SetStatus(word, ofSupport->GetStatus(word) & ~kDeformed);
        connexion.UnLock();
        continue;
      }
      if (VyrTopRibObject::GetTraceOption(0)) {
        VyrKroOutput::GetOut() << "VyrTopRib::CheckContinuity failed because Actual Gap=" << ofSupport->GetGap(word)
                               << " > " << allowed << "\n";
      }
      if (GetTopRibDebug(17)) VyrKroActivateDebug::CheckPoint("Too large Gap stops Propagation");
    }
  }
  connexion.Completed();
}

// The solution turns over at this very end.
bool IsFoldedAt(VyrTopRibNuplet& nuplet, int side, int nbTested, bool rollingOnly) {
  VyrTopRibGeoNuplet& solution = *nuplet.ReadGeoNuplet();
  // Turns the side of the nuplet into the side of its solution, which may run the other way.
  const int geometricSide = solution.GetCommonTrackOrientation() * side;
  if (!solution.HasFold(geometricSide)) return false;
  for (int i = 1; i <= nbTested; ++i) {
    // Where a tested track is not a curve, the fold at that side counts at once, without comparing
    // parameters. Solutions count their tracks from 0, hence the - 1.
    if (solution.GetTrackDimension(GetSupportNumber(*nuplet.GetMacroTool(), i, rollingOnly) - 1) != 1) return true;
  }
  VyrCrvParam end;
  int track = 0;
  if (!nuplet.GetEndParam(side, end, &track)) return false;
  VyrCrvParam* const ofSolution = solution.GetEndParam(track - 1, geometricSide);
  // The nuplet may stop before the solution does. A fold at the end of the solution matters only
  // if both ends are the same.
  return ofSolution && solution.IsEqual(*ofSolution, track - 1, end, track - 1);
}

// Links are compared by address, and two missing links count as the same.
bool HaveSameLinkCells(VyrTopRibNuplet& nuplet1, int side1, VyrTopRibNuplet& nuplet2, int side2) {
  for (int s = 1; s <= nuplet1.GetDimension(); ++s) {
    if (GetContact(nuplet1, side1, s).GetLinkCell() != GetContact(nuplet2, side2, s).GetLinkCell()) return false;
  }
  return true;
}

}  // namespace

bool CheckContinuityOnSupport(int i, int n, VyrTopRib* rib, VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2,
                              int side1, int side2, bool rollingOnly, VyrRawCollint* ignoredSupports,
                              double& supportGap, unsigned char& allPassed, double& measuredGap,
                              VyrTopRibSuppConnexion*& connexion) {
  // The results are reset before the first return, so a failure leaves zeros and a null junction.
  supportGap = measuredGap = 0;
  allPassed = 0;
  connexion = nullptr;
  if (VyrIsMissing({nuplet1, nuplet2})) return false;
  VyrTopRibMacroTool& macroTool = *nuplet1->GetMacroTool();
  const int support = GetSupportNumber(macroTool, i, rollingOnly);
  if (support < 1 || support > macroTool.GetNbSupports()) throw QuillonInternalError(QuillonFault::BadPosition);
  unsigned char isToCheck = 1;
  macroTool.GetSupportDomain(support, &isToCheck);

  SupportJunction junction(rib, *nuplet1, side1, *nuplet2, side2, support);
  // The list of ignored supports has no effect in rolling mode, where i is not a support number.
  const bool isIgnored = !rollingOnly && ignoredSupports && ignoredSupports->Locate(i);
  // The order matters for cost: a shared end vertex or the end of a support settles the question,
  // and Measure runs just when nothing before it did.
  const bool meets = (nuplet1->IsSingleTrack() && !isToCheck) || isIgnored ||
                     junction.GetEndVertex(0) == junction.GetEndVertex(1) || junction.EndsWithSupport(n) ||
                     junction.Measure();
  if (!meets) return false;
  supportGap = junction.supportGap;
  measuredGap = junction.measuredGap;
  // Ownership passes to the caller here. On failure the junction object destroys it instead.
  connexion = junction.connexion.release();
  // Says that the last support was reached, so it means that the others passed only if the caller
  // went through them in order and stopped at a failure.
  if (i == n) allPassed = 1;
  return true;
}

bool VyrTopRibCheckContinuity(VyrTopRib* rib, VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2,
                              VyrTopRibNupletConnexion*& connexion, VyrRawCollint* ignoredSupports, bool rollingOnly,
                              VyrRawColldouble* gaps) {
  // Overwritten without being deleted, so the caller must not hand in a junction that it still
  // owns.
  connexion = nullptr;
  if (VyrIsMissing({nuplet1, nuplet2})) return false;
  VyrTopRibMacroTool* const macroTool = nuplet1->GetMacroTool();
  if (!macroTool || !nuplet2->GetMacroTool()) return false;
  const int count = rollingOnly ? macroTool->GetNbRollingSupp() : nuplet1->GetDimension();
  // Both nuplets must offer the same number of supports, or they could not be paired one to one.
  if (count != (rollingOnly ? nuplet2->GetMacroTool()->GetNbRollingSupp() : nuplet2->GetDimension())) return false;
  if (gaps) {
    gaps->RemoveAll();
    gaps->Size(count);
  }
  // A nuplet is not joined to its own clone.
  if (nuplet1->GetCloneNuplet() == nuplet2 || nuplet2->GetCloneNuplet() == nuplet1) return false;

  std::unique_ptr<VyrTopRibNupletConnexion> made;
  VyrRawColldouble supportGaps;
  bool isContinuous = true;
  // Stops at the first support that fails. The measured gaps of the supports after it are then not
  // filled in.
  for (int i = 1; i <= count && isContinuous; ++i) {
    double supportGap = 0, measuredGap = 0;
    unsigned char allPassed = 0;
    VyrTopRibSuppConnexion* ofSupport = nullptr;
    isContinuous = CheckContinuityOnSupport(i, count, rib, nuplet1, nuplet2, side1, side2, rollingOnly, ignoredSupports,
                                            supportGap, allPassed, measuredGap, ofSupport);
    if (ofSupport) {
      // Made for the first support that has something to record. A pair that meets exactly is
      // answered with true and a null junction.
      if (!made) made = std::make_unique<VyrTopRibNupletConnexion>(count);
      made->SetSupp(i - 1, ofSupport);
    }
    // Added for each support that was checked, also with 0, so that AcceptSmallGaps can read the
    // list by position.
    supportGaps.Append(supportGap);
    if (gaps) (*gaps)[i] = measuredGap;
  }
  if (isContinuous && made && made->HasDefGeo()) {
    VyrTopRibNuplet* const nuplets[2] = {nuplet1, nuplet2};
    const int sides[2] = {side1, side2};
    AcceptSmallGaps(rib, nuplets, sides, rollingOnly, supportGaps, *made);
    // Marks may have been taken off by now; one that is left makes the pair discontinuous.
    isContinuous = !made->HasDefGeo();
  }
  if (!isContinuous) {
    // What the failed check recorded is dropped, since a coupling surface brings a junction of its
    // own.
    made.reset();
    if (rib && VyrIsAtLevel(macroTool->GetSoftwareConfiguration(), VyrKroVersionLevel_RibRelim_CouplingECrvSur)) {
      VyrNewConnexion coupling;
      isContinuous = rib->FindCouplingECrvSurface(nuplet1, side1, nuplet2, side2, coupling.Renew());
      if (isContinuous) {
        VyrTopRibNupletConnexion* taken = nullptr;
        coupling.MoveTo(taken);
        made.reset(taken);
      }
    }
    if (!isContinuous) return false;
  }
  // Folds can be judged only when both nuplets have a solution. This also applies to a pair saved
  // by a coupling surface.
  if (nuplet1->ReadGeoNuplet() && nuplet2->ReadGeoNuplet() &&
      (IsFoldedAt(*nuplet1, side1, count, rollingOnly) || IsFoldedAt(*nuplet2, side2, count, rollingOnly))) {
    if (GetTopRibDebug(1)) VyrKroActivateDebug::CheckPoint("Fold stops Propagation");
    return false;
  }
  // From here on the caller owns the junction.
  connexion = made.release();
  return true;
}

// Better means that each gap was open before and is closed now. With a resolution of 0.001, gaps
// of 0.0001 and 0.0002 beat 0.02 and 0.03, but not 0.02 and 0.0005, since the second was closed
// already. With nothing to compare the answer is true.
bool IsBetterContinuity(const VyrRawColldouble& gaps, const VyrRawColldouble& referenceGaps, double resolution) {
  const int count = std::min(gaps.Size(), referenceGaps.Size());
  for (int i = 1; i <= count; ++i) {
    if (!(referenceGaps[i] > resolution && gaps[i] < resolution)) return false;
  }
  return true;
}

void GetSpecialConnections(VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2, int direction,
                           VyrRawCollint& directions) {
  for (int s = 1; s <= nuplet2->GetDimension(); ++s) {
    const VyrSupContact ahead = GetContact(*nuplet1, direction, s), facing = GetContact(*nuplet2, -direction, s);
    const VyrCell *const link1 = ahead.GetLinkCell(), *const link2 = facing.GetLinkCell();
    const bool onOneCell = ahead.GetBaseCell() == facing.GetBaseCell();
    // Where both ends meet at one link, the normal connection is right and no other is looked for.
    if (link1 == link2) continue;
    // On one support cell both must end at a link, and the first way wins; else the last one.
    const bool isAhead = (onOneCell ? link2 : link1) && GetContact(*nuplet2, direction, s).GetLinkCell() == link1;
    const bool isBehind = (onOneCell ? link1 : link2) && GetContact(*nuplet1, -direction, s).GetLinkCell() == link2;
    const int found = isBehind && !(onOneCell && isAhead) ? -direction : isAhead ? direction : 0;
    if (!found) continue;
    // A side is listed once, however many supports suggest it, so the list holds at most both
    // directions.
    directions.AppendIfAbsent(found);
    if (link1 && link2) VyrKroOutput::GetOut() << "\nSpecial Connection found!\n";
  }
}

bool VyrTopRib::CheckContinuity(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2,
                                VyrTopRibNupletConnexion*& connexion, VyrRawCollint* ignoredSupports, bool rollingOnly,
                                VyrRawColldouble* gaps) {
  return VyrTopRibCheckContinuity(this, nuplet1, side1, nuplet2, side2, connexion, ignoredSupports, rollingOnly, gaps);
}

bool VyrTopRib::CheckBetterContinuity(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2, int side2,
                                      const VyrRawColldouble& referenceGaps, VyrRawCollint* ignoredSupports,
                                      bool rollingOnly) {
  const VyrGeoFactory* const factory = GetFactory();
  if (std::abs(side1) != 1 || std::abs(side2) != 1 || !nuplet1 || !nuplet2 || !factory) {
    VyrKronull();
    return false;
  }
  // Ends at different links cannot be the same place, and this is cheaper to find out than the
  // gaps.
  if (!HaveSameLinkCells(*nuplet1, side1, *nuplet2, side2)) return false;
  VyrRawColldouble gaps;
  // Must be continuous as such before the gaps are compared; a failed check may have filled them
  // only in part.
  return AreContinuous(*this, nuplet1, side1, nuplet2, side2, ignoredSupports, rollingOnly, &gaps) &&
         IsBetterContinuity(gaps, referenceGaps, factory->GetResolution());
}

bool VyrTopRib::CheckIfOppositeConnectionIsBetter(int direction, VyrTopRibNuplet* nuplet1, VyrTopRibNuplet* nuplet2,
                                                  const VyrRawColldouble& referenceGaps,
                                                  VyrRawCollint* /*unusedSupports*/, bool /*unusedFlag*/) {
  if (std::abs(direction) != 1 || !nuplet1 || !nuplet2) {
    VyrKronull();
    return false;
  }
  SetCandidateOwnerRib(nuplet2);
  VyrRawCollint directions;
  GetSpecialConnections(nuplet1, nuplet2, direction, directions);
  // The same side is used for both nuplets, so one of them is met in reverse. The first side that
  // turns out better ends the search.
  return std::any_of(directions.begin(), directions.end(), [&](int side) {
    return CheckBetterContinuity(nuplet1, side, nuplet2, side, referenceGaps, nullptr, false);
  });
}

void VyrTopRib::UpdateCandidatesForCheckContinuity(VyrTopRibNuplet* nuplet1, int side1, VyrTopRibNuplet* nuplet2,
                                                   int side2, VyrTopRibPropagation propagation) {
  if (VyrIsMissing({macroTool_})) return;
  // Nothing is prepared for unlocked propagation or when the first nuplet has a single track.
  if (propagation == VyrTopRibPropagationUnlocked || !nuplet1 || !nuplet2 || nuplet1->IsSingleTrack()) return;
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_SymetricGapMaxConnectCandidates)) return;
  // The answers are dropped; the calls are made for their effect on the candidates of the two
  // ends, ahead of the check between them.
  GetSupportCandidates(side1, propagation, nuplet1, false);
  GetSupportCandidates(side2, propagation, nuplet2, false);
}
