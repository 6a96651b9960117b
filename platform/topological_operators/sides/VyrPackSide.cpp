/*
 * Finds on which side of a reference a pack lies, the pack being those faces of one shell that a
 * predicate picks. Each barrier edge is turned into looks, local frames that point from the edge
 * into the pack, and lying links lead from there to the reference faces or wires, which become
 * carriers to compare with. Where edges disagree or tell nothing, the answer comes from closed
 * shells, matter layers or the gap of a strip. The answer -1 is the side to which the oriented
 * normal of the reference points, or the left of a wire, and 1 is the other side. Packs whose
 * first look lies on a reference face take a separate path, where 0 means that nothing beside the
 * common region decides.
 */
#include "VyrPackSide.h"

#include <algorithm>
#include <array>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrContactNodes.h"
#include "VyrCurveFoot.h"
#include "VyrDomainCuts.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExactBranches.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrFewList.h"
#include "VyrLoop.h"
#include "VyrLyingLinks.h"
#include "VyrMathConstants.h"
#include "VyrMatterLayers.h"
#include "VyrPCurve.h"
#include "VyrPlacesInFace.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSide.h"
#include "VyrStaysNear.h"
#include "VyrSurface.h"
#include "VyrTagTable.h"
#include "VyrTangentSine.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Edges, in resolutions.
constexpr double kShort = 10;
// Into a face, as far from an edge as its place against another one is asked first.
constexpr double kFirstStep = 10;

// The limit scales with the edge's own tolerance: at a resolution of 0.001 an edge of 0.009 is
// short and one of 0.01 is not.
bool IsShort(const VyrEdge& edge) {
  return edge.GetLength() < kShort * edge.GetTolerance().GetResolution();
}

// The sense goes through GetDomain, and FindSideAtEdge then turns the tangent of the wire with it,
// so it must be read only after this call.
bool IsWireEdge(const VyrCutOperands& operands, const VyrCell* edge, short& sense) {
  const VyrDomain* const domain = operands.GetDomain(edge, sense);
  return domain && domain->IsATypeOf(VyrWire::kTypeId);
}

// Sense of an edge in the wire of the reference that holds it; 0 when none does.
short GetSenseInWire(const VyrEdge* edge, const VyrTopology* reference) {
  // The first use that fits decides, so an edge used twice by wires of the reference gets the
  // sense of the earlier use.
  for (const VyrUse& use : edge->GetHolders()) {
    if (use.holder->IsATypeOf(VyrWire::kTypeId) && use.holder->IsIn(reference)) return use.sense;
  }
  return 0;
}

// Of the edge beside a place. What lies on an edge may leave it by more than the resolution between its ends.
bool GetTangentBeside(const VyrEdge* edge, const VyrMathPoint& place, VyrMathVector& tangent) {
  // The search for the foot is kept to the range of the edge, so a place beyond an end gets the
  // tangent near that end and not one of the prolonged curve.
  const VyrEdgeCurve* const curve = edge->GetCurve();
  const VyrCrvLimits range = curve->GetLimits();
  const double foot = VyrFindNearest(*curve, place, range);
  return edge->GetTangent(VyrCrvParam(foot, curve), tangent);
}

}  // namespace

// With a reference given, the operands are rebuilt to hold just the shell and the reference.
// Without one, what the given operands hold outside the shell serves as reference, as IsReference
// shows.
VyrPackSide::VyrPackSide(VyrShell* shell, const VyrListPtrVyrCell& barriers, VyrTopology* reference,
                         const VyrCutOperands& operands)
    : shell_(shell),
      barriers_(barriers),
      reference_(reference),
      operands_(reference ? VyrCutOperands(VyrListPtrVyrTopology{shell, reference}, operands) : operands) {}

// The test against the shell comes first because the operands may hold the shell too, and its own
// cells must not count as something to compare with.
bool VyrPackSide::IsReference(const VyrCell* cell) const {
  return reference_ ? cell->IsIn(reference_) : !cell->IsIn(shell_) && operands_.Hold(cell);
}

void VyrPackSide::GetReferenceFaces(const VyrCell* edge, VyrListPtrVyrCell& faces) const {
  reference_ ? edge->GetBoundedCells(reference_, faces) : operands_.GetBoundedCells(edge, faces);
}

// Goes from the cheapest evidence to the weakest: single edges that agree, then closed shells,
// then the strip, and last the lengths of edges that lie in reference faces. Two long edges with
// opposite answers do not reach the weaker steps if one edge contradicts itself.
VyrPackSide::Place VyrPackSide::Find(const std::function<bool(const VyrCell*)>& isInPack, short* confusedSense) const {
  std::vector<std::pair<VyrEdge*, short>> answers;
  std::vector<Look> all;
  answers.reserve(barriers_.Size());
  all.reserve(barriers_.Size());
  // A face behind may be reported only if every barrier edge supports it, so this starts true and
  // one edge can clear it. It stays false when the original body may be among the operands.
  bool turnsBehind = !operands_.MayHoldOriginal(), partsAny = false;
  for (VyrCell* const barrier : barriers_) {
    if (barrier->GetDimension() != 1) continue;
    auto* const edge = static_cast<VyrEdge*>(barrier);
    const Looks looks = LookAt(edge, isInPack);
    turnsBehind = turnsBehind && looks.size() == 1 && looks[0].behind;
    if (looks.empty()) continue;
    // Only the first edge that yields a look is asked for a common region. From then on the
    // function assumes that the pack does not lie on the reference.
    if (all.empty() && FindConfusedFace(looks[0].face, confusedSense)) return {FindSideBesideCommon(isInPack)};
    all.push_back(looks[0]);
    // One look means that the pack is on one side of the edge only, so the edge really bounds it.
    partsAny = partsAny || looks.size() == 1;
    const std::optional<Side> side = FindSideAtEdge(looks[0]);
    turnsBehind = turnsBehind && side && side->turnsBehind;
    // With the pack on both sides, the edge tells something only where the reference touches it. Where that goes
    // through, the pack lies on both sides.
    const std::optional<Side> behind = looks.size() > 1 ? FindSideAtEdge(looks[1]) : side;
    if (!side || !behind) continue;
    // The sides are 1 or -1, so a negative product means the reference passes between the two
    // looks. For a short edge that is too uncertain to end the search, and the edge is left out of
    // the answers instead.
    if (side->side * behind->side < 0 && !IsShort(*edge)) return {VyrSideUnknown};
    if (side->side == behind->side) answers.emplace_back(edge, side->side);
  }
  // Edges that part nothing only touch the reference. Where all faces are nearly tangent, they may tell the wrong side.
  if (const short side = partsAny ? VyrSideUnknown : FindSideOfClosedShells(all); side != VyrSideUnknown) return {side};
  // With no answers this is true without running the inner test, so answers[0] is not touched on
  // an empty list.
  const auto isUnanimous = [&] {
    return std::ranges::all_of(answers, [&](const auto& answer) { return answer.second == answers[0].second; });
  };
  // Where faces only graze each other, short edges may tell the wrong side.
  if (!isUnanimous()) {
    // This may leave nothing, if all answers came from short edges. The block below then is
    // skipped and the shells are asked.
    std::erase_if(answers, [](const auto& answer) { return IsShort(*answer.first); });
  }
  if (!answers.empty() && isUnanimous()) {
    // Outside of what has cut it the pack may lie in another shell of the same body, and so may what is behind.
    const VyrMatterLayers* const layers = FindLayers(all);
    // The layers may overrule an answer of 1 only, and only towards -1. Whatever else they say
    // leaves the answer of the edges as it is.
    if (layers && answers[0].second == 1) {
      VyrListPtrVyrCell faces;
      for (const Look& look : all) faces.Append(look.face);
      if (layers->FindSide(faces) == -1) return {-1};
    }
    // The face behind is the one at the first look. It is withheld when layers exist, since then
    // what lies behind need not be on the opposite side.
    return {answers[0].second, turnsBehind && !layers ? all[0].behind : nullptr};
  }
  if (const short side = FindSideOfClosedShells(all); side != VyrSideUnknown) return {side};
  if (const short side = FindSideOfStrip(all); side != VyrSideUnknown) return {side};
  // In a sliver, edges that only lie beside other edges may tell the wrong side, as a few do along flat cuts.
  constexpr double kClearly = 10;
  // Lengths are weighed and not edges counted, so many tiny edges cannot outvote a long one. With
  // 25 before and 2 behind, 25 > 20 gives -1; with 15 and 2 neither side wins and the answer stays
  // unknown, as it does when both sums are 0.
  double before = 0, behind = 0;
  for (const auto& [edge, side] : answers) {
    if (LiesInFace(edge)) (side == -1 ? before : behind) += edge->GetLength();
  }
  const bool isBefore = before > kClearly * behind, isBehind = behind > kClearly * before;
  return {isBefore ? short{-1} : isBehind ? short{1} : VyrSideUnknown, nullptr, true};
}

