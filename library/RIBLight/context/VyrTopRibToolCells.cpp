/*
 * Collects the edges and faces around a vertex or along an edge, and the cells that two cells have
 * in common. A walk around a vertex hands its cells one by one to a sorter, which fills two
 * parallel lists: an edge stands at the position of the face that it leads to, and null marks a
 * break. An open sector that leads back to the start face is reversed so that it begins there; one
 * that does not is cut off. The walk is kept and answers later calls while their arguments match
 * and its cells exist; common cells have a cache of their own.
 */
#include "CellSupports.h"
#include "FaceBorders.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBoxedBlendUtilities.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLoopExtension.h"
#include "VyrSupContact.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopRibMacroTool.h"
#include "VyrTopRibTool.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"
#include "VyrXParam.h"

// Sorts the cells around a vertex, as they come, into sectors. A sector is open from a free edge on until the walk
// leads back to the start face.
class VyrTopRibTool::AroundVertex {
public:
  // Without a start face no faces are taken. With one sector, a start face and no start edge it is
  // the other way round: faces are taken and edges are not recorded. The start face counts as the
  // cell met before, so the first edge is judged against it.
  AroundVertex(VyrTopRibTool& tool, VyrTopologicalOperator& op)
      : tool_(tool),
        walk_(tool.walk_),
        op_(&op),
        takesFaces_(walk_.startFace),
        records_(!walk_.oneSector || walk_.startEdge),
        previous_(walk_.startFace) {}

  void Visit(VyrCell* cell) {
    const int dimension = cell->GetDimension();
    if (dimension == 1) VisitEdge(static_cast<VyrEdge*>(cell));
    if (dimension == 2 && takesFaces_) VisitFace(static_cast<VyrFace*>(cell));
    // Once both flags are off, the rest of the walk passes without effect.
    if (records_ || takesFaces_) previous_ = cell;
  }

  void Finish() {
    // The last sector can still be open when the walk ends, and must be turned or cut off before
    // the lists are used.
    tool_.CloseAdjacentCells(sectorStart_, op_);
    if (walk_.startFace && !walk_.startEdge) RepeatBackwards();
  }

private:
  void VisitEdge(VyrEdge* edge) {
    if (takesFaces_ && IsStop(edge)) {
      // Two edges in a row have no face between them; the null takes the place of the face behind
      // the first one and keeps the lists level.
      if (IsAfter(1) && records_ && !sectorStart_) walk_.faces.Append(nullptr);
      if (walk_.oneSector) {
        takesFaces_ = records_ = false;
      } else {
        tool_.CloseAdjacentCells(sectorStart_, op_);
        // Positions count from 1, so this is the place that the edge appended below will take.
        sectorStart_ = walk_.edges.Size() + 1;
      }
    }
    if (records_) walk_.edges.Append(edge);
  }

  void VisitFace(VyrFace* face) {
    if (!IsAfter(1)) {
      if (!records_) walk_.faces.Append(face);
      return;
    }
    if (tool_.IsRelated(op_, static_cast<VyrEdge*>(previous_), face)) {
      walk_.faces.Append(face);
      // The open sector has reached the start face. It is turned round to begin there and counts
      // as closed.
      if (sectorStart_ && face == walk_.startFace) {
        tool_.InvertAdjacentCells(sectorStart_);
        sectorStart_ = 0;
      }
      return;
    }
    if (records_) {
      walk_.faces.Append(nullptr);
      if (walk_.oneSector) {
        takesFaces_ = records_ = false;
        return;
      }
      // After an edge x, an unrelated face F gives the edges x, null and the faces null, F: the
      // break stands behind x, and no edge leads to F.
      walk_.edges.Append(nullptr);
    }
    walk_.faces.Append(face);
  }

  bool IsAfter(int dimension) const { return previous_ && previous_->GetDimension() == dimension; }

  // The order of the tests counts: an edge that belongs to the face just met continues the sector,
  // whatever the later tests would say. Two edges in a row are a gap by themselves in a walk
  // without an iterator. The rest depends on the macro tool and on a free border without carriers.
  bool IsStop(VyrEdge* edge) const {
    if (!previous_) return false;
    if (IsAfter(2) && tool_.IsRelated(op_, edge, static_cast<VyrFace*>(previous_))) return false;
    if (IsAfter(1) && !walk_.iterator) return true;
    if (tool_.macroTool_->IsStoppedByFreeEdge(walk_.support)) return true;
    int faces = 0, carriers = 0;
    return IsFreeBorderEdge(walk_.body, tool_.macroTool_->GetSoftwareConfiguration(), edge, faces, carriers) &&
           !carriers;
  }

