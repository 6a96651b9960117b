#include "WireHealing.h"

#include <optional>

#include "AsWire.h"
#include "EvalAndDebug.h"
#include "FaceSupports.h"
#include "TopoErrors.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalInfo.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrSpatialHashTable.h"
#include "VyrTopData.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "WireUtilities.h"

namespace {

VyrEdge* EdgeAt(const VyrWire* wire, int i, short* orientation = nullptr) {
  return static_cast<VyrEdge*>(wire->GetCell(i, orientation));
}

// A free end of a wire, and where its vertex lies on the edge there.
struct WireEnd {
  VyrWire* wire;
  VyrVertex* vertex;
  VyrEdge* edge;
  bool isStart;
  std::optional<VyrMathPoint> place;
};

// The work that both forms share.
class WireHealer {
public:
  WireHealer(VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrDomain& wires, VyrKroJournalList* journal,
             VyrSoftwareConfiguration* configuration, VyrListPtrVyrDomain& removed, VyrListPtrVyrVertex& junctions,
             bool withFaceChanges)
      : factory_(factory),
        body_(body),
        wires_(wires),
        journal_(journal),
        configuration_(configuration),
        removed_(removed),
        junctions_(junctions),
        withFaceChanges_(withFaceChanges),
        tolerance_(factory->GetResolution()),
        data_(configuration, journal),
        op_(factory, &data_, body),
        edgeEnds_(tolerance_) {
    op_.SetReporting(true, true);
  }

  // Ends of the wires that lie together get one vertex.
  void MergeEnds(bool guardsMerges) {
    for (VyrDomain* domain : wires_) {
      VyrWire* wire = AsWire(domain);
      if (!CloseSingleEdge(wire)) continue;
      WireEnd own[2] = {GetEnd(wire, true), GetEnd(wire, false)};
      for (std::size_t k = 0; k < ends_.size(); ++k) {
        for (WireEnd& end : own) {
          if (ends_[k].vertex == end.vertex || !LieTogether(ends_[k], end)) continue;
          if (guardsMerges && FoldsRecordedWire(k, end)) continue;
          Merge(ends_[k].vertex, end.vertex);
          end.vertex = ends_[k].vertex;
        }
      }
      Record(wire);
    }
  }

  // The same, and edges move over to the wire that they go on from, so that the pieces of a contour become one wire.
  // What joins two wires may come after both. Where more than two edges meet, wires end whatever their order.
  void JoinEnds() {
    startsAtJunctions_ = true;
    FindJunctions();
    for (int count = 0; count != wires_.Size();) {
      count = wires_.Size();
      ends_.clear();
      JoinEndsOnce();
    }
    for (int i = 1; i <= wires_.Size();) {
      VyrWire* const wire = AsWire(wires_[i]);
      CloseSingleEdge(wire);
      if (!PartAtOwnEnd(wire)) ++i;
    }
  }

  // Vertices of different wires at one place are merged and the wires cut there, until nothing is left to merge.
  void MergeInnerVertices(bool keepsOldJunctions) {
    while (MergeOnce(keepsOldJunctions)) {
    }
  }

  void RemoveCollapsedEdges() {
    VyrListPtrVyrGeometry gone;
    for (VyrDomain* domain : wires_) {
      VyrWire* wire = AsWire(domain);
      for (int i = wire->GetNbCells(); i > 0; --i) {
        VyrEdge* edge = EdgeAt(wire, i);
        // A closed curve has one vertex too; only an edge without length has collapsed.
        if (edge->GetStartVertex() != edge->GetEndVertex() || edge->GetLength() > tolerance_) continue;
        gone.Append(edge);
        wire->RemoveCell(i);
      }
    }
    journal_->ReportDeletion(gone);
  }

  void RemoveDuplicates(bool dropsEmptyWires) {
    VyrListPtrVyrGeometry gone;
    for (int j = 1; j <= wires_.Size(); ++j) {
      VyrWire* wire = AsWire(wires_[j]);
      bool isDuplicate = dropsEmptyWires && wire->GetNbCells() == 0;
      for (int i = 1; i < j && !isDuplicate; ++i) {
        isDuplicate = wires_[i] && AreConfused(wire, AsWire(wires_[i]));
      }
      if (!isDuplicate) continue;
      for (int k = 1; k <= wire->GetNbCells(); ++k) gone.Append(EdgeAt(wire, k));
      removed_.Append(wire);
      wires_[j] = nullptr;
    }
    wires_.RemoveNulls();
    journal_->ReportDeletion(gone);
  }

private:
  // Records each vertex once for each edge that ends there.
  void FindJunctions() {
    for (VyrDomain* domain : wires_) {
      const VyrWire* wire = AsWire(domain);
      for (int i = 1; i <= wire->GetNbCells(); ++i) {
        for (VyrVertex* vertex : {EdgeAt(wire, i)->GetStartVertex(), EdgeAt(wire, i)->GetEndVertex()}) {
          if (vertex && vertex->GetPoint()) edgeEnds_.Insert(vertex, vertex->GetMathPoint());
        }
      }
    }
  }
  bool IsJunction(const VyrMathPoint& place) const {
    VyrListPtrVyrVertex near;
    edgeEnds_.RetrieveNeighbours(place, near);
    return near.Size() > 2;
  }