// Sorts the pack's faces at the barriers into those apart from the reference, those that lie on it
// although they cross it at the rim (narrow), and the rest that lie on it (wide). Which of the
// three lists are filled chooses how the side is found.
short VyrPackSide::FindSideBesideCommon(const std::function<bool(const VyrCell*)>& isInPack) const {
  std::vector<Look> apart, narrow, wide;
  VyrTagSet seen;
  for (VyrCell* const barrier : barriers_) {
    if (barrier->GetDimension() != 1) continue;
    for (const Look& look : LookAt(static_cast<VyrEdge*>(barrier), isInPack)) {
      // A face with several barrier edges is judged once, by its first look. FindConfusedFace is
      // costly and asks about the whole face, so another edge would add nothing.
      if (seen.Contains(look.face->GetTag())) continue;
      seen.Insert(look.face->GetTag());
      VyrFace* const common = FindConfusedFace(look.face);
      if (!common) apart.push_back(look);
      if (common) (CrossesAtRim(look.face, common) ? narrow : wide).push_back(look);
    }
  }
  if (apart.empty() && !narrow.empty()) {
    VyrTagSet common;
    for (const Look& look : wide) common.Insert(look.face->GetTag());
    // Wide faces lie on the reference and so cannot tell a side. They are taken out of the pack
    // before looking behind the narrow ones.
    const auto mayTell = [&](const VyrCell* face) { return isInPack(face) && !common.Contains(face->GetTag()); };
    return FindSideBehindStrips(narrow, mayTell);
  }
  // Callers of this path expect 0 where nothing decides, so unknown is turned into 0 here.
  const auto findBehind = [&](const std::vector<Look>& looks) {
    const short side = FindSideOfFacesBehind(looks, isInPack);
    return side == VyrSideUnknown ? short{0} : side;
  };
  if (apart.empty()) return findBehind(wide);
  if (const short side = FindSideOfClosedShells(apart); side != VyrSideUnknown) return side;
  // Faces apart that are mere strips next to closed shells tell nothing reliable once a wide
  // common face is there.
  if (!wide.empty() && AreStripsBesideShells(apart)) return 0;
  // While nothing has told, the product below is 0 and cannot count as a contradiction. After
  // that, one opposite answer ends the search with 0.
  short told = 0;
  for (const Look& look : apart) {
    const std::optional<Side> side = FindSideAtEdge(look);
    if (side && side->side * told < 0) return 0;
    if (side) told = side->side;
  }
  // Round faces of nearly one size never get clear of each other.
  return told != 0 ? told : findBehind(apart);
}

bool VyrPackSide::LiesInFace(VyrEdge* edge) const {
  // Links are numbered from 1 and the loop ends at the first null.
  if (!edge->HasLyingLinks()) return false;
  for (int i = 1; const VyrLyingLink* const link = edge->GetLyingLinks().GetLink(i); ++i) {
    if (link->support->GetDimension() == 2 && IsReference(link->support)) return true;
  }
  return false;
}

// ---- Coincident regions

