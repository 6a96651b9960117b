/*
 * Makes, numbers and finds the working copies of a join and groups the faces into shells. An input
 * cell leads to its copy through an attribute that holds a plain pointer, under a key taken for
 * this object, so Clear has to take the attributes off before the copies are freed. Removed copies
 * stay in their lists until then, which is why walks over them ask IsRemoved. Walks over the faces
 * mark what they have met with a stamp that grows from one walk to the next.
 */
#include "JoinCells.h"

#include <algorithm>

#include "VyrDevelopmentStage.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShellDebug.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrInclusionPtCrv.h"
#include "VyrKroAttribute.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrTolerance.h"
#include "VyrTrace.h"
#include "VyrVertex.h"

JoinCells::JoinCells(VyrExtHybAssemble& join)
    : join_(join), attributeKey_(VyrGiveUniqueAttributeKey()), merges_(*this), findings_(*this) {
  if (VyrKroDebugAvailable() && VyrTrace("HybAssVisu", "Join : Merge visuel").IsActive()) {
    debug_ = std::make_unique<VyrHybAssembleShellDebug>(&join);
  }
  // Without a factory both tolerances keep their initial 0.
  if (!join.GetFactory()) return;
  resolution_ = join.GetFactory()->GetResolution();
  parametricTolerance_ = join.GetFactory()->GetTolerance().GetParametricTolerance();
}

JoinCells::~JoinCells() {
  Clear();
}

void JoinCells::Clear() {
  // The cells are reached through the copies, so this comes before the lists are emptied. An
  // attribute left behind would point to a freed copy.
  for (const auto& vertex : vertices_) DeleteAttribute(vertex->GetCell());
  for (const auto& edge : edges_) DeleteAttribute(edge->GetCell());
  for (const auto& face : faces_) DeleteAttribute(face->GetCell());
  borders_.clear();
  vertices_.clear();
  edges_.clear();
  faces_.clear();
  shells_.clear();
  // A curve that a cell uses belongs to the result and stays. Only one that is neither deleted nor
  // used is removed from the factory.
  for (const VyrRef<VyrEdgeCurve>& curve : mergedCurves_) {
    if (!curve->IsDeleted() && !curve->IsUsed()) join_.GetFactory()->Remove(curve.get());
  }
  mergedCurves_.clear();
  misfits_.RemoveAll();
  merges_.Clear();
  findings_.Clear();
}

int JoinCells::GetNbRemainingFaces() const {
  // The list also holds removed faces, so its size would be too large.
  return static_cast<int>(std::ranges::count_if(faces_, [](const auto& face) { return !face->IsRemoved(); }));
}

// ---- Copies

VyrHybNewVertex* JoinCells::CreateHVertex(VyrVertex* vertex) {
  vertices_.push_back(std::make_unique<VyrHybNewVertex>(*this, vertex));
  // The tag is the place in the list counted from 1: the first vertex gets 1, the next 2. It stays
  // right because single copies are not taken out of the list.
  vertices_.back()->tag_ = static_cast<int>(vertices_.size());
  return vertices_.back().get();
}

VyrHybNewEdge* JoinCells::CreateHEdge(VyrEdge* edge) {
  edges_.push_back(std::make_unique<VyrHybNewEdge>(*this, edge));
  edges_.back()->tag_ = static_cast<int>(edges_.size());
  return edges_.back().get();
}

// The pointer stays valid when the list grows, since the face lives on the heap and only its owner
// moves. It ends with Clear.
VyrHybNewFace* JoinCells::CreateHFace(VyrFace* face, short orientation) {
  faces_.push_back(std::make_unique<VyrHybNewFace>(*this, face, orientation));
  faces_.back()->tag_ = static_cast<int>(faces_.size());
  return faces_.back().get();
}

// Everything is copied from the given face, so the tag has to be set anew to keep it unique.
VyrHybNewFace* JoinCells::CreateHFaceLike(const VyrHybNewFace& face) {
  faces_.push_back(std::make_unique<VyrHybNewFace>(face));
  faces_.back()->tag_ = static_cast<int>(faces_.size());
  return faces_.back().get();
}

void JoinCells::AddHFaceBounding(std::unique_ptr<VyrHybNewFaceBounding> border) {
  borders_.push_back(std::move(border));
}

namespace {

// The attribute's value is the pointer itself. A null cell and a cell without the attribute both
// give null.
VyrHybNewCell* GetCopy(const VyrCell* cell, int key) {
  VyrHybNewCell* copy = nullptr;
  return cell && cell->GetAttribute(key, sizeof(copy), &copy) ? copy : nullptr;
}

}  // namespace

void JoinCells::PutAttribute(VyrCell* cell, VyrHybNewCell* copy) {
  // A cell that already leads to a copy is only reported; the new copy is put either way.
  if (GetCopy(cell, attributeKey_)) {
    VyrKroOutput::GetErr() << "error GetAttribute key " << attributeKey_ << " sur :" << cell << "\n";
  }
  cell->PutAttribute(attributeKey_, sizeof(copy), &copy);
}