  // From a face alone the walk goes both ways: what was met up to the start face comes again from there on.
  void RepeatBackwards() {
    const int place = walk_.edges.Size() ? walk_.faces.Locate(walk_.startFace) : 0;
    if (place <= 1) return;
    // With the faces A, B, S and the edges a, b, c, where S is the start face, place is 3 and the
    // lists become A, B, S, B, A, S and a, b, c, c, b, a. Reading stays below the insertion
    // position, so the entries still to be copied do not move.
    for (int i = place, to = place + 1; i >= 1; --i, ++to) {
      walk_.faces.Insert(to, i > 1 ? walk_.faces[i - 1] : walk_.startFace);
      walk_.edges.Insert(to, walk_.edges[i]);
    }
  }

  VyrTopRibTool& tool_;
  Walk& walk_;
  VyrTopologicalOperator* op_;
  bool takesFaces_, records_;
  VyrCell* previous_;
  int sectorStart_ = 0;  // 0 while none is open
};

// An edge also counts as related if it does not bound the face itself but the operator knows a
// cell of the face that carries it. Without an operator just the direct bound counts.
bool VyrTopRibTool::IsRelated(VyrTopologicalOperator* op, VyrEdge* edge, VyrFace* face) const {
  return edge->IsBounding(face) || (op && op->GetCellSupport(edge, face));
}

void VyrTopRibTool::ClearVertexIterator() {
  // Drops the iterator together with the lists, so the next call around a vertex walks anew.
  // Pointers to the iterator handed out before are no longer valid.
  walk_ = {};
}

namespace {
// Where a walk begins; with cells that do not belong together it keeps its own start.
void StartWalk(VyrVertexIterator& iterator, VyrEdge* edge, VyrFace* face, VyrSoftwareConfiguration* configuration) {
  if (!edge && !face) return;
  const bool mayDiffer = !VyrComplementairesFixed(configuration) &&
                         VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_SymetricGapMaxConnectCandidates);
  if (mayDiffer && edge && face && !edge->IsBounding(face)) return;
  iterator.StartAt(edge, face);
}

// Around a vertex that only complementary faces have: the cells in the order of an iterator that starts there.
std::vector<VyrCell*> WalkOverExtension(VyrLoopExtension& extension, VyrVertex* vertex, VyrEdge* startEdge,
                                        VyrFace* startFace) {
  std::vector<VyrCell*> cells;
  const auto comesBackOver = [&](VyrEdge* edge) {
    VyrFace* face = startFace;
    // Stops on a border, where no next edge comes, and on an edge met before, which keeps the loop
    // finite. The second run also sees the cells of the first.
    while (edge && std::find(cells.begin(), cells.end(), edge) == cells.end()) {
      cells.push_back(edge);
      extension.GetNextEdgeAndFaceAroundVertex(vertex, face, edge, face, edge);
      if (face) cells.push_back(face);
      if (face == startFace) return true;
    }
    return false;
  };
  VyrListPtrVyrEdge edges;
  VyrTopTools::GetBnddEdgesOnFace(vertex, startFace, edges);
  VyrEdge* const first = startEdge ? startEdge : edges[1];
  if (comesBackOver(first)) return cells;
  // What lies on the other side comes from its border to the start face.
  const auto met = static_cast<std::ptrdiff_t>(cells.size());
  edges.Remove(first);
  comesBackOver(edges[1]);
  // With A beyond e1, B beyond e2 and the borders a and b, the first run gives e1, A, a and the
  // second e2, B, b. Reversed and closed with the start face S, the order is e1, A, a, b, B, e2,
  // S; the neighbours a and b show the gap.
  std::reverse(cells.begin() + met, cells.end());
  cells.push_back(startFace);
  return cells;
}

// Null entries are breaks and do not count against the list; one deleted cell makes a kept walk
// unusable.
template <class T>
bool AreAllThere(const VyrListPtr<T>& cells) {
  return std::none_of(cells.begin(), cells.end(), [](const T* cell) { return cell && cell->IsDeleted(); });
}

// The face that follows when the rib leaves a face over one of its edges, or null on a border.
VyrFace* FindFaceAcross(VyrEdge* edge, VyrFace* face, VyrBody* body) {
  VyrListPtrVyrFace faces;
  if (edge && face && edge->IsBounding(face)) TopologicalBasic::GetBnddFaces(edge, body, faces);
  faces.Remove(face);
  return faces[1];
}
}  // namespace