namespace {
// Near a border the exact place tells.
bool IsExactlyInside(VyrFace* face, const VyrSurParam& at) {
  return VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({at.GetU(), at.GetV()});
}

// About halfway across the face from the middle of a border edge. The middle of a ring lies in its hole.
bool GetPlaceAcross(VyrFace* face, VyrSurParam& at) {
  // Steps from the middle of a border edge into the face, first by half the diagonal of the
  // parameter range, then by half of that each time. The place is left in at even when the
  // function fails, so it may be used only after true.
  const auto border = VyrFaceBorder::Get(face);
  const VyrSurLimits& limits = border->GetParamLimits();
  const double extent = limits.GetLow().DistanceTo(limits.GetHigh());
  for (const VyrBorderUse& use : border->GetUses()) {
    // An edge with the face on both sides has no single way inward, and a use without an edge has
    // no middle to start from.
    if (!use.edge || use.side == 2) continue;
    const auto [middle, inward] = use.FindWayInward(face->GetGeometryOrientation());
    if (inward.Norm() == 0) continue;
    const auto isInsideAfter = [&, middle = middle, inward = inward](double way) {
      const VyrMathPoint2D place = middle + inward * way;
      at = {place.GetX(), place.GetY(), face->GetSurface()};
      return IsExactlyInside(face, at);
    };
    // The first way that ends inside may end just before the far border.
    for (double way = extent / 2; way > extent * 1e-9; way /= 2) {
      // The second call overwrites at, so the place returned is three quarters of the way. With an
      // extent of 8, if 4 ends outside and both 2 and 1.5 end inside, the place is at 1.5.
      if (isInsideAfter(way) && isInsideAfter(way * 0.75)) return true;
    }
  }
  return false;
}

// A strip may be so narrow that all of it is near its border. The middle of its corners is the clearest place there.
bool GetPlaceInside(VyrFace* face, VyrSurParam& at) {
  // Tries the face's own inner place, then the mean of its corners, then the middle of its
  // parameter range, and only last the way across. The later places are accepted only after the
  // exact border test.
  if (face->GetInnerParam(at)) return true;
  VyrListPtrVyrCell corners;
  face->GetAllCells(corners, 0);
  VyrMathVector sum;
  for (const VyrCell* const corner : corners) sum += static_cast<const VyrVertex*>(corner)->GetMathPoint() - VyrMathO;
  // The size is tested first, as a face without corners would divide by zero. The mean generally
  // lies off a curved surface, so it is brought back onto it through its parameters.
  const bool hasMiddle = corners.Size() > 0 && face->GetSurface()->GetParam(VyrMathO + sum / corners.Size(), at) != 0;
  if (hasMiddle && IsExactlyInside(face, at)) return true;
  at = VyrFaceBorder::Get(face)->GetParamLimits().GetParam(0.5, 0.5);
  if (IsExactlyInside(face, at)) return true;
  // A straight sliver has its middle at its border, and tells nothing.
  return VyrLocateInFace(face, at).position == 1 && GetPlaceAcross(face, at);
}

// Corners may be off by the resolution, so the normal of a narrow triangle or of a very small face tells less than the
// distances of its border do.
bool IsBorderOn(const VyrFace* face, const VyrFace* other) {
  // Tells whether the outer border of the face stays within reach of the other surface. It says
  // nothing of whether the face lies within the other's border, which CompareAt checks by itself.
  const VyrSurface& surface = *other->GetSurface();
  const double reach = kVyrOnePlace * face->GetTolerance().GetResolution();
  // Two planes need no further likeness, since a near border holds the whole flat face near. For
  // other pairs the surfaces themselves must be alike, or the inside could bulge away between near
  // borders.
  if (!face->GetSurface()->IsATypeOf(VyrPlane::kTypeId) || !surface.IsATypeOf(VyrPlane::kTypeId)) {
    if (!VyrAreRoundAlike(*face->GetSurface(), surface)) return false;
  }
  const auto isNear = [&](const VyrMathPoint& place) {
    VyrSurParam at;
    return surface.GetParam(place, at) && surface.EvalPoint(at).DistanceTo(place) <= reach;
  };
  short location = 0;
  // Looks for the outer loop, the one reported with location 1. Holes are left out, as they lie
  // within it.
  const VyrLoop* outer = face->GetDomain(1, &location);
  for (int i = 2; outer && location != 1; ++i) outer = face->GetDomain(i, &location);
  if (!outer) return false;
  for (const VyrUse& use : outer->GetUses()) {
    if (use.held->GetDimension() != 1) return false;
    const auto& edge = static_cast<const VyrEdge&>(*use.held);
    // Only the vertex at which the use begins is tested. The end of this use is the start of the
    // next one round the loop, so each corner is still covered.
    if (!isNear((use.sense == -1 ? edge.GetEndVertex() : edge.GetStartVertex())->GetMathPoint())) return false;
    if (edge.GetCurve()->IsStraight()) continue;
    VyrCrvParam start, end, at;
    edge.GetEndParams(start, end);
    // The ends of a curved edge may be near while its middle is not, so three places between them
    // are asked as well.
    for (const double ratio : {0.25, 0.5, 0.75}) {
      at.SetParam(ratio, start, end);
      if (!isNear(edge.GetCurve()->EvalPoint(at))) return false;
    }
  }
  return true;
}

// For unit normals the length of the cross product is the sine of the angle between them. Opposite
// normals pass too, since the faces may look against each other.
bool HaveOneTangentPlane(const VyrMathVector& normal, const VyrMathVector& other) {
  return (normal ^ other).Norm() <= kVyrTangentSine;
}

// Planes tell by their normals, before a place inside the face is sought.
bool MayBeTangent(const VyrFace* face, const VyrFace* other) {
  // A quick refusal only: true means no more than that the normals do not rule the pair out, and
  // it is the answer for every pair that is not two planes.
  const auto *const own = VyrAs<VyrPlane>(face->GetSurface()), *const there = VyrAs<VyrPlane>(other->GetSurface());
  return !own || !there || HaveOneTangentPlane(own->GetNormal(), there->GetNormal());
}

// Faces that cross at the rim of a region are two there, however near they stay in between.
bool CrossAtRim(VyrFace* face, const VyrListPtrVyrCell& rim, VyrFace* other) {
  // One rim edge whose middle shows clearly different normals is enough. An edge where a parameter
  // or a normal cannot be had does not count as a crossing, and an empty rim gives false.
  return std::ranges::any_of(rim, [&](VyrCell* cell) {
    auto* const edge = static_cast<VyrEdge*>(cell);
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    const VyrMathPoint point = edge->GetCurve()->EvalPoint(middle);
    VyrSurParam at, there;
    VyrMathVector normal, across;
    return face->GetSurface()->GetParam(point, at) && other->GetSurface()->GetParam(point, there) &&
           face->EvalNormal(at, normal) && other->EvalNormal(there, across) &&
           (normal ^ across).Norm() > kVyrTangentSine;
  });
}
}  // namespace

// The rim of a common region lies on the other face or on its border.
VyrFace* VyrPackSide::FindConfusedFace(VyrFace* face, short* sense) const {
  // Returns the first reference face on which the given face lies, or null. The sense is written
  // only when one is found, so a caller must not read it after null.
  VyrListPtrVyrCell rim, candidates;
  FindReferencesAtRim(face, rim, candidates);
  // Before a place inside the face is sought, which takes long among many holes.
  for (int i = candidates.Size(); i > 0; --i) {
    // Runs from the back, as removing a position moves up the ones after it.
    auto* const other = static_cast<VyrFace*>(candidates[i]);
    const bool mayLieOn = IsBorderOn(face, other) || (MayBeTangent(face, other) && !CrossAtRim(face, rim, other));
    if (!mayLieOn) candidates.RemovePosition(i);
  }
  VyrSurParam inner;
  // The order matters: the place is sought only when a candidate is left.
  if (!candidates.Size() || !GetPlaceInside(face, inner)) return nullptr;
  for (VyrCell* const cell : candidates) {
    auto* const other = static_cast<VyrFace*>(cell);
    if (other == face || other->IsIn(shell_)) continue;
    const int looks = CompareAt(face, inner, rim, other);
    if (looks == 0) continue;
    // The normals compared are those of the faces, so both are turned by their senses in their
    // shells. Faces with equal normals, of which one is used reversed, give 1 * -1 * 1 = -1.
    if (sense) *sense = looks * GetSenseInShell(face) * operands_.GetSense(other);
    return other;
  }
  return nullptr;
}

