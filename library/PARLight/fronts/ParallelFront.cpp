#include "ParallelFront.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <numeric>
#include <set>

#include "FrontWires.h"
#include "GapBridges.h"
#include "HiddenStretches.h"
#include "LevelLines.h"
#include "NearFaces.h"
#include "ParallelChecks.h"
#include "ParallelFilters.h"
#include "PlanarSupports.h"
#include "PrimitiveFactories.h"
#include "SharpTips.h"
#include "ShellFront.h"
#include "TracedNodes.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroVersionLevels.h"
#include "VyrLayDownOperator.h"
#include "VyrLengthOfEdges.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrPCurve.h"
#include "VyrParallelCloseWire.h"
#include "VyrParallelRun.h"
#include "VyrRemoveLocated.h"
#include "VyrResultCurves.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTopDistanceTool.h"
#include "VyrTopWire.h"
#include "VyrUnfinishedBody.h"
#include "VyrWire.h"
#include "WaysAlongShell.h"

namespace {

// Whole turns away from the limits of its surface a curve would have no place on the face.
void MoveIntoTurn(const VyrSurface& surface, std::vector<VyrTraceNode>& nodes) {
  double low[2], high[2];
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int k : {0, 1}) {
    const double period = surface.GetPeriod(k + 1), middle = nodes[nodes.size() / 2].x[k];
    if (period == 0) continue;
    const double move = period * std::round(((low[k] + high[k]) / 2 - middle) / period);
    for (VyrTraceNode& node : nodes) node.x[k] += move;
  }
}

VyrBody* LayDown(VyrGeoFactory* factory, VyrTopData& topData, std::vector<VyrCurve*>& curves, VyrBody* shell) {
  const std::unique_ptr<VyrTopWire> maker(
      VyrCreateTopWire(factory, &topData, static_cast<int>(curves.size()), curves.data(), nullptr, nullptr));
  if (!maker) return nullptr;
  maker->SetFreezeMode(VyrBodyFreezeOff);
  maker->Run();
  VyrScratch<VyrBody> wire(factory, maker->GetResult());
  if (!wire.Get()) return nullptr;
  const std::unique_ptr<VyrLayDownOperator> layDown(VyrCreateTopLayDown(factory, &topData, wire.Get(), shell));
  layDown->SetFreezeMode(VyrBodyFreezeOff);
  layDown->Run();
  if (layDown->GetResult() != wire.Get()) wire.Replace(layDown->GetResult());
  return wire.Get() && wire.Get()->GetNbDomains() == 1 ? wire.Keep() : nullptr;
}

// Nodes crowd where strings were halved up to an edge. What such close ones tell is rounding: a curve through all of
// them swings far away where it is carried on.
void DropCrowded(std::vector<VyrTraceNode>& nodes, double resolution) {
  const VyrTraceNode last = nodes.back();
  std::vector<VyrTraceNode> apart{nodes.front()};
  for (const VyrTraceNode& node : nodes) {
    if (std::min(node.point.DistanceTo(apart.back().point), node.point.DistanceTo(last.point)) > resolution)
      apart.push_back(node);
  }
  apart.push_back(last);
  nodes = std::move(apart);
}

// Over the gaps of joints lead bridges.
VyrBody* MakeWire(VyrGeoFactory* factory, VyrTopData& topData, const ShellRays& rays, const FrontWires::Chain& chain,
                  VyrBody* shell) {
  const auto areApart = [&](const VyrTraceNode& end, const VyrTraceNode& start) {
    return end.point.DistanceTo(start.point) > factory->GetResolution();
  };
  std::vector<std::vector<VyrCurve*>> parts(1);
  const VyrTraceNode* last = nullptr;
  for (const FrontWires::Piece& piece : chain.pieces) {
    std::vector<VyrTraceNode> nodes = rays.PutOnSurface(piece.face, piece.nodes);
    VyrSurface* const surface = rays.GetSurface(piece.face);
    MoveIntoTurn(*surface, nodes);
    DropCrowded(nodes, factory->GetResolution());
    VyrPCurve* const curve = VyrMakePCurve(factory, surface, VyrGetTrack(nodes, surface, 0));
    if (!curve) continue;
    if (last && areApart(*last, nodes.front())) parts.emplace_back();
    parts.back().push_back(curve);
    last = &piece.nodes.back();
  }
  if (!last) return nullptr;
  VyrScratch<VyrBody> wire(factory, LayDown(factory, topData, parts.front(), shell));
  if (!wire.Get()) return nullptr;
  auto* const whole = VyrAs<VyrWire>(wire.Get()->GetDomain(1));
  const GapBridges gaps(factory, shell, nullptr);
  VyrRawCollint marked;
  for (std::size_t i = 1; i < parts.size(); ++i) {
    const VyrScratch<VyrBody> next(factory, LayDown(factory, topData, parts[i], shell));
    if (!next.Get()) return nullptr;
    GapBridges::Join(whole, marked, VyrAs<VyrWire>(next.Get()->GetDomain(1)), {});
  }
  if (parts.size() > 1 || (chain.isClosed && areApart(*last, chain.pieces.front().nodes.front()))) {
    const VyrListPtrVyrEdge edges = VyrCellsOf<VyrEdge>(whole);
    gaps.Cross(wire.Get(), whole, marked, chain.isClosed);
    for (VyrEdge* const edge : edges) {
      if (!whole->GetPosition(edge)) factory->GiveUp(edge);
    }
  }
  VyrBody* closed = nullptr;
  if (chain.isClosed && !whole->IsClosed() && !VyrParallelCloseWire(factory, &topData, whole, closed) && closed)
    wire.Replace(closed);
  return wire.Keep();
}

