// A loop extension and its complementary faces: life, queries, bookkeeping.
#include "VyrLoopExtension.h"

#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrComplFace.h"
#include "VyrEdge.h"
#include "VyrEntryPoint.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrRibRegisters.h"
#include "VyrSurface.h"
#include "VyrTopRibNuplet.h"
#include "VyrTopRibSupport.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

VyrLoopExtension::VyrLoopExtension() = default;

// Takes the created faces that still exist out of the body. The complementary faces are members
// and go only after this, which is why their Reset checks for a deleted face too.
VyrLoopExtension::~VyrLoopExtension() {
  try {
    if (body_) {
      VyrTopData data(configuration_);
      VyrTopologicalOperator op(body_->GetFactory(), &data, body_);
      for (VyrTopology* const element : createdElements_) {
        if (auto* const face = VyrAs<VyrFace>(element); face && !face->IsDeleted()) op.RemoveCell(face);
      }
    }
  } catch (const VyrError&) {
    // Nobody is left who could do anything about it.
  }
}

// Counts one user off and returns how many are left, so 0 tells the caller that it was the last.
// Nothing is freed here, and a release without a user throws.
int VyrLoopExtension::ReleaseOnLoop() {
  if (!users_) throw QuillonInternalError(QuillonFault::Inconsistent);
  return --users_;
}

// ---- Complementary faces

int VyrLoopExtension::HasComplFace() {
  // Answers 1 as long as no entry is null, which holds for an empty list too.
  return std::none_of(complFaces_.begin(), complFaces_.end(), [](const auto& face) { return !face; });
}

// Counts from 1. Null stands for a number out of range as well as for an empty entry; callers that
// cannot go on without a face turn it into an error with Require.
VyrComplFace* VyrLoopExtension::GetComplFace(int i) const {
  return i >= 1 && i <= GetNbComplFaces() ? complFaces_[i - 1].get() : nullptr;
}

namespace {
VyrComplFace& Require(VyrComplFace* face) {
  if (!face) throw QuillonInternalError(QuillonFault::Inconsistent);
  return *face;
}
}  // namespace

// With no complementary face, or with several, there is no single loop to name and the answer is
// null.
VyrLoop* VyrLoopExtension::GetCreatedLoop() {
  return GetNbComplFaces() == 1 ? Require(GetComplFace(1)).GetCreatedLoop() : nullptr;
}

VyrFace* VyrLoopExtension::GetComplementaryFace(int i) {
  VyrFace* const face = Require(GetComplFace(i)).GetComplementaryFace();
  if (!face) throw QuillonInternalError(QuillonFault::Inconsistent);
  return face;
}

// Gives the number from 1, or 0 when absent. The search goes on after a hit because the same face
// under two numbers is an error. A missing face gives 0 even with mustExist.
int VyrLoopExtension::GetIndexOfComplFace(VyrFace* face, bool mustExist) {
  if (VyrIsMissing({face})) return 0;
  int found = 0;
  for (int i = 1; i <= GetNbComplFaces(); ++i) {
    if (!complFaces_[i - 1] || complFaces_[i - 1]->GetComplementaryFace() != face) continue;
    if (found) RIBThrow_BadTopo();
    found = i;
  }
  if (!found && mustExist) RIBThrow_BadTopo();
  return found;
}

bool VyrLoopExtension::AreBothComplementaryFaces(VyrFace* face1, VyrFace* face2) {
  return GetIndexOfComplFace(face1, false) && GetIndexOfComplFace(face2, false);
}

// Adds to the list without clearing it. Without a cell, or when confused with the support, the
// bounding test is left out and each complementary face but the excepted one is taken.
void VyrLoopExtension::GetAdjComplFaces(VyrCell* cell, VyrListPtrVyrFace& faces, VyrFace* except) {
  for (int i = 1; i <= GetNbComplFaces(); ++i) {
    VyrFace* const face = GetComplementaryFace(i);
    if (face != except && (!cell || confusedWithSupport_ || cell->IsBounding(face))) faces.Append(face);
  }
}

// Does no sorting itself: it returns the second face in the order the caller set up, as the lists
// count from 1.
VyrFace* VyrLoopExtension::GetSortedAdjFace(VyrCell* cell, VyrListPtrVyrFace& faces) {
  if (VyrIsMissing({cell})) return nullptr;
  if (faces.Size() < 2 || cell->GetDimension() > 1) RIBThrow_InvInput();
  return faces[2];
}