void JoinCells::DeleteAttribute(VyrCell* cell) {
  if (cell) cell->RemoveAttribute(attributeKey_);
}

// One key serves vertices, edges and faces, so the copy found is asked for its kind.
VyrHybNewVertex* JoinCells::GetHVtx(const VyrVertex* vertex) const {
  VyrHybNewCell* const copy = GetCopy(vertex, attributeKey_);
  return copy ? copy->AsVertex() : nullptr;
}

VyrHybNewEdge* JoinCells::GetHEdge(const VyrEdge* edge) const {
  VyrHybNewCell* const copy = GetCopy(edge, attributeKey_);
  return copy ? copy->AsEdge() : nullptr;
}

VyrHybNewFace* JoinCells::GetHFace(const VyrFace* face) const {
  VyrHybNewCell* const copy = GetCopy(face, attributeKey_);
  return copy ? copy->AsFace() : nullptr;
}

VyrHybNewVertex* JoinCells::GetOrCreateHVtx(VyrVertex* vertex) {
  VyrHybNewVertex* const known = GetHVtx(vertex);
  return known ? known : CreateHVertex(vertex);
}

void JoinCells::LogFaceDestruction(VyrHybNewFace* face) {
  // Faces that go before the copies are complete do not count as discarded, nor do those without
  // borders.
  if (face && isComplete_ && face->GetNbBorders()) join_.IncreaseNbDiscardedCells();
}

// ---- Shells

void JoinCells::CreateHybShells() {
  // All shells of this walk share one stamp, so a face that an earlier shell has reached does not
  // start another. If faces 1 to 3 hang together and 4 and 5 do too, two shells come out, with
  // tags 1 and 2.
  const int stamp = ++stamp_;
  bool isCoherent = true;
  for (const auto& face : faces_) {
    if (face->IsRemoved() || face->IsVisited(stamp)) continue;
    shells_.push_back(std::make_unique<VyrHybNewShell>(static_cast<int>(shells_.size()) + 1));
    // The &= calls Grow even after a misfit, so the remaining faces get their shells too.
    isCoherent &= shells_.back()->Grow(face.get(), stamp);
  }
  if (isCoherent) return;
  VyrKroOutput::GetOut() << " !!! WNG, input skins have incoherent topology!! \n\n";
  if (join_.IsHybCheckActive()) VyrKronull();
}

bool JoinCells::GrowShell(VyrHybNewFace* face) {
  shells_.push_back(std::make_unique<VyrHybNewShell>(static_cast<int>(shells_.size()) + 1));
  // A fresh stamp lets the walk pass over faces that earlier walks have marked.
  return shells_.back()->Grow(face, ++stamp_);
}

bool JoinCells::LeavesProblemsToTheEnd() const {
  // The level is looked up once for the whole process; the join is compared with it at each call.
  static const int level = VyrGetFeatureLevel("Assemble_PerfLeaveOriProblemsUntilEnd",
                                              VyrKroVersionLevel_Assemble_PerfLeaveOriProblemsUntilEnd);
  return join_.IsAtLevel(level);
}

// ---- Traces

void JoinCells::Dump() const {
  if (!join_.IsDumpActive()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  for (const auto& face : faces_) {
    face->DumpTags(out);
    if (face->GetShell()) {
      out << " (_NumShell=" << face->GetShell()->GetTag() << ")\n";
    } else {
      out << " (Pas de Shell associe a la face)\n";
    }
    for (const VyrHybNewFaceBounding* border : face->GetBorders()) {
      out << "   ";
      border->GetEdge()->DumpTags(out);
      out << " :  ";
      border->GetEdge()->GetStartVertex()->DumpTags(out);
      out << " -> ";
      border->GetEdge()->GetEndVertex()->DumpTags(out);
      out << "\n";
    }
  }
  if (!join_.IsDumpLongActive() || faces_.empty()) return;
  out << " For coverage, dump of first face : \n";
  faces_.front()->Dump();
}

void JoinCells::DumpAllKeptHEdges() const {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  // Several edges can meet at a vertex. The table holds it once, so it is tested and told once.
  VyrHashTable<VyrHybNewVertex> vertices;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved()) continue;
    edge->DumpHTagAndOrigCellTags(out);
    out << "     DegenerateStatus: " << edge->GetDegeneracy() << "\nVertices:";
    edge->GetStartVertex()->DumpHTagAndOrigCellTags(out);
    out << "; ";
    edge->GetEndVertex()->DumpHTagAndOrigCellTags(out);
    out << "\n";
    vertices.Insert(edge->GetStartVertex());
    vertices.Insert(edge->GetEndVertex());
  }
  for (const VyrHybNewVertex* vertex : vertices) {
    if (vertex->HasFaceThreeTimes(nullptr)) out << "Vertex strangles face. HTag: " << vertex->GetTag();
  }
}
