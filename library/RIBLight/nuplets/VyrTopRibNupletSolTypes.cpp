/*
 * Reads, merges and compares solution types, the bit sets that tell for each support of a nuplet
 * whether the solution lies inside, outside, on the border or confused, and examines the tracks
 * that go with them. The types are stored in the supports, numbered from 1 to GetDimension(), and
 * the setters here all end in SetSolType(type, support), which also drops the candidates held for
 * that support. IsSolOk compares two nuplets support by support and leaves a pair of types to
 * IsSolOkOnSupport, whose tolerance depends on the software level.
 */
#include "CellGaps.h"
#include "CellSupports.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrAutoIntersectionPCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrPCurve.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Where the solution of a nuplet lies on its supports, and what follows for those that come after it.

namespace {

using Support = VyrTopRibSupport;
// Both bits at once are a contradiction: the merge from another nuplet never produces the pair and
// throws when it finds it.
constexpr int kSideBits = Support::kInside | Support::kOutside;

bool HaveSameCell(const Support& a, const Support& b) {
  return a.GetSuppCell() == b.GetSuppCell();
}
// Cells are compared by identity, and one face taken with two orientations makes two different
// supports.
bool AreSameSupport(const Support& a, const Support& b) {
  return HaveSameCell(a, b) && a.GetOrientation() == b.GetOrientation();
}

}  // namespace

// ---- Types

int VyrTopRibNuplet::GetSolType(int count, const int* supports) const {
  // A count of 0 stands for all supports, and without a list the supports 1 to n are taken.
  int all = 0;
  const int n = count ? count : GetDimension();
  for (int k = 0; k < n; ++k) all |= GetSolTypeOnSupport(supports ? supports[k] : k + 1);
  // Side and border bits collapse to one, outside before border before inside, while the remaining
  // bits of all supports are kept. With kInside on one support and kOutside | kConfused on another
  // the result is kOutside | kConfused.
  const int rest = all & ~(kSideBits | Support::kOnBorder);
  for (const int type : {Support::kOutside, Support::kOnBorder, Support::kInside}) {
    if (all & type) return rest | type;
  }
  return rest;
}

int VyrTopRibNuplet::GetGlobalSolType() {
  return GetSolType(0, nullptr);
}

int VyrTopRibNuplet::GetSolTypeOnSupport(int support) const {
  return GetSupp(support)->GetSolType();
}

void VyrTopRibNuplet::SetSolType(int type) {
  for (int i = 1; i <= GetDimension(); ++i) SetSolType(type, i);
}

void VyrTopRibNuplet::SetSolType(int type, int support) {
  Support& own = *GetSupp(support);
  // Only a real change of type drops the candidates; setting the same type again keeps them.
  if (own.GetSolType() != type) {
    for (const auto& candidates : nupletCands_) {
      if (candidates) candidates->ClearSupCand(support);
    }
  }
  own.SetSolType(type);
}

// Adds the side known to the other nuplet, support by support, and lets it replace the border bit.
// kOnBorder here and kInside there give kInside; kInside here and kOutside there would give both
// sides, so that support keeps its type.
void VyrTopRibNuplet::SetSolType(VyrTopRibNuplet* other) {
  if (VyrIsMissing({other})) return;
  for (int i = 1; i <= GetDimension(); ++i) {
    const int added = other->GetSolTypeOnSupport(i) & kSideBits, own = GetSolTypeOnSupport(i);
    if ((own & kSideBits) == kSideBits) throw QuillonInternalError(QuillonFault::BadType);
    if (((own | added) & kSideBits) != kSideBits) SetSolType((own & ~Support::kOnBorder) | added, i);
  }
}

void VyrTopRibNuplet::UpdateConfusionSolTypes(int baseType) {
  for (int i = 1; i <= GetDimension(); ++i) {
    // The base type replaces all former bits. It must not contain kConfused itself, because the
    // sum would then carry into another bit.
    if (GetSolTypeOnSupport(i) & Support::kConfused) SetSolType(baseType + Support::kConfused, i);
  }
}

// ---- Comparisons with other nuplets

bool VyrTopRibNuplet::IsSolOkOnSupport(int, int otherType, int ownType) const {
  // The two types do not play equal parts. Against own kInside, an other type of kConfused |
  // kOnBorder passes only from the software level below on, while the same value as own type
  // passes at once. kInside against kOutside fails at any level.
  constexpr int kConfusedOnBorder = Support::kConfused | Support::kOnBorder;
  if (otherType & ownType) return true;
  if (ownType == Support::kOnBorder || ownType == kConfusedOnBorder || otherType == Support::kOnBorder) return true;
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Ribbon_SolOKOnSupport)) return false;
  return ownType == Support::kConfused || otherType == Support::kConfused || otherType == kConfusedOnBorder;
}