// Takes one step around the vertex: across the edge to the neighbouring complementary face, then
// to that face's other edge at the vertex. Feeding the results back in walks on; both come back
// null where no complementary face lies beyond the edge.
void VyrLoopExtension::GetNextEdgeAndFaceAroundVertex(VyrVertex* vertex, VyrFace* face, VyrEdge* edge,
                                                      VyrFace*& nextFace, VyrEdge*& nextEdge) {
  nextFace = nullptr;
  nextEdge = nullptr;
  const auto getEdges = [&](VyrFace* of) {
    VyrListPtrVyrEdge edges;
    VyrTopTools::GetBnddEdgesOnFace(vertex, of, edges);
    // A face must have exactly two edges at the vertex, one to come in by and one to leave by. The
    // choice of the next edge below rests on this.
    if (edges.Size() != 2) throw QuillonInternalError(QuillonFault::Inconsistent);
    return edges;
  };
  if (!edge) edge = getEdges(face)[1];
  VyrListPtrVyrFace beyond;
  GetAdjComplFaces(edge, beyond, face);
  if (!beyond.Size()) return;
  if (beyond.Size() > 1) throw QuillonInternalError(QuillonFault::Inconsistent);
  const VyrListPtrVyrEdge edges = getEdges(beyond[1]);
  const int position = edges.Locate(edge);
  if (!position) throw QuillonInternalError(QuillonFault::Inconsistent);
  nextFace = beyond[1];
  // Position 1 gives edge 2, and position 2 gives edge 1.
  nextEdge = edges[3 - position];
}

VyrLoop* VyrLoopExtension::IsCellOnLink(VyrCell* cell, bool recursive) {
  // The first complementary face answers for all of them.
  return complFaces_.empty() ? nullptr : Require(GetComplFace(1)).IsCellOnLink(cell, recursive);
}

void VyrLoopExtension::Get2DBoundingBox(VyrSurLimits& box) {
  // Emptied first so that old contents do not count; without complementary faces the box stays
  // empty.
  box.SetEmpty();
  for (int i = 1; i <= GetNbComplFaces(); ++i) {
    VyrSurLimits limits;
    GetComplementaryFace(i)->GetParamLimits(limits);
    box.AddInside(limits);
  }
}

// A number without a complementary face counts as exported.
bool VyrLoopExtension::HasComplFaceBeenExported(int i) const {
  const VyrComplFace* const face = GetComplFace(i);
  return !face || face->HasComplementaryFaceBeenExported();
}

VyrFace* VyrLoopExtension::ExportComplementaryFace(int i) {
  return Require(GetComplFace(i)).ExportComplementaryFace();
}

VyrFace* VyrLoopExtension::UnExportComplementaryFace(int i) {
  return Require(GetComplFace(i)).UnExportComplementaryFace();
}

// ---- Nuplets

void VyrLoopExtension::RemoveUnnecessaryExtrRib(int i) {
  Require(GetComplFace(i)).RemoveUnnecessaryExtrRib();
}

void VyrLoopExtension::AppendNuplet(int i, VyrTopRibNuplet* nuplet, int support, int* chain, int* position,
                                    short* orientation) {
  if (!nuplet) throw QuillonInternalError(QuillonFault::Inconsistent);
  Require(GetComplFace(i)).AppendNuplet(nuplet, support, chain, position, orientation);
  // Noted only after the chain call, so a wrong number throws before the list changes. A nuplet
  // may stand in chains of several complementary faces but is listed once.
  nuplets_.AppendIfAbsent(nuplet);
}

void VyrLoopExtension::RemoveNup(VyrTopRibNuplet* nuplet) {
  // A nuplet that was not appended, or was removed before, is an error. It must leave the chains
  // as well as the list, or a chain would still refer to it.
  if (!nuplet || !nuplets_.Remove(nuplet)) throw QuillonInternalError(QuillonFault::Inconsistent);
  for (const auto& face : complFaces_) {
    if (face) face->ForgetNuplet(nuplet);
  }
}

// The support is made with new and not kept here; it passes to the caller with the list.
void VyrLoopExtension::GetAllFaceSupportsOnSurface(VyrListPtrVyrTopRibSupport& supports) {
  supports.Append(new VyrTopRibSupport(initialFace_, 1, 1, 0));
}

// ---- Bookkeeping

int VyrLoopExtension::AddCreatedElement(VyrTopology* element) {
  // The returned size can serve as a mark: with 3 elements noted, RemoveCreatedElements(4) later
  // forgets what was added after them.
  if (element) createdElements_.AppendIfAbsent(element);
  return createdElements_.Size();
}

// Only the entries are forgotten: the destructor no longer removes those elements from the body. A
// number out of range changes nothing.
void VyrLoopExtension::RemoveCreatedElements(int from) {
  if (from >= 1 && from <= createdElements_.Size()) createdElements_.Size(from - 1);
}

void VyrLoopExtension::SetExtrapolationVertexAndEdge(VyrVertex* vertex, VyrEdge* edge) {
  extrapolationVertex_ = vertex;
  extrapolationEdge_ = edge;
}

// False only for the exact pair set before; the same vertex with another edge answers true.
bool VyrLoopExtension::UseCommonEdgeForVertex(VyrVertex* vertex, VyrEdge* edge) const {
  return vertex != extrapolationVertex_ || edge != extrapolationEdge_;
}

void VyrLoopExtension::SetClosureOnFrontierIsDetected(VyrEdge* edge) {
  if (!VyrIsMissing({registers_})) registers_->SetClosureOnFrontierIsDetected(edge);
}

bool VyrLoopExtension::ClosureOnFrontierHasBeenDetected() {
  return !VyrIsMissing({registers_}) && registers_->ClosureOnFrontierHasBeenDetected();
}

