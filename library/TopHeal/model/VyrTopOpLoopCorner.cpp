/*
 * Records the corner that two edges form at a vertex within one face, and answers whether given
 * objects make up that corner. The constructor stores what it gets and signals a null among the
 * four parts, and Dump prints a line in place of a part that is null.
 */
#include "VyrTopOpLoopCorner.h"

#include "VyrIsMissing.h"
#include "VyrTopOpDump.h"
#include "VyrTopOpEdge.h"
#include "VyrTopOpFace.h"
#include "VyrTopOpVertex.h"

namespace {
template <class T>
void DumpNeededPart(VyrTopOpDump& out, const char* name, T* part) {
  if (part) {
    part->DumpShort();
  } else {
    out << "\n  ************* Fatal : " << name << " = NULL";
  }
}
}  // namespace

VyrTopOpLoopCorner::VyrTopOpLoopCorner(VyrTopOpContainer* container, VyrTopOpVertex* vertex, VyrTopOpEdge* first,
                                       VyrTopOpEdge* second, VyrTopOpFace* face)
    : VyrTopOpObject(container), vertex_(vertex), edge1_(first), edge2_(second), face_(face) {
  SetType(VyrTopOpLoopCornerType);
  if (!vertex || !first || !second || !face) VyrKronull();
}

VyrTopOpLoopCorner::~VyrTopOpLoopCorner() = default;

void VyrTopOpLoopCorner::GetEdges(VyrTopOpEdge*& first, VyrTopOpEdge*& second) const {
  if (!edge1_ || !edge2_) VyrKronull();
  first = edge1_;
  second = edge2_;
}

// The two edges count in either order: a corner built with E1 and E2 also matches E2 and E1.
// Vertex and face have to be the very same objects, as pointers are compared.
bool VyrTopOpLoopCorner::Matches(const VyrTopOpVertex* vertex, const VyrTopOpEdge* a, const VyrTopOpEdge* b,
                                 const VyrTopOpFace* face) const {
  const bool hasEdges = (edge1_ == a && edge2_ == b) || (edge1_ == b && edge2_ == a);
  return vertex_ == vertex && face_ == face && hasEdges;
}

// A null edge is refused first, since it would otherwise equal an edge that the corner itself
// lacks.
bool VyrTopOpLoopCorner::AcceptsEdge(const VyrTopOpEdge* edge) const {
  return !VyrIsMissing({edge}) && (edge == edge1_ || edge == edge2_);
}

void VyrTopOpLoopCorner::Dump() {
  dumpLevel_ = GetDumpLevel();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n\n---------------------- Dump VyrTopOpLoopCorner ----------------"
      << "\n  tag objet   : " << GetTag();
  DumpNeededPart(out, "_Vtx ", vertex_);
  DumpNeededPart(out, "_Edg1", edge1_);
  DumpNeededPart(out, "_Edg2", edge2_);
  DumpNeededPart(out, "_Fac ", face_);
}
