#pragma once
#include <memory>
#include <vector>

#include "VyrFlatChain.h"

// Borders in the parameter plane of a surface: closed chains of p-curves, each with its region on its left. In closed
// directions a chain is met at all its images. Distances are those of the parameter plane; what lies ON the border is
// the caller's to find first.
class VyrFlatBorder {
public:
  using Piece = VyrFlatChain::Piece;
  using Chains = std::vector<std::shared_ptr<const VyrFlatChain>>;

  // For the sides see VyrFlatChain. Chains that `known` has too are shared with it: a cut leaves most borders of a face
  // as they are. It is on the same surface and stays as it is meanwhile.
  explicit VyrFlatBorder(const VyrSurface* surface, short side = 1, const VyrFlatBorder* known = nullptr);

  const VyrSurface* GetSurface() const { return surface_; }
  short GetSide() const { return side_; }
  // Not when the surface has closed on itself since.
  bool IsUpToDate() const;
  const VyrFlatChain& AddChain(std::vector<Piece> pieces);
  // One that was made for the same surface and side.
  void AddChain(std::shared_ptr<const VyrFlatChain> chain);
  const Chains& GetChains() const { return chains_; }
  // No chain follows: gives back the room for more.
  void Close();
  // Smallest rectangle of the unrolled chains.
  void GetExtremities(VyrMathPoint2D& low, VyrMathPoint2D& high) const;

  // True when the place lies in the region that all chains bound together. Without any chain everything is inside.
  bool IsInside(const VyrMathPoint2D& at) const;
  // For chains of several regions: those that bound one region, outer chain first, in the order of their first chains.
  std::vector<std::vector<int>> GroupRegions() const;
  // All chains bound one region together, and none lies beyond another one.
  bool BoundsOneRegion() const;

private:
  using Chord = VyrFlatChain::Chord;
  struct Hit {
    double way = 2;       // from 0 to 1 along the way; more when nothing is met
    VyrMathPoint2D from;  // where the way began, whole turns away for other images of the border
    int chain = -1;
    const VyrPCurve* curve = nullptr;  // of the border there
    bool fromInside = false;
    int end = -1;      // 0 or 1 when nothing lies ahead up to the lower or upper end of the surface
    double doubt = 2;  // where the way first touches a border, or passes an end of a piece
    bool IsClear() const { return way < doubt; }
  };
  struct ChordPlace {
    int chain, chord;
  };
  ChordPlace GetPlaceOf(int chord) const;
  // A few chords near the place.
  std::vector<ChordPlace> FindNearChords(const VyrMathPoint2D& at) const;
  int FindHoleBeside(const VyrMathPoint& at, double size) const;
  // Some chords of a chain, its longest one first.
  std::vector<ChordPlace> SpreadOver(int chain) const;
  // First chord that the straight way meets; with `leaving`, only where it leaves a region.
  Hit FindFirst(const VyrMathPoint2D& from, const VyrMathPoint2D& to, bool leaving, int except) const;
  struct Way;
  // Parts of a chord are met with the length that it has as a whole.
  void Meet(const Way& way, int chain, const Chord& chord, double whole, Hit& best) const;
  // Of the way with a piece whose ends, at these heights, lie on both sides of it.
  static VyrMathPoint2D FindCrossing(const Way& way, const Piece& piece, const Chord& chord, double h0, double h1,
                                     VyrMathVector2D& tangent);
  void TakeHit(const Way& way, int chain, const VyrPCurve* curve, double met, const VyrMathVector2D& tangent,
               Hit& best) const;
  class Regions;
  // Unites each chain with those that are met on the way out of its region.
  void LinkOutwards(Regions& regions) const;
  // The first border that is met from a chain on the side of its region, or several where one direction tells nothing
  // clear or all are asked for; with `leaving` as above. Nothing for an outer chain.
  std::vector<Hit> LookOut(int chain, bool leaving, bool allRound = false) const;
  Hit LookFromFarthest(int chain, const VyrMathVector2D& ahead, bool leaving) const;
  // Whether the chains run round the place as round the region. Only without closed directions.
  bool IsRunRound(const VyrMathPoint2D& at) const;
  VyrMathBox GetBox() const;
  // Of all chains, whichever turn the place is in. A hair-thin region may seem to hold what lies far away, as the near
  // side and the far one are met in one place there.
  bool IsClearOfBox(const VyrMathPoint2D& at) const;
  // Calls `visit` with the chains near a straight way.
  template <class Visit>
  void VisitChains(const VyrMathPoint2D& from, const VyrMathPoint2D& to, Visit visit) const;
  const VyrBoxTree& GetTree() const;

  const VyrSurface* surface_;
  short side_;
  double period_[2];
  const VyrFlatBorder* known_;  // until the border is closed
  std::size_t nextKnown_ = 0;   // the chain there that is expected next
  Chains chains_;
  int chordCount_ = 0;
  bool hasOuter_ = false;    // a chain with its region inside
  mutable VyrBoxTree tree_;  // over the chains, once it was asked for
  mutable std::size_t chainsInTree_ = 0;
};
