#include "VyrSkinMaker.h"

#include "TopoDebugTools.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFlatBorder.h"
#include "VyrGeoFactory.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrVertex.h"

VyrMathPoint VyrCurvePart::GetEnd(bool last) const {
  return curve->EvalPoint(last == (sense == 1) ? limits.GetHigh() : limits.GetLow());
}

void VyrWriteCurveParts(VyrKroStream& stream, const std::vector<VyrCurvePart>& parts) {
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvLimits> limits;
  std::vector<short> senses;
  for (const VyrCurvePart& part : parts) {
    curves.push_back(part.curve);
    limits.push_back(part.limits);
    senses.push_back(part.sense);
  }
  TopoDebugTools::WriteCurvesToStream(stream, static_cast<int>(parts.size()), curves.data(), limits.data(),
                                      senses.data());
}

VyrEdge* VyrMakeEdge(VyrBody* into, const VyrCurvePart& part, VyrVertex* start, VyrVertex* end) {
  VyrGeoFactory* const factory = into->GetFactory();
  const bool isEdgeCurve = part.curve->IsATypeOf(VyrEdgeCurve::kTypeId);
  VyrEdgeCurve* const curve = isEdgeCurve ? static_cast<VyrEdgeCurve*>(part.curve)
                                          : factory->CreateEdgeCurve({part.curve}, &part.limits, nullptr);
  const VyrCrvLimits limits = isEdgeCurve ? part.limits : curve->GetLimits();
  VyrEdge* const edge = into->CreateEdge(curve, part.sense);
  const bool runsUp = part.sense == 1;
  edge->AddBoundingCell(start, 1,
                        factory->CreatePointOnEdgeCurve(curve, curve, runsUp ? limits.GetLow() : limits.GetHigh()));
  edge->AddBoundingCell(end, -1,
                        factory->CreatePointOnEdgeCurve(curve, curve, runsUp ? limits.GetHigh() : limits.GetLow()));
  return edge;
}

// ---- Faces

void VyrSkinMaker::AddSurface(VyrSurface* surface, const VyrSurLimits& limits, const std::vector<Border>& holes) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  int pieces[2];
  for (const int k : {0, 1}) {
    const double period = surface->GetPeriod(k + 1);
    pieces[k] = period > 0 && high[k] - low[k] > period * (1 - 1e-9) ? 2 : 1;
  }
  const auto corner = [&](int i, int j) { return limits.GetParam(1.0 * i / pieces[0], 1.0 * j / pieces[1]); };
  for (int j = 0; j < pieces[1]; ++j) {
    for (int i = 0; i < pieces[0]; ++i) {
      const VyrSurParam corners[] = {corner(i, j), corner(i + 1, j), corner(i + 1, j + 1), corner(i, j + 1)};
      Border border;
      for (int k = 0; k < 4; ++k) {
        const VyrSurParam &from = corners[k], &to = corners[(k + 1) % 4];
        const VyrSurParam middle(0.5 * (from.GetU() + to.GetU()), 0.5 * (from.GetV() + to.GetV()), surface);
        const bool isPole =
            surface->GetDistance(from, middle) < tolerance_ && surface->GetDistance(middle, to) < tolerance_;
        if (isPole) continue;
        VyrPLine* const line = surface->GetFactory()->CreatePLine(surface, from, to);
        border.push_back({line, line->GetLimits()});
      }
      std::vector<Border> borders{border};
      std::copy_if(holes.begin(), holes.end(), std::back_inserter(borders), [&](const Border& hole) {
        const auto* const first = static_cast<const VyrPCurve*>(hole.front().curve);
        return VyrSurLimits(corners[0], corners[2]).IsContaining(first->EvalSurParam(hole.front().limits.GetLow()));
      });
      AddFace(surface, borders);
    }
  }
}

void VyrSkinMaker::AddFace(VyrSurface* surface, std::vector<Border> borders) {
  Face& face = faces_.emplace_back(Face{surface, {}});
  for (std::size_t i = 0; i < borders.size(); ++i) {
    CheckChain(borders[i]);
    TurnTowardsFace(surface, borders[i], i == 0);
    std::vector<Use>& loop = face.loops.emplace_back();
    for (const VyrCurvePart& part : borders[i]) loop.push_back(AddSide(part));
  }
}