bool VyrPackSide::CrossesAtRim(VyrFace* face, VyrFace* other) const {
  VyrListPtrVyrCell rim, faces;
  FindReferencesAtRim(face, rim, faces);
  return CrossAtRim(face, rim, other);
}

short VyrPackSide::FindSideBehindStrips(const std::vector<Look>& strips,
                                        const std::function<bool(const VyrCell*)>& isInPack) const {
  // The matter of closed shells is asked first, since it needs no comparison of nearly tangent
  // faces. The way out of the strips serves where there is no closed shell or it tells nothing.
  const short side = FindSideOfFacesBehind(strips, isInPack);
  return side == VyrSideUnknown ? FindWayFromStrips(strips, isInPack) : side;
}

short VyrPackSide::FindSideOfFacesBehind(const std::vector<Look>& strips,
                                         const std::function<bool(const VyrCell*)>& isInPack) const {
  constexpr double kBeside = 2;  // in resolutions: what lies on the reference is nearer
  VyrListPtrVyrShell shells;
  VyrListPtrVyrCell behind;
  VyrTagSet known;
  // The strips are marked as known before the search, so a neighbour that is itself a strip is not
  // taken for a face behind one.
  for (const Look& strip : strips) known.Insert(strip.face->GetTag());
  for (const Look& strip : strips) {
    AddClosedShells(strip, shells);
    VyrListPtrVyrCell edges, faces;
    strip.face->GetAllCells(edges, 1);
    // Gathers the faces of the shell at all edges of the strip, itself included; the tags then
    // sift out strips and repeats.
    for (VyrCell* const edge : edges) edge->GetBoundedCells(shell_, faces);
    for (VyrCell* const face : faces) {
      if (!isInPack(face) || known.Contains(face->GetTag())) continue;
      known.Insert(face->GetTag());
      behind.Append(face);
    }
  }
  // Without a closed shell there is no inside to compare with, and without a face behind there is
  // nothing to ask about.
  return shells.Size() && behind.Size() ? FindAgainst(VyrMatterLocator(shells), behind, kBeside) : VyrSideUnknown;
}

short VyrPackSide::FindWayFromStrips(const std::vector<Look>& strips,
                                     const std::function<bool(const VyrCell*)>& isInPack) const {
  VyrTagSet known;
  // Barriers and strip faces share one set: the first keep the search from crossing the limits of
  // the pack, the second from looking back into a strip.
  for (const VyrCell* const barrier : barriers_) known.Insert(barrier->GetTag());
  for (const Look& strip : strips) known.Insert(strip.face->GetTag());
  const auto isBehind = [&](const VyrCell* face) { return !known.Contains(face->GetTag()) && isInPack(face); };
  short told = 0;
  for (const Look& strip : strips) {
    VyrFace* const common = FindConfusedFace(strip.face);
    VyrListPtrVyrCell edges;
    strip.face->GetAllCells(edges, 1);
    for (VyrCell* const edge : edges) {
      if (!common || known.Contains(edge->GetTag())) continue;
      for (const Look& look : LookAt(static_cast<VyrEdge*>(edge), isBehind)) {
        // The common face is taken as going on past the edge, so no border is given and GetWay
        // picks its direction on the pack's side.
        const std::optional<Carrier> carrier = MakeCarrier(look, common, nullptr);
        const std::optional<Side> side = carrier ? CompareWithFaces(look, {*carrier}) : std::nullopt;
        // Two edges that lead off to opposite sides give 0, the same as when no edge tells.
        if (side && side->side * told < 0) return 0;
        if (side) told = side->side;
      }
    }
  }
  return told;
}

// Collects the edges of the face that lie on a reference, and the reference faces they lie in or
// that meet at the edge they lie on. A link to a vertex puts its edge on the rim but adds no face.
void VyrPackSide::FindReferencesAtRim(const VyrFace* face, VyrListPtrVyrCell& rim, VyrListPtrVyrCell& faces) const {
  // What is left of a large face has thousands of edges, is asked for each piece beside it, and mostly meets few faces.
  constexpr unsigned kFew = 8;
  struct Support {
    const VyrCell* cell;
    bool isReference;
  };
  VyrFewList<Support, kFew> supports;
  const auto addRim = [&](VyrCell* edge) {
    if (edge->GetDimension() != 1 || !edge->HasLyingLinks()) return;
    for (int i = 1; const VyrLyingLink* const link = edge->GetLyingLinks().GetLink(i); ++i) {
      const Support* const known = std::ranges::find(supports, link->support, &Support::cell);
      const bool isNew = known == supports.end();
      // Asking IsReference is the costly part, so its answer is kept for the first eight supports.
      // Later ones are asked anew each time, which costs time but changes no result.
      const bool isReference = isNew ? IsReference(link->support) : known->isReference;
      if (isNew && supports.size() < kFew) supports.push_back({link->support, isReference});
      if (!isReference) continue;
      rim.Append(edge);
      if (isNew && link->support->GetDimension() == 2) faces.Append(link->support);
      if (isNew && link->support->GetDimension() == 1) GetReferenceFaces(link->support, faces);
    }
  };
  for (const VyrUse& loop : face->GetUses()) {
    for (const VyrUse& use : loop.held->GetUses()) addRim(static_cast<VyrCell*>(use.held));
  }
  // Repeats do occur: an edge with two reference links is added twice, and two supports may share
  // a face.
  faces.RemoveDuplicates();
  rim.RemoveDuplicates();
}

