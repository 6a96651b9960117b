#include "VyrUnfolding.h"

#include <algorithm>
#include <memory>

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrShell.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

namespace {

constexpr double kTenthOfDegree = VyrPI / 1800;

[[noreturn]] void ThrowBadTopology() {
  throw VyrTopOpIntError(15, "TopOpIntBadTopology");
}

// A face as it is seen from a vertex of one of its edges, or from one that lies on the edge.
struct Border {
  VyrSurParam place;
  VyrMathVector normal, along, into;  // along the edge, and across it into the face

  Border(const VyrFace* face, const VyrEdge* edge, const VyrVertex* vertex) {
    VyrEdgeCurve* const curve = edge->GetCurve();
    short sense = 1;
    const VyrPCurve* const pcurve = edge->GetPCurve(face, 2, &sense);
    VyrCrvParam at;
    if (!curve || !pcurve || !vertex->GetParamOnEdge(edge, at)) ThrowBadTopology();
    const VyrCrvParam there = curve->ConvertParam(at, pcurve);
    place = pcurve->EvalSurParam(there);
    along = pcurve->EvalFirstDerivative(there) * sense;
    if (along.Normalize() == 0 || !face->EvalNormal(place, normal)) {
      ThrowBadTopology();
    }
    const short side = edge->GetSideInFace(face);
    if (side != 1 && side != -1) ThrowBadTopology();
    into = (normal ^ along) * side;
  }
};

// The corner of the face at the vertex, which begins at the edge, holds the direction.
bool IsDirectionInFaceSector(VyrFace* face, VyrEdge* edge, VyrEdge* nextEdge, VyrVertex* vertex,
                             const VyrMathVector& direction) {
  if (!nextEdge || nextEdge == edge) return nextEdge;
  const Border first(face, edge, vertex), second(face, nextEdge, vertex);
  const auto getWayOut = [&](const VyrEdge* border, const Border& seen) {
    return vertex->GetSide(border) == -1 ? -seen.along : seen.along;
  };
  const VyrMathVector from = getWayOut(edge, first), to = getWayOut(nextEdge, second);
  const VyrMathVector axis = from ^ first.into;
  const double turn = from.GetAngleTo(direction, axis);
  return turn <= from.GetAngleTo(to, axis) + kTenthOfDegree || turn >= Vyr2PI - kTenthOfDegree;
}

}  // namespace

VyrUnfoldedWay VyrUnfoldOverEdge(const VyrFace* from, VyrFace* to, const VyrEdge* edge, const VyrVertex* vertex,
                                 const VyrMathVector& direction) {
  const Border left(from, edge, vertex), entered(to, edge, vertex);
  return {to, entered.place, entered.along * (direction * left.along) - entered.into * (direction * left.into)};
}

std::vector<VyrFanStep> VyrWalkAround(VyrVertex* vertex, VyrShell* shell, const VyrFace* first, int sense,
                                      VyrTopData* data) {
  const std::unique_ptr<VyrVertexIterator> walk(vertex->CreateRadialIterator(shell, data));
  if (!walk) ThrowBadTopology();
  std::vector<VyrCell*> cells;
  while (VyrCell* const cell = walk->Next()) cells.push_back(cell);
  const int count = static_cast<int>(cells.size());
  const int start = static_cast<int>(std::find(cells.begin(), cells.end(), first) - cells.begin());
  if (start == count) return {};
  const bool isClosed = count % 2 == 0;  // an open fan ends with an edge, as it begins
  const auto getCell = [&](int distance) {
    const int i = start + sense * distance;
    return isClosed ? cells[(i % count + count) % count] : i >= 0 && i < count ? cells[i] : nullptr;
  };
  std::vector<VyrFanStep> steps;
  for (int i = 1; VyrEdge* const edge = VyrAs<VyrEdge>(getCell(i)); i += 2) {
    steps.push_back({edge, VyrAs<VyrFace>(getCell(i + 1))});
    if (!steps.back().face || steps.back().face == first) break;
  }
  return steps;
}

bool VyrUnfoldAround(VyrVertex* vertex, const std::vector<VyrFanStep>& fan, VyrUnfoldedWay& way) {
  const VyrFace* const first = way.face;
  for (std::size_t i = 0; i < fan.size(); ++i) {
    VyrFace* const face = fan[i].face;
    if (!face || face == first) return false;
    way = VyrUnfoldOverEdge(way.face, face, fan[i].edge, vertex, way.direction);
    VyrEdge* const nextEdge = i + 1 < fan.size() ? fan[i + 1].edge : nullptr;
    if (IsDirectionInFaceSector(face, fan[i].edge, nextEdge, vertex, way.direction)) return true;
  }
  return false;
}
