/*
 * Answers questions about the borders of faces and shells: which cells bound them, in which sense,
 * and what lies across an edge. A sense is 1 or -1, and 2 marks a cell used on both sides;
 * multiplied by the location of a loop, it tells whether the loop runs with the edge. Both forms
 * of GetAllAdjacentFaces go through NeighbourSearch, which appends to the caller's lists; the form
 * for several faces then filters the result and adds the sharp neighbours to the known faces. The
 * chain functions find the open ends of an edge list and order them by the face.
 */
#include "FaceBorders.h"

#include <cstdlib>
#include <memory>
#include <vector>

#include "TopologicalBasic.h"
#include "VyrBorderIterator.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrShell.h"
#include "VyrTopSharpness.h"
#include "VyrVertex.h"

namespace {

// Keeps out 0 and 2, which some calls give for a cell that is not there or is there twice, as well
// as products made from them.
bool IsSense(int value) {
  return value == 1 || value == -1;
}

std::unique_ptr<VyrBorderIterator> Border(const VyrCell* cell) {
  std::unique_ptr<VyrBorderIterator> border(cell ? cell->CreateBorderIterator() : nullptr);
  // A missing border is reported here, yet callers must still test the pointer before walking.
  if (!border) VyrKronull();
  return border;
}

bool HasBorderEdgeIn(const VyrFace* face, const VyrListPtrVyrEdge& edges) {
  VyrListPtrVyrCell own;
  face->GetAllCells(own, 1);
  return std::any_of(own.begin(), own.end(), [&](VyrCell* edge) { return edges.Locate(static_cast<VyrEdge*>(edge)); });
}

bool IsSmooth(VyrSoftwareConfiguration* configuration, VyrEdge* edge, const VyrListPtrVyrFace& faces) {
  // Reads the first two faces, so the caller must have made sure that there are exactly two.
  VyrTopSharpness sharpness;
  if (configuration) {
    TopologicalBasic::GetGlobalSharpness(configuration, edge, faces[1], faces[2], sharpness, nullptr, nullptr);
  } else {
    sharpness = edge->GetSharpness(nullptr, faces[1], faces[2]);
  }
  return sharpness.sharpness == 2;
}

// What a search for neighbours reads and fills; all of it is optional.
struct AdjacencyLists {
  // May also receive nulls, as partners of edges that are recorded without a neighbour.
  VyrListPtrVyrFace* adjacent;
  VyrListPtrVyrEdge* crossed;  // runs parallel to `adjacent`
  // Read, not filled: edges that get special treatment when they are sharp or lack a single
  // neighbour.
  VyrListPtrVyrEdge* kept;
  // Puts a null in `crossed` for an edge outside `kept`, so that the positions still match
  // `adjacent`.
  bool blankUnkept;
  // Receives the edges that lead to no accepted neighbour: free ones, those with three or more
  // faces, and sharp ones.
  VyrListPtrVyrEdge* others;
  // Read, not filled: a face with one of these edges on its border is dropped from the search.
  VyrListPtrVyrEdge* forbidden;
};

// Looks across the edges of one face after the other.
class NeighbourSearch {
public:
  NeighbourSearch(VyrSoftwareConfiguration* configuration, VyrBody* body, int mode, const AdjacencyLists& lists)
      : configuration_(configuration), body_(body), mode_(mode), lists_(lists) {
    // Without a configuration both switches are off, which is also how the lower levels behave.
    keepsSharp_ = configuration && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_KeepEdgeInitCorrection);
    keepsFree_ = configuration && VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_KeepEdgeInitCorrectionTwo);
  }
  bool KeepsSharp() const { return keepsSharp_; }

  void LookAround(VyrFace* face, const VyrDomain* domain, VyrListPtrVyrFace* sharpFaces) const {
    const auto border = Border(face);
    if (!border) return;
    while (VyrCell* cell = border->Next()) LookAcross(static_cast<VyrEdge*>(cell), face, domain, sharpFaces);
  }

