/*
 * Gives chosen border edges the curves of their masters and lets the edges around them meet the
 * new borders. Run first makes targets, which hold a new curve with its sense and end parameters,
 * and leaves the edges alone. It then moves ends at the corners, drops targets whose corners tear,
 * and repeats this until none does. Apply changes the edges after that. Targets in replaced_ have
 * a master, while those in neighbours_ keep their old curve and at most get new ends.
 */
#include "VyrBorderTransfer.h"

#include "VyrAs.h"
#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSurface.h"
#include "VyrVertex.h"
#include "VyrWiden.h"

VyrMathPoint VyrBorderTransfer::Target::GetPoint(int end) const {
  return curve->EvalPoint(ends[end]);
}

VyrBorderTransfer::VyrBorderTransfer(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     const VyrListPtrVyrBody& bodies, double tolerance)
    : factory_(factory),
      configuration_(configuration),
      links_(bodies),
      tolerance_(tolerance),
      resolution_(factory->GetResolution()) {}

VyrBorderTransfer::~VyrBorderTransfer() {
  for (VyrCurve* const curve : made_) {
    // Curves that Apply has put on edges are in use by now and stay.
    if (!curve->IsUsed()) factory_->Remove(curve);
  }
}

// The cast is not checked, so Cell must be the kind that the given cell bounds: a face for an
// edge, an edge for a vertex. A cell without entry gives an empty list.
template <class Cell>
VyrListPtr<Cell> VyrBorderTransfer::GetBounded(const VyrCell* cell) {
  VyrListPtr<Cell> cells;
  if (const VyrRawCollPV* const bounded = links_.GetUpwardCells()->Find(cell)) {
    for (void* const one : *bounded) cells.AppendIfAbsent(static_cast<Cell*>(one));
  }
  return cells;
}

void VyrBorderTransfer::Run(const VyrAssocTable<VyrBorderMasters::Choice, VyrEdge>& choices) {
  for (const auto [edge, choice] : choices) {
    Target target;
    if (MakeCurve(choice, target)) replaced_.Insert(edge, target);
  }
  // What a torn corner keeps back moves the corners beside it.
  for (bool isTorn = true; isTorn;) {
    PlaceEnds();
    VyrListPtrVyrEdge torn;
    for (const auto [edge, target] : replaced_) {
      if (IsTorn(edge->GetStartVertex()) || IsTorn(edge->GetEndVertex())) torn.Append(edge);
    }
    // Removal waits until the walk through the table is over. Each further round has at least one
    // target less, so the rounds come to an end.
    for (const VyrEdge* const edge : torn) replaced_.Remove(edge);
    isTorn = torn.Size() > 0;
  }
  Apply();
}

// ---- New curves

bool VyrBorderTransfer::MakeCurve(const VyrBorderMasters::Choice& choice, Target& target) {
  const VyrTBHCoincidence::Side &own = choice.GetOwn(), &master = choice.GetMaster();
  auto* const curve = VyrAs<VyrPCurve>(master.curve);
  const VyrListPtrVyrFace faces = GetBounded<VyrFace>(own.edge), masterFaces = GetBounded<VyrFace>(master.edge);
  // The edge and its master must each bound exactly one face; Apply counts on this when it takes
  // the first face of the edge.
  if (!curve || faces.Size() != 1 || masterFaces.Size() != 1 || EndsAtPole(own.edge, faces[1])) return false;
  // The surfaces grow before the projection, since the new border may lie a little outside the old
  // face.
  for (const VyrFace* const face : {faces[1], masterFaces[1]}) face->GetSurface()->Extend(GetRoom(face));
  VyrCrvLimits limits = Widen(*curve, master.limits);
  curve->Extend(limits);
  limits.SetToIntersection(curve->GetLimits());
  target.master = curve;
  target.onFace = MakeImage(curve, limits, faces[1]);
  if (!target.onFace) return false;
  // A curve shared with the master is not ours and must stay out of the list that the destructor
  // clears.
  if (target.onFace != curve) made_.Append(target.onFace);
  target.curve =
      target.onFace == curve
          ? factory_->CreateEdgeCurve({curve}, &limits)
          : factory_->CreateEdgeCurve({curve, target.onFace}, std::array{limits, target.onFace->GetLimits()}.data());
  if (!target.curve) return false;
  made_.Append(target.curve);
  const int sense = choice.coincidence->sense;
  target.sense = static_cast<short>(master.sense * sense);
  for (const int end : {0, 1}) {
    // With sense -1 the edge runs against its master, so its end 0 is found at the master's end 1.
    // A master sense of -1 then gives a target sense of 1.
    const int masterEnd = sense == 1 ? end : 1 - end;
    // Where the coincidence reaches an end of the master, the parameter of that end is taken
    // instead of the limit of the coincidence, so that both borders stop at one point.
    const VyrCrvParam at = master.reaches[masterEnd] ? master.GetParamOfEnd(masterEnd) : master.GetLimit(masterEnd);
    target.ends[end] = target.curve->ConvertParam(at, target.curve);
  }
  return true;
}