short VyrPackSide::CompareAt(VyrFace* face, const VyrSurParam& inner, const VyrListPtrVyrCell& rim,
                             VyrFace* other) const {
  // Returns 1 when the face lies on the other with normals the same way, -1 when they are opposed,
  // and 0 when it does not lie on it at this place. The senses in the shells are not yet in this.
  const VyrMathPoint point = face->GetSurface()->EvalPoint(inner);
  VyrSurParam at;
  VyrMathVector own, there;
  if (other->GetSurface()->GetParam(point, at) == 0 ||
      other->GetSurface()->EvalPoint(at).DistanceTo(point) > kVyrOnePlace * face->GetTolerance().GetResolution() ||
      !face->EvalNormal(inner, own) || !other->EvalNormal(at, there)) {
    return 0;
  }
  const bool isTangent = HaveOneTangentPlane(own, there), isBorderOn = IsBorderOn(face, other);
  // Either sign will do: equal tangent planes at the inner place, or a border that stays near
  // where a tiny face has an unreliable normal.
  if (!isTangent && !isBorderOn) return 0;
  const int position = VyrLocateInFace(other, at).position;
  // Being near the surface is not enough, as the foot may lie beyond the other's border or in a
  // hole. Position 1 is outside; 0 is near the border, where the exact test decides.
  if (position == 1 || (position == 0 && !IsExactlyInside(other, at))) return 0;
  const bool arePlanes = VyrAs<VyrPlane>(face->GetSurface()) && VyrAs<VyrPlane>(other->GetSurface());
  if (isTangent && isBorderOn && arePlanes && CrossAtRim(face, rim, other)) return 0;
  // Where the original body may be among the operands, two faces on one surface may just be the
  // same face before and after copying. They count as coincident only if a link notes it.
  const bool sharesSurface = operands_.MayHoldOriginal() && other->GetSurface() == face->GetSurface();
  if (sharesSurface && !IsNotedOn(face, other, point)) return 0;
  return own * there > 0 ? 1 : -1;
}

// The operands may not hold a shell that is a copy.
short VyrPackSide::GetSenseInShell(const VyrFace* face) const {
  // Uses with a sense other than 1 or -1 give no direction and are passed over.
  for (const VyrUse& use : face->GetHolders()) {
    if (use.holder == shell_ && std::abs(use.sense) == 1) return use.sense;
  }
  return operands_.GetSense(face);
}

// The note stands on the first of the two operands; the face itself may be a copy of either.
bool VyrPackSide::IsNotedOn(VyrCell* face, VyrCell* other, const VyrMathPoint& point) const {
  // First the direct note, then the links of the other face. Those count if they lead to a face on
  // the same surface that holds the point well inside, which finds the original of a copied face.
  if (face->HasLyingLinks() && face->GetLyingLinks().Find(other)) return true;
  if (!other->HasLyingLinks()) return false;
  const VyrSurface* const surface = static_cast<VyrFace*>(face)->GetSurface();
  for (int i = 1; const VyrLyingLink* const link = other->GetLyingLinks().GetLink(i); ++i) {
    if (link->support->GetDimension() != 2) continue;
    auto* const noted = static_cast<VyrFace*>(link->support);
    VyrSurParam at;
    if (noted->GetSurface() == surface && surface->GetParam(point, at) && VyrLocateInFace(noted, at).position == -1) {
      return true;
    }
  }
  return false;
}

// ---- Sides

namespace {
// Gives the face across the edge if it continues the same surface, else null. It needs exactly two
// faces at the edge, as with more of them it would not be clear which one continues.
VyrFace* FindFaceBehind(const VyrListPtrVyrCell& faces, const VyrEdge& edge, const VyrFace& face, short side) {
  if (faces.Size() != 2) return nullptr;
  auto* const other = static_cast<VyrFace*>(faces[faces[1] == &face ? 2 : 1]);
  short own = 1, there = 1;
  if (other->GetSurface(&there) != face.GetSurface(&own)) return nullptr;
  // Sides are relative to the face, so each is turned by the sense of its face on the surface.
  // With side 1, own 1 and there -1, the other face must have the edge on side 1 as well: 1 * -1 =
  // -1. An edge on both sides of the other face has side 2 and never fits.
  return edge.GetSideInFace(other) * there == -side * own ? other : nullptr;
}
}  // namespace

// Gives one look for each side of the edge on which a face of the pack lies, taken at the middle
// of the edge. A face that meets the edge from both sides gives two, so two looks do not mean two
// faces.
VyrPackSide::Looks VyrPackSide::LookAt(VyrEdge* edge, const std::function<bool(const VyrCell*)>& isInPack) const {
  VyrListPtrVyrCell faces;
  edge->GetBoundedCells(shell_, faces);
  Looks looks;
  for (VyrCell* const cell : faces) {
    if (!isInPack(cell)) continue;
    auto* const face = static_cast<VyrFace*>(cell);
    const short sideInFace = edge->GetSideInFace(face);
    for (const short side : {1, -1}) {
      if (sideInFace != side && sideInFace != 2) continue;
      VyrPCurve* const pcurve = edge->GetPCurve(face, side);
      if (!pcurve) continue;
      const VyrEdgeOnSurface there(edge, pcurve);
      const VyrMathPoint2D uv = there.EvalUV(0.5);
      VyrCrvEvalLocal local;
      there.pcurve->EvalAt(there.GetParam(0.5), 1, local);
      Look look{edge, face, local.point, {}, {}, {}, {uv.GetX(), uv.GetY(), face->GetSurface()}, nullptr};
      // The pcurve may run against the edge. Its derivative is turned to follow the edge, because
      // sideInFace is relative to that direction.
      look.along = local.d1 * (there.end > there.start ? 1.0 : -1.0);
      if (look.along.Normalize() == 0 || !face->EvalNormal(look.param, look.normal)) continue;
      // With the normal along z and the edge along x, side 1 points along y and side -1 against
      // it. Both factors are at right angles, so this has unit length and its products with unit
      // normals are sines or cosines.
      look.inwards = (look.normal ^ look.along) * side;
      look.behind = FindFaceBehind(faces, *edge, *face, side);
      looks.push_back(look);
    }
  }
  return looks;
}

std::optional<VyrPackSide::Side> VyrPackSide::FindSideAtEdge(const Look& look) const {
  // An edge that is itself part of a reference wire is compared with that wire directly, without
  // need of any link.
  if (const short sense = reference_ ? GetSenseInWire(look.edge, reference_) : 0) {
    return FindSideOfWire(look, look.along * sense);
  }
  if (!look.edge->HasLyingLinks()) return std::nullopt;
  // Active links first: quiet ones may come from former runs.
  for (const bool active : {true, false}) {
    Carriers carriers;
    int supports = 0;
    for (int i = 1; const VyrLyingLink* const link = look.edge->GetLyingLinks().GetLink(i); ++i) {
      // Quiet links are reached only when the active ones have given no side, so the two kinds are
      // never mixed in one comparison.
      if (link->active != active || !IsReference(link->support)) continue;
      ++supports;
      if (short sense = 1; link->support->GetDimension() == 1 && IsWireEdge(operands_, link->support, sense)) {
        VyrMathVector along;
        if (!GetTangentBeside(static_cast<VyrEdge*>(link->support), look.at, along)) continue;
        // The first wire that tells ends the search. One that runs nearly along the inward
        // direction tells nothing, and the remaining links are still asked.
        if (const std::optional<Side> side = FindSideOfWire(look, along * sense)) return side;
      } else {
        AddCarriers(look, link->support, carriers);
      }
    }
    if (std::optional<Side> side = CompareWithFaces(look, carriers)) {
      // A support that tells nothing here may do so behind the edge.
      side->turnsBehind = side->turnsBehind && supports == 1;
      return side;
    }
  }
  return std::nullopt;
}