private:
  void LookAcross(VyrEdge* edge, const VyrFace* face, const VyrDomain* domain, VyrListPtrVyrFace* sharpFaces) const {
    const bool isKept = lists_.kept && lists_.kept->Locate(edge);
    VyrListPtrVyrFace faces;
    TopologicalBasic::GetBnddFaces(edge, body_, faces);
    // Runs downwards because a removal shifts the positions behind it.
    for (int i = faces.Size(); i > 0; --i) {
      const bool isForeign = domain && !domain->Owns(faces[i]);
      const bool isForbidden =
          lists_.forbidden && lists_.forbidden->Size() && HasBorderEdgeIn(faces[i], *lists_.forbidden);
      if (isForeign || isForbidden) faces.RemovePosition(i);
    }
    // When the filters leave no face, the edge is not recorded anywhere.
    if (faces.Size() == 0) return;
    // A neighbour that was filtered out counts here as absent, so its edge is treated like a free
    // one.
    if (faces.Size() != 2) {
      AddOther(edge);
      if (keepsFree_ && isKept) AddCrossedAlone(edge);
      return;
    }
    VyrFace* other = faces[1] == face ? faces[2] : faces[1];
    // Sharpness matters in mode 2 alone. Below the first level a kept edge is not tested and its
    // neighbour is accepted; from that level on it is tested like the others. The costly test
    // stands last, so it runs just when it decides.
    const bool isSharp = mode_ == 2 && (keepsSharp_ || !isKept) && !IsSmooth(configuration_, edge, faces);
    if (isSharp) {
      if (sharpFaces) {
        sharpFaces->Append(other);
        if (keepsSharp_ && isKept) AddCrossedAlone(edge);
      }
      AddOther(edge);
      return;
    }
    if (lists_.adjacent) lists_.adjacent->Append(other);
    // Appended in step with the neighbour above, as a null if need be, or later entries would pair
    // with the wrong face.
    if (lists_.crossed) lists_.crossed->Append(lists_.blankUnkept && !isKept ? nullptr : edge);
  }

  void AddOther(VyrEdge* edge) const {
    if (lists_.others) lists_.others->Append(edge);
  }
  // Without a face behind it; both lists stay parallel.
  void AddCrossedAlone(VyrEdge* edge) const {
    // Without an edge list no null goes into the face list either, since it would have no partner.
    if (!lists_.crossed) return;
    lists_.crossed->Append(edge);
    if (lists_.adjacent) lists_.adjacent->Append(nullptr);
  }

  VyrSoftwareConfiguration* configuration_;
  VyrBody* body_;
  int mode_;
  // Held by reference, so the structure must live as long as the search.
  const AdjacencyLists& lists_;
  bool keepsSharp_, keepsFree_;
};

// Together with the edges that lead to them.
void LeaveOut(const VyrListPtrVyrFace& gone, VyrListPtrVyrFace& adjacent, VyrListPtrVyrEdge* crossed) {
  for (int i = 1; i <= adjacent.Size(); ++i) {
    // Null entries belong to edges recorded alone; passing over them keeps those edges in the
    // list.
    if (!adjacent[i] || !gone.Locate(adjacent[i])) continue;
    adjacent[i] = nullptr;
    if (crossed && i <= crossed->Size()) (*crossed)[i] = nullptr;
  }
  // Entries are blanked by position first and squeezed out afterwards. For faces A, null, B, A
  // with edges e1 to e4 and B gone, A and e1, e2, e4 remain: from here on the lists are no longer
  // parallel.
  adjacent.RemoveNulls();
  adjacent.RemoveDuplicates();
  if (crossed) crossed->RemoveNulls();
}

// Side 1 is the start of the edge and -1 its end, the same numbers as the edge's sense in a face,
// with which they are compared later.
struct ChainEnd {
  VyrVertex* vertex;
  VyrEdge* edge;
  short side;
};