// Parameters turn round there: a border that moves a little runs past it, and misses its neighbours on the face.
bool VyrBorderTransfer::EndsAtPole(VyrEdge* edge, const VyrFace* face) const {
  VyrCrvParam start, end;
  const VyrPCurve* const curve = edge->GetPCurve(face, 2, nullptr, &start, &end);
  if (!curve) return false;
  const VyrSurface& surface = *face->GetSurface();
  const VyrSurLimits limits = surface.GetLimits();
  const double size[] = {limits.GetHigh().GetU() - limits.GetLow().GetU(),
                         limits.GetHigh().GetV() - limits.GetLow().GetV()};
  VyrMathVector middle[2];
  surface.EvalFirstDerivatives(surface.GetDefaultParam(), middle[0], middle[1]);
  for (const VyrCrvParam& at : {start, end}) {
    VyrMathVector there[2];
    surface.EvalFirstDerivatives(curve->EvalSurParam(at), there[0], there[1]);
    for (const int k : {0, 1}) {
      // Compares the length of the whole parameter range at this point with a circle of radius
      // GetReach(). On a sphere with a full turn of angles this holds closer to the pole axis than
      // that radius. The second test spares surfaces that are as narrow in the middle, such as a
      // thin cylinder.
      const bool isNarrow = there[k].Norm() * size[k] < Vyr2PI * GetReach();
      if (isNarrow && there[k].Norm() < middle[k].Norm() / 2) return true;
    }
  }
  return false;
}

// The master's curve itself on a common surface. The limits become those of the image.
VyrPCurve* VyrBorderTransfer::MakeImage(VyrPCurve* master, VyrCrvLimits& limits, VyrFace* face) {
  VyrSurface* const surface = face->GetSurface();
  if (master->GetSurface() == surface) return master;
  const std::unique_ptr<VyrProjectionCrvSur> projection(
      VyrCreateProjection(factory_, configuration_, master, limits, surface, GetRoom(face)));
  projection->SetLayDownMode(1);
  projection->SetTolerance(2 * tolerance_);
  projection->Run();
  projection->BeginningCurve();
  while (projection->NextCurve()) {
    VyrCrvParam start, end;
    projection->GetCurveParams(1, start, end);
    const VyrCrvLimits reached(start, end);
    // The limits were widened by the reach before, so a piece may fall short by as much at either
    // end. With limits 0 to 10, unit speed and a reach of 0.2, a piece from 0.1 to 9.9 will do,
    // and one that begins at 0.5 will not.
    if (!Widen(*master, reached).IsContaining(limits)) continue;
    limits = reached;
    return projection->GetPCurve();
  }
  return nullptr;
}