  void JoinEndsOnce() {
    for (VyrDomain*& domain : wires_) {
      VyrWire* wire = AsWire(domain);
      if (wire->GetNbCells() == 0 || !CloseSingleEdge(wire)) continue;
      WireEnd own[2] = {GetEnd(wire, true), GetEnd(wire, false)};
      for (std::size_t k = 0; k < ends_.size() && wire->GetNbCells(); ++k) {
        for (WireEnd& end : own) {
          while (TakeEdge(k, end)) own[0] = GetEnd(wire, true), own[1] = GetEnd(wire, false);
        }
      }
      if (wire->GetNbCells()) {
        Record(wire);
      } else {
        removed_.Append(wire);
        domain = nullptr;
      }
    }
    wires_.RemoveNulls();
  }

  void Merge(VyrVertex* kept, VyrVertex* gone) {
    op_.MergeVertices(kept, gone, 0, nullptr, nullptr);
    for (WireEnd& end : ends_) {
      if (end.vertex == gone) end.vertex = kept;
    }
  }

  // A single edge whose ends meet becomes a closed wire of two edges. False for a closed wire, which has no ends.
  bool CloseSingleEdge(VyrWire* wire) {
    VyrVertex *start = nullptr, *end = nullptr;
    wire->GetExtremities(start, end);
    const bool isSingle = wire->GetNbCells() == 1;
    if (isSingle && start != end && start && end) {
      VyrEdge* edge = EdgeAt(wire, 1);
      if (AreSameVerticesOnEdge(factory_, start, edge, end, edge, configuration_)) Merge(start, end);
    }
    if (!wire->IsClosed()) return true;
    if (isSingle) op_.SplitSingleEdgeWire(wire);
    return false;
  }

  std::optional<VyrMathPoint> Eval(VyrVertex* vertex, VyrEdge* edge) const {
    VyrMathPoint place;
    try {
      if (EvalOnCell(configuration_, vertex, edge, edge, kEvalPoint, &place, nullptr, 1)) return place;
    } catch (const VyrError&) {
      // The vertex has no place there: nothing to merge.
    }
    return std::nullopt;
  }

  // Without vertex for an empty wire.
  WireEnd GetEnd(VyrWire* wire, bool atStart) const {
    const int count = wire->GetNbCells();
    if (!count) return {wire, nullptr, nullptr, atStart, std::nullopt};
    VyrVertex *start = nullptr, *stop = nullptr;
    wire->GetExtremities(start, stop);
    VyrVertex* vertex = atStart ? start : stop;
    VyrEdge* edge = EdgeAt(wire, atStart ? 1 : count);
    return {wire, vertex, edge, atStart, vertex ? Eval(vertex, edge) : std::nullopt};
  }

  bool LieTogether(const WireEnd& a, const WireEnd& b) const {
    return a.place && b.place && a.place->DistanceTo(*b.place) < tolerance_;
  }

  // The recorded wire is one short edge with both ends at this place: merging would close it on itself.
  bool FoldsRecordedWire(std::size_t k, const WireEnd& end) const {
    const WireEnd& other = ends_[k ^ 1];  // ends stand in pairs
    if (other.edge != ends_[k].edge || other.vertex == end.vertex || !LieTogether(other, end)) return false;
    VyrKroOutput::GetOut() << "KPW--BadMergeDetected\n";
    return true;
  }

  void Record(VyrWire* wire) {
    const WireEnd start = GetEnd(wire, true), end = GetEnd(wire, false);
    if (!start.vertex || !end.vertex) {
      VyrKronull();
      return;
    }
    ends_.push_back(start);
    ends_.push_back(end);
  }