// Returns the iterator, which walk_ owns and the next new walk replaces. Null comes back on
// failure, with the lists untouched, but also after a walk over the extension, where the lists are
// filled.
VyrVertexIterator* VyrTopRibTool::GetAdjacentCells(VyrBody* body, VyrVertex* vertex, bool checkStart,
                                                   VyrEdge* startEdge, VyrFace* startFace, bool oneSector,
                                                   int supportIndex, VyrListPtrVyrEdge& edges, VyrListPtrVyrFace& faces,
                                                   VyrLoopExtension* loopExtension) {
  if (VyrIsMissing({macroTool_})) return nullptr;
  // A walk over the extension has no iterator and is therefore done again on each call. Without
  // checkStart a kept walk serves whatever its start cells were.
  const bool isKnown = walk_.iterator && walk_.vertex == vertex && walk_.body == body && walk_.oneSector == oneSector &&
                       walk_.support == supportIndex &&
                       (!checkStart || (walk_.startEdge == startEdge && walk_.startFace == startFace)) &&
                       AreAllThere(walk_.edges) && AreAllThere(walk_.faces);
  if (!isKnown) {
    walk_ = {body, vertex, startEdge, startFace, oneSector, supportIndex, nullptr, {}, {}};
    VyrSoftwareConfiguration* const configuration = macroTool_->GetSoftwareConfiguration();
    const bool goesByExtension =
        loopExtension && VyrComplementairesFixed(configuration) && !(vertex && body && vertex->IsIn(body));
    if (!goesByExtension) {
      VyrTopData data(configuration);
      walk_.iterator.reset(CreateRadialIterator(vertex, body, &data));
      if (!walk_.iterator) return nullptr;
      // One sector is what lies beyond the edge.
      VyrFace* const across = oneSector ? FindFaceAcross(startEdge, startFace, body) : nullptr;
      StartWalk(*walk_.iterator, startEdge, across ? across : startFace, configuration);
    }
    if (VyrIsMissing({body})) return nullptr;

    AroundVertex around(*this, macroTool_->GetTopologicalOperator(body));
    if (walk_.iterator) {
      while (VyrCell* const cell = walk_.iterator->Next()) around.Visit(cell);
    } else if (startFace) {
      for (VyrCell* const cell : WalkOverExtension(*loopExtension, vertex, startEdge, startFace)) around.Visit(cell);
    }
    around.Finish();
  }
  // The candidates are added after the kept lists have been assigned, so this step runs for a
  // reused walk too.
  edges = walk_.edges;
  faces = walk_.faces;
  macroTool_->GetSupportCandidatesOfInitialShell(vertex, startFace, edges, faces);
  return walk_.iterator.get();
}

// Ends the sector that begins at sectorStart, where 0 means that none is open. It survives if its
// last edge belongs to the start face, or if the start edge bounds its last face.
void VyrTopRibTool::CloseAdjacentCells(int sectorStart, VyrTopologicalOperator* op) {
  if (!sectorStart) return;
  VyrListPtrVyrEdge& edges = walk_.edges;
  VyrListPtrVyrFace& faces = walk_.faces;
  if (VyrFace* const startFace = walk_.startFace) {
    if (edges.Size() == faces.Size() + 1) {
      VyrEdge* const last = edges[edges.Size()];
      if (!VyrIsMissing({last}) && IsRelated(op, last, startFace)) {
        faces.Append(startFace);
        return InvertAdjacentCells(sectorStart);
      }
    } else if (edges.Size() == faces.Size() && walk_.startEdge) {
      const VyrFace* const last = faces[faces.Size()];
      if (last && walk_.startEdge->IsBounding(last)) {
        faces.Append(startFace);
        edges.Append(walk_.startEdge);
        // The nulls go to the end because the inversion brings them to the front: the faces F, S,
        // null become null, S, F.
        if (sectorStart == 1 || faces[sectorStart - 1] != startFace) {  // a break before it
          faces.Append(nullptr);
          edges.Append(nullptr);
        }
        return InvertAdjacentCells(sectorStart);
      }
    }
  }
  // The sector does not lead back, so it goes. The minimum keeps a list that is already shorter
  // from growing.
  faces.Size(std::min(faces.Size(), sectorStart - 1));
  edges.Size(std::min(edges.Size(), sectorStart - 1));
}

// Reverses the sector in place. The faces B, S with the edges b, e2 become S, B with null, e2:
// from the start face S the way leads over e2 to B, and the border edge b drops out.
void VyrTopRibTool::InvertAdjacentCells(int sectorStart) {
  VyrListPtrVyrEdge& edges = walk_.edges;
  VyrListPtrVyrFace& faces = walk_.faces;
  const int count = faces.Size();
  if (!sectorStart || sectorStart > count) return;
  edges.Size(std::max(edges.Size(), count));
  for (int low = sectorStart, high = count; low < high; ++low, --high) {
    std::swap(faces[low], faces[high]);
    std::swap(edges[low], edges[high]);
  }
  // An edge stood with the face it led to; in the other direction it leads to the face behind, so
  // the edges move up by one.
  for (int i = count; i > sectorStart; --i) edges[i] = edges[i - 1];
  edges[sectorStart] = nullptr;
}