// The limits of a face with room for borders that have to go a little beyond it.
VyrSurLimits VyrBorderTransfer::GetRoom(const VyrFace* face) const {
  VyrSurLimits around;
  face->GetParamLimits(around);
  const VyrSurface& surface = *face->GetSurface();
  VyrMathVector du, dv;
  surface.EvalFirstDerivatives(around.GetParam(0.5, 0.5), du, dv);
  // The speed at the middle of the face turns the reach into parameters: a reach of 0.2 at speed 2
  // gives 0.1.
  const double u = GetReach() / du.Norm(), v = GetReach() / dv.Norm();
  const VyrSurParam low = around.GetLow(), high = around.GetHigh();
  around = VyrWiden(surface, around);
  around.AddInside(VyrSurParam(low.GetU() - u, low.GetV() - v));
  around.AddInside(VyrSurParam(high.GetU() + u, high.GetV() + v));
  return around;
}

VyrCrvLimits VyrBorderTransfer::Widen(const VyrCurve& curve, const VyrCrvLimits& limits) const {
  const auto move = [&](VyrCrvParam at, int way) {
    // Each end is moved by its own speed, since a curve may run faster at one end than at the
    // other.
    at.SetParam(at.GetParam() + way * GetReach() / curve.EvalFirstDerivative(at).Norm());
    return at;
  };
  return {move(limits.GetLow(), -1), move(limits.GetHigh(), 1)};
}

// ---- Corners

void VyrBorderTransfer::PlaceEnds() {
  // The neighbours are built anew in each round, because an edge whose target was dropped is now
  // an ordinary neighbour with its old curve.
  neighbours_.RemoveAll();
  VyrHashTable<VyrVertex> corners;
  for (const auto [edge, target] : replaced_) {
    corners.Insert(edge->GetStartVertex());
    corners.Insert(edge->GetEndVertex());
  }
  for (VyrVertex* const corner : corners) {
    const VyrListPtrVyrEdge edges = GetBounded<VyrEdge>(corner);
    for (int i = 1; i <= edges.Size(); ++i) {
      for (int j = i + 1; j <= edges.Size(); ++j) {
        // Two edges that both keep their curves need no new meeting point.
        if (!replaced_.Find(edges[i]) && !replaced_.Find(edges[j])) continue;
        const VyrListPtrVyrFace others = GetBounded<VyrFace>(edges[j]);
        for (VyrFace* const face : GetBounded<VyrFace>(edges[i])) {
          if (others.Locate(face)) LetMeet(corner, face, edges[i], edges[j]);
        }
      }
    }
  }
}

VyrBorderTransfer::Target& VyrBorderTransfer::GetOrCreateTarget(VyrEdge* edge) {
  if (Target* const known = replaced_.Find(edge)) return *known;
  if (Target* const known = neighbours_.Find(edge)) return *known;
  Target& own = neighbours_[edge];
  own.curve = edge->GetCurve(&own.sense);
  edge->GetEndParams(own.ends[0], own.ends[1]);
  return own;
}