// Vertices that only one edge of the chain uses; false when more than two edges meet somewhere.
bool FindFreeEnds(const VyrListPtrVyrEdge& edges, std::vector<ChainEnd>& free) {
  std::vector<ChainEnd> ends;
  bool isSimple = true;
  for (VyrEdge* edge : edges) {
    // Ends are compared with those of earlier edges alone, so the two ends of one closed edge do
    // not cancel each other.
    const std::size_t before = ends.size();
    for (const short side : {short(1), short(-1)}) {
      VyrVertex* vertex = side == 1 ? edge->GetStartVertex() : edge->GetEndVertex();
      int equal = 0;
      for (std::size_t i = 0; i < before; ++i) {
        if (ends[i].vertex != vertex || !vertex) continue;
        // Both partners of a match are blanked. Edges A-B and B-C first give A and B; then B meets
        // B, both drop out, and A and C remain free.
        ends[i].vertex = nullptr;
        ++equal;
      }
      if (equal > 1) isSimple = false;
      ends.push_back({equal ? nullptr : vertex, edge, side});
    }
  }
  for (const ChainEnd& end : ends) {
    if (end.vertex) free.push_back(end);
  }
  return isSimple;
}

}  // namespace

void GetBorderCells(VyrCell* cell, VyrDomain* domain, VyrListPtrVyrCell& cells, short*& orientations) {
  orientations = nullptr;
  const auto border = Border(cell);
  if (!border) return;
  std::vector<short> found;
  short orientation = 2;
  VyrDomain* holder = nullptr;
  while (VyrCell* next = border->Next(&orientation, &holder)) {
    // Takes the cells held by the given domain. They are appended to what the list already holds,
    // while the orientations cover the new ones alone.
    if (holder != domain) continue;
    cells.Append(next);
    found.push_back(orientation);
  }
  if (found.empty()) return;
  // Allocated with malloc, so the caller has to release it with free. It counts from 0, unlike the
  // cell list.
  orientations = static_cast<short*>(std::malloc(found.size() * sizeof(short)));
  if (orientations) std::copy(found.begin(), found.end(), orientations);
}

VyrDomain* GetDomainOfBorderCell(VyrBody* body, VyrLoop* loop, VyrEdge* edge, VyrFace* face,
                                 unsigned char* viaGivenEdge) {
  if (VyrIsMissing({body, loop, edge, face})) return nullptr;
  // Set before the search and cleared just when another edge of the loop gave the domain, so it is
  // also 1 when nothing is found.
  if (viaGivenEdge) *viaGivenEdge = 1;
  const auto find = [&](VyrCell* border) {
    // The domain is asked for just when the cell bounds the face.
    return border->IsBounding(face) ? TopologicalBasic::GetDomainOfBorderCell(body, border, face) : nullptr;
  };
  if (VyrDomain* found = find(edge)) return found;
  for (int i = 1; i <= loop->GetNbCells(); ++i) {
    VyrCell* other = loop->GetCell(i);
    if (!other || other == edge) continue;
    if (VyrDomain* found = find(other)) {
      if (viaGivenEdge) *viaGivenEdge = 0;
      return found;
    }
  }
  return nullptr;
}