// Each edge comes from those of the wire from which its part of the front comes.
void ReportOrigins(const VyrBody* wire, const FrontWires::Chain& chain, const ShellFront& front,
                   VyrKroJournalList& journal) {
  constexpr double kBow = 0.02;  // of a curve beside its chord
  std::vector<VyrMathBox> boxes;
  for (const FrontWires::Piece& piece : chain.pieces) {
    VyrMathBox& box = boxes.emplace_back();
    box.SetEmpty();
    for (const VyrTraceNode& node : piece.nodes) box.AddInside(node.point);
    box.Inflate(kBow * box.GetSize().Norm());
  }
  const VyrBoxTree tree(boxes);
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    const VyrMathPoint place = edge->GetCurve()->EvalPoint(middle);
    const auto measure = [&](int number) {
      const FrontWires::Piece& piece = chain.pieces[number];
      double least = VyrMathInfinite;
      for (std::size_t i = 1; i < piece.nodes.size(); ++i) {
        least = std::min(least, DistanceMinToSegment(place, piece.nodes[i - 1].point, piece.nodes[i].point));
      }
      return least;
    };
    std::vector<int> near = tree.Find({place, place}, wire->GetFactory()->GetResolution());
    if (near.empty()) {
      // It leads over a gap between two of them.
      near.resize(chain.pieces.size());
      std::iota(near.begin(), near.end(), 0);
    }
    const int family = chain.pieces[*std::ranges::min_element(near, {}, measure)].family;
    VyrListPtrVyrGeometry parents;
    for (VyrEdge* const origin : front.GetOrigins(family)) parents.Append(origin);
    journal.ReportCreation(parents, edge);
  }
}

// Some string goes over a fold of the shell, or from one sheet to another one that lies apart.
bool PassesFoldOrGap(const ShellFront& front, double resolution) {
  constexpr double kSmooth = 0.01;
  const ShellRays& rays = front.GetRays();
  const auto isAway = [&](const ShellRays::Leg& from, const ShellRays::Leg& to) {
    return from.exit && ((rays.EvalNormal(from.face, from.to) ^ rays.EvalNormal(to.face, to.from)).Norm() > kSmooth ||
                         from.exitAt.DistanceTo(rays.EvalPoint(to.face, to.from)) > resolution);
  };
  return std::ranges::any_of(front.GetStrings(), [&](const ShellFront::String& string) {
    const std::vector<ShellRays::Leg>& legs = string.ray.legs;
    return std::ranges::adjacent_find(legs, isAway) != legs.end();
  });
}

// Some string leads over a hole or a notch.
bool PassesHole(const ShellFront& front) {
  return std::ranges::any_of(front.GetStrings(), [&](const ShellFront::String& string) {
    return front.GetRays().ComesBack(string.ray, string.length - string.before);
  });
}

bool MakesSharpCorners(VyrExtrapolParallelTool& tool) {
  const int kind = tool.GetExtrapInfo();
  return kind == VyrExtrapolTangency || kind == VyrExtrapolThickWireStraight;
}

