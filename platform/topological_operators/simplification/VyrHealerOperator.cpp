/*
 * Works out what is wrong with a raw wire, then mends it in a duplicate of its carrier body.
 * WireFaults only reads the wire and records which vertices should become one, which edges are too
 * short to keep and where the wire is interrupted. WireHealer then copies the carrier into healed_
 * and applies these findings to the copy in a fixed order: merge vertices, remove short edges,
 * cut. The findings are positions in the input wire, so the copy has to list its edges in the same
 * order.
 */
#include "VyrHealerOperator.h"

#include <algorithm>
#include <vector>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"

namespace {

// What is wrong with a raw wire. Positions count from 1.
class WireFaults {
public:
  WireFaults(const VyrWire& wire, double resolution) : wire_(wire), resolution_(resolution) {
    VyrVertex* const start = GetEnd(1, 1);
    VyrVertex* const end = GetEnd(wire.GetNbCells(), -1);
    // Set before anything is merged, because Merge asks ends_ which vertices must survive.
    ends_ = {start, end};
    isRound_ = start == end;
    FindShortEdges();
    for (int i = 1; i < wire.GetNbCells(); ++i) {
      VyrVertex *const before = GetEnd(i, -1), *const after = GetEnd(i + 1, 1);
      // The distance is tested first because Merge records the pair as soon as it succeeds. With a
      // resolution of 0.001, a gap of 0.0005 merges the two vertices and a gap of 0.002 becomes a
      // cut after edge i.
      if (before != after && (GetPlace(i, -1).DistanceTo(GetPlace(i + 1, 1)) > resolution || !Merge(before, after)))
        cuts_.Append(i);
    }
  }

  struct Merged {
    VyrVertex *kept, *gone;
  };
  const std::vector<Merged>& GetMerged() const { return merged_; }
  const VyrRawCollint& GetShortEdges() const { return shortEdges_; }
  // The wire does not go on after these edges.
  const VyrRawCollint& GetCuts() const { return cuts_; }
  // The last edge goes on in the first one.
  bool IsRound() const { return isRound_; }

private:
  VyrEdge* GetEdge(int i, short* sense = nullptr) const { return static_cast<VyrEdge*>(wire_.GetCell(i, sense)); }
  // Where the wire enters (1) or leaves (-1) an edge.
  VyrVertex* GetEnd(int i, short end) const {
    short sense = 1;
    const VyrEdge* const edge = GetEdge(i, &sense);
    // An edge used backwards (sense -1) is entered (1) at its end vertex, as the product is -1.
    return sense * end == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
  }
  VyrMathPoint GetPlace(int i, short end) const {
    short sense = 1;
    const VyrEdge* const edge = GetEdge(i, &sense);
    VyrCrvParam ends[2];
    edge->GetEndParams(ends[0], ends[1]);
    // Measured on the edge's curve and not at the vertex, so a gap between two curves shows.
    return edge->GetCurve()->EvalPoint(ends[sense * end == 1 ? 0 : 1]);
  }

  // A run of short edges goes only as far as the wire does not notice it, and one edge is always left.
  void FindShortEdges() {
    const int count = wire_.GetNbCells();
    double gone = 0;
    for (int i = 1; i <= count; ++i) {
      const double length = GetEdge(i)->GetLength();
      // Merge stands last because it records. With a resolution of 0.001 and three edges of
      // 0.0004, the first two go (0.0008 in all), the third would reach 0.0012, so it stays and
      // the sum starts again from 0.
      const bool isShort =
          gone + length < resolution_ && shortEdges_.Size() + 1 < count && Merge(GetEnd(i, 1), GetEnd(i, -1));
      gone = isShort ? gone + length : 0;
      if (isShort) shortEdges_.Append(i);
    }
  }