void VyrTopRibTool::GetAdjacentCells(VyrBody* body, VyrEdge* edge, VyrFace* face, VyrListPtrVyrEdge& edges,
                                     VyrListPtrVyrFace& faces, VyrLoopExtension* loopExtension) {
  TopologicalBasic::GetBnddFaces(edge, body, faces);
  edges.Append(edge);
  if (VyrIsMissing({macroTool_})) return;
  macroTool_->GetSupportCandidatesOfInitialShell(edge, face, edges, faces);
  if (loopExtension) loopExtension->GetAdjComplFaces(edge, faces, face);
  // The way through splitting edges is a last resort, taken when bounded faces, candidates and
  // complementary faces have given nothing.
  if (!faces.Size() && VyrIsAtLevel(macroTool_->GetSoftwareConfiguration(), VyrNewestKroLevel)) {
    macroTool_->GetAdjacentCellsThroughSplittingEdges(face, edge, faces);
  }
}

// ---- Common cells

VyrTopRibTool::CommonCells& VyrTopRibTool::GetCommonCellsEntry(VyrCell* cell1, VyrCell* cell2, bool& isKnown) {
  // The key is the pair in its order, so (a, b) and (b, a) take two entries. A slot beyond
  // commonCellsCount_ is filled again before the container grows.
  const auto isGone = [](const VyrRef<VyrCell>& cell) { return cell && cell->IsDeleted(); };
  std::size_t i = 0;
  while (i < commonCellsCount_ && (commonCells_[i].cell1.get() != cell1 || commonCells_[i].cell2.get() != cell2)) ++i;
  if (i == commonCells_.size()) commonCells_.emplace_back();
  CommonCells& entry = commonCells_[i];
  // An empty result counts as known too; a deleted cell among those held makes the entry be worked
  // out anew.
  isKnown = i < commonCellsCount_ && std::none_of(entry.held.begin(), entry.held.end(), isGone);
  if (!isKnown) {
    entry.cell1 = cell1;
    entry.cell2 = cell2;
    entry.found.RemoveAll();
    entry.held.clear();
  }
  commonCellsCount_ = std::max(commonCellsCount_, i + 1);
  return entry;
}

namespace {
// A smooth neighbour of a face that lies on the same surface; null without one.
VyrFace* FindNeighbourOnSurface(VyrCell* cell, VyrBody* body, VyrDomain* domain,
                                VyrSoftwareConfiguration* configuration) {
  VyrFace* const face = VyrTopRibObject::ConvertToFace(cell);
  if (!face || !body || !domain) return nullptr;
  VyrListPtrVyrFace neighbours;
  GetAllAdjacentFaces(configuration, body, face, &neighbours, domain, 2, nullptr, nullptr, nullptr, 0, nullptr,
                      nullptr);
  const auto found = std::find_if(neighbours.begin(), neighbours.end(), [&](const VyrFace* other) {
    return other && other != face && other->GetSurface() == face->GetSurface();
  });
  return found == neighbours.end() ? nullptr : *found;
}
}  // namespace

// Returns a pointer into the cache, whose content changes when the entry is filled again. Cells of
// equal dimension share border cells; otherwise the one that bounds the other is itself the
// result.
VyrListPtrVyrCell* VyrTopRibTool::GetCommonCells(VyrCell* cell1, VyrCell* cell2, VyrBody* body1, VyrDomain* domain1,
                                                 VyrBody* body2, VyrDomain* domain2) {
  bool isKnown = false;
  CommonCells& entry = GetCommonCellsEntry(cell1, cell2, isKnown);
  if (isKnown) return &entry.found;

  if (cell1 && cell2) {
    if (cell1->GetDimension() == cell2->GetDimension()) {
      TopologicalBasic::GetCommonBorderCells(cell1, cell2, 2, entry.found);
    } else if (cell1->IsBounding(cell2)) {
      entry.found.Append(cell1);
    } else if (cell2->IsBounding(cell1)) {
      entry.found.Append(cell2);
    }
  }
  if (!entry.found.Size() && (domain1 || domain2)) {
    VyrSoftwareConfiguration* const configuration = macroTool_ ? macroTool_->GetSoftwareConfiguration() : nullptr;
    if (VyrFace* const neighbour = FindNeighbourOnSurface(cell1, body1, domain1, configuration)) {
      // The nested call can add an entry while this one is in use, so the container has to keep
      // references to its elements valid when it grows.
      entry.found = *GetCommonCells(neighbour, cell2);
    } else if (VyrFace* const other = FindNeighbourOnSurface(cell2, body2, domain2, configuration)) {
      entry.found = *GetCommonCells(cell1, other);
    }
  }
  entry.held.assign(entry.found.begin(), entry.found.end());
  return &entry.found;
}