// The node nearest to the middle: beside holes and edges they crowd.
VyrMathPoint GetMiddle(const std::vector<VyrTraceNode>& nodes) {
  const double half = MeasureLength(nodes) / 2;
  double done = 0, least = half;
  VyrMathPoint middle = nodes.front().point;
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    done += nodes[i].point.DistanceTo(nodes[i - 1].point);
    if (std::abs(done - half) > least) continue;
    least = std::abs(done - half);
    middle = nodes[i].point;
  }
  return middle;
}

// Along all of its lines. Those about corners may be arcs in the place of tips, and on bent shells the ways to a tip
// are not quite the same ones.
bool RunsAlongFront(const VyrBody& wires, const ShellFront& front, const std::vector<FrontWires::Chain>& chains,
                    double tolerance) {
  constexpr double kToTip = 0.1;  // of the line's length
  const WirePlaces places(&wires);
  return std::ranges::all_of(chains, [&](const FrontWires::Chain& chain) {
    return std::ranges::all_of(chain.pieces, [&](const FrontWires::Piece& piece) {
      const bool isAboutCorner = front.GetOrigins(piece.family).Size() > 1;
      if (isAboutCorner && front.IsRounded()) return true;
      const double room = tolerance + (isAboutCorner ? kToTip * MeasureLength(piece.nodes) : 0);
      return places.FindWay(GetMiddle(piece.nodes)).length <= room;
    });
  });
}

// Straight ways tell that all of a line is nearer to the wire, as one beyond the other leg of a narrow U.
bool IsNearerInPlane(const VyrBody& line, const VyrWire& guide, const ShellRays& rays, double least, double margin) {
  const WirePlaces places(&guide);
  return std::ranges::all_of(VyrCellsOf<VyrEdge>(&line), [&](const VyrEdge* edge) {
    VyrCrvParam middle;
    middle.SetParam(0.5, edge->GetLimits());
    const WirePlaces::Way way = places.FindWay(edge->GetCurve()->EvalPoint(middle));
    if (way.length >= least || way.length <= margin) return way.length < least;
    const VyrMathVector ahead = (way.to - way.from) * (1 / way.length);
    return std::ranges::any_of(rays.FindFacesAt(way.from), [&](int face) {
      const ShellRays::Ray ray = rays.Shoot({face, rays.FindParam(face, way.from), ahead, way.length - margin});
      return ray.isWhole && !rays.FindWayOut(ray);
    });
  });
}

// The same on a bent shell, where strings from both sides of the wire tell it.
class NearerAlongShell {
public:
  NearerAlongShell(const VyrWire& guide, VyrBody* shell, double distance, double slack)
      : guide_(guide), places_(&guide), shell_(shell), distance_(distance), slack_(slack) {}

  bool IsNearer(const VyrBody& line) {
    constexpr int kSteps = 4;
    if (!places_.HasNearer(&line, distance_ - slack_, kSteps)) return false;
    if (!ways_) ways_ = std::make_unique<const WaysAlongShell>(shell_, guide_, distance_);
    return std::ranges::all_of(VyrCellsOf<VyrEdge>(&line), [&](const VyrEdge* edge) {
      VyrCrvParam middle;
      middle.SetParam(0.5, edge->GetLimits());
      return ways_->HasShorter(edge->GetCurve()->EvalPoint(middle), distance_ - slack_);
    });
  }

private:
  const VyrWire& guide_;
  WirePlaces places_;
  VyrBody* shell_;
  double distance_, slack_;
  std::unique_ptr<const WaysAlongShell> ways_;  // once for all lines
};

std::vector<VyrMathPoint> GetPlaces(const std::vector<ShellFront::WireCorner>& corners, bool onlyOnRoundEdges) {
  std::vector<VyrMathPoint> places;
  for (const ShellFront::WireCorner& corner : corners) {
    if (corner.isOnRoundEdge || !onlyOnRoundEdges) places.push_back(corner.place);
  }
  return places;
}

void PutTips(std::vector<FrontWires::Chain>& chains, const SharpTips& tips) {
  for (FrontWires::Chain& chain : chains) tips.Put(chain);
}

