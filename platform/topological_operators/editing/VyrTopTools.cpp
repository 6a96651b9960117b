/*
 * Answers how vertices, edges, faces, shells and bodies are connected, measures curvature and
 * sharpness along edges, and builds small bodies. The queries climb from a cell to the cells it
 * bounds and from faces to the domains that hold them; GetShell leans on GetBorderedFaces for
 * this. ComputeMaxGapOnBody picks the edges to check, tests them for gaps in position or tangency,
 * and hands the faulty ones back both as a list and in bodies of their own. Result lists are added
 * to, not cleared, so a caller that wants only new entries must pass empty ones.
 */
#include "VyrTopTools.h"

#include <unordered_set>

#include "VyrBody.h"
#include "VyrBoundedDomainIterator.h"
#include "VyrBoundedIterator.h"
#include "VyrCurve.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgesAt.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLocalAnalysis2D.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTopComputeGap.h"
#include "VyrTopData.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrTopologicalOperator.h"
#include "VyrVertex.h"
#include "VyrVolume.h"
#include "VyrWire.h"

namespace {

// In resolutions: a wider gap in an edge is worth a warning.
constexpr double kLargestSoundGap = 100;
// Radians: faces that meet at less were meant to be tangent.
constexpr double kLeastBend = 5 / VyrRadianToDegree;

}  // namespace

// ---- Queries

int VyrTopTools::GetBnddFacesOnShell(VyrEdge* edge, VyrShell* shell, VyrBody*, VyrFace** faces, int max) {
  int count = 0;
  if (edge && shell) {
    VyrBoundedIterator uses(edge, shell);
    while (VyrCell* const face = uses.Next()) {
      // Counting goes on past the end of the array, so the caller can tell that it was too short:
      // three faces with max 2 fill two places and return 3.
      if (faces && count < max) faces[count] = static_cast<VyrFace*>(face);
      ++count;
    }
  }
  // Places that were not filled are set to null, also when the edge or the shell is missing.
  for (int i = count; faces && i < max; ++i) faces[i] = nullptr;
  return count;
}

void VyrTopTools::GetBnddEdgesOnFace(VyrVertex* vertex, VyrFace* face, VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({vertex, face})) return;
  for (VyrEdge* const edge : VyrEdgesAt(*vertex)) {
    if (edge->IsBounding(face)) edges.AppendIfAbsent(edge);
  }
}

void VyrTopTools::GetAllEdges(VyrFace* face, VyrListPtrVyrEdge& edges) {
  if (VyrIsMissing({face})) return;
  VyrListPtrVyrCell cells;
  face->GetAllCells(cells, 1);
  for (VyrCell* const edge : cells) edges.Append(static_cast<VyrEdge*>(edge));
}

void VyrTopTools::GetBorderedFaces(VyrBody* body, VyrCell* cell, VyrListPtrVyrFace& faces,
                                   VyrListPtrVyrDomain* domains) {
  if (VyrIsMissing({cell})) return;
  VyrListPtrVyrCell edges{cell};
  // A vertex does not bound faces directly here: its edges are collected first and the faces are
  // found through them. An edge stands for itself in the list.
  if (cell->GetDimension() == 0) {
    edges.RemoveAll();
    cell->GetBoundedCells(body, edges);
  }
  for (VyrCell* const edge : edges) {
    VyrListPtrVyrCell beside;
    edge->GetBoundedCells(body, beside);
    for (VyrCell* const face : beside) {
      // A face that is already in the list is passed over together with its domains. Faces that
      // the caller put there beforehand therefore add nothing to the domains.
      if (!faces.AppendIfAbsent(static_cast<VyrFace*>(face)) || !domains) continue;
      VyrBoundedDomainIterator holders(face, body);
      while (VyrDomain* const domain = holders.Next()) domains->AppendIfAbsent(domain);
    }
  }
}

