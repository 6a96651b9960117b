/*
 * Builds the cell that continues an edge or a face past one of its borders. GetComplementaryCell
 * checks the pair of cells and passes it to ContinueEdge or ContinueFace, which create the new
 * cell in the target body on the same curve or surface. Both use LargestLimits to open that
 * geometry while the far border is made, then attach the shared border with its side reversed. A
 * null from either means that there is no continuation, and the result list stays as it was.
 */
#include "ComplementaryCell.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "CreateBorder.h"
#include "FaceBorders.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

namespace {

// Opens a curve or surface to its largest limits while it lives; the model gets its own back on every way out.
template <class Geometry>
class LargestLimits {
public:
  explicit LargestLimits(Geometry& geometry) : geometry_(geometry), own_(geometry.GetLimits()) {
    geometry.SetLimits(geometry.GetMaxLimits());
  }
  ~LargestLimits() { geometry_.SetLimits(own_); }
  // A copy would put the limits back at its own end, while the first object still needs them open.
  LargestLimits(const LargestLimits&) = delete;
  LargestLimits& operator=(const LargestLimits&) = delete;

private:
  Geometry& geometry_;
  decltype(std::declval<Geometry>().GetLimits()) own_;
};

VyrEdge* ContinueEdge(VyrBody& body, VyrSoftwareConfiguration* configuration, VyrEdge& edge, VyrVertex* border) {
  VyrKroOutput::GetOut() << "\nComplementary : Attention : Complementaire d'edge\n\n";
  short orientation = 1;
  VyrEdgeCurve* curve = edge.GetCurve(&orientation);
  if (VyrIsMissing({curve})) return nullptr;
  // On a closed edge the vertex is both start and end; the start wins, and the new piece runs
  // before the edge.
  const bool isStart = border == edge.GetStartVertex();
  if (!isStart && border != edge.GetEndVertex()) throw QuillonInternalError(QuillonFault::NoLink);
  VyrEdge* beyond = body.CreateEdge(curve, orientation);
  VyrEdgeBorder ends;
  {
    // CreateBorder must see the open limits for the new edge to reach the curve's far end. The
    // block ends straight after it, so the curve has its own limits again before the vertices are
    // exchanged.
    const LargestLimits<VyrEdgeCurve> open(*curve);
    CreateBorder(&body, configuration, beyond, ends);
  }
  // The piece before the edge ends at its start, the one behind it starts at its end.
  VyrVertex* spare = isStart ? ends.endVertex : ends.startVertex;
  const short side = isStart ? -1 : 1;
  // The shared vertex changes its role: the start of the old edge, side 1 there, becomes the end
  // of the new one, side -1. The point is therefore asked for with the old side and attached with
  // the new.
  VyrPointOnEdgeCurve* point = border->GetPointOnEdge(&edge, isStart ? 1 : -1);
  beyond->RemoveBoundingCell(spare, side);
  beyond->AddBoundingCell(border, side, point);
  // The spare vertex may go only after it has been detached from the new edge.
  body.GetFactory()->Remove(spare);
  // A piece no longer than the resolution means that the edge already reaches the end of its
  // curve, so the piece is removed and null returned.
  if (beyond->GetLength() > body.GetFactory()->GetResolution()) return beyond;
  body.GetFactory()->Remove(beyond);
  return nullptr;
}

// The loop that holds the border; throws when a vertex stands for edges of several loops.
VyrLoop* FindLoop(VyrBody* body, VyrFace* face, VyrCell* border) {
  VyrListPtrVyrEdge edges;
  if (border->GetDimension() == 1) {
    edges.Append(static_cast<VyrEdge*>(border));
  } else {
    VyrTopTools::GetBnddEdgesOnFace(static_cast<VyrVertex*>(border), face, edges);
  }
  VyrLoop* loop = nullptr;
  for (VyrEdge* edge : edges) {
    VyrLoop* holder = TopologicalBasic::GetDomainOfBorderCell(body, edge, face);
    // An edge without a loop on this face is refused too, as is a vertex at which no edge of the
    // face is found.
    if (!holder || (loop && holder != loop)) throw QuillonInternalError(QuillonFault::NoLink);
    loop = holder;
  }
  if (!loop) throw QuillonInternalError(QuillonFault::NoLink);
  return loop;
}

// How much of a border runs where the surface ends: nothing, all, or a part, which leaves no room for a second loop.
enum class AtEnd { None, Part, All };

AtEnd FindWhereSurfaceEnds(const VyrFace& face, const VyrSurface& surface, const VyrListPtrVyrCell& edges) {
  const VyrSurLimits most = surface.GetMaxLimits();
  double low[2], high[2];
  most.GetLow().GetParams(low[0], low[1]);
  most.GetHigh().GetParams(high[0], high[1]);
  const double tolerance = face.GetFactory()->GetResolution();
  int along = 0, touching = 0;
  for (const VyrCell* const cell : edges) {
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    VyrCrvParam start, end;
    const VyrPCurve* const pcurve = edge->GetPCurve(&face, edge->GetSideInFace(&face), nullptr, &start, &end);
    int places[4] = {};  // on each side of the surface
    for (const double at : {0.0, 0.5, 1.0}) {
      VyrCrvParam param;
      param.SetParam(at, start, end);
      double uv[2];
      pcurve->EvalSurParam(param).GetParams(uv[0], uv[1]);
      for (int i = 0; i < 2; ++i) {
        // The places stand for low u, low v, high u and high v. Points past a limit count as well,
        // since their difference is negative.
        places[i] += uv[i] - low[i] < tolerance;
        places[i + 2] += high[i] - uv[i] < tolerance;
      }
    }
    // Three hits on one side mean that the edge runs along it. With a highest u of 10, samples at
    // u 10, 10, 10 run along that side, while 8, 9, 10 merely touch it.
    const int count = *std::max_element(places, places + 4);
    along += count == 3;
    touching += count > 0;
  }
  // The test for no contact comes first, so an empty list gives None although zero edges along
  // would equal its size.
  return touching == 0 ? AtEnd::None : along == edges.Size() ? AtEnd::All : AtEnd::Part;
}

VyrFace* ContinueFace(VyrBody* body, VyrBody& target, VyrSoftwareConfiguration* configuration, VyrFace& face,
                      VyrCell* border) {
  VyrKroOutput::GetOut() << "\nComplementary : Use GetComplementaryFace instead of GetComplementaryCell\n\n";
  VyrLoop* loop = FindLoop(body, &face, border);
  const short location = loop->GetLocation();
  if (location != 1 && location != -1) throw QuillonInternalError(QuillonFault::BadPlace);
  short orientation = 1;
  VyrSurface* surface = face.GetSurface(&orientation);
  if (VyrIsMissing({surface})) return nullptr;
  VyrListPtrVyrCell cells;
  short* sides = nullptr;
  GetBorderCells(&face, loop, cells, sides);
  // The sides arrive as a plain array that must be released with free; the owner does so on the
  // throws below as well.
  const std::unique_ptr<short, decltype(&std::free)> owned(sides, &std::free);
  // Location 1 is treated as the outer loop. Only past that one can the surface run out, as the
  // inside of a hole is closed by the hole's own edges. Both refusals come before a new face is
  // created.
  const AtEnd atEnd = location == 1 ? FindWhereSurfaceEnds(face, *surface, cells) : AtEnd::None;
  if (atEnd == AtEnd::All) return nullptr;
  if (atEnd == AtEnd::Part) throw QuillonInternalError(QuillonFault::NoLink);
  VyrFace* beyond = target.CreateFace(surface, orientation);
  // Past an outer loop the new face needs an outer border of its own, the rectangle of the largest
  // limits, and the old loop becomes its hole. Past a hole the reversed loop alone is its outer
  // border.
  if (location == 1) {
    const LargestLimits<VyrSurface> open(*surface);
    VyrFaceRectangle rectangle;
    CreateBorder(&target, configuration, beyond, rectangle);
  }
  VyrLoop* reversed = target.CreateLoop(-location);
  beyond->AddDomain(reversed, 10);
  // Order and sides are both reversed so that the loop runs the other way round: a, b, c with
  // sides 1, 1, -1 become c, b, a with 1, -1, -1. Cells count from 1 and sides from 0.
  for (int i = cells.Size(); i > 0; --i) {
    if (cells[i]->GetDimension() != 1) throw QuillonInternalError(QuillonFault::WrongKind);
    const short side = sides[i - 1];
    if (side != 1 && side != -1) throw QuillonInternalError(QuillonFault::BadSide);
    auto* edge = static_cast<VyrEdge*>(cells[i]);
    // The new face lies on the same surface, so the old face's curves in parameter space are used
    // again.
    reversed->AddCell(edge, -side, 0, edge->GetPCurve(&face, side));
  }
  reversed->Completed();
  return beyond;
}

}  // namespace

void GetComplementaryCell(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell, VyrCell* border,
                          VyrListPtrVyrCell& result, VyrBody* targetBody, VyrDomain* domain) {
  VyrBody* target = targetBody ? targetBody : body;
  if (VyrIsMissing({cell, border, target})) return;
  const int dimension = cell->GetDimension(), borderDimension = border->GetDimension();
  const bool isEdge = dimension == 1 && borderDimension == 0, isFace = dimension == 2 && borderDimension < 2;
  if (!isEdge && !isFace) throw QuillonInternalError(QuillonFault::WrongKind);
  // Both builders rely on the border bounding the cell.
  if (!border->IsBounding(cell)) throw QuillonInternalError(QuillonFault::NoLink);
  VyrCell* beyond = nullptr;
  if (isEdge) {
    beyond = ContinueEdge(*target, configuration, *static_cast<VyrEdge*>(cell), static_cast<VyrVertex*>(border));
  } else {
    beyond = ContinueFace(body, *target, configuration, *static_cast<VyrFace*>(cell), border);
  }
  if (!beyond) return;
  if (domain && domain->GetDimension() == dimension) domain->AddCell(beyond, 1);
  result.Append(beyond);
}
