/*
 * Answers questions about a body's topology for a sewing: with yes or no, with a hole, or with an
 * error that carries a diagnosis. The checks do not call one another; they share small helpers
 * that find the faces at an edge, compare normals and look into the input of a blend. Starting
 * from edges or faces, they find what meets there in the shell and then weigh orientations,
 * parameter lines or sharpness. Vertices from trial intersections are removed again before a check
 * ends.
 */
#include "SewingChecks.h"

#include <cstdlib>

#include "BodiesFromCells.h"
#include "CommonEdges.h"
#include "EdgeSets.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrLoop.h"
#include "VyrLump.h"
#include "VyrMathTransformation2D.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrRibTopOp.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopOperator.h"
#include "VyrTopSharpness.h"
#include "VyrTopTools.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"

namespace {
VyrListPtrVyrFace GetFacesOf(VyrEdge* edge, VyrShell* shell, VyrBody* body) {
  VyrFace* faces[2] = {nullptr, nullptr};
  VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2);
  // Nulls are dropped, so the size tells how many faces were found, from 0 to 2.
  VyrListPtrVyrFace found{faces[0], faces[1]};
  found.RemoveNulls();
  return found;
}

// 1 when both have the same normal, -1 when not, 0 for surfaces that lie elsewhere.
int CompareNormals(const VyrSurface& a, const VyrSurface& b, double tolerance) {
  if (&a == &b) return 1;
  VyrMathTransformation2D map;
  if (!a.IsSameSurface(&b, nullptr, &map)) return 0;
  // Subtracting the image of the origin takes out the shift, so u and v are the images of the unit
  // steps alone. Their determinant is negative when the map mirrors the parameter plane: for a
  // swap of the parameters u is (0,1) and v is (1,0), which gives -1, so the normals are opposed.
  const VyrMathPoint2D origin = map * VyrMathPoint2D(0, 0);
  const VyrMathVector2D u = map * VyrMathPoint2D(1, 0) - origin, v = map * VyrMathPoint2D(0, 1) - origin;
  const double determinant = u.GetX() * v.GetY() - u.GetY() * v.GetX();
  return determinant > tolerance ? 1 : determinant < -tolerance ? -1 : 0;
}

// In the body that was given to a blend.
bool WasFoldedBefore(VyrRibTopOp& ribbonOperator, VyrBody* body, VyrEdge* edge) {
  if (!ribbonOperator.GetAsBlendTopOp()) return false;
  VyrListPtrVyrIKroObject inputs, consulted;
  unsigned char hasInputs = 0, hasConsulted = 0;
  ribbonOperator.GetInputObjectsForJournal(hasInputs, inputs, VyrTopCheckJournalInputBody, VyrBody::kTypeId);
  ribbonOperator.GetInputObjectsForJournal(hasConsulted, consulted, VyrTopCheckJournalInputObject, VyrBody::kTypeId);
  // The comparison needs exactly one input body and no consulted ones; otherwise it is not clear
  // what to compare with, and the answer is no.
  if (!hasInputs || !hasConsulted || consulted.Size() || inputs.Size() != 1) return false;
  auto* const input = dynamic_cast<VyrBody*>(inputs[1]);
  if (!input || input == body || !VyrTopTools::GetShell(input, edge)) return false;
  VyrListPtrVyrFace faces, inputFaces;
  VyrListPtrVyrDomain domains;
  VyrTopTools::GetBorderedFaces(body, edge, faces);
  VyrTopTools::GetBorderedFaces(input, edge, inputFaces, &domains);
  domains.RemoveDuplicates();
  // The edge must border as many faces as in the input, and all of those in one single domain.
  if (faces.Size() != inputFaces.Size() || domains.Size() != 1) return false;
  VyrListPtrVyrSurface planes;
  for (const VyrFace* const face : inputFaces) planes.Append(face->GetBasicSurface());
  // Surfaces are compared by identity: the face must lie on the very plane object that a face of
  // the input used at this edge.
  const auto isKnownPlane = [&](const VyrFace* face) {
    VyrSurface* const surface = face->GetBasicSurface();
    return surface && surface->IsATypeOf(VyrPlane::kTypeId) && planes.Locate(surface);
  };
  return std::all_of(faces.begin(), faces.end(), isKnownPlane);
}
}  // namespace

