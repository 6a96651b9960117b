// What is known of a parting: its faces and shells with their position types, and the edges that it has cut.
#include "CurveIntersections.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrLimitingInfoForEdge.h"
#include "VyrMathBox.h"
#include "VyrMathDirection.h"
#include "VyrMathLine.h"
#include "VyrParting.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// ---- The partings

bool VyrParting::IsInitialised() const {
  return configuration_ && initialShell_;
}

// Gives 0 for a number that belongs to no parting, which is neither of the two orientations.
short VyrParting::GetOrientation(int parting) const {
  const Element* const element = Find(parting);
  return element ? element->orientation : short(0);
}

// The orientation of the face's parting as seen from a side. With orientation 1, kSide1 gives 1
// and kSide2 gives -1; 2 says that the face has no parting shell or that no side was asked for. If
// both bits are set, kSide1 wins.
short VyrParting::GetRelativeOrientation(int side, VyrFace* face) const {
  if (!face) throw QuillonInternalError(QuillonFault::Inconsistent);
  int parting = 0;
  if (!GetPartingShell(face, parting)) return 2;
  const short orientation = GetOrientation(parting);
  if (side & kSide1) return orientation;
  return side & kSide2 ? short(-orientation) : short(2);
}

// Compares with the partings' own shells, not with those of the pieces. A null shell gives 0,
// while a shell that belongs to no parting is an internal error.
int VyrParting::GetNumParting(VyrShell* shell) const {
  if (VyrIsMissing({shell})) return 0;
  for (int i = 1; i <= GetNbPartings(); ++i) {
    if (partings_[i - 1].shell == shell) return i;
  }
  throw QuillonInternalError(QuillonFault::Inconsistent);
}

bool VyrParting::IsPartingUntil(int parting) const {
  const Element* const element = Find(parting);
  return element && element->until;
}

// The number 0 asks whether there is such a parting at all; other numbers without a parting give
// false.
bool VyrParting::IsSmartCrossParting(int parting) const {
  if (const Element* const element = Find(parting)) return element->crossMode != 0;
  const auto isCross = [](const Element& element) { return element.crossMode != 0; };
  return parting == 0 && std::any_of(partings_.begin(), partings_.end(), isCross);
}

// The linker is handed out whatever the answer is, so it tells nothing about this parting.
bool VyrParting::IsCrossPartingOnBoundary(int parting, VyrFilletCrossPartingLinker** linker) const {
  if (linker) *linker = linker_;
  const Element* const element = Find(parting);
  return element && element->crossMode == 2;
}

// Without a stored value the result is 0 too, so the number alone does not tell the two cases
// apart.
int VyrParting::GetUpdateForBV(int parting) const {
  const Element* const element = Find(parting);
  if (element && element->updateForBV) return *element->updateForBV;
  VyrKronull();
  return 0;
}

VyrLimitingInfoForEdge* VyrParting::GetLimitingInfoForEdge(int parting) const {
  for (VyrLimitingInfoForEdge* const info : limitingInfos_) {
    if (info->GetNumberPartingShell() == parting) return info;
  }
  return nullptr;
}

void VyrParting::GetLimitingInfoForEdge(VyrRawCollPV& infos) const {
  for (VyrLimitingInfoForEdge* const info : limitingInfos_) infos.Append(info);
}

bool VyrParting::IsAssocWithRibbon(int parting) const {
  return GetLimitingInfoForEdge(parting) != nullptr;
}

bool VyrParting::HasLimitingInfoForEdge_TypeDL() const {
  return std::any_of(limitingInfos_.begin(), limitingInfos_.end(),
                     [](const VyrLimitingInfoForEdge* info) { return info->GetType() == VyrLimitingDeadLock; });
}

// ---- Faces and shells

int VyrParting::FindPartingOf(const VyrFace* face) const {
  // Looks in the face lists of the partings, which DisconnectParting keeps in line with the
  // duplicated faces. Numbers start at 1, so 0 is free to mean that there is none.
  for (int i = 1; i <= GetNbPartings(); ++i) {
    if (partings_[i - 1].faces.Locate(face)) return i;
  }
  return 0;
}

