#include "CommonTurn.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "VyrAs.h"
#include "VyrCanonicalSurface.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"

namespace {
// Of a plane its normal, of a round surface its axis. The others tell no turn.
VyrMathVector GetDirection(const VyrSurface& surface) {
  const VyrSurface* const basic = surface.GetBasicSurface();
  if (const auto* const plane = VyrAs<VyrPlane>(basic)) return plane->GetNormal();
  const auto* const round = VyrAs<VyrCanonicalSurface>(basic);
  return round ? VyrMathVector(round->GetAxis().GetThirdDirection()) : VyrMathVector();
}

bool IsAlong(const VyrMathVector& direction, const VyrMathVector& other) {
  constexpr double kLeast = 1e-6;
  return (direction ^ other).Norm() < kLeast;
}

// With its parameters, as a copy of the former surface does.
bool FollowsAsCopy(VyrTopHealFace& face, const VyrMathTransformation& turn) {
  constexpr double kMost = 1e-6;
  if (!face.HasReplacedSurface()) return false;
  const VyrSurface &former = *face.GetInitialSurface(), &present = *face.GetSurface();
  const VyrSurParam at = former.GetDefaultParam();
  VyrMathVector before[2], after[2];
  former.EvalFirstDerivatives(at, before[0], before[1]);
  present.EvalFirstDerivatives(VyrSurParam(at.GetU(), at.GetV(), &present), after[0], after[1]);
  return (turn * before[0] - after[0]).Norm() < kMost && (turn * before[1] - after[1]).Norm() < kMost;
}

// The turns about the wall's axis that may have taken the face along, the more likely one first. Surfaces made by hand
// may look either way, and a hole right through the wall has two mouths: then it is the shorter one. Half a turn leads
// into the other half of the wall, so only the wall tells it from a plane that lies where it was.
std::vector<VyrMathTransformation> FindTurns(VyrTopHealFace& wall, VyrTopHealFace& face) {
  const auto* const round = VyrAs<VyrCanonicalSurface>(wall.GetSurface()->GetBasicSurface());
  if (!round) return {};
  const VyrMathVector before = GetDirection(*face.GetInitialSurface()), after = GetDirection(*face.GetSurface());
  const VyrMathVector along = round->GetAxis().GetThirdDirection(), sideways = before - along * (before * along);
  if (IsAlong(before, along)) return {};
  const double angle = std::atan2((sideways ^ after) * along, sideways * after);
  const VyrMathLine axis(round->GetAxis().GetOrigin(), along);
  std::vector turns{VyrMathTransformation(angle, axis), VyrMathTransformation(angle + VyrPI, axis)};
  const bool isPlaneCopied = face.IsPlane() && !IsAlong(before, after) && FollowsAsCopy(face, turns[0]);
  const bool isCopied = isPlaneCopied || FollowsAsCopy(wall, turns[0]);
  if (std::abs(angle) > VyrPI / 2 && !isCopied) std::swap(turns[0], turns[1]);
  return turns;
}

// Across the edges of replaced surfaces.
VyrListPtrVyrTopHealFace FindNeighbours(const VyrTopHealContainer& container) {
  VyrListPtrVyrTopHealFace neighbours;
  for (int i = 1; i <= container.GetNbHealEdges(); ++i) {
    VyrTopHealEdge* const edge = container.GetHealEdge(i);
    for (int j = 1; edge->HasSpecialFace() && j <= edge->GetNbFaces(); ++j) {
      if (!edge->GetFaceAt(j)->HasReplacedSurface()) neighbours.AppendIfAbsent(edge->GetFaceAt(j));
    }
  }
  return neighbours;
}
}  // namespace

short CompareSides(const VyrSurface& former, const VyrMathTransformation& move, const VyrSurface& present) {
  const VyrSurParam from = former.GetDefaultParam();
  VyrSurParam to;
  VyrMathVector before, after;
  if (!former.IsSameSurface(&present, &move) || !present.GetParam(move * former.EvalPoint(from), to) ||
      !former.EvalNormal(from, before) || !present.EvalNormal(to, after)) {
    return 0;
  }
  return (move * before) * after > 0 ? 1 : -1;
}

std::optional<VyrMathTransformation> FindCommonTurn(const VyrTopHealContainer& container) {
  VyrListPtrVyrTopHealFace replaced;
  for (int i = 1; i <= container.GetNbHealFaces(); ++i) {
    VyrTopHealFace* const face = container.GetHealFace(i);
    if (face->HasReplacedSurface()) replaced.Append(face);
  }
  VyrListPtrVyrTopHealFace turned;
  for (VyrTopHealFace* const face : replaced) {
    const VyrMathVector before = GetDirection(*face->GetInitialSurface()), after = GetDirection(*face->GetSurface());
    if (!IsAlong(before, after) || before * after < 0) turned.Append(face);
  }
  if (!turned.Size()) return std::nullopt;

  const VyrListPtrVyrTopHealFace neighbours = FindNeighbours(container);
  const auto isCommon = [&](const VyrMathTransformation& turn) {
    const auto follows = [&](VyrTopHealFace* face) {
      return CompareSides(*face->GetInitialSurface(), turn, *face->GetSurface()) != 0;
    };
    const auto slides = [&](VyrTopHealFace* face) {
      return CompareSides(*face->GetSurface(), turn, *face->GetSurface()) == 1;
    };
    return std::ranges::all_of(replaced, follows) && std::ranges::all_of(neighbours, slides);
  };
  VyrListPtrVyrTopHealFace walls = neighbours;
  for (VyrTopHealFace* const face : replaced) {
    if (face->GetInitialSurface()->IsSameSurface(face->GetSurface())) walls.Append(face);
  }
  for (VyrTopHealFace* const wall : walls) {
    for (VyrTopHealFace* const face : turned) {
      const std::vector<VyrMathTransformation> turns = FindTurns(*wall, *face);
      const auto found = std::ranges::find_if(turns, isCommon);
      if (found != turns.end()) return found->IsIdentity() ? std::nullopt : std::optional(*found);
      if (!turns.empty()) break;
    }
  }
  return std::nullopt;
}