bool VyrLoopExtension::AddInsideZoneEdgesToLoopOfFace(VyrFace*, VyrListPtrVyrFace&, VyrListPtrVyrEdge&, int first,
                                                      int last) {
  return first > last;
}

// Worked out once and then kept; a negative value means not yet decided. While the initial face is
// missing nothing is kept, so a later call can still decide, whereas missing registers settle it
// as false.
bool VyrLoopExtension::ComplementairesFix_2() {
  if (complementairesFix2_ < 0) {
    if (VyrIsMissing({initialFace_})) return false;
    complementairesFix2_ = registers_ && registers_->GetComplementairesFix_2() &&
                           registers_->IsLyingOnCompl2Surface(initialFace_->GetSurface());
  }
  return complementairesFix2_ == 1;
}

// ---- Offered by other libraries

namespace {
// The fixed answer when nobody offers the function.
template <class... Arguments>
bool Ask(const char* name, bool absent, VyrLoopExtension* extension, std::type_identity_t<Arguments>... arguments) {
  // The function type is built from the types listed in the call, not deduced from the arguments,
  // so references stay references. The list has to match the offered function exactly.
  auto* const offered = VyrGetFunctionAddress<bool(VyrLoopExtension*, Arguments...)>("VyrQuillon", name);
  return offered ? offered(extension, arguments...) : absent;
}
}  // namespace

// Without the offered function the answer is true, yet count, boxes and sides are left as they
// were.
bool VyrLoopExtension::ComputeBoundingBoxes(VyrRelimInit& init, double ratio, int& count, VyrSurLimits* boxes,
                                            VyrRawCollint* sides) {
  return Ask<VyrRelimInit&, double, int&, VyrSurLimits*, VyrRawCollint*>("VyrAdvLoopExtComputeBoundingBoxes", true,
                                                                         this, init, ratio, count, boxes, sides);
}

// When the function is not offered this answers false, while the counterpart without elements
// answers true.
bool VyrLoopExtension::CreateComplFacesWithElementsOnClosureFrontier(int count, VyrSurLimits* boxes,
                                                                     VyrRawCollint* sides, VyrRelimInit* init,
                                                                     VyrFace* face, VyrLoop* loop,
                                                                     VyrRawCollPV* oldLoops, VyrRawCollPV* newLoops) {
  return Ask<int, VyrSurLimits*, VyrRawCollint*, VyrRelimInit*, VyrFace*, VyrLoop*, VyrRawCollPV*, VyrRawCollPV*>(
      "VyrAdvLoopExtCreateComplFacesWithElementsOnClosureFrontier", false, this, count, boxes, sides, init, face, loop,
      oldLoops, newLoops);
}

bool VyrLoopExtension::CreateComplFacesWithoutElementsOnClosureFrontier(int count, VyrSurLimits* boxes,
                                                                        VyrRawCollint* sides, VyrRelimInit* init,
                                                                        VyrFace* face, VyrLoop* loop,
                                                                        VyrRawCollPV* oldLoops,
                                                                        VyrRawCollPV* newLoops) {
  return Ask<int, VyrSurLimits*, VyrRawCollint*, VyrRelimInit*, VyrFace*, VyrLoop*, VyrRawCollPV*, VyrRawCollPV*>(
      "VyrAdvLoopExtCreateComplFacesWithoutElementsOnClosureFrontier", true, this, count, boxes, sides, init, face,
      loop, oldLoops, newLoops);
}

bool VyrLoopExtension::CreateComplementaryFacesAtBoxLimits(VyrSurLimits& box, VyrRelimInit& init) {
  return Ask<VyrSurLimits&, VyrRelimInit&>("VyrAdvLoopExtCreateComplementaryFacesAtBoxLimits", true, this, box, init);
}

bool VyrLoopExtension::CreateMultiCompl(VyrFace* face, VyrLoop* loop, VyrRawCollPV* oldLoops, VyrRawCollPV* newLoops) {
  return Ask<VyrFace*, VyrLoop*, VyrRawCollPV*, VyrRawCollPV*>("VyrAdvLoopExtCreateMultiCompl", false, this, face, loop,
                                                               oldLoops, newLoops);
}

// True without the offered function too, in which case the edges and the three last arguments are
// untouched.
bool VyrLoopExtension::CreateSingleComplWithMultiEdgeOnFrontier(VyrSurLimits& box, VyrRelimInit* init, VyrFace* face,
                                                                VyrLoop* loop, VyrFace* secondFace, VyrLoop* secondLoop,
                                                                VyrRawCollPV* oldLoops, VyrRawCollPV* newLoops,
                                                                VyrListPtrVyrEdge& edges, void* out1, void* out2,
                                                                void* out3) {
  return Ask<VyrSurLimits&, VyrRelimInit*, VyrFace*, VyrLoop*, VyrFace*, VyrLoop*, VyrRawCollPV*, VyrRawCollPV*,
             VyrListPtrVyrEdge&, void*, void*, void*>("VyrAdvLoopExtCreateSingleComplWithMultiEdgeOnFrontier", true,
                                                      this, box, init, face, loop, secondFace, secondLoop, oldLoops,
                                                      newLoops, edges, out1, out2, out3);
}