void VyrPackSide::AddCarriers(const Look& look, VyrCell* support, Carriers& carriers) const {
  if (support->GetDimension() == 2) {
    if (const auto carrier = MakeCarrier(look, static_cast<VyrFace*>(support), nullptr)) carriers.push_back(*carrier);
    return;
  }
  if (support->GetDimension() != 1) return;
  VyrListPtrVyrCell faces;
  GetReferenceFaces(support, faces);
  Carriers found;
  // The carriers go into a list of their own first. When one proves to belong to the cut body, the
  // whole support is dropped, with the carriers found before it.
  for (VyrCell* const face : faces) {
    const auto carrier = MakeCarrier(look, static_cast<VyrFace*>(face), static_cast<VyrEdge*>(support));
    if (!carrier) continue;
    // An edge of the very body that is cut.
    const bool isOwn = operands_.MayHoldOriginal() && carrier->surface == look.face->GetSurface() &&
                       carrier->inwards * look.inwards > 0;
    if (isOwn) return;
    found.push_back(*carrier);
  }
  for (const Carrier& carrier : found) carriers.push_back(carrier);
}

// Left of the wire, as it runs and with the shell's oriented normal up.
std::optional<VyrPackSide::Side> VyrPackSide::FindSideOfWire(const Look& look, const VyrMathVector& along) const {
  const VyrMathVector up = look.normal * GetSenseInShell(look.face);
  // With up along z and the wire along x, left is y. A pack going off along y gives 1 and so the
  // side -1; one going off along -y gives 1.
  const double left = (up ^ along) * look.inwards;
  if (std::abs(left) < kVyrTangentSine) return std::nullopt;
  return Side{static_cast<short>(left > 0 ? -1 : 1)};
}

std::optional<VyrPackSide::Carrier> VyrPackSide::MakeCarrier(const Look& look, VyrFace* face, VyrEdge* border) const {
  // What lies on the pack's own surface may belong to the body that is cut.
  VyrSurface* const surface = face->GetSurface();
  // With a border the same test is left to AddCarriers, which also needs to know the direction in
  // which the face leaves the edge.
  if (operands_.MayHoldOriginal() && !border && surface == look.face->GetSurface()) return std::nullopt;
  VyrSurParam at;
  Carrier carrier{{}, {}, surface, 1};
  if (surface->GetParam(look.at, at) == 0 || !face->EvalNormal(at, carrier.normal)) return std::nullopt;
  if (border) {
    const short side = border->GetSideInFace(face);
    VyrMathVector along;
    // Where the support lies on both sides of its face, inwards stays zero. GetWay and
    // FindNearerWall read zero as a face that goes on past the edge both ways.
    if (std::abs(side) == 1 && GetTangentBeside(border, look.at, along)) {
      carrier.inwards = (carrier.normal ^ along) * side;
    }
  }
  const short inShell = operands_.GetSense(face);
  short onSurface = 1;
  face->GetSurface(&onSurface);
  // Must come after inwards is worked out: that needs the normal of the face itself, and one
  // turned by the shell would point out of a reversed face.
  carrier.normal = carrier.normal * inShell;
  // MeasureHeight uses the normal of the surface and not of the face, so this holds both turns
  // that lead to the orientation in the shell.
  carrier.sense = inShell * onSurface;
  return carrier;
}

// On the way on which the face leaves the edge; one that goes on behind it has two, of which the nearer one counts.
VyrMathVector VyrPackSide::GetWay(const Look& look, const Carrier& carrier) {
  if (carrier.inwards.Norm() > 0) return carrier.inwards;
  const VyrMathVector way = carrier.normal ^ look.along;
  return way * look.inwards < 0 ? -way : way;
}

// Where the pack comes through the face; none where it runs beside that.
std::optional<double> VyrPackSide::MeasureWayThrough(const Look& look, const Carrier& carrier) {
  // The height above the face changes by the slope for each unit of way, so it is zero at -height
  // / slope. At a height of 0.002 and a slope of -0.5 the pack comes through 0.004 ahead; a
  // negative result lies behind the edge.
  const double slope = carrier.normal * look.inwards;
  const std::optional<double> height = MeasureHeight(carrier, look.at);
  if (!height || std::abs(slope) < kVyrTangentSine) return std::nullopt;
  return -*height / slope;
}

// Two walls within the resolution of each other, with the edge inside both: they do not meet there, however they lean.
// Null for other faces.
const VyrPackSide::Carrier* VyrPackSide::FindNearerWall(const Look& look, const Carriers& carriers) {
  constexpr double kRounding = 1e-4;  // in resolutions
  // The opposite signs of the slopes mean that the two walls would give opposite sides, so it
  // matters which one is taken.
  const bool areWalls = carriers.size() == 2 && carriers[0].inwards.Norm() == 0 && carriers[1].inwards.Norm() == 0 &&
                        (carriers[0].normal * look.inwards) * (carriers[1].normal * look.inwards) < 0;
  if (!areWalls) return nullptr;
  const std::optional<double> first = MeasureWayThrough(look, carriers[0]),
                              second = MeasureWayThrough(look, carriers[1]);
  const double rounding = kRounding * look.face->GetTolerance().GetResolution();
  if (!first || !second || std::abs(*first - *second) < rounding) return nullptr;
  // The pack goes on past both walls, so the one it comes through last is next to it. With ways of
  // 0.0003 and -0.0002 that is the first.
  return &carriers[*first > *second ? 0 : 1];
}

