// Which vertices and edges touch a parting, and on which side an edge goes on from there.
#include <memory>
#include <utility>

#include "EvalAndDebug.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroActivateDebug.h"
#include "VyrLimitingInfoForEdge.h"
#include "VyrParting.h"
#include "VyrPositionPtFaceOperator.h"
#include "VyrShell.h"
#include "VyrSurParam.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

// Looks for a parting first through the supports of the vertex, then at the vertex itself, and
// stops at the first place that yields a face. The list of faces must come in empty, since its
// size tells whether something was found. Returns 0 without contact, else the number of the
// parting, or just 1 below the R16SP2 level.
int VyrParting::IsLyingOnParting(VyrVertex* vertex, VyrListPtrVyrFace& faces, VyrEdge*& supportEdge,
                                 VyrVertex*& supportVertex, VyrRawCollint* partings, unsigned char* exclude,
                                 VyrListPtrVyrVertex* refused) {
  supportEdge = nullptr;
  supportVertex = nullptr;
  if (VyrIsMissing({vertex, initialBody_})) return 0;
  const bool takesAll = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_MultiplePartingFaces_Contact);
  const bool excludes = exclude && *exclude == 1;

  // Parting faces among the candidates that the filter lets through; below that level only the first one.
  const auto take = [&](const VyrListPtrVyrFace& candidates) {
    const int before = faces.Size();
    for (VyrFace* const face : candidates) {
      // The size is compared with that before this call, so a face that the filter refused does
      // not use up the single place.
      if (!IsPartingFace(face) || (!takesAll && faces.Size() > before)) continue;
      int parting = 0;
      GetPartingShell(face, parting);
      // Without a list, or with an empty one, each parting passes. With the list {3}, a face of
      // parting 3 passes and one of parting 4 is refused; when exclude is 1 it is the other way
      // round, and no refusal is recorded.
      if (!partings || !partings->Size() || (partings->Locate(parting) != 0) != excludes) {
        faces.AppendIfAbsent(face);
      } else if (!excludes && refused) {
        refused->Append(vertex);
      }
    }
    return faces.Size() > before;
  };
  const auto getFacesAround = [&](VyrVertex* at) {
    VyrListPtrVyrEdge edges;
    VyrRawCollint sides;
    VyrListPtrVyrFace around;
    TopologicalBasic::GetAllBnddCell(at, initialBody_, edges, sides, around);
    return around;
  };

  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(vertex, supports);
  for (VyrCell* const support : supports) {
    if (auto* const face = VyrAs<VyrFace>(support)) {
      // Met through a face, neither supportEdge nor supportVertex is set, and the caller falls
      // back on the vertex itself.
      take({face});
    } else if (auto* const edge = VyrAs<VyrEdge>(support)) {
      if (take(GetFacesAlong(edge))) supportEdge = edge;
    } else if (support->IsIn(initialBody_) && take(getFacesAround(static_cast<VyrVertex*>(support)))) {
      supportVertex = static_cast<VyrVertex*>(support);
    }
    if (faces.Size()) break;
  }
  if (!faces.Size() && vertex->IsIn(initialBody_) && take(getFacesAround(vertex))) supportVertex = vertex;
  if (!faces.Size()) return 0;
  if (!VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Fillet_R16SP2)) return 1;

  int common = 0;
  for (VyrFace* const face : faces) {
    int parting = 0;
    GetPartingShell(face, parting);
    // Number 0 means that no parting is known for the face, so it conflicts with none.
    if (common && parting && parting != common) throw VyrTopOpInError("TopOpInPartingCannotBeUsed_ERR_6105");
    if (!common) common = parting;
  }
  return common;
}

// Gathers the faces at the edge itself if it borders a parting face, and those at each cut that
// was drawn on it. Faces of the initial shell may be among them; the caller filters.
VyrListPtrVyrFace VyrParting::GetFacesAlong(VyrEdge* edge) const {
  VyrListPtrVyrFace faces;
  if (IsBorderOfPartingFace(edge)) TopologicalBasic::GetBnddFaces(edge, initialBody_, faces);
  for (const auto [cut, record] : cuttingEdges_) {
    if (record.support.get() == edge) TopologicalBasic::GetBnddFaces(cut, initialBody_, faces);
  }
  return faces;
}