  VyrVertex* GetImage(VyrVertex* vertex) const {
    // One pass in order is enough: Merge records images only, so a kept vertex can go only in a
    // later entry. After {A, B} and {C, A}, B leads to A and then to C.
    for (const Merged& merged : merged_) {
      if (merged.gone == vertex) vertex = merged.kept;
    }
    return vertex;
  }
  // False for the two ends of the wire, which stay apart.
  bool Merge(VyrVertex* a, VyrVertex* b) {
    a = GetImage(a), b = GetImage(b);
    if (a == b) return true;
    // b is the one that goes, so an end of the wire is swapped into a.
    if (ends_.Locate(b)) std::swap(a, b);
    if (ends_.Locate(b)) return false;
    merged_.push_back({a, b});
    return true;
  }

  const VyrWire& wire_;
  const double resolution_;
  VyrListPtrVyrVertex ends_;
  bool isRound_;
  std::vector<Merged> merged_;
  // Both ascend; WireHealer relies on this when it removes from the back.
  VyrRawCollint shortEdges_, cuts_;
};

// Puts the runs between the cuts into wires of their own.
void CutWire(VyrBody* body, VyrDomain* wire, const VyrRawCollint& cuts, bool isRound) {
  std::vector<VyrWire*> pieces{body->CreateWire()};
  for (int i = 1; i <= wire->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const edge = wire->GetCell(i, &sense);
    pieces.back()->AddCell(edge, sense);
    // A cut after the last edge opens no piece, since that piece would be empty.
    if (i < wire->GetNbCells() && cuts.Locate(i)) pieces.push_back(body->CreateWire());
  }
  // With cuts after 2 and 4 of 5 edges the pieces are 1-2, 3-4 and 5; the last one takes over the
  // first and becomes 5-1-2.
  if (isRound) {
    VyrWire* const last = pieces.back();
    for (int i = 1; i <= pieces[0]->GetNbCells(); ++i) {
      short sense = 1;
      VyrCell* const edge = pieces[0]->GetCell(i, &sense);
      last->AddCell(edge, sense);
    }
    body->GetFactory()->Remove(pieces[0]);
    pieces.erase(pieces.begin());
  }
  for (VyrWire* const piece : pieces) body->AddDomain(piece, 3);
  // Last, when the pieces already hold the edges.
  body->RemoveDomain(wire, 1);
}

}  // namespace

VyrHealerOperator::VyrHealerOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* healed)
    : VyrTopOperator(factory, data), healed_(healed) {}

void VyrHealerOperator::WireHealer(VyrDomain* wire, VyrBody* carrier, VyrBody** healed) {
  const auto* const raw = VyrAs<VyrWire>(wire);
  // On missing input or an empty wire the caller's pointer stays as it was.
  if (VyrIsMissing({raw, carrier, healed, healed_}) || !raw->GetNbCells()) return;
  *healed = healed_;
  const WireFaults faults(*raw, GetFactory()->GetResolution());

  // Has to come before the duplicator runs, as the images of these vertices are merged afterwards.
  for (const WireFaults::Merged& merged : faults.GetMerged()) merged.gone->Touch(carrier);
  VyrSmartBodyDuplicator copies(GetFactory(), GetTopData(), carrier, healed_);
  copies.Run();
  VyrDomain* const clean = copies.GetImage(wire);

  VyrTopologicalOperator op(GetFactory(), GetTopData(), healed_);
  for (const WireFaults::Merged& merged : faults.GetMerged()) {
    op.MergeVertices(static_cast<VyrVertex*>(copies.GetImage(merged.kept)),
                     static_cast<VyrVertex*>(copies.GetImage(merged.gone)));
  }
  VyrRawCollint cuts = faults.GetCuts();
  // From the back, so that the positions still to come stay valid.
  for (int k = faults.GetShortEdges().Size(); k > 0; --k) {
    const int position = faults.GetShortEdges()[k];
    VyrCell* const edge = clean->GetCell(position);
    clean->RemoveCell(position);
    GetFactory()->Remove(edge, 1, GetJournal());
    // A cut after edge 3 becomes one after 2 when edge 3 or an earlier one goes. Two cuts may then
    // coincide, which counts as one in CutWire.
    for (int& cut : cuts) cut -= cut >= position;
  }
  if (cuts.Size()) CutWire(healed_, clean, cuts, faults.IsRound());
}