bool VyrTopRibNuplet::IsSolOk(VyrTopRibNuplet& other, bool compareSupports, VyrTopRibPropagation propagation,
                              VyrRawCollint* skippedSupports) {
  if (other.GetDimension() != GetDimension()) return false;
  for (int i = 1; i <= GetDimension(); ++i) {
    const Support &own = *GetSupp(i), &others = *other.GetSupp(i);
    if (compareSupports && !AreSameSupport(own, others)) return false;
    // A skipped support escapes only the comparison of types; the check of cell and orientation
    // above still applies to it.
    if (skippedSupports && skippedSupports->Locate(i)) continue;
    const int ownType = own.GetSolType(), otherType = others.GetSolType();
    if (propagation != VyrTopRibPropagationCoarse) {
      if (!IsSolOkOnSupport(i, otherType, ownType)) return false;
      continue;
    }
    // In coarse propagation a shared cell is enough, whatever the types. With compareSupports set
    // the cells are known to be equal by now, so coarse mode then never gets to the types.
    if (HaveSameCell(own, others)) continue;
    // Both outside: only on one cell can they be one solution.
    const bool areOutside = otherType == Support::kOutside && ownType == Support::kOutside;
    if (areOutside && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP4)) return false;
    if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Fillet_R17SP3)) return false;
    if (!IsSolOkOnSupport(i, otherType, ownType)) return false;
  }
  return true;
}

// Each support must be shared with at least one neighbour, and exactly two with only one of them.
// If support 1 continues from the previous nuplet and support 2 into the next, the answer is yes;
// if both belong to the previous one alone, withNext stays 0 and it is no. Both neighbours need at
// least as many supports as this nuplet.
bool VyrTopRibNuplet::CheckSupportCrossing(VyrTopRibNuplet* previous, VyrTopRibNuplet* next) {
  if (VyrIsMissing({previous, next})) return false;
  int withPrevious = 0, withNext = 0, withOneOnly = 0;
  for (int i = 1; i <= GetDimension(); ++i) {
    const bool isPrevious = AreSameSupport(*GetSupp(i), *previous->GetSupp(i));
    const bool isNext = AreSameSupport(*GetSupp(i), *next->GetSupp(i));
    if (!isPrevious && !isNext) return false;
    withPrevious += isPrevious, withNext += isNext, withOneOnly += isPrevious != isNext;
  }
  return withOneOnly == 2 && withPrevious > 0 && withNext > 0;
}

// Every support has to pass. Contact of the other nuplet at this nuplet's opposite end rules
// containment out before the costlier question to IncludeEndNuplet is put.
bool VyrTopRibNuplet::Contains(int direction, VyrTopRibNuplet* other) {
  if (VyrIsMissing({other}) || other->GetDimension() != GetDimension()) return false;
  for (int i = 1; i <= GetDimension(); ++i) {
    VyrSupContact contact;
    other->GetSupContact(direction, VyrTopRibPropagationNormal, i, &contact);
    if (contact.GetEndVertex() == GetEndVertex(-direction, i)) return false;
    if (!IncludeEndNuplet(direction, other, 0, nullptr, nullptr, nullptr, nullptr, true, i)) return false;
  }
  return true;
}

bool VyrTopRibNuplet::IsIsoTopoSpecMatchingSet(int) {
  throw QuillonInternalError(QuillonFault::BadSupport);
}

// ---- Tracks along edges of the supports

bool VyrTopRibNuplet::IsConfused(int support, VyrCell** confusedEdge) {
  // A number out of range throws here, whereas IsInOrConfused takes it to mean all supports. The
  // type bit alone is not enough: the track must also rest on a cell of dimension 1, and
  // confusedEdge is written only then.
  if (support < 1 || support > GetDimension()) throw QuillonInternalError(QuillonFault::Inconsistent);
  if (!(GetSolTypeOnSupport(support) & Support::kConfused)) return false;
  VyrCell* const track = GetTrack(support);
  if (VyrIsMissing({track})) return false;
  auto* const face = VyrAs<VyrFace>(GetSupp(support)->GetSuppCell());
  if (!face) return false;
  VyrTopologicalOperator& op = GetMacroTool()->GetTopologicalOperator();
  VyrCell* const edge = AdvGetCellSupport(&op, track, face, nullptr, nullptr, nullptr);
  if (!edge || edge->GetDimension() != 1) return false;
  if (confusedEdge) *confusedEdge = edge;
  return true;
}

