/*
 * Finds pairs of nuplets that cover the same stretch of track and shortens the rib at the first
 * such pair of a pass. One OverlapRemoval object serves one call: it first compares the two fronts
 * with each other, if there are two opposite directions, and then each front with the older part
 * of the rib. For each pair it checks the supports, looks for a common piece of track, joins the
 * two nuplets there and cuts off the rest. The caller's bounds array is read and rewritten
 * throughout, so later passes work with the indices left by earlier ones.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "NupletContinuity.h"
#include "RibDebugDisplay.h"
#include "RibVersionSwitches.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrKroOutput.h"
#include "VyrMathTransformation2D.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// A growing rib that runs back over itself, or whose two fronts run into each other, is cut where that begins.

namespace {

// Two nuplets of which one lies within the other, seen on the track of the longer one.
struct Overlap {
  int support = 0;
  VyrEdgeCurve* curve = nullptr;
  VyrCrvLimits common;
};

// Carries the state of one run. The current pass and pair live in members because Join and Cut
// change them while the loops of Compare are under way; a change to the rib through Cut ends the
// pass, so those loops do not go on with old indices.
class OverlapRemoval {
public:
  OverlapRemoval(VyrTopRib& rib, int nbDirections, const int* directions, int* bounds, bool outsideToo)
      : rib_(rib),
        directions_(directions, directions + nbDirections),
        bounds_(bounds),
        outsideToo_(outsideToo),
        isCurrent_(IsAtLevel(VyrKroVersionLevel_Fillet_NewNotches_Two)),
        isSymmetric_(IsAtLevel(VyrKroVersionLevel_Rib_SymetricOverlapDetection)) {}

  // True when the rib was changed.
  bool Run() {
    // Read before the first pass, since a cut in that pass sets the ends of the rib.
    const bool isUnbounded = isSymmetric_ && !rib_.GetStartOfRib() && !rib_.GetEndOfRib();
    // The cross pass needs exactly two opposite directions. It relies on the second pair of
    // bounds, which exists only then.
    if (directions_.size() == 2 && directions_[1] == -directions_[0]) Compare(0, true);
    if (isUnbounded) return hasChanged_;
    // A support without geometry stops the remaining passes too, not just the one that met it.
    for (int range = 0; range < static_cast<int>(directions_.size()) && !isHopeless_; ++range) Compare(range, false);
    return hasChanged_;
  }

private:
  enum Outcome { kNextPair, kPassEnds };

  bool IsAtLevel(int level) const { return VyrIsAtLevel(rib_.GetSoftwareConfiguration(), level); }

  // New nuplets of one direction with those of the other, or with the older part of the rib.
  void Compare(int range, bool isCross) {
    range_ = range;
    isCross_ = isCross;
    side_ = directions_[range];
    otherSide_ = isCross ? directions_[1] : side_;
    isConsumed_ = false;
    // Bounds come in pairs, first and last new nuplet for each direction, and 0 in either place
    // means there is no such range.
    int& last = bounds_[2 * range + 1];
    i_ = bounds_[2 * range];
    if (!i_ || !last) return;
    // Within one direction the partners run from the opposite end of the rib up to the nuplet
    // before the first new one. With side 1 and new nuplets 8 to 10 in a rib that begins at 1,
    // these are 1 to 7.
    const int otherFirst = isCross ? bounds_[2] : rib_.GetEndNupletIndex(-side_);
    const int otherLast = isCross ? bounds_[3] : i_ - side_;
    if (!otherFirst || !otherLast) return;
    // Multiplying by the side lets one loop count both ways: for side -1 and a range from 3 to 1,
    // the test is -3 <= -1 at the start and fails at index 0.
    for (; side_ * i_ <= side_ * last; i_ += side_) {
      for (j_ = otherFirst; otherSide_ * j_ <= otherSide_ * otherLast; j_ += otherSide_) {
        if (ComparePair() == kPassEnds) return;
      }
    }
  }

  Outcome ComparePair() {
    VyrTopRibNuplet& fresh = *rib_.GetNuplet(i_);
    VyrTopRibNuplet& other = *rib_.GetNuplet(j_);
    if (&fresh == &other || fresh.GetGeoNuplet() == other.GetGeoNuplet()) return kNextPair;
    // Nuplets of two fronts are compared only if each accepts the other as a solution. At the
    // current level the two ends of the rib are exempt, so that they can still reach the closing
    // attempt at the end.
    if (isCross_ && !(isCurrent_ && AreEndsOfRib()) &&
        !(other.IsSolOk(fresh, false, VyrTopRibPropagationNormal) &&
          fresh.IsSolOk(other, false, VyrTopRibPropagationNormal))) {
      return kNextPair;
    }
    bool isOnSameTracks = true, isOnSameSupports = true;
    if (!CompareSupports(fresh, other, isOnSameTracks, isOnSameSupports)) return kPassEnds;
    if (!isOnSameSupports) return kNextPair;
    // Below the current level, continuity between the fronts is enough for a cut, without any
    // overlap. The outermost pair is left out of this.
    if (!isCurrent_ && isCross_ && !IsClosingPair() && IsInReach() &&
        AreContinuous(rib_, &fresh, side_, &other, otherSide_)) {
      return Cut();
    }
    Overlap overlap;
    // The new nuplet is first sought within the other one. The reverse, a longer new nuplet that
    // contains the other, is tried only at the symmetric level.
    if (FindOverlap(other, fresh, isOnSameTracks, false, overlap) ||
        (isSymmetric_ && FindOverlap(fresh, other, isOnSameTracks, true, overlap))) {
      return Join(fresh, other, isOnSameTracks, overlap) ? Cut() : kNextPair;
    }
    return isCurrent_ && isCross_ && AreEndsOfRib() && IsInReach() && Close(fresh, other) ? kPassEnds : kNextPair;
  }

  bool AreEndsOfRib() const {
    const int start = rib_.GetStartOfRib(), end = rib_.GetEndOfRib();
    return (i_ == start && j_ == end) || (i_ == end && j_ == start);
  }
  bool IsClosingPair() const { return i_ == rib_.GetEndNupletIndex(side_) && j_ == rib_.GetEndNupletIndex(-side_); }
  // Without outsideToo at least one nuplet of the pair must lie between the start and the end of
  // the rib.
  bool IsInReach() const {
    const auto isInRib = [this](int i) { return i >= rib_.GetStartOfRib() && i <= rib_.GetEndOfRib(); };
    return outsideToo_ || isInRib(i_) || isInRib(j_);
  }

  // False when a support has no geometry.
  bool CompareSupports(const VyrTopRibNuplet& fresh, const VyrTopRibNuplet& other, bool& sameTracks,
                       bool& sameSupports) {
    // Stops as soon as both answers are false, since further supports cannot make them true again.
    // Supports count from 1, but the tracks of the geometric nuplet count from 0.
    for (int s = 1; s <= fresh.GetDimension() && (sameTracks || sameSupports); ++s) {
      const VyrCell *const cell1 = fresh.GetSupp(s)->GetSuppCell(), *const cell2 = other.GetSupp(s)->GetSuppCell();
      const VyrGeometry* const geometry1 = cell1 ? cell1->GetGeometry() : nullptr;
      const VyrGeometry* const geometry2 = cell2 ? cell2->GetGeometry() : nullptr;
      if (VyrIsMissing({geometry1, geometry2})) {
        isHopeless_ = true;
        return false;
      }
      sameTracks = sameTracks && fresh.GetGeoNuplet()->GetTrack(s - 1) == other.GetGeoNuplet()->GetTrack(s - 1);
      sameSupports = sameSupports && (geometry1 == geometry2 || IsSameSurface(geometry1, geometry2));
    }
    return true;
  }
  bool IsSameSurface(const VyrGeometry* geometry1, const VyrGeometry* geometry2) const {
    const auto *const surface1 = VyrAs<VyrSurface>(geometry1), *const surface2 = VyrAs<VyrSurface>(geometry2);
    VyrMathTransformation2D map;
    // Below this level two surfaces count as the same only if their parameters agree too, that is,
    // if the map between them is the identity.
    return surface1 && surface2 && surface2->IsSameSurface(surface1, nullptr, &map) &&
           (IsAtLevel(VyrKroVersionLevel_Fillet_R17SP5) || map.IsIdentity2D());
  }

  // Whether the second nuplet lies within the first, by more than a point.
  bool FindOverlap(VyrTopRibNuplet& outer, VyrTopRibNuplet& inner, bool sameTracks, bool isMirrored, Overlap& overlap) {
    VyrCrvParam outerStart, outerEnd, start, end;
    int& support = overlap.support;
    int endSupport = 0;
    // Both ends of the outer nuplet must be given on one support, because all parameters compared
    // below have to belong to a single track.
    if (!outer.GetEndParam(-1, outerStart, &support) || !outer.GetEndParam(1, outerEnd, &endSupport) ||
        support != endSupport) {
      return false;
    }
    // On shared tracks the inner nuplet's own end parameters can be used directly. Otherwise its
    // ends are first located on the track of the outer one.
    if (sameTracks) {
      int support1 = 0, support2 = 0;
      if (!inner.GetEndParam(-1, start, &support1) || !inner.GetEndParam(1, end, &support2) || support1 != support ||
          support2 != support) {
        return false;
      }
    } else if (!outer.IncludeEndNuplet(-1, &inner, support, start) ||
               !outer.IncludeEndNuplet(1, &inner, support, end) || (isCurrent_ && AreNeighboursTwice())) {
      return false;
    }
    if (isMirrored) Report(inner, outer);
    overlap.curve = VyrAs<VyrEdgeCurve>(outer.GetGeoNuplet()->GetTrack(support - 1));
    if (!overlap.curve) return false;
    // The first piece that has some length wins. Clipping it to the outer nuplet's range removes
    // what the inner one has beyond that.
    for (const VyrCrvLimits& part : GetParts(outer, support, *overlap.curve, start, end)) {
      overlap.common = part;
      overlap.common.SetToIntersection({outerStart, outerEnd});
      if (!overlap.common.IsEmpty() &&
          overlap.curve->CompareParams(overlap.common.GetLow(), overlap.common.GetHigh()) == 2) {
        return true;
      }
    }
    return false;
  }
  // A closed rib of two.
  bool AreNeighboursTwice() const {
    return rib_.GetAdjacentNupletIndex(-1, i_, true) == j_ && rib_.GetAdjacentNupletIndex(1, i_, true) == j_;
  }
  // Two when the piece passes the end of a closed track.
  static std::vector<VyrCrvLimits> GetParts(VyrTopRibNuplet& nuplet, int support, const VyrEdgeCurve& curve,
                                            const VyrCrvParam& start, const VyrCrvParam& end) {
    VyrTopRibGeoNuplet& solution = *nuplet.GetGeoNuplet();
    // Tells whether the nuplet runs along the curve's parameter or against it; start and end in
    // the opposite order mean that it passes the seam.
    const int sense = solution.GetTrackOrientation(support - 1) * solution.GetCommonTrackOrientation();
    const VyrCrvLimits whole = curve.GetLimits();
    // On a closed track from 0 to 10 with sense 1, start 8 and end 2 give the pieces 0 to 2 and 8
    // to 10. With sense -1 the same values are one ordinary piece, and it is start 2 with end 8
    // that gets split.
    if (sense == 1 && start > end) return {{whole.GetLow(), end}, {start, whole.GetHigh()}};
    if (sense == -1 && start < end) return {{whole.GetLow(), start}, {end, whole.GetHigh()}};
    return {{start, end}};
  }

  // The new nuplet ends where the other one begins.
  bool Join(VyrTopRibNuplet& fresh, VyrTopRibNuplet& other, bool sameTracks, const Overlap& overlap) {
    // Comes first because the new nuplet takes over the end vertices of the other one below, and
    // these must already lie at the meeting point.
    if (isCross_) CreateMeetingPoint(other, overlap);
    if (sameTracks) {
      for (int s = 1; s <= fresh.GetDimension(); ++s) {
        // Only tracks of dimension 1 have their end vertex exchanged.
        if (other.GetGeoNuplet()->GetTrackDimension(s - 1) != 1) continue;
        fresh.SwapEndVertex(other.GetEndVertex(otherSide_, s), s, side_);
      }
      return true;
    }
    unsigned char isAtStart = false;
    // Only a pass within one direction asks whether the end falls on the start, so a cross pass
    // never steps back to the previous nuplet.
    if (!EndAt(fresh, other, isCross_ ? nullptr : &isAtStart)) return false;
    if (!isAtStart) return true;
    // It would have no length left: the nuplet before it gets the end.
    int previous = i_ - side_;
    // There is nothing left between the two nuplets to shorten, so the pair is given up.
    if (previous == j_) return false;
    if (VyrKroActivateDebug* const debug = GetTopRibDebug(4)) Show(*debug);
    // If the first new nuplet goes, the whole range is used up, and Cut then reports its last
    // index as 0.
    isConsumed_ = i_ == bounds_[2 * range_];
    const int shift = side_ == -1 ? i_ : 0;
    rib_.RemoveFrom(previous, side_, true);
    // Clamped because 0 is the mark for no range: with a shift of 3, a bound of 7 becomes 4 and a
    // bound of 2 becomes 0.
    for (std::size_t b = 0; b < 2 * directions_.size(); ++b) bounds_[b] = std::max(bounds_[b] - shift, 0);
    j_ -= shift;
    i_ = previous;
    EndAt(*rib_.GetNuplet(i_), other, nullptr);
    return true;
  }
  bool EndAt(VyrTopRibNuplet& nuplet, VyrTopRibNuplet& other, unsigned char* isAtStart) const {
    if (!nuplet.IncludeEndNuplet(-side_, &other, side_, nullptr, nullptr, nullptr, isAtStart, false, -1)) return false;
    for (int s = 1; s <= nuplet.GetDimension(); ++s) MergeWithTrackEnd(nuplet, s);
    return true;
  }
  // A vertex at the place where the track ends anyway is that end.
  void MergeWithTrackEnd(VyrTopRibNuplet& nuplet, int support) const {
    unsigned char isBounding = false;
    int sense = 1;
    VyrVertex* const vertex = nuplet.GetEndVertex(side_, support, &isBounding);
    const VyrEdge* const track = VyrAs<VyrEdge>(nuplet.GetTrack(support, &sense));
    if (!vertex || isBounding || !track) return;
    // A track that runs against the rib has its ends exchanged: for side -1 and sense -1 the outer
    // end is the track's end vertex, for side -1 and sense 1 its start vertex.
    VyrVertex* const own = sense == side_ ? track->GetEndVertex() : track->GetStartVertex();
    const double resolution = track->GetTolerance().GetResolution();
    if (!own || own->GetMathPoint().DistanceTo(vertex->GetMathPoint()) > resolution) return;
    // The vertices must become one before the nuplet lets go of its own, or neighbours that use it
    // would no longer meet the track's end.
    if (own != vertex) rib_.GetMacroTool()->GetTopologicalOperator().MergeVertices(vertex, own);
    nuplet.SwapEndVertex(nullptr, support, side_);
  }
  // In the middle of what both fronts have in common.
  void CreateMeetingPoint(VyrTopRibNuplet& other, const Overlap& overlap) {
    VyrTopRibGeoNuplet& solution = *other.GetGeoNuplet();
    VyrCrvParam middle;
    // A common piece from 4 to 8 gives 6.
    middle.SetParam(0.5, overlap.common);
    VyrCurve* const reference = VyrTopRibObject::ConvertToCurve(solution.GetTrack(overlap.support - 1));
    // In the mirrored case the overlap was measured on the new nuplet's track. The parameter then
    // has to be found again on the other nuplet's curve by way of the point in space; if that
    // fails, no vertex is made and Join carries on with the existing ends.
    if (reference != overlap.curve && !(reference && reference->GetParam(overlap.curve->EvalPoint(middle), middle))) {
      return;
    }
    for (int s = 1; s <= other.GetDimension(); ++s) {
      VyrEdge* const track = VyrAs<VyrEdge>(other.GetTrack(s));
      if (!track || solution.GetTrackDimension(s - 1) != 1) continue;
      VyrCrvParam at = middle;
      // The parameter holds for the overlap's support only, so on each other support the matching
      // point is looked up.
      if (s != overlap.support) solution.GetPointOnTrack(overlap.support - 1, middle, s - 1, at);
      other.SwapEndVertex(TopologicalBasic::CreateVertexOnEdge(rib_.GetCreationBody(), track, at), s, otherSide_);
    }
  }

  // The rib ends at the pair; what lies beyond goes.
  Outcome Cut() {
    // Removing nuplets renumbers the rest, so the bounds are kept as pointers meanwhile and turned
    // back into indices at the end. Bounds outside the rib become 0.
    std::vector<const VyrTopRibNuplet*> nuplets(2 * directions_.size());
    for (std::size_t b = 0; b < nuplets.size(); ++b) {
      if (bounds_[b] >= 1 && bounds_[b] <= rib_.GetSize()) nuplets[b] = rib_.GetNuplet(bounds_[b]);
    }
    const VyrTopRibNuplet *const end = rib_.GetNuplet(i_), *const otherEnd = rib_.GetNuplet(j_);
    rib_.SetEndOfRib(i_, side_);
    // The range now ends at the cut.
    nuplets[2 * range_ + 1] = isConsumed_ ? nullptr : end;
    bool isClosed = false;
    if (isCross_) {
      rib_.SetEndOfRib(j_, otherSide_);
      nuplets[3] = otherEnd;
      // The type is reset before the check, which then decides anew whether the shortened rib
      // closes.
      rib_.SetType(VyrTopRib::kOpen);
      isClosed = rib_.CheckIfClosed(VyrTopRibPropagationCoarse, true, false);
    }
    // A rib that closed keeps its nuplets.
    if (!isClosed) rib_.RemoveUnusedNuplets(side_, true, true);
    for (std::size_t b = 0; b < nuplets.size(); ++b) bounds_[b] = nuplets[b] ? rib_.GetNupletIndex(nuplets[b]) : 0;
    hasChanged_ = true;
    return kPassEnds;
  }
  // Tries to close the rib at its two ends when no overlap was found there. A false result lets
  // the pass go on with the next pair, though the type has been set to open by then if the check
  // was reached.
  bool Close(VyrTopRibNuplet& fresh, VyrTopRibNuplet& other) {
    const bool isLong = IsAtLevel(VyrKroVersionLevel_Fillet_LongPropagation_One);
    if (!AreContinuous(rib_, &fresh, side_, &other, otherSide_) && !isLong) return false;
    rib_.SetType(VyrTopRib::kOpen);
    // The qualified call runs the base version even if a derived rib overrides it.
    const bool isClosed = isLong ? rib_.VyrTopRib::CheckIfClosed(VyrTopRibPropagationCoarse, true, true)
                                 : rib_.CheckIfClosed(VyrTopRibPropagationCoarse, true, false);
    hasChanged_ = hasChanged_ || isClosed;
    return isClosed;
  }

  // ---- Traces
  static void Report(const VyrTopRibNuplet& inner, const VyrTopRibNuplet& outer) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    const auto writeTag = [&out](const char* what, const char* whose, const VyrCell* cell) {
      if (cell) out << what << " de " << whose << " de Tag = " << cell->GetTag() << "\n";
    };
    for (int s = 1; s <= outer.GetDimension(); ++s) {
      out << "Support " << s << "\n-----------------\n";
      for (const auto& [nuplet, name] : {std::pair(&outer, "RefNuplet"), std::pair(&inner, "CurNuplet")}) {
        writeTag("TrackCell", name, nuplet->GetTrack(s));
        writeTag("Vertex Forward", name, nuplet->GetEndVertex(1, s));
        writeTag("Vertex Backward", name, nuplet->GetEndVertex(-1, s));
        out << "-----------------\n";
      }
    }
    SetACheckPoint();
  }
  void Show(VyrKroActivateDebug& debug) {
    std::string text;
    VyrListPtrVyrGeometry shown;
    // An error while drawing only changes the text of the check point, so the removal continues
    // and the shown geometry is still cleared.
    try {
      for (int n = rib_.GetStartOfRib(); n <= rib_.GetEndOfRib(); ++n) {
        VyrTopRibNuplet* const nuplet = rib_.GetNuplet(n);
        VyrKroOutput::GetOut() << "VyrTopRib:RemoveSelfIntersecting Nuplet " << n << " = " << nuplet << "\n";
        // The partner of the current pair is marked: with j_ at 4 its label reads "    = 4".
        const std::string label = (n == j_ ? "    = " : "") + std::to_string(n);
        ShowNuplet(rib_.GetFactory(), nuplet, 1, 0, 0, 0, label.c_str(), &shown, nullptr);
      }
      text = "SelfInt " + std::to_string(rib_.GetStartOfRib()) + " " + std::to_string(rib_.GetEndOfRib());
    } catch (const VyrError&) {
      text = "Debug Error SelfInt " + std::to_string(i_) + " " + std::to_string(j_);
    }
    debug.CheckPoint(text.c_str());
    ClearDebugGeometry(shown);
  }

  VyrTopRib& rib_;
  const std::vector<int> directions_;
  // Belongs to the caller and must hold two entries for each direction. It is updated in place,
  // whereas the directions are copied.
  int* const bounds_;
  const bool outsideToo_;
  const bool isCurrent_, isSymmetric_;
  bool hasChanged_ = false;
  bool isHopeless_ = false;
  // Of the present pass: a range of new nuplets and the pair that is compared.
  int range_ = 0;
  bool isCross_ = false;
  bool isConsumed_ = false;
  int side_ = 1, otherSide_ = 1;
  int i_ = 0, j_ = 0;
};

}  // namespace

// Returns true if the rib was cut or closed. The bounds then hold the new indices after a cut,
// with 0 for a range that is gone, so the caller must not go on using indices it saved before.
// More than two directions, or none, leave everything untouched.
bool VyrTopRib::RemoveSelfIntersecting(int nbDirections, const int* directions, int* bounds, bool outsideToo) {
  if (nbDirections < 1 || nbDirections > 2) return false;
  return OverlapRemoval(*this, nbDirections, directions, bounds, outsideToo).Run();
}