// In map mode the records of the pieces decide, otherwise the face lists of the partings. There a
// face has no side of its own yet and is reported as kSide2. The type is left alone when the
// answer is false.
bool VyrParting::IsPartingFace(VyrFace* face, int* type) const {
  const PartingFace* const record = IsInMapMode() ? partingFaces_.Find(face) : nullptr;
  if (!record && (IsInMapMode() || !FindPartingOf(face))) return false;
  if (type) *type = record ? record->type : kSide2;
  return true;
}

int VyrParting::GetPartingFaceType(VyrFace* face) const {
  // Stays as it is if the face belongs to no parting, because IsPartingFace does not touch it
  // then.
  int type = kUnknown;
  IsPartingFace(face, &type);
  return type;
}

// The same split as for faces: in map mode the shells of the pieces are searched, before that the
// partings' own shells, which count as kSide2.
bool VyrParting::IsPartingShell(VyrShell* shell, int* type) const {
  const auto isShell = [&](const Element& element) { return element.shell == shell; };
  int found = 0;
  if (!shell) return false;
  if (!IsInMapMode()) {
    found = std::any_of(partings_.begin(), partings_.end(), isShell) ? kSide2 : 0;
  } else if (pieces1_.Locate(shell)) {
    found = kSide1;
  } else if (pieces2_.Locate(shell)) {
    found = kSide2;
  }
  if (found && type) *type = found;
  return found != 0;
}

int VyrParting::GetPartingShellType(VyrShell* shell) const {
  int type = kUnknown;
  IsPartingShell(shell, &type);
  return type;
}

void VyrParting::GetAllPartingShells(VyrListPtrVyrShell& shells, int* mask) const {
  // No mask means both sides. Outside map mode a mask of kSide1 alone finds nothing, as whole
  // partings count as kSide2.
  const int wanted = mask ? *mask : kSide1 | kSide2;
  if (IsInMapMode()) {
    if (wanted & kSide1) shells.Append(pieces1_);
    if (wanted & kSide2) shells.Append(pieces2_);
    return;
  }
  for (const Element& parting : partings_) {
    if ((wanted & kSide2) && parting.shell) shells.Append(parting.shell);
  }
}

// Adds to the list without clearing it, unlike the variant that takes a parting. A face is taken
// if it shares a bit with the mask, so a piece of type kOn | kSide2 is found by kOn as well as by
// kSide2.
void VyrParting::GetPartingFaces(int mask, VyrListPtrVyrFace& faces) const {
  for (const auto [face, record] : partingFaces_) {
    // The side 1 faces of a parting on the boundary are faces of the initial shell itself, so they
    // are left out.
    if ((record.type & mask) && !((record.type & kSide1) && IsCrossPartingOnBoundary(record.parting))) {
      faces.Append(face);
    }
  }
  // Before there are pieces, the faces of the partings stand in for them, under the same kSide2 as
  // in IsPartingFace.
  if (partingFaces_.Size() || IsInMapMode() || !(mask & kSide2)) return;
  for (const Element& parting : partings_) faces.Append(parting.faces);
}

void VyrParting::GetPartingFaces(int type, int parting, VyrListPtrVyrFace& faces) const {
  faces.RemoveAll();
  for (const auto [face, record] : partingFaces_) {
    // The type has to match in full here: a piece of type kOn | kSide1 is not found by kSide1.
    if (record.type == type && record.parting == parting) faces.Append(face);
  }
}

// Finds the shell that holds the face now: the parting's own one, or in map mode that of the
// piece. If the face is unknown, parting keeps the value it came with, so callers set it to 0
// beforehand.
VyrShell* VyrParting::GetPartingShell(VyrFace* face, int& parting) const {
  if (!IsInMapMode()) {
    const int found = FindPartingOf(face);
    if (!found) return nullptr;
    parting = found;
    return partings_[found - 1].shell;
  }
  const PartingFace* const record = partingFaces_.Find(face);
  if (!record) return nullptr;
  parting = record->parting;
  const auto find = [&](const VyrListPtrVyrShell& pieces) -> VyrShell* {
    for (VyrShell* const shell : pieces) {
      if (shell && shell->GetPosition(face)) return shell;
    }
    return nullptr;
  };
  // The side bits in the record choose the list to search. They must agree with the list that
  // InsertFaces put the shell in, or the shell is not found.
  VyrShell* const shell = record->type & kSide1 ? find(pieces1_) : nullptr;
  return !shell && (record->type & kSide2) ? find(pieces2_) : shell;
}