int VyrTopTools::GetBoundedDomains(VyrCell* cell, VyrBody* body, VyrDomain** domains, short orientation, int max) {
  if (VyrIsMissing({cell})) return 0;
  int count = 0;
  short sense = 0;
  VyrBoundedDomainIterator holders(cell, body);
  while (VyrDomain* const domain = holders.Next(&sense)) {
    // Orientation 2 accepts every use; any other value must match the sense of the use exactly.
    if (orientation != 2 && sense != orientation) continue;
    // As in GetBnddFacesOnShell, the count may exceed max while the array takes only the first max
    // domains.
    if (domains && count < max) domains[count] = domain;
    ++count;
  }
  return count;
}

VyrShell* VyrTopTools::GetShell(VyrBody* body, VyrCell* cell, short* orientation) {
  if (VyrIsMissing({body, cell})) return nullptr;
  VyrListPtrVyrFace faces;
  if (cell->GetDimension() == 2) {
    faces.Append(static_cast<VyrFace*>(cell));
  } else if (cell->GetDimension() < 2) {
    GetBorderedFaces(body, cell, faces);
  }
  // The first face that lies in a shell decides. A face held by no shell is passed over, and if
  // none has one, the orientation is left as the caller set it.
  for (VyrFace* const face : faces) {
    VyrShell* first = nullptr;
    short sense = 2;
    VyrBoundedDomainIterator holders(face, body);
    short at = 2;
    while (VyrDomain* const domain = holders.Next(&at)) {
      // Domains that are not shells have no say in the orientation. Uses 1 and -1 in shells give
      // 0, while a single use, or two alike, give their own sense.
      if (!domain->IsATypeOf(VyrShell::kTypeId)) continue;
      // With matter on both sides the two uses differ.
      sense = first && sense != at ? 0 : at;
      if (!first) first = static_cast<VyrShell*>(domain);
    }
    if (!first) continue;
    if (orientation) *orientation = sense;
    return first;
  }
  return nullptr;
}

bool VyrTopTools::IsShellAVolume(VyrBody* body, VyrShell* shell) {
  // Being closed is not enough: the shell must also bound a cell within this body.
  return shell && shell->GetBoundedCell(body) && shell->IsClosed();
}

int VyrTopTools::IsSharingTopology(VyrShell* a, VyrShell* b, VyrListPtrVyrCell& shared) {
  if (VyrIsMissing({a, b})) return 0;
  VyrListPtrVyrCell cells;
  a->GetAllCells(cells);
  // The list may already hold cells from an earlier call, so the answer depends on whether it
  // grew, not on whether it is empty.
  const int before = shared.Size();
  for (VyrCell* const cell : cells) {
    if (b->Owns(cell)) shared.Append(cell);
  }
  return shared.Size() > before ? 1 : 0;
}

bool VyrTopTools::IsAKroExactTopology(VyrTopology* topology) {
  return topology && !topology->IsPolyhedral();
}

bool VyrTopTools::IsAKroPolyhedralTopology(VyrTopology* topology) {
  return topology && topology->IsPolyhedral();
}

bool VyrTopTools::GetInfinite(VyrTopology* topology) {
  return topology && topology->IsInfinite();
}

// ---- Measures

void VyrTopTools::CalcLength(VyrSoftwareConfiguration*, VyrEdge* edge, int, double& length) {
  if (VyrIsMissing({edge})) return;
  length = edge->GetLength();
}

double VyrTopTools::EvalTransversalCurvature(VyrSoftwareConfiguration*, const VyrCrvParam& at, VyrEdge* edge,
                                             VyrFace* face, bool& ok) try {
  // Cleared at once and set only after the last evaluation, so that an early return or an
  // exception on the way leaves it false. A returned 0 is a real curvature only when this flag is
  // true.
  ok = false;
  VyrPCurve* const pcurve = edge && face ? edge->GetPCurve(face) : nullptr;
  VyrMathVector tangent, normal;
  if (!pcurve || !edge->GetTangent(at, tangent)) return 0;
  // The parameter belongs to the edge's curve and must be converted before the pcurve can turn it
  // into a place on the surface.
  const VyrSurParam on = pcurve->EvalSurParam(edge->GetCurve()->ConvertParam(at, pcurve));
  if (!face->GetSurface()->EvalNormal(on, normal)) return 0;
  VyrLocalAnalysis2D shape(face->GetSurface(), on);
  double du = 0, dv = 0;
  // The cross product of normal and tangent lies in the face and points straight across the edge.
  // Its surface components give the direction in which the curvature is taken.
  shape.ProjectVector(normal ^ tangent, du, dv);
  const double curvature = shape.GetCurvatureAlongDirection(du, dv);
  ok = true;
  return curvature;
} catch (const VyrGeoObIntError&) {
  return 0;  // at a pole
}

