#pragma once
#include "VyrForward.h"

// What ComputeMaxGapOnBody compares.
enum GapCheckMode : int { GapCheckPosition = 0, GapCheckTangency = 1, GapCheckTangencyEverywhere = 2 };

// Queries, measures and small new bodies.
class VyrTopTools {
public:
  using GapCheckMode = ::GapCheckMode;

  // Queries
  // Counts the uses that the shell's faces make of the edge, also above `max`; writes at most `max` entries.
  static int GetBnddFacesOnShell(VyrEdge* edge, VyrShell* shell, VyrBody* body, VyrFace** faces, int max);
  static void GetBnddEdgesOnFace(VyrVertex* vertex, VyrFace* face, VyrListPtrVyrEdge& edges);
  static void GetAllEdges(VyrFace* face, VyrListPtrVyrEdge& edges);
  static void GetBorderedFaces(VyrBody* body, VyrCell* cell, VyrListPtrVyrFace& faces,
                               VyrListPtrVyrDomain* domains = nullptr);
  static int GetBoundedDomains(VyrCell* cell, VyrBody* body, VyrDomain** domains, short orientation, int max);
  static VyrShell* GetShell(VyrBody* body, VyrCell* cell, short* orientation = nullptr);
  // It bounds one, and nothing is open.
  static bool IsShellAVolume(VyrBody* body, VyrShell* shell);
  static int IsSharingTopology(VyrShell* a, VyrShell* b, VyrListPtrVyrCell& shared);
  static bool IsAKroExactTopology(VyrTopology* topology);
  static bool IsAKroPolyhedralTopology(VyrTopology* topology);
  static bool GetInfinite(VyrTopology* topology);

  // Measures
  static void CalcLength(VyrSoftwareConfiguration* configuration, VyrEdge* edge, int exact, double& length);
  // Normal curvature of the face across the edge, signed by the surface's own normal.
  static double EvalTransversalCurvature(VyrSoftwareConfiguration* configuration, const VyrCrvParam& at, VyrEdge* edge,
                                         VyrFace* face, bool& ok);
  // Largest turning angle between two faces along a curve; 2 when it stays within the maximum.
  static int ComputeGlobalSharpness(const VyrCrvParam& start, const VyrCrvParam& end, int sense, VyrEdgeCurve* curve,
                                    VyrPCurve* pcurve1, VyrPCurve* pcurve2, int sign1, int sign2, VyrSurface* surface1,
                                    VyrSurface* surface2, double maxAngle, double& angle);
  // `mode` is a GapCheckMode.
  static int ComputeMaxGapOnBody(VyrBody* body, VyrShell* shell, VyrListPtrVyrEdge& faulty, VyrListPtrVyrBody& location,
                                 int mode, const VyrListPtrVyrEdge& skipped, VyrSoftwareConfiguration* configuration);

  // New bodies
  static VyrBody* CreateBodyWithTheSameTypeOf(VyrTopology* model, VyrGeoFactory* factory, int);
  static VyrBody* CreateBodyMonoWireMonoEdge(VyrEdge* edge, VyrGeoFactory* factory, VyrBody* body,
                                             unsigned char duplicate);
};

using VyrPGMTopTools = VyrTopTools;
