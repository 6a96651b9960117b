// Whether an end of a parallel has to go on when the other parallel ends in the band of its guide.
#include "HybridFactories.h"
#include "PrimitiveFactories.h"
#include "TangencyJunction.h"
#include "VyrAs.h"
#include "VyrDomainsOf.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrMathPlane.h"
#include "VyrParallelJoin.h"
#include "VyrPlane.h"
#include "VyrScratch.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Where the wire passes the square end of the guide, in its order.
struct Passage {
  VyrMathPoint place;
  double length;
  // False for a stretch that runs within the plane; place and length are then those of its first
  // vertex.
  bool isPoint;
};

// The plane passes through the guide's end, square to its direction there. Each passage carries
// the length of wire that lies before it, and the list stays empty when no intersection operator
// can be made.
std::vector<Passage> FindPassages(VyrGeoFactory* factory, VyrTopData& topData, VyrBody* wire, const VyrMathPlane& end) {
  std::vector<Passage> passages;
  const VyrScratch<VyrBody> plane(factory, VyrCreateSkin(factory, &topData, factory->CreatePlane(end), nullptr));
  const std::unique_ptr<VyrHybIntersect> op(VyrCreateTopIntersect(factory, &topData, plane.Get(), wire));
  if (!op) return passages;
  op->Run();
  const VyrScratch<VyrBody> common(factory, op->GetResult());
  for (VyrDomain* const domain : VyrDomainsOf(common.Get())) {
    const auto* const stretch = VyrAs<VyrWire>(domain);
    VyrVertex* const vertex = stretch ? stretch->GetVertex(0) : VyrAs<VyrVertex>(domain->GetCell(1));
    if (!vertex) continue;
    const VyrScratch<VyrBody> body(factory, MakeVertexBody(factory, vertex));
    passages.push_back(
        {vertex->GetMathPoint(), ComputeLength(factory, &topData, body.Get(), wire, 1), stretch == nullptr});
  }
  std::stable_sort(passages.begin(), passages.end(),
                   [](const Passage& a, const Passage& b) { return a.length < b.length; });
  return passages;
}

}  // namespace

bool VyrExtrapParTangencyTool::CheckExtrap(const Junction& junction, int side) const {
  VyrBody* const other = junction.pieces[1 - side];
  const auto* const otherWire = VyrAs<VyrWire>(other->GetDomain(1));
  const auto* const guide = VyrAs<VyrWire>(junction.guides[side]->GetDomain(1));
  if (!otherWire || !guide) return false;
  const VyrMathPoint guideEnd = junction.guideEnds[side], end = junction.GetEnd(side)->GetMathPoint();
  // Points out of the guide at either end: the tangent at its start leads into the wire and is
  // therefore turned round.
  const VyrMathVector beyond = side ? -guide->GetTangentAtEnd(1, 1) : guide->GetTangentAtEnd(guide->GetNbCells(), -1);
  VyrTopData silent(junction.silent);
  const std::vector<Passage> passages = FindPassages(junction.factory, silent, other, VyrMathPlane(guideEnd, beyond));
  if (passages.empty()) return false;
  const double reach = end.DistanceTo(guideEnd);
  for (const Passage& passage : passages) {
    const double away = passage.place.DistanceTo(guideEnd);
    // Beyond the end, and nearer to it than to the guide.
    if (!passage.isPoint || away <= reach || passage.place.DistanceTo(end) >= away) continue;
    const Passage& first = passages.front();
    // With no point passage before this one, there is no stretch of the other wire to judge.
    if (&passage == &first || !first.isPoint) return false;
    // The halfway point tells on which side of the plane the wire runs between the two passages:
    // for lengths 4 and 10 it is taken at 7. Behind or in the plane, the end has to go on.
    const VyrMathPoint middle = EvalAlongWire(*otherWire, (first.length + passage.length) / 2);
    return (middle - guideEnd) * beyond <= 0;
  }
  // No passage qualified, so the other parallel's own end decides: it must not lie beyond the
  // plane.
  return (junction.GetEnd(1 - side)->GetMathPoint() - guideEnd) * beyond <= 0;
}
