/*
 * Tells on which side of a face another one lies when the two run over each other. It looks along
 * the borders of both for a place where a neighbour bends away, and walks on to flat neighbours
 * where none does. Answers are kept in sides_ for all pairs met on the way, under the higher face
 * number first.
 */
#include "VyrFaceLayers.h"

#include <algorithm>
#include <cmath>

#include "VyrContactNodes.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrFaceLocator.h"
#include "VyrMathBox.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// To which side of the first blade another one leaves, against going straight on.
int GetWay(const VyrBlade& from, const VyrBlade& to) {
  const double height = to.inwards * from.turn;
  return std::abs(height) < VyrBlade::kSameAngle ? 0 : height * from.side > 0 ? 1 : -1;
}

}  // namespace

int VyrFaceLayers::Compare(int face, short side, int other, short otherSide) {
  // GetSide speaks of the normal of its second face, so the sign changes with the order. Both
  // branches agree where the two normals, each times its side, look the same way.
  return face < other ? GetSide(other, face) * side : -GetSide(face, other) * otherSide;
}

int VyrFaceLayers::GetSide(int face, int other) {
  if (const auto known = sides_.find({face, other}); known != sides_.end()) return known->second;
  std::vector<Pair> alike{{face, other, 1}};
  int side = 0;
  for (std::size_t i = 0; i < alike.size() && side == 0; ++i) {
    // Copied, because FindSide may append to alike and move its elements.
    const Pair pair = alike[i];
    side = FindSide(pair, alike) * pair.turn;
  }
  // No border decided, but one face does lie on the other: the side is chosen, and being stored it
  // stays the same for later calls. Without such contact it remains 0.
  if (side == 0 && (LiesOn(face, other) || LiesOn(other, face))) side = 1;
  // Turn is 1 or -1 and so converts both ways: side 1 is stored as -1 for a pair whose turn is -1.
  for (const Pair& pair : alike) sides_[{pair.face, pair.other}] = side * pair.turn;
  return side;
}

bool VyrFaceLayers::LiesInside(const VyrMathPoint& place, int face, VyrMathVector& normal) const {
  const VyrFace& on = getFace_(face);
  const double reach =
      std::max(gap_, VyrFaceBorder::Get(&on)->GetGap()) + VyrContactNodes::kReach * on.GetTolerance().GetResolution();
  // The cheap box test goes first, and each further test needs the foot found before it. A foot on
  // the border does not count as inside, and normal has a meaning only if all tests pass.
  VyrMathBox box;
  VyrSurParam foot;
  return on.GetBoundingBox(box) && box.IsContaining(place, reach) && on.GetSurface()->GetParam(place, foot) &&
         on.GetSurface()->EvalPoint(foot).DistanceTo(place) <= reach && on.EvalNormal(foot, normal) &&
         VyrLocateInFace(&on, foot).position < 0;
}

bool VyrFaceLayers::LiesOn(int face, int other) const {
  VyrSurParam inner;
  VyrMathVector normal;
  const VyrFace& one = getFace_(face);
  return one.GetInnerParam(inner) && LiesInside(one.GetSurface()->EvalPoint(inner), other, normal);
}

int VyrFaceLayers::FindSide(const Pair& pair, std::vector<Pair>& alike) {
  // The sense tells whether the normals of the two look the same way.
  const auto add = [&](int face, int other, int turn, int sense) {
    if (face < other) {
      std::swap(face, other);
      turn *= -sense;
    }
    const bool isKnown =
        std::ranges::any_of(alike, [&](const Pair& one) { return one.face == face && one.other == other; });
    if (!isKnown) alike.push_back({face, other, turn});
  };
  const auto getBorder = [&](int face) -> const std::vector<Around>& {
    const auto [known, isNew] = borders_.try_emplace(face);
    if (isNew) known->second = getBorder_(face);
    return known->second;
  };
  for (const auto& [from, on] : {std::pair(pair.face, pair.other), std::pair(pair.other, pair.face)}) {
    const bool isFirst = from == pair.face;
    for (const Around& around : getBorder(from)) {
      // At an edge that both faces share, neither runs on over the other.
      if (std::ranges::any_of(around, [on](const VyrBlade& blade) { return blade.face == on; })) continue;
      const VyrBlade& own = around.front();
      VyrMathVector normal;
      if (!LiesInside(own.surface->EvalPoint(own.at), on, normal)) continue;
      const int sense = normal * own.turn * own.side > 0 ? 1 : -1;
      for (std::size_t i = 1; i < around.size(); ++i) {
        const int way = GetWay(own, around[i]);
        // Seen from the normal of the face that lies under it; for the pair the other way round.
        if (way != 0) return isFirst ? way * sense : -way;
      }
      // Only with exactly one neighbour, going straight on, is it clear which face continues this
      // one.
      if (around.size() != 2) continue;
      const VyrBlade& next = around[1];
      const int turned = next.turn * own.turn * next.side * own.side > 0 ? 1 : -1;
      if (isFirst) {
        add(next.face, on, pair.turn, sense * turned);
      } else {
        add(on, next.face, pair.turn * turned, sense * turned);
      }
    }
  }
  return 0;
}