// Accepts a support that is inside, or one that is confused and whose track is found to follow an
// edge. Edges are stored under the support number, hence the minimum size of the list; entries
// without an edge are left untouched, so the caller should preset them.
bool VyrTopRibNuplet::IsInOrConfused(int support, VyrListPtrVyrCell* confusedEdges, bool verticesOnly) {
  if (confusedEdges && confusedEdges->Size() < GetDimension()) confusedEdges->Size(GetDimension());

  // The edge of the support along which the track runs from one contact to the other.
  const auto findConfusedEdge = [&](int k, VyrCell& track) -> VyrCell* {
    const int trackDimension = track.GetDimension();
    if (trackDimension > 1) throw QuillonInternalError(QuillonFault::WrongKind);
    if (trackDimension == 0) return nullptr;
    VyrCell* const cell = GetSupp(k)->GetSuppCell();
    if (cell && cell->GetDimension() == 1) return nullptr;
    if (!VyrAs<VyrFace>(cell)) throw QuillonInternalError(QuillonFault::WrongKind);
    auto* const edge = VyrAs<VyrEdge>(GetMacroTool()->GetTopologicalOperator().GetCellSupport(&track, cell));
    if (!edge) return nullptr;
    const VyrCell* links[2] = {};
    for (const int side : {-1, 1}) {
      VyrSupContact contact;
      GetSupContact(side, VyrTopRibPropagationNormal, k, &contact);
      links[side == 1] = contact.GetLinkCell();
    }
    // The same link at both ends does not show that the track runs along the edge, unless that
    // link is the edge itself.
    if (!links[0] || !links[1] || (links[0] == links[1] && links[0] != edge)) return nullptr;
    for (const VyrCell* const link : links) {
      const bool isEnd = link == edge->GetStartVertex() || link == edge->GetEndVertex();
      // For an edge from A to B, the links A and B always pass, A and the edge itself only when
      // verticesOnly is off.
      if (!isEnd && (verticesOnly || link != edge)) return nullptr;
    }
    return edge;
  };

  const bool isSingle = support >= 1 && support <= GetDimension();
  for (int k = isSingle ? support : 1; k <= (isSingle ? support : GetDimension()); ++k) {
    const int type = GetSolTypeOnSupport(k);
    const bool isInside = type & Support::kInside, isConfused = type & Support::kConfused;
    if (!isInside && !isConfused) return false;
    // An inside support needs no edge, so the search runs only if it is also confused and the
    // caller wants the edges. Failing to find one is then no reason to refuse.
    if (isInside && (!isConfused || !confusedEdges)) continue;
    VyrCell* const track = GetTrack(k);
    if (VyrIsMissing({track})) return false;
    VyrCell* const edge = findConfusedEdge(k, *track);
    if (edge && confusedEdges) (*confusedEdges)[k] = edge;
    if (!edge && !isInside) return false;
  }
  return true;
}

// ---- Shape of the tracks

bool VyrTopRibNuplet::IsDegenerate(double tolerance, int support) {
  // Support 0 means all supports, and a single track that is too long answers no. Tracks that are
  // not edges are passed over.
  for (int i = support ? support : 1; i <= (support ? support : GetDimension()); ++i) {
    auto* const track = VyrAs<VyrEdge>(GetTrack(i));
    if (!track) continue;
    VyrVertex *const start = GetEndVertex(-1, i), *const end = GetEndVertex(1, i);
    // With one vertex at both ends the gap says nothing, so the length has to tell a real loop
    // from a point.
    if (start == end && start == track->GetStartVertex() && start == track->GetEndVertex()) {
      if (track->GetLength() >= tolerance) return false;  // closed
      continue;
    }
    double gap = 0, baseGap = 0;
    const bool isOnePlace = ComputeGap(GetSoftwareConfiguration(), start, track, track, end, track, track, gap, baseGap,
                                       nullptr, nullptr, nullptr);
    if (!isOnePlace && gap >= tolerance) return false;
  }
  return true;
}

// False also covers the cases that cannot be tested, such as a support without a surface or a
// track without a curve on it.
bool VyrTopRibNuplet::IsAutoIntersecting(int support) {
  VyrCell* const track = GetTrack(support);
  if (VyrIsMissing({track})) return false;
  auto* const edge = VyrAs<VyrEdge>(track);
  const auto* const face = VyrAs<VyrFace>(GetSupp(support)->GetSuppCell());
  if (!edge || !face || !face->GetSurface()) return false;
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrPCurve* const pcurve = curve ? curve->GetPCurve(face->GetSurface()) : nullptr;
  VyrVertex *const start = GetEndVertex(-1, support), *const end = GetEndVertex(1, support);
  if (!pcurve || VyrIsMissing({start, end})) return false;
  // The vertex gives a parameter on the edge's curve, while the crossings are sought on the
  // pcurve, so the value has to be converted first.
  const auto convert = [&](VyrVertex* vertex) {
    VyrCrvParam param;
    TopologicalBasic::GetGeometryOn(vertex, edge, param);
    return curve->ConvertParam(param, pcurve);
  };
  VyrAutoIntersectionPCrv crossings(GetFactory(), GetSoftwareConfiguration(), pcurve,
                                    VyrCrvLimits(convert(start), convert(end)));
  return crossings.GetNumberOfSelfIntersection() > 0;
}