void GetBnddEdgesOnFaceAndLoop(VyrVertex* vertex, VyrFace* face, VyrLoop* loop, int mode, VyrListPtrVyrEdge* edges,
                               VyrRawCollint* orientations) {
  // Mode 1 takes edges that begin at the vertex as the loop runs, -1 those that stop there, 2
  // both.
  if (mode != 1 && mode != 2 && mode != -1) throw QuillonInternalError(QuillonFault::BadDirection);
  if (edges) edges->RemoveAll();
  if (orientations) orientations->RemoveAll();
  const auto border = Border(face);
  if (VyrIsMissing({edges, loop, border.get()})) return;
  const short location = loop->GetLocation();
  short side = 2;
  VyrDomain* holder = nullptr;
  while (VyrCell* cell = border->Next(&side, &holder)) {
    auto* edge = static_cast<VyrEdge*>(cell);
    const VyrVertex *start = edge->GetStartVertex(), *end = edge->GetEndVertex();
    if (holder != loop || (start != vertex && end != vertex) || !IsSense(side) || !IsSense(location)) continue;
    // In a hole with location -1, an edge of side -1 is run from start to end, and one of side 1
    // from end to start.
    const bool runsAlong = side == location;
    const VyrVertex* begin = runsAlong ? start : end;
    const VyrVertex* stop = runsAlong ? end : start;
    if ((mode == 1 && begin != vertex) || (mode == -1 && stop != vertex)) continue;
    edges->Append(edge);
    if (orientations) orientations->Append(side);
  }
}

unsigned char GetBorderVertices(VyrListPtrVyrEdge& edges, VyrFace* face, VyrVertex*& first, VyrVertex*& last,
                                VyrEdge** firstEdge, VyrEdge** lastEdge) {
  first = last = nullptr;
  if (firstEdge) *firstEdge = nullptr;
  if (lastEdge) *lastEdge = nullptr;
  if (edges.Locate(nullptr)) {
    VyrKronull();
    return 0;
  }
  std::vector<ChainEnd> free;
  // A closed chain has no free end and so no border vertices.
  if (!FindFreeEnds(edges, free) || free.size() < 2) return 0;
  ChainEnd ends[2] = {};
  for (int i = 0; i < 2; ++i) {
    // An edge with sense 1 in the face gives the first vertex by its start, one with sense -1 by
    // its end; the other free end is the last.
    const bool isFirst = free[i].edge->GetSideInFace(face) == free[i].side;
    ChainEnd& end = ends[isFirst ? 0 : 1];
    if (end.vertex) return 0;  // both would play the same part
    end = free[i];
  }
  first = ends[0].vertex;
  last = ends[1].vertex;
  if (firstEdge) *firstEdge = ends[0].edge;
  if (lastEdge) *lastEdge = ends[1].edge;
  // With more than two free ends the vertices of the first two are still handed out, but the
  // answer is 0.
  return free.size() == 2;
}

VyrVertex* GetBrdrVertexOnFace(VyrBody* body, VyrShell*, VyrEdge* edge, VyrFace* face, int side, VyrLoop** loop) {
  if (!IsSense(side)) throw QuillonInternalError(QuillonFault::BadDirection);
  if (VyrIsMissing({edge, face})) return nullptr;
  short inFace = edge->GetSideInFace(face);
  if (inFace == 0) return nullptr;
  if (inFace == 2) {  // of the two uses at a seam the first one counts
    VyrBorderIterator border(face);
    // Walks the border until it reaches the edge; the sense read with that step replaces the 2.
    for (const VyrCell* cell = border.Next(&inFace); cell && cell != edge;) cell = border.Next(&inFace);
  }
  VyrLoop* holder = TopologicalBasic::GetDomainOfBorderCell(body, edge, face);
  if (holder && holder->GetDimension() != 1) throw QuillonInternalError(QuillonFault::WrongKind);
  if (loop) *loop = holder;
  // A sense of -1 in a hole with location -1 gives 1: the loop runs with the edge, so side 1 means
  // its end vertex and side -1 its start. Without a loop the sense in the face counts alone.
  const int running = inFace * (holder ? holder->GetLocation() : 1);
  if (!IsSense(running)) return nullptr;
  return running == side ? edge->GetEndVertex() : edge->GetStartVertex();
}

VyrEdge* GetAdjacentEdge(VyrFace* face, VyrVertex* vertex, VyrEdge* edge) {
  const auto border = Border(face);
  if (!border) return nullptr;
  while (VyrCell* cell = border->Next()) {
    auto* other = static_cast<VyrEdge*>(cell);
    // The first match in border order is returned; further edges at the vertex are not looked at.
    if (other != edge && (other->GetStartVertex() == vertex || other->GetEndVertex() == vertex)) return other;
  }
  return nullptr;
}