int VyrParting::GetSenseOfPartingFace(VyrFace* face) const {
  int parting = 0;
  // 2 marks an orientation that was not filled in; the check below relies on it.
  short orientation = 2;
  const VyrShell* const shell = GetPartingShell(face, parting);
  if (!shell || !shell->GetPosition(face, &orientation) || orientation == 2)
    throw QuillonInternalError(QuillonFault::Inconsistent);
  // Two reversals cancel out: -1 in the shell and -1 for the parting give 1.
  return orientation * GetOrientation(parting);
}

// The normal is turned by the sense of the face in its parting, so that faces of one parting can
// be compared whatever their own orientation. Side 1 is the side it points to.
VyrMathVector VyrParting::EvalPartingNormal(VyrFace* face, VyrCell* through, VyrVertex* vertex) const {
  VyrSurParam at;
  VyrMathVector normal;
  // The cell may be an edge of the initial shell, which is not drawn on the parting.
  const auto* const edge = VyrAs<VyrEdge>(through);
  // Without a curve of the edge on this surface there is no parameter to take from it, so the
  // point of the vertex is located on the surface instead.
  if (edge && !edge->GetCurve()->GetPCurve(face->GetSurface())) {
    face->GetSurface()->GetParam(vertex->GetMathPoint(), at);
  } else {
    GetGeometryOn(configuration_.get(), face, through, vertex, at);
  }
  if (!EvalOnFace(at, face, kEvalDirection, nullptr, &normal, true, nullptr, nullptr)) {
    throw QuillonInternalError(QuillonFault::Inconsistent);
  }
  return normal * GetSenseOfPartingFace(face);
}

namespace {
struct Contact {
  VyrVertex* vertex;
  VyrListPtrVyrFace faces;
  VyrEdge* edge = nullptr;  // through which the parting was met
  VyrVertex* support = nullptr;
  int parting = 0;

  // The most specific contact comes first; the vertex itself serves when the parting was met
  // through a face.
  VyrCell* GetThrough() const {
    if (edge) return edge;
    return support ? support : vertex;
  }
};

// Whether the middle of an edge lies on a face.
bool RunsThrough(const VyrEdge& edge, VyrFace& face, VyrSoftwareConfiguration* configuration) {
  VyrGeoFactory* const factory = face.GetFactory();
  const VyrMathPoint middle = edge.GetRepresentativePoint();
  VyrSurParam at;
  face.GetSurface()->GetParam(middle, at);
  const double gap = factory->GetResolution() + edge.GetCurve()->GetGap();
  // The surface is unbounded by the face's loops, so passing this test is not enough, and the
  // position operator decides on the face itself. Position 1 counts as off the face.
  if (face.GetSurface()->EvalPoint(at).DistanceTo(middle) > gap) return false;
  const std::unique_ptr<VyrPositionPtFaceOperator> position(
      VyrCreatePositionPtFaceOperator(factory, configuration, at, &face));
  position->Run();
  return position->GetPosition() != 1;
}

// Unit vector from the vertex into the edge, which leaves it in that sense.
VyrMathVector EvalWay(VyrEdge* edge, VyrVertex* vertex, int sense) {
  VyrCrvParam at;
  VyrMathVector tangent;
  TopologicalBasic::GetGeometryOn(vertex, edge, at);
  if (!EvalOnEdge(at, edge, kEvalDirection, nullptr, &tangent, true))
    throw QuillonInternalError(QuillonFault::Inconsistent);
  return tangent * sense;
}
}  // namespace

