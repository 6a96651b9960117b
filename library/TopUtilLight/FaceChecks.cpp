/*
 * Judges from its geometry whether a face folds, can be offset, or has edges shrunk to a point.
 * The surface checks first gather the used part of the surface in FaceGeometry, then run either
 * the twist analysis or the offset operator on it. Both skin checks end in the same twist test,
 * face after face. The edge check stands apart: it walks the border edges and measures them
 * against the resolution.
 */
#include "FaceChecks.h"

#include <memory>

#include "TopoUtilitiesForLight.h"
#include "VyrBody.h"
#include "VyrCrvParam.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMaxOffset.h"
#include "VyrPositionPtFaceOperator.h"
#include "VyrShell.h"
#include "VyrSurface.h"
#include "VyrTwistAnalysis.h"
#include "VyrVertex.h"

namespace {

constexpr short kOutside = 1;

// The part of a surface that a face uses.
struct FaceGeometry {
  VyrGeoFactory* factory = nullptr;
  VyrSurface* surface = nullptr;
  VyrSurLimits limits;

  explicit FaceGeometry(VyrFace* face) {
    if (!face || !face->GetFactory() || !face->GetSurface()) return;
    factory = face->GetFactory();
    surface = face->GetSurface();
    face->GetParamLimits(limits);
  }
  // Factory and surface are set together or both stay null, so testing the factory covers the
  // surface too.
  bool IsComplete() const { return factory && !limits.IsEmpty(); }
};

bool HasTwistInside(VyrTwistAnalysis& analysis, VyrFace* face, VyrSoftwareConfiguration* configuration) {
  VyrRawColldouble places;
  // When the analysis cannot say where the twist is, it counts as inside, so the face stays
  // twisted.
  if (!analysis.GetTwistParams(places)) return true;
  const bool handsOn = VyrIsAtLevel(configuration, VyrKroVersionLevel_AllKro_DeploySoftwareConfigurationV1);
  // The values are U, V pairs counted from 1: four values give the places (1, 2) and (3, 4), and a
  // single value left at the end is skipped.
  for (int i = 1; i + 1 <= places.Size(); i += 2) {
    VyrPositionPtFaceOperator position(face->GetFactory(), handsOn ? configuration : nullptr,
                                       VyrSurParam(places[i], places[i + 1], face->GetSurface()), face);
    position.Run();
    if (position.GetPosition() != kOutside) return true;
  }
  return false;
}

bool IsTwisted(VyrFace* face, VyrSoftwareConfiguration* configuration, bool checkInside) {
  const FaceGeometry geometry(face);
  if (!geometry.IsComplete()) return false;
  VyrTwistAnalysis analysis(geometry.factory, configuration, geometry.surface, geometry.limits);
  // This is the curvature of a circle whose radius equals the resolution: a resolution of 0.001
  // gives 1000.
  analysis.SetCurvatureThreshold(1.0 / geometry.factory->GetResolution());
  analysis.Run();
  if (!analysis.IsTwisted()) return false;
  // Without a configuration, or below this level, a twist anywhere within the face's limits
  // counts, even when checkInside is set.
  const bool looksInside =
      configuration && checkInside && VyrIsAtLevel(configuration, VyrKroVersionLevel_CheckTwistInsideFace);
  return !looksInside || HasTwistInside(analysis, face, configuration);
}

// Ends that coincide are not enough, because a closed edge has them too: a full circle of radius 5
// has its ends 0 apart but its middle 10 away. The middle must therefore be near both ends as
// well.
bool IsDegenerate(const VyrEdge& edge, double tolerance) {
  const VyrMathPoint start = edge.GetStartVertex()->GetMathPoint(), end = edge.GetEndVertex()->GetMathPoint();
  if (start.DistanceTo(end) >= tolerance) return false;
  VyrCrvParam first, last, middle;
  edge.GetEndParams(first, last);
  middle.SetParam(0.5, first, last);
  const VyrMathPoint between = edge.GetCurve()->EvalPoint(middle);
  return between.DistanceTo(start) < tolerance && between.DistanceTo(end) < tolerance;
}

}  // namespace

bool IsTwistedFace(VyrFace* face, bool useTwistAnalysis, VyrSoftwareConfiguration* configuration, bool checkInside) {
  if (useTwistAnalysis) return IsTwisted(face, configuration, checkInside);
  const FaceGeometry geometry(face);
  if (!geometry.IsComplete()) return false;
  VyrMaxOffset offsets(geometry.factory, configuration, geometry.surface, geometry.limits);
  offsets.Run();
  // Both sides are tried, since a surface may bend tightly towards either: with a resolution of
  // 0.001 the offsets 0.002 and -0.002 must both pass.
  const double little = 2.0 * geometry.factory->GetResolution();
  return !offsets.CheckOffset(little) || !offsets.CheckOffset(-little);
}

VyrFace* CheckTwistedSkin(VyrCellHashTable* faces, VyrSoftwareConfiguration* configuration,
                          VyrListPtrVyrFace* twistedFaces, bool checkInside) {
  if (!faces) return nullptr;
  for (int i = 1; i <= faces->Size(); ++i) {
    auto* face = static_cast<VyrFace*>(faces->Get(i));
    if (!IsTwisted(face, configuration, checkInside)) continue;
    // Without a list the first hit settles the answer; with one the search goes on through the
    // remaining faces.
    if (!twistedFaces) return face;
    twistedFaces->Append(face);
  }
  return twistedFaces ? (*twistedFaces)[1] : nullptr;
}

VyrFace* CheckTwistedSkin(VyrShell* shell, VyrSoftwareConfiguration* configuration, VyrListPtrVyrFace* twistedFaces,
                          bool checkInside) {
  if (!shell) return nullptr;
  // 2 is the dimension of faces. The table belongs to this function and is destroyed on return.
  const std::unique_ptr<VyrCellHashTable> faces(shell->CreateCellTable(2));
  return CheckTwistedSkin(faces.get(), configuration, twistedFaces, checkInside);
}

bool IsFaceOffsetable(VyrFace* face, VyrSoftwareConfiguration* configuration, double offset) {
  const FaceGeometry geometry(face);
  // An incomplete face counts as not offsetable here, while the twist checks let it pass as not
  // twisted.
  if (!geometry.IsComplete()) return false;
  VyrMaxOffset offsets(geometry.factory, configuration, geometry.surface, geometry.limits);
  offsets.Run();
  return offsets.CheckOffset(offset);
}

bool CheckFace(VyrBody* body, VyrFace* face, VyrListPtrVyrEdge* degenerateEdges) {
  if (VyrIsMissing({body, face})) return false;
  VyrListPtrVyrEdge edges;
  GetPseudoLoop(face, edges, nullptr, nullptr, nullptr);
  bool isFound = false;
  for (VyrEdge* edge : edges) {
    // An edge without both vertices ends the check with false, even after degenerate edges were
    // found; those already appended stay in the list.
    if (!edge || !edge->GetStartVertex() || !edge->GetEndVertex()) {
      VyrKronull();
      return false;
    }
    if (!IsDegenerate(*edge, body->GetFactory()->GetResolution())) continue;
    isFound = true;
    if (degenerateEdges) degenerateEdges->Append(edge);
  }
  return isFound;
}