// What pieces have left in an older model, unless the whole line has more and leaves out none of it, as one with arcs
// in the place of sharp tips does. With straight ends several wires do not cut one another's lines: more may be too
// much there.
bool StaysAsBefore(const VyrParallelRun& run, const VyrBody& line) {
  if (!run.relimited || !run.staysUnlessShort) return false;
  if (run.extrapolationTool->GetExtrapInfo() == VyrExtrapolThickWireStraight) return true;
  // Over bent shells sharp tips lie a little aside, by the more the farther they reach.
  constexpr double kAside = 0.1;  // of the way from the wire
  constexpr int kSteps = 20;
  const double distance = std::abs(run.greatestDistance), gap = GetWidestGap(run.support);
  const WirePlaces guide(run.working.body), before(run.relimited), after(&line);
  const auto isAside = [&](const VyrEdge& edge, double ratio, const WirePlaces& wires) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    const VyrMathPoint place = edge.GetCurve()->EvalPoint(at);
    const double aside = wires.FindWay(place).length - gap;
    return aside > kAside * distance && aside > kAside * guide.FindWay(place).length;
  };
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(run.relimited)) {
    for (int i = 0; i <= kSteps; ++i) {
      if (isAside(*edge, static_cast<double>(i) / kSteps, after)) return true;
    }
  }
  double more = 0;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(&line)) {
    for (int i = 0; i < kSteps; ++i) {
      if (isAside(*edge, (i + 0.5) / kSteps, before)) more += edge->GetLength() / kSteps;
    }
  }
  return more <= kAside * distance + gap;
}

// Sound pieces in a plane stay then: the whole line may have arcs in the place of sharp tips.
bool HasNoMore(const VyrParallelRun& run, const VyrBody& line) {
  if (!run.staysUnlessMore || !VyrIsShellOnOnePlane(run.support)) return false;
  return line.GetNbDomains() <= run.relimited->GetNbDomains() &&
         VyrGetLengthOfEdges(&line) <= VyrGetLengthOfEdges(run.relimited) + run.resolution;
}

using Test = std::function<bool(const VyrBody&)>;

// Makes them the parallel; `report` tells the journal from where the edges of each come, or is false for one to leave
// out. False when one is no whole wire, or all together are not sound.
template <class Report>
bool TakeChains(VyrParallelRun& run, const ShellRays& rays, const std::vector<FrontWires::Chain>& chains, Report report,
                const Test& areSound = {}) {
  if (chains.empty() || !std::ranges::all_of(chains, &FrontWires::Chain::isWhole)) return false;
  VyrTopData silent(run.configuration);
  VyrUnfinishedBody wires(run.factory);
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(run.configuration));
  for (const FrontWires::Chain& chain : chains) {
    const VyrScratch<VyrBody> wire(run.factory, MakeWire(run.factory, silent, rays, chain, run.support));
    if (!wire.Get()) return false;
    if (!report(wire.Get(), chain, *journal)) continue;
    wires.Get()->AddDomain(wire.Get()->GetDomain(1), 3);
  }
  if (areSound && !areSound(*wires.Get())) return false;
  if (StaysAsBefore(run, *wires.Get()) || HasNoMore(run, *wires.Get())) return false;
  if (run.relimited) run.factory->Remove(run.relimited);
  run.relimited = wires.Keep();
  run.isTraced = true;
  run.isSwept = false;
  if (run.journal) run.journal->InsertJournal(journal.get());
  return true;
}

// On a plane face a line and what leads it on to a sharp corner become one straight piece.
void MergeTips(FrontWires::Chain& chain, const ShellFront& front, double room) {
  std::vector<FrontWires::Piece>& pieces = chain.pieces;
  const auto isTip = [&](const FrontWires::Piece& piece) { return front.GetOrigins(piece.family).Size() > 1; };
  const auto goesOn = [&](const FrontWires::Piece& piece, const FrontWires::Piece& next) {
    const auto isOnWay = [&](const VyrTraceNode& node) {
      return DistanceMinToSegment(node.point, piece.nodes.front().point, next.nodes.back().point) <= room;
    };
    return piece.face == next.face && front.GetRays().IsFlat(piece.face) && isTip(piece) != isTip(next) &&
           std::ranges::all_of(piece.nodes, isOnWay) && std::ranges::all_of(next.nodes, isOnWay);
  };
  if (chain.isClosed && pieces.size() > 1 && goesOn(pieces.back(), pieces.front()))
    std::rotate(pieces.begin(), pieces.begin() + 1, pieces.end());
  for (std::size_t i = 1; i < pieces.size();) {
    FrontWires::Piece &piece = pieces[i - 1], &next = pieces[i];
    if (!goesOn(piece, next)) {
      ++i;
      continue;
    }
    if (isTip(piece)) piece.family = next.family;
    VyrTraceNode from = piece.nodes.front(), to = next.nodes.back();
    const double length = from.point.DistanceTo(to.point);
    from.tangent = to.tangent = (to.point - from.point) * (1 / length);
    for (const int k : {0, 1}) from.dx[k] = to.dx[k] = (to.x[k] - from.x[k]) / length;
    piece.nodes = {from, to};
    pieces.erase(pieces.begin() + i);
  }
}