void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face,
                         VyrListPtrVyrFace* adjacent, VyrDomain* domain, int mode, VyrListPtrVyrFace* sharpFaces,
                         VyrListPtrVyrEdge* crossed, VyrListPtrVyrEdge* kept, unsigned char blankUnkept,
                         VyrListPtrVyrEdge* others, VyrListPtrVyrEdge* forbidden) {
  if (VyrIsMissing({face})) return;
  const AdjacencyLists lists{adjacent, crossed, kept, blankUnkept != 0, others, forbidden};
  // Nothing is filtered afterwards: a neighbour met across two edges is listed twice.
  NeighbourSearch(configuration, body, mode, lists).LookAround(face, domain, sharpFaces);
}

void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrListPtrVyrFace* faces,
                         VyrRawCollPV& excluded, int excludedCount, VyrListPtrVyrFace* known,
                         VyrListPtrVyrFace* adjacent, int mode, VyrListPtrVyrEdge* crossed, VyrListPtrVyrEdge* kept,
                         unsigned char blankUnkept, VyrListPtrVyrEdge* others, VyrListPtrVyrEdge* forbidden) {
  if (VyrIsMissing({faces, known})) return;
  const AdjacencyLists lists{adjacent, crossed, kept, blankUnkept != 0, others, forbidden};
  const NeighbourSearch search(configuration, body, mode, lists);
  // Gathered apart from the known faces, because a face may be sharp across one edge and smooth
  // across another; it must not be left out of this round's neighbours for that.
  VyrListPtrVyrFace sharpFaces;
  for (VyrFace* face : *faces) {
    if (face) {
      search.LookAround(face, nullptr, &sharpFaces);
    } else {
      VyrKronull();
    }
  }
  if (adjacent) {
    // From the first level on duplicates stay until LeaveOut, which needs the positions to match
    // those of the crossed edges.
    if (!search.KeepsSharp()) adjacent->RemoveDuplicates();
    VyrListPtrVyrFace gone(*known);
    for (int i = 1; i <= std::min(excludedCount, excluded.Size()); ++i) {
      // The entries are untyped pointers and must point to face lists. The count is capped at the
      // size of the collection, and nulls are passed over.
      if (excluded[i]) gone.Append(*static_cast<const VyrListPtrVyrFace*>(excluded[i]));
    }
    LeaveOut(gone, *adjacent, crossed);
  } else {
    VyrKronull();
  }
  // Has to follow LeaveOut, so that the sharp faces count as known from the next call on.
  if (mode == 2) known->Append(sharpFaces);
}

int GetSkinFaces(VyrShell* shell, VyrListPtrVyrFace& faces) {
  if (!shell) return 0;
  const int count = shell->GetNbCells();
  faces.Size(count);
  for (int i = 1; i <= count; ++i) {
    VyrCell* cell = shell->GetCell(i);
    // A cell that is not a face still takes up a position and is counted, so positions agree with
    // those of the shell.
    if (cell && cell->IsATypeOf(VyrFace::kTypeId)) faces[i] = static_cast<VyrFace*>(cell);
  }
  return count;
}

short GetSideFaceVsShell(VyrDomain* shell, VyrFace* face) {
  if (VyrIsMissing({shell})) return 0;
  short side = 2;
  const bool isOwned = shell->Owns(face, &side) == 1;
  // A side of 2 from an owned face means that the shell holds it more than once, so no single side
  // can be given. That case and a face not found both end in 2; a null shell gives 0.
  if (isOwned && side != 2) return side;
  VyrKroOutput::GetOut() << "GetSideFaceVsShell : ERROR in Shell->Owns : face "
                         << (isOwned ? "plusieurs fois presente" : "non trouvee") << face << "\n";
  return 2;
}
