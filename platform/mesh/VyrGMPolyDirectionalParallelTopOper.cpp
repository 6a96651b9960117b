/*
 * Draws parallels to guide wires and lays them on a shell. Work flattens each guide into a plane
 * across the direction, offsets it there as a polyline, builds wires from the pieces and projects
 * them all at once along the direction. Both steps report to the same journal, the flat edges
 * first. The creating function at the end supplies a direction from a planar shell when the caller
 * has none.
 */
#include "VyrGMPolyDirectionalParallelTopOper.h"

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvLimits.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrLine.h"
#include "VyrMathPlane.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPolylineOffset.h"
#include "VyrTopBodyTools.h"
#include "VyrTopProjectWiresOnShell.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// Each edge comes from the edge of the guide that it runs along.
void AddWire(VyrBody* body, const VyrMathPlane& plane, const VyrWire& guide, const VyrPolylineOffset::Piece& piece,
             VyrKroJournalList& journal) {
  VyrGeoFactory* const factory = body->GetFactory();
  const auto getPlace = [&](const VyrMathPoint2D& point) { return plane.Eval(point.GetX(), point.GetY()); };
  // Judged by the piece and not by its guide.
  const bool isClosed = !factory->AreDistinct(getPlace(piece.front().start), getPlace(piece.back().end));
  VyrWire* const wire = body->CreateWire();
  VyrVertex* const first = body->CreateVertex();
  VyrVertex* start = first;
  for (std::size_t i = 0; i < piece.size(); ++i) {
    // The last edge of a closed piece returns to the first vertex, so four edges share four
    // vertices; an open piece of four has five.
    VyrVertex* const end = i + 1 == piece.size() && isClosed ? first : body->CreateVertex();
    VyrEdgeCurve* const curve =
        factory->CreateEdgeCurve({factory->CreateLine(getPlace(piece[i].start), getPlace(piece[i].end))});
    VyrEdge* const edge = body->CreateEdge(curve);
    edge->AddBoundingCell(start, 1, factory->CreatePointOnEdgeCurve(curve, curve, curve->GetLimits().GetLow()));
    edge->AddBoundingCell(end, -1, factory->CreatePointOnEdgeCurve(curve, curve, curve->GetLimits().GetHigh()));
    wire->AddCell(edge);
    // Sources count from 0, the cells of a wire from 1.
    journal.ReportCreation({guide.GetCell(piece[i].source + 1)}, edge);
    start = end;
  }
  body->AddDomain(wire);
}

}  // namespace

VyrGMPolyDirectionalParallelTopOper::VyrGMPolyDirectionalParallelTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                                         VyrBody* wires, VyrBody* shell,
                                                                         const VyrMathDirection& direction)
    : VyrPolyTopOper(factory, data, {wires, shell}), direction_(direction) {}

VyrBody* VyrGMPolyDirectionalParallelTopOper::Work(const VyrListPtrVyrBody& inputs, VyrTopData& data) {
  constexpr int kBothSides = 2;
  constexpr double kDeviation = 0.01;  // of arcs, by their radius
  std::vector<double> distances;
  // With an offset of 5, side -1 gives -5, side 2 gives 5 and -5, and other values give 5.
  if (side_ != -1) distances.push_back(offset_);
  if (side_ == -1 || side_ == kBothSides) distances.push_back(-offset_);

  // All parallels in one plane, then along the direction onto the shell.
  const VyrMathPlane plane(VyrMathO, direction_);
  VyrUnfinishedBody flat(GetFactory());
  for (VyrDomain* const domain : VyrDomainsOf(inputs[1])) {
    const auto* const guide = VyrAs<VyrWire>(domain);
    if (!guide) continue;
    const int count = guide->GetNbCells();
    std::vector<VyrMathPoint2D> points;
    // An open wire has one vertex more than edges. For a closed one the last would repeat the
    // first, so it is left out.
    for (int k = 0; k < (guide->IsClosed() ? count : count + 1); ++k) {
      double u, v;
      plane.Project(guide->GetVertex(k)->GetMathPoint(), u, v);
      points.emplace_back(u, v);
    }
    for (const double distance : distances) {
      // The deviation must be positive for either side, hence the absolute value: a distance of
      // -20 allows 0.2.
      for (const VyrPolylineOffset::Piece& piece : VyrPolylineOffset::Compute(
               points, guide->IsClosed(), distance, isRounded_, kDeviation * std::abs(distance))) {
        AddWire(flat.Get(), plane, *guide, piece, *data.GetJournal());
      }
    }
  }
  // With no parallels left there is nothing to project; the caller gets an empty body, not null,
  // as it does when the projection yields none.
  if (!flat.Get()->GetNbDomains()) return GetFactory()->CreateBody();
  VyrTopProjectWiresOnShell project(GetFactory(), &data, &direction_, flat.Get(), inputs[2], false);
  project.SetFreezeMode(0);
  project.Run();
  VyrBody* const result = project.GetResult(data.GetJournal());
  return result ? result : GetFactory()->CreateBody();
}

VyrGMPolyDirectionalParallelTopOper* VyrCreatePolyDirectionalParallelTopOper(VyrGeoFactory* factory, VyrTopData* data,
                                                                             VyrBody* wires, VyrBody* shell,
                                                                             const VyrMathDirection* direction) {
  if (!factory || !wires || !shell) return nullptr;
  if (direction) return new VyrGMPolyDirectionalParallelTopOper(factory, data, wires, shell, *direction);
  // Without a direction the shell must be planar, otherwise there is no operator. The orientation
  // turns the normal of the plane to that of the shell, which also decides which side counts as
  // positive.
  short orientation = 1;
  const VyrPlane* const plane = VyrTopBodyTools::GetInfinitePlanarBodySurface(shell, &orientation);
  if (!plane) return nullptr;
  VyrMathVector normal;
  plane->EvalNormal(plane->GetDefaultParam(), normal);
  return new VyrGMPolyDirectionalParallelTopOper(factory, data, wires, shell, VyrMathDirection(normal * orientation));
}