// A line that crosses the wire is nearer to it all along.
bool TakeFront(VyrParallelRun& run, const ShellFront& front, std::vector<FrontWires::Chain> chains,
               const Test& isNearer, const Test& areSound = {}) {
  if (run.options.simplifiesPolylines && MakesSharpCorners(*run.extrapolationTool)) {
    const double room = std::max(run.resolution, GetWidestGap(run.support));
    for (FrontWires::Chain& chain : chains) MergeTips(chain, front, room);
  }
  return TakeChains(
      run, front.GetRays(), chains,
      [&](const VyrBody* line, const FrontWires::Chain& chain, VyrKroJournalList& journal) {
        if (front.IsOfOpenWire() && isNearer(*line)) return false;
        ReportOrigins(line, chain, front, journal);
        return true;
      },
      areSound);
}

// Where a wire runs there and back, also along one edge. A front goes round its ends.
bool HasStraightEnds(VyrExtrapolParallelTool& tool, const VyrDomain* wire) {
  return tool.GetExtrapInfo() == VyrExtrapolThickWireStraight && VyrCellsOf<VyrEdge>(wire).Size() < wire->GetNbCells();
}

}  // namespace

// The strings that leave a whole wire to one side, and the faces on which they run.
struct WholeFront {
  WholeFront(std::shared_ptr<const ShellRays> ownRays, VyrBody* shell, const VyrWire* wire, int side, double distance,
             bool isSharp, bool isSmooth)
      : rays(std::move(ownRays)), front(*rays, shell, wire, side, distance, isSharp, isSmooth) {}

  std::shared_ptr<const ShellRays> rays;
  ShellFront front;
};

namespace {

// Null when the parallel can't be traced as a whole, as that of a thick wire or at a varying distance.
const VyrWire* GetGuideToTrace(const VyrParallelRun& run) {
  if (run.options.noTrim || run.working.isThick || run.Varies() ||
      HasStraightEnds(*run.extrapolationTool, run.wire->GetDomain(1)) ||
      std::abs(run.greatestDistance) <= run.resolution || run.working.body->GetNbDomains() != 1) {
    return nullptr;
  }
  return VyrAs<VyrWire>(run.working.GetWire());
}

// A straight way that leaves the shell over one of these edges may come upon more of it. A border that bends outwards
// all along hides nothing.
bool MayComeBack(const ShellRays& rays, const std::vector<const VyrEdge*>& borders, double resolution) {
  // Of the places at which the border runs in one direction only the innermost counts.
  struct Side {
    VyrMathVector into;
    double innermost = -VyrMathInfinite;
  };
  constexpr double kSameWay = 1e9;
  std::map<std::array<long long, 3>, Side> sides;
  std::vector<VyrMathVector> places;
  for (const VyrEdge* const edge : borders) {
    const int count = edge->GetCurve()->IsStraight() ? 1 : 4;
    for (int i = 0; i <= count; ++i) {
      VyrCrvParam at;
      at.SetParam(double(i) / count, edge->GetLimits());
      const VyrMathVector place = places.emplace_back(edge->GetCurve()->EvalPoint(at) - VyrMathO);
      const VyrMathVector into = rays.EvalBorder(rays.GetUses(edge).front(), *edge, at).into;
      Side& side = sides[{std::llround(kSameWay * into.GetX()), std::llround(kSameWay * into.GetY()),
                          std::llround(kSameWay * into.GetZ())}];
      if (place * into > side.innermost) side = {into, place * into};
    }
  }
  return std::ranges::any_of(sides, [&](const auto& entry) {
    const Side& side = entry.second;
    return std::ranges::any_of(
        places, [&](const VyrMathVector& place) { return place * side.into < side.innermost - resolution; });
  });
}

// A hole or notch may lie between the wire and its parallel.
bool MayPassHole(const ShellRays& rays, const VyrWire& guide, double distance, double resolution) {
  std::vector<const VyrEdge*> borders = rays.GetBorder();
  std::erase_if(borders, [&](const VyrEdge* edge) { return !rays.IsFlat(rays.GetUses(edge).front().face); });
  std::vector<VyrMathBox> boxes(borders.size());
  for (std::size_t i = 0; i < borders.size(); ++i) borders[i]->GetBoundingBox(boxes[i]);
  const VyrBoxTree tree(boxes);
  std::set<int> near;
  for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(&guide)) {
    VyrMathBox box;
    if (!edge->GetBoundingBox(box)) continue;
    const std::vector<int> found = tree.Find(box, distance);
    near.insert(found.begin(), found.end());
  }
  std::vector<const VyrEdge*> nearBorders;
  for (const int i : near) nearBorders.push_back(borders[i]);
  return MayComeBack(rays, nearBorders, resolution);
}