// Faces that leave the edge in one plane are told apart farther away. Null where nothing tells.
const VyrPackSide::Carrier* VyrPackSide::FindNearest(const Look& look, const Carriers& carriers) {
  // The list must not be empty, which CompareWithFaces sees to. The nearest face is the one whose
  // way from the edge makes the smallest angle with the pack's.
  if (const Carrier* const wall = FindNearerWall(look, carriers)) return wall;
  const auto getNearness = [&](const Carrier& carrier) { return GetWay(look, carrier) * look.inwards; };
  const Carrier& nearest = *std::ranges::max_element(carriers, {}, getNearness);
  const auto isAsNear = [&](const Carrier& other) {
    // Only a face that would give the opposite side is a rival. Between two that agree the choice
    // makes no difference.
    return getNearness(nearest) - getNearness(other) < kVyrTangentSine &&
           (nearest.normal * look.inwards > 0) != (other.normal * look.inwards > 0);
  };
  const auto other = std::ranges::find_if(carriers, isAsNear);
  // A face nearly tangent to the pack is returned without the steps below, because StepInside
  // follows the pack itself along such faces.
  if (other == carriers.end() || std::abs(nearest.normal * look.inwards) < kVyrTangentSine) return &nearest;
  const double resolution = look.face->GetTolerance().GetResolution(), farthest = 0.1 * look.edge->GetLength();
  // At a resolution of 0.001 and an edge of length 1, the steps are 0.01, 0.02, 0.04 and 0.08. The
  // test for more than 0 keeps an edge without length from looping forever, as doubling 0 gets
  // nowhere.
  for (double step = std::min(10 * resolution, farthest); step > 0 && step <= farthest; step *= 2) {
    double reach[2];
    for (const int k : {0, 1}) {
      const Carrier& carrier = k == 0 ? nearest : *other;
      VyrSurParam at;
      carrier.surface->GetParam(look.at, at);
      at = VyrStepOnSurface(carrier.surface, at, GetWay(look, carrier) * step);
      reach[k] = (carrier.surface->EvalPoint(at) - look.at) * look.inwards;
    }
    // The surface that gets farther in the pack's direction bends towards it and so lies next to
    // it.
    if (std::abs(reach[0] - reach[1]) > 0.1 * resolution) return reach[0] > reach[1] ? &nearest : &*other;
  }
  return nullptr;
}

// Of all faces round the edge the nearest one tells: nothing lies between it and the pack.
std::optional<VyrPackSide::Side> VyrPackSide::CompareWithFaces(const Look& look, const Carriers& carriers) const {
  const Carrier* const nearest = carriers.empty() ? nullptr : FindNearest(look, carriers);
  if (!nearest) return std::nullopt;
  const auto isAhead = [&](const Carrier& carrier) {
    // A single face is taken as ahead whichever way it goes, for there is no other to choose.
    // Among several, those that leave the edge away from the pack must not take part in the
    // stepping.
    return carriers.size() == 1 || GetWay(look, carrier) * look.inwards > 0;
  };
  // The normal alone decides where the pack clearly leaves the tangent plane. Only with a single
  // face may the other side of the edge be taken as the opposite side, which the second value
  // states.
  if (!RunsBeside(look, *nearest) || !isAhead(*nearest)) {
    return Side{static_cast<short>(nearest->normal * look.inwards > 0 ? -1 : 1), carriers.size() == 1};
  }
  Carriers tangent;
  for (const Carrier& carrier : carriers) {
    if (RunsBeside(look, carrier) && isAhead(carrier)) tangent.push_back(carrier);
  }
  return StepInside(look, tangent);
}

// Positive on the side to which the oriented normal points. There is no height where the surface
// gives no foot or no normal.
std::optional<double> VyrPackSide::MeasureHeight(const Carrier& carrier, const VyrMathPoint& point) {
  VyrSurParam foot;
  VyrMathVector normal;
  if (carrier.surface->GetParam(point, foot) == 0 || !carrier.surface->EvalNormal(foot, normal)) return std::nullopt;
  return (point - carrier.surface->EvalPoint(foot)) * normal * carrier.sense;
}

bool VyrPackSide::RunsBeside(const Look& look, const Carrier& carrier) {
  // The rise is what the pack gains over the face during the first step, in resolutions: a slope
  // of 0.02 gives 0.02 * 10 = 0.2.
  const double slope = std::abs(carrier.normal * look.inwards), rise = slope * kFirstStep;
  if (slope < kVyrTangentSine || rise > VyrContactNodes::kReach) return slope < kVyrTangentSine;
  const std::optional<double> height = MeasureHeight(carrier, look.at);
  // If the edge is farther off the face than the first step can make up, the slope at the edge may
  // mislead. With a rise of 0.2, an edge 0.3 resolutions off counts as running beside.
  return height && std::abs(*height) > rise * look.face->GetTolerance().GetResolution();
}

// The pack leaves the edge in the tangent plane: see where it goes. At the edge it may be a trifle on the other side.
std::optional<VyrPackSide::Side> VyrPackSide::StepInside(const Look& look, const Carriers& tangent) const {
  // Steps from the edge into the pack until it is clearly off the nearest of the faces. The list
  // must not be empty, or the infinite start value would pass for a height.
  const VyrSurface* const surface = look.face->GetSurface();
  const double resolution = surface->GetTolerance().GetResolution(), farthest = 0.1 * look.edge->GetLength();
  std::optional<Side> guess;
  for (double step = std::min(kFirstStep * resolution, farthest); step > 0 && step <= farthest; step *= 2) {
    const VyrSurParam there = VyrStepOnSurface(surface, look.param, look.inwards * step);
    // Steps too long for a narrow face leave it, and its surface out there no longer stands for
    // the pack. Without a guess yet, the step is still used.
    if (guess && VyrLocateInFace(look.face, there).position == 1) return guess;
    const VyrMathPoint at = surface->EvalPoint(there);
    double nearest = VyrMathInfinite;
    for (const Carrier& carrier : tangent) {
      const std::optional<double> height = MeasureHeight(carrier, at);
      if (!height) return std::nullopt;
      // Sizes are compared but the sign is kept, since it holds the side.
      if (std::abs(*height) < std::abs(nearest)) nearest = *height;
    }
    // More than a tenth of the resolution is a guess that later steps may replace; more than the
    // whole resolution is final. At 0.001, a height of 0.0003 gives the guess -1, and -0.0015 at
    // the next step then returns 1.
    if (std::abs(nearest) > 0.1 * resolution) guess = Side{static_cast<short>(nearest > 0 ? -1 : 1)};
    if (std::abs(nearest) > resolution) return guess;
  }
  return guess;
}

// Adds to the list without emptying it, so callers can gather the shells of several looks without
// repeats.
void VyrPackSide::AddClosedShells(const Look& look, VyrListPtrVyrShell& shells) const {
  const VyrSurface* const own = look.face->GetSurface();
  VyrListPtrVyrCell faces;
  if (!look.edge->HasLyingLinks()) return;
  for (int i = 1; const VyrLyingLink* const link = look.edge->GetLyingLinks().GetLink(i); ++i) {
    if (!IsReference(link->support)) continue;
    faces.RemoveAll();
    if (link->support->GetDimension() == 2) faces.Append(link->support);
    if (link->support->GetDimension() == 1) GetReferenceFaces(link->support, faces);
    // The body that is cut, before it was copied.
    const auto isOwn = [&](const VyrCell* face) { return static_cast<const VyrFace*>(face)->GetSurface() == own; };
    if (operands_.MayHoldOriginal() && std::ranges::any_of(faces, isOwn)) continue;
    for (const VyrCell* const face : faces) {
      for (const VyrUse& use : face->GetHolders()) {
        if (use.holder == shell_ || use.holder->GetTypeId() != VyrShell::kTypeId) continue;
        auto* const shell = static_cast<VyrShell*>(use.holder);
        // A face may also be held by shells that take no part in the operation, and those are
        // passed over.
        if (shells.Locate(shell) || !operands_.Hold(shell)) continue;
        if (VyrDomainCuts::Get(shell_)->IsClosed(*shell)) shells.Append(shell);
      }
    }
  }
}

