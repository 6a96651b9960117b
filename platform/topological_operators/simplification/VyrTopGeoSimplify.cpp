/*
 * Builds a copy of a body in which faces lie on planes or cylinders wherever VyrMakeSimplerSurface
 * finds one for their surface. RunOperator looks up the simpler surfaces on the input body,
 * touches the edges concerned, duplicates the body and changes only the copy. MoveToSurface lays
 * each border p-curve of a face on the new surface with the help of MakeImage and then switches
 * the face over. At the end the curves of all edges around moved faces are simplified together.
 */
#include "VyrTopGeoSimplify.h"

#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsMissing.h"
#include "VyrLayDownCrvSur.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrSimplerSurface.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrSurface.h"
#include "VyrTopologicalOperator.h"
#include "VyrUnfinishedBody.h"

namespace {

// The p-curve on another surface of the same shape. A curve on the seam there has two: the one beside the face counts.
VyrPCurve* MakeImage(const VyrFace& face, VyrEdge& edge, short side, VyrSurface* surface) {
  VyrCrvParam start, end;
  // Asked by side, because a seam edge has two p-curves in the same face.
  VyrPCurve* const old = edge.GetPCurve(&face, side, nullptr, &start, &end);
  if (!old) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  const std::unique_ptr<VyrLayDownCrvSur> layDown(
      VyrCreateLayDownCrvSur(face.GetFactory(), nullptr, old, VyrCrvLimits(start, end), surface, surface->GetLimits()));
  VyrSurParam inner;
  face.GetInnerParam(inner);
  VyrCrvParam middle;
  middle.SetParam(0.5, start, end);
  constexpr double kStepInside = 0.01;
  double border[2], within[2], beside[2];
  old->EvalSurParam(middle).GetParams(border[0], border[1]);
  inner.GetParams(within[0], within[1]);
  // Steps 1% of the way from the border to the inner point: from 0 towards 5 gives 0.05. This
  // place is clearly on the face's side of a seam, where the border itself would fit both images.
  for (const int k : {0, 1}) border[k] += kStepInside * (within[k] - border[k]);
  VyrSurParam foot;
  // The two surfaces have different parameters, so the place goes over through space.
  surface->GetParam(face.GetSurface()->EvalPoint({border[0], border[1], face.GetSurface()}), foot);
  foot.GetParams(beside[0], beside[1]);

  VyrPCurve* nearest = nullptr;
  double least = 0;
  for (layDown->BeginningCurve(); layDown->NextCurve();) {
    VyrPCurve* const image = layDown->GetPCurve();
    VyrCrvParam half;
    half.SetParam(0.5, image->GetLimits());
    double at[2];
    image->EvalSurParam(half).GetParams(at[0], at[1]);
    const double distance = std::hypot(at[0] - beside[0], at[1] - beside[1]);
    // On a tie the first image stays. Images that are not chosen are given up, so they do not
    // remain in the factory.
    if (nearest && distance >= least) {
      face.GetFactory()->GiveUp(image);
      continue;
    }
    if (nearest) face.GetFactory()->GiveUp(nearest);
    nearest = image, least = distance;
  }
  if (!nearest) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  return nearest;
}

void MoveToSurface(VyrFace& face, VyrSurface* surface) {
  struct Border {
    VyrEdge* edge;
    short side;
    VyrPCurve* image;
  };
  std::vector<Border> borders;
  for (int i = 1; const VyrLoop* const loop = face.GetDomain(i); ++i) {
    for (int j = 1; j <= loop->GetNbCells(); ++j) {
      short side = 1;
      auto* const edge = static_cast<VyrEdge*>(loop->GetCell(j, &side));
      // All images are made before SetSurface, since MakeImage still needs the old surface and its
      // p-curves.
      borders.push_back({edge, side, MakeImage(face, *edge, side, surface)});
    }
  }
  VyrSurParam inner, there;
  face.GetInnerParam(inner);
  VyrMathVector before, now;
  face.EvalNormal(inner, before);
  surface->GetParam(face.GetSurface()->EvalPoint(inner), there);
  surface->EvalNormal(there, now);
  // Both normals are taken at the same place in space. If they point against each other, the
  // product is negative and the face gets -1, which keeps its side.
  face.SetSurface(surface, before * now > 0 ? 1 : -1);
  for (const Border& border : borders) border.edge->SetPCurve(&face, border.image, border.side);
}

}  // namespace

VyrTopGeoSimplify::VyrTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data), body_(body) {}

void VyrTopGeoSimplify::RequireDefinitionOfInputAndOutputObjects() {
  AddInputBody(body_, VyrTopCheckJournalInputBody);
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

int VyrTopGeoSimplify::RunOperator() {
  SetResult(nullptr);
  VyrUnfinishedBody result(GetFactory());  // older than the new surfaces, so that a failed run leaves none behind
  std::unordered_map<const VyrSurface*, VyrSurface*> simpler;
  std::vector<std::pair<VyrFace*, VyrSurface*>> changed;
  for (VyrFace* const face : VyrCellsOf<VyrFace>(body_)) {
    // Faces on the same surface share one result and so stay on a common surface. A nullptr is
    // remembered as well and not worked out again.
    const auto [known, isNew] = simpler.try_emplace(face->GetSurface());
    if (isNew) known->second = VyrMakeSimplerSurface(face->GetSurface());
    if (!known->second) continue;
    changed.emplace_back(face, known->second);
    // Before the duplicator runs, because these edges get other p-curves in the copy.
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face)) edge->Touch(body_);
  }
  VyrSmartBodyDuplicator copying(GetFactory(), GetTopData(), body_, result.Get());
  copying.Run();
  // An edge between two moved faces comes in only once.
  VyrHashTable<VyrEdge> border;
  for (const auto& [face, surface] : changed) {
    auto* const copy = static_cast<VyrFace*>(copying.GetImage(face));
    MoveToSurface(*copy, surface);
    border.Insert(VyrCellsOf<VyrEdge>(copy));
  }
  VyrListPtrVyrEdge edges;
  for (VyrEdge* const edge : border) edges.Append(edge);
  // Waits until all faces have moved, so that an edge has its new p-curves on both sides.
  VyrTopologicalOperator(GetFactory(), nullptr, result.Get()).SimplifyECrvs(edges, result.Get(), 0);
  result.Get()->Completed();
  // Kept only here, after the last step that can throw on a missing p-curve.
  SetResult(result.Keep());
  return 0;
}

VyrTopGeoSimplify* VyrCreateTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  // Callers have to expect nullptr when an argument is missing; otherwise the new operator is
  // theirs to delete.
  return VyrIsMissing({factory, data, body}) ? nullptr : new VyrTopGeoSimplify(factory, data, body);
}