// The wire turns back and comes near to itself: it may come upon its parallel from behind.
bool ComesBack(const VyrWire& wire, double distance) {
  constexpr int kSteps = 8;
  constexpr double kBack = -1e-3;
  std::vector<VyrMathVector> ways;
  std::vector<VyrMathBox> boxes;
  for (int i = 1; i <= wire.GetNbCells(); ++i) {
    short sense = 1;
    const auto* const edge = static_cast<VyrEdge*>(wire.GetCell(i, &sense));
    const VyrEdgeCurve& curve = *edge->GetCurve();
    VyrCrvParam ends[2], at;
    edge->GetEndParams(ends[0], ends[1]);
    if (sense < 0) std::swap(ends[0], ends[1]);
    VyrMathPoint from = curve.EvalPoint(ends[0]);
    const int count = curve.IsStraight() ? 1 : kSteps;
    for (int k = 1; k <= count; ++k) {
      at.SetParam(static_cast<double>(k) / count, ends[0], ends[1]);
      const VyrMathPoint to = curve.EvalPoint(at);
      boxes.emplace_back(from, to);
      ways.push_back(to - from);
      ways.back().Normalize();
      from = to;
    }
  }
  std::vector<int> next(ways.size());  // before it none turns back against each
  std::iota(next.begin(), next.end(), 0);
  bool hasTurned = false;
  const VyrBoxTree tree(boxes);
  tree.VisitPairs(tree, 2 * distance, [&](int way, int near) {
    while (next[way] <= near && !hasTurned) hasTurned = ways[next[way]++] * ways[way] < kBack;
    return !hasTurned;
  });
  return hasTurned;
}

// In space all ways are a little shorter than along the shell.
constexpr double kBent = 0.98;

// Some of the front is nearer to the wire. Over folds it is so in space, and beside corners on its own side.
bool ComesNear(const ShellFront& front, const VyrWire& wire, double least) {
  const WirePlaces places(&wire);
  const std::vector<ShellFront::String>& strings = front.GetStrings();
  for (std::size_t i = 1; i < strings.size(); ++i) {
    if (strings[i].link != ShellFront::kSmooth || front.IsAboutEnd(strings[i].family)) continue;
    const VyrMathPoint& from = strings[i - 1].end.point;
    const VyrMathVector way = strings[i].end.point - from;
    const int count = 1 + static_cast<int>(way.Norm() / least);
    for (int k = 0; k <= count; ++k) {
      if (places.FindWay(from + way * (static_cast<double>(k) / count), least).edge) return true;
    }
  }
  return false;
}

// Leaves the strings of the distance's length in the run; false where the shell does not allow them.
bool SpanFront(VyrParallelRun& run, const VyrWire& guide, bool onlyOverFolds) {
  if (run.front) return true;
  if (run.isFrontLost) return false;
  const double distance = std::abs(run.greatestDistance);
  const bool isSharp = MakesSharpCorners(*run.extrapolationTool);
  const double reach = run.resolution + distance * (isSharp ? ShellFront::kLongest : 1);
  const auto rays = std::make_shared<const ShellRays>(run.support, NearFaces(run.support, reach).Find(&guide));
  if (isSharp) run.farRays = rays;
  if (rays->TouchesItself()) return false;
  const double gap = GetWidestGap(run.support);
  const bool isSmooth = !rays->HasFold() && gap <= run.resolution;
  if (onlyOverFolds && isSmooth && !MayPassHole(*rays, guide, reach, run.resolution)) return false;
  run.isFrontLost = true;
  const auto whole = std::make_shared<WholeFront>(rays, run.support, &guide, run.side, distance, isSharp, isSmooth);
  if (isSmooth && PassesHole(whole->front)) {
    whole->front.GoRoundHoles(guide);
  } else if (!guide.IsClosed() && ComesBack(guide, distance) &&
             ComesNear(whole->front, guide, std::max(kBent * distance - gap, run.resolution))) {
    whole->front.AddOtherSide(guide);
  }
  run.front = whole;
  run.isFrontLost = false;
  return true;
}