void VyrBorderTransfer::LetMeet(VyrVertex* vertex, VyrFace* face, VyrEdge* first, VyrEdge* second) {
  // Both targets exist before their addresses are taken, in case the second insertion moves the
  // first entry.
  GetOrCreateTarget(first), GetOrCreateTarget(second);
  VyrEdge* const edges[2] = {first, second};
  Target* const targets[2] = {&GetOrCreateTarget(first), &GetOrCreateTarget(second)};
  const int ends[2] = {first->GetStartVertex() == vertex ? 0 : 1, second->GetStartVertex() == vertex ? 0 : 1};
  if (targets[0]->master && targets[0]->master == targets[1]->master) {
    // A closed curve comes to one of its corners twice.
    const VyrEdgeCurve* const curve = targets[1]->curve;
    // Two edges on one curve have no single crossing, so the second end slides to the foot of the
    // first one's point. Both edges are replaced, and Apply sets their ends anyway, so isMoved is
    // not needed.
    VyrCrvParam& at = targets[1]->ends[ends[1]];
    const VyrCrvLimits limits = curve->GetLimits();
    at.SetParam(VyrFindFoot(VyrGetEvaluator(*curve), targets[0]->GetPoint(ends[0]), curve->ReadParam(at),
                            curve->ReadParam(limits.GetLow()), curve->ReadParam(limits.GetHigh())));
    return;
  }
  if (targets[0]->GetPoint(ends[0]).DistanceTo(targets[1]->GetPoint(ends[1])) <= resolution_) return;

  VyrPCurve* curves[2];
  VyrCrvLimits near[2];
  for (const int k : {0, 1}) {
    const VyrCrvParam at = targets[k]->ends[ends[k]];
    near[k] = Widen(*targets[k]->curve, {at, at});
    // A kept edge may have to grow to reach the new border. A new curve was made with room at its
    // ends and is used as it is.
    if (!targets[k]->master) targets[k]->curve->Extend(near[k]);
    near[k].SetToIntersection(targets[k]->curve->GetLimits());
    curves[k] = targets[k]->master ? targets[k]->onFace : edges[k]->GetPCurve(face);
    near[k] = targets[k]->curve->ConvertLimits(near[k], curves[k]);
  }
  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(factory_, configuration_, curves[0], curves[1]));
  for (const int k : {0, 1}) crossing->SetLimits(near[k], k + 1);
  crossing->Run();
  // Without a crossing the ends stay where they are, and IsTorn judges the gap that remains.
  if (crossing->GetNumberOfPoints() == 0) return;
  crossing->BeginningPoint();
  for (const int k : {0, 1}) {
    targets[k]->ends[ends[k]] = targets[k]->curve->ConvertParam(crossing->GetCurveParam(k + 1), targets[k]->curve);
    targets[k]->isMoved[ends[k]] = true;
  }
}

// The ends that meet at a corner lie farther apart than before, by more than the new curves lie off their faces.
bool VyrBorderTransfer::IsTorn(VyrVertex* vertex) {
  std::vector<VyrMathPoint> before, now;
  double allowed = resolution_;
  for (VyrEdge* const edge : GetBounded<VyrEdge>(vertex)) {
    const Target& target = GetOrCreateTarget(edge);
    const int end = edge->GetStartVertex() == vertex ? 0 : 1;
    VyrCrvParam own[2];
    edge->GetEndParams(own[0], own[1]);
    before.push_back(edge->GetCurve()->EvalPoint(own[end]));
    now.push_back(target.GetPoint(end));
    if (target.master) allowed = std::max(allowed, resolution_ + target.curve->GetGap());
  }
  const auto getSpread = [](const std::vector<VyrMathPoint>& points) {
    double spread = 0;
    for (const VyrMathPoint& a : points) {
      for (const VyrMathPoint& b : points) spread = std::max(spread, a.DistanceTo(b));
    }
    return spread;
  };
  // Measured against the old spread, so that a corner that was open before is not blamed on the
  // new curves. With an old spread of 0.001, a resolution of 0.001 and a gap of 0.002, a corner is
  // torn above 0.004.
  return getSpread(now) > getSpread(before) + allowed;
}

// ---- Change

void VyrBorderTransfer::Apply() {
  const auto makePoint = [&](const Target& target, int end) {
    return factory_->CreatePointOnEdgeCurve(target.curve, target.curve, target.ends[end]);
  };
  for (const auto [edge, target] : replaced_) {
    edge->SetCurve(target.curve, target.sense, makePoint(target, 0), makePoint(target, 1));
    edge->SetPCurve(GetBounded<VyrFace>(edge)[1], target.onFace);
  }
  for (const auto [edge, target] : neighbours_) {
    for (const int end : {0, 1}) {
      // A neighbour keeps its curve and gets a new point just where LetMeet moved it. The start is
      // side 1, the end side -1.
      if (target.isMoved[end]) edge->SetEndPoint(end == 0 ? 1 : -1, makePoint(target, end));
    }
  }
}
