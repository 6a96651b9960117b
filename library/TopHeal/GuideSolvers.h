#pragma once
#include <array>
#include <memory>
#include <vector>

#include "VyrCrvParam.h"
#include "VyrTopHealVertex.h"

class VyrIntersectionTriSur;

// Finds places where the surfaces and curves around one vertex meet, and gives them to its edges as guide points. An
// edge takes one guide at each end. Surfaces and curves that stop short of the place grow towards it.
class GuideSolvers {
public:
  explicit GuideSolvers(VyrTopHealVertex& vertex);

protected:
  // ---- The ends of the edges on the faces
  VyrSurParam GetParamOn(VyrTopHealEdge* edge, VyrTopOpFace* face);
  // Half way between two parameters; on a closed surface the short way.
  static VyrSurParam GetMiddle(const VyrSurface& surface, const VyrSurParam& a, const VyrSurParam& b,
                               double ratio = 0.5);
  // Half way between the ends of two edges on a face.
  VyrSurParam GetMiddleOn(VyrTopOpFace* face, VyrTopOpEdge* a, VyrTopOpEdge* b);
  // The same for the two edges of the vertex on the face; another number of edges is an error.
  VyrSurParam GetMiddleOn(VyrTopOpFace* face);
  // The nearest place of the face to the mean of the edges' ends.
  VyrSurParam ProjectMeanOn(VyrTopHealFace* face);
  // The places of the surface that are the point.
  std::unique_ptr<VyrInclusionPtSur> FindOn(const VyrMathPoint& point, VyrSurface* surface, const VyrSurLimits& limits,
                                            double tolerance);
  // Of the face where it has one, else that of its surface.
  VyrSurLimits GetDomainOf(VyrTopHealFace* face);
  // Of two edges that meet at the vertex: through it, or out of it where both leave on one side.
  static VyrMathVector GetCommonWay(const VyrMathVector& tangentA, const VyrMathVector& tangentB) {
    return tangentA * tangentB > 0 ? tangentA + tangentB : tangentA - tangentB;
  }
  // A plane across the vertex, for the time of a search.
  class CuttingPlane {
  public:
    CuttingPlane(VyrGeoFactory& factory, const VyrMathPoint& through, const VyrMathVector& normal);
    ~CuttingPlane();
    CuttingPlane(const CuttingPlane&) = delete;
    CuttingPlane& operator=(const CuttingPlane&) = delete;
    VyrSurface* GetSurface() const { return surface_; }
    // Where it was asked for.
    const VyrSurParam& GetOrigin() const { return origin_; }

  private:
    VyrGeoFactory& factory_;
    VyrSurface* surface_;
    VyrSurParam origin_;
  };

  // ---- Where three surfaces meet
  // The search begins at a place on each.
  struct Corner {
    VyrSurface* surfaces[3];
    VyrSurParam starts[3];
    bool isNearest = false;  // the starts lie nearest to the vertex
    VyrSurParam found[3] = {};
  };
  // False: they do not meet near enough. A diagnostic that is asked for tells why, and there is a place all the same.
  bool Meet(Corner& corner, int* diagnostic = nullptr);
  // Starts on flexible faces lie nearest to the vertex, others between its edges.
  Corner MakeCorner(const VyrListPtrVyrTopHealFace& faces);
  // On flexible faces. False, and told, when a surface is of no face around the vertex.
  bool StartNearVertex(Corner& corner);
  // Over the domains of the three faces.
  std::unique_ptr<VyrIntersectionTriSur> IntersectFaces(const VyrListPtrVyrTopHealFace& faces);

  // ---- The same for a vertex of three faces, whose edges get their guides
  bool RunHomotopyForThreeFaces();
  bool RunXTriSur();
  // The solution nearest to the other vertex, unless the turn tells which it is.
  bool RunXTriSurNearVertex(VyrTopOpVertex* other);
  // Edge i of the turning order lies between faces i - 1 and i.
  void GiveGuidesInOrder(const std::vector<VyrSurParam>& onFaces);

  // ---- Where a point or a curve lies on a face
  bool RunInclusionOnFace(const VyrMathPoint& point, VyrTopHealFace* face, VyrSurParam& param);
  bool RunInclusionsFromMeanPoint(VyrTopHealEdge* laydown, VyrTopHealEdge* edge2, VyrTopHealEdge* edge3,
                                  VyrTopHealFace* face1, VyrTopHealFace* face2, VyrTopHealFace* face3);
  // One or two solutions.
  bool RunXCrvSurCanonicalTangent(VyrTopHealEdge* edge, VyrTopHealFace* face, VyrSurParam& first, VyrSurParam& second,
                                  int& count);
  // The curve of `edge`, which comes from `beside`, meets `face`; `sharp` runs between the two faces.
  bool RunXCrvSurSharp(VyrTopHealEdge* edge, VyrTopHealEdge* sharp, VyrTopHealFace* face, VyrTopHealFace* beside,
                       VyrTopHealEdge* border = nullptr);
  // The same for an edge between two faces, each with its sharp edge to `face`.
  bool RunXCrvSurTwoFaces(VyrTopHealEdge* edge, VyrTopHealEdge* sharp1, VyrTopHealEdge* sharp2, VyrTopHealFace* face,
                          VyrTopHealFace* beside1, VyrTopHealFace* beside2);