// Whether the front comes before the way over pieces: only where strings pass folds.
bool TellsAllOverFolds(VyrParallelRun& run, const VyrWire& guide) {
  if (!run.front->front.GoesRoundHoles() && !PassesFoldOrGap(run.front->front, run.resolution)) {
    run.front = nullptr;
    return false;
  }
  if (run.front->front.IsRounded()) return false;
  // The tools for thick wires tell more of their corners: with them the front only stands in, but their arcs about
  // corners on round edges can take minutes.
  return run.extrapolationTool->GetExtrapInfo() <= VyrExtrapolTangency ||
         !GetPlaces(ShellFront::FindCorners(run.support, guide, run.side), true).empty();
}

// At a distance in space.
bool TraceLevel(VyrParallelRun& run) {
  const VyrWire* const guide = GetGuideToTrace(run);
  if (!guide) return false;
  const double distance = std::abs(run.greatestDistance);
  constexpr double kReach = 2;  // of the strings that lead there over folds, in distances
  try {
    const bool isSharp = MakesSharpCorners(*run.extrapolationTool);
    const std::vector<ShellFront::WireCorner> corners =
        isSharp ? ShellFront::FindCorners(run.support, *guide, run.side) : std::vector<ShellFront::WireCorner>();
    if (!std::ranges::all_of(corners, [](const auto& corner) { return corner.isOnRoundEdge || corner.hasTip; }))
      return false;
    const ShellRays rays(run.support, NearFaces(run.support, kReach * distance + run.resolution).Find(guide));
    if (rays.TouchesItself()) return false;
    std::vector<FrontWires::Chain> chains = LevelLines(rays, run.support, *guide, run.side, distance).Find();
    const WirePlaces places(guide);
    if (isSharp) {
      const auto isFree = [&](int face, const VyrMathPoint2D& at) {
        return places.FindWay(rays.EvalPoint(face, at)).length > distance - run.resolution / 10;
      };
      PutTips(chains, {rays, GetPlaces(corners, false), distance, run.resolution, isFree, true});
    }
    return TakeChains(run, rays, chains,
                      [&](const VyrBody* wire, const FrontWires::Chain&, VyrKroJournalList& journal) {
                        for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(wire)) {
                          VyrCrvParam middle;
                          middle.SetParam(0.5, edge->GetLimits());
                          journal.ReportCreation({places.FindWay(edge->GetCurve()->EvalPoint(middle)).edge}, edge);
                        }
                        return true;
                      });
  } catch (const VyrError& error) {
    VyrRemoveLocated(error);
    return false;
  }
}

}  // namespace

bool LacksTip(const VyrParallelRun& run) {
  const auto* const guide = VyrAs<VyrWire>(run.working.GetWire());
  if (!guide || !MakesSharpCorners(*run.extrapolationTool)) return false;
  return !std::ranges::all_of(ShellFront::FindCorners(run.support, *guide, run.side), &ShellFront::WireCorner::hasTip);
}

bool ComesNearAlongShell(VyrParallelRun& run) {
  if (!run.front && !run.distanceTool->MeasuresInSpace()) {
    // Where ways in space are far shorter the strings tell whether the shell bends.
    const VyrWire* const guide = GetGuideToTrace(run);
    if (!guide) return false;
    constexpr int kSteps = 4;
    const double least = kBent * std::abs(run.greatestDistance) - GetWidestGap(run.support);
    if (!WirePlaces(guide).HasNearer(run.relimited, least, kSteps)) return false;
    try {
      if (!SpanFront(run, *guide, false)) return false;
    } catch (const VyrError& error) {
      VyrRemoveLocated(error);
      return false;
    }
  }
  run.isSwept =
      run.front &&
      FrontWires(run.support, run.front->front, std::abs(run.greatestDistance)).Sweeps(run.relimited, run.GetLeeway());
  return run.isSwept;
}