// Returns 0 if the angle could be measured nowhere, 2 if the greatest one is within maxAngle and 1
// if it is beyond. The angle is written only in the last two cases.
int VyrTopTools::ComputeGlobalSharpness(const VyrCrvParam& start, const VyrCrvParam& end, int, VyrEdgeCurve* curve,
                                        VyrPCurve* pcurve1, VyrPCurve* pcurve2, int sign1, int sign2,
                                        VyrSurface* surface1, VyrSurface* surface2, double maxAngle, double& angle) {
  if (VyrIsMissing({curve, pcurve1, pcurve2, surface1, surface2})) return 0;
  const auto evalAngle = [&](double ratio, double& measured) {
    VyrCrvParam at;
    at.SetParam(ratio, start, end);
    VyrMathVector n1, n2;
    if (!surface1->EvalNormal(pcurve1->EvalSurParam(curve->ConvertParam(at, pcurve1)), n1)) return false;
    if (!surface2->EvalNormal(pcurve2->EvalSurParam(curve->ConvertParam(at, pcurve2)), n2)) return false;
    // The arc tangent of sine and cosine stays accurate for tiny angles and does not depend on the
    // lengths of the normals. Signs that differ turn one normal over: normals 30 degrees apart
    // then measure as 150.
    measured = std::atan2((n1 ^ n2).Norm(), sign1 * sign2 * (n1 * n2));
    return true;
  };
  // Even samples, and more of them round the greatest one.
  constexpr int kSamples = 16;
  bool any = false;
  double greatest = 0, where = 0, measured = 0;
  const auto look = [&](double ratio) {
    // Samples round a greatest value at either end would leave the range, so they are pulled back
    // to 0 or 1. A place where a normal fails is skipped.
    if (!evalAngle(std::clamp(ratio, 0.0, 1.0), measured)) return;
    if (!any || measured > greatest) {
      greatest = measured;
      where = ratio;
    }
    any = true;
  };
  for (int i = 0; i <= kSamples; ++i) look(static_cast<double>(i) / kSamples);
  // Starts at half the sample spacing, 1/32, and halves it down to about 0.00012: nine rounds of
  // two looks each.
  for (double step = 0.5 / kSamples; any && step > 1e-4; step /= 2) {
    // The centre is held fixed for both looks, because the first one may already move the place of
    // the greatest angle.
    const double middle = where;
    look(middle - step);
    look(middle + step);
  }
  if (!any) return 0;
  angle = greatest;
  return greatest <= maxAngle ? 2 : 1;
}

namespace {

// The faces miss each other's tangency somewhere along the edge. Unless all edges count, a bend that was meant is none.
bool HasTangencyGap(const VyrEdge& edge, VyrFace* first, VyrFace* second, bool allCount) {
  constexpr int kSamples = 16;
  double greatest = 0;
  bool isSharp = false;
  for (int i = 0; i < kSamples; ++i) {
    VyrCrvParam at;
    // Samples sit in the middle of 16 equal parts, from 1/32 to 31/32, which keeps them away from
    // the ends of the edge.
    at.SetParam((i + 0.5) / kSamples, edge.GetLimits());
    VyrTopSharpness here;
    greatest = std::max(greatest, edge.EvalSharpness(nullptr, at, first, second, &here));
    isSharp |= here.sharpness == 1;
  }
  // A sharp sample is needed in any case. If not all edges count, a greatest angle of 3 degrees is
  // a gap, but one of 20 degrees is so only on an edge marked as smooth.
  return isSharp && (allCount || edge.IsSmooth() || greatest < kLeastBend);
}

}  // namespace