// Returns a mask of the ends that touch a parting: 1 for the start, 2 for the end, 3 for both. The
// type tells on which side the edge goes on, or kOn when it runs in the parting; it stays kUnknown
// when neither end touches.
int VyrParting::IsLyingOnParting(VyrEdge* edge, VyrVertex* start, VyrVertex* end, int& type,
                                 VyrRawCollPV* limitingInfos, unsigned char* exclude, VyrListPtrVyrVertex* refused) {
  type = kUnknown;
  if (VyrIsMissing({edge}) || !initialBody_) return 0;
  // Taken before the missing ends are filled in, so only a caller that names both ends swapped
  // gets the reversed reading.
  const bool isReversed = start == edge->GetEndVertex() && end == edge->GetStartVertex();
  if (!start) start = edge->GetStartVertex();
  if (!end) end = edge->GetEndVertex();

  VyrRawCollint partings;
  for (int i = 1; limitingInfos && i <= limitingInfos->Size(); ++i) {
    partings.Append(static_cast<VyrLimitingInfoForEdge*>((*limitingInfos)[i])->GetNumberPartingShell());
  }
  Contact contacts[2] = {{start, {}}, {end, {}}};
  for (Contact& contact : contacts) {
    // Only refusals at the start are recorded. An empty list of partings is passed as null and
    // filters nothing.
    contact.parting =
        IsLyingOnParting(contact.vertex, contact.faces, contact.edge, contact.support,
                         partings.Size() ? &partings : nullptr, exclude, &contact == contacts ? refused : nullptr);
  }
  for (int i = 1; refused && limitingInfos && i <= limitingInfos->Size(); ++i) {
    auto* const info = static_cast<VyrLimitingInfoForEdge*>((*limitingInfos)[i]);
    for (VyrVertex* const vertex : *refused) {
      if (info->GetSpecForBV()) info->GetVertexToSimplify().AppendIfAbsent(vertex);
    }
  }
  const int touched = (contacts[0].parting > 0 ? 1 : 0) + (contacts[1].parting > 0 ? 2 : 0);
  const auto isAlong = [&](VyrFace* face) { return RunsThrough(*edge, *face, configuration_.get()); };
  // Both ends on partings do not suffice, as the edge may arch from one to the other; it must also
  // be carried by a parting or have its middle on a parting face.
  if (touched == 3 &&
      (IsCarriedByParting(edge) || std::any_of(contacts[0].faces.begin(), contacts[0].faces.end(), isAlong))) {
    type = kOn;
    return touched;
  }

  const bool takesAll = VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_MultiplePartingFaces_Contact);
  const double tolerance = takesAll ? initialBody_->GetTolerance().GetThreshold() : 0;
  for (int i = 0; i < 2; ++i) {
    const Contact& contact = contacts[i];
    if (!contact.parting) continue;
    // At the start the tangent already points into the edge, at the end it must be turned. For a
    // reversed edge the signs swap, so the first vertex gets -1 and the second 1.
    const VyrMathVector way = EvalWay(edge, contact.vertex, (i == 0) == isReversed ? -1 : 1);
    // Between two partings it lies beyond where it is beyond either.
    const bool isBetween = i == 1 && contacts[0].parting != contact.parting;
    // The result from the start is set aside, so that the end is judged alone and a difference
    // between two partings does not throw.
    const int atOther = isBetween ? std::exchange(type, int(kUnknown)) : int(kUnknown);
    for (VyrFace* const face : contact.faces) {
      const double along = EvalPartingNormal(face, contact.GetThrough(), contact.vertex) * way;
      // Below the level the tolerance is 0, and only an exactly tangent edge stays undecided.
      const int side = along > tolerance ? kSide1 : along < -tolerance ? kSide2 : kUnknown;
      if (side == kUnknown) continue;
      // The edge cannot leave a parting to both sides.
      if (type != kUnknown && side != type) throw VyrTopOpInError("TopOpInPartingCannotBeUsed_ERR_6105");
      type = side;
    }
    // Side 2 at the start wins over side 1 at the end, and an undecided end keeps what the start
    // told. With the same parting at both ends atOther is kUnknown, and this changes nothing.
    if (atOther == kSide2 || type == kUnknown) type = atOther;
  }
  if (touched && GetTopRibDebug(16)) VyrKroActivateDebug::CheckPoint("Edge Vs Parting ");
  return touched;
}

bool VyrParting::IsCarriedByParting(VyrEdge* edge) const {
  if (RunsAlongParting(edge)) return true;
  VyrListPtrVyrCell supports;
  VyrTopologicalOperator::GetAllCellSupports(edge, supports);
  return std::any_of(supports.begin(), supports.end(), [&](VyrCell* support) {
    auto* const face = VyrAs<VyrFace>(support);
    // A supporting face counts if it belongs to a parting or has a piece of one lying on it; a
    // supporting edge counts if it borders a parting face.
    return face ? IsPartingFace(face) || IsOnConfusedPiece(edge, face)
                : support->GetDimension() == 1 && IsBorderOfPartingFace(support);
  });
}

// Whether an edge on a face of the initial shell runs through a piece of a parting that lies there.
bool VyrParting::IsOnConfusedPiece(const VyrEdge* edge, const VyrFace* initialFace) const {
  for (const auto [piece, record] : partingFaces_) {
    if (record.support == initialFace && RunsThrough(*edge, *piece, configuration_.get())) return true;
  }
  return false;
}