  VyrTopHealVertex& vertex_;
  const VyrTopHealRun& run_;
  // Those of the vertex.
  VyrTopHealVertex::GivenPoints& given_;
  VyrListPtrVyrTopOpEdge& edges_;
  VyrListPtrVyrTopOpFace& faces_;

private:
  // True when a start now lies on another piece of its surface.
  bool BindStarts(Corner& corner);
  void LeavePoles(Corner& corner) const;
  bool IsExplainedByGap(const Corner& corner);

  // The common points, without those that have the opposite turn from face to face, and how the faces looked before.
  struct CommonPlace;
  std::vector<CommonPlace> FindPlaces(VyrIntersectionTriSur& operation, std::array<VyrMathVector, 3>& references);
  static void KeepTurn(const std::array<VyrMathVector, 3>& former, std::vector<CommonPlace>& places);
  // Of several common points the one where the faces look as they did; false when it cannot be told.
  bool ChooseByNormals(VyrIntersectionTriSur& operation, std::vector<VyrSurParam>& chosen);
  void RedrawEdgesThatStray();

  struct CurveHit {
    VyrSurParam onFace;
    VyrCrvParam onCurve;
  };
  // Where the curve, within its present limits, meets the face.
  std::vector<CurveHit> CrossFace(VyrCurve* curve, VyrTopHealFace* face, const VyrSurLimits& domain);
  // Where the curve would meet the face if it went on along its chord. The surface may grow for it.
  bool ProlongToFace(VyrCurve* curve, VyrTopHealFace* face, const VyrSurParam& start, VyrSurParam& onFace,
                     bool& surfaceHasGrown);
  // The surface grows too. False when it can't.
  bool GrowDomain(VyrTopHealFace* face, VyrSurLimits& domain);
  bool TakeNearest(const std::vector<CurveHit>& hits, VyrTopHealEdge* edge, const VyrCurve& curve, CurveHit& nearest,
                   double& distance);
  bool CrossFaceOrExtend(VyrTopHealEdge* edge, VyrTopHealEdge* sharp, VyrTopHealFace* face, VyrEdgeCurve* curve,
                         CurveHit& hit);
  // Of an edge between two faces.
  struct SideOfEdge {
    VyrTopOpFace* face;
    VyrPCurve* pcurve = nullptr;
    CurveHit hit = {};
    bool isNear = false;  // the vertex belongs there
  };
  // Of the places on the p-curve the one nearest to where the vertex belongs.
  bool CrossFaceWithPCurve(VyrTopHealEdge* edge, VyrTopHealEdge* sharp1, VyrTopHealEdge* sharp2, VyrTopHealFace* face,
                           VyrEdgeCurve* curve, SideOfEdge& side);
  void KeepSide(VyrTopHealEdge* edge, VyrTopHealFace* face, VyrPCurve* pcurve, std::vector<CurveHit>& hits);
  // Where the edge meets the face once it is longer.
  std::vector<CurveHit> CrossFaceFarther(VyrTopHealEdge* edge, VyrTopHealFace* face, VyrCurve* curve,
                                         const VyrSurLimits& domain);
  std::vector<CurveHit> CrossFaceBeyondEnd(VyrTopHealEdge* edge, VyrTopHealEdge* sharp1, VyrTopHealEdge* sharp2,
                                           VyrTopHealFace* face, VyrEdgeCurve* curve, VyrPCurve* pcurve);
  // Answers the place on the curve.
  VyrCrvParam ExtrapolateEdgeTo(const VyrMathPoint& place, VyrTopHealEdge* edge, VyrEdgeCurve* curve,
                                VyrPCurve* pcurve);
  // The two sides may tell two places, as far as the gaps of the run allow.
  bool BringTogether(VyrTopHealEdge* edge, const VyrSurface& surface, const VyrEdgeCurve& curve, double apart,
                     SideOfEdge (&sides)[2]);
  // 1 when the edge's curve has grown. Without a length: by the resolution.
  int ExtrapolateEdgeToVertex(VyrTopHealEdge* edge, const double* length = nullptr);
};