int VyrTopTools::ComputeMaxGapOnBody(VyrBody* body, VyrShell* shell, VyrListPtrVyrEdge& faulty,
                                     VyrListPtrVyrBody& location, int mode, const VyrListPtrVyrEdge& skipped,
                                     VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({body})) return 0;
  // With a shell given, both the edges and the faces beside them are taken from that shell alone.
  const VyrTopology* const within = shell ? static_cast<const VyrTopology*>(shell) : body;
  VyrListPtrVyrCell all, cells;
  within->GetAllCells(all, 1);
  const std::unordered_set<const VyrCell*> left(skipped.begin(), skipped.end());
  for (VyrCell* const edge : all) {
    if (!left.contains(edge)) cells.Append(edge);
  }
  if (!cells.Size()) return 0;
  VyrListPtrVyrEdge found;
  if (mode == GapCheckPosition) {
    VyrTopData data(configuration);
    VyrTopComputeGap gaps(body->GetFactory(), &data, body);
    // The limit is a hundred times the body's resolution, so ordinary inaccuracy is not reported.
    // Mode, cells and tolerance must be in place before Run.
    gaps.SetTolerance(kLargestSoundGap * body->GetTolerance().GetResolution());
    gaps.SetMode(1);
    gaps.SetCells(cells);
    gaps.Run();
    gaps.GetFaultyEdges(found);
  } else {
    for (VyrCell* const cell : cells) {
      VyrListPtrVyrCell faces;
      cell->GetBoundedCells(within, faces);
      // Tangency is a matter between two faces: free borders and edges with three or more faces
      // are passed over.
      if (faces.Size() != 2) continue;
      auto* const edge = static_cast<VyrEdge*>(cell);
      if (HasTangencyGap(*edge, static_cast<VyrFace*>(faces[1]), static_cast<VyrFace*>(faces[2]),
                         mode == GapCheckTangencyEverywhere)) {
        found.Append(edge);
      }
    }
  }
  // Without a faulty edge both output lists stay as they were and the answer is 0.
  if (!found.Size()) return 0;
  faulty.Append(found);
  location.Append(CallTopToolsCreateDomains(body->GetFactory(), configuration, found, {}, 1, nullptr, true));
  return 1;
}

// ---- New bodies

VyrBody* VyrTopTools::CreateBodyWithTheSameTypeOf(VyrTopology* model, VyrGeoFactory* factory, int) {
  // The model's factory steps in only when none is given; with neither there is no body.
  if (!factory && model) factory = model->GetFactory();
  if (VyrIsMissing({factory})) return nullptr;
  VyrBody* const body = factory->CreateBody();
  // A null model counts as not polyhedral, so the new body is left unmarked.
  if (IsAKroPolyhedralTopology(model)) body->MarkPolyhedral();
  return body;
}

VyrBody* VyrTopTools::CreateBodyMonoWireMonoEdge(VyrEdge* edge, VyrGeoFactory* factory, VyrBody* body,
                                                 unsigned char duplicate) {
  if (VyrIsMissing({edge})) return nullptr;
  // A body that the caller hands in is added to as it is; only a new one takes its polyhedral mark
  // from the edge.
  if (!body) body = CreateBodyWithTheSameTypeOf(edge, factory, 1);
  if (!body) return nullptr;
  VyrEdge* used = edge;
  if (duplicate) {
    short orientation = 1;
    VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
    // The duplicate runs on the same curve with the same orientation and between the same end
    // points, but gets vertices of its own, so it shares no vertex with the given edge. Without
    // duplication the wire holds the given edge itself.
    used = body->CreateEdge(curve, orientation);
    VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
    edge->GetEndPoints(start, end);
    used->AddBoundingCell(body->CreateVertex(), 1, start);
    used->AddBoundingCell(body->CreateVertex(), -1, end);
  }
  VyrWire* const wire = body->CreateWire();
  wire->AddCell(used);
  body->AddDomain(wire);
  return body;
}