void VyrSkinMaker::CheckChain(const Border& border) const {
  for (std::size_t i = 0; i < border.size(); ++i) {
    const VyrMathPoint next = border[(i + 1) % border.size()].GetEnd(false);
    if (border[i].GetEnd(true).DistanceTo(next) > tolerance_) throw VyrTopOpInError("TopOpInOpenBorder");
  }
}

void VyrSkinMaker::TurnTowardsFace(const VyrSurface* surface, Border& border, bool isOuter) {
  VyrFlatBorder flat(surface, 1);
  std::vector<VyrFlatBorder::Piece> pieces;
  for (const VyrCurvePart& part : border) {
    const double low = part.limits.GetLow().GetParam(), high = part.limits.GetHigh().GetParam();
    const auto* const curve = static_cast<const VyrPCurve*>(part.curve);
    pieces.push_back(part.sense == 1 ? VyrFlatBorder::Piece{curve, low, high} : VyrFlatBorder::Piece{curve, high, low});
  }
  flat.AddChain(pieces);
  const VyrFlatBorder::Chain& chain = flat.GetChains().front();
  if (chain.turns[0] || chain.turns[1] || (chain.area > 0) == isOuter) return;
  std::reverse(border.begin(), border.end());
  for (VyrCurvePart& part : border) part.sense = static_cast<short>(-part.sense);
}

// ---- Cells

VyrVertex* VyrSkinMaker::RequireVertex(const VyrMathPoint& point) {
  VyrListPtrVyrVertex near;
  vertices_.RetrieveNeighbours(point, near);
  if (near.Size() == 0) {
    near.Append(into_->CreateVertex());
    vertices_.Insert(near[1], point);
  }
  return near[1];
}

VyrSkinMaker::Use VyrSkinMaker::AddSide(const VyrCurvePart& part) {
  VyrCrvParam half;
  half.SetParam(0.5, part.limits);
  const VyrMathPoint middle = part.curve->EvalPoint(half);
  VyrVertex* const start = RequireVertex(part.curve->EvalPoint(part.limits.GetLow()));
  VyrVertex* const end = RequireVertex(part.curve->EvalPoint(part.limits.GetHigh()));
  std::vector<int>& between = sidesBetween_[std::minmax(start->GetTag(), end->GetTag())];
  for (const int number : between) {
    Side& side = sides_[number];
    if (side.middle.DistanceTo(middle) > tolerance_) continue;
    const short sense = side.start == start ? 1 : -1;
    side.curves.Append(part.curve);
    side.limits.push_back(part.limits);
    side.senses.push_back(sense);
    return {number, static_cast<short>(sense * part.sense), part.curve};
  }
  between.push_back(static_cast<int>(sides_.size()));
  sides_.push_back({start, end, middle, {part.curve}, {part.limits}, {1}});
  return {static_cast<int>(sides_.size()) - 1, part.sense, part.curve};
}

void VyrSkinMaker::MakeEdge(Side& side) const {
  VyrEdgeCurve* const curve = into_->GetFactory()->CreateEdgeCurve(side.curves, side.limits.data(), side.senses.data());
  side.edge = VyrMakeEdge(into_, {curve, curve->GetLimits()}, side.start, side.end);
}

VyrFace* VyrSkinMaker::MakeFace(const Face& face) const {
  VyrFace* const made = into_->CreateFace(face.surface);
  for (std::size_t i = 0; i < face.loops.size(); ++i) {
    VyrLoop* const loop = into_->CreateLoop(i == 0 ? 1 : -1);
    made->AddDomain(loop);
    for (const Use& use : face.loops[i]) loop->AddCell(sides_[use.side].edge, use.sense, 0, use.curve);
  }
  return made;
}

VyrShell* VyrSkinMaker::MakeShell() {
  for (Side& side : sides_) MakeEdge(side);
  VyrShell* const shell = into_->CreateShell();
  for (const Face& face : faces_) shell->AddCell(MakeFace(face));
  return shell;
}

VyrCurve* VyrSkinMaker::GetSource(const VyrCell* edge) const {
  const auto side = std::find_if(sides_.begin(), sides_.end(), [&](const Side& it) { return it.edge == edge; });
  return side == sides_.end() ? nullptr : side->curves[1];
}