// Goes from a cutting edge to a parting face and from there to its shell. It expects the edge to
// lie on a face; a support of another kind is an internal error.
VyrShell* VyrParting::GetPartingShell(VyrEdge* edge, int& parting) const {
  VyrCell* support = nullptr;
  if (!IsCuttingEdge(edge, &support)) return nullptr;
  if (!VyrAs<VyrFace>(support)) throw QuillonInternalError(QuillonFault::Inconsistent);
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, initialBody_, faces);
  // The support comes last, so a parting face that the edge bounds is preferred to it.
  faces.Append(static_cast<VyrFace*>(support));
  for (VyrFace* const face : faces) {
    if (IsPartingFace(face)) return GetPartingShell(face, parting);
  }
  return nullptr;
}

VyrBody* VyrParting::GetBodyOfPartingShell(VyrFace* face) const {
  int parting = 0;
  GetPartingShell(face, parting);
  const Element* const element = Find(parting);
  return element ? element->body : nullptr;
}

// Gives the faces as they were handed in, with their orientations in the shell they came from.
// Both lists grow in step, and 2 stands for a face that this shell gives no orientation for.
void VyrParting::GetInitialPartingFaces(int parting, VyrListPtrVyrFace& faces, VyrRawCollint& orientations) const {
  const Element* const element = Find(parting);
  if (VyrIsMissing({element})) return;
  // The first given face leads to the shell; the others are looked up in that same one.
  const VyrShell* const shell = VyrTopTools::GetShell(element->givenBody, element->givenFaces[1]);
  if (!shell) return;
  for (VyrFace* const face : element->givenFaces) {
    short orientation = 2;
    shell->GetPosition(face, &orientation);
    faces.Append(face);
    orientations.Append(orientation);
  }
}

// The last one, when several lie on the face.
VyrFace* VyrParting::GetConfusedPartingFace(VyrFace* initialFace, int* type) const {
  VyrFace* found = nullptr;
  // The records are kept by parting face, so the way back from an initial face has to go through
  // all of them.
  for (const auto [face, record] : partingFaces_) {
    if (!initialFace || record.support != initialFace) continue;
    found = face;
    if (type) *type = record.type;
  }
  return found;
}

// The type is filled in for a known face even if it has no support, so a null result does not mean
// that the type was left alone.
VyrFace* VyrParting::GetSupportFaceOnInitialShell(VyrFace* partingFace, int* type) const {
  const PartingFace* const record = partingFaces_.Find(partingFace);
  if (record && type) *type = record->type;
  return record ? record->support : nullptr;
}

// Changes a record but does not move the face to another shell. A type with the other side bit
// would make GetPartingShell search the wrong list.
bool VyrParting::SetSupportFaceOnInitialShell(VyrFace* partingFace, int type, VyrFace* support) {
  PartingFace* const record = partingFaces_.Find(partingFace);
  if (!record) return false;
  record->type = type;
  record->support = support;
  return true;
}

int VyrParting::IsBorderOfPartingFace(VyrCell* cell) const {
  if (VyrIsMissing({cell})) return 0;
  for (const auto [face, record] : partingFaces_) {
    if (cell->IsBounding(face)) return 1;
  }
  return 0;
}

// From a face on one side of the cut, finds the parting face across the edge. The start is the
// face itself if it is a parting face, else the piece that lies on it.
VyrFace* VyrParting::GetOutPartingFace(VyrFace* face, VyrEdge* edge, VyrShell** shell, bool reverse) const {
  int type = kUnknown;
  VyrFace* const reference = IsPartingFace(face, &type) ? face : GetConfusedPartingFace(face, &type);
  int wantedOfReference = kOn | kSide1, wanted = kSide2;
  // By default the way goes from a piece with kOn or kSide1 to one with kSide2. With reverse, a
  // start of kSide2 swaps the two masks and leads back; a start without that bit keeps the usual
  // way.
  if (reverse && (type & kSide2)) std::swap(wantedOfReference, wanted);
  if (!reference || !(type & wantedOfReference)) return nullptr;
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, initialBody_, faces);
  for (VyrFace* const other : faces) {
    int otherType = 0;
    if (other == reference || !IsPartingFace(other, &otherType) || !(otherType & wanted)) continue;
    int parting = 0;
    // The shell is written just when a face is found, so the caller has to set it beforehand if it
    // wants to test it.
    if (shell) *shell = GetPartingShell(other, parting);
    return other;
  }
  return nullptr;
}