bool IsFoldedBack(VyrSoftwareConfiguration* configuration, VyrRibTopOp* ribbonOperator, VyrBody* body, VyrShell* shell,
                  const VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({body, shell})) return false;
  for (VyrEdge* const edge : edges) {
    VyrFace* faces[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2);
    if (!faces[0] || !faces[1]) continue;
    // Starts with the relation of the surface normals; the loop multiplies in each face's side in
    // the shell and its orientation on its surface. On one common surface, with sides 1 and 1 and
    // orientations 1 and -1, the product is -1, a fold. Surfaces that lie elsewhere give 0, which
    // stays 0 and never counts.
    int sense = CompareNormals(*faces[0]->GetSurface(), *faces[1]->GetSurface(), body->GetTolerance().GetResolution());
    for (const VyrFace* const face : faces) {
      short side = 1;
      shell->GetPosition(face, &side);
      sense *= side * face->GetGeometryOrientation();
    }
    if (sense != -1) continue;
    // Below this level a fold is answered at once, without asking how many faces meet at the edge.
    if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_FilletSewing_R29SP3_DiagNMF)) return true;
    VyrListPtrVyrFace bordered;
    VyrListPtrVyrDomain domains;
    VyrTopTools::GetBorderedFaces(body, edge, bordered, &domains);
    domains.RemoveDuplicates();
    if (domains.Size() != 1) return true;
    // Must come before the throw below: a fold that the blend's input already had is passed over,
    // and the remaining edges are still checked.
    if (ribbonOperator && bordered.Size() >= 3 && WasFoldedBefore(*ribbonOperator, body, edge)) continue;
    if (bordered.Size() <= 2) return true;
    constexpr const char* kKey = "TopOpInRelimitationConfigNMF_ERR_6187";
    VyrListPtrVyrEdge shown{edge};
    VyrTopOpInError error(kKey);
    const auto diagnosis = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(kKey));
    diagnosis->SetLocation({CreateBodyFromEdges(body->GetFactory(), shown)});
    error.SetDiagnosisList({diagnosis.get()});
    throw error;
  }
  return false;
}

bool IsOneOfSeveralVolumes(const VyrBody& body, const VyrDomain& shell) {
  for (const VyrDomain* const lump : VyrDomainsOf(&body)) {
    // A lump with a single volume cannot make the shell one of several, so it is skipped.
    if (lump->GetDimension() != 3 || lump->GetNbCells() < 2) continue;
    for (int k = 1; k <= lump->GetNbCells(); ++k) {
      if (shell.IsIn(lump->GetCell(k))) return true;
    }
  }
  return false;
}

bool MeetsItselfOnSeam(VyrBody* body, VyrShell* shell, VyrFace* face) {
  VyrSurface* const surface = face ? face->GetSurface() : nullptr;
  if (VyrIsMissing({surface})) return false;
  VyrListPtrVyrFace faces{face}, adjacent, onSurface;
  VyrListPtrVyrEdge inner, border, free, common;
  GetInternalAndBorderEdge(body, faces, inner, border);
  GetAdjFaces(body, faces, border, adjacent, free);
  // Only neighbours on the same surface can lie across its seam; the others are dropped before the
  // common edges are sought.
  for (VyrFace* const other : adjacent) {
    if (other->IsOnSurface(surface)) onSurface.Append(other);
  }
  GetCommonEdgesBetweenListOfFaces(shell, body, faces, onSurface, common);
  const double tolerance = body->GetTolerance().GetResolution();
  const VyrSurLimits limits = surface->GetLimits();
  const double low = limits.GetLow().GetU(), high = limits.GetHigh().GetU();
  for (int i = 1; i <= common.Size(); ++i) {
    VyrEdge* const edge = common[i];
    VyrKroOutput::GetOut() << "\nLComEdgs[" << i << "]= " << static_cast<int>(edge->GetTag());
    VyrFace* const other = GetAdjFace(edge, face, body, shell);
    const VyrPLine* const lines[] = {dynamic_cast<VyrPLine*>(edge->GetPCurve(face)),
                                     other ? dynamic_cast<VyrPLine*>(edge->GetPCurve(other)) : nullptr};
    // A missing neighbour, or a curve in parameter space that is no line, leaves a null here and
    // the edge is skipped.
    if (!lines[0] || !lines[1]) continue;
    if (lines[0]->GetIsoParameter() != VyrIsoU || lines[1]->GetIsoParameter() != VyrIsoU) continue;
    const double u = lines[0]->GetStart().GetU(), beyond = lines[1]->GetStart().GetU();
    const auto isMet = [&](double bound) {
      return std::abs(u - bound) < tolerance || std::abs(beyond - bound) < tolerance;
    };
    // The two lines must differ in u and between them touch both limits. With limits 0 and 6,
    // lines at 0 and 6 pass; two lines at 0 fail, since they do not differ, and so do lines at 0
    // and 3, since 6 is not met.
    if (std::abs(beyond - u) >= tolerance && isMet(low) && isMet(high)) return true;
  }
  return false;
}