  // Moves the first or last edge of a wire to a recorded end that it goes on from.
  bool TakeEdge(std::size_t k, const WireEnd& own) {
    WireEnd& end = ends_[k];
    if (!own.vertex || (end.vertex != own.vertex && !LieTogether(end, own)) || end.wire->IsClosed() ||
        (own.place && IsJunction(*own.place)) ||
        AreReflectLineEdgesConfused(configuration_, end.edge, own.edge, tolerance_)) {
      return false;
    }
    if (end.vertex != own.vertex) Merge(end.vertex, own.vertex);
    VyrVertex* free = own.edge->GetStartVertex() == end.vertex ? own.edge->GetEndVertex() : own.edge->GetStartVertex();
    short orientation = 1;
    const int position = own.wire->GetPosition(own.edge, &orientation);
    // The edge keeps its way along the contour: it turns when it joins the same kind of end that it came from.
    const short turned = end.isStart == own.isStart ? short(-orientation) : orientation;
    own.wire->RemoveCell(position);
    end.wire->AddCell(own.edge, turned, end.isStart ? 1 : 0);
    end.vertex = free;
    end.edge = own.edge;
    end.place = Eval(free, own.edge);
    CloseContour(k);
    return true;
  }

  // The last piece of a contour meets the other end of its wire too.
  void CloseContour(std::size_t k) {
    const WireEnd &end = ends_[k], &other = ends_[k ^ 1];
    if (end.vertex != other.vertex && LieTogether(other, end)) Merge(other.vertex, end.vertex);
  }

  // A joined wire may end on a vertex that it has passed: its pieces take its place then.
  bool PartAtOwnEnd(VyrWire* wire) {
    const int count = wire->GetNbCells();
    const auto hasLength = [&](int from, int to) {
      while (from < to && EdgeAt(wire, from + 1)->GetLength() <= tolerance_) ++from;
      return from < to;
    };
    for (const bool atStart : {true, false}) {
      const WireEnd end = GetEnd(wire, atStart);
      for (int i = 1; end.place && i < count; ++i) {
        VyrVertex* const passed = wire->GetVertex(i);
        if (passed == end.vertex || passed->GetMathPoint().DistanceTo(*end.place) >= tolerance_) continue;
        if (!hasLength(0, i) || !hasLength(i, count)) continue;
        Part(wire, passed);
        Merge(passed, end.vertex);
        return true;
      }
    }
    return false;
  }

  bool MergeOnce(bool keepsOldJunctions) {
    VyrListPtrVyrVertex vertices;
    VyrListPtrVyrWire owners;
    if (!keepsOldJunctions) junctions_.RemoveAll();
    GetAllVerticesFromWires(wires_, vertices, owners, junctions_);
    if (!keepsOldJunctions) junctions_.RemoveDuplicates();
    if (withFaceChanges_) AddFaceChanges();
    VyrSpatialHashTable<VyrVertex> places(tolerance_);
    for (VyrVertex* vertex : vertices) {
      if (vertex->GetPoint()) places.Insert(vertex, vertex->GetMathPoint());
    }
    bool isMerged = false;
    for (int i = 1; i <= vertices.Size(); ++i) {
      VyrVertex* vertex = vertices[i];
      VyrWire* wire = owners[i];
      if (!vertex || StandsAlone(vertex, places) || removed_.Locate(wire)) continue;
      if (!wires_.Locate(wire)) throw BadInput();
      VyrWire* otherWire = nullptr;
      VyrVertex* otherVertex = nullptr;
      if (!ShouldMergeVertexInWire(configuration_, body_, wires_, wire, vertex, tolerance_, otherWire, otherVertex,
                                   factory_)) {
        continue;
      }
      const int place = vertices.Locate(otherVertex);
      if (!otherWire || !place) throw BadInput();
      junctions_.Remove(otherVertex);
      junctions_.AppendIfAbsent(vertex);
      Merge(vertex, otherVertex);
      vertices[place] = nullptr;
      isMerged = true;
      Split(wire, vertex);
      Split(otherWire, vertex);
    }
    return isMerged;
  }