// Widens box by the extent of each parting. A parting without a plane gives the box of its body. A
// plane has no end, so the corners of the reference box are brought onto it and the box around
// them is enlarged.
void VyrParting::ComputePartingBox(VyrMathBox& reference, VyrMathBox& box, VyrMathDirection* direction) const {
  for (const Element& parting : partings_) {
    VyrMathBox own;
    VyrMathPoint corners[8];
    if (!parting.plane) {
      parting.body->GetBoundingBox(own);
    } else if (reference.GetExtremities(corners)) {
      const VyrMathPlane& plane = static_cast<VyrPlane*>(parting.plane)->GetMathPlane();
      for (const VyrMathPoint& corner : corners) {
        double t = 0, u = 0, v = 0;
        // A corner follows the direction if its line meets the plane in one point. Without a
        // direction, or with one parallel to the plane, it is projected onto the plane instead.
        const bool meets = direction && XPlaneLine(plane, VyrMathLine(corner, *direction), t, u, v,
                                                   initialBody_ ? initialBody_->GetFactory() : nullptr) == 1;
        own.AddInside(meets ? plane.Eval(u, v) : plane.Project(corner));
      }
      own.LocalScale(4);
    }
    box.AddInside(own);
  }
}

// ---- Cutting edges

bool VyrParting::IsCuttingEdge(VyrEdge* edge, VyrCell** support, short* side) const {
  // Support and side are written for a cutting edge only, so callers set them beforehand. The side
  // may be 0 when it is undecided.
  const CuttingEdge* const record = cuttingEdges_.Find(edge);
  if (!record) return false;
  if (support) *support = record->support.get();
  if (side) *side = record->side;
  return true;
}

// Gathers the cutting edges on a face; counts says how many of them in a row belong to the same
// wire. Edges on the face from wires 1, 1 and 2 give the counts 2 and 1.
void VyrParting::GetCuttingEdges(VyrFace* face, VyrListPtrVyrEdge& edges, VyrRawCollint* sides,
                                 VyrRawCollint* counts) const {
  int wire = 0, count = 0;
  for (const auto [edge, record] : cuttingEdges_) {
    if (record.support.get() != face) continue;
    edges.Append(edge);
    if (sides) sides->Append(record.side);
    // A new wire number closes the run before it. That works because the edges of a wire were
    // entered one after another; the last run is closed after the loop.
    if (count && record.wire != wire) {
      if (counts) counts->Append(count);
      count = 0;
    }
    wire = record.wire;
    ++count;
  }
  if (counts && count) counts->Append(count);
}

// For a vertex, collects from the cutting edges that it bounds; for a cutting edge, from the edge
// itself. Other cells add nothing.
void VyrParting::GetSupportCandidatesOfInitialShell(VyrCell* cell, VyrListPtrVyrEdge& edges,
                                                    VyrListPtrVyrFace& faces) const {
  if (VyrIsMissing({cell})) return;
  if (cell->GetDimension() == 0) {
    for (const auto [edge, record] : cuttingEdges_) {
      if (cell->IsBounding(edge)) GetSupportCandidatesOfInitialShell(edge, edges, faces);
    }
    return;
  }
  auto* const edge = VyrAs<VyrEdge>(cell);
  if (!edge || !IsCuttingEdge(edge)) return;
  for (VyrFace* const face : GetInitialFaces(edge)) {
    // A face that is already listed adds neither itself nor the edge, so edges[i] stays the edge
    // that brought in faces[i]. An edge with two new faces is listed twice.
    if (face && faces.AppendIfAbsent(face)) edges.Append(edge);
  }
}

// An edge that lies on a face has that one face, and the second place is null. An edge that lies
// on an edge of the initial shell has the faces which meet there.
std::array<VyrFace*, 2> VyrParting::GetInitialFaces(VyrEdge* edge) const {
  VyrCell* support = nullptr;
  IsCuttingEdge(edge, &support);
  std::array<VyrFace*, 2> faces{VyrAs<VyrFace>(support), nullptr};
  if (faces[0]) return faces;
  auto* const border = VyrAs<VyrEdge>(support);
  // Without a support edge the given edge itself is looked up. The array starts with two nulls, so
  // a place that is not filled stays null, and callers have to test for it.
  VyrTopTools::GetBnddFacesOnShell(border ? border : edge, initialShell_, initialBody_, faces.data(), 2);
  return faces;
}