void RefuseCrossings(VyrTopologicalOperator& op, VyrFace* face, const VyrListPtrVyrEdge& edges) {
  for (int i = 1; i <= edges.Size(); ++i) {
    // Starting at i + 1 takes each pair once; an edge listed twice is not tested against itself.
    for (int j = i + 1; j <= edges.Size(); ++j) {
      if (edges[i] == edges[j]) continue;
      int count = 0;
      VyrVertex** vertices = nullptr;
      try {
        op.IntersectCuttingEdges(face, edges[i], edges[j], count, &vertices, 0, 1);
      } catch (const VyrError&) {
        // An intersection that fails counts as no crossing, and with the count at 0 no vertex is
        // touched below.
        count = 0;
      }
      // The vertices served only the test and leave the model before any error is thrown. The
      // array itself is released here too, also when nothing was found.
      for (int k = 0; k < count; ++k) face->GetFactory()->Remove(vertices[k]);
      std::free(vertices);
      if (!count) continue;
      VyrListPtrVyrEdge crossing{edges[i], edges[j]};
      VyrTopOpInError error("TopOpInVertexBlendSurfaceSewing_ERR_6132");
      const auto diagnosis =
          VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis("TopOpInVertexBlendTrackCreation_ERR_6130"));
      diagnosis->SetLocation({CreateBodyFromEdges(face->GetFactory(), crossing)});
      error.SetDiagnosisList({diagnosis.get()});
      throw error;
    }
  }
}

SewingHole FindHoleClosedBy(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell,
                            const VyrListPtrVyrEdge& border, const VyrListPtrVyrFace* excluded) {
  VyrListPtrVyrCell cells, ordered;
  cells.Append(border);
  VyrRawCollint sizes;
  // A border in several connected pieces cannot run round one end of a hole.
  if (body->GroupConnectedCells(cells, ordered, sizes) > 1) return {};

  VyrListPtrVyrFace inside, around;
  const auto getFaces = [&](VyrEdge* edge) { return GetFacesOf(edge, shell, body); };
  const auto isSharp = [&](VyrEdge* edge, const VyrListPtrVyrFace& faces) {
    VyrTopSharpness sharpness;
    if (faces.Size() == 2) {
      TopologicalBasic::GetGlobalSharpness(configuration, edge, faces[1], faces[2], sharpness, nullptr, shell);
    }
    return sharpness.sharpness == 1;
  };
  // Supports in the shell are sorted by dimension: faces go inside directly, while an edge brings
  // in both its faces, and only if it is sharp. One smooth support edge ends the search.
  for (VyrEdge* const edge : border) {
    VyrListPtrVyrCell supports;
    VyrTopologicalOperator::GetAllCellSupports(edge, supports);
    for (VyrCell* const support : supports) {
      if (!support->IsIn(shell)) continue;
      if (support->GetDimension() == 2) inside.AppendIfAbsent(static_cast<VyrFace*>(support));
      if (support->GetDimension() != 1) continue;
      const VyrListPtrVyrFace faces = getFaces(static_cast<VyrEdge*>(support));
      if (faces.Size() < 2) continue;
      if (!isSharp(static_cast<VyrEdge*>(support), faces)) return {};
      for (VyrFace* const face : faces) around.AppendIfAbsent(face);
    }
  }
  VyrListPtrVyrFace holed;
  // A face with a single loop belongs to the wall of the hole; one with more loops is a candidate
  // for the end where the border runs. Exactly one such candidate is accepted.
  for (VyrFace* const face : around) {
    (face->GetNbDomains() == 1 ? inside : holed).AppendIfAbsent(face);
  }
  if (holed.Size() != 1) return {};
  inside.Remove(holed[1]);

  VyrListPtrVyrEdge inner, outer, free;
  VyrListPtrVyrFace adjacent;
  GetInternalAndBorderEdge(body, inside, inner, outer);
  GetAdjFaces(body, inside, outer, adjacent, free);
  // The wall may touch just two faces, the one at the near end and one other. Once the near one is
  // taken out, the face left over is the far end.
  if (adjacent.Size() != 2 || !adjacent.Remove(holed[1])) return {};
  VyrFace* const face = adjacent[1];
  if (excluded && (excluded->Locate(holed[1]) || excluded->Locate(face))) return {};
  int index = 0;
  // Loop 1 is left out, so a found index is at least 2 and counts among all loops of the face.
  // Testing a loop's first edge is enough to match it with the wall's outer border; a second
  // matching loop is an error.
  for (int i = 2; i <= face->GetNbDomains(); ++i) {
    if (!outer.Locate(static_cast<VyrEdge*>(face->GetDomain(i)->GetCell(1)))) continue;
    if (index) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
    index = i;
  }
  if (!index) return {};
  // Every inner loop of the far face must be sharp throughout, not just the one that was found.
  for (int i = 2; i <= face->GetNbDomains(); ++i) {
    for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(face->GetDomain(i))) {
      if (!isSharp(edge, getFaces(edge))) return {};
    }
  }
  return {face, index};
}
