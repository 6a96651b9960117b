/*
 * Holds a run of edges and faces around a vertex, with flags for how far the run reaches. The
 * vertex has to be complete before a sector is built on it, because the constructor asks
 * IsFreeLinked, which throws otherwise.
 */
#include "VyrTopOpSmoothSector.h"

#include "VyrIsMissing.h"
#include "VyrTopOpDump.h"
#include "VyrTopOpEdge.h"
#include "VyrTopOpFace.h"
#include "VyrTopOpVertex.h"

VyrTopOpSmoothSector::VyrTopOpSmoothSector(VyrTopOpContainer* container, VyrTopOpVertex* vertex,
                                           const VyrListPtrVyrTopOpEdge& edges, const VyrListPtrVyrTopOpFace& faces)
    : VyrTopOpObject(container),
      vertex_(vertex),
      edges_(edges),
      faces_(faces),
      nbEdges_(edges.Size()),
      nbFaces_(faces.Size()) {
  SetType(VyrTopOpSmoothSectorType);
  if (VyrIsMissing({vertex, edges[1], faces[1]})) return;
  // As many edges as faces means a closed run, so the first edge is repeated at the end; a list
  // that already comes with the repeat has it taken off the count. E1 E2 E3 and E1 E2 E3 E1, each
  // with 3 faces, both end as 4 entries with nbEdges_ at 3.
  if (nbEdges_ == nbFaces_) {
    edges_.Append(edges[1]);
  } else if (edges[nbEdges_] == edges[1]) {
    --nbEdges_;
  }
  VyrTopOpEdge* const first = edges_[1];
  VyrTopOpEdge* const last = edges_[nbEdges_];
  isBorder_ = vertex->IsFreeLinked();
  if (isBorder_) {
    isFull_ = first->IsFreeBorder() && last->IsFreeBorder();
  } else {
    isFull_ = isComplete_ = first == last;
  }
}

VyrTopOpSmoothSector::~VyrTopOpSmoothSector() = default;

// Compares counts and membership, not order. The edges are to be passed without the repeated first
// one, since nbEdges_ leaves it out.
bool VyrTopOpSmoothSector::Matches(const VyrListPtrVyrTopOpEdge& edges, const VyrListPtrVyrTopOpFace& faces) const {
  if (edges.Size() != nbEdges_ || faces.Size() != nbFaces_) return false;
  const auto hasEdge = [&](VyrTopOpEdge* edge) { return !VyrIsMissing({edge}) && edges_.Locate(edge); };
  const auto hasFace = [&](VyrTopOpFace* face) { return !VyrIsMissing({face}) && faces_.Locate(face); };
  return std::all_of(edges.begin(), edges.end(), hasEdge) && std::all_of(faces.begin(), faces.end(), hasFace);
}

void VyrTopOpSmoothSector::Dump() {
  dumpLevel_ = GetDumpLevel();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n\n---------------------- Dump VyrTopOpSmoothSector --------------";
  if (vertex_) {
    vertex_->DumpShort();
  } else {
    out << "\n  ************* Fatal : _Vtx = NULL";
  }
  // For a closed run this edge count is one less than the number of entries held in edges_.
  out << "\n  _NbEdg      : " << nbEdges_ << "\n  _NbFac      : " << nbFaces_;
  VyrDumpObjects(out, "_EdgList", edges_);
  VyrDumpObjects(out, "_FacList", faces_);
  out << "\n  _IsBorder     : " << VyrGetFlagText(isBorder_) << "\n  _IsFull       : " << VyrGetFlagText(isFull_)
      << "\n  _IsComplete   : " << VyrGetFlagText(isComplete_);
}

void VyrTopOpSmoothSector::DumpShort() {
  VyrTopOpDump(dumpLevel_, GetDumpStream()) << "\n  Obj[" << GetTag() << "]";
}