bool TraceFront(VyrParallelRun& run, bool onlyOverFolds) {
  if (onlyOverFolds && !run.IsAtLevel(VyrNewestKroLevel)) return false;
  if (run.distanceTool->MeasuresInSpace() && !(run.isAlongPlane && onlyOverFolds))
    return !onlyOverFolds && TraceLevel(run);
  const VyrWire* const guide = GetGuideToTrace(run);
  if (!guide) return false;
  const double distance = std::abs(run.greatestDistance);
  try {
    if (!SpanFront(run, *guide, onlyOverFolds) || (onlyOverFolds && !TellsAllOverFolds(run, *guide))) return false;
    const ShellFront& front = run.front->front;
    const ShellRays& rays = front.GetRays();
    FrontWires left(run.support, front, distance);
    const bool isFlat = VyrIsShellOnOnePlane(run.support);
    NearerAlongShell alongShell(*guide, run.support, distance, 2 * left.GetSlack());
    const auto isNearer = [&](const VyrBody& line) {
      return CrossesWorkingWire(run, line.GetDomain(1)) ||
             (isFlat ? IsNearerInPlane(line, *guide, rays, distance - left.GetSlack(), left.GetSlack())
                     : alongShell.IsNearer(line));
    };
    std::vector<FrontWires::Chain> chains = left.Find();
    if ((onlyOverFolds || run.isSwept) && left.IsAllSwept()) {
      if (run.relimited) run.factory->Remove(run.relimited);
      run.relimited = nullptr;
      return true;
    }
    // Pieces with sharp corners stay where the front, with arcs in the place of those corners, has nothing more.
    if (front.IsRounded() && run.relimited && !VyrCountEndsInside(run.relimited, run.support) &&
        !left.Sweeps(run.relimited) && RunsAlongFront(*run.relimited, front, chains, left.GetSlack())) {
      return true;
    }
    if (front.IsRounded()) {
      const auto isFree = [&](int face, const VyrMathPoint2D& at) { return !left.IsSwept(face, at); };
      const std::vector<VyrMathPoint> places = GetPlaces(ShellFront::FindCorners(run.support, *guide, run.side), true);
      PutTips(chains, {rays, places, distance, run.resolution, isFree, false});
    }
    // That of a ring ends nowhere inside the shell but behind holes.
    const auto areSound = [&](const VyrBody& wires) {
      return !guide->IsClosed() || front.GoesRoundHoles() || VyrCountEndsInside(&wires, run.support) == 0;
    };
    return TakeFront(run, front, chains, isNearer, areSound);
  } catch (const VyrError& error) {
    VyrRemoveLocated(error);
    return false;
  }
}

void DropHidden(VyrParallelRun& run) {
  const VyrWire* const guide = GetGuideToTrace(run);
  // Pieces of older models go on there.
  const bool isAsked = run.isTraced || run.IsAtLevel(VyrNewestKroLevel);
  if (!isAsked || !guide || (run.distanceTool->MeasuresInSpace() && !run.isAlongPlane)) return;
  const double distance = std::abs(run.greatestDistance), reach = ShellFront::kLongest * distance + run.resolution;
  if (!run.farRays)
    run.farRays = std::make_shared<const ShellRays>(run.support, NearFaces(run.support, reach).Find(guide));
  const HiddenStretches hidden(*run.farRays, run.support, *guide, run.side, distance);
  VyrBody* const seen = hidden.LeaveOut(*run.relimited, run.journal.get());
  if (!seen) return;
  run.factory->Remove(run.relimited);
  run.relimited = seen;
}

void TraceOpenCorners(VyrParallelRun& run) {
  const VyrWire* const guide = GetGuideToTrace(run);
  if (!guide || run.extrapolationTool->GetExtrapInfo() != VyrExtrapolTangency ||
      (run.distanceTool->MeasuresInSpace() && !VyrIsShellOnOnePlane(run.support))) {
    return;
  }
  try {
    if (!SpanFront(run, *guide, false)) return;
    const ShellFront& front = run.front->front;
    const auto crossesWire = [&](const VyrBody& line) { return CrossesWorkingWire(run, line.GetDomain(1)); };
    FrontWires left(run.support, front, std::abs(run.greatestDistance));
    const std::vector<FrontWires::Chain> chains = left.Find();
    if (RunsAlongFront(*run.relimited, front, chains, left.GetSlack())) return;
    // The front of a wire on a side without room runs out of it on the other one.
    const auto areSound = [&](const VyrBody& wires) {
      constexpr int kSteps = 10;
      return VyrCountEndsInside(&wires, run.support) <= VyrCountEndsInside(run.relimited, run.support) &&
             !(run.distanceTool->MeasuresInSpace() &&
               WirePlaces(guide).HasNearer(&wires, std::abs(run.greatestDistance) - left.GetSlack(), kSteps));
    };
    TakeFront(run, front, chains, crossesWire, areSound);
  } catch (const VyrError& error) {
    VyrRemoveLocated(error);
  }
}
