// Configurations that a sewing refuses or treats apart.
#include "BodiesFromCells.h"
#include "CommonEdges.h"
#include "EdgeSets.h"
#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrLump.h"
#include "VyrMathTransformation2D.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrRibTopOp.h"
#include "VyrSewing.h"
#include "VyrSewingCompl.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopOperator.h"
#include "VyrTopTools.h"

namespace {
// 1 when both have the same normal, -1 when not, 0 for surfaces that lie elsewhere.
int CompareNormals(const VyrSurface& a, const VyrSurface& b, double tolerance) {
  if (&a == &b) return 1;
  VyrMathTransformation2D map;
  if (!a.IsSameSurface(&b, nullptr, &map)) return 0;
  const VyrMathPoint2D origin = map * VyrMathPoint2D(0, 0);
  const VyrMathVector2D u = map * VyrMathPoint2D(1, 0) - origin, v = map * VyrMathPoint2D(0, 1) - origin;
  const double determinant = u.GetX() * v.GetY() - u.GetY() * v.GetX();
  return determinant > tolerance ? 1 : determinant < -tolerance ? -1 : 0;
}
}  // namespace

bool VyrSewing::CheckFlatBody(VyrBody* body, VyrShell* shell, const VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({body, shell})) return false;
  for (VyrEdge* const edge : edges) {
    VyrFace* faces[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell, body, faces, 2);
    if (!faces[0] || !faces[1]) continue;
    int sense = CompareNormals(*faces[0]->GetSurface(), *faces[1]->GetSurface(), body->GetTolerance().GetResolution());
    for (const VyrFace* const face : faces) {
      short side = 1;
      shell->GetPosition(face, &side);
      sense *= side * face->GetGeometryOrientation();
    }
    if (sense != -1) continue;
    if (!VyrIsAtLevel(configuration_, VyrKroVersionLevel_FilletSewing_R29SP3_DiagNMF)) return true;
    VyrListPtrVyrFace bordered;
    VyrListPtrVyrDomain domains;
    VyrTopTools::GetBorderedFaces(body, edge, bordered, &domains);
    domains.RemoveDuplicates();
    if (domains.Size() != 1) return true;
    if (ribTopOp_ && bordered.Size() >= 3 && CheckForSpecConfig(body, edge)) continue;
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

// The input had the fold already.
bool VyrSewing::CheckForSpecConfig(VyrBody* body, VyrEdge* edge) {
  if (VyrIsMissing({body, edge}) || !ribTopOp_ || !ribTopOp_->GetAsBlendTopOp()) return false;
  SetMasterOperator(ribTopOp_);
  VyrListPtrVyrIKroObject inputs, consulted;
  unsigned char hasInputs = 0, hasConsulted = 0;
  GetInputObjectsForJournal(hasInputs, inputs, VyrTopCheckJournalInputBody, VyrBody::kTypeId);
  GetInputObjectsForJournal(hasConsulted, consulted, VyrTopCheckJournalInputObject, VyrBody::kTypeId);
  if (!hasInputs || !hasConsulted || consulted.Size() || inputs.Size() != 1) return false;
  auto* const input = dynamic_cast<VyrBody*>(inputs[1]);
  if (!input || input == body || !VyrTopTools::GetShell(input, edge)) return false;
  VyrListPtrVyrFace faces, inputFaces;
  VyrListPtrVyrDomain domains;
  VyrTopTools::GetBorderedFaces(body, edge, faces);
  VyrTopTools::GetBorderedFaces(input, edge, inputFaces, &domains);
  domains.RemoveDuplicates();
  if (faces.Size() != inputFaces.Size() || domains.Size() != 1) return false;
  VyrListPtrVyrSurface planes;
  for (const VyrFace* const face : inputFaces) planes.Append(face->GetBasicSurface());
  const auto isKnownPlane = [&](const VyrFace* face) {
    VyrSurface* const surface = face->GetBasicSurface();
    return surface && surface->IsATypeOf(VyrPlane::kTypeId) && planes.Locate(surface);
  };
  return std::all_of(faces.begin(), faces.end(), isKnownPlane);
}

bool VyrSewing::CheckNMF(VyrBody* body, VyrDomain* shell) {
  for (int i = 1; i <= body->GetNbDomains(); ++i) {
    const VyrDomain* const lump = body->GetDomain(i);
    if (lump->GetDimension() != 3 || lump->GetNbCells() < 2) continue;
    for (int k = 1; k <= lump->GetNbCells(); ++k) {
      if (shell->IsIn(lump->GetCell(k))) return true;
    }
  }
  return false;
}

// A loop extension across the seam of a closed surface must not be simplified.
void VyrSewing::CheckSimplifClosure() {
  if (noSimplif_ || !ribTopOp_ || !ribTopOp_->GetAsBlendTopOp()) return;
  for (int k = 1; k <= complement_->GetNbCompl() && !noSimplif_; ++k) {
    noSimplif_ = complement_->GetNbComplFacesInLoopExtension(k) >= 2 && IsSeamCrossed(k);
  }
}

bool VyrSewing::IsSeamCrossed(int entry) {
  VyrFace* const face = complement_->GetInitialFace(entry);
  VyrSurface* const surface = face ? face->GetSurface() : nullptr;
  if (VyrIsMissing({surface})) return false;
  VyrListPtrVyrFace faces{face}, adjacent, onSurface;
  VyrListPtrVyrEdge inner, border, free, common;
  GetInternalAndBorderEdge(finalBody_, faces, inner, border);
  GetAdjFaces(finalBody_, faces, border, adjacent, free);
  for (VyrFace* const other : adjacent) {
    if (other->IsOnSurface(surface)) onSurface.Append(other);
  }
  GetCommonEdgesBetweenListOfFaces(supportDomain_, finalBody_, faces, onSurface, common);
  const double tolerance = finalBody_->GetTolerance().GetResolution();
  const VyrSurLimits limits = surface->GetLimits();
  const double low = limits.GetLow().GetU(), high = limits.GetHigh().GetU();
  for (VyrEdge* const edge : common) {
    VyrFace* const other = GetAdjFace(edge, face, finalBody_, GetSupportShell());
    const VyrPLine* const lines[] = {dynamic_cast<VyrPLine*>(edge->GetPCurve(face)),
                                     other ? dynamic_cast<VyrPLine*>(edge->GetPCurve(other)) : nullptr};
    if (!lines[0] || !lines[1]) continue;
    if (lines[0]->GetIsoParameter() != VyrIsoU || lines[1]->GetIsoParameter() != VyrIsoU) continue;
    const double u = lines[0]->GetStart().GetU(), beyond = lines[1]->GetStart().GetU();
    const auto isMet = [&](double bound) {
      return std::abs(u - bound) < tolerance || std::abs(beyond - bound) < tolerance;
    };
    if (std::abs(beyond - u) >= tolerance && isMet(low) && isMet(high)) return true;
  }
  return false;
}
