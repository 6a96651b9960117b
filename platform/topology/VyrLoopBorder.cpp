/*
 * Walks a loop once and records each use with its cell, p-curve, side and the number of its piece,
 * a piece being a p-curve with its range. The pieces go as one chain into the flat border of the
 * face, or stay here for a loop inside it; GetUse joins record and piece again. IsOf compares a
 * loop with these records directly, while Sign boils tags, parameters and gaps down to one number.
 * Boxes in space are built at the first question about them and kept.
 */
#include "VyrLoopBorder.h"

#include <bit>
#include <utility>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrLoop.h"
#include "VyrPCurve.h"
#include "VyrSignature.h"
#include "VyrVertex.h"

namespace {
short GetSide(const VyrUse& use, short location) {
  return location == 2 ? 2 : use.sense == -1 ? -1 : 1;
}
}  // namespace

std::pair<VyrMathPoint2D, VyrMathVector2D> VyrBorderUse::FindWayInward(int orientation) const {
  VyrCrvParam middle;
  middle.SetParam(0.5, start, end);
  VyrPCrvEvalLocal at;
  pcurve->EvalUVAt(middle.GetParam(), 1, at);
  // The tangent turned a quarter to the left, (x, y) to (-y, x). Left changes sides when the use
  // runs against the parameter, and again for orientation -1: tangent (2, 0) gives (0, 1) from 0
  // to 1, but (0, -1) from 1 to 0.
  VyrMathVector2D inward(-at.d1.GetY(), at.d1.GetX());
  if (inward.Normalize() == 0) return {at.uv, {0, 0}};
  return {at.uv, inward * ((start < end ? 1 : -1) * orientation)};
}

VyrLoopBorder::VyrLoopBorder(const VyrFace* face, const VyrLoop* loop, short location, VyrFlatBorder& flat)
    : signature_(Sign(*loop)) {
  std::vector<VyrFlatBorder::Piece> pieces;
  uses_.reserve(loop->GetNbCells());
  for (const VyrUse& use : loop->GetUses()) {
    if (use.held->GetDimension() == 0) {
      // The null p-curve is what GetUse and IsOf later tell a lone vertex by; its piece number 0
      // means nothing.
      uses_.push_back({static_cast<VyrVertex*>(use.held), nullptr, 0, 0});
      continue;
    }
    auto* const edge = static_cast<VyrEdge*>(use.held);
    VyrCrvParam start, end;
    VyrPCurve* const pcurve = edge->GetPCurve(*face, use, nullptr, &start, &end);
    if (!pcurve) {
      VyrTopOpIntError error(15, "TopOpIntEdgeWithoutPCurve");
      error.SetNLSParameters(2, std::to_string(edge->GetTag()).c_str(), std::to_string(face->GetTag()).c_str());
      throw error;
    }
    // Against the edge the range is turned round, say 0 to 5 into 5 to 0; FindWayInward reads the
    // direction from this order.
    if (use.sense == -1) std::swap(start, end);
    gap_ = std::max(gap_, edge->GetCurve()->GetGap());
    // Taken before the piece is appended, and vertices take none: edge, vertex, edge get pieces 0,
    // none, 1.
    uses_.push_back({edge, pcurve, static_cast<int>(pieces.size()), GetSide(use, location)});
    pieces.push_back({pcurve, start.GetParam(), end.GetParam()});
  }
  if (location == 2) {
    inner_ = std::move(pieces);
  } else if (!pieces.empty()) {
    flat.AddChain(std::move(pieces));
    // The pieces have been moved away, so GetUse reads them from the chain just added, the last
    // one.
    chain_ = flat.GetChains().back();
  }
}

// Edge by edge: tags, since addresses are given again, and parameters.
std::uint64_t VyrLoopBorder::Sign(const VyrLoop& loop) {
  VyrSignature signature;
  const auto add = [&](const VyrGeometry* object, double start, double end) {
    signature.Add(object ? object->GetTag() : 0);
    signature.Add(std::bit_cast<std::uint64_t>(start));
    signature.Add(std::bit_cast<std::uint64_t>(end));
  };
  for (const VyrUse& use : loop.GetUses()) {
    // A vertex signs with curve, parameters and gap as 0, but still with its own tag.
    const auto* const edge = use.held->GetDimension() == 1 ? static_cast<const VyrEdge*>(use.held) : nullptr;
    const VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
    VyrCrvParam start(0, curve), end(0, curve);
    if (curve) edge->GetEndParams(start, end);
    add(use.GetLink(), start.GetParam(), end.GetParam());
    add(curve, use.sense, curve ? curve->GetGap() : 0);
    signature.Add(use.held->GetTag());
  }
  return signature.Get();
}

bool VyrLoopBorder::IsOf(const VyrLoop& loop, short location) const {
  // Equal counts first, so that the walk below cannot pass the end of the records.
  if (loop.GetNbCells() != static_cast<int>(uses_.size())) return false;
  auto own = uses_.begin();
  for (const VyrUse& use : loop.GetUses()) {
    if (own->cell != use.held || own->pcurve != use.GetLink()) return false;
    // Vertices are left out: they were recorded with side 0, which GetSide does not return.
    if (own->pcurve && own->side != GetSide(use, location)) return false;
    ++own;
  }
  return true;
}

VyrBorderUse VyrLoopBorder::GetUse(std::size_t number) const {
  const Use& own = uses_[number];
  VyrBorderUse use;
  if (!own.pcurve) {
    use.vertex = static_cast<VyrVertex*>(own.cell);
    return use;
  }
  const VyrFlatBorder::Piece& piece = (chain_ ? chain_->GetPieces() : inner_)[own.piece];
  use.edge = static_cast<VyrEdge*>(own.cell);
  use.side = own.side;
  use.pcurve = own.pcurve;
  use.start = {piece.from, own.pcurve};
  use.end = {piece.to, own.pcurve};
  use.shift = piece.shift;
  return use;
}

void VyrLoopBorder::AddUsesNear(const VyrMathBox& box, double tolerance, int first, std::vector<int>& near) const {
  const Boxes& boxes = GetBoxes();
  if (boxes.uses.empty()) {
    for (const int use : boxes.tree.Find(box, tolerance)) near.push_back(first + use);
  }
  for (std::size_t i = 0; i < boxes.uses.size(); ++i) {
    if (boxes.uses[i].IsIntersecting(box, tolerance)) near.push_back(first + static_cast<int>(i));
  }
}

const VyrLoopBorder::Boxes& VyrLoopBorder::GetBoxes() const {
  if (boxes_) return *boxes_;
  auto boxes = std::make_unique<Boxes>();
  boxes->uses.resize(uses_.size());
  for (std::size_t i = 0; i < uses_.size(); ++i) {
    uses_[i].cell->GetBoundingBox(boxes->uses[i]);
    boxes->whole.AddInside(boxes->uses[i]);
  }
  constexpr std::size_t kFew = 16;
  // From 17 uses on the boxes move into the tree and leave the list empty, by which AddUsesNear
  // chooses between the two.
  if (uses_.size() > kFew) boxes->tree = VyrBoxTree(std::exchange(boxes->uses, {}));
  // Stored only when complete: if a bounding box throws, the next call starts afresh.
  boxes_ = std::move(boxes);
  return *boxes_;
}