short VyrPackSide::FindSideOfStrip(const std::vector<Look>& looks) const {
  VyrFace* const face = looks.empty() ? nullptr : looks[0].face;
  const auto isOnFace = [&](const Look& look) { return look.face == face; };
  // Meant for a pack that shows a single face at its barriers. With looks on different faces, one
  // gap would not speak for all.
  if (!face || !std::ranges::all_of(looks, isOnFace)) return VyrSideUnknown;
  const double gap = VyrFaceBorder::Get(face)->GetGap(), resolution = face->GetTolerance().GetResolution();
  VyrSurParam inner;
  // With a gap within the resolution the strip cannot be told from its own border, so no side
  // would be reliable.
  if (gap <= resolution || !GetPlaceInside(face, inner)) return VyrSideUnknown;
  const VyrMathPoint point = face->GetSurface()->EvalPoint(inner);
  VyrListPtrVyrCell rim, candidates;
  FindReferencesAtRim(face, rim, candidates);
  for (VyrCell* const cell : candidates) {
    const auto* const other = static_cast<VyrFace*>(cell);
    VyrSurParam foot;
    VyrMathVector normal;
    // The whole strip must stay within its own width of the other surface, or one place could not
    // stand for the rest.
    if (!VyrStaysNear(*face, *other->GetSurface(), gap + resolution)) continue;
    if (!other->GetSurface()->GetParam(point, foot) || !other->EvalNormal(foot, normal)) continue;
    if (VyrLocateInFace(other, foot).position == 1) continue;
    // The first candidate that passes decides, by whether the place lies before or behind it along
    // its oriented normal.
    return (point - other->GetSurface()->EvalPoint(foot)) * normal * operands_.GetSense(other) > 0 ? -1 : 1;
  }
  return VyrSideUnknown;
}

short VyrPackSide::FindSideOfClosedShells(const std::vector<Look>& looks) const {
  VyrListPtrVyrShell shells;
  VyrListPtrVyrCell faces;
  for (const Look& look : looks) {
    AddClosedShells(look, shells);
    faces.Append(look.face);
  }
  const VyrMatterLayers* const layers = FindLayers(looks);
  const short side = layers ? layers->FindSide(faces) : VyrSideUnknown;
  // The layers have the first word. The shells are searched only when those are absent or tell
  // nothing, and only if a closed one was found.
  return side != VyrSideUnknown || !shells.Size() ? side : FindAgainst(VyrMatterLocator(shells), faces);
}

const VyrMatterLayers* VyrPackSide::FindLayers(const std::vector<Look>& looks) const {
  VyrListPtrVyrShell shells;
  for (const Look& look : looks) {
    AddClosedShells(look, shells);
    // The first closed shell found stands for all looks, and later looks are not asked even if
    // there are no layers for it.
    if (shells.Size()) return operands_.FindLayers(shells[1], shell_);
  }
  return nullptr;
}

bool VyrPackSide::AreStripsBesideShells(const std::vector<Look>& looks) const {
  constexpr double kWidest = 2;  // from the border to the middle, in resolutions
  VyrListPtrVyrShell shells;
  for (const Look& look : looks) {
    VyrSurParam inner;
    const double reach = kWidest * look.face->GetTolerance().GetResolution();
    // One face whose middle is more than two resolutions from its border makes the answer false. A
    // face with no place inside is too narrow to object.
    if (GetPlaceInside(look.face, inner) && VyrLocateInFace(look.face, inner, reach).position != 0) return false;
    AddClosedShells(look, shells);
  }
  return shells.Size() > 0;
}

// Looks from places on the cells at the matter and returns the first side that a place clear of
// its skin gives. The representative places of all cells come before any further ones, as they are
// the cheapest.
short VyrPackSide::FindAgainst(const VyrMatterLocator& matter, const VyrListPtrVyrCell& cells, double clear) {
  short side = 0;
  const auto tells = [&](const VyrCell* cell, const VyrMathPoint& point) {
    // Near the skin a small error would turn the answer. The distance scales with the tolerance of
    // each cell, so a coarser cell must keep farther away.
    if (matter.IsNearSkin(point, clear * cell->GetTolerance().GetResolution())) return false;
    side = static_cast<short>(matter.TryToLookFrom(point));
    return side != 0;
  };
  for (const VyrCell* const cell : cells) {
    VyrSurParam inner;
    if (cell->GetDimension() == 2 && !static_cast<const VyrFace*>(cell)->GetInnerParam(inner)) continue;
    if (tells(cell, cell->GetRepresentativePoint())) return side;
  }
  // The middle of each may touch the shells.
  for (const VyrCell* const cell : cells) {
    if (cell->GetDimension() == 1) {
      const auto* const edge = static_cast<const VyrEdge*>(cell);
      // The quarters come first as the places farther from the ends, where an edge is likely to
      // touch the shells. The ones near the ends help when most of the middle lies on them.
      for (const double ratio : {0.25, 0.75, 0.06, 0.94}) {
        VyrCrvParam at;
        at.SetParam(ratio, edge->GetLimits());
        if (tells(cell, edge->GetCurve()->EvalPoint(at))) return side;
      }
    }
    if (cell->GetDimension() != 2) continue;
    const auto& face = static_cast<const VyrFace&>(*cell);
    const auto tellsThere = [&](const VyrSurParam& at) { return tells(cell, face.GetSurface()->EvalPoint(at)); };
    if (VyrServesInFace(face, tellsThere)) return side;
  }
  return VyrSideUnknown;
}

short VyrPackSide::FindNearby(const VyrMatterLocator& matter, const VyrListPtrVyrCell& cells) {
  short side = VyrSideUnknown;
  // Asks for less distance each time until something tells. A start of 8 would try 8, 4 and 2 and
  // stop before 1, since nearer than the resolution a side means nothing.
  for (double clear = kClear; side == VyrSideUnknown && clear > 1; clear /= 2) side = FindAgainst(matter, cells, clear);
  return side;
}