  // No other vertex is near enough to be merged. Older levels compare places on the edges, which may lie elsewhere.
  bool StandsAlone(const VyrVertex* vertex, const VyrSpatialHashTable<VyrVertex>& places) const {
    if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_IncludeEndNuplet_ConfusionSurfaces) || !vertex->GetPoint())
      return false;
    VyrListPtrVyrVertex near;
    places.RetrieveNeighbours(vertex->GetMathPoint(), near);
    return near.Size() < 2;
  }

  void Split(VyrWire* wire, VyrVertex* vertex) {
    // One junction does not part a closed wire: it may as well start there.
    if (startsAtJunctions_ && wire->IsClosed() && !junctions_.Locate(wire->GetVertex(0))) wire->SetStartVertex(vertex);
    Part(wire, vertex);
  }

  void Part(VyrWire* wire, VyrVertex* vertex) {
    VyrListPtrVyrDomain pieces;
    if (!SplitWireWithVertex(body_, factory_, configuration_, wire, vertex, pieces)) return;
    if (!wires_.Remove(wire)) throw BadInput();
    removed_.Append(wire);
    wires_.Append(pieces);
  }

  bool AreConfused(const VyrWire* a, const VyrWire* b) const {
    if (a->GetNbCells() != b->GetNbCells()) return false;
    for (int k = 1; k <= a->GetNbCells(); ++k) {
      if (!AreReflectLineEdgesConfused(configuration_, EdgeAt(a, k), EdgeAt(b, k), tolerance_)) return false;
    }
    return true;
  }

  // What the journal says of an edge: the face that it was made from, and a number.
  struct Source {
    VyrGeometry* face = nullptr;
    const VyrKroJournalInfo* info = nullptr;

    Source(const VyrKroJournalList& journal, VyrEdge* edge) {
      VyrListPtrVyrKroJournal reports;
      journal.SearchReportsAbout(edge, reports);
      for (VyrKroJournal* report : reports) {
        const VyrKroJournalItem* item = report->GetItem();
        if (!item) continue;
        VyrListPtrVyrGeometry firsts, lasts;
        item->GetFirstObjs(firsts);
        item->GetLastObjs(lasts);
        if (lasts.Size() == 1 && lasts[1] == edge) info = item->GetAssociatedInfo();
        if (firsts.Size() == 1 && firsts[1] && firsts[1]->IsATypeOf(VyrFace::kTypeId)) face = firsts[1];
      }
    }
    bool DiffersOnFace(const Source& other) const {
      return face && face == other.face && info && other.info && info->GetNumber() != other.info->GetNumber();
    }
  };

  void AddFaceChanges() {
    for (VyrDomain* domain : wires_) {
      const VyrWire* wire = AsWire(domain);
      for (int i = 2; i <= wire->GetNbCells(); ++i) {
        VyrEdge *previous = EdgeAt(wire, i - 1), *edge = EdgeAt(wire, i);
        if (!Source(*journal_, edge).DiffersOnFace(Source(*journal_, previous))) continue;
        for (VyrVertex* vertex : {edge->GetStartVertex(), edge->GetEndVertex()}) {
          if (vertex != previous->GetStartVertex() && vertex != previous->GetEndVertex()) continue;
          junctions_.Append(vertex);
          break;
        }
      }
    }
  }

  VyrGeoFactory* factory_;
  VyrBody* body_;
  VyrListPtrVyrDomain& wires_;
  VyrKroJournalList* journal_;
  VyrSoftwareConfiguration* configuration_;
  VyrListPtrVyrDomain& removed_;
  VyrListPtrVyrVertex& junctions_;
  bool withFaceChanges_;
  double tolerance_;
  VyrTopData data_;
  VyrTopologicalOperator op_;
  std::vector<WireEnd> ends_;  // of the wires that were examined before
  VyrSpatialHashTable<VyrVertex> edgeEnds_;
  bool startsAtJunctions_ = false;
};

bool AreGiven(VyrGeoFactory* factory, VyrBody* body, VyrKroJournalList* journal,
              VyrSoftwareConfiguration* configuration) {
  if (factory && body && journal && configuration) return true;
  VyrKronull();
  return false;
}

}  // namespace

void HealWireTopology(VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrDomain& wires, VyrKroJournalList* journal,
                      VyrSoftwareConfiguration* configuration, VyrListPtrVyrDomain& removed,
                      VyrListPtrVyrVertex& junctions, unsigned char withFaceChanges) {
  if (!AreGiven(factory, body, journal, configuration)) return;
  WireHealer healer(factory, body, wires, journal, configuration, removed, junctions, withFaceChanges);
  healer.MergeEnds(VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_WireMerge_Fix));
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_Concatenation_Improvement)) {
    healer.MergeInnerVertices(!VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_Junction));
  }
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_IncludeEndNuplet_ConfusionSurfaces)) {
    healer.RemoveCollapsedEdges();
    healer.RemoveDuplicates(false);
  }
}

void HealWireTopology2(VyrGeoFactory* factory, VyrBody* body, VyrListPtrVyrDomain& wires, VyrKroJournalList* journal,
                       VyrSoftwareConfiguration* configuration, VyrListPtrVyrDomain& removed,
                       VyrListPtrVyrVertex& junctions, unsigned char withFaceChanges) {
  if (!AreGiven(factory, body, journal, configuration)) return;
  WireHealer healer(factory, body, wires, journal, configuration, removed, junctions, withFaceChanges);
  healer.RemoveDuplicates(false);
  healer.JoinEnds();
  healer.MergeInnerVertices(false);
  healer.RemoveCollapsedEdges();
  healer.RemoveDuplicates(VyrIsAtLevel(configuration, VyrKroVersionLevel_ReflectLine_Robustness));
}
